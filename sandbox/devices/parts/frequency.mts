/** The frequency of a PWM output, as generators and motor controllers hold it. */
import { areNumbersIn, upTo, type Range } from './ranges.mts';

/** The gear is the power of ten that makes hertz of the value. */
export interface Frequency {
  gear: number;
  value: number;
}

export const toHertz = ({ gear, value }: Frequency) => value * 10 ** gear;

const frequencyRanges: Range[] = [upTo(3), upTo(1000)];

/** Nothing for a pair that names no frequency. */
export const parseFrequency = (gear: unknown, value: unknown): Frequency | undefined =>
  areNumbersIn([gear, value], frequencyRanges) ? { gear: Number(gear), value: Number(value) } : undefined;

/** The frequency itself, or the limit that it passes. */
export const clampFrequency = (frequency: Frequency, lower: Frequency, upper: Frequency) =>
  toHertz(frequency) < toHertz(lower) ? lower : toHertz(frequency) > toHertz(upper) ? upper : frequency;
