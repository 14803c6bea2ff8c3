import { expect, test, vi } from 'vitest';

import { addListener, emit } from '../events';
import { ifLost } from './early';
import { followAccount, MqttConnection, mqttClient, mqttInit, startReconnectCheck } from './mqtt';
import type { MqttLink } from './mqttLink';

/** Stands in for a connection to the broker. */
class Link {
  connected = false;
  publish = vi.fn();
  subscribe = vi.fn();
  end = vi.fn();
  probe = vi.fn();
  accept!: () => void;
  private refuse!: (error: Error) => void;
  constructor(
    _url: string,
    _id: string,
    readonly say: (topic: string, payload: Uint8Array, retained: boolean) => void,
  ) {}
  ready() {
    return new Promise<void>((resolve, reject) => {
      this.accept = () => {
        this.connected = true;
        resolve();
      };
      this.refuse = reject;
    });
  }
  drop() {
    this.connected = false;
    this.refuse(new Error('no broker'));
  }
}
/** Time enough for a connection to count as a good one. */
const hold = () => vi.setSystemTime(Date.now() + 10_000);
const tick = () => new Promise(resolve => setTimeout(resolve));

function desk() {
  const opened: Link[] = [];
  class Noted extends Link {
    constructor(...how: ConstructorParameters<typeof Link>) {
      super(...how);
      opened.push(this);
    }
  }
  return { client: new MqttConnection('ws://desk', Noted as unknown as typeof MqttLink), opened };
}

test('one connect at a time; nothing is sent or queued while down', async () => {
  const { client, opened } = desk();
  expect(() => client.send('t', 'x', 1, false)).toThrow('not connected');
  const both = Promise.all([client.connect(), client.connect()]);
  await tick();
  opened[0]!.accept();
  await both;
  await client.connect();
  expect(opened).toHaveLength(1);
  client.send('t', '{a: open}', 1, false);
  expect(opened[0]!.publish).toHaveBeenCalledExactlyOnceWith('t', '{a: open}', 1, false, undefined);
  hold();
  opened[0]!.drop();
  expect(() => client.send('t', 'x', 1, false)).toThrow('not connected');
  const again = client.connect();
  await tick();
  opened[1]!.drop();
  await expect(again).rejects.toThrow('no broker');
});

test('what open screens live from is subscribed again after an outage, once, unless somebody has', async () => {
  const { client, opened } = desk();
  const connect = async () => {
    const connecting = client.connect();
    await tick();
    opened.at(-1)!.accept();
    await connecting;
  };
  await connect();
  const [screen, closed] = [{}, {}];
  client.subscribe('a', 0, screen);
  client.subscribe('b', 1, screen);
  client.subscribe('c', 1, closed);
  client.subscribe('a', 0, screen);
  expect(opened[0]!.subscribe).toHaveBeenCalledTimes(4);
  client.release(closed);
  hold();
  opened[0]!.drop();
  await connect();
  client.subscribe('b', 1, screen);
  client.renewKept();
  expect(opened[1]!.subscribe.mock.calls).toEqual([
    ['b', 1],
    ['a', 0],
  ]);
});

test('a handler that throws does not stop the next, and removing one leaves the others', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { client, opened } = desk();
  const connecting = client.connect();
  await tick();
  opened[0]!.accept();
  await connecting;
  const heard = vi.fn();
  const bad = () => {
    throw new Error('bad');
  };
  for (const handler of [bad, heard, heard]) client.on('messageReceived', handler);
  const say = () => opened[0]!.say('topic', new TextEncoder().encode('温'), true);
  say();
  expect(heard).toHaveBeenCalledTimes(2);
  expect(heard).toHaveBeenCalledWith({ destinationName: 'topic', payloadString: '温', retained: true });
  client.removeListener('messageReceived', heard);
  say();
  expect(heard).toHaveBeenCalledTimes(3);
});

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

test.each([
  ['drops every connection at once is asked less and less', 0, [0, 1, 3, 7, 15, 31, 63, 123, 183, 243]],
  ['holds a connection for a while is asked again at once', 30, [0, 30, 60, 90, 120, 150, 180, 210, 240, 270]],
])('a broker that %s', async (_, holds, expected) => {
  vi.useFakeTimers();
  const { client, opened } = desk();
  const began = Date.now();
  const connects: number[] = [];
  // Everybody wants it back as soon as it is gone.
  const keepAsking = setInterval(() => void client.connect().catch(() => undefined), 50);
  for (let ms = 0; ms < 300_000; ms += 50) {
    await vi.advanceTimersByTimeAsync(50);
    if (opened.length === connects.length) continue;
    const link = opened.at(-1)!;
    connects.push(Math.floor((Date.now() - began) / 1000));
    link.accept();
    setTimeout(() => link.drop(), holds * 1000);
  }
  clearInterval(keepAsking);
  expect(connects.map((at, n) => Math.abs(at - expected[n]!) <= 1)).toEqual(expected.map(() => true));
});

test.each([
  ['another network or a return to the front', (client: MqttConnection) => client.probe()],
  ['a sign-out', (client: MqttConnection) => client.end()],
])('%s ends the rest that bad lines have earned', async (_, cut) => {
  vi.useFakeTimers();
  const { client, opened } = desk();
  const ask = async (ms = 0) => {
    void client.connect().catch(() => undefined);
    await vi.advanceTimersByTimeAsync(ms);
    return opened.length;
  };
  const losesIt = async () => {
    opened.at(-1)!.accept();
    await vi.advanceTimersByTimeAsync(0);
    opened.at(-1)!.drop();
  };
  for (const times of [1, 2, 3, 4]) {
    expect(await ask(5000)).toBe(times);
    await losesIt();
  }
  // Before anybody has seen that the line is dead, and while it is waited for.
  cut(client);
  expect(await ask()).toBe(5);
  await losesIt();
  expect(await ask(1000)).toBe(5);
  cut(client);
  await vi.advanceTimersByTimeAsync(0);
  expect(await ask()).toBe(6);
  vi.useRealTimers();
});

test('what waits for the broker for too long is dropped and taken back, though the attempt goes on', async () => {
  vi.useFakeTimers();
  let accept!: () => void;
  vi.spyOn(mqttClient, 'isConnected').mockReturnValue(false);
  vi.spyOn(mqttClient, 'connect').mockReturnValue(new Promise(resolve => (accept = resolve)));
  const steps: string[] = [];
  ifLost(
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
  followAccount(false);
  mqttInit();
  expect([end.mock.calls.length, connect.mock.calls.length]).toEqual([1, 0]);
  followAccount(true);
  mqttInit();
  expect([end.mock.calls.length, connect.mock.calls.length]).toEqual([1, 1]);
  await tick();
});

test('listeners run in their order; one that throws or leaves does not stop the next', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const heard: string[] = [];
  const listeners = [
    addListener('findnowstatus', mac => {
      heard.push(`a ${mac}`);
      listeners[1]!.remove();
      throw new Error('bad');
    }),
    addListener('findnowstatus', () => heard.push('b')),
    addListener('findnowstatus', () => heard.push('c')),
  ];
  emit('findnowstatus', 'M');
  emit('findnowstatus', 'N');
  expect(heard).toEqual(['a M', 'b', 'c', 'a N', 'c']);
  for (const listener of listeners) listener.remove();
});

test('another network and a return to the front test the line at once', () => {
  vi.useFakeTimers();
  const probe = vi.spyOn(mqttClient, 'probe');
  startReconnectCheck();
  window.dispatchEvent(new Event('online'));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(probe).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
