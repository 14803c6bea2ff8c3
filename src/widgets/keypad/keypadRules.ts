/** What each key of the numeric keypad does to the text that is being typed. */
export interface KeypadEntry {
  /** Digits, at most one leading "-" and at most one ".". */
  readonly input: string;
  /** False while the text is still the value that the keypad opened with: the first key replaces it. */
  readonly hasEdited: boolean;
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

const getIntegerPart = (text: string): string => text.replace(/^-/, '').split('.')[0]!;

const isIntegerPartValid = (text: string, maxIntegerDigits?: number): boolean =>
  getIntegerPart(text).length <= (maxIntegerDigits || 3);

/** The entry after one key; the same entry when the key is refused. */
export function handleKeyPress(entry: KeypadEntry, key: string, limits: KeypadLimits): KeypadEntry {
  const input = typed(entry, key, limits);
  return input === undefined ? entry : { input, hasEdited: true };
}

function typed({ input, hasEdited }: KeypadEntry, key: string, limits: KeypadLimits): string | undefined {
  const { allowNegative, decimalPlaces, maxIntegerDigits } = limits;
  if (key === 'backspace') return input.slice(0, -1);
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
    if (!/^\d$/.test(key)) return undefined;
    if (input === '0' || input === '-0') return input.slice(0, -1) + key;
    if (!hasEdited && input !== '') return key;
    const decimals = input.split('.')[1]?.length ?? -1;
    if (decimals >= 0 && decimalPlaces != null && decimalPlaces >= 0 && decimals >= decimalPlaces) return undefined;
    next = input + key;
  }
  return isIntegerPartValid(next, maxIntegerDigits) ? next : undefined;
}
