/**
 * The step after the Wi-Fi form. The user names the device. Then this screen sends the Wi-Fi settings by Touch, or
 * opens the hotspot setup.
 */
import { observableState } from '../../../navigation/Screen';
import { wifi } from '../../../platform/network/wifi';
import type { PermissionName } from '../../../platform/phoneProtocol';
import { t, type TextKey } from '../../../shell/i18n';
import { ensureLocationIsOn, requestPermissions } from '../../kit/phone/permissions';
import { PhoneSettingsPrompt } from '../../kit/phone/PhoneSettingsPrompt';
import type { HotspotParams } from '../hotspot/HotspotSetup';
import { compatibilityMode } from '../params';
import { Naming, randomString } from '../registration/Naming';
import { RegistrationStep } from '../registration/RegistrationStep';
import { Smartconfig } from './Smartconfig';

/** Lets the module choose any access point of the network. */
const anyBssid = '00:00:00:00:00:00';

export class ConnectStep extends RegistrationStep {
  readonly naming = new Naming(this, '"', randomString());
  readonly phoneSettingsPrompt = new PhoneSettingsPrompt();
  readonly state = observableState({
    /** Whether the settings are being sent by Touch. */
    isLianJieZhong: false,
  });
  /**
   * Whether `start` is waiting for permissions and the phone's network. There is no overlay yet, so a second tap must
   * be ignored.
   */
  private isStarting = false;

  protected override onClose(): void {
    if (this.state.isLianJieZhong) Smartconfig.stopEspTouch();
    super.onClose();
  }

  async start(): Promise<void> {
    if (this.pendingRegistration) return this.saveSheBei();
    if (this.isStarting) return;
    const isFormComplete = this.naming.ensureNameAndCategory();
    if (!isFormComplete) return;
    // The module doesn't reply to Touch any more.
    if (this.isRegistrationLost) return this.saveSheBei();
    this.isStarting = true;
    try {
      const hasLocation = await this.requestPermission('location', '请允许位置权限后重试');
      if (this.params.tianJiaSheBeiModel !== compatibilityMode) return await this.lianJieMoKuai();
      if (!hasLocation) return;
      const canJoinHotspot = await this.requestPermission('nearbyWifi', '请允许附近的设备权限后重试');
      if (canJoinHotspot) await this.openHotspotSetup();
    } finally {
      this.isStarting = false;
    }
  }

  /** Resolves to whether the permission is granted. If not, a dialog with `denialText` opens the phone's settings. */
  private async requestPermission(name: PermissionName, denialText: TextKey): Promise<boolean> {
    const isGranted = await requestPermissions([name]).catch(() => false);
    if (!isGranted) this.phoneSettingsPrompt.showDialog(t(denialText));
    return isGranted;
  }

  private async openHotspotSetup(): Promise<void> {
    const isIphone = (await wifi.getHotspotFlow()) === 'iphone';
    // Android doesn't reveal the network's name while the location is off, so the app couldn't recognize the hotspot.
    const isReady = isIphone || (await ensureLocationIsOn());
    if (!isReady || !this.isOpen) return;
    const { wifiSSID = '', wifiPassword = '', returnData = null } = this.params;
    const params: HotspotParams = {
      ...this.naming.nameAndCategory,
      wifiSSID,
      wifiPassword,
      returnData,
      returnToWifiForm: () => this.navigation.close(),
    };
    this.navigation.navigate(isIphone ? 'IosApScreen' : 'AndroidApScreen', params);
  }

  /** "Connect the module": sends the Wi-Fi settings by Touch, and registers the module that replies. */
  private async lianJieMoKuai(): Promise<void> {
    const connection = await Smartconfig.getConnectedInfo().catch(() => undefined);
    if (!this.isOpen) return;
    if (connection?.is5G) return this.toast(t('请切换到24GHz'));
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    this.state.isLianJieZhong = true;
    const releaseDisplay = this.keepDisplayOn();
    try {
      this.macAddress = await Smartconfig.startEspTouch(wifiSSID, anyBssid, wifiPassword);
      await new Promise<void>(resolve => this.delayCommand(300, resolve));
      void this.saveSheBei();
    } catch (error) {
      if (!this.isOpen) return;
      console.log('Touch', error);
      this.toast(t('LIANJIE连接超时'));
      Smartconfig.stopEspTouch();
    } finally {
      this.state.isLianJieZhong = false;
      releaseDisplay();
    }
  }
}
