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
import { limit, pause } from '../waiting';

const states: Record<RadioState, BleEvents['state']> = {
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
const full = (uuid: string) => (uuid.length === 4 ? `0000${uuid}-0000-1000-8000-00805f9b34fb` : uuid).toLowerCase();

/** The library fails with bare texts, on an iPhone also with records. */
const asked = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error: unknown) => {
    throw error instanceof Error ? error : new Error((error as { message?: string }).message ?? String(error));
  });

let starting: Promise<void> | undefined;
const start = () => (starting ??= asked(BleManager.start({ showAlert: false })));

/** An iPhone's radio does not know its own state right after the start. */
const firstStateWithin = 2000;
const onState = (tell: (state: RadioState) => void) =>
  BleManager.onDidUpdateState(event => {
    if (event.state !== RadioState.Unknown) tell(event.state);
  });

async function state(): Promise<BleEvents['state']> {
  // It does not start on a phone without Bluetooth.
  const now = await start().then(BleManager.checkState, () => RadioState.Unsupported);
  if (now !== RadioState.Unknown) return states[now];
  return new Promise(resolve => {
    const settle = (known: RadioState) => {
      subscription.remove();
      stopLimit();
      resolve(states[known]);
    };
    const subscription = onState(settle);
    const stopLimit = limit(firstStateWithin, () => settle(RadioState.Unknown));
  });
}

/**
 * The app's own links. The library counts other apps' links too on Android, and on an iPhone it never answers what is
 * asked of a device that has gone.
 */
const links = new Map<string, 'up' | 'ending'>();
BleManager.onDisconnectPeripheral(({ peripheral }) => void links.delete(peripheral));

const linked = <T>(id: string, ask: () => Promise<T>): Promise<T> =>
  links.get(id) === 'up' ? asked(ask()) : Promise.reject(new Error(`${id} is not connected`));

async function disconnect(id: string): Promise<void> {
  if (links.has(id)) links.set(id, 'ending');
  await asked(BleManager.disconnect(id));
}

async function connect(id: string, { mtu, timeout }: { mtu?: number; timeout?: number }): Promise<{ mtu: number }> {
  await start();
  // An iPhone takes the end of the last link for the failure of a new one.
  for (let tries = 0; links.get(id) === 'ending' && tries < 20; tries++) await pause(50);
  let stopLimit: (() => void) | undefined;
  // The library itself never gives up.
  const late = new Promise<never>((_, reject) => {
    if (!timeout) return;
    stopLimit = limit(timeout, () => {
      disconnect(id).catch(() => undefined);
      reject(new Error(`${id} did not answer in time`));
    });
  });
  await Promise.race([asked(BleManager.connect(id)), late]).finally(stopLimit);
  links.set(id, 'up');
  if (Platform.OS === 'ios')
    return { mtu: (await linked(id, () => BleManager.getMaximumWriteValueLengthForWithoutResponse(id))) + 3 };
  return { mtu: mtu ? await linked(id, () => BleManager.requestMTU(id, mtu)) : 23 };
}

const described = ({ service, characteristic, properties }: Characteristic): BleCharacteristic => ({
  service: full(service),
  uuid: full(characteristic),
  isReadable: Boolean(properties.Read),
  isWritableWithResponse: Boolean(properties.Write),
  isWritableWithoutResponse: Boolean(properties.WriteWithoutResponse),
  isNotifiable: Boolean(properties.Notify),
});

const reason = ({ status, code, domain }: BleDisconnectPeripheralEvent): string | undefined =>
  status || code ? `${domain ?? 'status'} ${status ?? code}` : undefined;

/** One text or frame is one write, as long as the link allows. */
const longest = 512;

const events: { [E in keyof BleEvents]: (listener: (data: BleEvents[E]) => void) => { remove(): void } } = {
  state: tell => onState(now => tell(states[now])),
  seen: tell =>
    BleManager.onDiscoverPeripheral(({ id, name, rssi, advertising }) =>
      tell({ id, name: name ?? null, localName: advertising.localName ?? null, rssi }),
    ),
  disconnected: tell =>
    BleManager.onDisconnectPeripheral(event => tell({ id: event.peripheral, error: reason(event) })),
  value: tell =>
    BleManager.onDidUpdateValueForCharacteristic(({ peripheral, service, characteristic, value }) =>
      tell({ id: peripheral, service: full(service), characteristic: full(characteristic), value: toBase64(value) }),
    ),
};

export const ble = {
  state,
  async scan() {
    // With the radio off Android's side never answers.
    const now = await state();
    if (now !== 'PoweredOn') throw new Error(`Bluetooth: ${now}`);
    // In the library's own mode Android listens a tenth of the time.
    await asked(BleManager.scan({ serviceUUIDs: [], allowDuplicates: true, scanMode: BleScanMode.LowLatency }));
  },
  stopScan: () => asked(BleManager.stopScan()),
  connect,
  disconnect,
  isConnected: async id => links.get(id) === 'up',
  discover: async id =>
    ((await linked(id, () => BleManager.retrieveServices(id))).characteristics ?? []).map(described),
  read: async (id, service, characteristic) =>
    toBase64(await linked(id, () => BleManager.read(id, service, characteristic))),
  write: (id, service, characteristic, value, response) =>
    linked(id, () =>
      BleManager[response ? 'write' : 'writeWithoutResponse'](
        id,
        service,
        characteristic,
        Array.from(fromBase64(value)),
        longest,
      ),
    ),
  notify: (id, service, characteristic, on) =>
    linked(id, () => BleManager[on ? 'startNotification' : 'stopNotification'](id, service, characteristic)),
  on(event, listener) {
    const subscription = events[event](listener);
    return () => subscription.remove();
  },
} satisfies Ble;
