import { expect, test } from 'vitest';

import {
  calFreqMQVal,
  calTimeMQVal,
  getdutyShow,
  getdutyValue,
  getFreqSliderValueByFreq,
  parseFreq,
  setFreqBySliderValue,
} from './quantities';

test.each([
  // Entered text, unit, result in the normal mode, result in the fine mode.
  ['12.9', 0, [12, 0], [12, 0]],
  ['1200', 0, [999, 0], [999, 0]],
  ['-5', 0, [0, 0], [0, 0]],
  ['x', 0, [0, 0], [0, 0]],
  ['x', 1, [100, 1], [100, 1]],
  ['0.5', 1, [100, 1], [100, 1]],
  ['1.13', 1, [113, 1], [113, 1]],
  ['2.3', 1, [230, 1], [230, 1]],
  ['9.999', 1, [999, 1], [999, 1]],
  ['10', 1, [100, 2], [100, 2]],
  ['12.39', 1, [123, 2], [123, 2]],
  ['20', 1, [200, 2], [150, 2]],
  ['100', 1, [100, 3], [150, 2]],
  ['200', 1, [150, 3], [150, 2]],
])('converts the entered frequency %s in the unit %d', (entry, unit, normal, fine) => {
  expect([0, 1].map(mode => calFreqMQVal(entry, unit, mode))).toEqual([normal, fine]);
});

test.each([
  ['5', 0, [5, 0], '5'],
  ['5.0', 0, [50, 2], '5.0'],
  ['5.00', 0, [500, 1], '5.00'],
  ['0.29', 0, [29, 1], '0.29'],
  ['1.250', 0, [125, 1], '1.25'],
  ['9999', 0, [9999, 0], '9999'],
  ['0', 0, [0, 0], '0'],
  ['30', 1, [30, 3], '30'],
  ['0.5', 1, [30, 0], '30'],
  ['2.05', 1, [123, 0], '123'],
  ['9999', 1, [9999, 3], '9999'],
] as const)(
  'converts the entered time %s in the unit %d, and formats the result',
  (entry, unit, pair, formattedTime) => {
    expect(calTimeMQVal(entry, unit)).toEqual(pair);
    expect(parseFreq(pair[0], pair[1])).toBe(formattedTime);
  },
);

test('refuses times that the controller can only store as another time, or as 0, which means no limit', () => {
  const entries = [
    ['20000', 0],
    ['1000.5', 0],
    ['1.257', 0],
    ['10000', 1],
    ['200.5', 1],
    ['-3', 0],
    ['0.004', 0],
    ['-3', 1],
    ['0.001', 1],
  ] as const;
  expect(entries.map(([entry, unit]) => calTimeMQVal(entry, unit))).toEqual(entries.map(() => undefined));
});

test('each position of the slider has a frequency that leads back to the same position', () => {
  const edges = [999, 1000, 1899, 1900, 2799, 2800, 2850].map(position => setFreqBySliderValue(position, 0).value);
  expect(edges).toEqual(['999', '1.00', '9.99', '10.0', '99.9', '100', '150']);
  for (const [mode, last] of [2850, 1950].entries())
    for (let position = 0; position <= last; position++) {
      const { value, unit } = setFreqBySliderValue(position, mode);
      expect(getFreqSliderValueByFreq(...calFreqMQVal(value, unit, mode))).toBe(position);
    }
});

test('duty cycles are in percent, and in the fine mode in tenths of a percent', () => {
  expect([0, 1, 2].map(mode => getdutyShow(505, mode))).toEqual(['505', '50.5', undefined]);
  const entries = ['50.3', '120', '-1', undefined];
  expect(entries.map(entry => getdutyValue(entry, 0))).toEqual([50, 100, 0, 0]);
  expect(entries.map(entry => getdutyValue(entry, 1))).toEqual([503, 1000, 0, 0]);
});
