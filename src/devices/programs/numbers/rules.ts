/** The rules for the number fields of programs: how numbers are formatted, typed, corrected and parsed. */
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import { truncateLeadingNumber, keepDigitsAndPoints } from '../../kit/entry/numberText';
import {
  formatRawNumber,
  roundDecimal,
  truncateDecimal,
  toRawNumber,
  shiftDecimalPoint,
  normalizeDecimal,
} from '../../kit/readings/decimals';

export interface NumberRule {
  /** Formats the stored number for the field. Returns `undefined` if the device has stored something else. */
  format(stored: number): string | undefined;
  /** Filters the text after each key. Without it, the user can type any text. */
  filterTyped?(text: string): string;
  /**
   * Corrects the text when the user leaves the field. Returns `undefined` if it is invalid. The stored number then
   * returns.
   */
  normalize(text: string): string | undefined;
  /** Converts the text into the number for the device. Returns `undefined` if it contains no number. */
  parse(text: string): number | undefined;
  /** Keeps the stored number if the user doesn't type anything, because the text in the field is less precise. */
  keepsStoredIfUntouched?: true;
  decimals?: number;
  /** Opens the phone's numeric keyboard, which may have no minus key. */
  usesNumericKeyboard?: boolean;
  /** The smallest valid number, for the error text. 0 by default. */
  min?: number;
  /** The error text for a number that is too high. */
  maxError?: TextKey;
}

const numberAtStart = /^\s*[+-]?(\d+\.?\d*|\.\d+)/;
export const findNumberPrefix = (text: string): string | undefined => numberAtStart.exec(text)?.[0];
const isNumber = (text: string) => findNumberPrefix(text)?.trim() === text.trim();
const isEmpty = (text: string) => !text.trim();
const isWhole = (text: string) => Number.isInteger(Number(text));
const toOptionalNumber = (text: string | undefined) => (text === undefined ? undefined : Number(text));
const parseWholePart = (text: string) => toOptionalNumber(truncateLeadingNumber(text, 0));

/** Truncates a number to `decimals` decimals. Returns `undefined` if the text isn't a number. */
const formatDecimal = (text: string, decimals: number) =>
  isNumber(text) ? truncateDecimal(text, decimals) : undefined;

/** Like `formatDecimal`, but leaves a field empty that the user has cleared. */
const formatDecimalUnlessEmpty = (text: string, decimals: number) =>
  isEmpty(text) ? text : formatDecimal(text, decimals);

/**
 * Removes characters that can't be part of a number, and decimals beyond the limit. A second decimal point is only
 * removed together with such decimals.
 */
function limitDecimalPlaces(text: string, decimals: number, { allowsMinus = false } = {}): string {
  const kept = allowsMinus ? text.replace(/[^\d.-]/g, '') : keepDigitsAndPoints(text);
  const [whole, fraction = ''] = kept.split('.');
  return fraction.length > decimals ? `${whole}.${fraction.slice(0, decimals)}` : kept;
}

/** Returns at most three decimals, because more don't fit into the field. */
export const formatSecondsAsMinutes = (seconds: number) => shiftDecimalPoint(Math.trunc((seconds * 1000) / 60), 3);

/** Calculates with integers, so that 2.05 minutes are exactly 123 seconds. */
export function parseMinutesAsSeconds(minutes: string): number | undefined {
  const millionths = isNumber(minutes) ? toRawNumber(minutes, 6) : undefined;
  return millionths === undefined ? undefined : (millionths * 60) / 1e6;
}

/** Returns the text for a toast that explains why a typed text is invalid. */
export function getNumberErrorText(text: string, { min = 0, maxError, decimals }: NumberRule): string {
  if (isEmpty(text)) return t('INDEXWENDU01不能为空');
  if (!isNumber(text)) return t('SC1000311');
  if (decimals === 0 && !isWhole(text)) return t('必须为整数');
  // The number is outside the bounds of the rule.
  const isTooHigh = maxError !== undefined && Number(text) >= min;
  return isTooHigh ? t(maxError) : joinTexts(t('不能小于'), min);
}

interface Bounds {
  min?: number;
  max?: number;
  allowsEmpty?: boolean;
}

/** Creates a `normalize` function that accepts only numbers within the bounds. */
const createBoundsCheck =
  ({ min = 0, max = Infinity, allowsEmpty }: Bounds) =>
  (text: string) => {
    if (allowsEmpty && isEmpty(text)) return text;
    const isWithinBounds = Number(text) >= min && Number(text) <= max;
    return isNumber(text) && isWithinBounds ? text : undefined;
  };

