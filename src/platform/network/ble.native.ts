/** The phone's Bluetooth radio. */
import { Platform } from 'react-native';
import BleManager, {
  type BleDisconnectPeripheralEvent,
  BleScanMode,
  BleState as RadioState,
  type Characteristic,
} from 'react-native-ble-manager';

import { fromBase64, toBase64 } from '../base64';
import type { Ble, BleEvents } from './ble';
import type { BleCharacteristic } from '../phoneProtocol';
import { startTimeout, pause } from '../timers';

const stateNames: Record<RadioState, BleEvents['state']> = {
  [RadioState.On]: 'PoweredOn',
  [RadioState.Off]: 'PoweredOff',
  [RadioState.TurningOff]: 'PoweredOff',
  [RadioState.TurningOn]: 'Unknown',
  [RadioState.Unauthorized]: 'Unauthorized',
  [RadioState.Unsupported]: 'Unsupported',
  [RadioState.Resetting]: 'Unknown',
  [RadioState.Unknown]: 'Unknown',
};

/**
 * The library shortens standard UUIDs to four digits, and their letter case depends on the phone. Returns the full UUID
 * in lower case.
 */
const expandUuid = (uuid: string) =>
  (uuid.length === 4 ? `0000${uuid}-0000-1000-8000-00805f9b34fb` : uuid).toLowerCase();

/**
 * Returns the four digits of a standard UUID, and any other UUID unchanged. The library accepts this form on all
 * phones. iPhones themselves list standard UUIDs with four digits.
 */
const shortenUuid = (uuid: string) => /^0000(.{4})-0000-1000-8000-00805f9b34fb$/i.exec(uuid)?.[1] ?? uuid;

/** The library rejects with plain texts, and on an iPhone also with plain objects. Rejects with an `Error` instead. */
const normalizeErrors = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error: unknown) => {
    throw error instanceof Error ? error : new Error((error as { message?: string }).message ?? String(error));
  });

let startPromise: Promise<void> | undefined;
function startLibrary(): Promise<void> {
  startPromise ??= normalizeErrors(BleManager.start({ showAlert: false }));
  return startPromise;
}

const onKnownState = (listener: (state: RadioState) => void) =>
  BleManager.onDidUpdateState(event => {
    if (event.state !== RadioState.Unknown) listener(event.state);
  });

/**
 * Waits while the state of the radio is unknown. An iPhone reports it only after the user has answered whether the app
 * may use Bluetooth.
 */
async function getState(): Promise<BleEvents['state']> {
  let subscription: { remove(): void } | undefined;
  // Listen before asking: an iPhone may report the state just before its answer "unknown" arrives.
  const knownState = new Promise<RadioState>(resolve => {
    subscription = onKnownState(resolve);
  });
  // The library doesn't start on a phone without Bluetooth.
  const currentState = await startLibrary().then(BleManager.checkState, () => RadioState.Unsupported);
  const state = currentState === RadioState.Unknown ? await knownState : currentState;
  subscription?.remove();
  return stateNames[state];
}

interface Connection {
  /** Whether the app itself has ended the connection. The library reports the end a moment later. */
  isEnding: boolean;
  /** For each request without an answer: the function that rejects it. */
  pendingRequests: Set<(error: Error) => void>;
}

/**
 * The app's own connections. The app sends requests only to these devices, because on an iPhone, the library never
 * answers a request to a disconnected device. The library's own list can't be used: on Android, it includes connections
 * of other apps.
 */
const connections = new Map<string, Connection>();
const disconnectListeners = new Set<(event: BleEvents['disconnected']) => void>();
const isConnected = (id: string) => connections.get(id)?.isEnding === false;
const createNotConnectedError = (id: string) => new Error(`${id} is not connected`);

BleManager.onDisconnectPeripheral(event => {
  const id = event.peripheral;
  const connection = connections.get(id);
  connections.delete(id);
  // On Android, the library only answers the request that the device is working on, not those that wait behind it.
  connection?.pendingRequests.forEach(reject => reject(createNotConnectedError(id)));
  // If the user switches Bluetooth off, the phone gives no reason.
  const isUnexpected = connection?.isEnding === false;
  const error = disconnectReason(event) ?? (isUnexpected ? 'disconnected by the phone' : undefined);
  disconnectListeners.forEach(listener => listener({ id, error }));
});

/** Rejects if the device isn't connected, or if it disconnects before the operation has finished. */
function runIfConnected<T>(id: string, operation: () => Promise<T>): Promise<T> {
  const connection = connections.get(id);
  if (!connection || connection.isEnding) return Promise.reject(createNotConnectedError(id));
  const { pendingRequests } = connection;
  return new Promise<T>((resolve, reject) => {
    pendingRequests.add(reject);
    normalizeErrors(operation())
      .then(resolve, reject)
      .finally(() => pendingRequests.delete(reject));
  });
}

async function disconnect(id: string): Promise<void> {
  const connection = connections.get(id);
  if (connection) connection.isEnding = true;
  await normalizeErrors(BleManager.disconnect(id));
}

/** The MTU of a connection that hasn't negotiated another one, in bytes. */
const defaultMtu = 23;

async function requestMtu(id: string, mtu: number): Promise<number> {
  try {
    return await runIfConnected(id, () => BleManager.requestMTU(id, mtu));
  } catch (error) {
    // The device may have rejected the larger MTU. But a lost connection causes the same error, and the phone reports
    // the loss only a moment later.
    await pause(50);
    if (!isConnected(id)) throw error;
    return defaultMtu;
  }
}

