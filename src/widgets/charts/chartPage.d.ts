/** Returns the HTML page of the web chart, including ECharts. `chart-page/make.js` generates this module. */
export function HtmlWeb(): string;
