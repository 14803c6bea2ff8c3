/** Mocks the phone's Bluetooth and local network. */
import { vi } from 'vitest';

import { fromBase64, toBase64 } from '../platform/base64';
import { ble, type BleEvents } from '../platform/network/ble';
import { lan } from '../platform/network/lan';
import { permissions } from '../platform/permissions';
import { pause } from '../platform/timers';
import { type BleModule, BleModuleDianYuan, type ServiceMap } from '../shell/links/BleModule';
import { BleCentral, type Peripheral } from '../shell/links/BleCentral';

const encode = (text: string) => new TextEncoder().encode(text);
const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

const hexCodec = {
  encode: (hex: string) => (hex.match(/\w\w/g) ?? []).map(byte => parseInt(byte, 16)),
  decode: (bytes: Uint8Array) => Array.from(bytes, byte => byte.toString(16).toUpperCase().padStart(2, '0')).join(' '),
};

/** How many bytes a notification to an iPhone holds. Android phones accept more. */
const notificationLength = 182;

/**
 * Gives one of the app's Bluetooth modules a new mocked radio. Connecting takes 100 ms of the fake clock, and reading
 * 10 ms. Written frames that start with 7E are recorded as hex text, all others as plain text.
 */
export function mockBluetooth(module: BleModule<Peripheral | ServiceMap> = BleModuleDianYuan) {
  const { service, characteristic, notify } = module.variant;
  const listeners = new Set<{ event: string; listener: (data: never) => void }>();
  const knownIds = new Set<string>();
  const emit = <E extends keyof BleEvents>(event: E, data: BleEvents[E]) => {
    for (const entry of Array.from(listeners)) if (entry.event === event) entry.listener(data as never);
  };
  const radio = {
    /** Whether each operation succeeds, and whether the device has the expected service. */
    works: { scan: true, connect: true, discover: true, service: true, subscribe: true, write: true, read: true },
    mtu: 512,
    /** The only characteristic that can send notifications. */
    notifyUuid: notify,
    /** The value of every read, as hex text. */
    readResult: '',
    readCount: 0,
    state: 'PoweredOn' as BleEvents['state'],
    setState(state: BleEvents['state']) {
      radio.state = state;
      emit('state', state);
    },
    scanning: false,
    links: new Set<string>(),
    notifyingIds: new Set<string>(),
    writes: [] as [id: string, text: string][],
    /** Runs when the device receives a message, and may reply at once. */
    onWrite: (_id: string): void => undefined,
    permissionRequestCount: 0,
    /** The number of listeners, without those of `BleCentral` itself. */
    listeners: () => listeners.size - ownListenerCount,
    advertise(id: string, localName: string) {
      // After the first connection, an iPhone returns the name that is stored in the device as `name`.
      const name = knownIds.has(id) ? 'stored name' : localName;
      if (radio.scanning) emit('seen', { id, name, localName, rssi: -50 });
    },
    sendNotification: (id: string, text: string) => emitNotification(id, encode(text)),
    sendHexNotification: (id: string, hex: string) => emitNotification(id, hexCodec.encode(hex)),
    disconnect(id: string, error: string | null = 'out of range') {
      radio.notifyingIds.delete(id);
      if (radio.links.delete(id)) emit('disconnected', { id, error: error ?? undefined });
    },
  };
  /** Sends the bytes in parts that fit into the notifications of an iPhone. */
  const emitNotification = (id: string, bytes: ArrayLike<number>): void => {
    if (!radio.notifyingIds.has(id)) return;
    for (let offset = 0; offset < bytes.length; offset += notificationLength) {
      const part = Array.from(bytes).slice(offset, offset + notificationLength);
      emit('value', { id, service, characteristic: radio.notifyUuid, value: toBase64(part) });
    }
  };
  const failUnless = (condition: boolean) => {
    if (!condition) throw new Error('the radio refuses');
  };
  const allProperties = {
    isReadable: true,
    isWritableWithResponse: true,
    isWritableWithoutResponse: true,
    isNotifiable: true,
  };
  const manager = new BleCentral({
    ...ble,
    // Like a phone, this also emits the event when the app only reads the state. While an iPhone asks whether the app
    // may use Bluetooth, the state is unknown.
    async getState() {
      while (radio.state === 'Unknown') await pause(10);
      radio.setState(radio.state);
      return radio.state;
    },
    async scan() {
      radio.scanning = radio.works.scan;
      failUnless(radio.works.scan);
    },
    stopScan: async () => (radio.scanning = false),
    // Like a phone, this connects even if the app cancels meanwhile.
    async connect(id) {
      await pause(100);
      failUnless(radio.works.connect);
      radio.links.add(id);
      knownIds.add(id);
      return { mtu: radio.mtu };
    },
    disconnect: async id => radio.disconnect(id, null),
    isConnected: async id => radio.links.has(id),
    async discoverCharacteristics(id) {
      failUnless(radio.links.has(id) && radio.works.discover);
      return radio.works.service ? [characteristic, notify].map(uuid => ({ service, uuid, ...allProperties })) : [];
    },
    async write(id, _service, _characteristic, value) {
      if (!radio.links.has(id)) throw new Error(`${id} is not connected`);
      failUnless(radio.works.write);
      const bytes = fromBase64(value);
      radio.writes.push([id, bytes[0] === 0x7e ? hexCodec.decode(bytes) : decode(bytes)]);
      radio.onWrite(id);
    },
    async read(id) {
      radio.readCount++;
      await pause(10);
      failUnless(radio.links.has(id) && radio.works.read);
      return toBase64(hexCodec.encode(radio.readResult));
    },
    async setNotifications(id, _service, uuid, on) {
      failUnless(uuid === radio.notifyUuid && radio.works.subscribe);
      if (on) radio.notifyingIds.add(id);
      else radio.notifyingIds.delete(id);
    },
    on(event, listener) {
      const entry = { event, listener };
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
  });
  const ownListenerCount = listeners.size;
  Object.assign(module, { manager, peripheralId: '', isConnecting: false });
  module.deviceMap.clear();
  vi.spyOn(permissions, 'request').mockImplementation(async names => {
    radio.permissionRequestCount++;
    return names.map(() => 'granted');
  });
  return radio;
}

/** Mocks the local network, where the phone's address is 10.0.0.7. Records sent datagrams with their destination. */
export function mockLan() {
  const sockets = new Set<(bytes: Uint8Array, host: string) => void>();
  const network = {
    sockets,
    sent: [] as [to: string, text: string][],
    deliver: (text: string, from = '10.0.0.50') => sockets.forEach(onDatagram => onDatagram(encode(text), from)),
  };
  vi.spyOn(lan, 'getAddress').mockResolvedValue('10.0.0.7');
  vi.spyOn(lan, 'open').mockImplementation(async (_address, port, onDatagram) => {
    sockets.add(onDatagram);
    return {
      port,
      async send(host, targetPort, bytes) {
        network.sent.push([`${host}:${targetPort}`, decode(bytes)]);
        return null;
      },
      sendBurst: async () => null,
      close: () => void sockets.delete(onDatagram),
    };
  });
  return network;
}
