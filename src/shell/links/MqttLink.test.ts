// @vitest-environment node
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { Aedes } from 'aedes';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWebSocketStream, WebSocket as NodeSocket, WebSocketServer } from 'ws';

import { MqttLink } from './MqttLink';
import { advanceTime } from '../../testing/time';

// Node has no page whose visibility could change.
const phone = vi.hoisted(() => ({}) as { setVisible: (isVisible: boolean) => void });
vi.mock('../../platform/watchAppState', () => ({
  watchAppState: (listener: typeof phone.setVisible) => void (phone.setVisible = listener),
}));

/** A real broker. The test chooses the size of the frames that it sends. */
let url: string;
let broker: Aedes;
let stopBroker: () => void;
/** The size of the parts into which the broker's frames are split, in bytes. */
let fragmentSize = Infinity;

beforeEach(async () => {
  fragmentSize = Infinity;
  broker = await Aedes.createBroker();
  const server = createServer().listen(0, '127.0.0.1');
  const sockets = new WebSocketServer({ server });
  sockets.on('connection', socket => {
    const stream = createWebSocketStream(socket);
    const send = socket.send.bind(socket) as (data: Buffer, done?: () => void) => void;
    Object.assign(socket, {
      send(data: Buffer, done: () => void) {
        let start = 0;
        while (start + fragmentSize < data.length) {
          send(data.subarray(start, start + fragmentSize));
          start += fragmentSize;
        }
        send(data.subarray(start), done);
      },
    });
    broker.handle(stream);
  });
  await once(server, 'listening');
  url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
  stopBroker = () => {
    for (const socket of sockets.clients) socket.terminate();
    broker.close();
    server.close();
  };
});
afterEach(() => {
  vi.useRealTimers();
  stopBroker();
});

const openSocket = (address: string) => new NodeSocket(address, 'mqtt') as unknown as WebSocket;
const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

async function connectToBroker(onMessage: (topic: string, text: string, retained: boolean) => void = () => undefined) {
  const link = new MqttLink(
    url,
    `app${'x'.repeat(36)}`,
    (topic, bytes, retained) => onMessage(topic, decode(bytes), retained),
    openSocket,
  );
  await link.waitUntilConnected(15_000);
  return link;
}

test.each([1, 3, Infinity])(
  'receives complete messages in frames of %s bytes, including long, empty and retained ones',
  async size => {
    fragmentSize = size;
    const onMessage = vi.fn<(topic: string, text: string, retained: boolean) => void>();
    const link = await connectToBroker(onMessage);
    const longText = '温'.repeat(3000);
    const publish = (topic: string, payload: string, qos: 0 | 1, retain: boolean) =>
      new Promise<void>(done => {
        broker.publish({ cmd: 'publish', topic, payload, qos, retain, dup: false }, () => done());
      });
    await publish('kept', 'old', 1, true);
    for (const topic of ['a', 'kept']) link.subscribe(topic, 1);
    await vi.waitFor(() => expect(onMessage).toHaveBeenCalledWith('kept', 'old', true));
    await publish('a', longText, 1, false);
    await publish('a', '', 0, false);
    link.publish('a', '{a: open}', 1, false);
    await vi.waitFor(() => expect(onMessage).toHaveBeenCalledTimes(4));
    expect(onMessage.mock.calls.slice(1)).toEqual([
      ['a', longText, false],
      ['a', '', false],
      ['a', '{a: open}', false],
    ]);
    link.close();
  },
);

test('acknowledges every message, and keeps the order of messages that are sent together', async () => {
  const onAcknowledged = vi.fn();
  broker.on('ack', onAcknowledged);
  const received: string[] = [];
  const link = await connectToBroker((_, payload) => received.push(payload));
  link.subscribe('a', 1);
  const numbers = Array.from({ length: 300 }, (_, n) => String(n));
  for (const n of numbers) link.publish('a', n, 1, false);
  await vi.waitFor(() => expect(received).toHaveLength(300));
  expect(received).toEqual(numbers);
  await vi.waitFor(() => expect(onAcknowledged).toHaveBeenCalledTimes(300));
  link.close();
});

test('notices that a connection was cut, and that an attempt has failed or takes too long', async () => {
  const link = await connectToBroker();
  expect(link.connected).toBe(true);
  stopBroker();
  await vi.waitFor(() => expect(link.connected).toBe(false));
  await expect(connectToBroker()).rejects.toThrow('no broker');

  // A server that never answers.
  const silentServer = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(silentServer, 'listening');
  const address = `ws://127.0.0.1:${(silentServer.address() as AddressInfo).port}`;
  await expect(new MqttLink(address, 'app', () => undefined, openSocket).waitUntilConnected(100)).rejects.toThrow(
    'no broker',
  );
  for (const socket of silentServer.clients) socket.terminate();
  silentServer.close();
});

test('logs when the broker refuses the connection or a subscription, and other subscriptions keep working', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  broker.authorizeSubscribe = (_, subscription, done) =>
    done(null, subscription.topic === 'theirs' ? null : subscription);
  const onMessage = vi.fn();
  const link = await connectToBroker(onMessage);
  link.subscribe('theirs', 1);
  link.subscribe('ours', 1);
  for (const topic of ['theirs', 'ours']) link.publish(topic, 'x', 1, false);
  await vi.waitFor(() => expect(onMessage).toHaveBeenCalledExactlyOnceWith('ours', 'x', false));
  expect(warn).toHaveBeenCalledExactlyOnceWith('the broker refuses the subscription to theirs');
  link.close();

  broker.authenticate = (_client, _name, _password, done) =>
    done(Object.assign(new Error('not you'), { returnCode: 5 as const }), false);
  await expect(connectToBroker()).rejects.toThrow('no broker');
  expect(warn).toHaveBeenLastCalledWith('the broker refuses the app with code 5');
  warn.mockRestore();
});

