import { expect, test, vi } from 'vitest';

import { observableState, Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mockNavigation, clearToasts } from '../../../testing/mocks';
import { phoneKinds, leaveAppFor } from '../../../testing/leaveApp';
import { toasts } from '../../../widgets/overlay/overlays';
import { BusyOverlay } from './BusyOverlay';
import { applyReport, toggleOptimistically } from './setOptimistically';

class Page extends Screen {}
const openPage = () => {
  vi.useFakeTimers();
  setLanguage('en');
  clearToasts();
  const page = new Page(mockNavigation());
  page.mount();
  return page;
};

test.each<[string, isAnswered: boolean]>([
  ['after a reply to the first command', true],
  ['without any reply', false],
])('each command has its full ten seconds, then a toast says that there was no reply: %s', (_, isAnswered) => {
  const busy = new BusyOverlay(openPage());
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  if (isAnswered) busy.hide();
  vi.advanceTimersByTime(7000);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(9999);
  expect([busy.state.kaiGuanZheZhao, toasts.middle?.text]).toEqual([true, undefined]);
  vi.advanceTimersByTime(1);
  expect([busy.state.kaiGuanZheZhao, toasts.middle?.text]).toEqual([false, 'Operation timeout']);
});

test('ignores reports that do not confirm the command, but only until the overlay has disappeared', () => {
  const page = openPage();
  const busy = new BusyOverlay(page);
  let isStored = false;
  busy.caoZuoZhongEnable();
  busy.keepUntil(() => isStored);
  busy.hide();
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  isStored = true;
  busy.hide();
  expect(busy.state.kaiGuanZheZhao).toBe(false);

  isStored = false;
  const endings = [
    () => busy.stopWaiting(),
    () => emit('orderLost', page.navigation.key),
    () => vi.advanceTimersByTime(10_000),
  ];
  for (const end of endings) {
    busy.caoZuoZhongEnable();
    busy.keepUntil(() => isStored);
    end();
    expect(busy.state.kaiGuanZheZhao).toBe(false);
    busy.keepUntil(() => isStored);
    busy.caoZuoZhongEnable();
    busy.hide();
    expect(busy.state.kaiGuanZheZhao).toBe(false);
  }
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

test('says only once that the device has missed a tap, even if the next report comes after the timeout', () => {
  const page = openPage();
  const busy = new BusyOverlay(page);
  const state = observableState({ relay: 0 });
  toggleOptimistically(page, state, 'relay', () => busy.caoZuoZhongEnable());
  vi.advanceTimersByTime(10_000);
  expect(toasts.middle?.text).toBe('Operation timeout');
  clearToasts();
  applyReport(state, { relay: 0 });
  expect(toasts.middle).toBeUndefined();
  toggleOptimistically(page, state, 'relay', () => {});
  vi.advanceTimersByTime(3000);
  applyReport(state, { relay: 0 });
  expect(toasts.middle).toMatchObject({ text: 'Operation timeout' });
});
