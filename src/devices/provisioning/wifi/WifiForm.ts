/**
 * Asks for the Wi-Fi network that the new device will join, and checks that the phone's network reaches the back end.
 */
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
import { getSaveWifiPassword, removeWifiPassword, saveWifiPassword } from './passwords';
import { getCurrentSsid, hotspotSsid } from './ssid';

/** Shown instead of a network name while none is known. */
const unconnectedText = (): string => t('SC1000116');

type ChosenNetwork = Omit<NetworkParams, 'tianJiaSheBeiModel'>;

export abstract class WifiForm extends Screen<AddingParams & ProductParams> {
  readonly state = observableState({
    /** The network's name in the form. */
    nowWiFi: unconnectedText(),
    wifiPassword: '',
    /** Whether to remember the password. */
    isJiZhuMiMa: false,
    isKeyBoardShow: false,
    /** Whether the overlay of the network check is shown. */
    isLoading: false,
  });
  /** The name of the network that the phone is connected to. Empty until it is known. */
  private originWifi = '';
  /** The network whose stored password was filled in, or whose password this form has stored. */
  private rememberedSsid?: string;
  /** See `NetworkParams`. */
  private readonly naming = {};

  protected abstract openNextStep(network: ChosenNetwork): void;
  /** Returns the text that explains why the network's name is unknown. */
  protected abstract findMissingSsidReason(): Promise<TextKey>;

  protected override onOpen(): void {
    this.beforeClose(() => this.forgetPasswordIfUnchecked());
    this.addCleanup(keyboard.onVisibilityChange(isVisible => (this.state.isKeyBoardShow = isVisible)));
    this.getNowWiFi().catch((error: unknown) => console.log('Wi-Fi name', error));
    // Retry every second, because the user may connect to a network in the phone's settings.
    const stop = this.runEvery(1000, () => {
      if (this.originWifi) stop();
      else void this.fillInCurrentNetwork();
    });
  }

  private async getNowWiFi(): Promise<void> {
    const isGranted = await requestPermissions(['nearbyWifi', 'location']);
    // On an iPhone, continue without the permissions: the alert below explains why the name is missing.
    if (!isGranted && (await wifi.getHotspotFlow()) !== 'iphone') return;
    await this.fillInCurrentNetwork();
    if (!this.originWifi) this.offerSettings(await this.findMissingSsidReason());
  }

  private async fillInCurrentNetwork(): Promise<void> {
    const { state } = this;
    const ssid = await getCurrentSsid();
    // While the screen of a later step is open, the phone may be on the module's hotspot.
    if (!ssid || this.originWifi || !this.navigation.isFocused()) return;
    this.originWifi = ssid;
    // Keep a name that the user has typed.
    if (state.nowWiFi !== unconnectedText()) return;
    state.nowWiFi = ssid;
    const password = await getSaveWifiPassword(ssid);
    if (password === undefined || state.wifiPassword) return;
    state.wifiPassword = password;
    state.isJiZhuMiMa = true;
    this.rememberedSsid = ssid;
  }

  /** Clears the text "Unconnected", so that the user doesn't have to delete it. */
  onNameFocus(): void {
    if (this.state.nowWiFi === unconnectedText()) this.state.nowWiFi = '';
  }

  /** Fills in an empty name again. Keeps the password, because the user may have just typed it. */
  onNameBlur(): void {
    if (!this.state.nowWiFi) this.state.nowWiFi = this.originWifi || unconnectedText();
  }

  private offerSettings(reason: TextKey): void {
    if (!this.isOpen || !this.navigation.isFocused()) return;
    alert(t('WODESHEBEI提醒'), t(reason), [
      { text: t('WODESHEBEI取消') },
      {
        text: t('WODESHEBEI立即设置'),
        onPress: () => openNetworkSettings(reason === 'WIFIPEIZHI连接位置' ? 'location' : 'wifi'),
      },
    ]);
  }

  next(): void {
    const { nowWiFi, wifiPassword, isJiZhuMiMa } = this.state;
    if (isJiZhuMiMa && nowWiFi) {
      void saveWifiPassword({ ssid: nowWiFi, password: wifiPassword });
      this.rememberedSsid = nowWiFi;
    }
    this.forgetPasswordIfUnchecked();
    if (nowWiFi === unconnectedText()) this.toast(t('SC1000130'));
    else void this.wifiMiMaYanZheng();
  }

  /** Removes the stored password of the network in the form if the user has cleared "Remember". */
  private forgetPasswordIfUnchecked(): void {
    const { nowWiFi, isJiZhuMiMa } = this.state;
    if (!isJiZhuMiMa && nowWiFi === this.rememberedSsid) void removeWifiPassword(nowWiFi);
  }

  /**
   * "Check the Wi-Fi password": opens the next step if the phone's network reaches the back end. Otherwise, asks the
   * user to confirm first.
   */
  private async wifiMiMaYanZheng(): Promise<void> {
    const { state } = this;
    if (state.nowWiFi === hotspotSsid) return askToConfirm(this, t('网络连接提示'), () => this.continueIfFocused());
    // The app can only check the phone's own network.
    if (this.originWifi && this.originWifi !== state.nowWiFi) return this.continueIfFocused();
    state.isLoading = true;
    const answer = await this.sendRequest(endpoints.getCurUserInfo);
    // The user has dismissed the overlay, and may be correcting the password.
    if (!state.isLoading) return;
    state.isLoading = false;
    if (answer === undefined) askToConfirm(this, t('网络连接提示'), () => this.continueIfFocused());
    else this.continueIfFocused();
  }

  private continueIfFocused(): void {
    // The response may arrive late, when the next step is already open.
    if (!this.isOpen || !this.navigation.isFocused()) return;
    const { nowWiFi: wifiSSID, wifiPassword } = this.state;
    this.openNextStep({ wifiSSID, wifiPassword, naming: this.naming, returnData: this.params.returnData ?? null });
  }
}

/** For devices that are added by Touch or through their hotspot. */
export class WifiFormOverWifi extends WifiForm {
  protected openNextStep(network: ChosenNetwork): void {
    this.navigation.navigate('LianJieDiErBuScreen', { ...network, tianJiaSheBeiModel: this.params.tianJiaSheBeiModel });
  }

  protected async findMissingSsidReason(): Promise<TextKey> {
    return (await position.isAvailable()) ? 'WIFIPEIZHI连接WIFI' : 'WIFIPEIZHI连接位置';
  }
}

/** For devices that are added over Bluetooth. */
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

  protected async findMissingSsidReason(): Promise<TextKey> {
    return 'WIFIPEIZHI连接WIFI';
  }

  protected override onClose(): void {
    emit('disconnectMvlBle');
  }
}
