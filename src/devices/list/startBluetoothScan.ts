/**
 * Searches for power supplies in Bluetooth range. Their tiles then show that the phone can reach them without a
 * network.
 */
import type { Screen } from '../../navigation/Screen';
import { BleModuleDianYuan } from '../../shell/links/BleModule';
import type { PhoneSettingsPrompt } from '../kit/phone/PhoneSettingsPrompt';
import { liveDevices } from './liveDevices';

/** How long the app scans for nearby devices, in ms. */
const scanDuration = 10_000;

export async function startBluetoothScan(screen: Screen, phoneSettingsPrompt: PhoneSettingsPrompt): Promise<void> {
  const isAllowed = await phoneSettingsPrompt.requestBluetoothPermissions();
  if (!isAllowed || !screen.isOpen) return;
  try {
    scanForBluetoothDevices(screen);
  } catch (error) {
    console.log('蓝牙扫描出错:', error);
  }
}

/** The Bluetooth name of a module consists of the brand, "-" and the last byte of its MAC address. */
const parseMacSuffix = (name: string): string | undefined => name.split('-')[1]?.toUpperCase();

function scanForBluetoothDevices(screen: Screen): void {
  const { manager, deviceMap, isScaning } = BleModuleDianYuan;
  if (isScaning) return;
  const foundModules = new Map<string, string>();
  const addModule = (suffix: string, id: string) => {
    if (foundModules.has(suffix)) return;
    foundModules.set(suffix, id);
    liveDevices.setModulesInRange(foundModules);
  };
  liveDevices.setModulesInRange(foundModules);
  const addIfConnected = async (name: string, id: string) => {
    const isConnected = await manager.isConnected(id);
    if (isConnected) addModule(parseMacSuffix(name) ?? name, id);
  };
  // The scan doesn't find modules that are connected already.
  for (const [name, id] of deviceMap)
    addIfConnected(name, id).catch((error: unknown) => console.log('获取设备失败:', error));
  const scan = manager.scan(device => {
    if (device instanceof Error || !/[Vv]elm/.test(device.name ?? '')) return;
    const suffix = parseMacSuffix(device.name!);
    if (suffix === undefined) return;
    deviceMap.set(`velmorax-${suffix}`, device.id);
    addModule(suffix, device.id);
  });
  const stop = screen.addCleanup(() => scan.remove());
  screen.runAfter(scanDuration, stop);
}
