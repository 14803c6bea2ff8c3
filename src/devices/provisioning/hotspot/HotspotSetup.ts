/**
 * Adds a module in compatibility mode. The phone joins the module's hotspot and sends it the Wi-Fi settings there. When
 * the phone is back on a network with internet access, this screen registers the module.
 */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { clipboard } from '../../../platform/clipboard';
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import { wifi } from '../../../platform/network/wifi';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { openAppSettings } from '../../kit/phone/permissions';
import type { NetworkParams } from '../params';
import { createUserDevice, showCategoryInDeviceList } from '../registration/registrationRequests';
import { getCurrentSsid, hotspotSsid } from '../wifi/ssid';
import { type ModuleAnswer, probeInternet, sendCredentials } from './hotspotRequests';

/** The differences between Android and iPhone. */
interface PlatformFlow {
  /**
   * How the app joins the hotspot. With "retried", it tries up to four times, and leaves the previous network before
   * each attempt. With "once", there is one attempt, and after 15 s the user sees how to join manually in any case.
   */
  joinMode: 'retried' | 'once';
  /**
   * Whether the app must bind its traffic to the hotspot. Otherwise Android uses mobile data, as the hotspot has no
   * internet.
   */
  bindsNetwork: boolean;
  /** Whether an alert says that the module hasn't responded. */
  alertsOnFailedExchange: boolean;
  /** The delay between the successful check of the internet access and the registration, in ms. */
  registrationDelay: number;
  openSettings: () => void;
}

export const androidFlow: PlatformFlow = {
  joinMode: 'retried',
  bindsNetwork: true,
  alertsOnFailedExchange: true,
  registrationDelay: 3000,
  openSettings: () => openNetworkSettings('wifi'),
};

export const iphoneFlow: PlatformFlow = {
  joinMode: 'once',
  bindsNetwork: false,
  alertsOnFailedExchange: false,
  registrationDelay: 1000,
  openSettings: openAppSettings,
};

export interface HotspotParams extends Omit<NetworkParams, 'tianJiaSheBeiModel'> {
  nickName: string;
  /** The id of the device's category. */
  fenLeiNumber: string;
  /** The category, if the device list should show it afterwards. */
  fenLeiRowData: UserDeviceClassify | undefined;
  /** Closes the screen below this one, so that the user returns to the Wi-Fi form. */
  returnToWifiForm: () => void;
}

export const countdownSeconds = 180;
const maxJoinAttempts = 4;
/** The time between two checks of the phone's Wi-Fi network, in ms. */
const pollInterval = 1000;
/** The delay before a failed check of the internet access or a lost registration is repeated, in ms. */
const probeRetryDelay = 1000;
/** After this number of polls, a toast suggests what to do if the phone is still not back on another network. */
const warningPollCount = 60;

export class HotspotSetup extends Screen<HotspotParams> {
  readonly state = observableState({
    /** Whether the app is joining the hotspot. Otherwise, the screen explains how to join it manually. */
    ziDongHuaLianJie: true,
    /** Whether the phone is connected to the hotspot. */
    isLianJie: false,
    /** Whether the progress is shown: from when the module accepts the Wi-Fi settings until the timeout. */
    qingQiuWanChengZhong: false,
    /** The remaining seconds. -1 after the alert about the timeout. */
    time: countdownSeconds,
    /** Whether the registration has started. */
    saveSheBei: false,
    /** Whether the device was added. */
    lianJieWanCheng: false,
    /** The success message of the back end. */
    chengGongMsg: '',
  });
  private macAddress = '';
  /** How often the module has responded. A response makes the results of all other running requests irrelevant. */
  private moduleAnswerCount = 0;
  /**
   * Functions that stop the polls of the phone's network name. "hotspot" waits for the module's hotspot, "home" for any
   * other network. Both can run together: "home" continues if the phone has to join the hotspot again, because the
   * module may already have its settings.
   */
  private readonly stopPolls: { hotspot?: () => void; home?: () => void } = {};
  private stopCountdown: (() => void) | undefined;

  constructor(
    navigation: ScreenNavigation<HotspotParams>,
    private readonly flow: PlatformFlow,
  ) {
    super(navigation);
  }

  protected override onOpen(): void {
    this.waitForHotspot();
    this.connectGuard().catch((error: unknown) => console.log('hotspot', error));
  }

