/** What each key of the numeric keypad does to the text that is being typed. */
export interface KeypadEntry {
  /** Digits, at most one leading "-" and at most one ".". */
  readonly input: string;
  /** False while the text is still the value that the keypad opened with: the first key replaces it. */
  readonly hasEdited: boolean;
  /** Keys behind it that were refused. */
  readonly refusedKeys?: string;
}

export interface KeypadLimits {
  allowNegative?: boolean;
  /** None: any number of decimals. */
  decimalPlaces?: number | null;
  /** 3 when absent or 0. */
  maxIntegerDigits?: number;
  /** In place of the three above: the rules of `frequencyRules`, by the unit that is chosen. */
  frequency?: boolean;
}

/** A reading of 0 opens as an empty entry, as if there were none. */
export const createEntry = (value?: string | number | null): KeypadEntry => ({
  input: value ? String(value) : '',
  hasEdited: false,
});

/** A point or sign that is tapped twice is there already. */
const isRepeatedKey = (input: string, key: string) =>
  key === '-' ? /^-0?$/.test(input) : key === '.' && input.endsWith('.');

/**
 * The entry after one key. What follows a refused one would join without it, and 75.5 be 755: until the next backspace
 * nothing does, but for a digit behind leading zeros.
 */
export function applyKey(
  entry: KeypadEntry,
  key: string,
  /** The text that it makes; nothing where it is refused. */
  acceptKey: (entry: KeypadEntry) => string | undefined,
): KeypadEntry {
  const { input, hasEdited, refusedKeys = '' } = entry;
  if (key === 'backspace')
    return refusedKeys && !hasEdited ? createEntry(input) : { input: input.slice(0, -1), hasEdited: true };
  if (!/^[\d.-]$/.test(key)) return entry;
  const newText = !refusedKeys || /^0+\d$/.test(refusedKeys + key) ? acceptKey(entry) : undefined;
  if (newText !== undefined) return { input: newText, hasEdited: true };
  return isRepeatedKey(input, key) ? entry : { ...entry, refusedKeys: refusedKeys + key };
}

/** Whether a key led from one to the other that does nothing. */
export const isSameEntry = (one: KeypadEntry, other: KeypadEntry): boolean =>
  one.input === other.input && one.hasEdited === other.hasEdited;

const getIntegerPart = (text: string): string => text.replace(/^-/, '').split('.')[0]!;

const isIntegerPartValid = (text: string, maxIntegerDigits?: number): boolean =>
  getIntegerPart(text).length <= (maxIntegerDigits || 3);

export const handleKeyPress = (entry: KeypadEntry, key: string, limits: KeypadLimits): KeypadEntry =>
  applyKey(entry, key, currentEntry => textAfterKey(currentEntry, key, limits));

function textAfterKey({ input, hasEdited }: KeypadEntry, key: string, limits: KeypadLimits): string | undefined {
  const { allowNegative, decimalPlaces, maxIntegerDigits } = limits;
  if (key === '-') {
    if (!allowNegative || (hasEdited ? input !== '' : input === '-0')) return undefined;
    return input === '0' ? '-0' : '-';
  }
  let newText: string;
  if (key === '.') {
    // Even where no decimals are allowed; no digit can follow it then.
    if (!hasEdited) return '0.';
    if (input.includes('.') || decimalPlaces === 0) return undefined;
    newText = input === '' || input === '-' ? `${input}0.` : `${input}.`;
  } else {
    if (input === '0' || input === '-0') return input.slice(0, -1) + key;
    if (!hasEdited && input !== '') return key;
    const decimals = input.split('.')[1]?.length ?? -1;
    if (decimals >= 0 && decimalPlaces != null && decimalPlaces >= 0 && decimals >= decimalPlaces) return undefined;
    newText = input + key;
  }
  return isIntegerPartValid(newText, maxIntegerDigits) ? newText : undefined;
}
