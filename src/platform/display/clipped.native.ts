/** Cuts off what leaves a view. */
import type * as Browser from './clipped';

export const clipped = { overflow: 'hidden' } satisfies typeof Browser.clipped;
