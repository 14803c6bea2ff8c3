/** A number held between two bounds. Where they cross, the upper one holds; NaN stays NaN. */
export const clamp = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);
