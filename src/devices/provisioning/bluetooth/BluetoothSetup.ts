/**
 * The last step of adding a module over Bluetooth: sends it the Wi-Fi settings, registers it with the back end, and
 * waits until it is online. Uses the Bluetooth connection of the previous screen, `BluetoothScan`.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { reloadDeviceList } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t, type TextKey } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import type { Report } from '../../../shell/links/report';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { equalsCode } from '../../kit/readings/readings';
import { findNearestTimezone } from '../../kit/settings/timezones';
import type { NetworkParams, ProductParams } from '../params';
import { Naming, randomString } from '../registration/Naming';
import { createUserDevice, registrationEndpoint, showCategoryInDeviceList } from '../registration/registrationRequests';

/** The values of `globals.LanYaPeiDui`. The module replies with 0 or 1. */
const replies = { rejected: 0, accepted: 1, none: 9 };
const onlineTimeoutSeconds = 30;
/** The time between two queries whether the module is online, in ms. */
const onlineQueryInterval = 3000;

/** Returns `undefined` if the address contains an MQTT wildcard or a slash, because it becomes part of a topic. */
const parseMac = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[^+#/]+$/.test(value) ? value : undefined;

/** Whether a reply to the online query says that the device is offline. Such a reply comes from the back end. */
function isOfflineReport(message: unknown): boolean {
  const { isOnLine } = Object(message) as Report;
  return isOnLine === false || equalsCode(isOnLine, 0);
}

export class BluetoothSetup extends Screen<NetworkParams & ProductParams> {
  readonly naming = new Naming(this, "'", randomString());
  readonly state = observableState({
    /** The progress messages, oldest first. */
    chengGongMsg: [] as TextKey[],
    /** Whether the screen shows the progress instead of the form. */
    kaiShiLianJie: false,
    /** Whether the setup has ended, successfully or not. */
    lianJieWanCheng: false,
    /** The remaining seconds of the wait until the device is online. */
    countdown: 0,
  });
  private readonly mac = parseMac(this.params.macAddress);
  /** The position of the phone's time zone in the list of time zones. */
  private readonly utcIndex = findNearestTimezone(-new Date().getTimezoneOffset() / 60);
  private readonly link = new BrokerLink(this, {
    connectQjMqtt: () => {
      this.link.subscribe(`returnisonline${this.mac}`, 0);
      this.link.subscribe(`PROWT${this.mac}`, 1);
    },
    reportHandlers: {},
    onMessage: ({ destinationName }, message) => {
      if (destinationName === `returnisonline${this.mac}`) this.handleOnlineReport(message);
    },
  });
  private stopReplyPoll: (() => void) | undefined;
  private isSaved = false;
  /**
   * Whether there was no response to the registration. The module has its Wi-Fi settings, so only register it again.
   */
  private isRegistrationLost = false;
  private hasReported = false;
  /** Whether `showCategoryOnce` has run before the device was saved, and after that. */
  private readonly hasShownCategory = { beforeSaving: false, afterSaving: false };
  /** Functions that stop the timers of the wait until the device is online, and let the display turn off again. */
  private onlineWaitCleanups: (() => void)[] = [];

  protected override onOpen(): void {
    if (this.mac) this.link.open();
    this.listen('goBackTwo', () => this.navigation.close());
    const subscription = BleModuleYinXiang.manager.onDisconnected(globals.LanYaPeiDuiSheBei, () => {
      const wasPending = this.failIfPending();
      if (wasPending) this.toast(t('蓝牙已断开连接'));
    });
    this.addCleanup(() => subscription.remove());
    this.naming.onScreenOpen();
  }

  protected override onClose(): void {
    reloadDeviceList();
  }

  start(): void {
    if (!this.mac) return this.toast(t('SC1000351'));
    const isFormComplete = this.naming.ensureNameAndCategory();
    if (!isFormComplete) return;
    if (this.isRegistrationLost) {
      this.replaceLastProgressLine('保存产品信息到云端加载');
      void this.saveSheBei(this.mac);
    } else this.writeNetworking(this.mac);
  }

  private replaceLastProgressLine(...lines: TextKey[]): void {
    this.state.chengGongMsg = [...this.state.chengGongMsg.slice(0, -1), ...lines];
  }

  /** Sends the Wi-Fi settings to the module. Registers the module when it confirms them. */
  private writeNetworking(mac: string): void {
    const { wifiSSID: name = '', wifiPassword: pwd = '' } = this.params;
    this.stopReplyPoll?.();
    globals.LanYaPeiDui = replies.none;
    this.state.chengGongMsg = ['将WIFI信息下发到设备加载'];
    BleModuleYinXiang.writeNT({ name, pwd, utc: this.utcIndex, city: ',' }).catch((error: unknown) => {
      if (!this.isOpen) return;
      const wasPending = this.failIfPending();
      if (wasPending && String(error).includes('not connected')) this.toast(t('蓝牙已断开连接'));
    });
    this.stopReplyPoll = this.runEvery(300, () => {
      const reply = globals.LanYaPeiDui;
      if (reply !== replies.rejected && reply !== replies.accepted) return;
      globals.LanYaPeiDui = replies.none;
      this.stopReplyPoll?.();
      if (reply === replies.rejected) return this.replaceLastProgressLine('将WIFI信息下发到设备失败');
      this.replaceLastProgressLine('将WIFI信息下发到设备成功', '保存产品信息到云端加载');
      void this.saveSheBei(mac);
    });
  }

  /**
   * Shows a failure if the module hasn't replied to the Wi-Fi settings yet, because the reply can't arrive any more.
   * Returns whether that was the case.
   */
  private failIfPending(): boolean {
    const wasPending =
      globals.LanYaPeiDui === replies.none && this.state.chengGongMsg.at(-1) === '将WIFI信息下发到设备加载';
    if (wasPending) this.replaceLastProgressLine('将WIFI信息下发到设备失败');
    return wasPending;
  }

  /** Registers the device with the back end, then waits until it is online. */
  private async saveSheBei(mac: string): Promise<void> {
    const { state } = this;
    const { childModel } = this.params;
    state.kaiShiLianJie = true;
    const models = Array.isArray(childModel) ? childModel.map(asText) : undefined;
    const answer = await createUserDevice(
      this,
      { ...this.naming.nameAndCategory, macAddress: mac.replace(/:/g, ''), models },
      "'",
    );
    this.isRegistrationLost = !answer;
    if (!answer?.success) {
      this.replaceLastProgressLine('保存产品信息到云端失败');
      state.kaiShiLianJie = false;
      return this.showFailure(registrationEndpoint, answer);
    }
    this.isSaved = true;
    this.replaceLastProgressLine('保存产品信息到云端成功', '等待设备联网加载');
    this.queryOnline();
    this.onlineWaitCleanups = [
      this.keepDisplayOn(),
      this.countDown(onlineTimeoutSeconds, secondsLeft => (state.countdown = secondsLeft)),
      this.startTimeout(onlineTimeoutSeconds * 1000, () => this.finishOnlineWait('等待设备联网失败')),
    ];
  }

  private queryOnline(): void {
    this.link.publish(`findisonline${this.mac}`, '{}');
  }

  /**
   * Makes the device list show the new device's category, but only once before the device is saved and once after that.
   * The list then queries the category's devices, and their replies arrive here too. If each reply showed the category
   * again, this would never end.
   */
  private showCategoryOnce(): void {
    const stage = this.isSaved ? 'afterSaving' : 'beforeSaving';
    const { fenLeiRowData } = this.naming.state;
    if (!fenLeiRowData || this.hasShownCategory[stage]) return;
    this.hasShownCategory[stage] = true;
    void showCategoryInDeviceList(this.params, fenLeiRowData);
  }

  private handleOnlineReport(message: unknown): void {
    this.showCategoryOnce();
    if (!this.isSaved) return;
    const isFirstReport = !this.hasReported;
    this.hasReported = true;
    if (!isOfflineReport(message)) this.finishOnlineWait('等待设备联网成功');
    else if (isFirstReport && !this.state.lianJieWanCheng)
      this.onlineWaitCleanups.push(this.runEvery(onlineQueryInterval, () => this.queryOnline()));
  }

  private finishOnlineWait(line: TextKey): void {
    for (const stop of this.onlineWaitCleanups.splice(0)) stop();
    this.replaceLastProgressLine(line);
    this.state.lianJieWanCheng = true;
  }
}
