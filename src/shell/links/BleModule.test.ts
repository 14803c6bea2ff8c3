import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { toBase64 } from '../../platform/base64';
import type { Ble, BleEvents } from '../../platform/network/ble';
import type { BleCharacteristic, BlePeripheral } from '../../platform/phoneProtocol';
import { setVisibility } from '../../testing/leaveApp';
import { advanceTime, flushPromises } from '../../testing/time';
import { alerts } from '../alerts';
import {
  bleTexts,
  BleModule,
  BleModuleDianYuan,
  BleModuleYinXiang,
  BluetoothManager,
  type ServiceMap,
} from './BleModule';
import { BleCentral, type Peripheral } from './BleCentral';

const fullUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const createCharacteristic = (service: string, uuid: string, properties: string): BleCharacteristic => ({
  service: fullUuid(service),
  uuid: fullUuid(uuid),
  isReadable: properties.includes('r'),
  isWritableWithResponse: properties.includes('w'),
  isWritableWithoutResponse: properties.includes('c'),
  isNotifiable: properties.includes('n'),
});

/** Records all calls. The test decides how they end. */
class FakeRadio implements Ble {
  calls: string[] = [];
  listeners = new Set<{ event: string; listener: (data: never) => void }>();
  radioState: BleEvents['state'] = 'PoweredOn';
  connectResult = Promise.resolve({ mtu: 512 });
  discoverResult = Promise.resolve([
    createCharacteristic('a8f0', 'a8f1', 'rwc'),
    createCharacteristic('a8f0', 'a8f3', 'rn'),
  ]);
  notifyResult: Promise<unknown> = Promise.resolve();

  private recordCall(...words: unknown[]): Promise<void> {
    this.calls.push(words.join(' ').replaceAll(/0000(....)-0000-1000-8000-00805f9b34fb/g, '$1'));
    return Promise.resolve();
  }
  getState = async () => this.radioState;
  async scan() {
    await this.recordCall('scan');
    if (this.radioState !== 'PoweredOn') throw new Error('off');
  }
  stopScan = () => this.recordCall('stop scan');
  connect = (id: string, options: object) =>
    this.recordCall('connect', id, JSON.stringify(options)).then(() => this.connectResult);
  disconnect = (id: string) => this.recordCall('disconnect', id);
  isConnected = async (id: string) => id === 'near';
  discoverCharacteristics = () => this.discoverResult;
  read = async () => 'Aas=';
  write = (...args: unknown[]) => this.recordCall('write', ...args);
  setNotifications = (...args: unknown[]) => this.recordCall('notify', ...args).then(() => this.notifyResult);
  on(event: string, listener: (data: never) => void) {
    const entry = { event, listener };
    this.listeners.add(entry);
    return () => void this.listeners.delete(entry);
  }
  emit<E extends keyof BleEvents>(event: E, data: BleEvents[E]) {
    for (const entry of this.listeners) if (entry.event === event) entry.listener(data as never);
  }
  sendNotification(text: string) {
    const value = toBase64(new TextEncoder().encode(text));
    this.emit('value', { id: 'id', service: fullUuid('a8f0'), characteristic: fullUuid('a8f3'), value });
  }
}

let radio: FakeRadio;
/** A copy of this `BleModule` that uses the fake radio. */
const createModule = <Linked extends Peripheral | ServiceMap>({ variant }: BleModule<Linked>) =>
  new BleModule<Linked>(variant, new BleCentral(radio));
const takeCalls = () => radio.calls.splice(0);

