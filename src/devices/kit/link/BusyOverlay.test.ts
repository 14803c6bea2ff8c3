import { expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { setLanguage } from '../../../shell/i18n';
import { mockNavigation } from '../../../testing/mocks';
import { phoneKinds, leaveAppFor } from '../../../testing/leaveApp';
import { toasts } from '../../../widgets/overlay/overlays';
import { BusyOverlay, type BusyOverlayOptions } from './BusyOverlay';

class Page extends Screen {}
const open = () => {
  vi.useFakeTimers();
  setLanguage('en');
  toasts.middle = undefined;
  const page = new Page(mockNavigation());
  page.mount();
  return page;
};

/** At which second the cover of a second command, given at second 8, goes by itself. */
test.each<[string, BusyOverlayOptions, answered: boolean, until: number, toast?: string]>([
  ['the first time-out ends it too', {}, true, 10],
  ['a reply has cancelled the first time-out', { singleTimeout: true }, true, 18],
  ['without a reply the first time-out ends it', { singleTimeout: true, toast: true }, false, 10, 'Operation timeout'],
  ['each command has its own time', { singleTimeout: 'anew' }, false, 18],
])('busy: %s', (_, options, answered, until, toast) => {
  const busy = new BusyOverlay(open(), options);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  if (answered) busy.hide();
  vi.advanceTimersByTime(7000);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime((until - 8) * 1000 - 1);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  vi.advanceTimersByTime(1);
  expect(busy.state.kaiGuanZheZhao).toBe(false);
  expect(toasts.middle?.text).toBe(toast);
});

test('busy without a time-out: only an answer or the user ends it', () => {
  const busy = new BusyOverlay(open());
  busy.showWithoutTimeout();
  vi.advanceTimersByTime(600_000);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  busy.hide();
  expect(busy.state.kaiGuanZheZhao).toBe(false);
});

test.each(phoneKinds)('%s: after a return the cover waits for the line, and an order takes no further step', phone => {
  const busy = new BusyOverlay(open());
  const now = () => [busy.state.kaiGuanZheZhao, busy.isUserWaiting];
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  expect(now()).toEqual([true, true]);
  leaveAppFor(phone, 60_000);
  expect(now()).toEqual([true, false]);
  vi.advanceTimersByTime(10_000);
  expect(now()).toEqual([false, false]);
});

test('after a silence the device is asked how things stand, but not in the middle of an upgrade', () => {
  const page = open();
  const busy = new BusyOverlay(page);
  const asked = vi.fn<() => void>();
  page.listen('unanswered', asked);
  busy.caoZuoZhongEnable('upgrade');
  vi.advanceTimersByTime(10_000);
  expect([busy.state.kaiGuanZheZhao, asked.mock.calls.length]).toEqual([false, 0]);
  busy.showWithoutTimeout();
  busy.giveUp();
  expect(asked).toHaveBeenCalledOnce();
});
