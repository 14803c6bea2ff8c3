/** The fixed-width forms in which a supply's readings are shown. Each takes a number or its text; all else reads "--". */
import { clamp } from '../../../shell/clamp';
import { cut, rawOf, rounded, scaled } from './decimals';

export type Format = (value: unknown) => string;

/** `write` gets the number, and the sign and the whole digits of its magnitude. */
const format =
  (write: (number: number, sign: string, whole: string) => string): Format =>
  value => {
    const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : NaN;
    const whole = cut(Math.abs(number), 0);
    return whole === undefined ? '--' : write(number, number < 0 ? '-' : '', whole);
  };

/** The magnitude, cut, with at least two digits before the point. */
const filled = (number: number, decimals: number): string =>
  cut(Math.abs(number), decimals)!.padStart(decimals ? decimals + 3 : 2, '0');

/** Cut toward minus infinity. */
function floored(number: number, decimals: number): string {
  const text = cut(number, decimals)!;
  return Number(text) <= number ? text : scaled(rawOf(text, decimals)! - 1, decimals, decimals)!;
}

export const formatVoltage = format(number => rounded(number, 2)!.padStart(5, '0'));

export const formatCurrent = format(number => floored(number, 3));

export const formatNumber = format((number, sign) => sign + filled(number, 2));

export const formatBigCurrent = format((number, sign, whole) => (whole.length > 3 ? '1000' : formatNumber(number)));

export const formatPower = format((number, sign, whole) => sign + filled(number, clamp(4 - whole.length, 0, 2)));

export const formatBigPower = format((number, sign) => (number === 0 ? '000.0' : sign + filled(number, 1)));

/** By name, for widgets that are told in which form to write. */
export const formats = {
  formatVoltage,
  formatCurrent,
  formatBigCurrent,
  formatNumber,
  formatPower,
  formatBigPower,
};
export type FormatName = keyof typeof formats;

/** Four digits, wherever the point stands: the live chart's form of a current. */
export const formatChartCurrent = format((number, sign, whole) =>
  whole.length > 3 ? sign + whole : floored(number, 4 - whole.length),
);
