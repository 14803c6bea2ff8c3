/** Where the user is while not in the app: each change is told once, and at once, also on a phone whose timers then stand still. */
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

/** The user has put the app away, for the home screen, another app in its place or a locked phone: its timers stop. */
export const appInBackground = new AppStateFlag();

/**
 * The user's hands are elsewhere: in another app beside this one, which goes on as ever, or at a notice or a call above it.
 * The way out of sight begins so too, and nobody knows yet which it is.
 */
export const appUnfocused = new AppStateFlag();

watchAppState(
  isVisible => appInBackground.set(!isVisible),
  isFocused => appUnfocused.set(!isFocused),
);
