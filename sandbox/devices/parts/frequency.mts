/** Frequencies of PWM outputs, in the form that generators and motor controllers use. */
import { areNumbersIn, integerUpTo, type Range } from './ranges.mts';

/** The frequency in Hz is `value` times 10 to the power of `gear`. */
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
