// @vitest-environment node
import { expect, onTestFinished, test, vi } from 'vitest';

import { startClock } from './clock.mts';

test('scheduled tasks run in order and at their own time, both as time passes and when the clock is moved', () => {
  vi.useFakeTimers({ now: 10_000 });
  const clock = startClock();
  onTestFinished(() => void vi.useRealTimers());
  const log: string[] = [];
  const logTime = (name: string) => () => log.push(`${name} ${clock.now()}`);
  const stop = clock.runAtMultiplesOf(60_000, logTime('minute'));
  clock.runAt(90_000, () => clock.runAt(clock.now() + 1000, logTime('follow-up')));
  clock.runAt(70_000, logTime('cancelled'))();
  clock.runAfter(5000, logTime('answer'));

  clock.advance(169_000);
  expect(log.splice(0)).toEqual(['minute 60000', 'follow-up 91000', 'minute 120000']);
  vi.advanceTimersByTime(5000);
  expect(log.splice(0)).toEqual(['minute 180000', 'answer 184000']);
  stop();
  clock.advance(600_000);
  expect(log).toEqual([]);
});
