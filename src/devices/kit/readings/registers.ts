/** The status array of a DC power supply, position by position: how each value is read, shown, typed and sent. */
import { t, type TextKey } from '../../../shell/i18n';
import type { KeypadRow } from '../entry/Keypad';
import { numberOf } from './numberOf';
import { rawOf, rounded, scaled } from './decimals';
import { type Format, formatBigCurrent, formatBigPower, formatCurrent, formatPower, formatVoltage } from './formats';
import { at } from './readings';

/** One for both classes of models, or the small models' and the big models'. */
type ByClass<T> = T | readonly [small: T, big: T];

export interface Register {
  at: number;
  /** Of the raw unit: they give the divisor, the text and the factor of what is typed. None: whole units. */
  decimals?: ByClass<number>;
  /** Decimals of the text and of the keypad, where they are others. */
  shown?: number;
  typed?: number;
  /** "º" stands for the temperature unit that the supply is set to. */
  unit?: string;
  format?: ByClass<Format>;
  /** Of its keypad; with a colon, of its cell. */
  title?: TextKey;
  caption?: TextKey;
  /** Before the point, on the keypad. */
  digits?: ByClass<number>;
  negative?: true;
}

const volts = { decimals: 2, unit: 'V' } as const;
const amperes = { decimals: [3, 2], unit: 'A', format: [formatCurrent, formatBigCurrent] } as const;
const watts = { unit: 'W', format: [formatPower, formatBigPower] } as const;

/** A name in capitals is also the method that writes the register. */
// prettier-ignore
export const registers = {
  voltage: { at: 0, ...volts, format: formatVoltage },
  current: { at: 1, ...amperes },
  power: { at: 2, ...watts, decimals: [2, 1] },
  input: { at: 3, ...volts },
  capacity: { at: 4, decimals: 3, unit: 'Ah' },
  energy: { at: 5, decimals: 3, shown: 2, unit: 'Wh' },
  hours: { at: 6 },
  minutes: { at: 7 },
  seconds: { at: 8 },
  temperature: { at: 9, decimals: 1, unit: 'º' },
  probe: { at: 10, decimals: 1, unit: 'º' },
  mode: { at: 11 },
  'V-SET': { at: 12, ...volts, digits: 3, negative: true, title: '设置电压', caption: 'DIANYUAN设置电压' },
  'I-SET': { at: 13, ...amperes, digits: [1, 2], title: '设置电流', caption: 'DIANYUAN设置电流' },
  LOCK: { at: 14 },
  alarm: { at: 15 },
  ONOFF: { at: 16 },
  'F-C': { at: 17 },
  BUZZER: { at: 18 },
  SLEEP: { at: 19, unit: 'm' },
  'B-LED': { at: 20 },
  'EXTRACT-M': { at: 21 },
  'S-LVP': { at: 22, ...volts, digits: 3, title: '欠压保护', caption: 'DIANYUAN欠压保护' },
  'S-OVP': { at: 23, ...volts, digits: 3, title: '过压保护', caption: 'DIANYUAN过压保护' },
  'S-OCP': { at: 24, ...amperes, digits: [1, 2], title: '过流保护', caption: 'DIANYUAN过流保护' },
  'S-OPP': { at: 25, ...watts, decimals: [1, 0], digits: [3, 4], title: '最大功率', caption: 'DIANYUAN最大功率' },
  'S-OHP_H': { at: 26, unit: 'h', digits: 2, title: '最大时间', caption: 'DIANYUAN最大时间' },
  'S-OHP_M': { at: 27, unit: 'm', digits: 2, title: '最大时间', caption: 'DIANYUAN最大时间' },
  'S-OAH': { at: 28, decimals: [3, 2], typed: 3, unit: 'Ah', digits: 5, title: '最大容量', caption: 'DIANYUAN最大容量' },
  'S-OWH': { at: 29, decimals: [2, 1], typed: 3, unit: 'Wh', digits: 5, title: '最大能量', caption: 'DIANYUAN最大能量' },
  'S-OTP': { at: 30, unit: 'º', digits: 3, title: '过温保护', caption: 'DIANYUAN过温保护' },
  'S-INI': { at: 31, caption: 'DIANYUAN上电状态' },
  model: { at: 32 },
  version: { at: 33 },
  standby: { at: 34 },
  'S-ETP': { at: 36, unit: 'º', digits: 3, title: '探头过温', caption: 'DIANYUAN探头过温' },
  BaudRate: { at: 38 },
  SlaveAdd: { at: 39 },
  battery: { at: 40 },
} as const satisfies Record<string, Register>;

export type RegisterName = keyof typeof registers;
/** Those that are typed on the keypad. */
export type TypedName = {
  [N in RegisterName]: (typeof registers)[N] extends { digits: unknown } ? N : never;
}[RegisterName];

