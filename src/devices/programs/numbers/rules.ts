/** The number fields of programs: what each shows, takes while typing, makes of its text when it is left, and sends. */
import type { TextKey } from '../../../shell/i18n';
import { cleanedUp, digitsOf } from '../../kit/entry/typed';
import { cut, rawOf, rounded, scaled, shifted } from '../../kit/readings/decimals';

export interface Rule {
  /** Nothing where the device stored no number. */
  shown(stored: number): string | undefined;
  /** Without it any text is taken. */
  typed?(text: string): string;
  /** Nothing puts back the value at opening. */
  left(text: string, stored: number): string | undefined;
  /** Nothing where the text has no number. */
  sent(text: string): number | undefined;
  /** What is shown loses something, so the stored number goes out unless the field was typed in. */
  keepsStored?: true;
  decimals?: number;
  /** The phone's number pad, which may lack the minus. */
  numeric?: boolean;
  /** Said when the value is put back. */
  reminder?: TextKey;
}

const numberAtStart = /^\s*[+-]?(\d+\.?\d*|\.\d+)/;
export const leading = (text: string): string | undefined => numberAtStart.exec(text)?.[0];
const isNumber = (text: string) => leading(text)?.trim() === text.trim();
const isEmpty = (text: string) => !text.trim();
const numberFrom = (text: string | undefined) => (text === undefined ? undefined : Number(text));
export const wholePart = (text: string) => numberFrom(cleanedUp(text, 0));

/** An empty text counts as 0. */
const formatDecimal = (text: string, decimals: number) =>
  isEmpty(text) ? cut(0, decimals) : isNumber(text) ? cut(text, decimals) : undefined;

/** A second point stays for as long as the decimals before it are few enough. */
function limitDecimalPlaces(text: string, decimals: number, negative = false): string {
  const kept = negative ? text.replace(/[^\d.-]/g, '') : digitsOf(text);
  const [whole, fraction = ''] = kept.split('.');
  return fraction.length > decimals ? `${whole}.${fraction.slice(0, decimals)}` : kept;
}

/** Most seconds make no end of decimals; a field has room for three. */
export const minutesOf = (seconds: number) => shifted(Math.trunc((seconds * 1000) / 60), 3);

/** With their fraction, counted in whole numbers so that 2.05 minutes are 123 seconds. An empty text counts as 0. */
export function secondsOf(minutes: string): number | undefined {
  const millionths = isEmpty(minutes) ? 0 : isNumber(minutes) ? rawOf(minutes, 6) : undefined;
  return millionths === undefined ? undefined : (millionths * 60) / 1e6;
}

interface Bounds {
  least?: number;
  most?: number;
  emptyStays?: boolean;
}

const within =
  ({ least = 0, most = Infinity, emptyStays }: Bounds) =>
  (text: string) =>
    (emptyStays && isEmpty(text)) || (isNumber(text) && Number(text) >= least && Math.trunc(Number(text)) <= most)
      ? text
      : undefined;

/** Runs, seconds and row numbers. A fraction stays in the field and doesn't go out. */
export const whole = (bounds: Bounds & Pick<Rule, 'numeric' | 'reminder'> = {}): Rule => ({
  shown: stored => shifted(stored, 0),
  left: within(bounds),
  sent: wholePart,
  numeric: bounds.numeric,
  reminder: bounds.reminder,
});

/** How long a loop timer holds an action. */
export const holdTime: Rule = { ...whole(), left: text => leading(text) && text };

export const pauseInMinutes: Rule = {
  shown: minutesOf,
  left: within({ emptyStays: true }),
  sent: text => numberFrom(cut(secondsOf(text), 0)),
  keepsStored: true,
};

export const stepPeriod: Rule = { ...pauseInMinutes, left: text => text };

/** A supply's volts, amperes or seconds, which it stores as whole numbers. Without its decimals a value has no rule. */
export const raw = (decimals: number | undefined, more?: (decimals: number) => Partial<Rule>): Rule | undefined =>
  decimals === undefined
    ? undefined
    : {
        shown: stored => scaled(stored, decimals, decimals),
        typed: text => limitDecimalPlaces(text, decimals),
        left: text => formatDecimal(text, decimals) ?? text,
        sent: text => rawOf(leading(text), decimals),
        decimals,
        numeric: true,
        ...more?.(decimals),
      };

export const rawPreset = (decimals: number | undefined) =>
  raw(decimals, places => ({ left: text => rounded(leading(text), places) }));

export const rawAction = (decimals: number | undefined) =>
  raw(decimals, places => ({ sent: text => rawOf(text, places) }));

/** A regulator's temperature or humidity. */
export const tenths: Rule = {
  shown: stored => rounded(stored, 1),
  left: text => formatDecimal(text, 1) ?? text,
  sent: text => numberFrom(rounded(leading(text), 1)),
  decimals: 1,
};

export const hysteresis: Rule = { ...tenths, left: text => formatDecimal(text, 1)?.replace('-', '') ?? text };

export const warningValue: Rule = { ...hysteresis, shown: stored => cut(stored, 1) ?? '1' };

export const curveChange: Rule = { ...tenths, left: text => formatDecimal(text, 1) ?? '0' };

export const tenthsPreset: Rule = { ...tenths, left: (text, stored) => formatDecimal(text, 1) ?? shifted(stored, 0) };

export const tenthsAction: Rule = {
  ...tenths,
  shown: stored => cut(stored, 1),
  typed: text => limitDecimalPlaces(text, 1, true),
  sent: text => numberFrom(cut(text, 1)),
};

/** A stored row loses its odd seconds. */
export const minutesAction: Rule = {
  shown: stored => cut(minutesOf(stored), 0),
  typed: text => limitDecimalPlaces(text, 0),
  left: text => formatDecimal(text, 0) ?? text,
  sent: text => (isEmpty(text) ? undefined : numberFrom(cut(secondsOf(text), 0))),
};
