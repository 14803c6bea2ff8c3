/** Does nothing on a phone, where the app isn't a web page. */
import type * as Browser from './setPageLanguage';

export const setPageLanguage = (() => undefined) satisfies typeof Browser.setPageLanguage;
