/** Whether the user has put the app away: for another app, a call, the home screen, or a locked phone. */
import { watchFront } from './front';

const listeners = new Set<(isAway: boolean) => void>();

export const away = {
  isAway: false,
  /** Each change once. It is told at once, also on a phone whose timers stand still meanwhile. */
  onChange(listener: (isAway: boolean) => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
};

watchFront(inFront => {
  if (inFront !== away.isAway) return;
  away.isAway = !inFront;
  for (const listener of Array.from(listeners)) listener(away.isAway);
});
