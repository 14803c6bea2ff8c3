/** The phone's one Bluetooth radio; in a browser the sandbox plays it. */
import { askPhone, onPhoneEvent } from '../askPhone';
import type { BleCharacteristic, BlePeripheral, BleState } from '../phoneWire';

export interface BleEvents {
  state: BleState | 'Unknown';
  seen: BlePeripheral;
  /** `error` says why, unless the link was ended on purpose. */
  disconnected: { id: string; error?: string };
  value: { id: string; service: string; characteristic: string; value: string };
}

/** Values are Base64 texts, UUIDs are written in full and in lower case. */
export interface Ble {
  state(): Promise<BleEvents['state']>;
  /** Every sighting comes as "seen" until the scan is stopped. */
  scan(): Promise<unknown>;
  stopScan(): Promise<unknown>;
  /** Without a time-out it may take for ever; `disconnect` calls it off. */
  connect(id: string, options: { mtu?: number; timeout?: number }): Promise<{ mtu: number }>;
  disconnect(id: string): Promise<unknown>;
  isConnected(id: string): Promise<boolean>;
  discover(id: string): Promise<BleCharacteristic[]>;
  read(id: string, service: string, characteristic: string): Promise<string>;
  write(id: string, service: string, characteristic: string, value: string, response: boolean): Promise<unknown>;
  notify(id: string, service: string, characteristic: string, on: boolean): Promise<unknown>;
  on<E extends keyof BleEvents>(event: E, listener: (data: BleEvents[E]) => void): () => void;
}

export const ble = {
  state: () => askPhone('ble.state', {}),
  scan: () => askPhone('ble.scan', {}),
  stopScan: () => askPhone('ble.stopScan', {}),
  connect: (id, options) => askPhone('ble.connect', { id, ...options }),
  disconnect: id => askPhone('ble.disconnect', { id }),
  isConnected: id => askPhone('ble.isConnected', { id }),
  discover: id => askPhone('ble.discover', { id }),
  read: (id, service, characteristic) => askPhone('ble.read', { id, service, characteristic }),
  write: (id, service, characteristic, value, response) =>
    askPhone('ble.write', { id, service, characteristic, value, response }),
  notify: (id, service, characteristic, on) => askPhone('ble.notify', { id, service, characteristic, on }),
  on: (event, listener) => onPhoneEvent(`ble.${event}`, listener as never),
} satisfies Ble;
