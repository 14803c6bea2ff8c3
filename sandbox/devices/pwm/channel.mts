/** One output of a PWM generator: its wave, the limits that hold it, and its pulse counter. */
import type { Reaction } from '../device.mts';
import { frequencyOf, hertz, keptInside, type Frequency } from '../parts/frequency.mts';
import { allFit, checkedFields, clamp, fits, onOff, stepped, upTo, type Range } from '../parts/ranges.mts';

const GEAR = upTo(3);
const VALUE = stepped(1, 1000);
const DUTY = stepped(1, 1000);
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
  stepped(20, 100),
  PULSE,
  PULSE,
  PULSE,
  PULSE,
];
/** Where a lower limit stands before its upper one. */
const spans = { duty: 4, positivePulse: 8, negativePulse: 10 };

const band = (limits: number[]) =>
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

export class Channel {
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

  countAnew() {
    this.#pulses = 0;
  }

  /** Puts out so many pulses. True when that brought it to its fixed number. */
  pulse(count: number) {
    this.#pulses += count;
    if (!this.fixedPulseEnable || this.#pulses < this.fixedPulseCount) return false;
    this.#pulses = this.fixedPulseCount;
    return true;
  }

  measure(random: number) {
    this.analogVoltage = this.#input + Math.round(10 * random) - 5;
  }

  /** Takes all the limits or none. */
  limit(limits: unknown) {
    if (!allFit(limits, limitRanges.slice(0, this.limits.length))) return;
    const [lower, upper] = band(limits).map(hertz) as [number, number];
    if (lower > upper || upper > 150_000 || Object.values(spans).some(at => limits[at]! > limits[at + 1]!)) return;
    this.limits = limits;
    this.#keepInside();
  }

  /** The commands that every channel has, under its name ("CH1"). */
  hears(name: string, then: () => void): Record<string, Reaction> {
    const counting = () => {
      this.countAnew();
      then();
    };
    return {
      [`${name}-FREQ`]: ({ param }) => {
        const frequency = Array.isArray(param) && param.length === 2 && frequencyOf(param[0], param[1]);
        if (frequency) this.frequency = keptInside(frequency, ...band(this.limits));
        then();
      },
      [`${name}-DUTY`]: this.sets('duty', then),
      ...checkedFields(
        this,
        { [`${name}-FSW`]: ['fixedPulseEnable', onOff], [`${name}-FNUM`]: ['fixedPulseCount', upTo(60_000)] },
        counting,
      ),
    };
  }

  /** The command for a value that has limits: one beyond them stops there. */
  sets(field: keyof typeof spans, then: () => void): Reaction {
    return ({ param }) => {
      if (fits(param, upTo(Infinity))) this[field] = param;
      this.#keepInside();
      then();
    };
  }

  #keepInside() {
    this.frequency = keptInside(this.frequency, ...band(this.limits));
    for (const [field, at] of Object.entries(spans) as [keyof typeof spans, number][])
      if (at < this.limits.length) this[field] = clamp(this[field], this.limits[at]!, this.limits[at + 1]!);
  }
}
