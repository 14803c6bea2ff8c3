/** Formats the messages to PWM generators, and parses their reports, which are lists of values. */
import { DateUtils } from '../../shell/dates';
import { type ConnType, transports } from '../../shell/links/LanLink';
import { parseNumber } from '../kit/readings/parseNumber';
import { itemAt } from '../kit/readings/readings';

/** The parameter of a command: one value or a list. */
export type Param = number | readonly number[];

/**
 * Generators expect exactly this text, including the spaces. `spaceBeforeTime` precedes "time" in commands over the
 * broker.
 */
export function formatCommand(transport: ConnType, method: string, param: Param, spaceBeforeTime = ' '): string {
  const value = typeof param === 'number' ? param : `[${param.join(',')}]`;
  const beforeTime = transport === transports.broker ? spaceBeforeTime : '"add":null,';
  return `{"method":"${method}","param":${value},${beforeTime}"time":${DateUtils.getTimeStamp()}}`;
}

/** "find" queries the status, "CH-SETTING" the limits, and "SETTING" the settings of the device itself. */
export type Query = 'find' | 'CH-SETTING' | 'SETTING';
export const formatQuery = (method: Query): string =>
  `{"method":"${method}","param":${method === 'find' ? '""' : 0}, "time":${DateUtils.getTimeStamp()}}`;

function toFiniteNumber(value: unknown): number | undefined {
  const number = parseNumber(value);
  return Number.isFinite(number) ? number : undefined;
}

/** Creates a record with a value for each name. `getValue` also gets the position of the name. */
const createRecord = <Name extends string, T>(names: readonly Name[], getValue: (name: Name, n: number) => T) =>
  Object.fromEntries(names.map((name, n) => [name, getValue(name, n)])) as Record<Name, T>;

// The report "pwm_return": the status.

const statusHead = ['power', 'runState', 'autoStart', 'workMode'] as const;
const dualStatusTail = ['k1', 'k2', 'o1', 'o2', 'deadTime', 'phaseShift', 'phaseSwitch', 'runTime'] as const;
/** `waiBuXinHaoMoShi` is the external signal mode. */
const singleStatusTail = ['k1', 'k2', 'o1', 'o2', 'runTime', 'waiBuXinHaoMoShi'] as const;

const waveFields = ['freqRange', 'freqValue', 'dutyCycle'] as const;
const counterFields = ['pulseCount', 'fixedPulseEnable', 'fixedPulseCount', 'analogVoltage'] as const;
const dualChannelFields = [...waveFields, 'phase', 'enable', ...counterFields] as const;
/** `zhengMaiChongShiJian` and `fuMaiChongShiJian` are the durations of the positive and the negative pulse. */
const singleChannelFields = [...waveFields, 'zhengMaiChongShiJian', 'fuMaiChongShiJian', ...counterFields] as const;

const statusFields = [...statusHead, ...dualStatusTail, ...singleStatusTail];
const channelFields = [...dualChannelFields, ...singleChannelFields];

/**
 * `k1` and `k2` are lamps, `o1` and `o2` are outputs. `runTime` is in seconds. Fields that this kind of generator
 * doesn't report are 0.
 */
export type Status = Record<(typeof statusFields)[number], number>;
/**
 * `freqRange` and `freqValue` are the parts of a `PwmFreqGear`. `dutyCycle` is in tenths of a percent, `analogVoltage`
 * in hundredths of a volt. Pulse durations are in ms.
 */
export type Channel = Record<(typeof channelFields)[number], number>;

// The report "CH-SETTING": the limits.

const freqLimitFields = ['freqLowerGear', 'freqLowerValue', 'freqUpperGear', 'freqUpperValue'] as const;
const dualLimitFields = [...freqLimitFields, 'dutyLower', 'dutyUpper', 'analogControlMode', 'analogMax'] as const;
const pulseLimitFields = ['positivePulseMin', 'positivePulseMax', 'negativePulseMin', 'negativePulseMax'] as const;
const singleLimitFields = [...dualLimitFields, ...pulseLimitFields];

/**
 * The raw values. Duty cycles are in tenths of a percent, pulse durations in ms. `analogMax`, the full scale of the
 * analog input, is in tenths of a volt.
 */
export type Limits = Record<(typeof singleLimitFields)[number], number>;

/** What the analog input controls: the values of `analogControlMode`. */
export const analogTargets = { none: 0, frequency: 1, dutyCycle: 2 };

export interface Layout {
  /** The fields of each channel. In a status, they are between `statusHead` and `tail`. */
  channels: readonly (readonly (keyof Channel)[])[];
  tail: readonly (keyof Status)[];
  limits: readonly (keyof Limits)[];
}

export const layouts = {
  dual: { channels: [dualChannelFields, dualChannelFields], tail: dualStatusTail, limits: dualLimitFields },
  single: { channels: [singleChannelFields], tail: singleStatusTail, limits: singleLimitFields },
} satisfies Record<string, Layout>;

/** Parses a status report. Missing and invalid values become 0. */
export function parseStatus(layout: Layout, param: readonly unknown[]): { status: Status; channels: Channel[] } {
  const values = param.map(value => (typeof value === 'boolean' ? Number(value) : toFiniteNumber(value)));
  /** Takes the next values from the list, so the order of the calls matters. */
  const takeFields = (names: readonly string[]): Record<string, number | undefined> =>
    createRecord(names, () => values.shift());
  const headValues = takeFields(statusHead);
  const channels = layout.channels.map(names => takeFields(names));
  const tailValues = takeFields(layout.tail);
  return {
    status: createRecord(statusFields, name => headValues[name] ?? tailValues[name] ?? 0),
    channels: channels.map(channel => createRecord(channelFields, name => channel[name] ?? 0)),
  };
}

/**
 * Parses the limits of each channel. Returns `undefined` for a channel with an invalid limit, because each command
 * sends all limits, and would replace the generator's valid one.
 */
export function parseLimits({ channels, limits: names }: Layout, param: unknown): (Limits | undefined)[] {
  return channels.map((_, channel) => {
    // With one channel, the report contains its limits directly, not in a list of their own.
    const list = channels.length > 1 ? itemAt(param, channel) : param;
    const values = names.map((_name, n) => toFiniteNumber(itemAt(list, n)));
    if (values.includes(undefined)) return undefined;
    // Both lists of names have the same order. The longer one also has the limits for pulses.
    return createRecord(singleLimitFields, (_name, n) => values[n] ?? 0);
  });
}

export const toLimitList = (layout: Layout, limits: Limits): number[] => layout.limits.map(name => limits[name]);

// The report "SETTING": the settings of the device itself.

/**
 * Except for `model` and `firmware`, these are also the names of the commands that change the settings. `SIGEMODE` is
 * the external signal mode, `OUTMODE` the independent control of the two outputs, `TIMECTL` the time control switch,
 * and `OUTTIME` the time limit of the output in seconds.
 */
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
