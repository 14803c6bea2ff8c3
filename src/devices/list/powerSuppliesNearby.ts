/** Looks once over Bluetooth for the power supplies nearby: their tiles show that they can be reached without a network. */
import type { Screen } from '../../navigation/Screen';
import { BleModuleDianYuan } from '../../shell/links/ble';
import type { SettingsQuestion } from '../kit/phone/SettingsQuestion';
import { live } from './live';

const scanTime = 10_000;

export async function startBluetoothScan(screen: Screen, question: SettingsQuestion): Promise<void> {
  if (!(await question.requestBluetoothPermissions()) || !screen.isOpen) return;
  try {
    scanForBluetoothDevices(screen);
  } catch (error) {
    console.log('蓝牙扫描出错:', error);
  }
}

/** A module's name is the brand, "-" and the last byte of its MAC. */
const suffixOf = (name: string): string | undefined => name.split('-')[1]?.toUpperCase();

function scanForBluetoothDevices(screen: Screen): void {
  const { manager, deviceMap, isScaning } = BleModuleDianYuan;
  if (isScaning) return;
  const found = new Map<string, string>();
  const add = (suffix: string, id: string) => {
    if (found.has(suffix)) return;
    found.set(suffix, id);
    live.found(found);
  };
  live.found(found);
  // A module that is connected no longer advertises.
  for (const [name, id] of deviceMap)
    manager
      .isConnected(id)
      .then(connected => connected && add(suffixOf(name) ?? name, id))
      .catch((error: unknown) => console.log('获取设备失败:', error));
  const scan = manager.scan(device => {
    if (device instanceof Error || !/[Vv]elm/.test(device.name ?? '')) return;
    const suffix = suffixOf(device.name!);
    if (suffix === undefined) return;
    deviceMap.set(`velmorax-${suffix}`, device.id);
    add(suffix, device.id);
  });
  const stop = screen.own(() => scan.remove());
  screen.later(scanTime, stop);
}
