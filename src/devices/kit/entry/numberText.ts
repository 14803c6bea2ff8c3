/**
 * Filters and formats numbers while the user types. They stay texts, so that "25.0" keeps its ".0", and "-" is
 * possible.
 */
import { parseNumber } from '../readings/parseNumber';
import { truncateDecimal } from '../readings/decimals';

export interface DecimalTextOptions {
  /** The maximum number of decimals, unless the text starts with the point. 0 removes the point too. */
  decimals?: number;
  /** Whether the text may start with a minus. */
  negative?: boolean;
}

/**
 * Removes everything but digits and points. Also removes what follows a minus after a digit: "7-5" becomes "7", not
 * "75".
 */
export const keepDigitsAndPoints = (text: string): string => text.replace(/([\d.])-.*|[^\d.]/g, '$1');

/**
 * Returns the text that a number field shows after each key. Keeps only digits, the first point, and a minus if
 * `negative` is set. Removes leading zeros of integers. If the field allows no decimals, "75.5" becomes "75", not
 * "755".
 */
export function decimalTextFilter(text: string, { decimals, negative }: DecimalTextOptions): string {
  const sign = negative && text.startsWith('-') ? '-' : '';
  const [whole = '', fraction] = keepDigitsAndPoints(text).split(/\.+/);
  if (fraction === undefined || decimals === 0) return sign + whole.replace(/^0+(?=\d)/, '');
  const shownFraction = whole ? fraction.slice(0, decimals) : fraction;
  return `${sign}${whole}.${shownFraction}`;
}

/** Limits a number to the range. A text that isn't a number yet, such as "-", stays unchanged. */
export function clampNumberText(text: string, min: number, max: number): string {
  const number = parseNumber(text);
  if (number > max) return String(max);
  if (number < min) return String(min);
  return text;
}

/**
 * Like `clampNumberText`, but for integers. Also replaces other spellings of `min`: if `min` is "0", "00" becomes "0".
 */
export function clampIntegerText(text: string, min: string, max: string): string {
  const number = parseNumber(text);
  if (number > Number(max)) return max;
  if (number <= Number(min)) return min;
  return text;
}

/** Returns the number at the start of a text, cut to exactly `decimals` decimals. `undefined` if there is no number. */
export function truncateLeadingNumber(text: string, decimals: number): string | undefined {
  const leadingNumber = /^\s*[+-]?\d*\.?\d*/.exec(text)?.[0];
  return truncateDecimal(leadingNumber, decimals);
}

/**
 * Formats a typed number for a command that contains it without quotes: "07.5" becomes "7.5", "12." becomes "12", and
 * "25.0" stays. `undefined` if the text isn't a number.
 */
export function formatNumberForCommand(text: string): string | undefined {
  const [, sign = '', whole = '', fraction = ''] = /^(-?)(\d*)\.?(\d*)$/.exec(text) ?? [];
  if (!whole && !fraction) return undefined;
  const integer = whole.replace(/^0+/, '') || '0';
  const number = fraction ? `${integer}.${fraction}` : integer;
  const isZero = !/[1-9]/.test(number);
  return isZero ? number : sign + number;
}
