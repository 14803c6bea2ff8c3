import { expect, test, vi } from 'vitest';

import { Screen, observableState } from '../../../navigation/Screen';
import { userInput } from '../../../platform/input/userInput';
import { getRollbackOfCurrentCommand } from '../../../shell/links/optimisticUpdates';
import { mqttClient } from '../../../shell/links/mqtt';
import { mockBroker, mockNavigation, clearToasts } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { setLanguage } from '../../../shell/i18n';
import { toasts } from '../../../widgets/overlay/overlays';
import { BrokerLink } from './BrokerLink';
import { toggleOptimistically, applyReport } from './setOptimistically';

class Page extends Screen {}

test.each([
  [0, 1],
  [false, true],
])('each tap switches to the opposite of the shown value, even if older reports arrive: %s', async (off, on) => {
  vi.useFakeTimers();
  const broker = mockBroker();
  const page = new Page(mockNavigation());
  page.mount();
  const query = vi.fn();
  const link = new BrokerLink(page, { connectQjMqtt: query, reportHandlers: {} });
  link.open();
  const state = observableState<{ output?: typeof on }>({ output: undefined });
  const sent: number[] = [];
  const tap = () => toggleOptimistically(page, state, 'output', to => link.sendWhenConnected(() => sent.push(to)));
  /** Returns what the switch shows after the report. */
  const report = (output: typeof on) => {
    applyReport(state, { output });
    return state.output;
  };
  tap();
  expect([report(off), sent]).toEqual([off, []]);
  tap();
  expect([state.output, report(off)]).toEqual([on, on]);
  tap();
  // One report from before the first tap, then the replies to both taps.
  expect([report(off), report(on), report(off), sent]).toEqual([off, off, off, [1, 0]]);

  // The device doesn't switch. After the timeout, the switch shows the reported value again.
  tap();
  query.mockClear();
  report(off);
  vi.advanceTimersByTime(3000);
  expect([query.mock.calls.length, state.output]).toEqual([1, off]);

  Object.assign(broker, { isConnected: false, isReachable: false });
  tap();
  await flushPromises();
  expect([state.output, sent]).toEqual([off, [1, 0, 1]]);

  // If the second of two commands is lost, the switch shows the value of the first.
  broker.isConnected = true;
  tap();
  broker.isConnected = false;
  tap();
  await flushPromises();
  expect([state.output, sent]).toEqual([on, [1, 0, 1, 1]]);
  vi.advanceTimersByTime(3000);
  expect(state.output).toBe(off);

  // Both commands are lost, and the loss of the first one is noticed first.
  const rollbacks: (() => void)[] = [];
  for (let n = 0; n < 2; n++)
    toggleOptimistically(page, state, 'output', () => rollbacks.push(getRollbackOfCurrentCommand()!));
  for (const rollBack of rollbacks) rollBack();
  expect(state.output).toBe(off);
});

test('keeps a value while its command waits for the broker, and ignores a tap just after a reported change', async () => {
  vi.useFakeTimers();
  const broker = mockBroker();
  const page = new Page(mockNavigation());
  page.mount();
  const link = new BrokerLink(page, { connectQjMqtt() {}, reportHandlers: {} });
  link.open();
  const state = observableState({ saw: 0 });
  const sent: number[] = [];
  const tap = () => {
    toggleOptimistically(page, state, 'saw', to => link.sendWhenConnected(() => sent.push(to)));
    return state.saw;
  };
  let acceptConnect!: () => void;
  vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (acceptConnect = resolve)));
  broker.isConnected = false;
  tap();
  vi.advanceTimersByTime(4000);
  expect([state.saw, sent]).toEqual([1, []]);
  broker.isConnected = true;
  acceptConnect();
  await advanceTime(2900);
  expect([state.saw, sent]).toEqual([1, [1]]);
  vi.advanceTimersByTime(100);
  expect(state.saw).toBe(0);

  const tapByUser = () => {
    userInput.recordInput();
    return tap();
  };
  applyReport(state, { saw: 1 });
  expect(tapByUser()).toBe(1);
  vi.advanceTimersByTime(250);
  expect(tapByUser()).toBe(0);
});

test.each<[situation: string, reports: [value: number, isConnectionSlow?: true][], expectedToast?: string]>([
  ['the device has missed the command', [[0]], 'Operation timeout'],
  ['on a slow connection, the device has missed the command', [[0, true], [0]], 'Operation timeout'],
  ['the command arrives late', [[1], [0]]],
  ['on a slow connection, the first report is older than the command', [[0, true], [1, true], [0]]],
])('says after a tap whether nothing has changed: %s', (_, reports, expectedToast) => {
  vi.useFakeTimers();
  setLanguage('en');
  clearToasts();
  const page = new Page(mockNavigation());
  page.mount();
  const state = observableState({ saw: 0 });
  const hasUnacknowledgedMessages = vi.spyOn(mqttClient, 'hasUnacknowledgedMessages', 'get');
  toggleOptimistically(page, state, 'saw', () => {});
  hasUnacknowledgedMessages.mockReturnValue(reports[0]![1] === true);
  vi.advanceTimersByTime(3000);
  expect([state.saw, toasts.middle]).toEqual([0, undefined]);
  // The broker has not acknowledged the queries yet that the screen has sent after the timeout.
  if (reports.length === 1) hasUnacknowledgedMessages.mockReturnValue(true);
  for (const [saw, isConnectionSlow] of reports) {
    if (reports.length > 1) hasUnacknowledgedMessages.mockReturnValue(isConnectionSlow === true);
    applyReport(state, { saw });
  }
  const toast = toasts.middle as { text: string } | undefined;
  expect(toast?.text).toBe(expectedToast);
});
