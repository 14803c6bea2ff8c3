/** Values as they stand in the texts between the app and its devices. */

/** The phone's clock in seconds, with up to three decimals: some devices want it so. */
export const secMs = (): string => String(Date.now() / 1000);

/** A number or the text that spells one, for devices send either; of all else nothing comes that equals any number. */
export const numberOf = (value: unknown): number =>
  typeof value === 'number' ? value : typeof value === 'string' && value.trim() ? Number(value) : NaN;
