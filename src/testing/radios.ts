/** The phone's Bluetooth and its local network, in the hands of a test of a screen's class. */
import { vi } from 'vitest';

import { fromBase64, toBase64 } from '../platform/base64';
import { ble, type BleEvents } from '../platform/network/ble';
import { lan } from '../platform/network/lan';
import { permissions } from '../platform/permissions';
import { pause } from '../platform/waiting';
import { type BleModule, BleModuleDianYuan, type ServiceMap } from '../shell/links/ble';
import { BleCentral, type Peripheral } from '../shell/links/bleCentral';

const encode = (text: string) => new TextEncoder().encode(text);
const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

const binary = {
  encode: (hex: string) => (hex.match(/\w\w/g) ?? []).map(byte => parseInt(byte, 16)),
  decode: (bytes: Uint8Array) => Array.from(bytes, byte => byte.toString(16).toUpperCase().padStart(2, '0')).join(' '),
};

/**
 * A fresh radio for one of the app's Bluetooth modules. Connecting takes 100 ms of the fake clock, a read 10. Frames that
 * begin with 7E are noted as hex text.
 */
export function testBluetooth(module: BleModule<Peripheral | ServiceMap> = BleModuleDianYuan) {
  const { service, characteristic, notify } = module.variant;
  const listeners = new Set<{ event: string; listener: (data: never) => void }>();
  const tell = <E extends keyof BleEvents>(event: E, data: BleEvents[E]) =>
    Array.from(listeners).forEach(one => one.event === event && one.listener(data as never));
  const radio = {
    /** Whether each of these succeeds, and whether the service is listed. */
    works: { scan: true, connect: true, discover: true, service: true, write: true, read: true },
    mtu: 512,
    /** The only characteristic that can be listened to. */
    notifies: notify,
    /** What a read gives, as hex text. */
    readable: '',
    reads: 0,
    state: 'PoweredOn' as BleEvents['state'],
    switchTo: (state: BleEvents['state']) => tell('state', (radio.state = state)),
    scanning: false,
    links: new Set<string>(),
    notifying: new Set<string>(),
    written: [] as [id: string, text: string][],
    permissionsAsked: 0,
    /** Besides those of the central itself. */
    listeners: () => listeners.size - own,
    see: (id: string, name: string) => radio.scanning && tell('seen', { id, name, localName: name, rssi: -50 }),
    say: (id: string, text: string) => notified(id, encode(text)),
    sayHex: (id: string, hex: string) => notified(id, binary.encode(hex)),
    lose(id: string, error: string | null = 'out of range') {
      radio.notifying.delete(id);
      if (radio.links.delete(id)) tell('disconnected', { id, error: error ?? undefined });
    },
  };
  const notified = (id: string, bytes: Iterable<number>): unknown =>
    radio.notifying.has(id) && tell('value', { id, service, characteristic: radio.notifies, value: toBase64(bytes) });
  const must = (condition: boolean) => {
    if (!condition) throw new Error('the radio refuses');
  };
  const can = { isReadable: true, isWritableWithResponse: true, isWritableWithoutResponse: true, isNotifiable: true };
  const manager = new BleCentral({
    ...ble,
    // Like a phone, which also raises the event when it is asked.
    async state() {
      radio.switchTo(radio.state);
      return radio.state;
    },
    scan: async () => must((radio.scanning = radio.works.scan)),
    stopScan: async () => (radio.scanning = false),
    // Like a phone that is too late to call an attempt off.
    async connect(id) {
      await pause(100);
      must(radio.works.connect);
      radio.links.add(id);
      return { mtu: radio.mtu };
    },
    disconnect: async id => radio.lose(id, null),
    isConnected: async id => radio.links.has(id),
    async discover(id) {
      must(radio.links.has(id) && radio.works.discover);
      return radio.works.service ? [characteristic, notify].map(uuid => ({ service, uuid, ...can })) : [];
    },
    async write(id, _service, _characteristic, value) {
      if (!radio.links.has(id)) throw new Error(`${id} is not connected`);
      must(radio.works.write);
      const bytes = fromBase64(value);
      radio.written.push([id, bytes[0] === 0x7e ? binary.decode(bytes) : decode(bytes)]);
    },
    async read(id) {
      radio.reads++;
      await pause(10);
      must(radio.links.has(id) && radio.works.read);
      return toBase64(binary.encode(radio.readable));
    },
    async notify(id, _service, uuid, on) {
      must(uuid === radio.notifies);
      radio.notifying[on ? 'add' : 'delete'](id);
    },
    on(event, listener) {
      const one = { event, listener };
      listeners.add(one);
      return () => void listeners.delete(one);
    },
  });
  const own = listeners.size;
  Object.assign(module, { manager, peripheralId: '', isConnecting: false });
  module.deviceMap.clear();
  vi.spyOn(permissions, 'ask').mockImplementation(async names => {
    radio.permissionsAsked++;
    return names.map(() => 'granted');
  });
  return radio;
}

/** The phone is 10.0.0.7. What it sends is noted with its target. */
export function testLan() {
  const sockets = new Set<(bytes: Uint8Array, host: string) => void>();
  const network = {
    sockets,
    sent: [] as [to: string, text: string][],
    say: (text: string, from = '10.0.0.50') => sockets.forEach(heard => heard(encode(text), from)),
  };
  vi.spyOn(lan, 'address').mockResolvedValue('10.0.0.7');
  vi.spyOn(lan, 'open').mockImplementation(async (_address, port, heard) => {
    sockets.add(heard);
    return {
      port,
      async send(host, to, bytes) {
        network.sent.push([`${host}:${to}`, decode(bytes)]);
        return null;
      },
      burst: async () => null,
      close: () => void sockets.delete(heard),
    };
  });
  return network;
}
