import { expect, onTestFinished, test, vi } from 'vitest';

import { MqttConnection } from './MqttConnection';
import type { MqttLink } from './MqttLink';

/** Stands in for a connection to the broker. */
class Link {
  connected = false;
  publish = vi.fn();
  subscribe = vi.fn();
  end = vi.fn(() => this.drop());
  probe = vi.fn();
  accept!: () => void;
  private refuse?: (error: Error) => void;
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
    this.refuse?.(new Error('no broker'));
  }
}
/** A connection that has brought something is followed by the next one at once. */
const speak = (link: Link) => link.say('topic', new Uint8Array(), false);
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
  expect(client.publish('t', 'x', 1, false)).toBe(false);
  const both = Promise.all([client.connect(), client.connect()]);
  await tick();
  opened[0]!.accept();
  await both;
  await client.connect();
  expect(opened).toHaveLength(1);
  expect(client.publish('t', '{a: open}', 1, false)).toBe(true);
  expect(client.publish('t/#', 'x', 1, false)).toBe(false);
  expect(opened[0]!.publish).toHaveBeenCalledExactlyOnceWith('t', '{a: open}', 1, false, undefined);
  speak(opened[0]!);
  opened[0]!.drop();
  expect(client.publish('t', 'x', 1, false)).toBe(false);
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
  client.releaseSubscriptions(closed);
  speak(opened[0]!);
  opened[0]!.drop();
  await connect();
  client.subscribe('b', 1, screen);
  client.resubscribe();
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

test.each([
  ['drops every connection at once is asked less and less', 0, '', [0, 1, 3, 7, 15, 31, 63, 123, 183, 243]],
  ['holds a connection for a while is asked again at once', 30, '', [0, 30, 60, 90, 120, 150, 180, 210, 240, 270]],
  ['says something on a short connection is asked again at once', 3, 'says', [0, 3, 6, 9, 12, 15, 18, 21, 24, 27]],
])('a broker that %s', async (_, holds, says, expected) => {
  vi.useFakeTimers();
  const { client, opened } = desk();
  const began = Date.now();
  const connects: number[] = [];
  // Everybody wants it back as soon as it is gone.
  const keepAsking = setInterval(() => void client.connect().catch(() => undefined), 50);
  for (let ms = 0; connects.length < expected.length && ms < 300_000; ms += 50) {
    await vi.advanceTimersByTimeAsync(50);
    if (opened.length === connects.length) continue;
    const link = opened.at(-1)!;
    connects.push(Math.floor((Date.now() - began) / 1000));
    link.accept();
    setTimeout(() => {
      if (says) speak(link);
      link.drop();
    }, holds * 1000);
  }
  clearInterval(keepAsking);
  expect(connects.map((at, n) => Math.abs(at - expected[n]!) <= 1)).toEqual(expected.map(() => true));
  vi.useRealTimers();
});

/** A client whose lines bring nothing, so that it rests longer and longer. */
async function onBadLines(times: number) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { client, opened } = desk();
  const own = {
    client,
    opened,
    /** How many attempts there have been by then. */
    async ask(ms = 0) {
      void client.connect().catch(() => undefined);
      await vi.advanceTimersByTimeAsync(ms);
      return opened.length;
    },
    async loseIt() {
      opened.at(-1)!.accept();
      await vi.advanceTimersByTimeAsync(0);
      opened.at(-1)!.drop();
    },
  };
  for (let time = 1; time <= times; time++) {
    expect(await own.ask(60_000)).toBe(time);
    await own.loseIt();
  }
  return own;
}

test.each([
  ['another network or a return to the front', (client: MqttConnection) => client.probe()],
  ['a sign-out', (client: MqttConnection) => client.end()],
])('%s ends the rest that bad lines have earned, and sets it back', async (_, cut) => {
  const { client, ask, loseIt } = await onBadLines(5);
  // Before anybody has seen that the line is dead, and while it is waited for.
  cut(client);
  expect(await ask()).toBe(6);
  await loseIt();
  expect(await ask(900)).toBe(6);
  cut(client);
  await vi.advanceTimersByTimeAsync(0);
  expect(await ask()).toBe(7);
  await loseIt();
  expect(await ask(1000)).toBe(8);
});

test('whoever waits for the broker waits for no rest, but never makes two attempts within a second', async () => {
  const { client, ask, loseIt } = await onBadLines(5);
  expect(await ask(5000)).toBe(5);
  client.skipDelay();
  expect(await ask()).toBe(6);
  await loseIt();
  for (const ms of [0, 400, 500]) {
    client.skipDelay();
    expect(await ask(ms)).toBe(6);
  }
  expect(await ask(100)).toBe(7);
});

test('an attempt that hangs on the network before gives way to one on the new network, for the same askers', async () => {
  const { client, opened } = desk();
  const connected = client.connect();
  await tick();
  client.probe();
  await tick();
  expect(opened).toHaveLength(2);
  opened[1]!.accept();
  await connected;
  expect(client.isConnected()).toBe(true);
});
