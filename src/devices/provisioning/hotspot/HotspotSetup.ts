/**
 * Adds a module in compatibility mode. The phone joins the module's hotspot and sends it the Wi-Fi settings there. When
 * the phone is back on a network with internet access, this screen registers the module.
 */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { appUnfocused } from '../../../platform/appState';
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
   * each attempt. With "once", there is one attempt, and after `joinSeconds` the user sees how to join manually in any
   * case.
   */
  joinMode: 'retried' | 'once';
  /**
   * Whether the app must bind its traffic to the hotspot. Otherwise Android uses mobile data, as the hotspot has no
   * internet.
   */
  bindsNetwork: boolean;
  /**
   * What happens if the module doesn't respond. With "alert", the user can send the Wi-Fi settings again. An iPhone
   * uses "repeat": requests fail while it asks the user whether the app may use the local network.
   */
  onFailedExchange: 'alert' | 'repeat';
  /** The delay between the successful check of the internet access and the registration, in ms. */
  registrationDelay: number;
  openSettings: () => void;
}

export const androidFlow: PlatformFlow = {
  joinMode: 'retried',
  bindsNetwork: true,
  onFailedExchange: 'alert',
  registrationDelay: 3000,
  openSettings: () => openNetworkSettings('wifi'),
};

export const iphoneFlow: PlatformFlow = {
  joinMode: 'once',
  bindsNetwork: false,
  onFailedExchange: 'repeat',
  registrationDelay: 1000,
  openSettings: openAppSettings,
};

export interface HotspotParams extends Omit<NetworkParams, 'tianJiaSheBeiModel'> {
  nickName: string;
  /** The id of the device's category. */
  fenLeiNumber: string;
  /** The category, if the device list should show it afterwards. */
  fenLeiRowData: UserDeviceClassify | undefined;
  /** Closes the previous screen, so that the user returns to the Wi-Fi form. */
  returnToWifiForm: () => void;
}

export const countdownSeconds = 180;
const maxJoinAttempts = 4;
/** See `joinMode`. The time in which the phone asks the user something doesn't count. */
const joinSeconds = 15;
/** The delay before the Wi-Fi settings are sent again, in ms. */
const exchangeRetryDelay = 2000;
/** The time between two checks of the phone's Wi-Fi network, in ms. */
const pollInterval = 1000;
/** The delay before a failed check of the internet access or a lost registration is repeated, in ms. */
const probeRetryDelay = 1000;
/**
 * After this number of polls, a network whose name is unknown counts as another network than the hotspot. Some iPhones
 * never reveal the name, but it is also unknown for some seconds while the phone changes networks.
 */
