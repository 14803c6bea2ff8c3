/** Cuts off what leaves a view. */
import type * as Browser from './clipStyle';

export const clipStyle = { overflow: 'hidden' } satisfies typeof Browser.clipStyle;
