/** How far along its arc a value lies, from 0 to 1. Equal, crossed or unknown bounds put it at the lower end. */
export const arcShare = (value: number, low: number, high: number): number =>
  (high > low && Math.max(0, Math.min(1, (value - low) / (high - low)))) || 0;
