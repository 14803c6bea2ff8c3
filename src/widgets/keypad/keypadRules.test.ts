import { expect, test } from 'vitest';

import { createEntry, handleKeyPress, type KeypadLimits } from './keypadRules';

const negativeAllowed: KeypadLimits = { allowNegative: true };

// Initial value, keys ("<" is backspace), resulting text, limits
test.each<[string | number | undefined, string, string, KeypadLimits?]>([
  ['25.0', '7', '7'],
  ['25.0', '.', '0.'],
  ['25.0', '<', '25.'],
  ['25.0', '-', '-', negativeAllowed],
  ['25.0', '-', '25.0'],
  ['0', '5', '5'],
  ['0', '-', '-0', negativeAllowed],
  ['0', '-5', '-5', negativeAllowed],
  ['-0', '-', '-0', negativeAllowed],
  ['-0', '7', '-7', negativeAllowed],
  [0, '', ''],
  [12, '', '12'],
  [undefined, '<', ''],
  ['', '00', '0'],
  ['', '07', '7'],
  ['', '12-', '12', negativeAllowed],
  ['', '12<<-', '-', negativeAllowed],
  ['', '-.5', '-0.5', negativeAllowed],
  // Digits that are too many stay visible, and Backspace removes the last one.
  ['', '1500', '1500'],
  ['', '1500<', '150'],
  ['', '1500.5<<', '1500'],
  ['', '12345678', '123456'],
  ['', '-999.5', '-999.5', negativeAllowed],
  ['', '12345678', '1234567', { maxIntegerDigits: 4 }],
  ['', '12.34', '12.3', { decimalPlaces: 1 }],
  ['', '12..3', '12.3'],
  ['', '12.3.4', '12.3'],
  ['', '1.234567', '1.234567'],
  ['', '75.5', '75', { decimalPlaces: 0 }],
  ['', '75.5<<80', '80', { decimalPlaces: 0 }],
  ['25', '-5', '25'],
  ['25', '-5<5', '5'],
  ['', '--5', '-5', negativeAllowed],
  ['', '1-5', '1', negativeAllowed],
  // As the first key, the point is accepted even where no decimals are allowed, but no digit can follow.
  ['', '.5', '0.', { decimalPlaces: 0 }],
  ['', '1a2', '12'],
])('with the initial value %s, the keys %s give "%s"', (openingValue, keys, expectedText, limits = {}) => {
  const keyNames = Array.from(keys, key => (key === '<' ? 'backspace' : key));
  const entry = keyNames.reduce(
    (currentEntry, key) => handleKeyPress(currentEntry, key, limits),
    createEntry(openingValue),
  );
  expect(entry.input).toBe(expectedText);
});
