// @vitest-environment node
import { expect, onTestFinished, test, vi } from 'vitest';

import { startClock } from './clock.mts';

test('what falls due is done in its order and at its own time, whether the clock runs there or is moved', () => {
  vi.useFakeTimers({ now: 10_000 });
  const clock = startClock();
  onTestFinished(() => void vi.useRealTimers());
  const done: string[] = [];
  const note = (what: string) => () => done.push(`${what} ${clock.now()}`);
  const stop = clock.runAtMultiplesOf(60_000, note('minute'));
  clock.runAt(90_000, () => clock.runAt(clock.now() + 1000, note('follow-up')));
  clock.runAt(70_000, note('called off'))();
  clock.runAfter(5000, note('answer'));

  clock.advance(169_000);
  expect(done.splice(0)).toEqual(['minute 60000', 'follow-up 91000', 'minute 120000']);
  vi.advanceTimersByTime(5000);
  expect(done.splice(0)).toEqual(['minute 180000', 'answer 184000']);
  stop();
  clock.advance(600_000);
  expect(done).toEqual([]);
});
