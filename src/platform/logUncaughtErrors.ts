/** Does nothing in a browser, which logs uncaught errors by itself and keeps the page running. */
export const logUncaughtErrors = (): void => undefined;
