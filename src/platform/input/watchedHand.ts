/** For the view around everything: it hears what the hand does before anything comes of it. */
import { hand } from './hand';

for (const event of ['pointerup', 'click', 'keydown']) document.addEventListener(event, hand.acts, true);

export const watchedHand: object = {};
