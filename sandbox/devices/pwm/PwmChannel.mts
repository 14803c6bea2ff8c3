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

const getFrequencyLimits = (limits: number[]) =>
  [0, 2].map(position => ({ gear: limits[position]!, value: limits[position + 1]! })) as [Frequency, Frequency];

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
    if (!this.fixedPulseEnable || this.#pulses < this.fixedPulseCount) return false;
    this.#pulses = this.fixedPulseCount;
    return true;
  }

  updateVoltage(random: number) {
    this.analogVoltage = this.#inputVoltage + Math.round(10 * random) - 5;
  }

  /** Does nothing if one of the limits is invalid. */
  setLimits(limits: unknown) {
    if (!areNumbersIn(limits, limitRanges.slice(0, this.limits.length))) return;
    const [lower, upper] = getFrequencyLimits(limits).map(toHertz) as [number, number];
    if (lower > upper || upper > 150_000) return;
    const areOthersCrossed = Object.values(limitPositions).some(position => limits[position]! > limits[position + 1]!);
    if (areOthersCrossed) return;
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
        const frequency = Array.isArray(param) && param.length === 2 && parseFrequency(param[0], param[1]);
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
    for (const [field, position] of Object.entries(limitPositions) as [keyof typeof limitPositions, number][])
      if (position < this.limits.length)
        this[field] = clamp(this[field], this.limits[position]!, this.limits[position + 1]!);
  }
}
