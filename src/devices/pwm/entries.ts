/** How each sort of value is typed on the generators' keypad. An entry without a digit is 0. */
import { chinese } from '../../shell/i18n';
import type { KeypadRow } from '../kit/entry/Keypad';

export type Entry = Omit<KeypadRow, 'title' | 'send'>;

export const plainEntry = (value: string, unit: string, maxIntegerDigits: number, decimalPlaces = 0): Entry => ({
  value,
  unit,
  maxIntegerDigits,
  decimalPlaces,
  allowNegative: true,
  whenEmpty: '0',
});

export const frequencyEntry = (value: string, unit: string): Entry => ({
  value,
  unit,
  units: ['Hz', 'KHz'],
  frequency: true,
  whenEmpty: '0',
});

export const secondsEntry = (value: string): Entry => plainEntry(value, chinese('秒'), 2, 3);
