/** The web chart's page with the library in it. `chart-page/make.js` writes the module; it is not checked in. */
export function HtmlWeb(): string;
