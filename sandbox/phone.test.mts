// @vitest-environment node
import { afterEach, beforeEach, expect, test } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';

import type { PhoneCalls, PhoneEvents } from '../src/platform/phoneWire.ts';
import { settings } from '../src/shell/settings.ts';
import { playPhone, type PhoneControl } from './phone.mts';

/**
 * The phone is reached as the app reaches it: a tab sends numbered calls over a WebSocket and gets
 * one answer for each, while events arrive unasked. The tests change the world around the phone
 * with `control` and then watch the answers, the events and the log. Phone, server and tab are
 * made anew for each test, on one fixed port.
 */
const PORT = 18250;
/**
 * Short Bluetooth ids stand for long ones with a common ending: a8f0 becomes
 * 0000a8f0-0000-1000-8000-00805f9b34fb.
 */
const uuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const base64 = (text: string, form: BufferEncoding = 'utf8') => Buffer.from(text, form).toString('base64');
const text = (value: string) => Buffer.from(value, 'base64').toString();

let log: object[];
let phone: ReturnType<typeof playPhone>;
let server: WebSocketServer;
let app: Awaited<ReturnType<typeof openTab>>;
const control = (patch: PhoneControl) => phone.control(patch);

/** A tab that asks as the app does. */
async function openTab() {
  const socket = new WebSocket(`ws://127.0.0.1:${PORT}`);
  // Calls that still wait, by their number. Answers may come in another order than the calls.
  const answers = new Map<number, { done(result: never): void; fail(error: Error): void }>();
  // Events that no test has taken yet. They are kept because an event can arrive before anyone
  // asks for it.
  const told: [string, unknown][] = [];
  const waiting = new Set<() => void>();
  socket.on('message', data => {
    const { id, result, error, event, data: about } = JSON.parse((data as Buffer).toString());
    // An event carries a name, an answer carries the number of its call. The event is stored
    // first, since the waiting ones search the stored list.
    if (event) {
      told.push([event, about]);
      waiting.forEach(look => look());
    } else if (error === undefined) answers.get(id)!.done(result as never);
    else answers.get(id)!.fail(new Error(error));
  });
  // Sending on a socket that is still connecting would throw.
  await new Promise(open => socket.once('open', open));
  let count = 0;
  return {
    close: () => socket.close(),
    ask: <C extends keyof PhoneCalls>(call: C, args: PhoneCalls[C][0]) =>
      new Promise<PhoneCalls[C][1]>((done, fail) => {
        answers.set(++count, { done, fail });
        socket.send(JSON.stringify({ id: count, call, args }));
      }),
    /** The next event of this name that suits, counted from the last one taken. */
    next: <E extends keyof PhoneEvents>(name: E, suits: (data: PhoneEvents[E]) => boolean = () => true) =>
      new Promise<PhoneEvents[E]>(done => {
        const look = () => {
          // Taking an event also drops those before it. With seen A, seen B and a value stored,
          // asking for B removes A and B and leaves the value. A test must therefore ask for
          // events in the order in which they come.
          const at = told.findIndex(([event, data]) => event === name && suits(data as PhoneEvents[E]));
          if (at < 0) return;
          waiting.delete(look);
          done(told.splice(0, at + 1).at(-1)![1] as PhoneEvents[E]);
        };
        // Join the waiting ones before the first look, which removes the entry again if the event
        // is already there. If it never comes, the promise stays open until the test times out.
        waiting.add(look);
        look();
      }),
  };
}

beforeEach(async () => {
  log = [];
  phone = playPhone({ log: entry => log.push(entry) });
  server = new WebSocketServer({ port: PORT, host: '127.0.0.1' });
  server.on('connection', socket => phone.attach(socket));
  app = await openTab();
});
afterEach(async () => {
  phone.stop();
  // The next test listens on the same port, so it must be free before this one ends.
  await new Promise(done => server.close(done));
});

/** Finds a module by its name and opens its service, as every screen does. */
async function link(name: string, service: string, notifies: string) {
  // The order matters: the id is known only from a scan, and services are discovered on an open
  // connection before notifications are switched on. The result has no characteristic, because
  // callers write to another one than the one that notifies.
  await app.ask('ble.scan', {});
  const { id } = await app.next('ble.seen', module => module.name === name);
  await app.ask('ble.stopScan', {});
  await app.ask('ble.connect', { id, mtu: 512 });
  await app.ask('ble.discover', { id });
  const at = { id, service: uuid(service) };
  await app.ask('ble.notify', { ...at, characteristic: uuid(notifies), on: true });
  return at;
}

