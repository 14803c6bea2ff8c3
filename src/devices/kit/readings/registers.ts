/**
 * The registers of a DC power supply, which are its readings and settings. The supply reports their raw values in an
 * array. The table `registers` has the position of each register in this array, and says how to scale, display and edit
 * its value.
 */
import { t, type TextKey } from '../../../shell/i18n';
import type { KeypadRequest } from '../entry/Keypad';
import { parseNumber } from './parseNumber';
import { toRawNumber, roundDecimal, shiftAndRound } from './decimals';
import { type Formatter, formatBigCurrent, formatBigPower, formatCurrent, formatPower, formatVoltage } from './formats';
import { itemAt } from './readings';

/** One value for all models, or a pair: for small models and for big models. */
type ByModelSize<T> = T | readonly [small: T, big: T];

export interface Register {
  /** Index in the status array. */
  position: number;
  /** Decimals of the raw value: with 2, a raw 500 means 5.00. Without it the raw value is in whole units. */
  decimals?: ByModelSize<number>;
  /** Decimals of the displayed text, if different from `decimals`. */
  shownDecimals?: number;
  /** Decimals that can be typed on the keypad, if different from `decimals`. */
  typedDecimals?: number;
  /** "º" stands for the temperature unit that is set on the supply. */
  unit?: string;
  /** Formats the scaled value. Without it, the scaled value is shown as it is. */
  format?: ByModelSize<Formatter>;
  /** Title of the keypad. */
  keypadTitle?: TextKey;
  /** Label of the cell that shows the value. It ends with a colon. */
  caption?: TextKey;
  /** How many digits can be typed before the decimal point. */
  integerDigits?: ByModelSize<number>;
  allowsNegative?: true;
}

const volts = { decimals: 2, unit: 'V' } as const;
const amperes = { decimals: [3, 2], unit: 'A', format: [formatCurrent, formatBigCurrent] } as const;
const watts = { unit: 'W', format: [formatPower, formatBigPower] } as const;

/** A name in capitals is also the `method` of the command that changes the register. */
// prettier-ignore
export const registers = {
  voltage: { position: 0, ...volts, format: formatVoltage },
  current: { position: 1, ...amperes },
  power: { position: 2, ...watts, decimals: [2, 1] },
  input: { position: 3, ...volts },
  capacity: { position: 4, decimals: 3, unit: 'Ah' },
  energy: { position: 5, decimals: 3, shownDecimals: 2, unit: 'Wh' },
  hours: { position: 6 },
  minutes: { position: 7 },
  seconds: { position: 8 },
  temperature: { position: 9, decimals: 1, unit: 'º' },
  probe: { position: 10, decimals: 1, unit: 'º' },
  mode: { position: 11 },
  'V-SET': { position: 12, ...volts, integerDigits: 3, allowsNegative: true, keypadTitle: '设置电压', caption: 'DIANYUAN设置电压' },
  'I-SET': { position: 13, ...amperes, integerDigits: [1, 2], keypadTitle: '设置电流', caption: 'DIANYUAN设置电流' },
  LOCK: { position: 14 },
  alarm: { position: 15 },
  ONOFF: { position: 16 },
  'F-C': { position: 17 },
  BUZZER: { position: 18 },
  SLEEP: { position: 19, unit: 'm' },
  'B-LED': { position: 20 },
  'EXTRACT-M': { position: 21 },
  'S-LVP': { position: 22, ...volts, integerDigits: 3, keypadTitle: '欠压保护', caption: 'DIANYUAN欠压保护' },
  'S-OVP': { position: 23, ...volts, integerDigits: 3, keypadTitle: '过压保护', caption: 'DIANYUAN过压保护' },
  'S-OCP': { position: 24, ...amperes, integerDigits: [1, 2], keypadTitle: '过流保护', caption: 'DIANYUAN过流保护' },
  'S-OPP': { position: 25, ...watts, decimals: [1, 0], integerDigits: [3, 4], keypadTitle: '最大功率', caption: 'DIANYUAN最大功率' },
  'S-OHP_H': { position: 26, unit: 'h', integerDigits: 2, keypadTitle: '最大时间', caption: 'DIANYUAN最大时间' },
  'S-OHP_M': { position: 27, unit: 'm', integerDigits: 2, keypadTitle: '最大时间', caption: 'DIANYUAN最大时间' },
  'S-OAH': { position: 28, decimals: [3, 2], typedDecimals: 3, unit: 'Ah', integerDigits: 5, keypadTitle: '最大容量', caption: 'DIANYUAN最大容量' },
  'S-OWH': { position: 29, decimals: [2, 1], typedDecimals: 3, unit: 'Wh', integerDigits: 5, keypadTitle: '最大能量', caption: 'DIANYUAN最大能量' },
  'S-OTP': { position: 30, unit: 'º', integerDigits: 3, keypadTitle: '过温保护', caption: 'DIANYUAN过温保护' },
  'S-INI': { position: 31, caption: 'DIANYUAN上电状态' },
  model: { position: 32 },
  version: { position: 33 },
  standby: { position: 34 },
  'S-ETP': { position: 36, unit: 'º', integerDigits: 3, keypadTitle: '探头过温', caption: 'DIANYUAN探头过温' },
  BaudRate: { position: 38 },
  SlaveAdd: { position: 39 },
  battery: { position: 40 },
} as const satisfies Record<string, Register>;

