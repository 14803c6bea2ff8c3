/** A number held between two bounds. Where they cross, the upper one holds; NaN stays NaN. */
export const clamp = (value: number, min: number, max: number): number => Math.min(Math.max(value, min), max);
