/** A phone's texts are drawn in the phone's own fonts, and there is no page to tell. */
import type * as Browser from './setPageLanguage';

export const setPageLanguage = (() => undefined) satisfies typeof Browser.setPageLanguage;
