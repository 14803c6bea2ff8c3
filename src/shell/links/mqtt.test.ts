import { expect, test, vi } from 'vitest';

import { addListener } from '../events';
import { phoneKinds, leaveAppFor } from '../../testing/leaveApp';
import { rollBackIfLost } from './optimistic';
import { resetForAccount, mqttClient, mqttInit, sendOverOtherTransport, startReconnectCheck } from './mqtt';

const tick = () => new Promise(resolve => setTimeout(resolve));

test('mqttInit: callbacks in order, then one event; a failed connect drops them; a connected client tells nobody', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const steps: string[] = [];
  let up = false;
  let settle: { resolve(): void; reject(error: Error): void };
  vi.spyOn(mqttClient, 'isConnected').mockImplementation(() => up);
  const connect = vi
    .spyOn(mqttClient, 'connect')
    .mockImplementation(() => new Promise((resolve, reject) => (settle = { resolve, reject })));
  const heard = addListener('mqttChongLian', () => {
    steps.push('event');
    mqttInit(); // the device list does this
  });
  mqttInit(() => steps.push('dropped'));
  settle!.reject(new Error('down'));
  await tick();
  mqttInit(() => steps.push('first'));
  mqttInit(() => {
    steps.push('second');
    throw new Error('bad');
  });
  mqttInit();
  up = true;
  settle!.resolve();
  await tick();
  expect(steps).toEqual(['first', 'second', 'event']);
  mqttInit(() => steps.push('at once'));
  expect(steps).toEqual(['first', 'second', 'event', 'at once']);
  expect(connect).toHaveBeenCalledTimes(2);
  heard.remove();
});

test('what waits for the broker for too long is dropped and taken back, though the attempt goes on', async () => {
  vi.useFakeTimers();
  let accept!: () => void;
  vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
  vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (accept = resolve)));
  const steps: string[] = [];
  rollBackIfLost(
    () => steps.push('taken back'),
    () => mqttInit(() => steps.push('too late')),
  );
  await vi.advanceTimersByTimeAsync(15_000);
  expect(steps).toEqual(['taken back']);
  mqttInit(() => steps.push('sent'));
  accept();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(steps).toEqual(['taken back', 'sent']);
  vi.useRealTimers();
});

test('after a sign-out nothing is heard and nobody connects, until the next sign-in', async () => {
  const end = vi.spyOn(mqttClient, 'end');
  const connect = vi.spyOn(mqttClient, 'connect').mockRejectedValue(new Error('down'));
  vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
  resetForAccount(false);
  mqttInit();
  expect([end.mock.calls.length, connect.mock.calls.length]).toEqual([1, 0]);
  resetForAccount(true);
  mqttInit();
  expect([end.mock.calls.length, connect.mock.calls.length]).toEqual([1, 1]);
  await tick();
});

test.each(phoneKinds)('%s: a command that waited for a broker while the phone was away is dropped', async phone => {
  vi.useFakeTimers();
  vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
  let connected!: () => void;
  vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (connected = resolve)));
  const [switched, takenBack] = [vi.fn<() => void>(), vi.fn<() => void>()];
  const device = {};
  for (const isBack of [() => connected(), () => sendOverOtherTransport(device)]) {
    rollBackIfLost(takenBack, () => mqttInit(switched, device));
    leaveAppFor(phone, 303_000);
    isBack();
    await vi.advanceTimersByTimeAsync(0);
  }
  expect([switched.mock.calls.length, takenBack.mock.calls.length]).toEqual([0, 2]);
});

test('another network and a return to the front test the line at once', () => {
  vi.useFakeTimers();
  const probe = vi.spyOn(mqttClient, 'probe');
  startReconnectCheck();
  window.dispatchEvent(new Event('online'));
  leaveAppFor('iPhone', 0);
  expect(probe).toHaveBeenCalledTimes(2);
});
