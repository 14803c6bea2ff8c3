/** What the generators are told, exact to the byte, and what their reports hold, slot by slot. */
import { DateUtils } from '../../shell/dates';
import type { ConnType } from '../../shell/links/LanLink';
import { numberOf } from '../kit/readings/numberOf';
import { itemAt } from '../kit/readings/readings';

export type Param = number | readonly number[];

/** `blank` stands before "time" in what goes over the broker. */
export function commandText(transport: ConnType, method: string, param: Param, spaceBeforeTime = ' '): string {
  const value = typeof param === 'number' ? param : `[${param.join(',')}]`;
  const beforeTime = transport === 1 ? spaceBeforeTime : '"add":null,';
  return `{"method":"${method}","param":${value},${beforeTime}"time":${DateUtils.getTimeStamp()}}`;
}

export type Query = 'find' | 'CH-SETTING' | 'SETTING';
export const queryText = (method: Query): string =>
  `{"method":"${method}","param":${method === 'find' ? '""' : 0}, "time":${DateUtils.getTimeStamp()}}`;

function toFiniteNumber(slot: unknown): number | undefined {
  const number = numberOf(slot);
  return Number.isFinite(number) ? number : undefined;
}

const createRecord = <Name extends string, T>(names: readonly Name[], getValue: (name: Name, n: number) => T) =>
  Object.fromEntries(names.map((name, n) => [name, getValue(name, n)])) as Record<Name, T>;

// "pwm_return"

const statusHead = ['power', 'runState', 'autoStart', 'workMode'] as const;
const dualStatusTail = ['k1', 'k2', 'o1', 'o2', 'deadTime', 'phaseShift', 'phaseSwitch', 'runTime'] as const;
const singleStatusTail = ['k1', 'k2', 'o1', 'o2', 'runTime', 'waiBuXinHaoMoShi'] as const;

const waveFields = ['freqRange', 'freqValue', 'dutyCycle'] as const;
const counterFields = ['pulseCount', 'fixedPulseEnable', 'fixedPulseCount', 'analogVoltage'] as const;
const dualChannelFields = [...waveFields, 'phase', 'enable', ...counterFields] as const;
const singleChannelFields = [...waveFields, 'zhengMaiChongShiJian', 'fuMaiChongShiJian', ...counterFields] as const;

const statusFields = [...statusHead, ...dualStatusTail, ...singleStatusTail];
const channelFields = [...dualChannelFields, ...singleChannelFields];

/** The run time is in seconds. What a kind of generator lacks reads 0. */
export type Status = Record<(typeof statusFields)[number], number>;
/** Duty in tenths of a percent, pulse times in ms, the analog input in hundredths of a volt. */
export type Channel = Record<(typeof channelFields)[number], number>;

// "CH-SETTING"

const freqLimitFields = ['freqLowerGear', 'freqLowerValue', 'freqUpperGear', 'freqUpperValue'] as const;
const dualLimitFields = [...freqLimitFields, 'dutyLower', 'dutyUpper', 'analogControlMode', 'analogMax'] as const;
const pulseLimitFields = ['positivePulseMin', 'positivePulseMax', 'negativePulseMin', 'negativePulseMax'] as const;
const singleLimitFields = [...dualLimitFields, ...pulseLimitFields];

/** As they travel: duties in tenths of a percent, the analog input's full scale in tenths of a volt, pulse times in ms. */
export type Limits = Record<(typeof singleLimitFields)[number], number>;

export interface Layout {
  /** A status is the head, each channel's slots, and the tail. */
  channels: readonly (readonly (keyof Channel)[])[];
  tail: readonly (keyof Status)[];
  limits: readonly (keyof Limits)[];
}

export const layouts = {
  dual: { channels: [dualChannelFields, dualChannelFields], tail: dualStatusTail, limits: dualLimitFields },
  single: { channels: [singleChannelFields], tail: singleStatusTail, limits: singleLimitFields },
} satisfies Record<string, Layout>;

/** A slot that is missing or no number reads 0. */
export function parseStatus(layout: Layout, param: readonly unknown[]): { status: Status; channels: Channel[] } {
  const slots = param.map(slot => (typeof slot === 'boolean' ? Number(slot) : toFiniteNumber(slot)));
  const takeFields = (names: readonly string[]): Record<string, number | undefined> =>
    createRecord(names, () => slots.shift());
  const [headValues, channels, tailValues] = [
    takeFields(statusHead),
    layout.channels.map(takeFields),
    takeFields(layout.tail),
  ];
  return {
    status: createRecord(statusFields, name => headValues[name] ?? tailValues[name] ?? 0),
    channels: channels.map(channel => createRecord(channelFields, name => channel[name] ?? 0)),
  };
}

/** By channel. Limits are written back whole, so a channel with a slot that is no number has none. */
export function parseLimits({ channels, limits: names }: Layout, param: unknown): (Limits | undefined)[] {
  return channels.map((_, channel) => {
    const list = channels.length > 1 ? itemAt(param, channel) : param;
    const slots = names.map((_name, n) => toFiniteNumber(itemAt(list, n)));
    return slots.includes(undefined) ? undefined : createRecord(singleLimitFields, (_name, n) => slots[n] ?? 0);
  });
}

export const limitValues = (layout: Layout, limits: Limits): number[] => layout.limits.map(name => limits[name]);

// "SETTING"

/** Behind model and firmware, each setting has the name of the command that changes it. */
const settingNames = [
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
export type Settings = Record<(typeof settingNames)[number], number | undefined>;

export const parseSettings = (param: readonly unknown[]): Settings =>
  createRecord(settingNames, (_name, n) => toFiniteNumber(param[n]));
