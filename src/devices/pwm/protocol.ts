/** What the generators are told, exact to the byte, and what their reports hold, slot by slot. */
import { DateUtils } from '../../shell/dates';
import type { ConnType } from '../../shell/links/lanLink';
import { numberOf } from '../kit/readings/numberOf';
import { at } from '../kit/readings/readings';

export type Param = number | readonly number[];

/** `blank` stands before "time" in what goes over the broker. */
export function commandText(way: ConnType, method: string, param: Param, blank = ' '): string {
  const value = typeof param === 'number' ? param : `[${param.join(',')}]`;
  const between = way === 1 ? blank : '"add":null,';
  return `{"method":"${method}","param":${value},${between}"time":${DateUtils.getTimeStamp()}}`;
}

export type Query = 'find' | 'CH-SETTING' | 'SETTING';
export const queryText = (method: Query): string =>
  `{"method":"${method}","param":${method === 'find' ? '""' : 0}, "time":${DateUtils.getTimeStamp()}}`;

function finite(slot: unknown): number | undefined {
  const number = numberOf(slot);
  return Number.isFinite(number) ? number : undefined;
}

const named = <Name extends string, T>(names: readonly Name[], valueOf: (name: Name, n: number) => T) =>
  Object.fromEntries(names.map((name, n) => [name, valueOf(name, n)])) as Record<Name, T>;

// "pwm_return"

const head = ['power', 'runState', 'autoStart', 'workMode'] as const;
const dualTail = ['k1', 'k2', 'o1', 'o2', 'deadTime', 'phaseShift', 'phaseSwitch', 'runTime'] as const;
const singleTail = ['k1', 'k2', 'o1', 'o2', 'runTime', 'waiBuXinHaoMoShi'] as const;

const wave = ['freqRange', 'freqValue', 'dutyCycle'] as const;
const counters = ['pulseCount', 'fixedPulseEnable', 'fixedPulseCount', 'analogVoltage'] as const;
const dualChannel = [...wave, 'phase', 'enable', ...counters] as const;
const singleChannel = [...wave, 'zhengMaiChongShiJian', 'fuMaiChongShiJian', ...counters] as const;

const statusFields = [...head, ...dualTail, ...singleTail];
const channelFields = [...dualChannel, ...singleChannel];

/** The run time is in seconds. What a kind of generator lacks reads 0. */
export type Status = Record<(typeof statusFields)[number], number>;
/** Duty in tenths of a percent, pulse times in ms, the analog input in hundredths of a volt. */
export type Channel = Record<(typeof channelFields)[number], number>;

// "CH-SETTING"

const freqLimits = ['freqLowerGear', 'freqLowerValue', 'freqUpperGear', 'freqUpperValue'] as const;
const dualLimits = [...freqLimits, 'dutyLower', 'dutyUpper', 'analogControlMode', 'analogMax'] as const;
const pulseLimits = ['positivePulseMin', 'positivePulseMax', 'negativePulseMin', 'negativePulseMax'] as const;
const singleLimits = [...dualLimits, ...pulseLimits];

/** As they travel: duties in tenths of a percent, the analog input's full scale in tenths of a volt, pulse times in ms. */
export type Limits = Record<(typeof singleLimits)[number], number>;

export interface Layout {
  /** A status is the head, each channel's slots, and the tail. */
  channels: readonly (readonly (keyof Channel)[])[];
  tail: readonly (keyof Status)[];
  limits: readonly (keyof Limits)[];
}

export const layouts = {
  dual: { channels: [dualChannel, dualChannel], tail: dualTail, limits: dualLimits },
  single: { channels: [singleChannel], tail: singleTail, limits: singleLimits },
} satisfies Record<string, Layout>;

/** A slot that is missing or no number reads 0. */
export function readStatus(layout: Layout, param: readonly unknown[]): { status: Status; channels: Channel[] } {
  const slots = param.map(slot => (typeof slot === 'boolean' ? Number(slot) : finite(slot)));
  const take = (names: readonly string[]): Record<string, number | undefined> => named(names, () => slots.shift());
  const [first, channels, last] = [take(head), layout.channels.map(take), take(layout.tail)];
  return {
    status: named(statusFields, name => first[name] ?? last[name] ?? 0),
    channels: channels.map(channel => named(channelFields, name => channel[name] ?? 0)),
  };
}

/** By channel. Limits are written back whole, so a channel with a slot that is no number has none. */
export function readLimits({ channels, limits: names }: Layout, param: unknown): (Limits | undefined)[] {
  return channels.map((_, channel) => {
    const list = channels.length > 1 ? at(param, channel) : param;
    const slots = names.map((_name, n) => finite(at(list, n)));
    return slots.includes(undefined) ? undefined : named(singleLimits, (_name, n) => slots[n] ?? 0);
  });
}

export const limitSlots = (layout: Layout, limits: Limits): number[] => layout.limits.map(name => limits[name]);

// "SETTING"

/** Behind model and firmware, each setting has the name of the command that changes it. */
const settings = [
  'model',
  'firmware',
  'SIGEMODE',
  'OUTMODE',
  'LOCK',
  'BACKLIGHT',
  'BEEP',
  'TIMECTL',
  'OUTTIME',
] as const;
export type Settings = Record<(typeof settings)[number], number | undefined>;

export const readSettings = (param: readonly unknown[]): Settings => named(settings, (_name, n) => finite(param[n]));