export type RegisterName = keyof typeof registers;
/** Registers that the user changes with the keypad. */
export type EditableRegister = {
  [N in RegisterName]: (typeof registers)[N] extends { integerDigits: unknown } ? N : never;
}[RegisterName];

/**
 * Raw values by register name. A value is missing if the supply hasn't reported a number. To format the other values,
 * `model` and "F-C" are needed too: the model decides the scale of some values, and "F-C" is the temperature unit. A
 * data group has neither, so `parseGroup` adds them.
 */
export type SupplyValues = Readonly<Partial<Record<RegisterName, number>>>;

const registerNames = Object.keys(registers) as RegisterName[];
/** The probe's raw value while no probe is connected. */
const noProbeValue = 8888;

/** Parses the array that a supply reports. */
export function parseSupplyStatus(powerReadParam: unknown): SupplyValues {
  const supply: Partial<Record<RegisterName, number>> = {};
  for (const name of registerNames) {
    const raw = parseNumber(itemAt(powerReadParam, registers[name].position));
    // This is also false for `NaN`.
    if (Math.abs(raw) <= Number.MAX_SAFE_INTEGER) supply[name] = raw;
  }
  return supply;
}

/**
 * The lowest model code of the big models. They report some values, such as current and power, with one decimal less.
 */
export const firstBigModel = 0x6001;

const isBigModel = (model: unknown): boolean => parseNumber(model) >= firstBigModel;

const pickByModelSize = <T>(value: ByModelSize<T>, { model }: SupplyValues): T =>
  Array.isArray(value) ? (value[isBigModel(model) ? 1 : 0] as T) : (value as T);

const getRegister = (name: RegisterName): Register => registers[name];

export const getRegisterDecimals = (supply: SupplyValues, name: RegisterName): number =>
  pickByModelSize(getRegister(name).decimals ?? 0, supply);

/** Whether a value is shown in kWh instead of Wh. Only the energy limit is, from 10 kWh on. */
function isShownInKilowattHours(supply: SupplyValues, name: RegisterName): boolean {
  if (name !== 'S-OWH') return false;
  const rawEnergyLimit = supply[name] ?? 0;
  const rawTenKilowattHours = 10_000 * 10 ** getRegisterDecimals(supply, name);
  return rawEnergyLimit >= rawTenKilowattHours;
}

/** How many more decimals a value has in kWh than in Wh. */
const additionalKilowattHourDecimals = 3;

/**
 * The unit as text. Empty for a temperature until the supply reports the temperature unit. The texts "ºC" and "ºF"
 * begin with the ordinal sign, not with the degree sign.
 */
export function getRegisterUnit(supply: SupplyValues, name: RegisterName): string {
  const { unit = '' } = getRegister(name);
  if (unit !== 'º') return isShownInKilowattHours(supply, name) ? 'KWh' : unit;
  const temperatureUnit = supply['F-C'];
  if (temperatureUnit === undefined) return '';
  return temperatureUnit === 0 ? 'ºC' : 'ºF';
}