test('a power supply is found, obeys, reports, and gets lost', async () => {
  const supply = { ...(await link('velmorax-3f', 'a8f0', 'a8f3')), characteristic: uuid('a8f1') };
  const say = async (message: string) => {
    await app.ask('ble.write', { ...supply, value: base64(message), response: true });
    // The reply isn't the answer to the write; it comes as a notification of its own.
    return JSON.parse(text((await app.next('ble.value')).value));
  };
  const before = await say('{"method":"find","add":null,"time":1}');
  expect(before).toMatchObject({ method: 'pw_return', ERR: 0 });
  expect(before.param[0]).toBe(1200);
  const off = await say('{"method":"ONOFF","param":0,"add":null,"time":2}');
  // Switching off must show in the status: place 0 was 1200 before and is 0 now.
  expect([off.param[0], off.param[16]]).toEqual([0, 0]);
  // The log keeps the bytes as they were written, in hex, and shortens the long id back to a8f1.
  expect(log.at(-1)).toEqual({
    kind: 'bluetooth',
    device: 'velmorax-3f',
    op: 'write',
    characteristic: 'a8f1',
    hex: Buffer.from('{"method":"ONOFF","param":0,"add":null,"time":2}').toString('hex'),
  });

  control({ drop: 'velmorax-3f' });
  expect(await app.next('ble.disconnected')).toEqual({ id: supply.id, error: 'The link was lost' });
  // The module doesn't come back by itself: writing after the loss fails at once instead of
  // waiting for a reply.
  await expect(say('{"method":"find"}')).rejects.toThrow('not connected');
});

test.each([1, 0] as const)('a new module tells its product and answers a Wi-Fi network with %i', async recv => {
  // Set this before linking, so that the module already has its answer when the network arrives.
  control({ bluetooth: { recv } });
  const module = { ...(await link('velmorax-5c', 'a7f0', 'a7f3')), characteristic: uuid('a7f1'), response: true };
  const say = async (message: string) => {
    await app.ask('ble.write', { ...module, value: base64(message) });
    return JSON.parse(text((await app.next('ble.value')).value));
  };
  const product = await say('{"method":"prdt","type":"get","time":1}');
  expect(product).toEqual({ method: 'prdt', MAC: expect.stringMatching(/:5C$/), model: [expect.any(String)] });
  expect(await say('{"method":"wificfg","param":{"ssid":"x"},"time":1}')).toEqual({ method: 'wificfg', recv });
});

test('speakers take frames and JSON', async () => {
  const frames = { ...(await link('Velmorax-App-08', 'ae00', 'ae04')), characteristic: uuid('ae10'), response: true };
  // The second byte is the length of the frame, and the last two are the sum of the bytes before
  // them: 7e + 05 + 1e = 00a1. In the reply, nine bytes long, 7e + 09 + 1e + 56 + 31 + 32 + 31 =
  // 018f.
  await app.ask('ble.write', { ...frames, value: base64('7e051e00a1', 'hex') });
  // "V121", with its sum behind.
  expect(await app.next('ble.value')).toMatchObject({ value: base64('7e091e56313231018f', 'hex') });

  // The first speaker is still connected, so this also shows that two links work side by side.
  const json = { ...(await link('Velmorax-App-26', 'a7f0', 'a7f3')), characteristic: uuid('a7f1'), response: true };
  await app.ask('ble.write', { ...json, value: base64('{"method":"setVolume","id":1,"param":{"value":7}}') });
  expect(JSON.parse(text((await app.next('ble.value')).value)).param).toEqual({ volume: 7 });
});

test('connecting that hangs ends with its time-out or when it is called off', async () => {
  control({ bluetooth: { connect: 'hangs' } });
  await app.ask('ble.scan', {});
  const { id } = await app.next('ble.seen');
  await expect(app.ask('ble.connect', { id, timeout: 50 })).rejects.toThrow('timed out');
  const hanging = app.ask('ble.connect', { id });
  // The rejection is expected before the disconnect is sent; otherwise it could arrive while
  // nobody handles it.
  await Promise.all([expect(hanging).rejects.toThrow('called off'), app.ask('ble.disconnect', { id })]);
});

