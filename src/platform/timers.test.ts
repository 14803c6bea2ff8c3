import { beforeEach, expect, test, vi } from 'vitest';

import { phoneKinds, leaveAppFor } from '../testing/leaveApp';
import { startTimeout, delayCommand } from './timers';

beforeEach(() => void vi.useFakeTimers());
const advanceSeconds = (count: number) => vi.advanceTimersByTime(count * 1000);
const night = 8 * 3_600_000;

test.each(phoneKinds)('%s: a delayed command is sent once, before the app goes to the background', phone => {
  const send = vi.fn<() => void>();
  delayCommand(1500, send);
  delayCommand(1500, send)();
  advanceSeconds(1);
  leaveAppFor(phone, night, () => expect(send).toHaveBeenCalledTimes(1));
  advanceSeconds(10);
  expect(send).toHaveBeenCalledTimes(1);
});

test('a command that is given in the background is sent without waiting for a timer', async () => {
  const send = vi.fn<() => void>();
  leaveAppFor('Android', 1000, () => delayCommand(300, send));
  await Promise.resolve();
  expect(send).toHaveBeenCalledTimes(1);
});

test.each(phoneKinds)('%s: after a night in the background, a timeout leaves pending replies time to arrive', phone => {
  const giveUp = vi.fn<() => void>();
  const cancelFirst = startTimeout(300_000, giveUp);
  startTimeout(300_000, giveUp);
  advanceSeconds(100);
  leaveAppFor(phone, night);
  advanceSeconds(9);
  expect(giveUp).not.toHaveBeenCalled();
  cancelFirst();
  advanceSeconds(1);
  expect(giveUp).toHaveBeenCalledTimes(1);
  // A timeout that starts after the return isn't extended.
  startTimeout(2000, giveUp);
  advanceSeconds(2);
  expect(giveUp).toHaveBeenCalledTimes(2);
});

test.each(phoneKinds)('%s: a short visit to another app neither shortens nor extends a long timeout', phone => {
  const giveUp = vi.fn<() => void>();
  startTimeout(60_000, giveUp);
  leaveAppFor(phone, 20_000);
  advanceSeconds(39);
  expect(giveUp).not.toHaveBeenCalled();
  advanceSeconds(1);
  expect(giveUp).toHaveBeenCalledTimes(1);
});

test("a timeout still ends after the phone's clock was set back", () => {
  const giveUp = vi.fn<() => void>();
  startTimeout(60_000, giveUp);
  vi.setSystemTime(Date.now() - night);
  advanceSeconds(60);
  expect(giveUp).toHaveBeenCalledTimes(1);
});
