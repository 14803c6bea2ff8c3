/**
 * Formats for the readings of a power supply. Each takes a number or a numeric string, and returns "--" for anything
 * else.
 */
import { clamp } from '../../../shell/clamp';
import { formatRawNumber, roundDecimal, truncateDecimal, toRawNumber } from './decimals';

export type Formatter = (value: unknown) => string;

/**
 * Creates a function that returns "--" for anything but a number, and otherwise the result of `format`. `format` gets
 * the number, its sign ("-" or empty), and the integer digits of its absolute value.
 */
const createFormatter =
  (format: (number: number, sign: string, integerDigits: string) => string): Formatter =>
  value => {
    const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : NaN;
    const integerDigits = truncateDecimal(Math.abs(number), 0);
    if (integerDigits === undefined) return '--';
    const sign = number < 0 ? '-' : '';
    return format(number, sign, integerDigits);
  };

/** Truncates the absolute value, and pads it to at least two digits before the decimal point. */
const padMagnitude = (number: number, decimals: number): string =>
  truncateDecimal(Math.abs(number), decimals)!.padStart(decimals ? decimals + 3 : 2, '0');

/** Rounds down to `decimals` decimals, also below zero: -0.0005 becomes -0.001. */
function floorDecimal(number: number, decimals: number): string {
  const truncatedText = truncateDecimal(number, decimals)!;
  if (Number(truncatedText) <= number) return truncatedText;
  const nextLowerNumber = toRawNumber(truncatedText, decimals)! - 1;
  return formatRawNumber(nextLowerNumber, decimals)!;
}

/** Rounds to two decimals: 1.238 becomes "01.24". */
export const formatVoltage = createFormatter(number => roundDecimal(number, 2)!.padStart(5, '0'));

/** Rounds down to three decimals: 1.2389 becomes "1.238". */
export const formatCurrent = createFormatter(number => floorDecimal(number, 3));

/** Truncates to two decimals: 1.238 becomes "01.23". */
export const formatNumber = createFormatter((number, sign) => sign + padMagnitude(number, 2));

/** The current of a big model. Like `formatNumber`, but shows "1000" from 1000 on. */
export const formatBigCurrent = createFormatter((number, sign, integerDigits) =>
  integerDigits.length > 3 ? '1000' : formatNumber(number),
);

/** Truncates to two decimals below 100, one below 1000, and none above: "12.34", "123.4", "1234". */
export const formatPower = createFormatter(
  (number, sign, integerDigits) => sign + padMagnitude(number, clamp(4 - integerDigits.length, 0, 2)),
);

/** The power of a big model. Truncates to one decimal: 12.38 becomes "12.3". */
export const formatBigPower = createFormatter((number, sign) =>
  number === 0 ? '000.0' : sign + padMagnitude(number, 1),
);

/** All formats by name, for components that get the name as a prop. */
export const formats = {
  formatVoltage,
  formatCurrent,
  formatBigCurrent,
  formatNumber,
  formatPower,
  formatBigPower,
};
export type FormatName = keyof typeof formats;

/** Formats a current for the live chart, with four digits in total. */
export const formatChartCurrent = createFormatter((number, sign, integerDigits) =>
  integerDigits.length > 3 ? sign + integerDigits : floorDecimal(number, 4 - integerDigits.length),
);
