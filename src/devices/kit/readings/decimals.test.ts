import { expect, test } from 'vitest';

import {
  shiftAndRound,
  formatRawNumber,
  roundDecimal,
  truncateDecimal,
  toRawNumber,
  shiftDecimalPoint,
} from './decimals';

test.each<[value: unknown, rounded: string, cut: string, raw: number, shifted: string]>([
  [1.005, '1.01', '1.00', 101, '0.01005'],
  [-1.005, '-1.01', '-1.00', -101, '-0.01005'],
  ['9.995', '10.00', '9.99', 1000, '0.09995'],
  [0.29, '0.29', '0.29', 29, '0.0029'],
  ['-0.004', '0.00', '0.00', 0, '-0.00004'],
  ['.5', '0.50', '0.50', 50, '0.005'],
  [' 012. ', '12.00', '12.00', 1200, '0.12'],
  [1200, '1200.00', '1200.00', 120_000, '12'],
  [5e-7, '0.00', '0.00', 0, '0.000000005'],
  ['1.5e3', '1500.00', '1500.00', 150_000, '15'],
])('rounds, truncates and shifts %j by two decimals', (value, ...results) => {
  expect([
    roundDecimal(value, 2),
    truncateDecimal(value, 2),
    toRawNumber(value, 2),
    shiftDecimalPoint(value, 2),
  ]).toEqual(results);
});

test('scales and rounds a raw number in one step', () => {
  expect([
    formatRawNumber(5, 3),
    shiftAndRound('12345', 3, 2),
    shiftAndRound(-505, 1, 0),
    shiftAndRound(5, 1, 0),
  ]).toEqual(['0.005', '12.35', '-51', '1']);
});

test.each(['', '-', '.', '--', '1.2.3', '0x10', NaN, Infinity, null, undefined, true, [1], {}])(
  'returns undefined for %j, which is not a number',
  value => {
    expect(
      [
        shiftAndRound(value, 1, 2),
        truncateDecimal(value, 1),
        toRawNumber(value, 1),
        shiftDecimalPoint(value, 1),
      ].filter(result => result !== undefined),
    ).toEqual([]);
  },
);
