/** Errors that nobody caught. A phone would end the app; so each becomes one line on the console, and the app goes on. */
export const logUncaughtErrors = (): void =>
  ErrorUtils.setGlobalHandler((error: unknown) => console.log('uncaught:', String(error)));
