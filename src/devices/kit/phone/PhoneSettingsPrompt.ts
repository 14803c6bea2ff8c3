/** Tells the user what keeps a search from beginning, and offers the way to the phone's settings. */
import { observableState } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import { permissions } from '../../../platform/permissions';
import type { PermissionName } from '../../../platform/phoneWire';
import { alert } from '../../../shell/alerts';
import { keepChinese, t } from '../../../shell/i18n';
import { ensureLocationForBluetooth, requestPermissions, bluetoothNeedsLocation, openAppSettings } from './permissions';

export class PhoneSettingsPrompt {
  readonly state = observableState({ requestLocationVissable: false, scanTiShi: '' });
  private openSettings = openAppSettings;

  show(text: string, openSettings = openAppSettings): void {
    this.openSettings = openSettings;
    this.state.scanTiShi = text;
    this.state.requestLocationVissable = true;
  }

  answer(isAccepted: boolean): void {
    this.state.requestLocationVissable = false;
    if (isAccepted) this.openSettings();
  }

  /** Whether the app may look for Bluetooth devices. */
  async requestBluetoothPermissions(
    permissionNames: readonly PermissionName[] = permissions.forBluetooth,
  ): Promise<boolean> {
    try {
      if (await requestPermissions(permissionNames)) return true;
      this.show(
        bluetoothNeedsLocation()
          ? `${t('LANYAPEIWANG连接蓝牙权限申请定位内容')}\n${t('请允许位置权限后重试')}`
          : t('LANYAPEIWANG连接蓝牙权限申请内容'),
      );
    } catch (error) {
      console.log('蓝牙权限请求失败:', error);
    }
    return false;
  }

  /** Whether a search can begin with the radio in this state; if not, the user is told why. */
  async ensureBluetoothReady(
    bluetoothState: BleEvents['state'],
    permissionNames?: readonly PermissionName[],
    showProblem = (text: string) => alert('', text),
  ): Promise<boolean> {
    if (bluetoothState === 'PoweredOn')
      return (await this.requestBluetoothPermissions(permissionNames)) && ensureLocationForBluetooth();
    if (bluetoothState === 'PoweredOff') this.show(t('请先打开蓝牙'), () => openNetworkSettings('bluetooth'));
    else if (bluetoothState === 'Unauthorized') this.show(t('LANYAPEIWANG连接蓝牙权限申请内容'));
    else
      showProblem(
        keepChinese(bluetoothState === 'Unsupported' ? '此设备不支持蓝牙' : `蓝牙状态异常: ${bluetoothState}`),
      );
    return false;
  }
}
