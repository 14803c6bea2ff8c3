/** A number or the text that spells one, for devices send either; of all else nothing comes that equals any number. */
export const numberOf = (value: unknown): number =>
  typeof value === 'number' ? value : typeof value === 'string' && value.trim() ? Number(value) : NaN;
