/** Numbers that people type. The working value is a text throughout, so "25.0" keeps its ".0" and "-" may stand alone. */
import { numberOf } from '../readings/numberOf';
import { truncateDecimal } from '../readings/decimals';

export interface DecimalTextOptions {
  /** Further ones are dropped, but not from a text that begins with the point. With 0 there is no point. */
  decimals?: number;
  /** A minus may stand first. */
  negative?: boolean;
}

/** Digits and points. What stands behind a minus among them would join them: 7-5 is no 75. */
export const keepDigits = (text: string): string => text.replace(/([\d.])-.*|[^\d.]/g, '$1');

/**
 * What a field holds after each key: digits and the first point. A whole number loses its leading zeros, and what stands
 * behind a point that the field does not take: 75.5 is no 755.
 */
export function decimalTextFilter(text: string, { decimals, negative }: DecimalTextOptions): string {
  const sign = negative && text.startsWith('-') ? '-' : '';
  const [whole = '', fraction] = keepDigits(text).split(/\.+/);
  if (fraction === undefined || decimals === 0) return sign + whole.replace(/^0+(?=\d)/, '');
  return `${sign}${whole}.${fraction.slice(0, whole ? decimals : undefined)}`;
}

/** A number beyond a bound becomes that bound. What is no number yet stays as it is. */
export const clampText = (text: string, min: number, max: number): string =>
  numberOf(text) > max ? String(max) : numberOf(text) < min ? String(min) : text;

/** The same, but what equals the lower bound is written like it too: "00" is "0". */
export const clampDigits = (text: string, min: string, max: string): string =>
  numberOf(text) > Number(max) ? max : numberOf(text) <= Number(min) ? min : text;

/** When a field is left: the number at the text's start, cut to exactly so many decimals. Nothing where there is none. */
export const parseLeadingNumber = (text: string, decimals: number): string | undefined =>
  truncateDecimal(/^\s*[+-]?\d*\.?\d*/.exec(text)?.[0], decimals);

/** The form in which a typed number goes out bare. What is complete stays as typed; a text without a digit is nothing. */
export function toWireNumber(text: string): string | undefined {
  const [, sign = '', whole = '', fraction = ''] = /^(-?)(\d*)\.?(\d*)$/.exec(text) ?? [];
  if (!whole && !fraction) return undefined;
  const number = (whole.replace(/^0+/, '') || '0') + (fraction && `.${fraction}`);
  return /[1-9]/.test(number) ? sign + number : number;
}
