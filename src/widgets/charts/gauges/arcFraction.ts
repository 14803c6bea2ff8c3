/** How far along its arc a value lies, from 0 to 1. Equal, crossed or unknown bounds put it at the lower end. */
import { clamp } from '../../../shell/clamp';

export const arcFraction = (value: number, low: number, high: number): number =>
  (high > low && clamp((value - low) / (high - low), 0, 1)) || 0;
