/** A phone counts the taps within a control's `hitSlop` by itself. */
import type * as Browser from './Reach';

export const Reach: Browser.Reach = () => null;
