import { expect, test } from 'vitest';

import { handleFreqKeyPress, normalizeKHzInput } from './frequencyRules';
import { createEntry } from './keypadRules';

test.each([
  // Mode, initial value, keys ("<" is backspace), entry, confirmed text
  ['hz', '500', '7', '7', '7'],
  ['hz', '500', '07', '7', '7'],
  ['hz', '500', '<7', '507', '507'],
  ['hz', '', '0-.', '', ''],
  ['hz', '', '12.34', '12', '12'],
  ['hz', '', '12.34<50', '150', '150'],
  ['khz', '1.5', '2', '2', '2'],
  ['khz', '1.5', '0.5', '1.5', '1.50'],
  ['khz', '12', '0.5', '12', '12'],
  ['khz', '12', '0.5<7', '7', '7'],
  ['khz', '12', '.', '12.', '12.0'],
  ['khz', '12', '.55', '12.5', '12.5'],
  ['khz', '150', '.', '150', '150'],
  ['khz', '0', '.5', '0', '0'],
  ['hz', '', '1500<', '150', '150'],
  ['khz', '', '1500', '1500', '1500'],
  ['khz', '', '151', '151', '151'],
  ['khz', '', '200.5', '200', '200'],
  ['khz', '', '100', '100', '100'],
  ['khz', '', '1.234', '1.23', '1.23'],
  ['khz', '', '99.9', '99.9', '99.9'],
  ['khz', '', '05.', '5.', '5.00'],
  ['khz', '0.07', '', '0.07', '0.07'],
] as const)(
  'in the unit %s with the initial value "%s", the keys %s give "%s"',
  (mode, openingValue, keys, input, confirmedText) => {
    const entry = keys
      .split('')
      .reduce(
        (currentEntry, key) => handleFreqKeyPress(currentEntry, key === '<' ? 'backspace' : key, mode),
        createEntry(openingValue),
      );
    expect([entry.input, normalizeKHzInput(entry.input)]).toEqual([input, confirmedText]);
  },
);
