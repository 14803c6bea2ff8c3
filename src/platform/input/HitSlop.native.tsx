/** Renders nothing on a phone, where React Native handles `hitSlop` itself. */
import type * as Browser from './HitSlop';

export const HitSlop: Browser.HitSlop = () => null;
