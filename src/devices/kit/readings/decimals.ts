/**
 * Exact decimals: the point moves in the digits, so that no binary fraction comes between. Each takes a number or the text
 * that spells one; of all else comes nothing. No result is a negative zero.
 */
interface Digits {
  negative: boolean;
  whole: string;
  fraction: string;
}

/** The value with its point moved so many places to the left. */
function parseDigits(value: unknown, places: number): Digits | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  const [, sign, whole = '', fraction = '', exponent = 0] =
    /^([+-]?)(\d{0,40})(?:\.(\d{0,40}))?(?:e([+-]?\d\d?))?$/i.exec(String(value).trim()) ?? [];
  if (!whole && !fraction) return undefined;
  const pointPosition = whole.length + Number(exponent) - places;
  const digits = ('0'.repeat(Math.max(0, -pointPosition)) + whole + fraction).padEnd(pointPosition, '0');
  const splitIndex = Math.max(0, pointPosition);
  return { negative: sign === '-', whole: digits.slice(0, splitIndex), fraction: digits.slice(splitIndex) };
}

function formatDigits({ negative, whole, fraction }: Digits, decimals: number, shouldRound: boolean): string {
  let digits = whole + fraction.padEnd(decimals, '0').slice(0, decimals);
  if (shouldRound && fraction.charAt(decimals) >= '5')
    digits = `0${digits}`.replace(
      /([0-8])(9*)$/,
      (_, last: string, nines: string) => `${Number(last) + 1}${'0'.repeat(nines.length)}`,
    );
  digits = digits.replace(/^0+/, '');
  const sign = negative && digits ? '-' : '';
  digits = digits.padStart(decimals + 1, '0');
  return sign + (decimals ? `${digits.slice(0, -decimals)}.${digits.slice(-decimals)}` : digits);
}

/** A raw number, its point moved so many places to the left, with so many decimals. A half is rounded away from zero. */
export function shiftAndRound(value: unknown, places: number, decimals: number): string | undefined {
  const digits = parseDigits(value, places);
  return digits && formatDigits(digits, decimals, true);
}

/** With exactly so many decimals; a half is rounded away from zero. */
export const roundDecimal = (value: unknown, decimals: number): string | undefined => shiftAndRound(value, 0, decimals);

/** With exactly so many decimals; further ones are dropped. */
export function truncateDecimal(value: unknown, decimals: number): string | undefined {
  const digits = parseDigits(value, 0);
  return digits && formatDigits(digits, decimals, false);
}

/** The whole number that a device wants: 1.005 in hundredths, two places, is 101. */
export function toRawNumber(value: unknown, places: number): number | undefined {
  const text = shiftAndRound(value, -places, 0);
  return text === undefined ? undefined : Number(text);
}

/** The point moved so many places to the left, with as many decimals as that takes. */
export function shiftDecimalPoint(value: unknown, places: number): string | undefined {
  const digits = parseDigits(value, places);
  return digits && formatDigits(digits, digits.fraction.replace(/0+$/, '').length, false);
}
