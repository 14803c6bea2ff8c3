/** Sets the language of the web page. Browsers use it to choose fonts and to offer translations. */
export const setPageLanguage = (tag: string): void => {
  // Some unit tests run without a document.
  if (typeof document !== 'undefined') document.documentElement.lang = tag;
};
