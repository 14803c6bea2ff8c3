/**
 * Exact decimal arithmetic. These functions move the decimal point within a string of digits, so there are no binary
 * rounding errors. Each of them takes a number, or a string that contains one, and returns `undefined` for anything
 * else. None returns "-0".
 */

/**
 * A number as text, without its sign and decimal point. `whole` or `fraction` can be empty, and `whole` can start with
 * zeros.
 */
interface Digits {
  negative: boolean;
  whole: string;
  fraction: string;
}

/** Parses a value and moves its decimal point to the left by `places`. */
function parseAndShiftLeft(value: unknown, places: number): Digits | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  const numberPattern = /^([+-]?)(\d{0,40})(?:\.(\d{0,40}))?(?:e([+-]?\d\d?))?$/i;
  const [, sign, whole = '', fraction = '', exponent = 0] = numberPattern.exec(String(value).trim()) ?? [];
  if (!whole && !fraction) return undefined;
  const pointPosition = whole.length + Number(exponent) - places;
  const negative = sign === '-';
  if (pointPosition <= 0) return { negative, whole: '', fraction: '0'.repeat(-pointPosition) + whole + fraction };
  const digits = (whole + fraction).padEnd(pointPosition, '0');
  return { negative, whole: digits.slice(0, pointPosition), fraction: digits.slice(pointPosition) };
}

/** Adds 1 to an integer of any length: "0199" becomes "0200". At least one digit must not be a 9. */
const incrementDigits = (digits: string): string =>
  digits.replace(
    /([0-8])(9*)$/,
    (_, lastDigit: string, nines: string) => `${Number(lastDigit) + 1}${'0'.repeat(nines.length)}`,
  );

/** Formats a number with exactly `decimals` decimals. Further ones are rounded, halves away from zero, or dropped. */
function formatDigits(
  { negative, whole, fraction }: Digits,
  decimals: number,
  furtherDecimals: 'round' | 'drop',
): string {
  const keptDigits = whole + fraction.padEnd(decimals, '0').slice(0, decimals);
  const isRoundedUp = furtherDecimals === 'round' && fraction.charAt(decimals) >= '5';
  const roundedDigits = isRoundedUp ? incrementDigits(`0${keptDigits}`) : keptDigits;
  const significantDigits = roundedDigits.replace(/^0+/, '');
  // Without digits, the number is 0, which has no sign.
  const sign = negative && significantDigits ? '-' : '';
  // At least one digit is before the decimal point.
  const digits = significantDigits.padStart(decimals + 1, '0');
  if (!decimals) return sign + digits;
  return `${sign}${digits.slice(0, -decimals)}.${digits.slice(-decimals)}`;
}

/**
 * Moves the decimal point to the left by `places`, then rounds to exactly `decimals` decimals, halves away from zero.
 */
export function shiftAndRound(value: unknown, places: number, decimals: number): string | undefined {
  const digits = parseAndShiftLeft(value, places);
  return digits && formatDigits(digits, decimals, 'round');
}

/** Formats an integer from a device. With two decimals, 1234 becomes "12.34". */
export const formatRawNumber = (raw: unknown, decimals: number): string | undefined =>
  shiftAndRound(raw, decimals, decimals);

/** Rounds to exactly `decimals` decimals, halves away from zero. */
export const roundDecimal = (value: unknown, decimals: number): string | undefined => shiftAndRound(value, 0, decimals);

/** Returns the value with exactly `decimals` decimals, without rounding: 1.29 becomes "1.2". */
export function truncateDecimal(value: unknown, decimals: number): string | undefined {
  const digits = parseAndShiftLeft(value, 0);
  return digits && formatDigits(digits, decimals, 'drop');
}

/** Converts a value to the integer that a device expects. With two places, 1.005 becomes 101. */
export function toRawNumber(value: unknown, places: number): number | undefined {
  const text = shiftAndRound(value, -places, 0);
  return text === undefined ? undefined : Number(text);
}

/** Rounds to an integer: "7.6" becomes 8. */
export const roundToInteger = (value: unknown): number | undefined => toRawNumber(value, 0);

/** Moves the decimal point to the left by `places`, without rounding and without zeros at the end. */
export function shiftDecimalPoint(value: unknown, places: number): string | undefined {
  const digits = parseAndShiftLeft(value, places);
  if (!digits) return undefined;
  const significantDecimals = digits.fraction.replace(/0+$/, '').length;
  return formatDigits(digits, significantDecimals, 'drop');
}

/** Removes the zeros that don't change the value: "045.50" becomes "45.5". */
export const normalizeDecimal = (value: unknown): string | undefined => shiftDecimalPoint(value, 0);