test('a radio that is off, or not permitted, cuts links and finds nothing', async () => {
  const { id } = await link('velmorax-42', 'a8f0', 'a8f3');
  control({ bluetooth: { state: 'PoweredOff' } });
  // The state has to be announced before the links are cut. In the other order, this line would
  // drop the event that the next one waits for.
  expect(await app.next('ble.state')).toBe('PoweredOff');
  expect((await app.next('ble.disconnected')).id).toBe(id);
  await expect(app.ask('ble.scan', {})).rejects.toThrow('PoweredOff');
  // Switch the radio on again first, or the scan would fail for the old reason and prove nothing
  // about the permission.
  control({ bluetooth: { state: 'PoweredOn' }, permissions: { bluetooth: 'never_ask_again' } });
  await expect(app.ask('ble.scan', {})).rejects.toThrow('not permitted');
  expect(await app.ask('permission.ask', { names: ['location', 'bluetooth'] })).toEqual(['granted', 'never_ask_again']);
});

test('a device on the local network answers the tab that called it, also from behind another address', async () => {
  const device = { ip: '10.0.0.50', port: 5000, mac: 'A4:C1:38:00:01:3F' };
  // The second device gets datagrams at one address and answers from another, with a text that
  // isn't JSON.
  control({ lan: { devices: [device, { ...device, ip: '10.0.0.51', from: '10.0.0.99', text: 'gibberish' }] } });
  // This tab has a socket too, but the datagrams must reach only the one that sent the call.
  const other = await openTab();
  await other.ask('lan.open', { port: 50002 });
  const { socket, port } = await app.ask('lan.open', { port: 50001 });
  expect([port, await app.ask('lan.address', {})]).toEqual([50001, '10.0.0.7']);
  // Ports belong to the phone, not to a tab, so one tab can't open what another holds.
  await expect(other.ask('lan.open', { port: 50001 })).rejects.toThrow('in use');

  const call = { socket, port: 5000, value: base64(settings.udpHandshake, 'hex') };
  await app.ask('lan.send', { ...call, host: '10.0.0.50' });
  const status = await app.next('lan.datagram');
  expect(status).toMatchObject({ socket, host: '10.0.0.50', port: 5000 });
  expect(JSON.parse(text(status.value))).toMatchObject({ method: 'pw_return', MAC: device.mac });
  // It goes on without being asked again.
  await app.next('lan.datagram');
  // Opening sockets and receiving status leave no entries; only the datagram that was sent does.
  expect(log).toEqual([{ kind: 'datagram', to: '10.0.0.50:5000', hex: settings.udpHandshake }]);

  await app.ask('lan.send', { ...call, host: '10.0.0.51' });
  // The first device goes on sending, so its datagrams have to be skipped by their host.
  expect(text((await app.next('lan.datagram', ({ host }) => host === '10.0.0.99')).value)).toBe('gibberish');
});

test('ads, WeChat, links and the background', async () => {
  await expect(app.ask('ads.reward', { codeId: '1', userId: '', extra: '' })).rejects.toThrow('missing');
  control({ ads: true });
  expect(await app.ask('ads.reward', { codeId: '1', userId: '', extra: '' })).toBe(true);
  expect(await app.next('ads.event')).toMatchObject({ name: 'onRewardVerify' });

  // The user is in WeChat meanwhile.
  const consent = { scope: 'snsapi_userinfo', state: 'test' };
  expect(await app.ask('wechat.authorise', consent)).toBe('sandbox-code');
  // Leaving for WeChat and coming back are two events, and both must have come in this order.
  expect([await app.next('app.state'), await app.next('app.state')]).toEqual(['background', 'active']);
  control({ wechat: { authorising: '' } });
  // The pattern fits only an error without a message.
  await expect(app.ask('wechat.authorise', consent)).rejects.toThrow(/^$/);

  await app.ask('link.open', { url: 'weixin://' });
  expect(log.at(-1)).toEqual({ kind: 'link', url: 'weixin://' });
  // A link that can't be opened fails with its own address in the message.
  await expect(app.ask('link.open', { url: 'market://details?id=x' })).rejects.toThrow('market://details');
  // Misspelled controls must throw, or a test would go on with a phone that never changed.
  expect(() => phone.control({ sssid: null })).toThrow('sssid');
});
