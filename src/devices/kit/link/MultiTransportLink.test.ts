import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { waitForever } from '../../../platform/timers';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { transports } from '../../../shell/links/LanLink';
import { showOptimistically } from '../../../shell/links/optimisticUpdates';
import { mqttClient } from '../../../shell/links/mqtt';
import { mockBroker, mockNavigation } from '../../../testing/mocks';
import { mockBluetooth, mockLan } from '../../../testing/radios';
import { advanceTime } from '../../../testing/time';
import { incrementMacAddressLastByte, connStats } from './BluetoothConnector';
import { MultiTransportLink } from './MultiTransportLink';

const mac = 'A4:CF:12:34:56:7B';
const name = 'velmorax-7b';
const status = (n: number, MAC = mac) => JSON.stringify({ MAC, method: 'pw_return', n });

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

function openLink(family: 'power' | 'group' | 'pwm' = 'power') {
  screen = new (class extends Screen {})(mockNavigation());
  screen.mount();
  const reports: string[] = [];
  const link = new MultiTransportLink(screen, family, {
    macAddress: mac,
    refreshOn: [],
    connectQjMqtt: () => undefined,
    onReport: ({ n }, transport) => reports.push(`${String(n)} by ${transport}`),
  });
  link.open();
  return { link, reports, sendCommand: (text: string) => link.sendWhenConnected(() => link.send(text)) };
}
/** Connects to a module with the right name, which then sends its first report. */
async function connectBluetooth(id = 'near', firstReport = status(0)) {
  await advanceTime(500);
  radio.advertise(id, name);
  await advanceTime(600);
  radio.sendNotification(id, firstReport);
}
const reportLanAddress = () => broker.deliver(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
const brokerCommands = () => broker.sentMessages.filter(({ topic }) => topic === `APPWT${mac}`).map(({ text }) => text);

test('switches between the transports, and uses only one at a time for commands and reports', async () => {
  const { link, reports, sendCommand } = openLink();
  const reportOnBrokerAndBluetooth = (n: number) => {
    broker.deliver(`PROWT${mac}`, status(n));
    radio.sendNotification('near', status(n));
  };
  reportLanAddress();
  reportOnBrokerAndBluetooth(1);
  sendCommand('a');
  await advanceTime(500);
  radio.advertise('other', 'velmorax-7c');
  radio.advertise('near', name);
  await advanceTime(600);
  // Commands go over the broker until the module's first report shows that it is the right device.
  sendCommand('b');
  radio.sendNotification('near', status(0));
  reportOnBrokerAndBluetooth(2);
  Object.assign(broker, { isConnected: false, isReachable: false });
  sendCommand('c');
  network.deliver(status(3));
  reportOnBrokerAndBluetooth(3);
  sendCommand('d');
  // The device becomes silent on the LAN. The link uses the existing Bluetooth connection again, and watches it only
  // once.
  await advanceTime(20_600);
  radio.sendNotification('near', status(0));
  expect([link.connType, radio.listeners()]).toEqual([transports.bluetooth, 1]);
  reportOnBrokerAndBluetooth(4);
  radio.disconnect('near');
  broker.isConnected = true;
  reportOnBrokerAndBluetooth(5);
  sendCommand('e');
  await advanceTime(5000);

  expect(reports).toEqual(['1 by 1', '0 by 2', '2 by 2', '3 by 3', '0 by 2', '4 by 2', '5 by 1']);
  expect(brokerCommands()).toEqual(['a', 'b', 'e']);
  const firstWrite = '{"method":"AutoRsp","param":1}';
  expect(radio.writes.map(([, text]) => text)).toEqual([firstWrite, 'c', firstWrite]);
  expect(network.sent.filter(([, text]) => text.length === 1)).toEqual([['10.0.0.50:5000', 'd']]);
  expect([radio.scanning, link.toRouteParams().connStat]).toEqual([true, connStats.disconnected]);
});

test('the device is offline if the broker says so and neither Bluetooth nor the LAN has connected for ten seconds', async () => {
  const { link } = openLink();
  const reportOnline = (isOnLine: boolean) => broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine }));
  expect(link.isOnline).toBe(true);
  reportOnline(false);
  expect(link.isOnline).toBe(undefined);
  await connectBluetooth();
  await advanceTime(20_000);
  expect(link.isOnline).toBe(true);
  // A short interruption of Bluetooth changes nothing on the screen.
  radio.disconnect('near');
  await connectBluetooth();
  expect([link.isOnline, link.connType]).toEqual([true, transports.bluetooth]);
  // The next interruption has its full three seconds.
  radio.disconnect('near');
  await advanceTime(2999);
  expect(link.isOnline).toBe(true);
  await advanceTime(1);
  expect(link.isOnline).toBe(undefined);
  await advanceTime(7001);
  expect(link.isOnline).toBe(false);
  reportOnline(true);
  expect(link.isOnline).toBe(true);
});

test.each([
  ['power', [], ''],
  ['group', ['1 by 1'], '10.0.0.50'],
  ['pwm', ['1 by 1'], '10.0.0.50'],
] as const)(
  'while Bluetooth is in use, a "%s" link uses these reports and this LAN address from the broker: %j, "%s"',
  async (family, expectedReports, remoteIP) => {
    const { link, reports } = openLink(family);
    await connectBluetooth();
    reports.length = 0;
    broker.deliver(`PROWT${mac}`, status(1));
    reportLanAddress();
    expect([reports, link.lan.remoteIP]).toEqual([expectedReports, remoteIP]);
  },
);

