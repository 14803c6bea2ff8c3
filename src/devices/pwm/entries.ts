/** How each sort of value is typed on the generators' keypad. An entry without a digit is 0. */
import { keepChinese } from '../../shell/i18n';
import type { KeypadRequest } from '../kit/entry/Keypad';

export type KeypadOptions = Omit<KeypadRequest, 'title' | 'send'>;

export const numberKeypad = (
  value: string,
  unit: string,
  maxIntegerDigits: number,
  decimalPlaces = 0,
): KeypadOptions => ({
  value,
  unit,
  maxIntegerDigits,
  decimalPlaces,
  allowNegative: true,
  valueWhenEmpty: '0',
});

export const frequencyKeypad = (value: string, unit: string): KeypadOptions => ({
  value,
  unit,
  units: ['Hz', 'KHz'],
  frequency: true,
  valueWhenEmpty: '0',
});

export const secondsKeypad = (value: string): KeypadOptions => numberKeypad(value, keepChinese('秒'), 2, 3);
