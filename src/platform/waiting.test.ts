import { beforeEach, expect, test, vi } from 'vitest';

import { phoneKinds, putAway } from '../testing/putAway';
import { limit, orderPause } from './waiting';

beforeEach(() => void vi.useFakeTimers());
const seconds = (count: number) => vi.advanceTimersByTime(count * 1000);
const night = 8 * 3_600_000;

test.each(phoneKinds)('%s: what was ordered goes out before the phone sleeps, and once', phone => {
  const send = vi.fn<() => void>();
  orderPause(1500, send);
  orderPause(1500, send)();
  seconds(1);
  putAway(phone, night, () => expect(send).toHaveBeenCalledTimes(1));
  seconds(10);
  expect(send).toHaveBeenCalledTimes(1);
});

test('an order that an answer brings while the phone is away waits for no timer', async () => {
  const send = vi.fn<() => void>();
  putAway('Android', 1000, () => orderPause(300, send));
  await Promise.resolve();
  expect(send).toHaveBeenCalledTimes(1);
});

test.each(phoneKinds)(
  '%s: who waited over night gives up soon after the return, and not before the line has spoken',
  phone => {
    const giveUp = vi.fn<() => void>();
    const answered = limit(300_000, giveUp);
    limit(300_000, giveUp);
    seconds(100);
    putAway(phone, night);
    seconds(9);
    expect(giveUp).not.toHaveBeenCalled();
    answered();
    seconds(1);
    expect(giveUp).toHaveBeenCalledTimes(1);
    // One that begins after the return has its own time alone.
    limit(2000, giveUp);
    seconds(2);
    expect(giveUp).toHaveBeenCalledTimes(2);
  },
);

test.each(phoneKinds)('%s: a short way to another app takes nothing from a long limit, and adds nothing', phone => {
  const giveUp = vi.fn<() => void>();
  limit(60_000, giveUp);
  putAway(phone, 20_000);
  seconds(39);
  expect(giveUp).not.toHaveBeenCalled();
  seconds(1);
  expect(giveUp).toHaveBeenCalledTimes(1);
});

test('a clock that is set back locks nothing', () => {
  const giveUp = vi.fn<() => void>();
  limit(60_000, giveUp);
  vi.setSystemTime(Date.now() - night);
  seconds(60);
  expect(giveUp).toHaveBeenCalledTimes(1);
});
