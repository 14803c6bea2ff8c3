/** Whether what happens now is the hand's doing: it comes of a tap, a key or the way back, and not of an answer or a timer. */
import { runAfter } from '../timers';

export const userInput = {
  isBeingHandled: false,
  /** All that a tap sets off is drawn before the phone looks at its timers, however slow it is. */
  onInput(): void {
    userInput.isBeingHandled = true;
    runAfter(0, () => (userInput.isBeingHandled = false));
  },
};
