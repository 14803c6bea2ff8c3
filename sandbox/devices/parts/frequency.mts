/** Frequencies of PWM outputs, in the form that generators and motor controllers use. */
import { areNumbersIn, integerUpTo, type Range } from './ranges.mts';

/**
 * A frequency in the form in which it is sent. `gear` determines the unit of `value`: 1 Hz in gear 0, 10 Hz in gear 1,
 * 100 Hz in gear 2, and 1 kHz in gear 3.
 */
export interface Frequency {
  gear: number;
  value: number;
}

export const toHertz = ({ gear, value }: Frequency) => value * 10 ** gear;

/** The accepted values for `gear` and `value`. */
const frequencyRanges: Range[] = [integerUpTo(3), integerUpTo(1000)];

/** Returns `undefined` if `gear` or `value` is invalid. */
export const parseFrequency = (gear: unknown, value: unknown): Frequency | undefined =>
  areNumbersIn([gear, value], frequencyRanges) ? { gear: Number(gear), value: Number(value) } : undefined;

/** Returns the frequency, or the nearest limit if the frequency is outside the limits. */
export function clampFrequency(frequency: Frequency, lower: Frequency, upper: Frequency) {
  if (toHertz(frequency) < toHertz(lower)) return lower;
  if (toHertz(frequency) > toHertz(upper)) return upper;
  return frequency;
}
