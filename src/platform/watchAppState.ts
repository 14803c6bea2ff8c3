/**
 * Calls `onVisibilityChange` when the app goes to the background or returns, and `onFocusChange` when it loses or gets
 * the focus. Some changes are reported twice.
 */
import { onPhoneEvent } from './callSimulatedPhone';

type ChangeListener = (value: boolean) => void;

export function watchAppState(onVisibilityChange: ChangeListener, onFocusChange: ChangeListener): void {
  const notifyBoth = (isActive: boolean) => {
    onVisibilityChange(isActive);
    onFocusChange(isActive);
  };
  document.addEventListener('visibilitychange', () => notifyBoth(document.visibilityState === 'visible'));
  onPhoneEvent('app.state', state => notifyBoth(state === 'active'));
  // The window also loses the focus to an iframe inside the page. `document.hasFocus()` is still true then.
  for (const change of ['blur', 'focus']) window.addEventListener(change, () => onFocusChange(document.hasFocus()));
}
