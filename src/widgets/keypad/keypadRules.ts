/** The keypad's rules for all numbers except frequencies: how each key changes the typed text. */

export interface KeypadEntry {
  /** Digits, at most one leading "-" and at most one ".". */
  readonly input: string;
  /** False while the text is still the initial value of the keypad, which the first digit replaces. */
  readonly hasEdited: boolean;
  /** Keys that were typed after `input`, but not accepted. */
  readonly rejectedKeys?: string;
}

export interface KeypadLimits {
  allowNegative?: boolean;
  /** Without it, any number of decimals is allowed. */
  decimalPlaces?: number | null;
  /**
   * Without it, or if it is 0, three digits are allowed before the point. The user can type more, but not confirm them.
   */
  maxIntegerDigits?: number;
  /** Ignores the other limits, and applies the rules in `frequencyRules.ts` for the selected unit, Hz or kHz. */
  frequency?: boolean;
}

/** Creates the entry with which the keypad opens. It is empty if the value is missing or the number 0. */
export const createEntry = (value?: string | number | null): KeypadEntry => ({
  input: value ? String(value) : '',
  hasEdited: false,
});

/** Whether the key is a point or minus that the user has typed just before. Such a key has no effect. */
function isRepeatedKey(input: string, key: string): boolean {
  // After "0", a minus gives "-0".
  if (key === '-') return /^-0?$/.test(input);
  return key === '.' && input.endsWith('.');
}

/**
 * Returns the entry after one key. After a rejected key, all other keys are rejected until the next backspace.
 * Otherwise, somebody who types 75.5 where no decimals are allowed would get 755. The only exception is a digit after
 * leading zeros, which the rules for frequencies reject.
 */
export function applyKey(
  entry: KeypadEntry,
  key: string,
  /** Returns the new text, or `undefined` to reject the key. */
  acceptKey: (entry: KeypadEntry) => string | undefined,
): KeypadEntry {
  const { input, rejectedKeys = '' } = entry;
  if (key === 'backspace') return deleteLastKey(entry);
  const isCharacter = /^[\d.-]$/.test(key);
  if (!isCharacter) return entry;
  const isDigitAfterZeros = /^0+\d$/.test(rejectedKeys + key);
  const canBeAccepted = rejectedKeys === '' || isDigitAfterZeros;
  const newText = canBeAccepted ? acceptKey(entry) : undefined;
  if (newText !== undefined) return { input: newText, hasEdited: true };
  if (isRepeatedKey(input, key)) return entry;
  return { ...entry, rejectedKeys: rejectedKeys + key };
}

function deleteLastKey({ input, hasEdited, rejectedKeys }: KeypadEntry): KeypadEntry {
  // If all keys were rejected, the text is still the initial value. Forget the keys, and keep the text.
  if (rejectedKeys && !hasEdited) return createEntry(input);
  return { input: input.slice(0, -1), hasEdited: true };
}

/** Whether two entries look the same. Ignores rejected keys, because the keypad doesn't show them. */
export const isSameEntry = (one: KeypadEntry, other: KeypadEntry): boolean =>
  one.input === other.input && one.hasEdited === other.hasEdited;

/**
 * How many digits more than allowed the user can type before the point. They are shown in red, but the display has no
 * space for more.
 */
export const maxExcessDigits = 3;

const countExcessDigits = (text: string, maxIntegerDigits?: number): number =>
  text.replace(/^-|\..*/g, '').length - (maxIntegerDigits || 3);

/** Whether the text has more digits before the point than are allowed. */
export const hasTooManyDigits = (text: string, { maxIntegerDigits }: KeypadLimits): boolean =>
  countExcessDigits(text, maxIntegerDigits) > 0;

export const handleKeyPress = (entry: KeypadEntry, key: string, limits: KeypadLimits): KeypadEntry =>
  applyKey(entry, key, currentEntry => textAfterKey(currentEntry, key, limits));

/** Returns the text after a key, or `undefined` if the key is rejected. */
function textAfterKey(entry: KeypadEntry, key: string, limits: KeypadLimits): string | undefined {
  if (key === '-') return textAfterMinus(entry, limits);
  if (key === '.') return textAfterPoint(entry, limits);
  return textAfterDigit(entry, key, limits);
}

/**
 * A minus must be the first key. If the keypad still shows an initial value, the minus replaces it, but "0" becomes
 * "-0".
 */
function textAfterMinus({ input, hasEdited }: KeypadEntry, { allowNegative }: KeypadLimits): string | undefined {
  if (!allowNegative) return undefined;
  const isAllowedHere = hasEdited ? input === '' : input !== '-0';
  if (!isAllowedHere) return undefined;
  return input === '0' ? '-0' : '-';
}

function textAfterPoint({ input, hasEdited }: KeypadEntry, limits: KeypadLimits): string | undefined {
  // The first key can be a point even where no decimals are allowed, but then no digit can follow.
  if (!hasEdited) return '0.';
  if (input.includes('.') || limits.decimalPlaces === 0) return undefined;
  return input === '' || input === '-' ? `${input}0.` : `${input}.`;
}

function textAfterDigit({ input, hasEdited }: KeypadEntry, digit: string, limits: KeypadLimits): string | undefined {
  if (input === '0' || input === '-0') return input.slice(0, -1) + digit;
  if (!hasEdited && input !== '') return digit;
  const { decimalPlaces, maxIntegerDigits } = limits;
  // `undefined` before the point is typed.
  const decimals = input.split('.')[1];
  const hasDecimalLimit = decimalPlaces != null && decimalPlaces >= 0;
  if (decimals !== undefined && hasDecimalLimit && decimals.length >= decimalPlaces) return undefined;
  const newText = input + digit;
  return countExcessDigits(newText, maxIntegerDigits) <= maxExcessDigits ? newText : undefined;
}
