/** Says which permission or setting is missing for a search, and offers to open the phone's settings. */
import { observableState } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import { permissions } from '../../../platform/permissions';
import type { PermissionName } from '../../../platform/phoneProtocol';
import { alert } from '../../../shell/alerts';
import { keepChinese, t } from '../../../shell/i18n';
import { ensureLocationForBluetooth, requestPermissions, bluetoothNeedsLocation, openAppSettings } from './permissions';

export class PhoneSettingsPrompt {
  readonly state = observableState({
    /** Whether the dialog is open. */
    requestLocationVissable: false,
    /** The text in the dialog. */
    scanTiShi: '',
  });
  private openSettings = openAppSettings;

  /** Shows the text, with a button that opens the app's settings, or other settings with `openSettings`. */
  showDialog(text: string, openSettings = openAppSettings): void {
    this.openSettings = openSettings;
    this.state.scanTiShi = text;
    this.state.requestLocationVissable = true;
  }

  handleAnswer(isAccepted: boolean): void {
    this.state.requestLocationVissable = false;
    if (isAccepted) this.openSettings();
  }

  /** Asks for the permissions that a Bluetooth search needs. Resolves to whether the user has granted them. */
  async requestBluetoothPermissions(
    permissionNames: readonly PermissionName[] = permissions.forBluetooth,
  ): Promise<boolean> {
    try {
      const isGranted = await requestPermissions(permissionNames);
      if (isGranted) return true;
      const missingPermissionText = bluetoothNeedsLocation()
        ? `${t('LANYAPEIWANG连接蓝牙权限申请定位内容')}\n${t('请允许位置权限后重试')}`
        : t('LANYAPEIWANG连接蓝牙权限申请内容');
      this.showDialog(missingPermissionText);
    } catch (error) {
      console.log('蓝牙权限请求失败:', error);
    }
    return false;
  }

  /**
   * Resolves to whether a Bluetooth search can start. If not, shows the reason. `showProblem` shows reasons that the
   * user can't change in the phone's settings.
   */
  async ensureBluetoothReady(
    bluetoothState: BleEvents['state'],
    permissionNames?: readonly PermissionName[],
    showProblem = (text: string) => alert('', text),
  ): Promise<boolean> {
    if (bluetoothState === 'PoweredOn') {
      const isGranted = await this.requestBluetoothPermissions(permissionNames);
      return isGranted && ensureLocationForBluetooth();
    }
    if (bluetoothState === 'PoweredOff') this.showDialog(t('请先打开蓝牙'), () => openNetworkSettings('bluetooth'));
    else if (bluetoothState === 'Unauthorized') this.showDialog(t('LANYAPEIWANG连接蓝牙权限申请内容'));
    else if (bluetoothState === 'Unsupported') showProblem(keepChinese('此设备不支持蓝牙'));
    else showProblem(keepChinese(`蓝牙状态异常: ${bluetoothState}`));
    return false;
  }
}
