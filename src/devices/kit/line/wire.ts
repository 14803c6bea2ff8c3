/** Values as they stand in the texts between the app and its devices. */

/** The phone's clock in seconds, with up to three decimals: some devices want it so. */
export const secMs = (): string => String(Date.now() / 1000);

/** A number or the text that spells one, for devices send either; of all else nothing comes that equals any number. */
export const numberOf = (value: unknown): number =>
  typeof value === 'number' ? value : typeof value === 'string' && value.trim() ? Number(value) : NaN;

/** What is typed into a number field: it may be empty for a while, and what is no number stays as it is. */
export const within = (text: string, least: string, most: string): string =>
  numberOf(text) > Number(most) ? most : numberOf(text) <= Number(least) ? least : text;
