/** Tells the page its language: a browser chooses fonts and offers translations by it. */
export const setPageLanguage = (tag: string): void => {
  // Tests of the shell alone have no page.
  if (typeof document !== 'undefined') document.documentElement.lang = tag;
};