/** The scaled value without the register's format and unit. A keypad opens with this text. */
export function getScaledValue(
  supply: SupplyValues,
  name: RegisterName,
  decimalsToShow = getRegister(name).shownDecimals,
): string | undefined {
  if (name === 'probe' && supply.probe === noProbeValue) return undefined;
  const rawDecimals = getRegisterDecimals(supply, name);
  const isInKilowattHours = isShownInKilowattHours(supply, name);
  const places = isInKilowattHours ? rawDecimals + additionalKilowattHourDecimals : rawDecimals;
  return shiftAndRound(supply[name], places, decimalsToShow ?? rawDecimals);
}

/** The value as it is displayed, without the unit. */
export function formatRegister(supply: SupplyValues, name: RegisterName): string {
  const { format } = getRegister(name);
  const scaledValue = getScaledValue(supply, name);
  if (!format) return scaledValue ?? '--';
  const formatValue = pickByModelSize(format, supply);
  return formatValue(scaledValue);
}

/**
 * Converts a typed number to the raw value. `unit` is only needed for the energy limit, which can be typed in Wh or
 * kWh.
 */
export function toRawRegisterValue(
  supply: SupplyValues,
  name: RegisterName,
  typed: string,
  unit?: string,
): number | undefined {
  const rawDecimals = getRegisterDecimals(supply, name);
  return toRawNumber(typed, unit === 'KWh' ? rawDecimals + additionalKilowattHourDecimals : rawDecimals);
}

/** The options for `Keypad.open` to edit a register. `send` gets the raw value. */
export function createRegisterKeypad(
  supply: SupplyValues,
  name: EditableRegister,
  send: (raw: number) => void,
): KeypadRequest {
  const { keypadTitle, integerDigits, typedDecimals, allowsNegative } = getRegister(name);
  return {
    title: t(keypadTitle!),
    value: getScaledValue(supply, name),
    unit: getRegisterUnit(supply, name),
    units: name === 'S-OWH' ? ['KWh', 'Wh'] : undefined,
    decimalPlaces: typedDecimals ?? getRegisterDecimals(supply, name),
    maxIntegerDigits: pickByModelSize(integerDigits, supply),
    allowNegative: allowsNegative ?? false,
    send: (numberText, { unit }) => send(toRawRegisterValue(supply, name, numberText, unit)!),
  };
}

/**
 * Returns a value in percent of its limit, with one decimal below 1 %. `undefined` if the value is missing, or has no
 * limit.
 */
export function smallPercent(supply: SupplyValues, name: RegisterName, limit: RegisterName): string | undefined {
  const raw = supply[name];
  const max = supply[limit];
  if (raw === undefined || max === undefined || max <= 0) return undefined;
  // The raw values of the register and its limit can have different decimals.
  const additionalDecimals = getRegisterDecimals(supply, name) - getRegisterDecimals(supply, limit);
  const maxWithSameDecimals = max * 10 ** additionalDecimals;
  const percent = (raw * 100) / maxWithSameDecimals;
  return roundDecimal(percent, percent < 1 ? 1 : 0);
}

/** Abbreviations of the protections, by alarm code. Code 0 means that none has tripped. */
// prettier-ignore
const protectionNames = [
  '', 'OVP', 'OCP', 'OPP', 'LVP', 'OAH', 'OHP', 'OTP', 'OEP', 'OWH', 'ICP', 'IVP', 'ETP', 'BTF', 'BCH', 'BOV',
];

/**
 * The fault of a power supply: the protection that has tripped. Empty if there is none, `undefined` for unknown codes.
 */
export const getDianYuanYiChang = (code: unknown): string | undefined =>
  code === '' ? '' : protectionNames[parseNumber(code)];

/** Like `getDianYuanYiChang`, but returns the code itself if it has no name. Used on a supply's own screen. */
export const getOCPCode = (code: number): string => getDianYuanYiChang(code) || String(code);

/**
 * The working mode of a power supply: constant voltage, constant current, constant power, or MPPT (for solar panels).
 */
export const getDianYuanGongZuoMoShi = (mode: unknown): string => ['CV', 'CC', 'CP', 'MPPT'][parseNumber(mode)] ?? '';

export const isTemperatureRegister = (name: RegisterName): boolean => getRegister(name).unit === 'º';
