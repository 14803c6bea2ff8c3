/** The phone's clock in seconds, with up to three decimals: some devices want it so in a message. */
export const secMs = (): string => String(Date.now() / 1000);
