/** Hides the parts of a view's content that are outside the view. */
import type * as Browser from './clipStyle';

export const clipStyle = { overflow: 'hidden' } satisfies typeof Browser.clipStyle;
