/*
 * Checks the countdown's text and its pending timers on a fake clock, which moves only when a test
 * advances or sets it.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { Countdown } from './Countdown';

beforeEach(() => void vi.useFakeTimers());

function startCountdown(seconds: number) {
  const countdown = new Countdown();
  countdown.setSeconds(seconds);
  countdown.start();
  return countdown;
}

test.each([
  [3661, '01:01:01', '01:01:00', 1],
  [360_000, '100:00:00', '99:59:59', 1],
  [1, '00:00:01', '00:00:00', 0],
  [-5, '00:00:00', '00:00:00', 0],
  [NaN, undefined, undefined, 0],
])('%d seconds are shown as %s, and as %s one second later', (seconds, firstText, nextText, timerCount) => {
  const countdown = startCountdown(seconds);
  // The second start must change nothing: a running countdown keeps its one timer, and one at zero
  // or without a time gets none.
  countdown.start();
  expect(countdown.text).toBe(firstText);
  vi.advanceTimersByTime(1000);
  expect([countdown.text, vi.getTimerCount()]).toEqual([nextText, timerCount]);
  countdown.stop();
});

test('the countdown catches up after the phone has slept, and continues at the time where it was stopped', () => {
  const countdown = startCountdown(600);
  // Moves the clock without running timers, as in sleep. The next tick then finds 600 - 299 - 1 =
  // 300 seconds left.
  vi.setSystemTime(Date.now() + 299_000);
  vi.advanceTimersByTime(1000);
  expect(countdown.text).toBe('00:05:00');
  countdown.stop();
  vi.advanceTimersByTime(60_000);
  countdown.start();
  vi.advanceTimersByTime(2000);
  expect(countdown.text).toBe('00:04:58');
});
