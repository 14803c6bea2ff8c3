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
  // The library doesn't start on a phone without Bluetooth.
  const currentState = await startLibrary().then(BleManager.checkState, () => RadioState.Unsupported);
  if (currentState !== RadioState.Unknown) return stateNames[currentState];
  return new Promise(resolve => {
    const subscription = onKnownState(radioState => {
      subscription.remove();
      resolve(stateNames[radioState]);
    });
  });
}

/**
 * The app's own connections. The app sends requests only to these devices, because on an iPhone, the library never
 * answers a request to a disconnected device. The library's own list can't be used: on Android, it includes connections
 * of other apps.
 */
const connections = new Map<string, 'connected' | 'disconnecting'>();
BleManager.onDisconnectPeripheral(({ peripheral }) => void connections.delete(peripheral));

const runIfConnected = <T>(id: string, operation: () => Promise<T>): Promise<T> =>
  connections.get(id) === 'connected'
    ? normalizeErrors(operation())
    : Promise.reject(new Error(`${id} is not connected`));

async function disconnect(id: string): Promise<void> {
  if (connections.has(id)) connections.set(id, 'disconnecting');
  await normalizeErrors(BleManager.disconnect(id));
}

async function connect(id: string, { mtu, timeout }: { mtu?: number; timeout?: number }): Promise<{ mtu: number }> {
  await startLibrary();
  // If the previous connection ends only now, an iPhone reports that as a failure of the new one.
  for (let attempts = 0; connections.get(id) === 'disconnecting' && attempts < 20; attempts++) await pause(50);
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
  connections.set(id, 'connected');
  if (Platform.OS === 'ios') {
    const maxValueLength = await runIfConnected(id, () => BleManager.getMaximumWriteValueLengthForWithoutResponse(id));
    // The MTU also includes the header of a write, which has three bytes.
    return { mtu: maxValueLength + 3 };
  }
  return { mtu: mtu ? await runIfConnected(id, () => BleManager.requestMTU(id, mtu)) : 23 };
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
  disconnected: listener =>
    BleManager.onDisconnectPeripheral(event => listener({ id: event.peripheral, error: disconnectReason(event) })),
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
  isConnected: async id => connections.get(id) === 'connected',
  discoverCharacteristics: async id =>
    ((await runIfConnected(id, () => BleManager.retrieveServices(id))).characteristics ?? []).map(parseCharacteristic),
  read: async (id, service, characteristic) =>
    toBase64(await runIfConnected(id, () => BleManager.read(id, service, characteristic))),
  write: (id, service, characteristic, value, response) =>
    runIfConnected(id, () =>
      BleManager[response ? 'write' : 'writeWithoutResponse'](
        id,
        service,
        characteristic,
        Array.from(fromBase64(value)),
        maxWriteLength,
      ),
    ),
  setNotifications: (id, service, characteristic, on) =>
    runIfConnected(id, () => BleManager[on ? 'startNotification' : 'stopNotification'](id, service, characteristic)),
  on(event, listener) {
    const subscription = subscribeTo[event](listener);
    return () => subscription.remove();
  },
} satisfies Ble;
