/** What the phone must allow the app: asked for where it is missing, with the way to where the user can give it. */
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import { permissions } from '../../../platform/permissions';
import { phone } from '../../../platform/phone';
import { position } from '../../../platform/position';
import type { PermissionName } from '../../../platform/phoneWire';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { bleCentral } from '../../../shell/links/BleCentral';

/** Whether all of them are granted, after asking the user for those that are not yet. */
export const requestPermissions = async (
  permissionNames: readonly PermissionName[],
  explainFirst?: () => Promise<boolean>,
): Promise<boolean> =>
  !permissionNames.length ||
  (await permissions.ask(permissionNames, explainFirst)).every(answer => answer === 'granted');

let pendingRequest: Promise<unknown> | undefined;

/** For a search that runs anyway: it needs no answer. */
export function requestBluetoothPermission(): void {
  pendingRequest ??= permissions
    .ask(['bluetooth'], explainBluetooth)
    .catch(() => undefined)
    .finally(() => (pendingRequest = undefined));
}

const explainBluetooth = (): Promise<boolean> =>
  new Promise(resolve => {
    const requestText = t('LANYAPEIWANG连接蓝牙权限申请');
    alert(requestText, requestText, [
      { text: t('LANYAPEIWANG稍后咨询我'), onPress: () => resolve(false) },
      { text: t('LANYAPEIWANG取消'), onPress: () => resolve(false) },
      { text: t('LANYAPEIWANG确认'), onPress: () => resolve(true) },
    ]);
  });

/** An older Android takes the search for one for the phone's place. */
export const bluetoothNeedsLocation = (requiredPermissions: readonly PermissionName[] = permissions.forBluetooth) =>
  requiredPermissions.includes('location');

/** With the location off, such a phone searches and finds nothing: then the user is told, and this gives false. */
export async function ensureLocationForBluetooth(): Promise<boolean> {
  if (!bluetoothNeedsLocation() || (await position.available())) return true;
  if (!(await requestPermissions(['location']))) return false;
  // A search that began before the user's yes would go on finding nothing.
  bleCentral.renewScan();
  if (await position.available()) return true;
  alert(t('WODESHEBEI提醒'), t('请先打开位置信息'), [
    { text: t('WODESHEBEI取消') },
    { text: t('WODESHEBEI立即设置'), onPress: () => openNetworkSettings('location') },
  ]);
  return false;
}

export const openAppSettings = (): void =>
  void phone.open('app-settings:').catch((error: unknown) => console.log('error', error));
