import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { neverResolves } from '../../../platform/timers';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { showOptimistically } from '../../../shell/links/optimistic';
import { mqttClient } from '../../../shell/links/mqtt';
import { mockBroker, mockNavigation } from '../../../testing/mocks';
import { mockBluetooth, mockLan } from '../../../testing/radios';
import { incrementMacAddressLastByte } from './BluetoothConnector';
import { MultiTransportLink } from './MultiTransportLink';

const mac = 'A4:CF:12:34:56:7B';
const name = 'velmorax-7b';
const status = (n: number, MAC = mac) => JSON.stringify({ MAC, method: 'pw_return', n });
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

let broker: ReturnType<typeof mockBroker>;
let radio: ReturnType<typeof mockBluetooth>;
let network: ReturnType<typeof mockLan>;
let screen: Screen;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  [broker, radio, network] = [mockBroker(), mockBluetooth(), mockLan()];
});
afterEach(() => {
  screen.unmount();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function opened(family: 'power' | 'group' | 'pwm' = 'power') {
  screen = new (class extends Screen {})(mockNavigation());
  screen.mount();
  const heard: string[] = [];
  const link = new MultiTransportLink(screen, family, {
    macAddress: mac,
    reconnectOn: [],
    connectQjMqtt: () => undefined,
    onReport: ({ n }, way) => heard.push(`${String(n)} by ${way}`),
  });
  link.open();
  return { link, heard, command: (text: string) => link.command(() => link.send(text)) };
}
/** A link to a module with the right name, and what it says first. */
async function linked(id = 'near', word = status(0)) {
  await pass(500);
  radio.advertise(id, name);
  await pass(600);
  radio.sendNotification(id, word);
}
const returnPort = () => broker.deliver(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
const commands = () => broker.sentMessages.filter(({ topic }) => topic === `APPWT${mac}`).map(({ text }) => text);

test('it goes from way to way, and each report and command takes one', async () => {
  const { link, heard, command } = opened();
  const all = (n: number) => {
    broker.deliver(`PROWT${mac}`, status(n));
    radio.sendNotification('near', status(n));
  };
  returnPort();
  all(1);
  command('a');
  await pass(500);
  radio.advertise('other', 'velmorax-7c');
  radio.advertise('near', name);
  await pass(600);
  // The broker carries the commands until the module has said who it is.
  command('b');
  radio.sendNotification('near', status(0));
  all(2);
  broker.isUp = broker.isReachable = false;
  command('c');
  network.deliver(status(3));
  all(3);
  command('d');
  // The LAN falls silent: the link that is still up is taken again, with one watch for its loss.
  await pass(20_600);
  radio.sendNotification('near', status(0));
  expect([link.connType, radio.listeners()]).toEqual([2, 1]);
  all(4);
  radio.disconnect('near');
  broker.isUp = true;
  all(5);
  command('e');
  await pass(5000);

  expect(heard).toEqual(['1 by 1', '0 by 2', '2 by 2', '3 by 3', '0 by 2', '4 by 2', '5 by 1']);
  expect(commands()).toEqual(['a', 'b', 'e']);
  const first = '{"method":"AutoRsp","param":1}';
  expect(radio.writes.map(([, text]) => text)).toEqual([first, 'c', first]);
  expect(network.sent.filter(([, text]) => text.length === 1)).toEqual([['10.0.0.50:5000', 'd']]);
  expect([radio.scanning, link.toRouteParams().connStat]).toEqual([true, 2]);
});

test.each([
  ['power', [], ''],
  ['group', ['1 by 1'], '10.0.0.50'],
  ['pwm', ['1 by 1'], '10.0.0.50'],
] as const)('%s on Bluetooth: what counts of the broker', async (family, reports, remoteIP) => {
  const { link, heard } = opened(family);
  await linked();
  heard.length = 0;
  broker.deliver(`PROWT${mac}`, status(1));
  returnPort();
  expect([heard, link.lan.remoteIP]).toEqual([reports, remoteIP]);
});

test('a datagram before the endpoint is read, but draws no command to the LAN', async () => {
  const { link, heard } = opened();
  await pass(0);
  network.deliver(status(1));
  expect([heard, link.connType]).toEqual([['1 by 3'], 1]);
  returnPort();
  network.deliver(status(2));
  expect(link.connType).toBe(3);
});

test('a command that waited for the broker takes the way that is in use by then, once', async () => {
  const { link, command } = opened();
  await linked();
  link.changeConnType(1);
  broker.isUp = false;
  vi.spyOn(mqttClient, 'connect').mockImplementation(neverResolves);
  const state = { output: 'off' };
  showOptimistically(state, { output: 'on' }, () => command('waited'));
  link.changeConnType(2);
  // Whatever else has waited in vain for the broker: the command has arrived.
  await pass(5000);
  expect([commands(), radio.writes.slice(1), state.output]).toEqual([[], [['near', 'waited']], 'on']);
});

test('a link that is taken over gets the writes, not the one made last', async () => {
  radio.links.add('near').add('last');
  BleModuleDianYuan.deviceMap.set(name, 'near');
  BleModuleDianYuan.peripheralId = 'last';
  const { command } = opened();
  await pass(1000);
  radio.sendNotification('near', status(0));
  command('a');
  expect([radio.writes.map(([id]) => id), [...radio.notifyingIds]]).toEqual([['near', 'near'], ['near']]);
});

test('a module that names another MAC is dropped and passed over', async () => {
  const { link, heard } = opened();
  await linked('neighbour', status(1, '00:00:00:00:00:7B'));
  await pass(5000);
  radio.advertise('neighbour', name);
  expect([heard, link.connType, radio.links.size]).toEqual([[], 1, 0]);
  await linked();
  expect([...radio.links]).toEqual(['near']);
});

test('a mute module gets no command, and is passed over after 15 s', async () => {
  const { link, command } = opened();
  await linked('mute', '');
  command('a');
  await pass(14_000);
  expect([...radio.links]).toEqual(['mute']);
  await pass(6000);
  radio.advertise('mute', name);
  await pass(600);
  expect([link.connType, [...radio.links], commands()]).toEqual([1, [], ['a']]);
  radio.advertise('near', name);
  await pass(600);
  radio.sendNotification('near', status(1));
  await pass(60_000);
  expect([link.connType, [...radio.links]]).toEqual([2, ['near']]);
});

test('a refused scan asks once; a failed connect or discovery leaves the broker in use; a late service is waited for', async () => {
  radio.works.scan = false;
  const { link } = opened();
  await pass(10_000);
  expect(radio.permissionRequestCount).toBe(1);
  for (const step of ['connect', 'discover'] as const) {
    Object.assign(radio.works, { scan: true, connect: true, discover: true, service: false, [step]: false });
    await pass(5000);
    await linked();
    expect([link.connType, radio.links.size]).toEqual([1, 0]);
  }
  radio.works.discover = true;
  await pass(8000);
  expect([radio.links.size, radio.notifyingIds.size]).toEqual([1, 0]);
  radio.works.service = true;
  await pass(1000);
  expect(radio.notifyingIds.size).toBe(1);
});

test.each([
  ['before the scan', 0, undefined],
  ['while it scans', 500, undefined],
  ['while it connects', 500, 50],
  ['during the check', 500, 300],
  ['subscribed', 500, 2000],
])('closed %s, it leaves nothing', async (_, scanned, connected) => {
  opened();
  await pass(scanned);
  if (connected) {
    radio.advertise('near', name);
    await pass(connected);
  }
  screen.unmount();
  await pass(100);
  const { scanning, links, notifyingIds } = radio;
  expect([scanning, links.size, notifyingIds.size, radio.listeners(), network.sockets.size]).toEqual([
    false,
    0,
    0,
    0,
    0,
  ]);
  expect([vi.getTimerCount(), BleModuleDianYuan.isConnecting]).toEqual([0, false]);
});

test('the Bluetooth address wraps within its last byte', () => {
  expect(['A4:56:7b', 'A4:56:FE'].map(incrementMacAddressLastByte)).toEqual(['A4:56:7D', 'A4:56:00']);
});

test('what shows before a report goes back when Bluetooth does not carry its command', async () => {
  const { link, command } = opened();
  await linked();
  expect(link.connType).toBe(2);
  const state = { output: 'off' };
  const set = async (output: string) => {
    showOptimistically(state, { output }, () => command(output));
    await pass(0);
    return state.output;
  };
  expect(await set('on')).toBe('on');
  radio.works.write = false;
  expect(await set('off')).toBe('on');
});
