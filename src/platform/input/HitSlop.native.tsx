/** A phone counts the taps within a control's `hitSlop` by itself. */
import type * as Browser from './HitSlop';

export const HitSlop: Browser.HitSlop = () => null;
