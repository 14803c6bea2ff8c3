import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { toBase64 } from '../../platform/base64';
import type { Ble, BleEvents } from '../../platform/network/ble';
import type { BleCharacteristic, BlePeripheral } from '../../platform/phoneWire';
import { setVisibility } from '../../testing/leaveApp';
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

const full = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const offered = (service: string, uuid: string, letters: string): BleCharacteristic => ({
  service: full(service),
  uuid: full(uuid),
  isReadable: letters.includes('r'),
  isWritableWithResponse: letters.includes('w'),
  isWritableWithoutResponse: letters.includes('c'),
  isNotifiable: letters.includes('n'),
});

/** A radio that notes what it is asked, and answers when the test says so. */
class FakeRadio implements Ble {
  asked: string[] = [];
  listeners = new Set<{ event: string; listener: (data: never) => void }>();
  radio: BleEvents['state'] = 'PoweredOn';
  linking = Promise.resolve({ mtu: 512 });
  discovering = Promise.resolve([offered('a8f0', 'a8f1', 'rwc'), offered('a8f0', 'a8f3', 'rn')]);
  notifying: Promise<unknown> = Promise.resolve();

  private note(...words: unknown[]): Promise<void> {
    this.asked.push(words.join(' ').replaceAll(/0000(....)-0000-1000-8000-00805f9b34fb/g, '$1'));
    return Promise.resolve();
  }
  state = async () => this.radio;
  async scan() {
    await this.note('scan');
    if (this.radio !== 'PoweredOn') throw new Error('off');
  }
  stopScan = () => this.note('stop scan');
  connect = (id: string, options: object) => this.note('connect', id, JSON.stringify(options)).then(() => this.linking);
  disconnect = (id: string) => this.note('disconnect', id);
  isConnected = async (id: string) => id === 'near';
  discover = () => this.discovering;
  read = async () => 'Aas=';
  write = (...args: unknown[]) => this.note('write', ...args);
  notify = (...args: unknown[]) => this.note('notify', ...args).then(() => this.notifying);
  on(event: string, listener: (data: never) => void) {
    const entry = { event, listener };
    this.listeners.add(entry);
    return () => void this.listeners.delete(entry);
  }
  tell<E extends keyof BleEvents>(event: E, data: BleEvents[E]) {
    for (const entry of this.listeners) if (entry.event === event) entry.listener(data as never);
  }
  value(text: string) {
    const value = toBase64(new TextEncoder().encode(text));
    this.tell('value', { id: 'id', service: full('a8f0'), characteristic: full('a8f3'), value });
  }
}

let radio: FakeRadio;
/** The same transport on the fake radio. */
const on = <Linked extends Peripheral | ServiceMap>({ variant }: BleModule<Linked>) =>
  new BleModule<Linked>(variant, new BleCentral(radio));
const settled = () => vi.advanceTimersByTimeAsync(0);
const take = () => radio.asked.splice(0);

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

test('several screens listen to one characteristic: the first switches it on, the last one off', async () => {
  const central = new BleCentral(radio);
  const heard: string[] = [];
  const listen = (who: string) =>
    central.monitorCharacteristicForDevice('id', full('a8f0'), full('a8f3'), value => {
      heard.push(`${who} ${String(value)}`);
      if (value === btoa('bad')) throw new Error('screen');
    });
  const first = listen('first');
  const second = listen('second');
  await settled();
  expect(take()).toEqual(['notify id a8f0 a8f3 true']);
  radio.value('bad');
  expect(heard.splice(0)).toHaveLength(2);
  first.remove();
  first.remove();
  await settled();
  expect(take()).toEqual([]);

  // A page that stays open through a lost link hears again as soon as the screen below has renewed it.
  radio.tell('disconnected', { id: 'id', error: 'gone' });
  const third = listen('third');
  await settled();
  expect(take()).toEqual(['notify id a8f0 a8f3 true']);
  radio.value('x');
  expect(heard.splice(0)).toEqual([`second ${btoa('x')}`, `third ${btoa('x')}`]);
  second.remove();
  third.remove();
  await settled();
  expect(take()).toEqual(['notify id a8f0 a8f3 false']);

  radio.notifying = Promise.reject(new Error('no such characteristic'));
  listen('fourth');
  await settled();
  expect(heard).toEqual(['fourth Error: no such characteristic']);
});

test('a scan ends with its screen, and one that is renewed at once goes on', async () => {
  const central = new BleCentral(radio);
  const device: BlePeripheral = { id: 'id', name: 'velmorax-3f', localName: null, rssi: -50 };
  const old = vi.fn();
  const oldScan = central.scan(old);
  await settled();
  central.stopScan();
  const report = vi.fn();
  const scan = central.scan(report);
  oldScan.remove();
  radio.tell('seen', device);
  await settled();
  expect(take()).toEqual(['scan']);
  expect([old.mock.calls, report.mock.calls]).toEqual([[], [[device]]]);
  // Put away for a while, and once more when the screen closes.
  for (const state of ['hidden', 'visible', 'hidden'] as const) {
    setVisibility(state);
    await settled();
  }
  expect(take()).toEqual(['stop scan', 'scan', 'stop scan']);
  scan.remove();
  setVisibility('visible');
  await settled();
  expect(take()).toEqual([]);

  central.scan(report);
  await settled();
  radio.tell('state', 'PoweredOff');
  radio.tell('seen', device);
  expect(report.mock.lastCall).toEqual([new Error('Bluetooth: PoweredOff')]);
  central.scan(report);
  await settled();
  expect(take()).toEqual(['scan', 'scan']);
});

