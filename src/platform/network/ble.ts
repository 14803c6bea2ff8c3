/** The phone's Bluetooth radio. In a browser, the sandbox simulates it. */
import { callSimulatedPhone, onPhoneEvent } from '../callSimulatedPhone';
import type { BleCharacteristic, BlePeripheral, BleState } from '../phoneProtocol';

export interface BleEvents {
  state: BleState | 'Unknown';
  seen: BlePeripheral;
  /** `error` is the reason for a lost connection. `undefined` if the app itself disconnected. */
  disconnected: { id: string; error?: string };
  value: { id: string; service: string; characteristic: string; value: string };
}

/** Values are Base64 texts. UUIDs are written in full and in lower case. */
export interface Ble {
  getState(): Promise<BleEvents['state']>;
  /** Emits "seen" for every received advertisement, until `stopScan`. */
  scan(): Promise<unknown>;
  stopScan(): Promise<unknown>;
  /** `timeout` is in ms. Without it, connecting may take forever; `disconnect` cancels it. */
  connect(id: string, options: { mtu?: number; timeout?: number }): Promise<{ mtu: number }>;
  disconnect(id: string): Promise<unknown>;
  isConnected(id: string): Promise<boolean>;
  discoverCharacteristics(id: string): Promise<BleCharacteristic[]>;
  read(id: string, service: string, characteristic: string): Promise<string>;
  write(id: string, service: string, characteristic: string, value: string, response: boolean): Promise<unknown>;
  /** Turns notifications of a characteristic on or off. Their values arrive as "value" events. */
  setNotifications(id: string, service: string, characteristic: string, on: boolean): Promise<unknown>;
  /** Returns a function that removes the listener. */
  on<E extends keyof BleEvents>(event: E, listener: (data: BleEvents[E]) => void): () => void;
}

export const ble = {
  getState: () => callSimulatedPhone('ble.state', {}),
  scan: () => callSimulatedPhone('ble.scan', {}),
  stopScan: () => callSimulatedPhone('ble.stopScan', {}),
  connect: (id, options) => callSimulatedPhone('ble.connect', { id, ...options }),
  disconnect: id => callSimulatedPhone('ble.disconnect', { id }),
  isConnected: id => callSimulatedPhone('ble.isConnected', { id }),
  discoverCharacteristics: id => callSimulatedPhone('ble.discover', { id }),
  read: (id, service, characteristic) => callSimulatedPhone('ble.read', { id, service, characteristic }),
  write: (id, service, characteristic, value, response) =>
    callSimulatedPhone('ble.write', { id, service, characteristic, value, response }),
  setNotifications: (id, service, characteristic, on) =>
    callSimulatedPhone('ble.notify', { id, service, characteristic, on }),
  on: (event, listener) => onPhoneEvent(`ble.${event}`, listener as never),
} satisfies Ble;
