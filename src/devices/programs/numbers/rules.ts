/** The number fields of programs: what each shows, takes while typing, makes of its text when it is left, and sends. */
import type { TextKey } from '../../../shell/i18n';
import { parseLeadingNumber, keepDigits } from '../../kit/entry/numberText';
import {
  truncateDecimal,
  toRawNumber,
  roundDecimal,
  shiftAndRound,
  shiftDecimalPoint,
} from '../../kit/readings/decimals';

export interface Rule {
  /** Nothing where the device stored no number. */
  format(stored: number): string | undefined;
  /** Without it any text is taken. */
  filterTyped?(text: string): string;
  /** Nothing puts back the value at opening. */
  normalize(text: string, stored: number): string | undefined;
  /** Nothing where the text has no number. */
  parse(text: string): number | undefined;
  /** What is shown loses something, so the stored number goes out unless the field was typed in. */
  keepsStoredIfUntouched?: true;
  decimals?: number;
  /** The phone's number pad, which may lack the minus. */
  numeric?: boolean;
  /** Said when the value is put back. */
  reminder?: TextKey;
}

const numberAtStart = /^\s*[+-]?(\d+\.?\d*|\.\d+)/;
export const numberPrefix = (text: string): string | undefined => numberAtStart.exec(text)?.[0];
const isNumber = (text: string) => numberPrefix(text)?.trim() === text.trim();
const isEmpty = (text: string) => !text.trim();
const toOptionalNumber = (text: string | undefined) => (text === undefined ? undefined : Number(text));
export const parseWholePart = (text: string) => toOptionalNumber(parseLeadingNumber(text, 0));

/** An empty text counts as 0. */
const formatDecimal = (text: string, decimals: number) =>
  isEmpty(text) ? truncateDecimal(0, decimals) : isNumber(text) ? truncateDecimal(text, decimals) : undefined;

/** A second point stays for as long as the decimals before it are few enough. */
function limitDecimalPlaces(text: string, decimals: number, negative = false): string {
  const kept = negative ? text.replace(/[^\d.-]/g, '') : keepDigits(text);
  const [whole, fraction = ''] = kept.split('.');
  return fraction.length > decimals ? `${whole}.${fraction.slice(0, decimals)}` : kept;
}

/** Most seconds make no end of decimals; a field has room for three. */
export const toMinutes = (seconds: number) => shiftDecimalPoint(Math.trunc((seconds * 1000) / 60), 3);

/** With their fraction, counted in whole numbers so that 2.05 minutes are 123 seconds. An empty text counts as 0. */
export function toSeconds(minutes: string): number | undefined {
  const millionths = isEmpty(minutes) ? 0 : isNumber(minutes) ? toRawNumber(minutes, 6) : undefined;
  return millionths === undefined ? undefined : (millionths * 60) / 1e6;
}

interface Bounds {
  min?: number;
  max?: number;
  allowsEmpty?: boolean;
}

const keepIfWithin =
  ({ min = 0, max = Infinity, allowsEmpty }: Bounds) =>
  (text: string) =>
    (allowsEmpty && isEmpty(text)) || (isNumber(text) && Number(text) >= min && Math.trunc(Number(text)) <= max)
      ? text
      : undefined;

/** Runs, seconds and row numbers. A fraction stays in the field and doesn't go out. */
export const wholeNumber = (bounds: Bounds & Pick<Rule, 'numeric' | 'reminder'> = {}): Rule => ({
  format: stored => shiftDecimalPoint(stored, 0),
  normalize: keepIfWithin(bounds),
  parse: parseWholePart,
  numeric: bounds.numeric,
  reminder: bounds.reminder,
});

/** How long a loop timer holds an action. */
export const holdTime: Rule = { ...wholeNumber(), normalize: text => numberPrefix(text) && text };

export const intervalInMinutes: Rule = {
  format: toMinutes,
  normalize: keepIfWithin({ allowsEmpty: true }),
  parse: text => toOptionalNumber(truncateDecimal(toSeconds(text), 0)),
  keepsStoredIfUntouched: true,
};

export const stepPeriod: Rule = { ...intervalInMinutes, normalize: text => text };

/** A supply's volts, amperes or seconds, which it stores as whole numbers. Without its decimals a value has no rule. */
export const raw = (
  decimals: number | undefined,
  getOverrides?: (decimals: number) => Partial<Rule>,
): Rule | undefined =>
  decimals === undefined
    ? undefined
    : {
        format: stored => shiftAndRound(stored, decimals, decimals),
        filterTyped: text => limitDecimalPlaces(text, decimals),
        normalize: text => formatDecimal(text, decimals) ?? text,
        parse: text => toRawNumber(numberPrefix(text), decimals),
        decimals,
        numeric: true,
        ...getOverrides?.(decimals),
      };

export const rawPreset = (decimals: number | undefined) =>
  raw(decimals, places => ({ normalize: text => roundDecimal(numberPrefix(text), places) }));

export const rawAction = (decimals: number | undefined) =>
  raw(decimals, places => ({ parse: text => toRawNumber(text, places) }));

/** A regulator's temperature or humidity. */
export const tenths: Rule = {
  format: stored => roundDecimal(stored, 1),
  normalize: text => formatDecimal(text, 1) ?? text,
  parse: text => toOptionalNumber(roundDecimal(numberPrefix(text), 1)),
  decimals: 1,
};

export const hysteresis: Rule = { ...tenths, normalize: text => formatDecimal(text, 1)?.replace('-', '') ?? text };

export const warningValue: Rule = { ...hysteresis, format: stored => truncateDecimal(stored, 1) ?? '1' };

export const curveChange: Rule = { ...tenths, normalize: text => formatDecimal(text, 1) ?? '0' };

export const tenthsPreset: Rule = {
  ...tenths,
  normalize: (text, stored) => formatDecimal(text, 1) ?? shiftDecimalPoint(stored, 0),
};

export const tenthsAction: Rule = {
  ...tenths,
  format: stored => truncateDecimal(stored, 1),
  filterTyped: text => limitDecimalPlaces(text, 1, true),
  parse: text => toOptionalNumber(truncateDecimal(text, 1)),
};

/** A stored row loses its odd seconds. */
export const minutesAction: Rule = {
  format: stored => truncateDecimal(toMinutes(stored), 0),
  filterTyped: text => limitDecimalPlaces(text, 0),
  normalize: text => formatDecimal(text, 0) ?? text,
  parse: text => (isEmpty(text) ? undefined : toOptionalNumber(truncateDecimal(toSeconds(text), 0))),
};
