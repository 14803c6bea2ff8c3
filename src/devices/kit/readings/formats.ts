/** The fixed-width forms in which a supply's readings are shown. Each takes a number or its text; all else reads "--". */
import { clamp } from '../../../shell/clamp';
import { truncateDecimal, toRawNumber, roundDecimal, shiftAndRound } from './decimals';

export type Format = (value: unknown) => string;

/** `write` gets the number, and the sign and the whole digits of its magnitude. */
const createFormat =
  (formatMagnitude: (number: number, sign: string, integerDigits: string) => string): Format =>
  value => {
    const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : NaN;
    const integerDigits = truncateDecimal(Math.abs(number), 0);
    return integerDigits === undefined ? '--' : formatMagnitude(number, number < 0 ? '-' : '', integerDigits);
  };

/** The magnitude, cut, with at least two digits before the point. */
const padMagnitude = (number: number, decimals: number): string =>
  truncateDecimal(Math.abs(number), decimals)!.padStart(decimals ? decimals + 3 : 2, '0');

/** Cut toward minus infinity. */
function floorDecimal(number: number, decimals: number): string {
  const text = truncateDecimal(number, decimals)!;
  return Number(text) <= number ? text : shiftAndRound(toRawNumber(text, decimals)! - 1, decimals, decimals)!;
}

export const formatVoltage = createFormat(number => roundDecimal(number, 2)!.padStart(5, '0'));

export const formatCurrent = createFormat(number => floorDecimal(number, 3));

export const formatNumber = createFormat((number, sign) => sign + padMagnitude(number, 2));

export const formatBigCurrent = createFormat((number, sign, integerDigits) =>
  integerDigits.length > 3 ? '1000' : formatNumber(number),
);

export const formatPower = createFormat(
  (number, sign, integerDigits) => sign + padMagnitude(number, clamp(4 - integerDigits.length, 0, 2)),
);

export const formatBigPower = createFormat((number, sign) => (number === 0 ? '000.0' : sign + padMagnitude(number, 1)));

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
export const formatChartCurrent = createFormat((number, sign, integerDigits) =>
  integerDigits.length > 3 ? sign + integerDigits : floorDecimal(number, 4 - integerDigits.length),
);
