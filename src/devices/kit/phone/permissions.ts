/** Asks the user for permissions, and opens the settings where they can be granted. */
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import { permissions } from '../../../platform/permissions';
import { phone } from '../../../platform/phone';
import { position } from '../../../platform/position';
import type { PermissionName } from '../../../platform/phoneProtocol';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { bleCentral } from '../../../shell/links/BleCentral';

/**
 * Asks for the permissions that are missing. Resolves to whether all are granted. For `explainFirst`, see
 * `Permissions`.
 */
export async function requestPermissions(
  permissionNames: readonly PermissionName[],
  explainFirst?: () => Promise<boolean>,
): Promise<boolean> {
  if (!permissionNames.length) return true;
  const answers = await permissions.request(permissionNames, explainFirst);
  return answers.every(answer => answer === 'granted');
}

let pendingRequest: Promise<unknown> | undefined;

/**
 * Asks for the Bluetooth permission, but doesn't wait for the user's answer. For a search that starts without the
 * permission.
 */
export function promptForBluetoothPermission(): void {
  if (pendingRequest) return;
  pendingRequest = permissions
    .request(['bluetooth'], explainBluetoothPermission)
    .catch(() => undefined)
    .finally(() => (pendingRequest = undefined));
}

/** Explains why the app needs the permission. Resolves to whether the user wants to continue. */
const explainBluetoothPermission = (): Promise<boolean> =>
  new Promise(resolve => {
    const requestText = t('LANYAPEIWANG连接蓝牙权限申请');
    alert(requestText, requestText, [
      { text: t('LANYAPEIWANG稍后咨询我'), onPress: () => resolve(false) },
      { text: t('LANYAPEIWANG取消'), onPress: () => resolve(false) },
      { text: t('LANYAPEIWANG确认'), onPress: () => resolve(true) },
    ]);
  });

/** Whether the phone needs the location permission for a Bluetooth search. Older Android versions do. */
export const bluetoothNeedsLocation = (requiredPermissions: readonly PermissionName[] = permissions.forBluetooth) =>
  requiredPermissions.includes('location');

/** Resolves to whether the phone's location is available. If not, asks the user to switch it on. */
export async function ensureLocationIsOn(): Promise<boolean> {
  if (await position.isAvailable()) return true;
  alert(t('WODESHEBEI提醒'), t('请先打开位置信息'), [
    { text: t('WODESHEBEI取消') },
    { text: t('WODESHEBEI立即设置'), onPress: () => openNetworkSettings('location') },
  ]);
  return false;
}

/**
 * Resolves to whether the phone's location settings allow a Bluetooth search. Phones that need the location permission
 * only find Bluetooth devices while their location is switched on. If it is off, asks the user to switch it on.
 */
export async function ensureLocationForBluetooth(): Promise<boolean> {
  if (!bluetoothNeedsLocation() || (await position.isAvailable())) return true;
  if (!(await requestPermissions(['location']))) return false;
  // A search that started before the permission was granted would still find nothing.
  bleCentral.restartScan();
  return ensureLocationIsOn();
}

export const openAppSettings = (): void =>
  void phone.openUrl('app-settings:').catch((error: unknown) => console.log('error', error));
