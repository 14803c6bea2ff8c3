/** The phone's one Bluetooth radio. */
import { Platform } from 'react-native';
import BleManager, {
  type BleDisconnectPeripheralEvent,
  BleScanMode,
  BleState as RadioState,
  type Characteristic,
} from 'react-native-ble-manager';

import { fromBase64, toBase64 } from '../base64';
import type { Ble, BleEvents } from './ble';
import type { BleCharacteristic } from '../phoneWire';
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

/** The library shortens UUIDs that belong to the Bluetooth base, each phone in its own letter case. */
const expandUuid = (uuid: string) =>
  (uuid.length === 4 ? `0000${uuid}-0000-1000-8000-00805f9b34fb` : uuid).toLowerCase();

/** The library fails with bare texts, on an iPhone also with records. */
const withErrorObject = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error: unknown) => {
    throw error instanceof Error ? error : new Error((error as { message?: string }).message ?? String(error));
  });

let startPromise: Promise<void> | undefined;
const start = () => (startPromise ??= withErrorObject(BleManager.start({ showAlert: false })));

/** An iPhone's radio does not know its own state right after the start. */
const firstStateTimeout = 2000;
const onKnownState = (listener: (state: RadioState) => void) =>
  BleManager.onDidUpdateState(event => {
    if (event.state !== RadioState.Unknown) listener(event.state);
  });

async function state(): Promise<BleEvents['state']> {
  // It does not start on a phone without Bluetooth.
  const currentState = await start().then(BleManager.checkState, () => RadioState.Unsupported);
  if (currentState !== RadioState.Unknown) return stateNames[currentState];
  return new Promise(resolve => {
    const finish = (radioState: RadioState) => {
      subscription.remove();
      stopTimeout();
      resolve(stateNames[radioState]);
    };
    const subscription = onKnownState(finish);
    const stopTimeout = startTimeout(firstStateTimeout, () => finish(RadioState.Unknown));
  });
}

/**
 * The app's own links. The library counts other apps' links too on Android, and on an iPhone it never answers what is
 * asked of a device that has gone.
 */
const connections = new Map<string, 'up' | 'ending'>();
BleManager.onDisconnectPeripheral(({ peripheral }) => void connections.delete(peripheral));

const ifConnected = <T>(id: string, operation: () => Promise<T>): Promise<T> =>
  connections.get(id) === 'up' ? withErrorObject(operation()) : Promise.reject(new Error(`${id} is not connected`));

async function disconnect(id: string): Promise<void> {
  if (connections.has(id)) connections.set(id, 'ending');
  await withErrorObject(BleManager.disconnect(id));
}

async function connect(id: string, { mtu, timeout }: { mtu?: number; timeout?: number }): Promise<{ mtu: number }> {
  await start();
  // An iPhone takes the end of the last link for the failure of a new one.
  for (let attempts = 0; connections.get(id) === 'ending' && attempts < 20; attempts++) await pause(50);
  let stopTimeout: (() => void) | undefined;
  // The library itself never gives up.
  const timedOut = new Promise<never>((_, reject) => {
    if (!timeout) return;
    stopTimeout = startTimeout(timeout, () => {
      disconnect(id).catch(() => undefined);
      reject(new Error(`${id} did not answer in time`));
    });
  });
  await Promise.race([withErrorObject(BleManager.connect(id)), timedOut]).finally(stopTimeout);
  connections.set(id, 'up');
  if (Platform.OS === 'ios')
    return { mtu: (await ifConnected(id, () => BleManager.getMaximumWriteValueLengthForWithoutResponse(id))) + 3 };
  return { mtu: mtu ? await ifConnected(id, () => BleManager.requestMTU(id, mtu)) : 23 };
}

const parseCharacteristic = ({ service, characteristic, properties }: Characteristic): BleCharacteristic => ({
  service: expandUuid(service),
  uuid: expandUuid(characteristic),
  isReadable: Boolean(properties.Read),
  isWritableWithResponse: Boolean(properties.Write),
  isWritableWithoutResponse: Boolean(properties.WriteWithoutResponse),
  isNotifiable: Boolean(properties.Notify),
});

const disconnectReason = ({ status, code, domain }: BleDisconnectPeripheralEvent): string | undefined =>
  status || code ? `${domain ?? 'status'} ${status ?? code}` : undefined;

/** One text or frame is one write, as long as the link allows. */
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
  state,
  async scan() {
    // With the radio off Android's side never answers.
    const currentState = await state();
    if (currentState !== 'PoweredOn') throw new Error(`Bluetooth: ${currentState}`);
    // In the library's own mode Android listens a tenth of the time.
    await withErrorObject(
      BleManager.scan({ serviceUUIDs: [], allowDuplicates: true, scanMode: BleScanMode.LowLatency }),
    );
  },
  stopScan: () => withErrorObject(BleManager.stopScan()),
  connect,
  disconnect,
  isConnected: async id => connections.get(id) === 'up',
  discover: async id =>
    ((await ifConnected(id, () => BleManager.retrieveServices(id))).characteristics ?? []).map(parseCharacteristic),
  read: async (id, service, characteristic) =>
    toBase64(await ifConnected(id, () => BleManager.read(id, service, characteristic))),
  write: (id, service, characteristic, value, response) =>
    ifConnected(id, () =>
      BleManager[response ? 'write' : 'writeWithoutResponse'](
        id,
        service,
        characteristic,
        Array.from(fromBase64(value)),
        maxWriteLength,
      ),
    ),
  notify: (id, service, characteristic, on) =>
    ifConnected(id, () => BleManager[on ? 'startNotification' : 'stopNotification'](id, service, characteristic)),
  on(event, listener) {
    const subscription = subscribeTo[event](listener);
    return () => subscription.remove();
  },
} satisfies Ble;
