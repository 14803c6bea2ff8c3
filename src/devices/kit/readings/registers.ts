/** The status array of a DC power supply, position by position: how each value is read, shown, typed and sent. */
import { t, type TextKey } from '../../../shell/i18n';
import type { KeypadRequest } from '../entry/Keypad';
import { numberOf } from './numberOf';
import { toRawNumber, roundDecimal, shiftAndRound } from './decimals';
import { type Format, formatBigCurrent, formatBigPower, formatCurrent, formatPower, formatVoltage } from './formats';
import { itemAt } from './readings';

/** One for both classes of models, or the small models' and the big models'. */
type ByModelSize<T> = T | readonly [small: T, big: T];

export interface Register {
  at: number;
  /** Of the raw unit: they give the divisor, the text and the factor of what is typed. None: whole units. */
  decimals?: ByModelSize<number>;
  /** Decimals of the text and of the keypad, where they are others. */
  shownDecimals?: number;
  typedDecimals?: number;
  /** "º" stands for the temperature unit that the supply is set to. */
  unit?: string;
  format?: ByModelSize<Format>;
  /** Of its keypad; with a colon, of its cell. */
  keypadTitle?: TextKey;
  caption?: TextKey;
  /** Before the point, on the keypad. */
  integerDigits?: ByModelSize<number>;
  allowsNegative?: true;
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
  energy: { at: 5, decimals: 3, shownDecimals: 2, unit: 'Wh' },
  hours: { at: 6 },
  minutes: { at: 7 },
  seconds: { at: 8 },
  temperature: { at: 9, decimals: 1, unit: 'º' },
  probe: { at: 10, decimals: 1, unit: 'º' },
  mode: { at: 11 },
  'V-SET': { at: 12, ...volts, integerDigits: 3, allowsNegative: true, keypadTitle: '设置电压', caption: 'DIANYUAN设置电压' },
  'I-SET': { at: 13, ...amperes, integerDigits: [1, 2], keypadTitle: '设置电流', caption: 'DIANYUAN设置电流' },
  LOCK: { at: 14 },
  alarm: { at: 15 },
  ONOFF: { at: 16 },
  'F-C': { at: 17 },
  BUZZER: { at: 18 },
  SLEEP: { at: 19, unit: 'm' },
  'B-LED': { at: 20 },
  'EXTRACT-M': { at: 21 },
  'S-LVP': { at: 22, ...volts, integerDigits: 3, keypadTitle: '欠压保护', caption: 'DIANYUAN欠压保护' },
  'S-OVP': { at: 23, ...volts, integerDigits: 3, keypadTitle: '过压保护', caption: 'DIANYUAN过压保护' },
  'S-OCP': { at: 24, ...amperes, integerDigits: [1, 2], keypadTitle: '过流保护', caption: 'DIANYUAN过流保护' },
  'S-OPP': { at: 25, ...watts, decimals: [1, 0], integerDigits: [3, 4], keypadTitle: '最大功率', caption: 'DIANYUAN最大功率' },
  'S-OHP_H': { at: 26, unit: 'h', integerDigits: 2, keypadTitle: '最大时间', caption: 'DIANYUAN最大时间' },
  'S-OHP_M': { at: 27, unit: 'm', integerDigits: 2, keypadTitle: '最大时间', caption: 'DIANYUAN最大时间' },
  'S-OAH': { at: 28, decimals: [3, 2], typedDecimals: 3, unit: 'Ah', integerDigits: 5, keypadTitle: '最大容量', caption: 'DIANYUAN最大容量' },
  'S-OWH': { at: 29, decimals: [2, 1], typedDecimals: 3, unit: 'Wh', integerDigits: 5, keypadTitle: '最大能量', caption: 'DIANYUAN最大能量' },
  'S-OTP': { at: 30, unit: 'º', integerDigits: 3, keypadTitle: '过温保护', caption: 'DIANYUAN过温保护' },
  'S-INI': { at: 31, caption: 'DIANYUAN上电状态' },
  model: { at: 32 },
  version: { at: 33 },
  standby: { at: 34 },
  'S-ETP': { at: 36, unit: 'º', integerDigits: 3, keypadTitle: '探头过温', caption: 'DIANYUAN探头过温' },
  BaudRate: { at: 38 },
  SlaveAdd: { at: 39 },
  battery: { at: 40 },
} as const satisfies Record<string, Register>;

export type RegisterName = keyof typeof registers;
/** Those that are typed on the keypad. */
export type EditableRegister = {
  [N in RegisterName]: (typeof registers)[N] extends { integerDigits: unknown } ? N : never;
}[RegisterName];

/**
 * Raw values by name; what was no number is missing. `model` decides the scales and "F-C" the temperature unit, so values
 * from elsewhere (a data group, a slave) are laid over these two.
 */
export type SupplyValues = Readonly<Partial<Record<RegisterName, number>>>;

