/** Updates whether a screen shows its device as online. */
import type { Screen } from '../../../navigation/Screen';

/**
 * The returned function waits a moment before it hides the controls of an offline device, because the device may be back
 * at once. Otherwise, the user would lose the input that they are typing in.
 */
export function createOnlineStateUpdater(screen: Screen, state: { zaiXian: boolean | undefined }) {
  let cancelDelay: (() => void) | undefined;
  return (isOnline: boolean): void => {
    cancelDelay?.();
    if (isOnline || !state.zaiXian) state.zaiXian = isOnline;
    else cancelDelay = screen.runAfter(1000, () => (state.zaiXian = false));
  };
}
