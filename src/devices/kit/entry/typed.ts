/** Numbers that people type. The working value is a text throughout, so "25.0" keeps its ".0" and "-" may stand alone. */
import { numberOf } from '../readings/numberOf';
import { cut } from '../readings/decimals';

export interface Typing {
  /** Further ones are dropped, but not from a text that begins with the point. With 0 a point is no key at all. */
  decimals?: number;
  /** A minus may stand first. */
  negative?: boolean;
}

/** What a field holds after each key: digits and the first point. A whole number loses its leading zeros. */
export function decimalTextFilter(text: string, { decimals, negative }: Typing): string {
  const sign = negative && text.startsWith('-') ? '-' : '';
  const [whole = '', ...rest] = text.replace(decimals === 0 ? /\D/g : /[^\d.]/g, '').split('.');
  if (!rest.length) return sign + whole.replace(/^0+(?=\d)/, '');
  return `${sign}${whole}.${rest.join('').slice(0, whole ? decimals : undefined)}`;
}

/** A number beyond a bound becomes that bound. What is no number yet stays as it is. */
export const bounded = (text: string, least: number, most: number): string =>
  numberOf(text) > most ? String(most) : numberOf(text) < least ? String(least) : text;

/** The same, but what equals the lower bound is written like it too: "00" is "0". */
export const within = (text: string, least: string, most: string): string =>
  numberOf(text) > Number(most) ? most : numberOf(text) <= Number(least) ? least : text;

/** When a field is left: the number at the text's start, cut to exactly so many decimals. Nothing where there is none. */
export const cleanedUp = (text: string, decimals: number): string | undefined =>
  cut(/^\s*[+-]?\d*\.?\d*/.exec(text)?.[0], decimals);

/** The form in which a typed number goes out bare. What is complete stays as typed; a text without a digit is nothing. */
export function onWire(text: string): string | undefined {
  const [, sign = '', whole = '', fraction = ''] = /^(-?)(\d*)\.?(\d*)$/.exec(text) ?? [];
  if (!whole && !fraction) return undefined;
  const number = (whole.replace(/^0+/, '') || '0') + (fraction && `.${fraction}`);
  return /[1-9]/.test(number) ? sign + number : number;
}