test('sends nothing if the socket opens after the attempt has ended', async () => {
  const socket = Object.assign(new EventTarget(), { readyState: 0, send: vi.fn(), close: vi.fn() });
  const link = new MqttLink('', 'app', vi.fn(), () => socket as unknown as WebSocket);
  await expect(link.waitUntilConnected(1)).rejects.toThrow('no broker');
  socket.readyState = 1;
  socket.dispatchEvent(new Event('open'));
  await Promise.resolve();
  expect(socket.send).not.toHaveBeenCalled();
  expect(socket.close).toHaveBeenCalledTimes(2);
});

/** An accepted connection on a fake socket, with fake timers. */
function connectToFakeSocket() {
  vi.useFakeTimers();
  const frames: Uint8Array[] = [];
  const socket = Object.assign(new EventTarget(), {
    readyState: 1,
    send: (frame: Uint8Array) => frames.push(frame),
    close: vi.fn(),
  });
  const onMessage = vi.fn();
  const link = new MqttLink('', 'app', onMessage, () => socket as unknown as WebSocket);
  const receive = (...bytes: number[]) =>
    socket.dispatchEvent(Object.assign(new Event('message'), { data: Uint8Array.from(bytes).buffer }));
  receive(0x20, 2, 0, 0);
  const isConnectedAfter = async (ms: number) => {
    await advanceTime(ms);
    return link.connected;
  };
  return { link, receive, frames, onMessage, isConnectedAfter };
}
const puback = [0x40, 2, 0, 1];
const report = [0x30, 4, 0, 1, 0x61, 0x31];

test('closes the connection if the broker is silent for 5 s after a command, and unanswered commands are lost', async () => {
  const { link, receive, frames, isConnectedAfter } = connectToFakeSocket();
  const lost: string[] = [];
  const recordLoss = (text: string) => () => void lost.push(text);
  link.publish('a', 'answered', 1, false, recordLoss('answered'));
  receive(...puback);
  link.publish('a', 'needs no answer', 0, false);
  expect(await isConnectedAfter(10_000)).toBe(true);

  link.publish('a', 'on', 1, false, recordLoss('on'));
  // A report that was already on its way doesn't answer the command.
  receive(...report);
  expect(await isConnectedAfter(3000)).toBe(true);
  link.publish('a', 'on again', 1, false, recordLoss('on again'));
  expect(await isConnectedAfter(1999)).toBe(true);
  frames.length = 0;
  link.publish('a', 'held', 1, false);
  vi.advanceTimersByTime(1);
  expect([await isConnectedAfter(0), frames, lost]).toEqual([false, [], ['on again', 'on']]);
});

test('notices a silent broker 5 s after a ping, and within 35 s without one', async () => {
  const pinged = connectToFakeSocket();
  pinged.link.ping();
  pinged.receive(0xd0, 0);
  expect(await pinged.isConnectedAfter(6000)).toBe(true);
  pinged.link.ping();
  expect(await pinged.isConnectedAfter(5000)).toBe(false);

  const { isConnectedAfter } = connectToFakeSocket();
  expect([await isConnectedAfter(34_999), await isConnectedAfter(1)]).toEqual([true, false]);
});

test.each([true, false])(
  'after a return to the foreground, the broker has 5 s to answer an earlier command; answered: %s',
  async answered => {
    const { link, receive, isConnectedAfter } = connectToFakeSocket();
    const onLost = vi.fn();
    link.publish('a', 'on', 1, false, onLost);
    await isConnectedAfter(1000);
    phone.setVisible(false);
    expect(await isConnectedAfter(20_000)).toBe(true);
    phone.setVisible(true);
    link.ping();
    if (answered) {
      receive(...puback);
      receive(0xd0, 0);
    }
    expect([await isConnectedAfter(5000), onLost.mock.calls.length]).toEqual([answered, answered ? 0 : 1]);
  },
);

test('many queries at once do not end a slow connection with 2 kB per second', async () => {
  const { link, receive, frames, isConnectedAfter } = connectToFakeSocket();
  const size = 50;
  for (let n = 0; n < 1000; n++) link.publish('a', 'x'.repeat(size - 7), 1, false);
  await isConnectedAfter(0);
  for (const frame of frames.splice(0)) {
    expect(await isConnectedAfter(frame.length / 2)).toBe(true);
    for (let n = 0; n < frame.length / size; n++) receive(...puback);
  }
  expect(await isConnectedAfter(6000)).toBe(true);
});

test.each([
  ['a topic longer than its packet', [0x30, 3, 0, 9, 0x61]],
  ['a message without a topic', [0x30, 0]],
  ['QoS 1 without an id', [0x32, 3, 0, 1, 0x61]],
  ['QoS 3', [0x36, 5, 0, 1, 0x61, 0, 1]],
  ['a packet type that no broker sends', [0xf0, 0]],
  ['a length of 200 MB', [0x30, 0xff, 0xff, 0xff, 0x5f]],
])('%s closes the connection, and neither this packet nor the next one is delivered', (_, bytes) => {
  const { link, receive, onMessage } = connectToFakeSocket();
  receive(...bytes, ...report);
  expect([link.connected, onMessage.mock.calls]).toEqual([false, []]);
});
