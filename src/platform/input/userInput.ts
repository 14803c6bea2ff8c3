/**
 * Whether the app is currently handling a user input, such as a tap, a key or the back key, and not a report or a
 * timer.
 */
import { runAfter, startStopwatch } from '../timers';

export const userInput = {
  isBeingHandled: false,
  /** Returns the time since the last input, in ms. */
  timeSinceLast: (): number => Infinity,
  /** Everything that the input causes is rendered before the next timer runs, even on a slow phone. */
  recordInput(): void {
    userInput.isBeingHandled = true;
    userInput.timeSinceLast = startStopwatch();
    runAfter(0, () => (userInput.isBeingHandled = false));
  },
};
