/** Tells when the app comes into sight or leaves it, and when it gets the user's hands or loses them, some changes twice. */
import { onPhoneEvent } from './askPhone';

type ChangeListener = (value: boolean) => void;

export function watchAppState(onVisibilityChange: ChangeListener, onFocusChange: ChangeListener): void {
  const notifyBoth = (isActive: boolean) => {
    onVisibilityChange(isActive);
    onFocusChange(isActive);
  };
  document.addEventListener('visibilitychange', () => notifyBoth(document.visibilityState === 'visible'));
  onPhoneEvent('app.state', state => notifyBoth(state === 'active'));
  // Who goes into a page within the page has not left it.
  for (const change of ['blur', 'focus']) window.addEventListener(change, () => onFocusChange(document.hasFocus()));
}
