/** The keypad's rules for frequencies: 1 to 999 Hz, or 1 to 150 kHz with at most three digits. */
import { applyKey, type KeypadEntry } from './keypadRules';

export type FreqMode = 'hz' | 'khz';

export function getFreqMode(unit: string): FreqMode | undefined {
  const mode = unit.toLowerCase();
  return mode === 'hz' || mode === 'khz' ? mode : undefined;
}

/**
 * The texts that the user can type. They include numbers above `maxFrequencies`, which the keypad shows in red and
 * doesn't accept.
 */
const allowedTexts: Record<FreqMode, RegExp> = {
  hz: /^[1-9]\d{0,5}$/,
  khz: /^([1-9](\.\d{0,2})?|[1-9]\d(\.\d?)?|[1-9]\d{2,5})$/,
};
const maxFrequencies: Record<FreqMode, number> = { hz: 999, khz: 150 };

/** Whether the frequency is too high to be confirmed. */
export const isFreqTooHigh = (text: string, mode: FreqMode): boolean => Number(text) > maxFrequencies[mode];

export const handleFreqKeyPress = (entry: KeypadEntry, key: string, mode: FreqMode): KeypadEntry =>
  applyKey(entry, key, ({ input, hasEdited }) => {
    // A point is added to the initial value, but a digit replaces that value. A digit also replaces a single 0.
    const isAdded = key === '.' || (hasEdited && input !== '0');
    const text = isAdded ? input + key : key;
    return allowedTexts[mode].test(text) ? text : undefined;
  });

/**
 * Formats a number that contains a point with exactly three digits, because the device has steps of 0.01 kHz below 10
 * kHz and of 0.1 kHz above.
 */
export const normalizeKHzInput = (input: string): string =>
  /^\d\d?\./.test(input) ? input.padEnd(4, '0').slice(0, 4) : input;
