import { expect, onTestFinished, test, vi } from 'vitest';

import { MqttConnection } from './MqttConnection';
import type { MqttLink } from './MqttLink';
import { advanceTime, flushPromises } from '../../testing/time';

/** Replaces the real connection to the broker. */
class FakeLink {
  connected = false;
  publish = vi.fn();
  subscribe = vi.fn();
  close = vi.fn(() => this.drop());
  ping = vi.fn();
  accept!: () => void;
  private refuse?: (error: Error) => void;
  constructor(
    _url: string,
    _id: string,
    readonly deliver: (topic: string, payload: Uint8Array, retained: boolean) => void,
  ) {}
  waitUntilConnected() {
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
/** After a connection that has delivered a message, the next attempt starts without a delay. */
const deliverEmptyMessage = (link: FakeLink) => link.deliver('topic', new Uint8Array(), false);
const tick = () => new Promise(resolve => setTimeout(resolve));

function createConnection() {
  const openedLinks: FakeLink[] = [];
  class RecordedLink extends FakeLink {
    constructor(...args: ConstructorParameters<typeof FakeLink>) {
      super(...args);
      openedLinks.push(this);
    }
  }
  return { client: new MqttConnection('ws://broker', RecordedLink as unknown as typeof MqttLink), openedLinks };
}

test('makes one attempt at a time, and neither sends nor queues messages while disconnected', async () => {
  const { client, openedLinks } = createConnection();
  expect(client.publish('t', 'x')).toBe(false);
  const bothConnects = Promise.all([client.connect(), client.connect()]);
  await tick();
  openedLinks[0]!.accept();
  await bothConnects;
  await client.connect();
  expect(openedLinks).toHaveLength(1);
  expect(client.publish('t', '{a: open}')).toBe(true);
  expect(client.publish('t/#', 'x')).toBe(false);
  expect(openedLinks[0]!.publish).toHaveBeenCalledExactlyOnceWith('t', '{a: open}', 1, false, undefined);
  deliverEmptyMessage(openedLinks[0]!);
  openedLinks[0]!.drop();
  expect(client.publish('t', 'x')).toBe(false);
  const reconnect = client.connect();
  await tick();
  openedLinks[1]!.drop();
  await expect(reconnect).rejects.toThrow('no broker');
});

test('after a reconnect, renews the subscriptions of open screens once, except those that a screen has renewed itself', async () => {
  const { client, openedLinks } = createConnection();
  const connect = async () => {
    const connecting = client.connect();
    await tick();
    openedLinks.at(-1)!.accept();
    await connecting;
  };
  await connect();
  const [screen, closedScreen] = [{}, {}];
  client.subscribe('a', 0, screen);
  client.subscribe('b', 1, screen);
  client.subscribe('c', 1, closedScreen);
  client.subscribe('a', 0, screen);
  expect(openedLinks[0]!.subscribe).toHaveBeenCalledTimes(4);
  client.releaseSubscriptions(closedScreen);
  deliverEmptyMessage(openedLinks[0]!);
  openedLinks[0]!.drop();
  await connect();
  client.subscribe('b', 1, screen);
  client.resubscribe();
  expect(openedLinks[1]!.subscribe.mock.calls).toEqual([
    ['b', 1],
    ['a', 0],
  ]);
});

test('calls all handlers even if one throws an error, and removes only one of two equal handlers', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { client, openedLinks } = createConnection();
  const connecting = client.connect();
  await tick();
  openedLinks[0]!.accept();
  await connecting;
  const handler = vi.fn();
  const throwingHandler = () => {
    throw new Error('bad');
  };
  for (const each of [throwingHandler, handler, handler]) client.on('messageReceived', each);
  const deliverMessage = () => openedLinks[0]!.deliver('topic', new TextEncoder().encode('温'), true);
  deliverMessage();
  expect(handler).toHaveBeenCalledTimes(2);
  expect(handler).toHaveBeenCalledWith({ destinationName: 'topic', payloadString: '温', retained: true });
  client.removeListener('messageReceived', handler);
  deliverMessage();
  expect(handler).toHaveBeenCalledTimes(3);
});

test.each([
  ['closes each connection at once, the delay increases', 0, '', [0, 1, 3, 7, 15, 31, 63, 123, 183, 243]],
  ['keeps a connection for a while, there is no delay', 30, '', [0, 30, 60, 90, 120, 150, 180, 210, 240, 270]],
  ['sends a message on a short connection, there is no delay', 3, 'message', [0, 3, 6, 9, 12, 15, 18, 21, 24, 27]],
])('reconnecting: if the broker %s', async (_, secondsConnected, sendsMessage, expectedSeconds) => {
  vi.useFakeTimers();
  const { client, openedLinks } = createConnection();
  const startedAt = Date.now();
  const connectSeconds: number[] = [];
  // The app tries to reconnect all the time.
  const connectTimer = setInterval(() => void client.connect().catch(() => undefined), 50);
  for (let ms = 0; connectSeconds.length < expectedSeconds.length && ms < 300_000; ms += 50) {
    await advanceTime(50);
    if (openedLinks.length === connectSeconds.length) continue;
    const link = openedLinks.at(-1)!;
    connectSeconds.push(Math.floor((Date.now() - startedAt) / 1000));
    link.accept();
    setTimeout(() => {
      if (sendsMessage) deliverEmptyMessage(link);
      link.drop();
    }, secondsConnected * 1000);
  }
  clearInterval(connectTimer);
  expect(connectSeconds.map((seconds, n) => Math.abs(seconds - expectedSeconds[n]!) <= 1)).toEqual(
    expectedSeconds.map(() => true),
  );
  vi.useRealTimers();
});

/** A client after several connections without any message, so that the delay has increased. */
async function createAfterBadConnections(times: number) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { client, openedLinks } = createConnection();
  const helpers = {
    client,
    opened: openedLinks,
    /** Resolves to the number of attempts so far. */
    async connectAndCountAttempts(ms = 0) {
      void client.connect().catch(() => undefined);
      await advanceTime(ms);
      return openedLinks.length;
    },
    async loseConnection() {
      openedLinks.at(-1)!.accept();
      await flushPromises();
      openedLinks.at(-1)!.drop();
    },
  };
  for (let time = 1; time <= times; time++) {
    expect(await helpers.connectAndCountAttempts(60_000)).toBe(time);
    await helpers.loseConnection();
  }
  return helpers;
}

