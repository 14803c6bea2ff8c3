/** The simulated Bluetooth modules: their names, services and firmware. */
import type { SimulatedDevice } from '../types.mts';
import type { ModuleFirmware } from './types.mts';

/**
 * The characteristics of each Bluetooth service. The app writes and reads the characteristic `written`, and gets
 * notifications from the characteristic `notifies`.
 */
const services = {
  ae00: { written: 'ae10', notifies: 'ae04' },
  a7f0: { written: 'a7f1', notifies: 'a7f3' },
  a8f0: { written: 'a8f1', notifies: 'a8f3' },
};

export interface BluetoothModule {
  /** The Bluetooth address. */
  id: string;
  name: string | null;
  rssi: number;
  service?: keyof typeof services;
  /**
   * The characteristic that sends notifications. By default, the characteristic that `services` contains for this
   * service.
   */
  notifies?: string;
  /** The largest MTU that the module accepts. 512 by default. */
  mtu?: number;
  firmware: ModuleFirmware;
  /** Runs after a phone has connected to the module. */
  onLinked?: () => void;
}

export function getCharacteristics(module: BluetoothModule): { written?: string; notifies?: string } {
  if (!module.service) return {};
  const { written, notifies } = services[module.service];
  return { written, notifies: module.notifies ?? notifies };
}

/** Returns the Bluetooth address of a Wi-Fi module. It is the module's MAC address with 2 added to the last byte. */
const toBluetoothAddress = (mac: string) => {
  const last = (Number.parseInt(mac.slice(-2), 16) + 2) % 256;
  return mac.slice(0, -2) + last.toString(16).toUpperCase().padStart(2, '0');
};

/**
 * Creates the Bluetooth module of a device. With this module, the app can control the device even while the device is
 * offline.
 */
const createModuleOfDevice = (device: SimulatedDevice, index: number): BluetoothModule => ({
  id: toBluetoothAddress(device.mac),
  name: `velmorax-${device.mac.slice(-2).toLowerCase()}`,
  // The modules have different signal strengths.
  rssi: -52 - ((index * 7) % 35),
  service: 'a8f0',
  firmware(send) {
    device.transportSenders.bluetooth = text => send(Buffer.from(text));
    device.reportListeners.add(device.transportSenders.bluetooth);
    return bytes => device.receive(`APPWT${device.mac}`, bytes.toString(), 'bluetooth');
  },
  onLinked: () => device.stopRepeatingReports('bluetooth'),
});

/**
 * The name of the new module that the user can set up over Bluetooth. After the user has registered this module, a new
 * module with the same name replaces it.
 */
export const NEW_MODULE_NAME = 'velmorax-5c';

/** For modules to which the app can connect, but which never answer. */
const silentFirmware: ModuleFirmware = () => () => {};

/**
 * The names of the modules that a scan finds by default, in this order. The last entry is an id, because that module
 * has no name.
 */
export const moduleNamesInRange = [
  'velmorax-3f',
  NEW_MODULE_NAME,
  'velmorax-42',
  'Velmorax-App-08',
  'Velmorax-App-12',
  'Velmorax-App-26',
  'Living room TV',
  '5C:F3:70:8A:11:03',
];

/** Returns all simulated Bluetooth devices except the speakers, which `createSpeakers` returns. */
export const listSimulatedBluetoothDevices = (
  devices: SimulatedDevice[],
  newModuleFirmware: ModuleFirmware,
): BluetoothModule[] => [
  { id: 'A4:C1:38:00:F0:5E', name: NEW_MODULE_NAME, rssi: -58, service: 'a7f0', firmware: newModuleFirmware },
  { id: '5C:F3:70:8A:11:02', name: 'Living room TV', rssi: -80, firmware: silentFirmware },
  { id: '5C:F3:70:8A:11:03', name: null, rssi: -88, firmware: silentFirmware },
  // New devices have no category. The app can't control them over Bluetooth.
  ...devices.filter(({ category }) => category).map(createModuleOfDevice),
];
