// @vitest-environment node
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { Aedes } from 'aedes';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWebSocketStream, WebSocket as NodeSocket, WebSocketServer } from 'ws';

import { MqttLink } from './MqttLink';

// Node has no page that could be hidden.
const phone = vi.hoisted(() => ({}) as { isInSight: (isSo: boolean) => void });
vi.mock('../../platform/watchAppState', () => ({
  watchAppState: (tell: typeof phone.isInSight) => void (phone.isInSight = tell),
}));

/** A real broker, which splits and joins what it sends as the test wants it. */
let url: string;
let broker: Aedes;
let stop: () => void;
/** The broker's frames go out in pieces of this size. */
let piece = Infinity;

beforeEach(async () => {
  piece = Infinity;
  broker = await Aedes.createBroker();
  const server = createServer().listen(0, '127.0.0.1');
  const sockets = new WebSocketServer({ server });
  sockets.on('connection', socket => {
    const stream = createWebSocketStream(socket);
    const send = socket.send.bind(socket) as (data: Buffer, done?: () => void) => void;
    Object.assign(socket, {
      send(data: Buffer, done: () => void) {
        for (let at = 0; at + piece < data.length; at += piece) send(data.subarray(at, at + piece));
        send(data.subarray(piece === Infinity ? 0 : Math.floor((data.length - 1) / piece) * piece), done);
      },
    });
    broker.handle(stream);
  });
  await once(server, 'listening');
  url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
  stop = () => {
    for (const socket of sockets.clients) socket.terminate();
    broker.close();
    server.close();
  };
});
afterEach(() => {
  vi.useRealTimers();
  stop();
});

const open = (address: string) => new NodeSocket(address, 'mqtt') as unknown as WebSocket;
const text = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

async function connected(received: (topic: string, text: string, retained: boolean) => void = () => undefined) {
  const link = new MqttLink(
    url,
    `app${'x'.repeat(36)}`,
    (topic, bytes, retained) => received(topic, text(bytes), retained),
    open,
  );
  await link.ready(15_000);
  return link;
}

test.each([1, 3, Infinity])(
  'messages arrive whole in frames of %s bytes, also long, empty and kept ones',
  async size => {
    piece = size;
    const heard = vi.fn<(topic: string, text: string, retained: boolean) => void>();
    const link = await connected(heard);
    const long = '温'.repeat(3000);
    const publish = (topic: string, payload: string, qos: 0 | 1, retain: boolean) =>
      new Promise<void>(done => {
        broker.publish({ cmd: 'publish', topic, payload, qos, retain, dup: false }, () => done());
      });
    await publish('kept', 'old', 1, true);
    for (const topic of ['a', 'kept']) link.subscribe(topic, 1);
    await vi.waitFor(() => expect(heard).toHaveBeenCalledWith('kept', 'old', true));
    await publish('a', long, 1, false);
    await publish('a', '', 0, false);
    link.publish('a', '{a: open}', 1, false);
    await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(4));
    expect(heard.mock.calls.slice(1)).toEqual([
      ['a', long, false],
      ['a', '', false],
      ['a', '{a: open}', false],
    ]);
    link.end();
  },
);

test('all that was received is acknowledged, and what is said together arrives in its order', async () => {
  const acknowledged = vi.fn();
  broker.on('ack', acknowledged);
  const heard: string[] = [];
  const link = await connected((_, said) => heard.push(said));
  link.subscribe('a', 1);
  const numbers = Array.from({ length: 300 }, (_, n) => String(n));
  for (const n of numbers) link.publish('a', n, 1, false);
  await vi.waitFor(() => expect(heard).toHaveLength(300));
  expect(heard).toEqual(numbers);
  await vi.waitFor(() => expect(acknowledged).toHaveBeenCalledTimes(300));
  link.end();
});

test('an attempt that comes to nothing and a connection that is cut off end, and say so', async () => {
  const link = await connected();
  expect(link.connected).toBe(true);
  stop();
  await vi.waitFor(() => expect(link.connected).toBe(false));
  await expect(connected()).rejects.toThrow('no broker');

  // A server that never says a word.
  const silent = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(silent, 'listening');
  const address = `ws://127.0.0.1:${(silent.address() as AddressInfo).port}`;
  await expect(new MqttLink(address, 'app', () => undefined, open).ready(100)).rejects.toThrow('no broker');
  for (const socket of silent.clients) socket.terminate();
  silent.close();
});

test('a refusal ends the attempt, a refused topic only itself, and both leave a line', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  broker.authorizeSubscribe = (_, asked, done) => done(null, asked.topic === 'theirs' ? null : asked);
  const heard = vi.fn();
  const link = await connected(heard);
  link.subscribe('theirs', 1);
  link.subscribe('ours', 1);
  for (const topic of ['theirs', 'ours']) link.publish(topic, 'x', 1, false);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledExactlyOnceWith('ours', 'x', false));
  expect(warn).toHaveBeenCalledExactlyOnceWith('the broker refuses the subscription to theirs');
  link.end();

  broker.authenticate = (_client, _name, _password, done) =>
    done(Object.assign(new Error('not you'), { returnCode: 5 as const }), false);
  await expect(connected()).rejects.toThrow('no broker');
  expect(warn).toHaveBeenLastCalledWith('the broker refuses the app with code 5');
  warn.mockRestore();
});

