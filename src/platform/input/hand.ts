/** Whether what happens now is the hand's doing: it comes of a tap, a key or the way back, and not of an answer or a timer. */
import { later } from '../waiting';

export const hand = {
  isActing: false,
  /** All that a tap sets off is drawn before the phone looks at its timers, however slow it is. */
  acts(): void {
    hand.isActing = true;
    later(0, () => (hand.isActing = false));
  },
};
