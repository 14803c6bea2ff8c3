/** Parses a number that a device may send as a number or as a string. Returns `NaN` for anything else. */
export function parseNumber(value: unknown): number {
  if (typeof value === 'number') return value;
  // `Number` would turn an empty string into 0.
  return typeof value === 'string' && value.trim() ? Number(value) : NaN;
}