async function connect(id: string, { mtu, timeout }: { mtu?: number; timeout?: number }): Promise<{ mtu: number }> {
  await startLibrary();
  // If the previous connection ends only now, an iPhone reports that as a failure of the new one.
  for (let attempts = 0; connections.get(id)?.isEnding && attempts < 20; attempts++) await pause(50);
  let stopTimeout: (() => void) | undefined;
  // The library has no timeout.
  const timedOut = new Promise<never>((_, reject) => {
    if (!timeout) return;
    stopTimeout = startTimeout(timeout, () => {
      disconnect(id).catch(() => undefined);
      reject(new Error(`${id} did not answer in time`));
    });
  });
  await Promise.race([normalizeErrors(BleManager.connect(id)), timedOut]).finally(stopTimeout);
  if (!isConnected(id)) connections.set(id, { isEnding: false, pendingRequests: new Set() });
  // An iPhone negotiates the MTU by itself, and splits writes that are longer. Don't ask it for the longest write:
  // until the services are known, it says 20 bytes. The MTU also includes the header of a write, which has three bytes.
  if (Platform.OS === 'ios') return { mtu: maxWriteLength + 3 };
  return { mtu: mtu ? await requestMtu(id, mtu) : defaultMtu };
}

const parseCharacteristic = ({ service, characteristic, properties }: Characteristic): BleCharacteristic => ({
  service: expandUuid(service),
  uuid: expandUuid(characteristic),
  isReadable: Boolean(properties.Read),
  isWritableWithResponse: Boolean(properties.Write),
  isWritableWithoutResponse: Boolean(properties.WriteWithoutResponse),
  isNotifiable: Boolean(properties.Notify),
});

/** Android reports a `status`, and an iPhone a `domain` and a `code`. */
const disconnectReason = ({ status, code, domain }: BleDisconnectPeripheralEvent): string | undefined =>
  status || code ? `${domain ?? 'status'} ${status ?? code}` : undefined;

/**
 * The length up to which the library sends a value in a single write, in bytes. It splits longer values, but a device
 * expects each message in a single write. 512 is the most that Bluetooth allows.
 */
const maxWriteLength = 512;

const subscribeTo: { [E in keyof BleEvents]: (listener: (data: BleEvents[E]) => void) => { remove(): void } } = {
  state: listener => onKnownState(radioState => listener(stateNames[radioState])),
  seen: listener =>
    BleManager.onDiscoverPeripheral(({ id, name, rssi, advertising }) =>
      listener({ id, name: name ?? null, localName: advertising.localName ?? null, rssi }),
    ),
  disconnected(listener) {
    disconnectListeners.add(listener);
    return { remove: () => disconnectListeners.delete(listener) };
  },
  value: listener =>
    BleManager.onDidUpdateValueForCharacteristic(({ peripheral, service, characteristic, value }) =>
      listener({
        id: peripheral,
        service: expandUuid(service),
        characteristic: expandUuid(characteristic),
        value: toBase64(value),
      }),
    ),
};

/**
 * Switches notifications on. On an iPhone, the library reports success even if the device has rejected this. Only the
 * event `onDidUpdateNotificationStateFor`, which comes first, contains the error.
 */
async function startNotifications(id: string, service: string, characteristic: string): Promise<void> {
  let failure: string | undefined;
  const subscription =
    Platform.OS === 'ios'
      ? BleManager.onDidUpdateNotificationStateFor(event => {
          const isOfThisRequest = event.peripheral === id && expandUuid(event.characteristic) === characteristic;
          if (isOfThisRequest && event.domain) failure = `${event.domain} ${event.code}`;
        })
      : undefined;
  try {
    await BleManager.startNotification(id, shortenUuid(service), shortenUuid(characteristic));
  } finally {
    subscription?.remove();
  }
  if (failure) throw new Error(failure);
}

export const ble = {
  getState,
  async scan() {
    // On Android, the library's `scan` never finishes while Bluetooth is off.
    const currentState = await getState();
    if (currentState !== 'PoweredOn') throw new Error(`Bluetooth: ${currentState}`);
    // In the library's default mode, Android scans only a tenth of the time.
    await normalizeErrors(
      BleManager.scan({ serviceUUIDs: [], allowDuplicates: true, scanMode: BleScanMode.LowLatency }),
    );
  },
  stopScan: () => normalizeErrors(BleManager.stopScan()),
  connect,
  disconnect,
  isConnected: async id => isConnected(id),
  async discoverCharacteristics(id) {
    const { characteristics } = await runIfConnected(id, () => BleManager.retrieveServices(id));
    return (characteristics ?? []).map(parseCharacteristic);
  },
  read: async (id, service, characteristic) =>
    toBase64(await runIfConnected(id, () => BleManager.read(id, shortenUuid(service), shortenUuid(characteristic)))),
  write(id, service, characteristic, value, response) {
    const method = response ? 'write' : 'writeWithoutResponse';
    return runIfConnected(id, () => {
      const bytes = Array.from(fromBase64(value));
      return BleManager[method](id, shortenUuid(service), shortenUuid(characteristic), bytes, maxWriteLength);
    });
  },
  setNotifications: (id, service, characteristic, on) =>
    runIfConnected(id, () =>
      on
        ? startNotifications(id, service, characteristic)
        : BleManager.stopNotification(id, shortenUuid(service), shortenUuid(characteristic)),
    ),
  on(event, listener) {
    const subscription = subscribeTo[event](listener);
    return () => subscription.remove();
  },
} satisfies Ble;