const unknownSsidPollCount = 10;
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
  /** How often the module has responded. After a response, the results of all other running requests are ignored. */
  private moduleAnswerCount = 0;
  /**
   * Functions that stop the polls of the phone's network name. "hotspot" waits for the module's hotspot, "home" for any
   * other network. Both can run together: "home" continues if the phone has to join the hotspot again, because the
   * module may already have its settings.
   */
  private readonly stopPolls: { hotspot?: () => void; home?: () => void } = {};
  private stopCountdown: (() => void) | undefined;
  private stopRepetition: (() => void) | undefined;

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
    if (this.flow.joinMode === 'once') await this.joinOnce();
    else if (system === 'oldAndroid') this.showManualSteps();
    else await this.connectAndroidWithCleanup(0);
  }

  private showManualSteps(): void {
    this.state.ziDongHuaLianJie = false;
  }

  private async joinOnce(): Promise<void> {
    let secondsLeft = joinSeconds;
    const stop = this.runEvery(1000, () => {
      const isPhoneAsking = appUnfocused.value;
      if (!isPhoneAsking) secondsLeft--;
      if (isPhoneAsking || secondsLeft > 0) return;
      stop();
      this.showManualSteps();
    });
    await this.joinHotspot().catch(() => this.showManualSteps());
  }

  /**
   * Leaves a network that an earlier attempt has joined, then joins the hotspot. Retries if that fails, until the
   * module has responded: the user may have joined the hotspot manually.
   */
  private async connectAndroidWithCleanup(attempt: number): Promise<void> {
    await wifi.leaveUnlessBound().catch((error: Error) => console.log('无残留配置可删(正常):', error.message));
    await new Promise<void>(resolve => this.runAfter(1500, resolve));
    if (this.moduleAnswerCount) return;
    try {
      await this.joinHotspot();
      console.log('自动连接成功');
    } catch (error) {
      if (!this.isOpen || this.moduleAnswerCount) return;
      console.log(`自动连接失败(第${attempt + 1}次):`, (error as Error).message);
      if (attempt + 1 < maxJoinAttempts) {
        this.runAfter(3000, () => void this.connectAndroidWithCleanup(attempt + 1));
      } else {
        this.showManualSteps();
        this.toast(keepChinese('自动连接失败，请点下方按钮到系统设置手动连接'), 3000);
      }
    }
  }

  private async joinHotspot(): Promise<void> {
    try {
      await wifi.join(hotspotSsid, settings.hotspotFactoryPassword);
    } finally {
      // An iPhone can't cancel a join, and remembers the network even if the join fails. So remove the network again if
      // the screen has closed meanwhile, unless the user has opened it again, which has started another join.
      if (!this.isOpen && this.flow.joinMode === 'once') void wifi.leaveUnlessRequested().catch(() => undefined);
    }
  }

  copyPassword(): void {
    clipboard.set(settings.hotspotFactoryPassword).then(
      () => this.toast(t('TIANJIA复制成功')),
      (error: unknown) => console.log('clipboard', error),
    );
  }

  continueOrOpenSettings(): void {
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
    const isBound = !this.flow.bindsNetwork || (await tryToBind());
    const isOnHotspot = (await getCurrentSsid()) === hotspotSsid;
    if (!this.isOpen) return;
    if (!isOnHotspot) {
      this.releaseNetwork();
      this.waitForHotspot();
      return onOtherNetwork?.();
    }
    this.startCountdown();
    // If the binding has failed, the request could go to another network.
    if (isBound) await this.exchange();
    else this.handleModuleAnswer(undefined);
  }

  /** Sends the Wi-Fi settings over the hotspot. Handles the module's response, unless it has responded meanwhile. */
  private async exchange(): Promise<void> {
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    const { moduleAnswerCount } = this;
    const answer = await sendCredentials(wifiSSID, wifiPassword);
    if (this.isOpen && moduleAnswerCount === this.moduleAnswerCount) this.handleModuleAnswer(answer);
  }

  private handleModuleAnswer(answer: ModuleAnswer | undefined): void {
    // Android 10 to 13 return to another network only when the app has released the hotspot, even if it has closed.
    this.releaseNetwork();
    if (answer) {
      this.moduleAnswerCount++;
      this.macAddress = answer.mac;
      this.stopRepetition?.();
    }
    if (answer?.accepted) return this.waitForHomeNetwork();
    if (answer) return this.failWithAlert(t('SC1000179'), this.params.returnToWifiForm);
    if (this.flow.onFailedExchange === 'repeat') return this.repeatExchange();
    this.showManualSteps();
    alert('', t('SC1000200'));
  }

  private repeatExchange(): void {
    this.stopRepetition?.();
    this.stopRepetition = this.runAfter(exchangeRetryDelay, () => void this.exchangeIfOnHotspot());
  }

  /**
   * Sends the Wi-Fi settings again, unless the phone has left the hotspot meanwhile. Then, this checks again later.
   * Ends with the countdown, and doesn't set it back.
   */
  private async exchangeIfOnHotspot(): Promise<void> {
    const { state, moduleAnswerCount } = this;
    const isOnHotspot = (await getCurrentSsid()) === hotspotSsid;
    if (!this.isOpen || moduleAnswerCount !== this.moduleAnswerCount) return;
    state.isLianJie = isOnHotspot;
    const isTimeOver = state.time < 0;
    if (isTimeOver) {
      if (!isOnHotspot) this.waitForHotspot();
    } else if (isOnHotspot) await this.exchange();
    else this.repeatExchange();
  }

  /** Says why the device can't be added. "OK" closes this screen, and runs `closePreviousScreen` before. */
  private failWithAlert(reason: string, closePreviousScreen?: () => void): void {
    this.stopCountdown?.();
    const onPress = () => {
      closePreviousScreen?.();
      this.navigation.close();
    };
    alert('', reason, [{ text: 'OK', onPress }]);
  }

  /** Starts the countdown again. The display stays on until it ends. */
  private startCountdown(): void {
    this.stopCountdown?.();
    this.state.time = countdownSeconds;
    const stopTimer = this.runEvery(1000, () => this.updateCountdown());
    const releaseDisplay = this.keepDisplayOn();
    this.stopCountdown = () => {
      stopTimer();
      releaseDisplay();
    };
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
   * Waits until the phone is on another network. The module closes its hotspot when it has accepted the settings.
   */
  private waitForHomeNetwork(): void {
    this.state.ziDongHuaLianJie = false;
    this.state.qingQiuWanChengZhong = true;
    let pollCount = 0;
    let unknownCount = 0;
    this.pollSsid('home', ssid => {
      unknownCount = ssid === null ? unknownCount + 1 : 0;
      const isOnOtherNetwork = ssid === null ? unknownCount >= unknownSsidPollCount : ssid !== hotspotSsid;
      if (isOnOtherNetwork) {
        this.stopPolls.home?.();
        this.runAfter(3000, () => void this.checkNetwork());
        return;
      }
      pollCount++;
      if (pollCount === warningPollCount) this.toast(t('TIANJIA提示断开'));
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
