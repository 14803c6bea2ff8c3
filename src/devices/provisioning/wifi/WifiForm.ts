/** Asks which network the new device is to join, and sees that the phone's own reaches the back end. */
import { endpoints } from '../../../accounts/endpoints';
import { Screen, watched } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { openNetworkSettings } from '../../../platform/network/networkSettings';
import { position } from '../../../platform/position';
import { wifi } from '../../../platform/network/wifi';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t, type TextKey } from '../../../shell/i18n';
import { askFirst } from '../../kit/entry/askFirst';
import { isGranted } from '../../kit/phone/permissions';
import { type AddingParams, type NetworkParams, type ProductParams, touchMode } from '../params';
import { getSaveWifiPassword, saveWifiPassword } from './passwords';
import { currentSsid, hotspotSsid } from './ssid';

/** Stands in the place of a network's name. */
const unconnected = (): string => t('SC1000116');

type Network = Omit<NetworkParams, 'tianJiaSheBeiModel'>;

export abstract class WifiForm extends Screen<AddingParams & ProductParams> {
  readonly state = watched({
    nowWiFi: unconnected(),
    wifiPassword: '',
    isJiZhuMiMa: false,
    isKeyBoardShow: false,
    isLoading: false,
  });
  /** What the phone said that it is on. */
  private originWifi = '';

  protected abstract openNextStep(network: Network): void;
  protected abstract whyNoSsid(): Promise<TextKey>;

  protected override open(): void {
    this.own(keyboard.onShown(shown => (this.state.isKeyBoardShow = shown)));
    this.getNowWiFi().catch((error: unknown) => console.log('Wi-Fi name', error));
  }

  private async getNowWiFi(): Promise<void> {
    const { state } = this;
    // An iPhone goes on, and its alert says why the name is missing.
    if (!(await isGranted(['nearbyWifi', 'location'])) && (await wifi.hotspotFlow()) !== 'iphone') return;
    const ssid = await currentSsid().catch(() => null);
    if (!ssid) return this.offerSettings(await this.whyNoSsid());
    this.originWifi = ssid;
    // Otherwise somebody is typing another name.
    if (state.nowWiFi === unconnected()) await this.fillIn();
  }

  private async fillIn(): Promise<void> {
    const { state, originWifi } = this;
    state.nowWiFi = originWifi;
    state.wifiPassword = '';
    const password = await getSaveWifiPassword(originWifi);
    if (password === undefined) return;
    state.wifiPassword = password;
    state.isJiZhuMiMa = true;
  }

  /** A name must not be typed onto the word that stands in its place. */
  enterName(): void {
    if (this.state.nowWiFi === unconnected()) this.state.nowWiFi = '';
  }

  /** The password stays: it may just have been typed. */
  leaveName(): void {
    this.state.nowWiFi ||= this.originWifi || unconnected();
  }

  private offerSettings(why: TextKey): void {
    if (!this.isOpen) return;
    alert(t('WODESHEBEI提醒'), t(why), [
      { text: t('WODESHEBEI取消') },
      { text: t('WODESHEBEI立即设置'), onPress: () => openNetworkSettings('wifi') },
    ]);
  }

  next(): void {
    const { nowWiFi, wifiPassword, isJiZhuMiMa } = this.state;
    if (isJiZhuMiMa && nowWiFi) void saveWifiPassword({ ssid: nowWiFi, password: wifiPassword });
    if (nowWiFi === unconnected()) this.toast(t('SC1000130'));
    else void this.wifiMiMaYanZheng();
  }

  private async wifiMiMaYanZheng(): Promise<void> {
    const { state } = this;
    if (state.nowWiFi === hotspotSsid) return askFirst(this, t('网络连接提示'), () => this.goOn());
    // The phone's network says nothing about another one.
    if (this.originWifi && this.originWifi !== state.nowWiFi) return this.goOn();
    state.isLoading = true;
    const answer = await this.ask(endpoints.getCurUserInfo);
    state.isLoading = false;
    if (answer === undefined) askFirst(this, t('网络连接提示'), () => this.goOn());
    else this.goOn();
  }

  private goOn(): void {
    // A late answer must not lay a second step over one that is under way.
    if (!this.isOpen || !this.place.isInFront()) return;
    const { nowWiFi: wifiSSID, wifiPassword } = this.state;
    this.openNextStep({ wifiSSID, wifiPassword, returnData: this.params.returnData ?? null });
  }
}

/** For Touch and the hotspot. */
export class WifiFormOverWifi extends WifiForm {
  protected openNextStep(network: Network): void {
    this.place.navigate('LianJieDiErBuScreen', { ...network, tianJiaSheBeiModel: this.params.tianJiaSheBeiModel });
  }

  protected async whyNoSsid(): Promise<TextKey> {
    return (await position.available()) ? 'WIFIPEIZHI连接WIFI' : 'WIFIPEIZHI连接位置';
  }
}

export class WifiFormOverBluetooth extends WifiForm {
  protected openNextStep(network: Network): void {
    const { macAddress, childModel } = this.params;
    this.place.navigate('LianJieSheBeiLanYaScreen', {
      ...network,
      tianJiaSheBeiModel: touchMode,
      macAddress,
      childModel,
    });
  }

  protected async whyNoSsid(): Promise<TextKey> {
    return 'WIFIPEIZHI连接WIFI';
  }

  protected override close(): void {
    emit('disconnectMvlBle');
  }
}
