/** Where the user is while not in the app: each change is told once, and at once, also on a phone whose timers then stand still. */
import { watchFront } from './front';

class Absence {
  now = false;
  private readonly listeners = new Set<(isSo: boolean) => void>();

  onChange(listener: (isSo: boolean) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  begin(isSo: boolean): void {
    if (isSo === this.now) return;
    this.now = isSo;
    for (const listener of Array.from(this.listeners)) listener(isSo);
  }
}

/** The user has put the app away, for the home screen, another app in its place or a locked phone: its timers stop. */
export const outOfSight = new Absence();

/**
 * The user's hands are elsewhere: in another app beside this one, which goes on as ever, or at a notice or a call above it.
 * The way out of sight begins so too, and nobody knows yet which it is.
 */
export const withoutFocus = new Absence();

watchFront(
  inSight => outOfSight.begin(!inSight),
  focused => withoutFocus.begin(!focused),
);
