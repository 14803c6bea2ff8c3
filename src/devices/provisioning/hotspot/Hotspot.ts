/**
 * Compatibility mode: the phone joins the module's own hotspot, hands over the home network, waits until it is back on the
 * internet, and registers the module.
 */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { clipboard } from '../../../platform/clipboard';
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import type { PermissionName } from '../../../platform/phoneWire';
import { wifi } from '../../../platform/network/wifi';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { requestPermissions, openAppSettings } from '../../kit/phone/permissions';
import type { NetworkParams } from '../params';
import { createUserDevice, returnCategory } from '../registration/registration';
import { currentSsid, hotspotSsid } from '../wifi/ssid';
import { probeInternet, sendCredentials } from './exchange';

interface PlatformFlow {
  permissions: PermissionName[];
  /** "retried": a few times, each after clearing up; "once": and the user is asked after 15 s in any case. */
  joinMode: 'retried' | 'once';
  /** The system sends nothing into a network without internet unless the app insists. */
  bindsNetwork: boolean;
  alertsOnFailedExchange: boolean;
  /** Without it a failed probe ends the flow with an alert. */
  probeRetryDelay?: number;
  registrationDelay: number;
  openSettings: () => void;
}

export const android: PlatformFlow = {
  permissions: ['nearbyWifi', 'location'],
  joinMode: 'retried',
  bindsNetwork: true,
  alertsOnFailedExchange: true,
  registrationDelay: 3000,
  openSettings: () => openNetworkSettings('wifi'),
};

export const iphone: PlatformFlow = {
  permissions: [],
  joinMode: 'once',
  bindsNetwork: false,
  alertsOnFailedExchange: false,
  probeRetryDelay: 1000,
  registrationDelay: 1000,
  openSettings: openAppSettings,
};

export interface HotspotParams extends Omit<NetworkParams, 'tianJiaSheBeiModel'> {
  nickName: string;
  fenLeiNumber: string;
  fenLeiRowData: UserDeviceClassify | undefined;
}

export const countdownSeconds = 180;
const maxJoinAttempts = 4;
const pollInterval = 1000;
const warningPollCount = 60;

export class Hotspot extends Screen<HotspotParams> {
  readonly state = observableState({
    /** The phone is joining by itself; otherwise the user is told how to. */
    ziDongHuaLianJie: true,
    /** The phone has been seen on the hotspot. */
    isLianJie: false,
    /** The module has accepted the network. */
    qingQiuWanChengZhong: false,
    /** Seconds left; -1 once the time-out has been told. */
    time: countdownSeconds,
    saveSheBei: false,
    lianJieWanCheng: false,
    chengGongMsg: '',
  });
  private macAddress = '';
  /** The one for the way home goes on while the hotspot is awaited anew: the module may have its network already. */
  private readonly stopPoll: { hotspot?: () => void; home?: () => void } = {};
  private stopCountdown: (() => void) | undefined;

  constructor(
    navigation: ScreenNavigation<HotspotParams>,
    private readonly flow: PlatformFlow,
  ) {
    super(navigation);
  }

  protected override onOpen(): void {
    this.getWIFI().catch((error: unknown) => console.log('hotspot', error));
  }

  protected override onClose(): void {
    leaveHotspot();
  }

  private async getWIFI(): Promise<void> {
    if (!(await requestPermissions(this.flow.permissions))) return console.log('用户拒绝了某个权限');
    console.log('所有需要的权限都已授予');
    this.waitForHotspot();
    await this.connectGuard();
  }

  private waitForHotspot(): void {
    this.state.isLianJie = false;
    this.poll('hotspot', ssid => {
      if (ssid !== hotspotSsid) return;
      this.stopPoll.hotspot?.();
      this.state.isLianJie = true;
      void this.requestMoKuai();
    });
  }

  /** Takes the place of the one before. A read that returns after the poll has stopped is none. */
  private poll(target: 'hotspot' | 'home', onSsid: (ssid: string | null) => void): void {
    this.stopPoll[target]?.();
    let isRunning = true;
    const stop = this.runEvery(pollInterval, () => void currentSsid().then(ssid => isRunning && onSsid(ssid)));
    this.stopPoll[target] = this.addCleanup(() => {
      isRunning = false;
      stop();
    });
  }

  // Joining

  private async connectGuard(): Promise<void> {
    const system = await wifi.hotspotFlow();
    if (!this.isOpen) return;
    const showManualSteps = () => void (this.state.ziDongHuaLianJie = false);
    if (this.flow.joinMode === 'once') {
      this.runAfter(15_000, showManualSteps);
      await this.joinHotspot().catch(showManualSteps);
    } else if (system === 'oldAndroid') showManualSteps();
    else await this.connectAndroidWithCleanup(0);
  }