  protected override onClose(): void {
    leaveHotspot();
  }

  private waitForHotspot(): void {
    this.state.isLianJie = false;
    this.pollSsid('hotspot', ssid => {
      if (ssid !== hotspotSsid) return;
      this.stopPolls.hotspot?.();
      this.state.isLianJie = true;
      void this.requestMoKuai();
    });
  }

  /**
   * Calls `onSsid` every second with the phone's network name. Replaces the previous poll for the same target. Ignores
   * a name that arrives after the poll has stopped.
   */
  private pollSsid(target: 'hotspot' | 'home', onSsid: (ssid: string | null) => void): void {
    this.stopPolls[target]?.();
    let isRunning = true;
    const checkSsid = async () => {
      const ssid = await getCurrentSsid();
      if (isRunning) onSsid(ssid);
    };
    const stop = this.runEvery(pollInterval, () => void checkSsid());
    this.stopPolls[target] = this.addCleanup(() => {
      isRunning = false;
      stop();
    });
  }

  // Joining

  /** Joins the hotspot as the phone's system allows, or shows how to join it manually. */
  private async connectGuard(): Promise<void> {
    const system = await wifi.getHotspotFlow();
    if (!this.isOpen) return;
    const showManualSteps = () => {
      this.state.ziDongHuaLianJie = false;
    };
    if (this.flow.joinMode === 'once') {
      this.runAfter(15_000, showManualSteps);
      await this.joinHotspot().catch(showManualSteps);
    } else if (system === 'oldAndroid') showManualSteps();
    else await this.connectAndroidWithCleanup(0);
  }

  /** Leaves a network that an earlier attempt has joined, then joins the hotspot. Retries if that fails. */
  private async connectAndroidWithCleanup(attempt: number): Promise<void> {
    await wifi.leaveUnlessBound().catch((error: Error) => console.log('无残留配置可删(正常):', error.message));
    await new Promise<void>(resolve => this.runAfter(1500, resolve));
    try {
      await this.joinHotspot();
      console.log('自动连接成功');
    } catch (error) {
      if (!this.isOpen) return;
      console.log(`自动连接失败(第${attempt + 1}次):`, (error as Error).message);
      if (attempt + 1 < maxJoinAttempts) {
        this.runAfter(3000, () => void this.connectAndroidWithCleanup(attempt + 1));
      } else {
        this.state.ziDongHuaLianJie = false;
        this.toast(keepChinese('自动连接失败，请点下方按钮到系统设置手动连接'), 3000);
      }
    }
  }

  private async joinHotspot(): Promise<void> {
    try {
      await wifi.join(hotspotSsid, settings.hotspotFactoryPassword);
    } finally {
      // An iPhone can't cancel a join, and remembers the network even if the join fails. So remove the network again if
      // the screen has closed meanwhile.
      if (!this.isOpen && this.flow.joinMode === 'once') leaveHotspot();
    }
  }

  copyPassword(): void {
    clipboard.set(settings.hotspotFactoryPassword).then(
      () => this.toast(t('TIANJIA复制成功')),
      (error: unknown) => console.log('clipboard', error),
    );
  }

  onButtonPress(): void {
    if (this.state.isLianJie) void this.requestMoKuai(this.flow.openSettings);
    else this.flow.openSettings();
  }

  // Sending the Wi-Fi settings to the module

  /** Lets the app use other networks again. */
  private releaseNetwork(): void {
    if (this.flow.bindsNetwork) leaveHotspot();
  }

  /**
   * Sends the Wi-Fi settings to the module. The phone must be on the module's hotspot: on another network, the password
   * would go to the device that has the module's address there. If the phone is on another network, this waits for the
   * hotspot again and calls `onOtherNetwork`.
   */
  private async requestMoKuai(onOtherNetwork?: () => void): Promise<void> {
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    const isBound = !this.flow.bindsNetwork || (await tryToBind());
    const isOnHotspot = (await getCurrentSsid()) === hotspotSsid;
    if (!this.isOpen) return;
    if (!isOnHotspot) {
      this.releaseNetwork();
      this.waitForHotspot();
      return onOtherNetwork?.();
    }
    this.stopCountdown?.();
    this.state.time = countdownSeconds;
    this.stopCountdown = this.runEvery(1000, () => this.updateCountdown());
    const { moduleAnswerCount } = this;
    // If the binding has failed, the request could go to another network.
    const answer = isBound ? await sendCredentials(wifiSSID, wifiPassword) : undefined;
    if (this.isOpen && moduleAnswerCount === this.moduleAnswerCount) this.handleModuleAnswer(answer);
  }

