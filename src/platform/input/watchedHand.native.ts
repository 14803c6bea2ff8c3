/** For the view around everything: it hears what the hand does before anything is drawn that comes of it. */
import { hand } from './hand';
import type { watchedHand as inBrowser } from './watchedHand';

export const watchedHand = { onTouchEndCapture: hand.acts } satisfies typeof inBrowser;
