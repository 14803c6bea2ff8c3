/** Asks which network the new device is to join, and sees that the phone's own reaches the back end. */
import { endpoints } from '../../../accounts/endpoints';
import { Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import { position } from '../../../platform/position';
import { wifi } from '../../../platform/network/wifi';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t, type TextKey } from '../../../shell/i18n';
import { askToConfirm } from '../../kit/entry/askToConfirm';
import { requestPermissions } from '../../kit/phone/permissions';
import { type AddingParams, type NetworkParams, type ProductParams, touchMode } from '../params';
import { getSaveWifiPassword, saveWifiPassword } from './passwords';
import { currentSsid, hotspotSsid } from './ssid';

/** Stands in the place of a network's name. */
const unconnectedText = (): string => t('SC1000116');

type ChosenNetwork = Omit<NetworkParams, 'tianJiaSheBeiModel'>;

export abstract class WifiForm extends Screen<AddingParams & ProductParams> {
  readonly state = observableState({
    nowWiFi: unconnectedText(),
    wifiPassword: '',
    isJiZhuMiMa: false,
    isKeyBoardShow: false,
    isLoading: false,
  });
  /** What the phone said that it is on. */
  private originWifi = '';
  private readonly naming = {};

  protected abstract openNextStep(network: ChosenNetwork): void;
  protected abstract missingSsidReason(): Promise<TextKey>;

  protected override onOpen(): void {
    this.addCleanup(keyboard.onVisibilityChange(isVisible => (this.state.isKeyBoardShow = isVisible)));
    this.getNowWiFi().catch((error: unknown) => console.log('Wi-Fi name', error));
    // Somebody who has been sent to the settings comes back with it.
    const stop = this.runEvery(1000, () => (this.originWifi ? stop() : void this.readSsid()));
  }

  private async getNowWiFi(): Promise<void> {
    // An iPhone goes on, and its alert says why the name is missing.
    if (!(await requestPermissions(['nearbyWifi', 'location'])) && (await wifi.hotspotFlow()) !== 'iphone') return;
    await this.readSsid();
    if (!this.originWifi) this.offerWifiSettings(await this.missingSsidReason());
  }

  private async readSsid(): Promise<void> {
    const { state } = this;
    const ssid = await currentSsid();
    // Below the next steps the phone may be on the module's hotspot.
    if (!ssid || this.originWifi || !this.navigation.isFocused()) return;
    this.originWifi = ssid;
    // Otherwise somebody is typing another name.
    if (state.nowWiFi !== unconnectedText()) return;
    state.nowWiFi = ssid;
    const password = await getSaveWifiPassword(ssid);
    if (password === undefined || state.wifiPassword) return;
    state.wifiPassword = password;
    state.isJiZhuMiMa = true;
  }

  /** A name must not be typed onto the word that stands in its place. */
  onNameFocus(): void {
    if (this.state.nowWiFi === unconnectedText()) this.state.nowWiFi = '';
  }

  /** The password stays: it may just have been typed. */
  onNameBlur(): void {
    this.state.nowWiFi ||= this.originWifi || unconnectedText();
  }

  private offerWifiSettings(reason: TextKey): void {
    if (!this.isOpen || !this.navigation.isFocused()) return;
    alert(t('WODESHEBEI提醒'), t(reason), [
      { text: t('WODESHEBEI取消') },
      { text: t('WODESHEBEI立即设置'), onPress: () => openNetworkSettings('wifi') },
    ]);
  }

  next(): void {
    const { nowWiFi, wifiPassword, isJiZhuMiMa } = this.state;
    if (isJiZhuMiMa && nowWiFi) void saveWifiPassword({ ssid: nowWiFi, password: wifiPassword });
    if (nowWiFi === unconnectedText()) this.toast(t('SC1000130'));
    else void this.wifiMiMaYanZheng();
  }

  private async wifiMiMaYanZheng(): Promise<void> {
    const { state } = this;
    if (state.nowWiFi === hotspotSsid) return askToConfirm(this, t('网络连接提示'), () => this.continueIfFocused());
    // The phone's network says nothing about another one.
    if (this.originWifi && this.originWifi !== state.nowWiFi) return this.continueIfFocused();
    state.isLoading = true;
    const answer = await this.sendRequest(endpoints.getCurUserInfo);
    // Whoever has taken the cover away may be typing the password anew.
    if (!state.isLoading) return;
    state.isLoading = false;
    if (answer === undefined) askToConfirm(this, t('网络连接提示'), () => this.continueIfFocused());
    else this.continueIfFocused();
  }

  private continueIfFocused(): void {
    // A late answer must not lay a second step over one that is under way.
    if (!this.isOpen || !this.navigation.isFocused()) return;
    const { nowWiFi: wifiSSID, wifiPassword } = this.state;
    this.openNextStep({ wifiSSID, wifiPassword, naming: this.naming, returnData: this.params.returnData ?? null });
  }
}

/** For Touch and the hotspot. */
export class WifiFormOverWifi extends WifiForm {
  protected openNextStep(network: ChosenNetwork): void {
    this.navigation.navigate('LianJieDiErBuScreen', { ...network, tianJiaSheBeiModel: this.params.tianJiaSheBeiModel });
  }

  protected async missingSsidReason(): Promise<TextKey> {
    return (await position.available()) ? 'WIFIPEIZHI连接WIFI' : 'WIFIPEIZHI连接位置';
  }
}

export class WifiFormOverBluetooth extends WifiForm {
  protected openNextStep(network: ChosenNetwork): void {
    const { macAddress, childModel } = this.params;
    this.navigation.navigate('LianJieSheBeiLanYaScreen', {
      ...network,
      tianJiaSheBeiModel: touchMode,
      macAddress,
      childModel,
    });
  }

  protected async missingSsidReason(): Promise<TextKey> {
    return 'WIFIPEIZHI连接WIFI';
  }

  protected override onClose(): void {
    emit('disconnectMvlBle');
  }
}
