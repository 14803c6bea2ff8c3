/** Logs uncaught errors. React Native's own handler would end the app instead. */
export const logUncaughtErrors = (): void =>
  ErrorUtils.setGlobalHandler((error: unknown) =>
    console.log('uncaught:', (error instanceof Error && error.stack) || String(error)),
  );
