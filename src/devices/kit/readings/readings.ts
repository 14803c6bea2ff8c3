/** What devices report, number by number, as the texts that people read. */
import { type TextKey, t } from '../../../shell/i18n';
import { numberOf } from './numberOf';
import { shiftAndRound } from './decimals';

/** A status is a list of values, and what is no list holds nothing: any device may say anything. */
export const itemAt = (status: unknown, position: number): unknown =>
  Array.isArray(status) ? (status as unknown[])[position] : undefined;

/** Devices write a code as a number or as the text that spells it. */
export const isCode = (value: unknown, code: number): boolean => numberOf(value) === code;

/** How a switch stands that devices write as 1 or 0; nothing where they have not told. */
export function isOn(value: unknown): boolean | undefined {
  const code = numberOf(value);
  return Number.isNaN(code) ? undefined : code === 1;
}

/** A device has given a code, and it is not 0. */
export const isSet = (value: unknown): boolean => value !== undefined && value !== null && !isCode(value, 0);

/** Longer than any reading; what is longer is none. Names and ids may be: `maybeText` reads them. */
const maxLength = 12;
export const textOf = (value: unknown): string | undefined =>
  typeof value === 'number' || (typeof value === 'string' && value.length <= maxLength) ? String(value) : undefined;

/** A number in the device's own spelling; of all else nothing. */
export const numericText = (value: unknown): string | undefined =>
  Number.isFinite(numberOf(value)) ? textOf(value) : undefined;

export interface SplitNumber {
  integer: string;
  fraction: string;
}

/** Cuts a reading at its point, to draw the whole part large. */
export function splitNumber(value: unknown): SplitNumber {
  const text = textOf(value);
  if (text === undefined) return { integer: '--', fraction: '-' };
  const [integer = '', fraction] = text.split('.');
  return { integer, fraction: fraction || '0' };
}

export function prependZeroIfTotalLengthIsThree(text: string): string {
  return text.replace('.', '').length === 3 ? `0${text}` : text;
}

/** A frequency of the PWM generators, which report its range beside the number. */
export function xianShiZhi(range: unknown, value: unknown): string {
  const raw = textOf(value) ?? '--';
  if (isCode(range, 0)) return `${raw}Hz`;
  if (isCode(range, 1)) return `${shiftAndRound(value, 2, 2) ?? raw}KHz`;
  if (isCode(range, 2)) return `${shiftAndRound(value, 1, 1) ?? raw}KHz`;
  return isCode(range, 3) ? `${raw}KHz` : raw;
}

const faultTexts: TextKey[] = ['正常', '传感器异常', '高温报警', '低温报警', '过于潮湿', '过于干燥'];

/** What a thermostat's or a channel's fault code says; unknown codes say nothing. */
export function getYiChangZhuangTai(code: unknown): string | undefined {
  const key = faultTexts[numberOf(code)];
  return key && t(key);
}