test('an attempt that was given up says nothing when its socket opens after all', async () => {
  const socket = Object.assign(new EventTarget(), { readyState: 0, send: vi.fn(), close: vi.fn() });
  const link = new MqttLink('', 'app', vi.fn(), () => socket as unknown as WebSocket);
  await expect(link.ready(1)).rejects.toThrow('no broker');
  socket.readyState = 1;
  socket.dispatchEvent(new Event('open'));
  await Promise.resolve();
  expect(socket.send).not.toHaveBeenCalled();
  expect(socket.close).toHaveBeenCalledTimes(2);
});

/** A link that the broker has welcomed, on a line and a clock that are the test's. */
function onPlayedLine() {
  vi.useFakeTimers();
  const frames: Uint8Array[] = [];
  const socket = Object.assign(new EventTarget(), {
    readyState: 1,
    send: (frame: Uint8Array) => frames.push(frame),
    close: vi.fn(),
  });
  const heard = vi.fn();
  const link = new MqttLink('', 'app', heard, () => socket as unknown as WebSocket);
  const say = (...bytes: number[]) =>
    socket.dispatchEvent(Object.assign(new Event('message'), { data: Uint8Array.from(bytes).buffer }));
  say(0x20, 2, 0, 0);
  const standsAfter = async (ms: number) => (await vi.advanceTimersByTimeAsync(ms), link.connected);
  return { link, say, frames, heard, standsAfter };
}
const puback = [0x40, 2, 0, 1];
const report = [0x30, 4, 0, 1, 0x61, 0x31];

test('a line that says nothing within 5 s of a command is ended, and what it owed is lost', async () => {
  const { link, say, frames, standsAfter } = onPlayedLine();
  const lost: string[] = [];
  const noted = (what: string) => () => void lost.push(what);
  link.publish('a', 'answered', 1, false, noted('answered'));
  say(...puback);
  link.publish('a', 'needs no answer', 0, false);
  expect(await standsAfter(10_000)).toBe(true);

  link.publish('a', 'on', 1, false, noted('on'));
  // What was on its way when the line stalled is no answer.
  say(...report);
  expect(await standsAfter(3000)).toBe(true);
  link.publish('a', 'on again', 1, false, noted('on again'));
  expect(await standsAfter(1999)).toBe(true);
  frames.length = 0;
  link.publish('a', 'held', 1, false);
  vi.advanceTimersByTime(1);
  expect([await standsAfter(0), frames, lost]).toEqual([false, [], ['on again', 'on']]);
});

test('a silent line is found by a probe at once, and by itself within 35 s', async () => {
  const probed = onPlayedLine();
  probed.link.probe();
  probed.say(0xd0, 0);
  expect(await probed.standsAfter(6000)).toBe(true);
  probed.link.probe();
  expect(await probed.standsAfter(5000)).toBe(false);

  const { standsAfter } = onPlayedLine();
  expect([await standsAfter(34_999), await standsAfter(1)]).toEqual([true, false]);
});

test.each([true, false])(
  'a line that owed an answer as the phone fell asleep has 5 s after it; answered: %s',
  async answered => {
    const { link, say, standsAfter } = onPlayedLine();
    const lost = vi.fn();
    link.publish('a', 'on', 1, false, lost);
    await standsAfter(1000);
    phone.isInSight(false);
    expect(await standsAfter(20_000)).toBe(true);
    phone.isInSight(true);
    link.probe();
    if (answered) {
      say(...puback);
      say(0xd0, 0);
    }
    expect([await standsAfter(5000), lost.mock.calls.length]).toEqual([answered, answered ? 0 : 1]);
  },
);

test('a burst of queries does not end a line that carries 2 kB a second', async () => {
  const { link, say, frames, standsAfter } = onPlayedLine();
  const size = 50;
  for (let n = 0; n < 1000; n++) link.publish('a', 'x'.repeat(size - 7), 1, false);
  await standsAfter(0);
  for (const frame of frames.splice(0)) {
    expect(await standsAfter(frame.length / 2)).toBe(true);
    for (let n = 0; n < frame.length / size; n++) say(...puback);
  }
  expect(await standsAfter(6000)).toBe(true);
});

test.each([
  ['a topic longer than its packet', [0x30, 3, 0, 9, 0x61]],
  ['a message without a topic', [0x30, 0]],
  ['QoS 1 without an id', [0x32, 3, 0, 1, 0x61]],
  ['QoS 3', [0x36, 5, 0, 1, 0x61, 0, 1]],
  ['a kind that no broker sends', [0xf0, 0]],
  ['a length of 200 MB', [0x30, 0xff, 0xff, 0xff, 0x5f]],
])('%s ends the link, and nothing of it or behind it is handed on', (_, bytes) => {
  const { link, say, heard } = onPlayedLine();
  say(...bytes, ...report);
  expect([link.connected, heard.mock.calls]).toEqual([false, []]);
});
