import { expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { setLanguage } from '../../../shell/i18n';
import { mockNavigation } from '../../../testing/mocks';
import { phoneKinds, leaveAppFor } from '../../../testing/leaveApp';
import { toasts } from '../../../widgets/overlay/overlays';
import { BusyOverlay, type BusyOverlayOptions } from './BusyOverlay';

class Page extends Screen {}
const openPage = () => {
  vi.useFakeTimers();
  setLanguage('en');
  toasts.middle = undefined;
  const page = new Page(mockNavigation());
  page.mount();
  return page;
};

/** The second command is sent at second 8. `hiddenAt` is the second at which its overlay disappears without a reply. */
test.each<[string, BusyOverlayOptions, isAnswered: boolean, hiddenAt: number, toast?: string]>([
  ['the timeout of the first command also hides it', {}, true, 10],
  ['a reply to the first command cancels that timeout', { singleTimeout: true }, true, 18],
  [
    'without a reply, the timeout of the first command hides it',
    { singleTimeout: true, toastOnTimeout: true },
    false,
    10,
    'Operation timeout',
  ],
  ['each command has its full ten seconds', { singleTimeout: 'restart' }, false, 18],
])('the overlay of a second command: %s', (_, options, isAnswered, hiddenAt, toast) => {
  const busy = new BusyOverlay(openPage(), options);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  if (isAnswered) busy.hide();
  vi.advanceTimersByTime(7000);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime((hiddenAt - 8) * 1000 - 1);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  vi.advanceTimersByTime(1);
  expect(busy.state.kaiGuanZheZhao).toBe(false);
  expect(toasts.middle?.text).toBe(toast);
});

test('without a timeout, the overlay stays until it is hidden', () => {
  const busy = new BusyOverlay(openPage());
  busy.showWithoutTimeout();
  vi.advanceTimersByTime(600_000);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  busy.hide();
  expect(busy.state.kaiGuanZheZhao).toBe(false);
});

test.each(phoneKinds)(
  '%s: after a return to the foreground, the overlay waits for a reply, but an operation takes no further steps',
  phone => {
    const busy = new BusyOverlay(openPage());
    const getState = () => [busy.state.kaiGuanZheZhao, busy.isUserWaiting];
    busy.caoZuoZhongEnable();
    vi.advanceTimersByTime(1000);
    expect(getState()).toEqual([true, true]);
    leaveAppFor(phone, 60_000);
    expect(getState()).toEqual([true, false]);
    vi.advanceTimersByTime(10_000);
    expect(getState()).toEqual([false, false]);
  },
);

test('queries the device if there was no reply, but not during an upgrade', () => {
  const page = openPage();
  const busy = new BusyOverlay(page);
  const onUnanswered = vi.fn<() => void>();
  page.listen('unanswered', onUnanswered);
  busy.caoZuoZhongEnable('upgrade');
  vi.advanceTimersByTime(10_000);
  expect([busy.state.kaiGuanZheZhao, onUnanswered.mock.calls.length]).toEqual([false, 0]);
  busy.showWithoutTimeout();
  busy.stopWaiting();
  expect(onUnanswered).toHaveBeenCalledOnce();
});