beforeEach(() => {
  radio = new FakeRadio();
  vi.useFakeTimers({ now: 1_700_000_000_123 });
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  alerts.clear();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('the first listener of a characteristic switches its notifications on, and the last one switches them off', async () => {
  const central = new BleCentral(radio);
  const received: string[] = [];
  const listen = (name: string) =>
    central.monitorCharacteristicForDevice('id', fullUuid('a8f0'), fullUuid('a8f3'), value => {
      received.push(`${name} ${String(value)}`);
      if (value === btoa('bad')) throw new Error('screen');
    });
  const first = listen('first');
  const second = listen('second');
  await flushPromises();
  expect(takeCalls()).toEqual(['notify id a8f0 a8f3 true']);
  radio.sendNotification('bad');
  expect(received.splice(0)).toHaveLength(2);
  first.remove();
  first.remove();
  await flushPromises();
  expect(takeCalls()).toEqual([]);

  // After a lost connection, a subpage receives notifications again when the screen below has subscribed on the new
  // connection.
  radio.emit('disconnected', { id: 'id', error: 'gone' });
  const third = listen('third');
  await flushPromises();
  expect(takeCalls()).toEqual(['notify id a8f0 a8f3 true']);
  radio.sendNotification('x');
  expect(received.splice(0)).toEqual([`second ${btoa('x')}`, `third ${btoa('x')}`]);
  second.remove();
  third.remove();
  await flushPromises();
  expect(takeCalls()).toEqual(['notify id a8f0 a8f3 false']);

  radio.notifyResult = Promise.reject(new Error('no such characteristic'));
  listen('fourth');
  await flushPromises();
  expect(received).toEqual(['fourth Error: no such characteristic']);
});

test('a scan ends when its screen closes, and continues without a break if another screen starts one at once', async () => {
  const central = new BleCentral(radio);
  const device: BlePeripheral = { id: 'id', name: 'velmorax-3f', localName: null, rssi: -50 };
  const oldListener = vi.fn();
  const oldScan = central.scan(oldListener);
  await flushPromises();
  central.stopScan();
  const listener = vi.fn();
  const scan = central.scan(listener);
  oldScan.remove();
  radio.emit('seen', device);
  await flushPromises();
  expect(takeCalls()).toEqual(['scan']);
  expect([oldListener.mock.calls, listener.mock.calls]).toEqual([[], [[device]]]);
  // The app goes to the background twice, and the screen closes the second time.
  for (const state of ['hidden', 'visible', 'hidden'] as const) {
    setVisibility(state);
    await flushPromises();
  }
  expect(takeCalls()).toEqual(['stop scan', 'scan', 'stop scan']);
  scan.remove();
  setVisibility('visible');
  await flushPromises();
  expect(takeCalls()).toEqual([]);

  central.scan(listener);
  await flushPromises();
  radio.emit('state', 'PoweredOff');
  radio.emit('seen', device);
  expect(listener.mock.lastCall).toEqual([new Error('Bluetooth: PoweredOff')]);
  central.scan(listener);
  await flushPromises();
  expect(takeCalls()).toEqual(['scan', 'scan']);
});

test('for power supplies: finds the connected device by name, and sends and receives texts', async () => {
  const ble = createModule(BleModuleDianYuan);
  const services = await ble.connect('near', 'velmorax-3f');
  expect(takeCalls()).toEqual(['connect near {"mtu":512}']);
  expect(Object.keys(services[fullUuid('a8f0')]!.characteristics)).toEqual([fullUuid('a8f1'), fullUuid('a8f3')]);
  expect([ble.readCharacteristicUUID, ble.nofityCharacteristicUUID]).toEqual([
    [fullUuid('a8f1'), fullUuid('a8f3')],
    [fullUuid('a8f3')],
  ]);
  expect([await ble.isConnected('velmorax-3f'), await ble.isConnected('velmorax-3F')]).toEqual(['near', null]);
  await ble.write('{中}');
  await ble.writeWithoutResponse('7E ff 0', 0);
  expect(takeCalls()).toEqual([`write near a8f0 a8f1 e+S4rX0= true`, 'write near a8f0 a8f1 fv8A false']);
  expect(await ble.read()).toBe('01ab');

  ble.peripheralId = 'id';
  const messages = vi.fn();
  const lists = vi.fn();
  ble.monitorMessages(messages, undefined, lists);
  for (const text of ['', 'open', '[1]', '{"a":', `{"a":"${'x'.repeat(40_000)}"}`]) radio.sendNotification(text);
  expect(console.warn).toHaveBeenCalledOnce();
  expect(lists).toHaveBeenCalledExactlyOnceWith([1]);
  radio.sendNotification('{"method":"pw_return","name":"中"}');
  expect(messages).toHaveBeenCalledExactlyOnceWith({ method: 'pw_return', name: '中' });
});

test('ends a connection that is made after the screen has closed, and lets the next screen connect', async () => {
  const ble = createModule(BleModuleDianYuan);
  let acceptConnect!: (link: { mtu: number }) => void;
  radio.connectResult = new Promise(resolve => (acceptConnect = resolve));
  const connecting = ble.connect('id', 'name').catch(String);
  await flushPromises();
  await ble.disconnect();
  expect(await connecting).toContain('disconnected');
  expect(ble.isConnecting).toBe(false);
  expect(takeCalls()).toEqual(['connect id {"mtu":512}', 'disconnect id']);
  acceptConnect({ mtu: 512 });
  await flushPromises();
  expect(takeCalls()).toEqual(['disconnect id']);
  await ble.connect('id', 'name');
  expect(ble.peripheralId).toBe('id');
});

test('for provisioning: is connected before the services are known', async () => {
  const ble = createModule(BleModuleYinXiang);
  let resolveDiscovery!: (list: BleCharacteristic[]) => void;
  radio.discoverResult = new Promise(resolve => (resolveDiscovery = resolve));
  expect(await ble.connect('id')).toEqual({ id: 'id', name: null, mtu: 512 });
  expect(ble.isConnecting).toBe(true);
  resolveDiscovery([]);
  await flushPromises();
  expect(ble.isConnecting).toBe(false);
  takeCalls();
  await ble.write('anything');
  expect(takeCalls()).toEqual([
    `write id a7f0 a7f1 ${btoa('{"method":"prdt","type":"get","time":1700000000123}')} true`,
  ]);
  expect(bleTexts.wificfg({ name: 'a"b\\', pwd: 'p\n', utc: 27, city: ',' })).toBe(
    '{"method":"wificfg","param":{"ssid":"a\\"b\\\\","password":"p\\n","utc":27,"city":","},"time":1}',
  );
});

test('for binary speakers: allows one attempt at a time, and ends an attempt that hangs', async () => {
  const ble = createModule(BluetoothManager);
  radio.discoverResult = new Promise(() => undefined);
  const connecting = ble.connect('id').catch(String);
  await flushPromises();
  await expect(ble.connect('id')).rejects.toThrow('connect in progress');
  expect(takeCalls()).toEqual(['disconnect id', 'connect id {"timeout":10000}']);
  await advanceTime(10_000);
  expect(await connecting).toContain('discoverAllServicesAndCharacteristics timeout');
  expect(takeCalls()).toEqual(['disconnect id']);
  expect(ble.isConnecting).toBe(false);
  await ble.write('7E 05 1E');
  expect(takeCalls()).toEqual([`write id ae00 ae10 ${btoa('\x7e\x05\x1e')} true`]);
});

test.each([
  ['ends with an error', 'nothing', ['disconnect id'], 'Error: the device does not answer'],
  ['stays', 'a notification', [], undefined],
  ['stays', 'the confirmation of a write', [], undefined],
  ['stays', 'the reply to another search', [], undefined],
])('a connection %s if the phone never lists the services, and the device sends %s', async (_, sent, calls, error) => {
  const central = new BleCentral(radio);
  const onDisconnected = vi.fn<(error?: Error) => void>();
  central.onDisconnected('id', onDisconnected);
  await central.connect('id', {});
  radio.discoverResult = new Promise(() => undefined);
  void central.discoverCharacteristics('id');
  await advanceTime(19_999);
  if (sent === 'a notification') radio.sendNotification('x');
  if (sent === 'the confirmation of a write') await central.write('id', '', '', '');
  radio.discoverResult = Promise.resolve([]);
  if (sent === 'the reply to another search') await central.discoverCharacteristics('id');
  takeCalls();
  await advanceTime(1);
  expect(takeCalls()).toEqual(calls);
  radio.emit('disconnected', { id: 'id' });
  expect(onDisconnected.mock.lastCall?.map(String)).toEqual([String(error)]);
  // After the next connection, the user disconnects.
  await central.connect('id', {});
  radio.emit('disconnected', { id: 'id' });
  expect(onDisconnected.mock.lastCall).toEqual([undefined]);
});

test('destroy ends only the scan, the connection and the subscriptions of the same object', async () => {
  const central = new BleCentral(radio);
  const [one, other] = [BleModuleYinXiang, BleModuleDianYuan].map(
    ({ variant }) => new BleModule<Peripheral | ServiceMap>(variant, central),
  ) as [BleModule<Peripheral>, BleModule<ServiceMap>];
  void one.scan();
  await one.connect('id');
  radio.emit('disconnected', { id: 'id' });
  void other.scan();
  await other.connect('id');
  void other.monitor();
  await flushPromises();
  takeCalls();
  one.destroy();
  await flushPromises();
  expect([takeCalls(), other.isScaning]).toEqual([[], true]);
  other.destroy();
  await flushPromises();
  expect(takeCalls().toSorted()).toEqual(['disconnect id', 'notify id a8f0 a8f3 false', 'stop scan']);

  radio.connectResult = new Promise(() => undefined);
  const connecting = one.connect('far').catch(String);
  await flushPromises();
  one.destroy();
  expect([await connecting, takeCalls().at(-1)]).toEqual([expect.stringContaining('disconnected'), 'disconnect far']);
});

test('asks the user to switch Bluetooth on when a scan needs it', async () => {
  const ble = createModule(BleModuleYinXiang);
  radio.radioState = 'PoweredOff';
  expect(await ble.isBluetoothOn()).toBe(false);
  await expect(ble.scan()).rejects.toThrow('off');
  expect(alerts.map(alert => alert.message)).toEqual(['请打开手机蓝牙后再搜索']);
});

test('converts between bytes, hex digits, Base64 and texts', () => {
  const ble = BluetoothManager;
  expect([ble.crcH('7E 07 AA'), ble.crcL('7E 07 AA')]).toEqual(['01', '2f']);
  expect(ble.stringtoHex('{中\n')).toBe('7bE4B8AD0a');
  expect(ble.bytes2Str([1, 171])).toBe('01ab');
  expect([ble.base64to2('gAH/'), ble.binary_to_base64([-128, 1, 255]), ble.binary_to_base64([])]).toEqual([
    [-128, 1, -1],
    'gAH/',
    '',
  ]);
});