test.each([
  ['a change of network or a return to the foreground', (client: MqttConnection) => client.checkConnection()],
  ['a sign-out', (client: MqttConnection) => client.disconnect()],
])('%s ends the delay after bad connections and resets it', async (_, resetDelay) => {
  const { client, connectAndCountAttempts, loseConnection } = await createAfterBadConnections(5);
  // First before the next attempt was requested, then while it is delayed.
  resetDelay(client);
  expect(await connectAndCountAttempts()).toBe(6);
  await loseConnection();
  expect(await connectAndCountAttempts(900)).toBe(6);
  resetDelay(client);
  await flushPromises();
  expect(await connectAndCountAttempts()).toBe(7);
  await loseConnection();
  expect(await connectAndCountAttempts(1000)).toBe(8);
});

test('skips the delay if the user is waiting, but never makes two attempts within a second', async () => {
  const { client, connectAndCountAttempts, loseConnection } = await createAfterBadConnections(5);
  expect(await connectAndCountAttempts(5000)).toBe(5);
  client.skipDelay();
  expect(await connectAndCountAttempts()).toBe(6);
  await loseConnection();
  for (const ms of [0, 400, 500]) {
    client.skipDelay();
    expect(await connectAndCountAttempts(ms)).toBe(6);
  }
  expect(await connectAndCountAttempts(100)).toBe(7);
});

test('after a change of network, replaces a hanging attempt, and the same promise resolves', async () => {
  const { client, openedLinks } = createConnection();
  const connecting = client.connect();
  await tick();
  client.checkConnection();
  await tick();
  expect(openedLinks).toHaveLength(2);
  openedLinks[1]!.accept();
  await connecting;
  expect(client.isConnected()).toBe(true);
});
