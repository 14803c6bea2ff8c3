/** Whether what happens now is the hand's doing: it comes of a tap, a key or the way back, and not of an answer or a timer. */
import { later } from '../waiting';

/** In ms: drawing may take several steps. A slow phone draws first, however long that takes, and then looks at its timers. */
const stepsTake = 50;

export const hand = {
  isActing: false,
  acts(): void {
    hand.isActing = true;
    later(stepsTake, () => (hand.isActing = false));
  },
};