test('power supplies: connects by name and talks in texts', async () => {
  const ble = on(BleModuleDianYuan);
  const services = await ble.connect('near', 'velmorax-3f');
  expect(take()).toEqual(['connect near {"mtu":512}']);
  expect(Object.keys(services[full('a8f0')]!.characteristics)).toEqual([full('a8f1'), full('a8f3')]);
  expect([ble.readCharacteristicUUID, ble.nofityCharacteristicUUID]).toEqual([
    [full('a8f1'), full('a8f3')],
    [full('a8f3')],
  ]);
  expect([await ble.isConnected('velmorax-3f'), await ble.isConnected('velmorax-3F')]).toEqual(['near', null]);
  await ble.write('{中}');
  await ble.writeWithoutResponse('7E ff 0', 0);
  expect(take()).toEqual([`write near a8f0 a8f1 e+S4rX0= true`, 'write near a8f0 a8f1 fv8A false']);
  expect(await ble.read()).toBe('01ab');

  ble.peripheralId = 'id';
  const messages = vi.fn();
  const lists = vi.fn();
  ble.monitorMessages(messages, undefined, lists);
  for (const text of ['', 'open', '[1]', '{"a":', `{"a":"${'x'.repeat(40_000)}"}`]) radio.value(text);
  expect(console.warn).toHaveBeenCalledTimes(4);
  expect(lists).toHaveBeenCalledExactlyOnceWith([1]);
  radio.value('{"method":"pw_return","name":"中"}');
  expect(messages).toHaveBeenCalledExactlyOnceWith({ method: 'pw_return', name: '中' });
});

test('a link that comes up after its screen has closed is ended, and the next screen can connect', async () => {
  const ble = on(BleModuleDianYuan);
  let up!: (link: { mtu: number }) => void;
  radio.linking = new Promise(resolve => (up = resolve));
  const connecting = ble.connect('id', 'name').catch(String);
  await settled();
  await ble.disconnect();
  expect(await connecting).toContain('disconnected');
  expect(ble.isConnecting).toBe(false);
  expect(take()).toEqual(['connect id {"mtu":512}', 'disconnect id']);
  up({ mtu: 512 });
  await settled();
  expect(take()).toEqual(['disconnect id']);
  await ble.connect('id', 'name');
  expect(ble.peripheralId).toBe('id');
});

test('provisioning: has its link before the services are known', async () => {
  const ble = on(BleModuleYinXiang);
  let found!: (list: BleCharacteristic[]) => void;
  radio.discovering = new Promise(resolve => (found = resolve));
  expect(await ble.connect('id')).toEqual({ id: 'id', name: null, mtu: 512 });
  expect(ble.isConnecting).toBe(true);
  found([]);
  await settled();
  expect(ble.isConnecting).toBe(false);
  take();
  await ble.write('anything');
  expect(take()).toEqual([`write id a7f0 a7f1 ${btoa('{"method":"prdt","type":"get","time":1700000000123}')} true`]);
  expect(bleTexts.wificfg({ name: 'a"b\\', pwd: 'p\n', utc: 27, city: ',' })).toBe(
    '{"method":"wificfg","param":{"ssid":"a\\"b\\\\","password":"p\\n","utc":27,"city":","},"time":1}',
  );
});

test('binary speakers: one attempt at a time, and none that hangs', async () => {
  const ble = on(BluetoothManager);
  radio.discovering = new Promise(() => undefined);
  const connecting = ble.connect('id').catch(String);
  await settled();
  await expect(ble.connect('id')).rejects.toThrow('connect in progress');
  expect(take()).toEqual(['disconnect id', 'connect id {"timeout":10000}']);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await connecting).toContain('discoverAllServicesAndCharacteristics timeout');
  expect(take()).toEqual(['disconnect id']);
  expect(ble.isConnecting).toBe(false);
  await ble.write('7E 05 1E');
  expect(take()).toEqual([`write id ae00 ae10 ${btoa('\x7e\x05\x1e')} true`]);
});

test('one object ends its own scan, link and listeners, and no other’s', async () => {
  const central = new BleCentral(radio);
  const [one, other] = [BleModuleYinXiang, BleModuleDianYuan].map(
    ({ variant }) => new BleModule<Peripheral | ServiceMap>(variant, central),
  ) as [BleModule<Peripheral>, BleModule<ServiceMap>];
  void one.scan();
  await one.connect('id');
  radio.tell('disconnected', { id: 'id' });
  void other.scan();
  await other.connect('id');
  void other.monitor();
  await settled();
  take();
  one.destroy();
  await settled();
  expect([take(), other.isScaning]).toEqual([[], true]);
  other.destroy();
  await settled();
  expect(take().toSorted()).toEqual(['disconnect id', 'notify id a8f0 a8f3 false', 'stop scan']);

  radio.linking = new Promise(() => undefined);
  const connecting = one.connect('far').catch(String);
  await settled();
  one.destroy();
  expect([await connecting, take().at(-1)]).toEqual([expect.stringContaining('disconnected'), 'disconnect far']);
});

test('a scan with the radio off asks to switch it on', async () => {
  const ble = on(BleModuleYinXiang);
  radio.radio = 'PoweredOff';
  expect(await ble.isBluetoothOn()).toBe(false);
  await expect(ble.scan()).rejects.toThrow('off');
  expect(alerts.map(alert => alert.message)).toEqual(['请打开手机蓝牙后再搜索']);
});

test('bytes and digits', () => {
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