test('reads a datagram before the device’s address is known, but sends no commands over the LAN yet', async () => {
  const { link, reports } = openLink();
  await advanceTime(0);
  network.deliver(status(1));
  expect([reports, link.connType]).toEqual([['1 by 3'], transports.broker]);
  reportLanAddress();
  network.deliver(status(2));
  expect(link.connType).toBe(transports.lan);
});

test('a command that waits for the broker is sent once, over Bluetooth as soon as that is in use', async () => {
  const { link, sendCommand } = openLink();
  await connectBluetooth();
  link.changeConnType(transports.broker);
  broker.isConnected = false;
  vi.spyOn(mqttClient, 'connect').mockImplementation(waitForever);
  const state = { output: 'off' };
  showOptimistically(state, { output: 'on' }, () => sendCommand('waited'));
  link.changeConnType(transports.bluetooth);
  // The value stays after the wait for the broker has ended, because the command was sent.
  await advanceTime(5000);
  expect([brokerCommands(), radio.writes.slice(1), state.output]).toEqual([[], [['near', 'waited']], 'on']);
});

test('writes to the device whose connection the screen uses, not to the one that was connected last', async () => {
  radio.links.add('near').add('last');
  BleModuleDianYuan.deviceMap.set(name, 'near');
  BleModuleDianYuan.peripheralId = 'last';
  const { sendCommand } = openLink();
  await advanceTime(1000);
  radio.sendNotification('near', status(0));
  sendCommand('a');
  expect([radio.writes.map(([id]) => id), [...radio.notifyingIds]]).toEqual([['near', 'near'], ['near']]);
});

test('disconnects from a module with another MAC address and ignores it', async () => {
  const { link, reports } = openLink();
  await connectBluetooth('neighbour', status(1, '00:00:00:00:00:7B'));
  await advanceTime(5000);
  radio.advertise('neighbour', name);
  expect([reports, link.connType, radio.links.size]).toEqual([[], transports.broker, 0]);
  await connectBluetooth();
  expect([...radio.links]).toEqual(['near']);
});

test('sends no commands to a silent module, and ignores it after 15 s', async () => {
  const { link, sendCommand } = openLink();
  await connectBluetooth('mute', '');
  sendCommand('a');
  await advanceTime(14_000);
  expect([...radio.links]).toEqual(['mute']);
  await advanceTime(6000);
  radio.advertise('mute', name);
  await advanceTime(600);
  expect([link.connType, [...radio.links], brokerCommands()]).toEqual([transports.broker, [], ['a']]);
  radio.advertise('near', name);
  await advanceTime(600);
  radio.sendNotification('near', status(1));
  await advanceTime(60_000);
  expect([link.connType, [...radio.links]]).toEqual([transports.bluetooth, ['near']]);
});

test('asks once for the permission to scan, keeps using the broker if connecting fails, and waits for a late service', async () => {
  radio.works.scan = false;
  const { link } = openLink();
  await advanceTime(10_000);
  expect(radio.permissionRequestCount).toBe(1);
  for (const step of ['connect', 'discover'] as const) {
    Object.assign(radio.works, { scan: true, connect: true, discover: true, service: false, [step]: false });
    await advanceTime(5000);
    await connectBluetooth();
    expect([link.connType, radio.links.size]).toEqual([transports.broker, 0]);
  }
  radio.works.discover = true;
  await advanceTime(8000);
  expect([radio.links.size, radio.notifyingIds.size]).toEqual([1, 0]);
  radio.works.service = true;
  await advanceTime(1000);
  expect(radio.notifyingIds.size).toBe(1);
});

test.each([
  ['before the scan', 0, undefined],
  ['during the scan', 500, undefined],
  ['while connecting', 500, 50],
  ['while the services are checked', 500, 300],
  ['when subscribed', 500, 2000],
])(
  'a screen that closes %s leaves no scan, connection, subscription, socket or timer',
  async (_, msBeforeScanResult, msAfterScanResult) => {
    openLink();
    await advanceTime(msBeforeScanResult);
    if (msAfterScanResult) {
      radio.advertise('near', name);
      await advanceTime(msAfterScanResult);
    }
    screen.unmount();
    await advanceTime(100);
    const { scanning, links, notifyingIds } = radio;
    expect([scanning, links.size, notifyingIds.size, radio.listeners(), network.sockets.size]).toEqual([
      false,
      0,
      0,
      0,
      0,
    ]);
    expect([vi.getTimerCount(), BleModuleDianYuan.isConnecting]).toEqual([0, false]);
  },
);

test('the Bluetooth address differs from the Wi-Fi address only in the last byte', () => {
  expect(['A4:56:7b', 'A4:56:FE'].map(incrementMacAddressLastByte)).toEqual(['A4:56:7D', 'A4:56:00']);
});

test('rolls back an optimistic update if the Bluetooth write fails', async () => {
  const { link, sendCommand } = openLink();
  await connectBluetooth();
  expect(link.connType).toBe(transports.bluetooth);
  const state = { output: 'off' };
  const setOutput = async (output: string) => {
    showOptimistically(state, { output }, () => sendCommand(output));
    await advanceTime(0);
    return state.output;
  };
  expect(await setOutput('on')).toBe('on');
  radio.works.write = false;
  expect(await setOutput('off')).toBe('on');
});
