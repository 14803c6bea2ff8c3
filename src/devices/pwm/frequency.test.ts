import { expect, test } from 'vitest';

import {
  dangWeiYuanShiValueToHz,
  formatFreq,
  freqLimitToPos,
  freqToGearValue,
  freqToPos,
  gearValueToFreq,
  posToFreq,
  xianShiZhi,
} from './frequency';
import { formatDividedBy1000, formatSecondsToHoursMinutes } from './generator/times';

test.each([
  [[-5, 0], '1Hz', [0, 1]],
  [[499, 500], '500Hz', [0, 500]],
  [[501], '501Hz', [0, 501]],
  [[999], '999Hz', [0, 999]],
  [[1000, 1000.4], '1.00KHz', [1, 100]],
  [[1000.6], '1.01KHz', [1, 101]],
  [[1005], '1.04KHz', [1, 104]],
  [[1015], '1.14KHz', [1, 114]],
  [[1500], '5.50KHz', [1, 550]],
  [[1999], '9.99KHz', [1, 999]],
  [[2000], '10.0KHz', [2, 100]],
  [[2001], '10.1KHz', [2, 101]],
  [[2999], '99.9KHz', [2, 999]],
  [[3000, 3009], '100KHz', [3, 100]],
  [[3010, 3029], '101KHz', [3, 101]],
  [[3990, 4000, 4100], '150KHz', [3, 150]],
])('the slider positions %j are shown as %s and sent as %j', (positions, text, pair) => {
  for (const freq of positions.map(posToFreq)) expect([formatFreq(freq), freqToGearValue(freq)]).toEqual([text, pair]);
});

test.each([
  // Gear and value. As a frequency: text and slider position. As a limit: text, slider position and Hz.
  [0, 500, '500Hz', 499, '500Hz', 499, 500],
  [0, 1000, '1.00KHz', 1000, '1000Hz', 1000, 1000],
  [0, 5000, '5.00KHz', 1444, '5000Hz', 1444, 5000],
  [0, 9996, '10.00KHz', 2000, '9996Hz', 2000, 9996],
  [1, 7, '70Hz', 69, '0.07KHz', 69, 70],
  [1, 150, '1.50KHz', 1056, '1.5KHz', 1056, 1500],
  [2, 1, '100Hz', 99, '0.1KHz', 99, 100],
  [2, 550, '55.0KHz', 2500, '55KHz', 2500, 55_000],
  [3, 149, '149KHz', 3980, '149KHz', 3980, 149_000],
  [3, 200, '200KHz', 4000, '200KHz', 4000, 200_000],
  [4, 10, '0Hz', 0, '10', 2000, NaN],
  [1.5, 10, '0Hz', 0, '10', undefined, NaN],
])('the pair [%d, %d] is shown as %s', (gear, value, ...all) => {
  const freq = gearValueToFreq(gear, value);
  const asLimit = [xianShiZhi, freqLimitToPos, dangWeiYuanShiValueToHz].map(convert => convert(gear, value));
  expect([formatFreq(freq), freqToPos(freq), ...asLimit]).toEqual(all);
});

test('each frequency stays the same if it is converted to a slider position and back', () => {
  for (const [gear, min, max] of [
    [0, 1, 999],
    [1, 100, 999],
    [2, 100, 999],
    [3, 100, 150],
  ] as const)
    for (let value: number = min; value <= max; value++)
      expect(freqToGearValue(posToFreq(freqToPos(gearValueToFreq(gear, value))))).toEqual([gear, value]);
});

test('formats run times and pulse durations', () => {
  expect([-1, 59, 90.5, 3599, 3600, 360_000].map(formatSecondsToHoursMinutes).join(' ')).toBe(
    '00:00 00:00 00:01 00:59 01:00 100:00',
  );
  expect([-0.4, 5, 999.5, 12_345, 123_456, -1500].map(formatDividedBy1000).join(' ')).toBe(
    '00.000 00.005 01.000 12.345 123.456 -01.500',
  );
});
