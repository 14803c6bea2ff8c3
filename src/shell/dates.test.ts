import { expect, test, vi } from 'vitest';

import { DateUtils } from './dates';

test('formats a date by a pattern, with hours from 0 to 23', () => {
  const date = new Date(2024, 2, 5, 23, 8, 9);
  expect(DateUtils.formatDate(date)).toBe('2024-03-05 23:08:09');
  expect(DateUtils.formatDate(date, '')).toBe('2024-03-05 23:08:09');
  expect(DateUtils.formatDate(date, 'M/d yy hh:mm')).toBe('3/5 24 23:08');
});

test('formats Beijing time correctly in the hours before the phone’s summer time begins', () => {
  // Tests run in Berlin's time zone, where summer time begins on March 31 at 01:00 UTC.
  expect(new Date('2024-03-31T02:00:00Z').getHours()).toBe(4);
  expect(DateUtils.formatBjTime(new Date('2024-03-30T20:00:00Z'))).toBe('2024-03-31 04:00');
  expect(DateUtils.formatBjTime(new Date('2024-03-05T21:30:59Z'))).toBe('2024-03-06 05:30');
});

test('returns the time zone, the time stamp, and a time of day on today’s date', () => {
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValueOnce(-345).mockReturnValueOnce(0);
  expect(DateUtils.getTimezone()).toBe(5.75);
  expect(DateUtils.getTimezone()).toBe(0);
  vi.useFakeTimers({ now: new Date(2024, 4, 10, 12, 0, 0, 999) });
  expect(DateUtils.getTimeStamp()).toBe(new Date(2024, 4, 10, 12).getTime() / 1000);
  const lastWinter = new Date(2024, 0, 3, 6, 30, 15).getTime() / 1000;
  expect(DateUtils.convertToToday(lastWinter)).toBe(new Date(2024, 4, 10, 6, 30, 15).getTime() / 1000);
});
