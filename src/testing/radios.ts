/** The phone's Bluetooth and its local network, in the hands of a test of a screen's class. */
import { vi } from 'vitest';

import { fromBase64, toBase64 } from '../platform/base64';
import { ble, type BleEvents } from '../platform/ble';
import { lan } from '../platform/lan';
import { permissions } from '../platform/permissions';
import { type BleModule, BleModuleDianYuan, type ServiceMap } from '../shell/ble';
import { BleCentral, type Peripheral } from '../shell/bleCentral';

const encode = (text: string) => new TextEncoder().encode(text);
const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

/** A fresh radio for one of the app's Bluetooth modules. Connecting takes 100 ms of the fake clock. */
export function testBluetooth(module: BleModule<Peripheral | ServiceMap> = BleModuleDianYuan) {
  const { service, characteristic, notify } = module.variant;
  const listeners = new Set<{ event: string; listener: (data: never) => void }>();
  const tell = <E extends keyof BleEvents>(event: E, data: BleEvents[E]) =>
    Array.from(listeners).forEach(one => one.event === event && one.listener(data as never));
  const radio = {
    /** Whether a scan, a connect and a discovery succeed, and whether the service is listed. */
    works: { scan: true, connect: true, discover: true, service: true },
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
    say: (id: string, text: string) =>
      radio.notifying.has(id) && tell('value', { id, service, characteristic: notify, value: toBase64(encode(text)) }),
    lose(id: string, error: string | null = 'out of range') {
      radio.notifying.delete(id);
      if (radio.links.delete(id)) tell('disconnected', { id, error: error ?? undefined });
    },
  };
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
      await new Promise(resolve => setTimeout(resolve, 100));
      must(radio.works.connect);
      radio.links.add(id);
      return { mtu: 512 };
    },
    disconnect: async id => radio.lose(id, null),
    isConnected: async id => radio.links.has(id),
    async discover(id) {
      must(radio.links.has(id) && radio.works.discover);
      return radio.works.service ? [characteristic, notify].map(uuid => ({ service, uuid, ...can })) : [];
    },
    async write(id, _service, _characteristic, value) {
      if (!radio.links.has(id)) throw new Error(`${id} is not connected`);
      radio.written.push([id, decode(fromBase64(value))]);
    },
    notify: async (id, _service, _characteristic, on) => radio.notifying[on ? 'add' : 'delete'](id),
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
