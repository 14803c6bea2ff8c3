import { expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { speak } from '../../../shell/i18n';
import { testPlace } from '../../../testing/desk';
import { phoneKinds, putAway } from '../../../testing/putAway';
import { toasts } from '../../../widgets/overlay/overlays';
import { Busy, type BusyOptions } from './Busy';

class Page extends Screen {}
const open = () => {
  vi.useFakeTimers();
  speak('en');
  toasts.middle = undefined;
  const page = new Page(testPlace());
  page.begin();
  return page;
};

/** At which second the cover of a second command, given at second 8, goes by itself. */
test.each<[string, BusyOptions, answered: boolean, until: number, toast?: string]>([
  ['the first time-out ends it too', {}, true, 10],
  ['a reply has cancelled the first time-out', { oneTimer: true }, true, 18],
  ['without a reply the first time-out ends it', { oneTimer: true, toast: true }, false, 10, 'Operation timeout'],
  ['each command has its own time', { oneTimer: 'anew' }, false, 18],
])('busy: %s', (_, options, answered, until, toast) => {
  const busy = new Busy(open(), options);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  if (answered) busy.answered();
  vi.advanceTimersByTime(7000);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime((until - 8) * 1000 - 1);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  vi.advanceTimersByTime(1);
  expect(busy.state.kaiGuanZheZhao).toBe(false);
  expect(toasts.middle?.text).toBe(toast);
});

test('busy without a time-out: only an answer or the user ends it', () => {
  const busy = new Busy(open());
  busy.hold();
  vi.advanceTimersByTime(600_000);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  busy.answered();
  expect(busy.state.kaiGuanZheZhao).toBe(false);
});

test.each(phoneKinds)('%s: after a return the cover waits for the line, and an order takes no further step', phone => {
  const busy = new Busy(open());
  const now = () => [busy.state.kaiGuanZheZhao, busy.isAwaited];
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  expect(now()).toEqual([true, true]);
  putAway(phone, 60_000);
  expect(now()).toEqual([true, false]);
  vi.advanceTimersByTime(10_000);
  expect(now()).toEqual([false, false]);
});

test('after a silence the device is asked how things stand, but not in the middle of an upgrade', () => {
  const page = open();
  const busy = new Busy(page);
  const asked = vi.fn<() => void>();
  page.listen('unanswered', asked);
  busy.caoZuoZhongEnable('upgrade');
  vi.advanceTimersByTime(10_000);
  expect([busy.state.kaiGuanZheZhao, asked.mock.calls.length]).toEqual([false, 0]);
  busy.hold();
  busy.giveUp();
  expect(asked).toHaveBeenCalledOnce();
});
