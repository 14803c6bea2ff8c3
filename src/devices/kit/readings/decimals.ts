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
function digitsOf(value: unknown, places: number): Digits | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  const [, sign, whole = '', fraction = '', power = 0] =
    /^([+-]?)(\d{0,40})(?:\.(\d{0,40}))?(?:e([+-]?\d\d?))?$/i.exec(String(value).trim()) ?? [];
  if (!whole && !fraction) return undefined;
  const point = whole.length + Number(power) - places;
  const digits = ('0'.repeat(Math.max(0, -point)) + whole + fraction).padEnd(point, '0');
  const at = Math.max(0, point);
  return { negative: sign === '-', whole: digits.slice(0, at), fraction: digits.slice(at) };
}

function written({ negative, whole, fraction }: Digits, decimals: number, round: boolean): string {
  let digits = whole + fraction.padEnd(decimals, '0').slice(0, decimals);
  if (round && fraction.charAt(decimals) >= '5')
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
export function scaled(value: unknown, places: number, decimals: number): string | undefined {
  const digits = digitsOf(value, places);
  return digits && written(digits, decimals, true);
}

/** With exactly so many decimals; a half is rounded away from zero. */
export const rounded = (value: unknown, decimals: number): string | undefined => scaled(value, 0, decimals);

/** With exactly so many decimals; further ones are dropped. */
export function cut(value: unknown, decimals: number): string | undefined {
  const digits = digitsOf(value, 0);
  return digits && written(digits, decimals, false);
}

/** The whole number that a device wants: 1.005 in hundredths, two places, is 101. */
export function rawOf(value: unknown, places: number): number | undefined {
  const text = scaled(value, -places, 0);
  return text === undefined ? undefined : Number(text);
}

/** The point moved so many places to the left, with as many decimals as that takes. */
export function shifted(value: unknown, places: number): string | undefined {
  const digits = digitsOf(value, places);
  return digits && written(digits, digits.fraction.replace(/0+$/, '').length, false);
}
