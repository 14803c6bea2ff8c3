/** A channel of a PWM generator: its signal, the limits for its values, and its pulse counter. */
import type { CommandHandler } from '../device.mts';
import { parseFrequency, toHertz, clampFrequency, type Frequency } from '../parts/frequency.mts';
import {
  areNumbersIn,
  createFieldHandlers,
  clamp,
  isNumberIn,
  onOff,
  roundedNumberBetween,
  integerUpTo,
  type Range,
} from '../parts/ranges.mts';

const gearRange = integerUpTo(3);
const valueRange = roundedNumberBetween(1, 1000);
const dutyRange = integerUpTo(1000);
const pulseRange = integerUpTo(65_535);
const MAX_HERTZ = 150_000;
/**
 * The accepted numbers for each limit. The limits are, in this order: the lowest frequency (gear and value), the
 * highest frequency (gear and value), the lowest and the highest duty, what the analog input controls, the full scale
 * of the analog input, the shortest and the longest positive pulse, and the shortest and the longest negative pulse.
 */
const limitRanges: Range[] = [
  gearRange,
  valueRange,
  gearRange,
  valueRange,
  dutyRange,
  dutyRange,
  integerUpTo(2),
  roundedNumberBetween(20, 100),
  pulseRange,
  pulseRange,
  pulseRange,
  pulseRange,
];
/** The position of the lower limit for each value. The upper limit is at the next position. */
const limitPositions = { duty: 4, positivePulse: 8, negativePulse: 10 };

function getFrequencyLimits(limits: number[]): [lowest: Frequency, highest: Frequency] {
  const [lowestGear, lowestValue, highestGear, highestValue] = limits as [number, number, number, number];
  return [
    { gear: lowestGear, value: lowestValue },
    { gear: highestGear, value: highestValue },
  ];
}

export interface ChannelSeed {
  frequency: Frequency;
  /** The part of each period during which the output is on, in tenths of a percent. */
  duty: number;
  /** The limits in the order of `limitRanges`. A channel without pulse times only has the first eight limits. */
  limits: number[];
  /** The average voltage at the analog input, in hundredths of a volt. */
  inputVoltage: number;
}

export class PwmChannel {
  frequency: Frequency;
  duty: number;
  limits: number[];
  phase = 0;
  enable = 1;
  /** How long the output is on in each period, in ms. `negativePulse` is how long it is off. */
  positivePulse = 20;
  negativePulse = 60;
  fixedPulseEnable = 0;
  fixedPulseCount = 100;
  /** The last measured voltage at the analog input, in hundredths of a volt. 0 until the first measurement. */
  analogVoltage = 0;
  readonly #inputVoltage: number;
  /** The number of pulses since the start, not rounded. */
  #pulses = 0;

  constructor(seed: ChannelSeed) {
    this.frequency = seed.frequency;
    this.duty = seed.duty;
    this.limits = seed.limits;
    this.#inputVoltage = seed.inputVoltage;
  }

  /** The counter has 16 bits, so it continues with 0 after 65,535. */
  get pulseCount() {
    return Math.floor(this.#pulses) % 65_536;
  }

  resetCounter() {
    this.#pulses = 0;
  }

  /** Increases the counter. Returns whether the channel has now reached its fixed number of pulses. */
  addPulses(count: number) {
    this.#pulses += count;
    const isCountReached = this.fixedPulseEnable === 1 && this.#pulses >= this.fixedPulseCount;
    if (isCountReached) this.#pulses = this.fixedPulseCount;
    return isCountReached;
  }

  updateVoltage(random: number) {
    this.analogVoltage = this.#inputVoltage + Math.round(10 * random) - 5;
  }

  /** Does nothing if one of the limits is invalid. */
  setLimits(limits: unknown) {
    const ranges = limitRanges.slice(0, this.limits.length);
    if (!areNumbersIn(limits, ranges)) return;
    const [lowest, highest] = getFrequencyLimits(limits);
    if (toHertz(lowest) > toHertz(highest) || toHertz(highest) > MAX_HERTZ) return;
    const isLowerAboveUpper = Object.values(limitPositions).some(position => limits[position]! > limits[position + 1]!);
    if (isLowerAboveUpper) return;
    this.limits = limits;
    this.#applyLimits();
  }

  /** Creates the handlers of the commands that begin with the channel's name, such as "CH1". */
  createHandlers(name: string, onDone: () => void): Record<string, CommandHandler> {
    const resetCounterAndReport = () => {
      this.resetCounter();
      onDone();
    };
    return {
      [`${name}-FREQ`]: ({ param }) => {
        const [gear, value] = Array.isArray(param) && param.length === 2 ? (param as unknown[]) : [];
        const frequency = parseFrequency(gear, value);
        if (frequency) this.frequency = clampFrequency(frequency, ...getFrequencyLimits(this.limits));
        onDone();
      },
      [`${name}-DUTY`]: this.createLimitedValueHandler('duty', onDone),
      ...createFieldHandlers(
        this,
        { [`${name}-FSW`]: ['fixedPulseEnable', onOff], [`${name}-FNUM`]: ['fixedPulseCount', integerUpTo(60_000)] },
        resetCounterAndReport,
      ),
    };
  }

  /**
   * Creates the handler for a value with limits. Instead of a value outside the limits, the channel uses the nearest
   * limit.
   */
  createLimitedValueHandler(field: keyof typeof limitPositions, onDone: () => void): CommandHandler {
    return ({ param }) => {
      if (isNumberIn(param, integerUpTo(Infinity))) this[field] = param;
      this.#applyLimits();
      onDone();
    };
  }

  #applyLimits() {
    this.frequency = clampFrequency(this.frequency, ...getFrequencyLimits(this.limits));
    for (const field of ['duty', 'positivePulse', 'negativePulse'] as const) {
      const position = limitPositions[field];
      // A channel without pulse times has no limits for them.
      const hasLimits = position < this.limits.length;
      if (hasLimits) this[field] = clamp(this[field], this.limits[position]!, this.limits[position + 1]!);
    }
  }
}