const registerNames = Object.keys(registers) as RegisterName[];
const noProbeValue = 8888;

export function readSupply(powerReadParam: unknown): SupplyValues {
  const supply: Partial<Record<RegisterName, number>> = {};
  for (const name of registerNames) {
    const raw = numberOf(itemAt(powerReadParam, registers[name].at));
    if (Math.abs(raw) <= Number.MAX_SAFE_INTEGER) supply[name] = raw;
  }
  return supply;
}

/** Big models count current, power and their limits in coarser steps. */
const isBig = (model: unknown): boolean => numberOf(model) >= 0x6001;

const pickByModelSize = <T>(value: ByModelSize<T>, { model }: SupplyValues): T =>
  Array.isArray(value) ? (value[isBig(model) ? 1 : 0] as T) : (value as T);

const registerOf = (name: RegisterName): Register => registers[name];

export const registerDecimals = (supply: SupplyValues, name: RegisterName): number =>
  pickByModelSize(registerOf(name).decimals ?? 0, supply);

/** The energy limit is shown in kilowatt-hours from ten of them on. */
const isShownInKilo = (supply: SupplyValues, name: RegisterName): boolean =>
  name === 'S-OWH' && (supply[name] ?? 0) >= 10 ** (4 + registerDecimals(supply, name));

/** Both signs begin with the ordinal sign, not the degree sign. No unit is named before the supply has said which. */
export function registerUnit(supply: SupplyValues, name: RegisterName): string {
  const { unit = '' } = registerOf(name);
  if (unit === 'º') return supply['F-C'] === undefined ? '' : supply['F-C'] === 0 ? 'ºC' : 'ºF';
  return isShownInKilo(supply, name) ? 'KWh' : unit;
}

/** The value in its unit, before any format: what a keypad opens with. */
export function registerValue(
  supply: SupplyValues,
  name: RegisterName,
  decimalsToShow = registerOf(name).shownDecimals,
): string | undefined {
  if (name === 'probe' && supply.probe === noProbeValue) return undefined;
  const decimals = registerDecimals(supply, name);
  return shiftAndRound(supply[name], decimals + (isShownInKilo(supply, name) ? 3 : 0), decimalsToShow ?? decimals);
}

/** The reading in its format, without the unit. */
export function formatRegister(supply: SupplyValues, name: RegisterName): string {
  const { format } = registerOf(name);
  const reading = registerValue(supply, name);
  return format ? pickByModelSize(format, supply)(reading) : (reading ?? '--');
}

/** What is sent for a typed number. Only the energy limit asks for the unit. */
export const toRawRegister = (
  supply: SupplyValues,
  name: RegisterName,
  typed: string,
  unit?: string,
): number | undefined => toRawNumber(typed, registerDecimals(supply, name) + (unit === 'KWh' ? 3 : 0));

/** The keypad of a register, for `Keypad.open`. */
export function registerKeypad(
  supply: SupplyValues,
  name: EditableRegister,
  send: (raw: number) => void,
): KeypadRequest {
  const { keypadTitle, integerDigits, typedDecimals, allowsNegative } = registerOf(name);
  return {
    title: t(keypadTitle!),
    value: registerValue(supply, name),
    unit: registerUnit(supply, name),
    units: name === 'S-OWH' ? ['KWh', 'Wh'] : undefined,
    decimalPlaces: typedDecimals ?? registerDecimals(supply, name),
    maxIntegerDigits: pickByModelSize(integerDigits, supply),
    allowNegative: allowsNegative ?? false,
    send: (number, { unit }) => send(toRawRegister(supply, name, number, unit)!),
  };
}

/** A reading as a share of its limit, in percent: one decimal below 1, else none. Nothing where there is no limit. */
export function smallPercent(supply: SupplyValues, name: RegisterName, limit: RegisterName): string | undefined {
  const [raw, max] = [supply[name], supply[limit]];
  if (raw === undefined || max === undefined || max <= 0) return undefined;
  const percent = (raw * 100) / (max * 10 ** (registerDecimals(supply, name) - registerDecimals(supply, limit)));
  return roundDecimal(percent, percent < 1 ? 1 : 0);
}

const protectionNames = ' OVP OCP OPP LVP OAH OHP OTP OEP OWH ICP IVP ETP BTF BCH BOV'.split(' ');

/** The protection that has tripped: empty for none, nothing for an unknown code. */
export const getDianYuanYiChang = (code: unknown): string | undefined =>
  code === '' ? '' : protectionNames[numberOf(code)];

/** The same on a supply's own screen, where an unknown code is shown as it is. */
export const getOCPCode = (code: number): string => getDianYuanYiChang(code) || String(code);

/** How the supply works at the moment. */
export const getDianYuanGongZuoMoShi = (mode: unknown): string => ['CV', 'CC', 'CP', 'MPPT'][numberOf(mode)] ?? '';

export const isTemperature = (name: RegisterName): boolean => registerOf(name).unit === 'º';
