/** The Bluetooth modules that can be near the phone: how they call themselves, what they offer and what is inside. */
import type { VirtualDevice } from '../types.mts';
import type { ModuleFirmware } from './types.mts';

/** The characteristics of each service: one is written and read, one notifies. */
const services = {
  ae00: { written: 'ae10', notifies: 'ae04' },
  a7f0: { written: 'a7f1', notifies: 'a7f3' },
  a8f0: { written: 'a8f1', notifies: 'a8f3' },
};

export interface BluetoothModule {
  /** Its Bluetooth address. */
  id: string;
  name: string | null;
  rssi: number;
  service?: keyof typeof services;
  /** Where it notifies, when not where its service usually does. */
  notifies?: string;
  /** The largest MTU that it agrees to, when that is less than any phone's. */
  mtu?: number;
  firmware: ModuleFirmware;
  /** A phone has made a new link to it. */
  onLinked?: () => void;
}

export const characteristics = ({ service, notifies }: BluetoothModule): { written?: string; notifies?: string } =>
  service ? { ...services[service], ...(notifies && { notifies }) } : {};

/** The Wi-Fi module's own Bluetooth address lies two above the one it is known by. */
const toBluetoothAddress = (mac: string) => {
  const last = (Number.parseInt(mac.slice(-2), 16) + 2) % 256;
  return mac.slice(0, -2) + last.toString(16).toUpperCase().padStart(2, '0');
};

/** A device of the account, spoken to directly. */
const toBluetoothModule = (device: VirtualDevice, i: number): BluetoothModule => ({
  id: toBluetoothAddress(device.mac),
  name: `velmorax-${device.mac.slice(-2).toLowerCase()}`,
  rssi: -52 - ((i * 7) % 35),
  service: 'a8f0',
  firmware(send) {
    device.transportSenders.bluetooth = text => send(Buffer.from(text));
    device.reportListeners.add(device.transportSenders.bluetooth);
    return bytes => device.receive(`APPWT${device.mac}`, bytes.toString(), 'bluetooth');
  },
  onLinked: () => device.resetTransport('bluetooth'),
});

/** The name of whichever new module waits to be set up over Bluetooth. */
export const NEW_MODULE_NAME = 'velmorax-5c';

const unknownFirmware: ModuleFirmware = () => () => {};

/** In the order in which a scan meets them. A nameless one goes by its id. */
export const modulesInRange = [
  'velmorax-3f',
  NEW_MODULE_NAME,
  'velmorax-42',
  'Velmorax-App-08',
  'Velmorax-App-12',
  'Velmorax-App-26',
  'Living room TV',
  '5C:F3:70:8A:11:03',
];

export const createModules = (devices: VirtualDevice[], newModuleFirmware: ModuleFirmware): BluetoothModule[] => [
  { id: 'A4:C1:38:00:F0:5E', name: NEW_MODULE_NAME, rssi: -58, service: 'a7f0', firmware: newModuleFirmware },
  { id: '5C:F3:70:8A:11:02', name: 'Living room TV', rssi: -80, firmware: unknownFirmware },
  { id: '5C:F3:70:8A:11:03', name: null, rssi: -88, firmware: unknownFirmware },
  ...devices.filter(({ category }) => category).map(toBluetoothModule),
];
