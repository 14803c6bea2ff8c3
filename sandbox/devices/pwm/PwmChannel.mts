/** One output of a PWM generator: its wave, the limits that hold it, and its pulse counter. */
import type { CommandHandler } from '../device.mts';
import { parseFrequency, toHertz, clampFrequency, type Frequency } from '../parts/frequency.mts';
import {
  areNumbersIn,
  createFieldHandlers,
  clamp,
  isNumberIn,
  onOff,
  roundedBetween,
  upTo,
  type Range,
} from '../parts/ranges.mts';

const GEAR = upTo(3);
const VALUE = roundedBetween(1, 1000);
const DUTY = roundedBetween(1, 1000);
const PULSE = upTo(65_535);
/** Two frequencies, two duties, what the analog input controls, its full scale; two times each for both pulses. */
const limitRanges: Range[] = [
  GEAR,
  VALUE,
  GEAR,
  VALUE,
  DUTY,
  DUTY,
  upTo(2),
  roundedBetween(20, 100),
  PULSE,
  PULSE,
  PULSE,
  PULSE,
];
/** Where a lower limit stands before its upper one. */
const limitPositions = { duty: 4, positivePulse: 8, negativePulse: 10 };

const getFrequencyLimits = (limits: number[]) =>
  [0, 2].map(at => ({ gear: limits[at]!, value: limits[at + 1]! })) as [Frequency, Frequency];

export interface ChannelSeed {
  frequency: Frequency;
  /** Tenths of a percent. */
  duty: number;
  /** Eight of them, or twelve where the output has pulse times. */
  limits: number[];
  /** What the analog input wavers about, in hundredths of a volt. */
  input: number;
}

export class PwmChannel {
  frequency: Frequency;
  duty: number;
  limits: number[];
  phase = 0;
  enable = 1;
  /** Milliseconds. */
  positivePulse = 20;
  negativePulse = 60;
  fixedPulseEnable = 0;
  fixedPulseCount = 100;
  /** 0: nothing was measured yet. */
  analogVoltage = 0;
  readonly #input: number;
  /** With the part of a pulse that is under way. */
  #pulses = 0;

  constructor(seed: ChannelSeed) {
    this.frequency = seed.frequency;
    this.duty = seed.duty;
    this.limits = seed.limits;
    this.#input = seed.input;
  }

  /** The counter has 16 bits. */
  get pulseCount() {
    return Math.floor(this.#pulses) % 65_536;
  }

  resetCounter() {
    this.#pulses = 0;
  }

  /** Puts out so many pulses. True when that brought it to its fixed number. */
  addPulses(count: number) {
    this.#pulses += count;
    if (!this.fixedPulseEnable || this.#pulses < this.fixedPulseCount) return false;
    this.#pulses = this.fixedPulseCount;
    return true;
  }

  updateVoltage(random: number) {
    this.analogVoltage = this.#input + Math.round(10 * random) - 5;
  }

  /** Takes all the limits or none. */
  setLimits(limits: unknown) {
    if (!areNumbersIn(limits, limitRanges.slice(0, this.limits.length))) return;
    const [lower, upper] = getFrequencyLimits(limits).map(toHertz) as [number, number];
    if (lower > upper || upper > 150_000 || Object.values(limitPositions).some(at => limits[at]! > limits[at + 1]!))
      return;
    this.limits = limits;
    this.#keepInside();
  }

  /** The commands that every channel has, under its name ("CH1"). */
  createHandlers(name: string, onDone: () => void): Record<string, CommandHandler> {
    const resetAndReport = () => {
      this.resetCounter();
      onDone();
    };
    return {
      [`${name}-FREQ`]: ({ param }) => {
        const frequency = Array.isArray(param) && param.length === 2 && parseFrequency(param[0], param[1]);
        if (frequency) this.frequency = clampFrequency(frequency, ...getFrequencyLimits(this.limits));
        onDone();
      },
      [`${name}-DUTY`]: this.createLimitedHandler('duty', onDone),
      ...createFieldHandlers(
        this,
        { [`${name}-FSW`]: ['fixedPulseEnable', onOff], [`${name}-FNUM`]: ['fixedPulseCount', upTo(60_000)] },
        resetAndReport,
      ),
    };
  }

  /** The command for a value that has limits: one beyond them stops there. */
  createLimitedHandler(field: keyof typeof limitPositions, onDone: () => void): CommandHandler {
    return ({ param }) => {
      if (isNumberIn(param, upTo(Infinity))) this[field] = param;
      this.#keepInside();
      onDone();
    };
  }

  #keepInside() {
    this.frequency = clampFrequency(this.frequency, ...getFrequencyLimits(this.limits));
    for (const [field, at] of Object.entries(limitPositions) as [keyof typeof limitPositions, number][])
      if (at < this.limits.length) this[field] = clamp(this[field], this.limits[at]!, this.limits[at + 1]!);
  }
}
