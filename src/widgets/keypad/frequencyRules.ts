/** What the keys do while a frequency is typed: 1 to 999 Hz, or 1 to 150 kHz with three digits at most. */
import type { KeypadEntry } from './keypadRules';

export type FreqMode = 'hz' | 'khz';

export function getFreqMode(unit: string): FreqMode | undefined {
  const mode = unit.toLowerCase();
  return mode === 'hz' || mode === 'khz' ? mode : undefined;
}

const allowed: Record<FreqMode, RegExp> = {
  hz: /^[1-9]\d{0,2}$/,
  khz: /^([1-9](\.\d{0,2})?|[1-9]\d(\.\d?)?|1[0-4]\d|150)$/,
};

/** The entry after one key; the same entry when the key is refused. */
export function handleFreqKeyPress(entry: KeypadEntry, key: string, mode: FreqMode): KeypadEntry {
  if (key === 'backspace') return { input: entry.input.slice(0, -1), hasEdited: true };
  // A point goes behind the opening value; a digit replaces it.
  const kept = key === '.' || (entry.hasEdited && entry.input !== '0') ? entry.input : '';
  return allowed[mode].test(kept + key) ? { input: kept + key, hasEdited: true } : entry;
}

export const isDimmed = (entry: KeypadEntry, key: string, mode: FreqMode): boolean =>
  (key === '-' || key === '.') && handleFreqKeyPress(entry, key, mode) === entry;

/** An entry with a point gets exactly three digits, so that it is a whole number of its gear's steps. */
export const normalizeKHzInput = (input: string): string =>
  /^\d\d?\./.test(input) ? input.padEnd(4, '0').slice(0, 4) : input;
