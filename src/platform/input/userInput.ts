/**
 * Whether the app is currently handling a user input, such as a tap, a key or the back key, and not a report or a
 * timer.
 */
import { runAfter } from '../timers';

export const userInput = {
  isBeingHandled: false,
  /** Everything that the input causes is rendered before the next timer runs, even on a slow phone. */
  recordInput(): void {
    userInput.isBeingHandled = true;
    runAfter(0, () => (userInput.isBeingHandled = false));
  },
};
