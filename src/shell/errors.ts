/** What was thrown may be anything; these make an error or its words of it. */
export const asError = (thrown: unknown): Error => (thrown instanceof Error ? thrown : new Error(String(thrown)));

export const errorMessage = (thrown: unknown): string => asError(thrown).message;
