/** Limits a value to a range. Returns `max` if `min` is greater than `max`, and NaN for NaN. */
export const clamp = (value: number, min: number, max: number): number => Math.min(Math.max(value, min), max);