/**
 * Raw values by name; what was no number is missing. `model` decides the scales and "F-C" the temperature unit, so values
 * from elsewhere (a data group, a slave) are laid over these two.
 */
export type Supply = Readonly<Partial<Record<RegisterName, number>>>;

const names = Object.keys(registers) as RegisterName[];
const noProbe = 8888;

export function readSupply(powerReadParam: unknown): Supply {
  const supply: Partial<Record<RegisterName, number>> = {};
  for (const name of names) {
    const raw = numberOf(at(powerReadParam, registers[name].at));
    if (Math.abs(raw) <= Number.MAX_SAFE_INTEGER) supply[name] = raw;
  }
  return supply;
}

/** Big models count current, power and their limits in coarser steps. */
const isBig = (model: unknown): boolean => numberOf(model) >= 0x6001;

const ofClass = <T>(value: ByClass<T>, { model }: Supply): T =>
  Array.isArray(value) ? (value[isBig(model) ? 1 : 0] as T) : (value as T);

const rowOf = (name: RegisterName): Register => registers[name];

export const decimalsOf = (supply: Supply, name: RegisterName): number => ofClass(rowOf(name).decimals ?? 0, supply);

/** The energy limit is shown in kilowatt-hours from ten of them on. */
const inKilo = (supply: Supply, name: RegisterName): boolean =>
  name === 'S-OWH' && (supply[name] ?? 0) >= 10 ** (4 + decimalsOf(supply, name));

/** Both signs begin with the ordinal sign, not the degree sign. No unit is named before the supply has said which. */
export function unitOf(supply: Supply, name: RegisterName): string {
  const { unit = '' } = rowOf(name);
  if (unit === 'º') return supply['F-C'] === undefined ? '' : supply['F-C'] === 0 ? 'ºC' : 'ºF';
  return inKilo(supply, name) ? 'KWh' : unit;
}

/** The value in its unit, before any format: what a keypad opens with. */
export function plainOf(supply: Supply, name: RegisterName, shown = rowOf(name).shown): string | undefined {
  if (name === 'probe' && supply.probe === noProbe) return undefined;
  const decimals = decimalsOf(supply, name);
  return scaled(supply[name], decimals + (inKilo(supply, name) ? 3 : 0), shown ?? decimals);
}

/** The reading in its format, without the unit. */
export function shownOf(supply: Supply, name: RegisterName): string {
  const { format } = rowOf(name);
  const reading = plainOf(supply, name);
  return format ? ofClass(format, supply)(reading) : (reading ?? '--');
}

/** What is sent for a typed number. Only the energy limit asks for the unit. */
export const rawFor = (supply: Supply, name: RegisterName, typed: string, unit?: string): number | undefined =>
  rawOf(typed, decimalsOf(supply, name) + (unit === 'KWh' ? 3 : 0));

/** The keypad of a register, for `Keypad.open`. */
export function keypadFor(supply: Supply, name: TypedName, send: (raw: number) => void): KeypadRow {
  const { title, digits, typed, negative } = rowOf(name);
  return {
    title: t(title!),
    value: plainOf(supply, name),
    unit: unitOf(supply, name),
    units: name === 'S-OWH' ? ['KWh', 'Wh'] : undefined,
    decimalPlaces: typed ?? decimalsOf(supply, name),
    maxIntegerDigits: ofClass(digits, supply),
    allowNegative: negative ?? false,
    send: (number, { unit }) => send(rawFor(supply, name, number, unit)!),
  };
}

/** A reading as a share of its limit, in percent: one decimal below 1, else none. Nothing where there is no limit. */
export function smallPercent(supply: Supply, name: RegisterName, limit: RegisterName): string | undefined {
  const [raw, most] = [supply[name], supply[limit]];
  if (raw === undefined || most === undefined || most <= 0) return undefined;
  const percent = (raw * 100) / (most * 10 ** (decimalsOf(supply, name) - decimalsOf(supply, limit)));
  return rounded(percent, percent < 1 ? 1 : 0);
}

const protections = ' OVP OCP OPP LVP OAH OHP OTP OEP OWH ICP IVP ETP BTF BCH BOV'.split(' ');

/** The protection that has tripped: empty for none, nothing for an unknown code. */
export const getDianYuanYiChang = (code: unknown): string | undefined =>
  code === '' ? '' : protections[numberOf(code)];

/** The same on a supply's own screen, where an unknown code is shown as it is. */
export const getOCPCode = (code: number): string => getDianYuanYiChang(code) || String(code);

/** How the supply works at the moment. */
export const getDianYuanGongZuoMoShi = (mode: unknown): string => ['CV', 'CC', 'CP', 'MPPT'][numberOf(mode)] ?? '';

export const isTemperature = (name: RegisterName): boolean => rowOf(name).unit === 'º';
