/** The frequency of a PWM output, as generators and motor controllers hold it. */
import { allFit, upTo, type Range } from './ranges.mts';

/** The gear is the power of ten that makes hertz of the value. */
export interface Frequency {
  gear: number;
  value: number;
}

export const hertz = ({ gear, value }: Frequency) => value * 10 ** gear;

const pair: Range[] = [upTo(3), upTo(1000)];

/** Nothing for a pair that names no frequency. */
export const frequencyOf = (gear: unknown, value: unknown): Frequency | undefined =>
  allFit([gear, value], pair) ? { gear: Number(gear), value: Number(value) } : undefined;

/** The frequency itself, or the limit that it passes. */
export const keptInside = (frequency: Frequency, lower: Frequency, upper: Frequency) =>
  hertz(frequency) < hertz(lower) ? lower : hertz(frequency) > hertz(upper) ? upper : frequency;
