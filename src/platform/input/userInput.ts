/**
 * Whether the app is currently handling a user input, such as a tap, a key or the back key, and not a report or a
 * timer.
 */
import { runAfter, startStopwatch } from '../timers';

export const userInput = {
  isBeingHandled: false,
  /** Returns the time since the last input, in ms. */
  timeSinceLast: (): number => Infinity,
  /**
   * Sets `isBeingHandled` until the app has rendered everything that the input causes. Even on a slow phone, this is
   * done before the next timer runs.
   */
  recordInput(): void {
    userInput.isBeingHandled = true;
    userInput.timeSinceLast = startStopwatch();
    runAfter(0, () => (userInput.isBeingHandled = false));
  },
};
