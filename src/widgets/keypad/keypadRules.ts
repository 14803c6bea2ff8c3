/** What each key of the numeric keypad does to the text that is being typed. */
export interface KeypadEntry {
  /** Digits, at most one leading "-" and at most one ".". */
  readonly input: string;
  /** False while the text is still the value that the keypad opened with: the first key replaces it. */
  readonly hasEdited: boolean;
  /** Keys behind it that were refused. */
  readonly refused?: string;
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
export const freshEntry = (value?: string | number | null): KeypadEntry => ({
  input: value ? String(value) : '',
  hasEdited: false,
});

/** A point or sign that is tapped twice is there already. */
const isRepeated = (input: string, key: string) =>
  key === '-' ? /^-0?$/.test(input) : key === '.' && input.endsWith('.');

/**
 * The entry after one key. What follows a refused one would join without it, and 75.5 be 755: until the next backspace
 * nothing does, but for a digit behind leading zeros.
 */
export function afterKey(
  entry: KeypadEntry,
  key: string,
  /** The text that it makes; nothing where it is refused. */
  accepted: (entry: KeypadEntry) => string | undefined,
): KeypadEntry {
  const { input, hasEdited, refused = '' } = entry;
  if (key === 'backspace')
    return refused && !hasEdited ? freshEntry(input) : { input: input.slice(0, -1), hasEdited: true };
  if (!/^[\d.-]$/.test(key)) return entry;
  const next = !refused || /^0+\d$/.test(refused + key) ? accepted(entry) : undefined;
  if (next !== undefined) return { input: next, hasEdited: true };
  return isRepeated(input, key) ? entry : { ...entry, refused: refused + key };
}

/** Whether a key led from one to the other that does nothing. */
export const isSame = (one: KeypadEntry, other: KeypadEntry): boolean =>
  one.input === other.input && one.hasEdited === other.hasEdited;

const getIntegerPart = (text: string): string => text.replace(/^-/, '').split('.')[0]!;

const isIntegerPartValid = (text: string, maxIntegerDigits?: number): boolean =>
  getIntegerPart(text).length <= (maxIntegerDigits || 3);

export const handleKeyPress = (entry: KeypadEntry, key: string, limits: KeypadLimits): KeypadEntry =>
  afterKey(entry, key, now => typed(now, key, limits));

function typed({ input, hasEdited }: KeypadEntry, key: string, limits: KeypadLimits): string | undefined {
  const { allowNegative, decimalPlaces, maxIntegerDigits } = limits;
  if (key === '-') {
    if (!allowNegative || (hasEdited ? input !== '' : input === '-0')) return undefined;
    return input === '0' ? '-0' : '-';
  }
  let next: string;
  if (key === '.') {
    // Even where no decimals are allowed; no digit can follow it then.
    if (!hasEdited) return '0.';
    if (input.includes('.') || decimalPlaces === 0) return undefined;
    next = input === '' || input === '-' ? `${input}0.` : `${input}.`;
  } else {
    if (input === '0' || input === '-0') return input.slice(0, -1) + key;
    if (!hasEdited && input !== '') return key;
    const decimals = input.split('.')[1]?.length ?? -1;
    if (decimals >= 0 && decimalPlaces != null && decimalPlaces >= 0 && decimals >= decimalPlaces) return undefined;
    next = input + key;
  }
  return isIntegerPartValid(next, maxIntegerDigits) ? next : undefined;
}
