import { expect, test, vi } from 'vitest';

import { addListener } from '../events';
import { phoneKinds, leaveAppFor } from '../../testing/leaveApp';
import { advanceTime, flushPromises } from '../../testing/time';
import { rollBackIfLost } from './optimisticUpdates';
import { resetBrokerConnection, mqttClient, mqttInit, runWaitingCommands, startReconnectCheck } from './mqtt';

const tick = () => new Promise(resolve => setTimeout(resolve));

test('mqttInit runs the waiting callbacks in order and then emits one event, but not after a failed attempt or if already connected', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const steps: string[] = [];
  let isConnected = false;
  let settleConnect: { resolve(): void; reject(error: Error): void };
  vi.spyOn(mqttClient, 'isConnected').mockImplementation(() => isConnected);
  const connect = vi
    .spyOn(mqttClient, 'connect')
    .mockImplementation(() => new Promise((resolve, reject) => (settleConnect = { resolve, reject })));
  const subscription = addListener('mqttChongLian', () => {
    steps.push('event');
    mqttInit(); // like the device list
  });
  mqttInit(() => steps.push('dropped'));
  settleConnect!.reject(new Error('down'));
  await tick();
  mqttInit(() => steps.push('first'));
  mqttInit(() => {
    steps.push('second');
    throw new Error('bad');
  });
  mqttInit();
  isConnected = true;
  settleConnect!.resolve();
  await tick();
  expect(steps).toEqual(['first', 'second', 'event']);
  mqttInit(() => steps.push('at once'));
  expect(steps).toEqual(['first', 'second', 'event', 'at once']);
  expect(connect).toHaveBeenCalledTimes(2);
  subscription.remove();
});

test('drops and rolls back a command that has waited too long for the broker, while the attempt to connect continues', async () => {
  vi.useFakeTimers();
  let acceptConnect!: () => void;
  vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
  vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (acceptConnect = resolve)));
  const steps: string[] = [];
  rollBackIfLost({
    send: () => mqttInit(() => steps.push('too late')),
    onLost: () => steps.push('taken back'),
  });
  await advanceTime(15_000);
  expect(steps).toEqual(['taken back']);
  mqttInit(() => steps.push('sent'));
  acceptConnect();
  await advanceTime(20_000);
  expect(steps).toEqual(['taken back', 'sent']);
  vi.useRealTimers();
});

test('stays disconnected after a sign-out until the next sign-in', async () => {
  const disconnect = vi.spyOn(mqttClient, 'disconnect');
  const connect = vi.spyOn(mqttClient, 'connect').mockRejectedValue(new Error('down'));
  vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
  resetBrokerConnection({ isSignedIn: false });
  mqttInit();
  expect([disconnect.mock.calls.length, connect.mock.calls.length]).toEqual([1, 0]);
  resetBrokerConnection({ isSignedIn: true });
  mqttInit();
  expect([disconnect.mock.calls.length, connect.mock.calls.length]).toEqual([1, 1]);
  await tick();
});

test.each(phoneKinds)(
  '%s: drops a command that waited for the broker while the app was in the background',
  async phone => {
    vi.useFakeTimers();
    vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
    let acceptConnect!: () => void;
    vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (acceptConnect = resolve)));
    const [sendCommand, rollBack] = [vi.fn<() => void>(), vi.fn<() => void>()];
    const device = {};
    for (const runWaiting of [() => acceptConnect(), () => runWaitingCommands(device)]) {
      rollBackIfLost({ send: () => mqttInit(sendCommand, device), onLost: rollBack });
      leaveAppFor(phone, 303_000);
      runWaiting();
      await flushPromises();
    }
    expect([sendCommand.mock.calls.length, rollBack.mock.calls.length]).toEqual([0, 2]);
  },
);

test('checks the connection after a change of network and a return to the foreground', () => {
  vi.useFakeTimers();
  const checkConnection = vi.spyOn(mqttClient, 'checkConnection');
  startReconnectCheck();
  window.dispatchEvent(new Event('online'));
  leaveAppFor('iPhone', 0);
  expect(checkConnection).toHaveBeenCalledTimes(2);
});

test('only in the first seconds after a return to the foreground, a command survives failed attempts to connect', async () => {
  vi.useFakeTimers();
  let hasNetwork = false;
  let isConnected = false;
  vi.spyOn(mqttClient, 'isConnected').mockImplementation(() => isConnected);
  vi.spyOn(mqttClient, 'connect').mockImplementation(async () => {
    if (!hasNetwork) throw new Error('no network');
    isConnected = true;
  });
  const steps: string[] = [];
  const sendCommand = (name: string) =>
    rollBackIfLost({
      send: () => mqttInit(() => steps.push(`${name} sent`)),
      onLost: () => steps.push(`${name} lost`),
    });
  startReconnectCheck();
  leaveAppFor('iPhone', 120_000);
  sendCommand('first');
  await advanceTime(2500);
  expect(steps).toEqual([]);
  hasNetwork = true;
  await advanceTime(1000);
  expect(steps).toEqual(['first sent']);

  hasNetwork = false;
  isConnected = false;
  await advanceTime(1500);
  sendCommand('second');
  await flushPromises();
  expect(steps).toEqual(['first sent', 'second lost']);
});
