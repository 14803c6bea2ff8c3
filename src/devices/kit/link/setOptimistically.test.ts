import { expect, test, vi } from 'vitest';

import { Screen, observableState } from '../../../navigation/Screen';
import { userInput } from '../../../platform/input/userInput';
import { currentRollback } from '../../../shell/links/optimistic';
import { mqttClient } from '../../../shell/links/mqtt';
import { mockBroker, mockNavigation } from '../../../testing/mocks';
import { DeviceLink } from './DeviceLink';
import { toggleOptimistically, applyReport } from './setOptimistically';

class Page extends Screen {}

test.each([
  [0, 1],
  [false, true],
])('each tap on a switch means the opposite of what shows, whatever older reports say: %s', async (off, on) => {
  vi.useFakeTimers();
  const broker = mockBroker();
  const page = new Page(mockNavigation());
  page.mount();
  const ask = vi.fn();
  const link = new DeviceLink(page, { connectQjMqtt: ask, reportHandlers: {} });
  link.open();
  const shown = observableState<{ output?: typeof on }>({ output: undefined });
  const sent: number[] = [];
  const tap = () => toggleOptimistically(page, shown, 'output', to => link.command(() => sent.push(to)));
  const reports = (output: typeof on) => (applyReport(shown, { output }), shown.output);
  tap();
  expect([reports(off), sent]).toEqual([off, []]);
  tap();
  expect([shown.output, reports(off)]).toEqual([on, on]);
  tap();
  // The last one that is older than the first tap, and the answers to both.
  expect([reports(off), reports(on), reports(off), sent]).toEqual([off, off, off, [1, 0]]);

  // One that is refused, or acts later, shows as it is as soon as the device can have answered.
  tap();
  ask.mockClear();
  reports(off);
  vi.advanceTimersByTime(3000);
  expect([ask.mock.calls.length, shown.output]).toEqual([1, off]);

  Object.assign(broker, { isUp: false, isReachable: false });
  tap();
  await vi.advanceTimersByTimeAsync(0);
  expect([shown.output, sent]).toEqual([off, [1, 0, 1]]);

  // A tap that was lost leaves what the one before it has done.
  broker.isUp = true;
  tap();
  broker.isUp = false;
  tap();
  await vi.advanceTimersByTimeAsync(0);
  expect([shown.output, sent]).toEqual([on, [1, 0, 1, 1]]);
  vi.advanceTimersByTime(3000);
  expect(shown.output).toBe(off);

  // Both were lost, and Bluetooth tells of the first one first.
  const lost: (() => void)[] = [];
  for (let n = 0; n < 2; n++) toggleOptimistically(page, shown, 'output', () => lost.push(currentRollback()!));
  for (const takeBack of lost) takeBack();
  expect(shown.output).toBe(off);
});

test('what waits for the line stands until it has left; a finger that meets a switch as it turns was meant for its old state', async () => {
  vi.useFakeTimers();
  const broker = mockBroker();
  const page = new Page(mockNavigation());
  page.mount();
  const link = new DeviceLink(page, { connectQjMqtt() {}, reportHandlers: {} });
  link.open();
  const shown = observableState({ saw: 0 });
  const sent: number[] = [];
  const tap = () => (toggleOptimistically(page, shown, 'saw', to => link.command(() => sent.push(to))), shown.saw);
  let connected!: () => void;
  vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (connected = resolve)));
  broker.isUp = false;
  tap();
  vi.advanceTimersByTime(4000);
  expect([shown.saw, sent]).toEqual([1, []]);
  broker.isUp = true;
  connected();
  await vi.advanceTimersByTimeAsync(2900);
  expect([shown.saw, sent]).toEqual([1, [1]]);
  vi.advanceTimersByTime(100);
  expect(shown.saw).toBe(0);

  const touch = () => (userInput.onInput(), tap());
  applyReport(shown, { saw: 1 });
  expect(touch()).toBe(1);
  vi.advanceTimersByTime(250);
  expect(touch()).toBe(0);
});
