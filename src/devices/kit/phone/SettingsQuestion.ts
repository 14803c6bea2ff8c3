/** Asks the phone for a permission or a radio, and where the user must act, offers the way to the phone's settings. */
import { watched } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import { openNetworkSettings } from '../../../platform/network/networkSettings';
import { permissions } from '../../../platform/permissions';
import { phone } from '../../../platform/phone';
import { position } from '../../../platform/position';
import type { PermissionName } from '../../../platform/phoneWire';
import { alert } from '../../../shell/alerts';
import { chinese, t } from '../../../shell/i18n';
import { bleCentral } from '../../../shell/links/bleCentral';

/** Whether all of them are granted, after asking the user for those that are not yet. */
export const isGranted = async (names: readonly PermissionName[]): Promise<boolean> =>
  !names.length || (await permissions.ask(names)).every(answer => answer === 'granted');

let asking: Promise<unknown> | undefined;

/** For a search that runs anyway: it needs no answer. */
export function askForBluetooth(): void {
  asking ??= permissions
    .ask(['bluetooth'], explainBluetooth)
    .catch(() => undefined)
    .finally(() => (asking = undefined));
}

const explainBluetooth = (): Promise<boolean> =>
  new Promise(resolve => {
    const application = t('LANYAPEIWANG连接蓝牙权限申请');
    alert(application, application, [
      { text: t('LANYAPEIWANG稍后咨询我'), onPress: () => resolve(false) },
      { text: t('LANYAPEIWANG取消'), onPress: () => resolve(false) },
      { text: t('LANYAPEIWANG确认'), onPress: () => resolve(true) },
    ]);
  });

/** An older Android takes the search for one for the phone's place. */
const needsLocation = (guards: readonly PermissionName[] = permissions.forBluetooth) => guards.includes('location');

/** With the location off, such a phone searches and finds nothing: then the user is told, and this gives false. */
export async function hasNeededLocation(): Promise<boolean> {
  if (!needsLocation() || (await position.available())) return true;
  if (!(await isGranted(['location']))) return false;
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

export class SettingsQuestion {
  readonly state = watched({ requestLocationVissable: false, scanTiShi: '' });
  private openSettings = openAppSettings;

  ask(text: string, openSettings = openAppSettings): void {
    this.openSettings = openSettings;
    this.state.scanTiShi = text;
    this.state.requestLocationVissable = true;
  }

  answer(yes: boolean): void {
    this.state.requestLocationVissable = false;
    if (yes) this.openSettings();
  }

  /** Whether the app may look for Bluetooth devices. */
  async requestBluetoothPermissions(names: readonly PermissionName[] = permissions.forBluetooth): Promise<boolean> {
    try {
      if (await isGranted(names)) return true;
      this.ask(
        needsLocation()
          ? `${t('LANYAPEIWANG连接蓝牙权限申请定位内容')}\n${t('请允许位置权限后重试')}`
          : t('LANYAPEIWANG连接蓝牙权限申请内容'),
      );
    } catch (error) {
      console.log('蓝牙权限请求失败:', error);
    }
    return false;
  }

  /** Whether a search can begin with the radio in this state; if not, the user is told why. */
  async allowsSearch(
    radio: BleEvents['state'],
    names?: readonly PermissionName[],
    complain = (text: string) => alert('', text),
  ): Promise<boolean> {
    if (radio === 'PoweredOn') return (await this.requestBluetoothPermissions(names)) && hasNeededLocation();
    if (radio === 'PoweredOff') this.ask(t('请先打开蓝牙'), () => openNetworkSettings('bluetooth'));
    else if (radio === 'Unauthorized') this.ask(t('LANYAPEIWANG连接蓝牙权限申请内容'));
    else complain(chinese(radio === 'Unsupported' ? '此设备不支持蓝牙' : `蓝牙状态异常: ${radio}`));
    return false;
  }
}
