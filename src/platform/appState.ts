/**
 * Whether the app is in the background or has lost the focus. Listeners run immediately, because phones stop the timers
 * of an app in the background.
 */
import { watchAppState } from './watchAppState';

class AppStateFlag {
  value = false;
  private readonly changeListeners = new Set<(value: boolean) => void>();

  onChange(listener: (value: boolean) => void): () => void {
    this.changeListeners.add(listener);
    return () => void this.changeListeners.delete(listener);
  }

  set(newValue: boolean): void {
    if (newValue === this.value) return;
    this.value = newValue;
    for (const listener of Array.from(this.changeListeners)) listener(newValue);
  }
}

/**
 * True while another app, the home screen or the lock screen replaces the app on the display. Phones stop its timers
 * then.
 */
export const appInBackground = new AppStateFlag();

/**
 * True while the app doesn't have the focus. That includes split screen with another app, and a call or a system dialog
 * above the app; its timers keep running then. Also becomes true just before the app goes to the background.
 */
export const appUnfocused = new AppStateFlag();

watchAppState(
  isVisible => appInBackground.set(!isVisible),
  isFocused => appUnfocused.set(!isFocused),
);