  private async connectAndroidWithCleanup(attempt: number): Promise<void> {
    await wifi.forget().catch((error: Error) => console.log('无残留配置可删(正常):', error.message));
    await new Promise<void>(resolve => this.runAfter(1500, resolve));
    try {
      await this.joinHotspot();
      console.log('自动连接成功');
    } catch (error) {
      if (!this.isOpen) return;
      console.log(`自动连接失败(第${attempt + 1}次):`, (error as Error).message);
      if (attempt + 1 < maxJoinAttempts)
        return void this.runAfter(3000, () => void this.connectAndroidWithCleanup(attempt + 1));
      this.state.ziDongHuaLianJie = false;
      this.toast(keepChinese('自动连接失败，请点下方按钮到系统设置手动连接'), 3000);
    }
  }

  private async joinHotspot(): Promise<void> {
    try {
      await wifi.join(hotspotSsid, settings.hotspotFactoryPassword);
    } finally {
      // An iPhone's join can't be called off, and even one that fails leaves the network among those that it seeks.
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

  // The exchange with the module

  private releaseNetwork(): void {
    if (this.flow.bindsNetwork) leaveHotspot();
  }

  /**
   * The module closes its hotspot once it has taken the network, and the phone goes on to another. There the password would go
   * to whoever has the module's address.
   */
  private async requestMoKuai(onOtherNetwork?: () => void): Promise<void> {
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    const isBound =
      !this.flow.bindsNetwork ||
      (await wifi.bind().then(
        () => true,
        () => false,
      ));
    const isOnHotspot = (await currentSsid()) === hotspotSsid;
    if (!this.isOpen) return;
    if (!isOnHotspot) {
      this.releaseNetwork();
      this.waitForHotspot();
      return onOtherNetwork?.();
    }
    this.stopCountdown?.();
    this.stopCountdown = this.runEvery(1000, () => this.updateCountdown());
    // Unbound, the password could go to whatever has the module's address on another network.
    const answer = isBound ? await sendCredentials(wifiSSID, wifiPassword) : undefined;
    if (!this.isOpen) return;
    if (answer) this.macAddress = answer.mac;
    if (answer?.accepted) return this.waitForHome();
    this.releaseNetwork();
    if (answer) this.toast(t('SC1000179'));
    else if (this.flow.alertsOnFailedExchange) alert('', t('SC1000200'));
  }

  private updateCountdown(): void {
    const { state } = this;
    if (state.time > 0) return void state.time--;
    this.releaseNetwork();
    if (state.time < 0) return this.stopCountdown?.();
    state.qingQiuWanChengZhong = false;
    state.time = -1;
    alert('', t('SC1000168'));
  }

  /** The module closes its hotspot. While the name is hidden the phone may still be on it. */
  private waitForHome(): void {
    this.state.ziDongHuaLianJie = false;
    this.state.qingQiuWanChengZhong = true;
    let wifiTime = 0;
    this.poll('home', ssid => {
      if (ssid !== null && ssid !== hotspotSsid) {
        this.stopPoll.home?.();
        this.runAfter(3000, () => {
          this.releaseNetwork();
          void this.checkNetwork();
        });
      } else if (++wifiTime === warningPollCount) {
        this.releaseNetwork();
        this.toast(t('TIANJIA提示断开'));
      }
    });
  }

  // Back on the internet

  private async checkNetwork(): Promise<void> {
    const { registrationDelay, probeRetryDelay } = this.flow;
    try {
      await probeInternet();
      this.delayCommand(registrationDelay, () => void this.saveSheBei());
    } catch (error) {
      if (probeRetryDelay) this.runAfter(probeRetryDelay, () => void this.checkNetwork());
      else if (this.isOpen) alert('', JSON.stringify(error));
    }
  }

  private async saveSheBei(): Promise<void> {
    const { state, macAddress } = this;
    if (!macAddress) return this.toast(t('SC1000177'));
    const { fenLeiNumber = '', nickName = '', fenLeiRowData } = this.params;
    state.saveSheBei = true;
    const answer = await createUserDevice(this, { fenLeiNumber, nickName, macAddress }, '"');
    if (!answer) return;
    if (answer.success) {
      state.chengGongMsg = answer.successMsg?.[0] ?? '';
      state.lianJieWanCheng = true;
      this.stopPoll.hotspot?.();
      this.stopPoll.home?.();
      this.stopCountdown?.();
    } else this.toast(answer.errorMsg?.[0]);
    await returnCategory(this.params, fenLeiRowData);
  }

  /** The broker was out of reach meanwhile. */
  goHome(): void {
    emit('mqttChongLian');
    this.navigation.popToTop();
  }
}

const leaveHotspot = (): void => void wifi.leave().catch(() => undefined);
