/**
 * Returns the position of a value on an arc that goes from `low` (0) to `high` (1). The result is 0 if these are equal,
 * reversed or NaN.
 */
import { clamp } from '../../../shell/clamp';

export function arcFraction(value: number, low: number, high: number): number {
  const hasRange = high > low;
  if (!hasRange) return 0;
  const fraction = clamp((value - low) / (high - low), 0, 1);
  return Number.isNaN(fraction) ? 0 : fraction;
}
