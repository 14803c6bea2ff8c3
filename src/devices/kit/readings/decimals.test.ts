import { expect, test } from 'vitest';

import { cut, rawOf, rounded, scaled, shifted } from './decimals';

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
])('%j in hundredths', (value, ...results) => {
  expect([rounded(value, 2), cut(value, 2), rawOf(value, 2), shifted(value, 2)]).toEqual(results);
});

test('a raw number is scaled and rounded in one step', () => {
  expect([scaled(5, 3, 3), scaled('12345', 3, 2), scaled(-505, 1, 0), scaled(5, 1, 0)]).toEqual([
    '0.005',
    '12.35',
    '-51',
    '1',
  ]);
});

test.each(['', '-', '.', '--', '1.2.3', '0x10', NaN, Infinity, null, undefined, true, [1], {}])(
  '%j is no number',
  value => {
    expect(
      [scaled(value, 1, 1), cut(value, 1), rawOf(value, 1), shifted(value, 1)].filter(result => result !== undefined),
    ).toEqual([]);
  },
);