/** Creates a rule for whole numbers: loop counts, seconds and row numbers. */
export const createWholeNumberRule = (
  bounds: Bounds & Pick<NumberRule, 'usesNumericKeyboard' | 'maxError'> = {},
): NumberRule => ({
  format: stored => normalizeDecimal(stored),
  normalize: text => (isWhole(text) ? createBoundsCheck(bounds)(text) : undefined),
  parse: parseWholePart,
  decimals: 0,
  usesNumericKeyboard: bounds.usesNumericKeyboard,
  min: bounds.min,
  maxError: bounds.maxError,
});

/** For the pause between two runs. The user types minutes, and the device stores seconds. */
export const loopIntervalRule: NumberRule = {
  format: formatSecondsAsMinutes,
  normalize: createBoundsCheck({ allowsEmpty: true }),
  parse: text => toOptionalNumber(truncateDecimal(parseMinutesAsSeconds(text), 0)),
  keepsStoredIfUntouched: true,
};

/** For the time between two steps of a curve. */
export const stepPeriodRule: NumberRule = { ...loopIntervalRule, normalize: text => text };

/**
 * Creates a rule for the volts, amperes or seconds of a supply, which stores them as integers. `undefined` without
 * `decimals`.
 */
export function createSupplyValueRule(
  decimals: number | undefined,
  getOverrides?: (decimals: number) => Partial<NumberRule>,
): NumberRule | undefined {
  if (decimals === undefined) return undefined;
  return {
    format: stored => formatRawNumber(stored, decimals),
    filterTyped: text => limitDecimalPlaces(text, decimals),
    normalize: text => formatDecimalUnlessEmpty(text, decimals),
    parse: text => toRawNumber(findNumberPrefix(text), decimals),
    decimals,
    usesNumericKeyboard: true,
    ...getOverrides?.(decimals),
  };
}

/** For the preset values of a supply's interval. The field can't be left empty. */
export const createSupplyPresetRule = (decimals: number | undefined) =>
  createSupplyValueRule(decimals, places => ({ normalize: text => roundDecimal(findNumberPrefix(text), places) }));

/** For the values in a supply's action table. A text that only starts with a number, such as "1.2.3", is invalid. */
export const createSupplyActionRule = (decimals: number | undefined) =>
  createSupplyValueRule(decimals, places => ({ parse: text => toRawNumber(text, places) }));

/** For the temperature or humidity of a regulator, with one decimal. */
export const regulatorValueRule: NumberRule = {
  format: stored => roundDecimal(stored, 1),
  normalize: text => formatDecimalUnlessEmpty(text, 1),
  parse: text => toOptionalNumber(roundDecimal(findNumberPrefix(text), 1)),
  decimals: 1,
};

/** For the hysteresis of a curve. Removes a minus sign. */
export const hysteresisRule: NumberRule = {
  ...regulatorValueRule,
  normalize: text => formatDecimalUnlessEmpty(text, 1)?.replace('-', ''),
};

/** For the warning value of a curve. Shows 1 if the device hasn't stored a number. */
export const warningValueRule: NumberRule = { ...hysteresisRule, format: stored => truncateDecimal(stored, 1) ?? '1' };

/** For the limits of a regulator's interval. The field can't be left empty. */
export const regulatorPresetRule: NumberRule = { ...regulatorValueRule, normalize: text => formatDecimal(text, 1) };

/** For the values in a regulator's action table. Drops further decimals instead of rounding them. */
export const regulatorActionRule: NumberRule = {
  ...regulatorValueRule,
  format: stored => truncateDecimal(stored, 1),
  filterTyped: text => limitDecimalPlaces(text, 1, { allowsMinus: true }),
  parse: text => toOptionalNumber(truncateDecimal(text, 1)),
};

/** For the duration of an action in whole minutes. Saving a row therefore removes the remaining seconds. */
export const minutesActionRule: NumberRule = {
  format: stored => truncateDecimal(formatSecondsAsMinutes(stored), 0),
  filterTyped: text => limitDecimalPlaces(text, 0),
  normalize: text => formatDecimalUnlessEmpty(text, 0),
  parse: text => toOptionalNumber(truncateDecimal(parseMinutesAsSeconds(text), 0)),
};
