// @vitest-environment node
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';

import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';

import { settings } from '../../src/shell/settings.ts';
import { startClock } from '../clock.mts';
import { seedDevices } from '../devices/seeds.mts';
import { simulatePhone, type PhoneControl } from './phone.mts';
import { connectToPhone } from './connectToPhone.mts';
import type { DeviceEnvironment, SimulatedDevice } from '../types.mts';

const toLongUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const encodeBase64 = (text: string, encoding: BufferEncoding = 'utf8') =>
  Buffer.from(text, encoding).toString('base64');
const decodeBase64 = (value: string) => Buffer.from(value, 'base64').toString();

let log: object[];
let creditedRequests: unknown[];
let published: Record<string, unknown>;
let devices: SimulatedDevice[];
let phone: ReturnType<typeof simulatePhone>;
let clock: ReturnType<typeof startClock>;
let server: WebSocketServer;
let app: Awaited<ReturnType<typeof connectToPhone>>;
const applyControl = (patch: PhoneControl) => phone.applyControl(patch);

beforeEach(async () => {
  log = [];
  published = {};
  clock = startClock();
  onTestFinished(clock.stop);
  const environment: DeviceEnvironment = {
    publish: (topic, message) => (published[topic] = JSON.parse(message)),
    ...clock,
  };
  devices = seedDevices(environment, 0);
  creditedRequests = [];
  const recordCredit = (request: unknown) => {
    creditedRequests.push(request);
    return true;
  };
  phone = simulatePhone({
    partners: { confirmPayment: recordCredit, onVideoWatched: recordCredit },
    log: entry => log.push(entry),
    devices,
    environment,
    isRegistered: () => false,
    takeOverride: () => undefined,
  });
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  server.on('connection', socket => phone.connectTab(socket));
  app = await connectToPhone(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
});
afterEach(async () => {
  phone.stop();
  await new Promise(done => server.close(done));
});

/** Scans for a module by its name, connects to it and turns its notifications on, as the app's screens do. */
async function connectToModule(name: string, service: string, notifies: string) {
  await app.call('ble.scan', {});
  const { id } = await app.nextEvent('ble.seen', module => module.name === name);
  await app.call('ble.stopScan', {});
  await app.call('ble.connect', { id, mtu: 512 });
  await app.call('ble.discover', { id });
  const serviceAddress = { id, service: toLongUuid(service) };
  await app.call('ble.notify', { ...serviceAddress, characteristic: toLongUuid(notifies), on: true });
  return serviceAddress;
}

test('a power supply can be controlled over Bluetooth while it is offline, until the connection is lost', async () => {
  const device = devices.find(({ mac }) => mac.endsWith(':3F'))!;
  device.online = false;
  const supply = { ...(await connectToModule('velmorax-3f', 'a8f0', 'a8f3')), characteristic: toLongUuid('a8f1') };
  const off = '{"method":"ONOFF","param":0,"add":null,"time":2}';
  await app.call('ble.write', { ...supply, value: encodeBase64(off), response: true });
  const report = JSON.parse(decodeBase64((await app.nextEvent('ble.value')).value));
  expect(report).toMatchObject({ method: 'pw_return', MAC: device.mac, ERR: 0 });
  expect([report.param[0], report.param[16]]).toEqual([0, 0]);
  const hex = Buffer.from(off).toString('hex');
  expect(log).toContainEqual({ kind: 'bluetooth', device: 'velmorax-3f', op: 'write', characteristic: 'a8f1', hex });
  expect(published[`PROWT${device.mac}`]).toBeUndefined();

  applyControl({ drop: 'velmorax-3f' });
  expect(await app.nextEvent('ble.disconnected')).toEqual({ id: supply.id, error: 'The link was lost' });
  await expect(app.call('ble.write', { ...supply, value: '', response: true })).rejects.toThrow('not connected');
});

test.each([1, 0] as const)('a new module reports its product, and replies to Wi-Fi credentials with %i', async recv => {
  applyControl({ bluetooth: { recv } });
  const module = {
    ...(await connectToModule('velmorax-5c', 'a7f0', 'a7f3')),
    characteristic: toLongUuid('a7f1'),
    response: true,
  };
  const sendMessage = async (message: string) => {
    await app.call('ble.write', { ...module, value: encodeBase64(message) });
    return JSON.parse(decodeBase64((await app.nextEvent('ble.value')).value));
  };
  const product = await sendMessage('{"method":"prdt","type":"get","time":1}');
  expect(product).toEqual({ method: 'prdt', MAC: expect.stringMatching(/:5C$/), model: [expect.any(String)] });
  const device = devices.find(({ mac }) => mac === product.MAC)!;
  applyControl({ wifi: { password: 'right' } });
  for (const password of ['wrong', 'right']) {
    const frame = `{"method":"wificfg","param":{"ssid":"Home","password":"${password}","utc":27,"city":","},"time":1}`;
    expect(await sendMessage(frame)).toEqual({ method: 'wificfg', recv });
    clock.advance(4000);
    expect(device.online).toBe(recv === 1 && password === 'right');
  }
});

test('speakers reply to binary frames and to JSON messages', async () => {
  const frames = {
    ...(await connectToModule('Velmorax-App-08', 'ae00', 'ae04')),
    characteristic: toLongUuid('ae10'),
    response: true,
  };
  await app.call('ble.write', { ...frames, value: encodeBase64('7e051e00a1', 'hex') });
  // The last bytes are "V121" and the sum of the frame.
  expect(await app.nextEvent('ble.value')).toMatchObject({ value: encodeBase64('7e091e56313231018f', 'hex') });

  const json = {
    ...(await connectToModule('Velmorax-App-26', 'a7f0', 'a7f3')),
    characteristic: toLongUuid('a7f1'),
    response: true,
  };
  await app.call('ble.write', { ...json, value: encodeBase64('{"method":"setVolume","id":1,"param":{"value":7}}') });
  expect(JSON.parse(decodeBase64((await app.nextEvent('ble.value')).value)).param).toEqual({ volume: 7 });
});

test('the JSON speaker can have a small MTU, and another characteristic for notifications', async () => {
  applyControl({ speakers: { mtu: 23, notifies: 'a7f4' } });
  const serviceAddress = await connectToModule('Velmorax-App-26', 'a7f0', 'a7f4');
  await expect(
    app.call('ble.notify', { ...serviceAddress, characteristic: toLongUuid('a7f3'), on: true }),
  ).rejects.toThrow('not found');
  const write = (message: string) =>
    app.call('ble.write', {
      ...serviceAddress,
      characteristic: toLongUuid('a7f1'),
      value: encodeBase64(message),
      response: true,
    });
  await expect(write('{"method":"play","id":1}')).rejects.toThrow('MTU of 23');
  await write('{"method":"play"}');
  expect((await app.nextEvent('ble.value')).characteristic).toBe(toLongUuid('a7f4'));
});

test('an iPhone gets long messages in parts, accepts long writes, and forgets the advertised name', async () => {
  applyControl({ system: 'iphone', speakers: { mtu: 23 } });
  const speaker = await connectToModule('Velmorax-App-26', 'a7f0', 'a7f3');
  const value = encodeBase64('{"method":"getEq","id":1,"time":1}');
  await app.call('ble.write', { ...speaker, characteristic: toLongUuid('a7f1'), value, response: true });
  let text = '';
  while (!text.endsWith('}}')) {
    const part = decodeBase64((await app.nextEvent('ble.value')).value);
    expect(part.length).toBeLessThanOrEqual(20);
    text += part;
  }
  expect(JSON.parse(text)).toMatchObject({ method: 'eq' });
  await app.call('ble.disconnect', { id: speaker.id });
  await app.call('ble.scan', {});
  expect(await app.nextEvent('ble.seen', ({ id, name }) => id === speaker.id && name !== 'Velmorax-App-26')).toEqual(
    expect.objectContaining({ localName: 'Velmorax-App-26' }),
  );
});

test('a hanging connection attempt ends at its timeout or when the app cancels it', async () => {
  applyControl({ bluetooth: { connect: 'hangs' } });
  await app.call('ble.scan', {});
  const { id } = await app.nextEvent('ble.seen');
  await expect(app.call('ble.connect', { id, timeout: 50 })).rejects.toThrow('timed out');
  const hanging = app.call('ble.connect', { id });
  await Promise.all([expect(hanging).rejects.toThrow('called off'), app.call('ble.disconnect', { id })]);
});

test('switching Bluetooth off ends connections, and scanning fails while it is off or not permitted', async () => {
  const { id } = await connectToModule('velmorax-42', 'a8f0', 'a8f3');
  applyControl({ bluetooth: { state: 'PoweredOff' } });
  expect(await app.nextEvent('ble.state')).toBe('PoweredOff');
  expect((await app.nextEvent('ble.disconnected')).id).toBe(id);
  await expect(app.call('ble.scan', {})).rejects.toThrow('PoweredOff');
  applyControl({ bluetooth: { state: 'PoweredOn' }, permissions: { bluetooth: 'never_ask_again' } });
  await expect(app.call('ble.scan', {})).rejects.toThrow('not permitted');
  expect(await app.call('permission.ask', { names: ['location', 'bluetooth'] })).toEqual([
    'granted',
    'never_ask_again',
  ]);
});

test('a device on the local network reports its address over the broker, and replies to datagrams', async () => {
  const [thermostat, supply] = ['客厅地暖', 'Bench supply'].map(name => devices.find(d => d.record.nickName === name)!);
  const thermostatAddress = { mac: thermostat!.mac, ip: '10:0:0:50', port: 5000 };
  applyControl({
    lan: {
      devices: [thermostatAddress, { mac: supply!.mac, ip: '10.0.0.51', port: 5000, from: '10.0.0.99', text: '?' }],
    },
  });
  thermostat!.receive(
    `findport${thermostatAddress.mac}`,
    `{method:"find",mac:"${thermostatAddress.mac}",commandContent:""}`,
  );
  await expect
    .poll(() => published[`returnport${thermostatAddress.mac}`])
    .toMatchObject({ IP: '10:0:0:50', PORT: 5000 });

  const otherTab = await connectToPhone(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  await otherTab.call('lan.open', { port: 50001 });
  await expect(app.call('lan.open', { port: 50001 })).rejects.toThrow('in use');
  const { socket } = await app.call('lan.open', { port: 50002 });
  const call = { socket, port: 5000, value: encodeBase64(settings.udpHandshake, 'hex') };
  await app.call('lan.send', { ...call, host: '10.0.0.50' });
  expect(log).toEqual([{ kind: 'datagram', to: '10.0.0.50:5000', hex: settings.udpHandshake }]);
  const datagram = await app.nextEvent('lan.datagram');
  expect(datagram).toMatchObject({ socket, host: '10.0.0.50', port: 5000 });
  expect(JSON.parse(decodeBase64(datagram.value))).toMatchObject({
    MAC: thermostatAddress.mac,
    param: expect.any(Array),
  });

  await app.call('lan.send', { ...call, host: '10.0.0.51', value: encodeBase64('{"method":"AutoRsp","param":1}') });
  expect(await app.nextEvent('lan.datagram', ({ host }) => host === '10.0.0.99')).toMatchObject({
    value: encodeBase64('?'),
  });
});

test('a power supply on the local network replies to commands there while it is offline', async () => {
  devices.find(d => d.record.nickName === 'Lab supply')!.online = false;
  const { socket } = await app.call('lan.open', { port: 50003 });
  const send = (command: string) =>
    app.call('lan.send', { socket, host: '10.0.0.51', port: 5000, value: encodeBase64(command) });
  const nextReport = async (method: string) =>
    JSON.parse(
      decodeBase64((await app.nextEvent('lan.datagram', ({ value }) => decodeBase64(value).includes(method))).value),
    ) as object;

  await send('{"method":"V-SET","param":700,"add":null,"time":1}');
  expect(await nextReport('pw_return')).toHaveProperty('param.12', 700);
  await send('{"method":"front","add":null,"time":1}');
  expect(await nextReport('front')).toHaveProperty('param.1', 27);
});

test('ads, WeChat and links work, and the app is in the background while WeChat is open', async () => {
  await expect(app.call('ads.reward', { codeId: '1', userId: '', extra: '' })).rejects.toThrow('missing');
  applyControl({ ads: true });
  expect(await app.call('ads.reward', { codeId: '1', userId: '', extra: '' })).toBe(true);

  const consent = { scope: 'snsapi_userinfo', state: 'test' };
  expect(await app.call('wechat.authorise', consent)).toBe('sandbox-code');
  expect([await app.nextEvent('app.state'), await app.nextEvent('app.state')]).toEqual(['background', 'active']);
  applyControl({ wechat: { authorising: '' } });
  await expect(app.call('wechat.authorise', consent)).rejects.toThrow(/^$/);

  await app.call('link.open', { url: 'weixin://' });
  expect(log.at(-1)).toEqual({ kind: 'link', url: 'weixin://' });
  await expect(app.call('link.open', { url: 'market://details?id=x' })).rejects.toThrow('market://details');
  expect(() => phone.applyControl({ sssid: null })).toThrow('sssid');
  expect(await app.nextEvent('ads.event')).toMatchObject({ name: 'onRewardVerify' });
});

test('tests can choose how payments and videos end', async () => {
  const request = { partnerId: '1', prepayId: '2', nonceStr: '3', timeStamp: '4', package: 'Sign=WXPay', sign: '5' };
  applyControl({ payment: 'cancelled', ads: true, video: 'failsOnce' });
  expect(await app.call('wechat.pay', request)).toEqual({ errCode: -2 });
  applyControl({ payment: 'failed' });
  await expect(app.call('wechat.pay', request)).rejects.toThrow('refused');
  applyControl({ payment: 'paid' });
  expect(await app.call('wechat.pay', request)).toEqual({ errCode: 0 });

  const video = { codeId: '1', userId: 'digest', extra: '{}' };
  await expect(app.call('ads.reward', video)).rejects.toThrow('No video');
  await app.call('ads.reward', video);
  await app.nextEvent('ads.event');
  expect(creditedRequests).toEqual([request, 'digest']);
}, 15_000);

test('the display can turn off again as soon as the tab that kept it on has closed', async () => {
  const isDisplayKeptOn = () => phone.getResourcesInUse().keepsDisplayOn;
  await app.call('display.keepOn', { on: true });
  expect(isDisplayKeptOn()).toBe(true);
  app.close();
  await vi.waitFor(() => expect(isDisplayKeptOn()).toBe(false));
});