  private handleModuleAnswer(answer: ModuleAnswer | undefined): void {
    if (answer) {
      this.moduleAnswerCount++;
      this.macAddress = answer.mac;
    }
    if (answer?.accepted) return this.waitForHomeNetwork();
    this.releaseNetwork();
    if (answer) return this.failWithAlert(t('SC1000179'), this.params.returnToWifiForm);
    this.state.ziDongHuaLianJie = false;
    if (this.flow.alertsOnFailedExchange) alert('', t('SC1000200'));
  }

  /** Says why the device can't be added. "OK" closes this screen, and runs `closeStepBelow` before. */
  private failWithAlert(reason: string, closeStepBelow?: () => void): void {
    this.stopCountdown?.();
    const onPress = () => {
      closeStepBelow?.();
      this.navigation.close();
    };
    alert('', reason, [{ text: 'OK', onPress }]);
  }

  private updateCountdown(): void {
    const { state } = this;
    if (state.time > 0) {
      state.time--;
      return;
    }
    this.releaseNetwork();
    if (state.time < 0) return this.stopCountdown?.();
    state.qingQiuWanChengZhong = false;
    state.time = -1;
    alert('', t('SC1000168'));
  }

  /**
   * Waits until the phone is on another network. The module closes its hotspot when it has accepted the settings. While
   * the network name is unknown, the phone may still be on the hotspot.
   */
  private waitForHomeNetwork(): void {
    this.state.ziDongHuaLianJie = false;
    this.state.qingQiuWanChengZhong = true;
    let pollCount = 0;
    this.pollSsid('home', ssid => {
      const isOnOtherNetwork = ssid !== null && ssid !== hotspotSsid;
      if (isOnOtherNetwork) {
        this.stopPolls.home?.();
        this.runAfter(3000, () => {
          this.releaseNetwork();
          void this.checkNetwork();
        });
        return;
      }
      pollCount++;
      if (pollCount === warningPollCount) {
        this.releaseNetwork();
        this.toast(t('TIANJIA提示断开'));
      }
    });
  }

  // Registration

  /** Registers the module as soon as the phone has internet access. */
  private async checkNetwork(): Promise<void> {
    try {
      await probeInternet();
      this.delayCommand(this.flow.registrationDelay, () => void this.saveSheBei());
    } catch {
      this.checkNetworkAgain();
    }
  }

  private checkNetworkAgain(): void {
    this.runAfter(probeRetryDelay, () => void this.checkNetwork());
  }

  /** "Save device": registers the module with the back end. */
  private async saveSheBei(): Promise<void> {
    const { state, macAddress } = this;
    if (!macAddress) return this.failWithAlert(t('SC1000177'));
    const { fenLeiNumber = '', nickName = '', fenLeiRowData } = this.params;
    state.saveSheBei = true;
    const answer = await createUserDevice(this, { fenLeiNumber, nickName, macAddress }, '"');
    if (!answer) return this.checkNetworkAgain();
    if (answer.success) {
      state.chengGongMsg = answer.successMsg?.[0] ?? '';
      state.lianJieWanCheng = true;
      this.stopPolls.hotspot?.();
      this.stopPolls.home?.();
      this.stopCountdown?.();
    } else this.failWithAlert(answer.errorMsg?.[0] || t('SC1000351'));
    await showCategoryInDeviceList(this.params, fenLeiRowData);
  }

  /**
   * Emits "mqttChongLian" because the phone couldn't reach the broker from the hotspot, so the device list must query
   * again.
   */
  returnToDeviceList(): void {
    emit('mqttChongLian');
    this.navigation.popToTop();
  }
}

/** Makes the app use only the Wi-Fi network, not mobile data. Resolves to whether that has worked. */
const tryToBind = (): Promise<boolean> =>
  wifi.bindToWifi().then(
    () => true,
    () => false,
  );

const leaveHotspot = (): void => void wifi.leave().catch(() => undefined);
