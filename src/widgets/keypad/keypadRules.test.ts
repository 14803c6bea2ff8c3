import { expect, test } from 'vitest';

import { freshEntry, handleKeyPress, type KeypadLimits } from './keypadRules';

const any: KeypadLimits = { allowNegative: true };

// What the keypad opened with, the keys ("<" is backspace), what stands there then, and the field's limits.
test.each<[string | number | undefined, string, string, KeypadLimits?]>([
  ['25.0', '7', '7'],
  ['25.0', '.', '0.'],
  ['25.0', '<', '25.'],
  ['25.0', '-', '-', any],
  ['25.0', '-', '25.0'],
  ['0', '5', '5'],
  ['0', '-', '-0', any],
  ['0', '-5', '-5', any],
  ['-0', '-', '-0', any],
  ['-0', '7', '-7', any],
  [0, '', ''],
  [12, '', '12'],
  [undefined, '<', ''],
  ['', '00', '0'],
  ['', '07', '7'],
  ['', '12-', '12', any],
  ['', '12<<-', '-', any],
  ['', '-.5', '-0.5', any],
  ['', '9999', '999'],
  ['', '-999.5', '-999.5', any],
  ['', '9999.5', '999'],
  ['', '12345', '1234', { maxIntegerDigits: 4 }],
  ['', '1234', '123', { maxIntegerDigits: 0 }],
  ['', '12.34', '12.3', { decimalPlaces: 1 }],
  ['', '12..3', '12.3'],
  ['', '12.3.4', '12.3'],
  ['', '1.234567', '1.234567'],
  ['', '75.5', '75', { decimalPlaces: 0 }],
  ['', '75.5<<80', '80', { decimalPlaces: 0 }],
  ['25', '-5', '25'],
  ['25', '-5<5', '5'],
  ['', '--5', '-5', any],
  ['', '1-5', '1', any],
  // The first key is a point all the same, and leads nowhere.
  ['', '.5', '0.', { decimalPlaces: 0 }],
  ['', '1a2', '12'],
])('opened on %s, the keys %s leave "%s"', (value, keys, left, limits = {}) => {
  const keyNames = Array.from(keys, key => (key === '<' ? 'backspace' : key));
  const entry = keyNames.reduce((now, key) => handleKeyPress(now, key, limits), freshEntry(value));
  expect(entry.input).toBe(left);
});
