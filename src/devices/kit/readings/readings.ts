/** Reads single values of a device's status, and formats some of them for display. */
import { type TextKey, t } from '../../../shell/i18n';
import { parseNumber } from './parseNumber';
import { formatRawNumber } from './decimals';

/**
 * The value at a position of a status array. `undefined` if `status` isn't an array, because devices may send anything.
 */
export const itemAt = (status: unknown, position: number): unknown =>
  Array.isArray(status) ? (status as unknown[])[position] : undefined;

/** Compares a reported value with a code. Devices send codes as numbers or as strings. */
export const equalsCode = (value: unknown, code: number): boolean => parseNumber(value) === code;

/** Parses the state of a switch, which devices report as 1 or 0. `undefined` if the value isn't a number. */
export function parseSwitch(value: unknown): boolean | undefined {
  const code = parseNumber(value);
  return Number.isNaN(code) ? undefined : code === 1;
}

/** Whether the device has reported a value other than 0. */
export const isNonZero = (value: unknown): boolean => value !== undefined && value !== null && !equalsCode(value, 0);

/** The maximum length of a string that can be a reading. */
const maxReadingLength = 12;

/**
 * Converts a reported number or string to text. Returns `undefined` for strings of more than 12 characters, because
 * they can't be readings. For names and ids, which may be longer, use `asOptionalText`.
 */
export function parseShortText(value: unknown): string | undefined {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' && value.length <= maxReadingLength ? value : undefined;
}

/** Returns a number as the device wrote it, including zeros at the end. `undefined` if the value isn't a number. */
export const parseNumericText = (value: unknown): string | undefined =>
  Number.isFinite(parseNumber(value)) ? parseShortText(value) : undefined;

export interface SplitNumber {
  integer: string;
  fraction: string;
}

/** Splits a reading at the decimal point, so that the integer part can be shown larger. */
export function splitNumber(value: unknown): SplitNumber {
  const text = parseShortText(value);
  if (text === undefined) return { integer: '--', fraction: '-' };
  const [integer = '', fraction] = text.split('.');
  return { integer, fraction: fraction || '0' };
}

/** Fills a reading of three digits up to four: "1.23" becomes "01.23". */
export function prependZeroIfTotalLengthIsThree(text: string): string {
  return text.replace('.', '').length === 3 ? `0${text}` : text;
}

/**
 * Formats a PWM generator's frequency for display. `range` is a code that the generator reports with the value. It
 * decides the unit and the decimals.
 */
export function xianShiZhi(range: unknown, value: unknown): string {
  const rawText = parseShortText(value) ?? '--';
  if (equalsCode(range, 0)) return `${rawText}Hz`;
  if (equalsCode(range, 1)) return `${formatRawNumber(value, 2) ?? rawText}KHz`;
  if (equalsCode(range, 2)) return `${formatRawNumber(value, 1) ?? rawText}KHz`;
  if (equalsCode(range, 3)) return `${rawText}KHz`;
  return rawText;
}

/** The index is the fault code. */
const faultTexts: TextKey[] = ['正常', '传感器异常', '高温报警', '低温报警', '过于潮湿', '过于干燥'];

/** The text for the fault code of a thermostat or channel. `undefined` for unknown codes. */
export function getYiChangZhuangTai(code: unknown): string | undefined {
  const key = faultTexts[parseNumber(code)];
  return key && t(key);
}
