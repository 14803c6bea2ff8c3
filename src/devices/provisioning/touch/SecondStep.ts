/** The step after the Wi-Fi form: names the device, then sends by Touch or hands over to the hotspot flow. */
import { watched } from '../../../navigation/Screen';
import { wifi } from '../../../platform/network/wifi';
import { t } from '../../../shell/i18n';
import { isGranted } from '../../kit/phone/permissions';
import { SettingsQuestion } from '../../kit/phone/SettingsQuestion';
import type { HotspotParams } from '../hotspot/Hotspot';
import { compatibilityMode } from '../params';
import { Naming, randomString } from '../registration/Naming';
import { NamingStep } from '../registration/NamingStep';
import { Smartconfig } from './Smartconfig';

const anyRouter = '00:00:00:00:00:00';

export class SecondStep extends NamingStep {
  readonly naming = new Naming(this, '"', randomString());
  readonly question = new SettingsQuestion();
  readonly state = watched({ isLianJieZhong: false });
  /** The cover comes only after two questions to the phone, and a second tap may be quicker. */
  private isStarting = false;

  protected override close(): void {
    if (this.state.isLianJieZhong) Smartconfig.stopEspTouch();
    super.close();
  }

  async start(): Promise<void> {
    if (this.saving) return this.saveSheBei();
    if (this.isStarting || !this.naming.isComplete()) return;
    this.isStarting = true;
    try {
      const granted = await this.requestLocation();
      if (this.params.tianJiaSheBeiModel !== compatibilityMode) await this.lianJieMoKuai();
      else if (granted) await this.openHotspotFlow();
    } finally {
      this.isStarting = false;
    }
  }

  private async requestLocation(): Promise<boolean> {
    const granted = await isGranted(['location']).catch(() => false);
    if (!granted) this.question.ask(t('请允许位置权限后重试'));
    return granted;
  }

  private async openHotspotFlow(): Promise<void> {
    const route = (await wifi.hotspotFlow()) === 'iphone' ? 'IosApScreen' : 'AndroidApScreen';
    if (!this.isOpen) return;
    const { wifiSSID = '', wifiPassword = '', returnData = null } = this.params;
    const params: HotspotParams = { ...this.naming.chosen, wifiSSID, wifiPassword, returnData };
    this.place.navigate(route, params);
  }

  private async lianJieMoKuai(): Promise<void> {
    const connection = await Smartconfig.getConnectedInfo().catch(() => undefined);
    if (!this.isOpen) return;
    if (connection?.is5G) return this.toast(t('请切换到24GHz'));
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    this.state.isLianJieZhong = true;
    try {
      this.macAddress = await Smartconfig.startEspTouch(wifiSSID, anyRouter, wifiPassword);
      await new Promise<void>(resolve => this.orderPause(300, resolve));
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
