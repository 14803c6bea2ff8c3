/**
 * Compatibility mode: the phone joins the module's own hotspot, hands over the home network, waits until it is back on the
 * internet, and registers the module.
 */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { clipboard } from '../../../platform/clipboard';
import { openNetworkSettings } from '../../../platform/network/networkSettings';
import type { PermissionName } from '../../../platform/phoneWire';
import { wifi } from '../../../platform/network/wifi';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { chinese, t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { isGranted, openAppSettings } from '../../kit/phone/permissions';
import type { NetworkParams } from '../params';
import { createUserDevice, handBack } from '../registration/registration';
import { currentSsid, hotspotSsid } from '../wifi/ssid';
import { probeInternet, sendCredentials } from './exchange';

interface Flow {
  permissions: PermissionName[];
  /** "retried": a few times, each after clearing up; "once": and the user is asked after 15 s in any case. */
  join: 'retried' | 'once';
  /** The system sends nothing into a network without internet unless the app insists. */
  binds: boolean;
  tellsOfFailedExchange: boolean;
  /** Without it a failed probe ends the flow with an alert. */
  probesAgainAfter?: number;
  registersAfter: number;
  openSettings: () => void;
}

export const android: Flow = {
  permissions: ['nearbyWifi', 'location'],
  join: 'retried',
  binds: true,
  tellsOfFailedExchange: true,
  registersAfter: 3000,
  openSettings: () => openNetworkSettings('wifi'),
};

export const iphone: Flow = {
  permissions: [],
  join: 'once',
  binds: false,
  tellsOfFailedExchange: false,
  probesAgainAfter: 1000,
  registersAfter: 1000,
  openSettings: openAppSettings,
};

export interface HotspotParams extends Omit<NetworkParams, 'tianJiaSheBeiModel'> {
  nickName: string;
  fenLeiNumber: string;
  fenLeiRowData: UserDeviceClassify | undefined;
}

export const countdownFrom = 180;
const attempts = 4;
const pollEvery = 1000;
const warnAtPoll = 60;

export class Hotspot extends Screen<HotspotParams> {
  readonly state = watched({
    /** The phone is joining by itself; otherwise the user is told how to. */
    ziDongHuaLianJie: true,
    /** The phone has been seen on the hotspot. */
    isLianJie: false,
    /** The module has accepted the network. */
    qingQiuWanChengZhong: false,
    /** Seconds left; -1 once the time-out has been told. */
    time: countdownFrom,
    saveSheBei: false,
    lianJieWanCheng: false,
    chengGongMsg: '',
  });
  private macAddress = '';
  /** The one for the way home goes on while the hotspot is awaited anew: the module may have its network already. */
  private readonly stopPoll: { hotspot?: () => void; home?: () => void } = {};
  private stopCountdown: (() => void) | undefined;

  constructor(
    place: Place<HotspotParams>,
    private readonly flow: Flow,
  ) {
    super(place);
  }

  protected override open(): void {
    this.getWIFI().catch((error: unknown) => console.log('hotspot', error));
  }

  protected override close(): void {
    leave();
  }

  private async getWIFI(): Promise<void> {
    if (!(await isGranted(this.flow.permissions))) return console.log('用户拒绝了某个权限');
    console.log('所有需要的权限都已授予');
    this.awaitHotspot();
    await this.connectGuard();
  }

  private awaitHotspot(): void {
    this.state.isLianJie = false;
    this.poll('hotspot', ssid => {
      if (ssid !== hotspotSsid) return;
      this.stopPoll.hotspot?.();
      this.state.isLianJie = true;
      void this.requestMoKuai();
    });
  }

  /** Takes the place of the one before. A read that returns after the poll has stopped is none. */
  private poll(awaited: 'hotspot' | 'home', read: (ssid: string | null) => void): void {
    this.stopPoll[awaited]?.();
    let runs = true;
    const stop = this.every(pollEvery, () => void currentSsid().then(ssid => runs && read(ssid)));
    this.stopPoll[awaited] = this.own(() => {
      runs = false;
      stop();
    });
  }

  // Joining

  private async connectGuard(): Promise<void> {
    const system = await wifi.hotspotFlow();
    if (!this.isOpen) return;
    const byHand = () => void (this.state.ziDongHuaLianJie = false);
    if (this.flow.join === 'once') {
      this.later(15_000, byHand);
      await this.join().catch(byHand);
    } else if (system === 'oldAndroid') byHand();
    else await this.connectAndroidWithCleanup(0);
  }

  private async connectAndroidWithCleanup(attempt: number): Promise<void> {
    await wifi.forget().catch((error: Error) => console.log('无残留配置可删(正常):', error.message));
    await new Promise<void>(resolve => this.later(1500, resolve));
    try {
      await this.join();
      console.log('自动连接成功');
    } catch (error) {
      if (!this.isOpen) return;
      console.log(`自动连接失败(第${attempt + 1}次):`, (error as Error).message);
      if (attempt + 1 < attempts) return void this.later(3000, () => void this.connectAndroidWithCleanup(attempt + 1));
      this.state.ziDongHuaLianJie = false;
      this.toast(chinese('自动连接失败，请点下方按钮到系统设置手动连接'), 3000);
    }
  }

  private async join(): Promise<void> {
    try {
      await wifi.join(hotspotSsid, settings.hotspotFactoryPassword);
    } finally {
      // An iPhone's join can't be called off, and even one that fails leaves the network among those that it seeks.
      if (!this.isOpen && this.flow.join === 'once') leave();
    }
  }

  copyPassword(): void {
    clipboard.set(settings.hotspotFactoryPassword).then(
      () => this.toast(t('TIANJIA复制成功')),
      (error: unknown) => console.log('clipboard', error),
    );
  }

  pressButton(): void {
    if (this.state.isLianJie) void this.requestMoKuai(this.flow.openSettings);
    else this.flow.openSettings();
  }

  // The exchange with the module

  private release(): void {
    if (this.flow.binds) leave();
  }

  /**
   * The module closes its hotspot once it has taken the network, and the phone goes on to another. There the password would go
   * to whoever has the module's address.
   */
  private async requestMoKuai(elsewhere?: () => void): Promise<void> {
    const { wifiSSID = '', wifiPassword = '' } = this.params;
    const isReached =
      !this.flow.binds ||
      (await wifi.bind().then(
        () => true,
        () => false,
      ));
    const isThere = (await currentSsid()) === hotspotSsid;
    if (!this.isOpen) return;
    if (!isThere) {
      this.release();
      this.awaitHotspot();
      return elsewhere?.();
    }
    this.stopCountdown?.();
    this.stopCountdown = this.every(1000, () => this.tick());
    // Unbound, the password could go to whatever has the module's address on another network.
    const answer = isReached ? await sendCredentials(wifiSSID, wifiPassword) : undefined;
    if (!this.isOpen) return;
    if (answer) this.macAddress = answer.mac;
    if (answer?.accepted) return this.waitForHome();
    this.release();
    if (answer) this.toast(t('SC1000179'));
    else if (this.flow.tellsOfFailedExchange) alert('', t('SC1000200'));
  }

  private tick(): void {
    const { state } = this;
    if (state.time > 0) return void state.time--;
    this.release();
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
        this.later(3000, () => {
          this.release();
          void this.checkNetwork();
        });
      } else if (++wifiTime === warnAtPoll) {
        this.release();
        this.toast(t('TIANJIA提示断开'));
      }
    });
  }

  // Back on the internet

  private async checkNetwork(): Promise<void> {
    const { registersAfter, probesAgainAfter } = this.flow;
    try {
      await probeInternet();
      this.orderPause(registersAfter, () => void this.saveSheBei());
    } catch (error) {
      if (probesAgainAfter) this.later(probesAgainAfter, () => void this.checkNetwork());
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
    await handBack(this.params, fenLeiRowData);
  }

  /** The broker was out of reach meanwhile. */
  goHome(): void {
    emit('mqttChongLian');
    this.place.popToTop();
  }
}

const leave = (): void => void wifi.leave().catch(() => undefined);
