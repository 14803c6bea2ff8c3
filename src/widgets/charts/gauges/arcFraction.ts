/** Returns the position of a value on its arc, from 0 to 1. It is 0 if the bounds are equal, reversed or NaN. */
import { clamp } from '../../../shell/clamp';

export const arcFraction = (value: number, low: number, high: number): number =>
  (high > low && clamp((value - low) / (high - low), 0, 1)) || 0;
