/** Errors that nobody caught. A browser writes them to its console by itself, and goes on. */
export const logUncaughtErrors = (): void => undefined;
