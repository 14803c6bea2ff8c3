/** The step after the Wi-Fi form: names the device, then sends by Touch or hands over to the hotspot flow. */
import { observableState } from '../../../navigation/Screen';
import { wifi } from '../../../platform/network/wifi';
import { t } from '../../../shell/i18n';
import { requestPermissions } from '../../kit/phone/permissions';
import { PhoneSettingsPrompt } from '../../kit/phone/PhoneSettingsPrompt';
import type { HotspotParams } from '../hotspot/Hotspot';
import { compatibilityMode } from '../params';
import { Naming, randomString } from '../registration/Naming';
import { NamingStep } from '../registration/NamingStep';
import { Smartconfig } from './Smartconfig';

const anyBssid = '00:00:00:00:00:00';

export class SecondStep extends NamingStep {
  readonly naming = new Naming(this, '"', randomString());
  readonly question = new PhoneSettingsPrompt();
  readonly state = observableState({ isLianJieZhong: false });
  /** The cover comes only after two questions to the phone, and a second tap may be quicker. */
  private isStarting = false;

  protected override onClose(): void {
    if (this.state.isLianJieZhong) Smartconfig.stopEspTouch();
    super.onClose();
  }

  async start(): Promise<void> {
    if (this.pendingSave) return this.saveSheBei();
    if (this.isStarting || !this.naming.checkComplete()) return;
    this.isStarting = true;
    try {
      const isGranted = await this.requestLocation();
      if (this.params.tianJiaSheBeiModel !== compatibilityMode) await this.lianJieMoKuai();
      else if (isGranted) await this.openHotspotFlow();
    } finally {
      this.isStarting = false;
    }
  }

  private async requestLocation(): Promise<boolean> {
    const isGranted = await requestPermissions(['location']).catch(() => false);
    if (!isGranted) this.question.show(t('请允许位置权限后重试'));
    return isGranted;
  }

  private async openHotspotFlow(): Promise<void> {
    const route = (await wifi.hotspotFlow()) === 'iphone' ? 'IosApScreen' : 'AndroidApScreen';
    if (!this.isOpen) return;
    const { wifiSSID = '', wifiPassword = '', returnData = null } = this.params;
    const params: HotspotParams = { ...this.naming.nameAndCategory, wifiSSID, wifiPassword, returnData };
    this.navigation.navigate(route, params);
  }

  private async lianJieMoKuai(): Promise<void> {
    const connection = await Smartconfig.getConnectedInfo().catch(() => undefined);
    if (!this.isOpen) return;
    if (connection?.is5G) return this.toast(t('请切换到24GHz'));
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    this.state.isLianJieZhong = true;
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
    }
  }
}
