/*
 * Pins which zone each stored index stands for, and checks that the nearest-zone search leads back
 * to it.
 */
import { expect, test } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { findNearestTimezone, formatTimezone, timezones } from './timezones';

test('each index gives the time zone that devices mean by it', () => {
  setLanguage('en');
  expect([0, '27', 33, 34, 36, 37, -1, undefined].map(formatTimezone).join(' ')).toBe(
    'UTC-12 UTC+8 UTC+11 UTC+12.75 UTC+14 -- -- --',
  );
  for (const { label, value } of timezones()) expect(findNearestTimezone(Number(label.slice(3)))).toBe(value);
  // 12 is 0.75 from UTC+12.75, giving 34; -2.5 ties and gives 12.
  expect([0, 5.75, -3.5, 12, -2.5, 13.5, -13].map(findNearestTimezone)).toEqual([14, 23, 10, 34, 12, 36, 0]);
});
