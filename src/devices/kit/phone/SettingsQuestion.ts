/** Tells the user what keeps a search from beginning, and offers the way to the phone's settings. */
import { watched } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import { openNetworkSettings } from '../../../platform/network/networkSettings';
import { permissions } from '../../../platform/permissions';
import type { PermissionName } from '../../../platform/phoneWire';
import { alert } from '../../../shell/alerts';
import { chinese, t } from '../../../shell/i18n';
import { hasNeededLocation, isGranted, needsLocation, openAppSettings } from './permissions';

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
