/** Keypad options for the values of a generator. */
import { keepChinese } from '../../shell/i18n';
import type { KeypadRequest } from '../kit/entry/Keypad';

export type KeypadOptions = Omit<KeypadRequest, 'title' | 'send'>;

export const numberKeypadOptions = (
  value: string,
  unit: string,
  { maxIntegerDigits, decimalPlaces = 0 }: { maxIntegerDigits: number; decimalPlaces?: number },
): KeypadOptions => ({
  value,
  unit,
  maxIntegerDigits,
  decimalPlaces,
  allowNegative: true,
});

export const frequencyKeypadOptions = (value: string, unit: string): KeypadOptions => ({
  value,
  unit,
  units: ['Hz', 'KHz'],
  frequency: true,
});

export const secondsKeypadOptions = (value: string): KeypadOptions =>
  numberKeypadOptions(value, keepChinese('秒'), { maxIntegerDigits: 2, decimalPlaces: 3 });
