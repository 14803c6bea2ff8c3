/** The phone's one Bluetooth radio. */
import { Platform } from 'react-native';
import BleManager, {
  type BleDisconnectPeripheralEvent,
  BleState as RadioState,
  type Characteristic,
} from 'react-native-ble-manager';

import { fromBase64, toBase64 } from './base64';
import type { Ble, BleEvents } from './ble';
import type { BleCharacteristic } from './phoneWire';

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

/** The library fails with bare texts. */
const asked = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error: unknown) => {
    throw error instanceof Error ? error : new Error(String(error));
  });

let starting: Promise<void> | undefined;
const start = () => (starting ??= asked(BleManager.start({ showAlert: false })));

/** An iPhone's radio does not know its own state right after the start. */
const firstStateWithin = 2000;
async function state(): Promise<BleEvents['state']> {
  await start();
  const now = await BleManager.checkState();
  if (now !== RadioState.Unknown) return states[now];
  return new Promise(resolve => {
    const settle = (known: RadioState) => {
      subscription.remove();
      clearTimeout(timer);
      resolve(states[known]);
    };
    const subscription = BleManager.onDidUpdateState(event => settle(event.state));
    const timer = setTimeout(() => settle(RadioState.Unknown), firstStateWithin);
  });
}

async function connect(id: string, { mtu, timeout }: { mtu?: number; timeout?: number }): Promise<{ mtu: number }> {
  await start();
  let timer: ReturnType<typeof setTimeout> | undefined;
  // The library's own connect never gives up; ending the link makes it fail.
  if (timeout) timer = setTimeout(() => void BleManager.disconnect(id).catch(() => undefined), timeout);
  await asked(BleManager.connect(id)).finally(() => clearTimeout(timer));
  if (Platform.OS === 'ios') return { mtu: (await BleManager.getMaximumWriteValueLengthForWithoutResponse(id)) + 3 };
  return { mtu: mtu ? await asked(BleManager.requestMTU(id, mtu)) : 23 };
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
  state: tell => BleManager.onDidUpdateState(event => tell(states[event.state])),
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
    await asked(BleManager.scan({ serviceUUIDs: [], allowDuplicates: true }));
  },
  stopScan: () => asked(BleManager.stopScan()),
  connect,
  disconnect: id => asked(BleManager.disconnect(id)),
  isConnected: async id => {
    await start();
    return asked(BleManager.isPeripheralConnected(id));
  },
  discover: async id => ((await asked(BleManager.retrieveServices(id))).characteristics ?? []).map(described),
  read: async (id, service, characteristic) => toBase64(await asked(BleManager.read(id, service, characteristic))),
  write: (id, service, characteristic, value, response) =>
    asked(
      BleManager[response ? 'write' : 'writeWithoutResponse'](
        id,
        service,
        characteristic,
        Array.from(fromBase64(value)),
        longest,
      ),
    ),
  notify: (id, service, characteristic, on) =>
    asked(BleManager[on ? 'startNotification' : 'stopNotification'](id, service, characteristic)),
  on(event, listener) {
    const subscription = events[event](listener);
    return () => subscription.remove();
  },
} satisfies Ble;
