/** Gives a module its network over the link that the scan screen holds, registers it, and waits until it is online. */
import { Screen, observableState } from '../../../navigation/Screen';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { emit } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t, type TextKey } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import type { Report } from '../../../shell/links/report';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { isCode } from '../../kit/readings/readings';
import { nearestTimezone } from '../../kit/settings/timezones';
import type { NetworkParams, ProductParams } from '../params';
import { Naming, randomString } from '../registration/Naming';
import { createUserDevice, returnCategory } from '../registration/registration';

const noAnswerYet = 9;
const onlineTimeoutSeconds = 30;
const onlineQueryInterval = 3000;

/** It becomes part of topics, where these signs would mean other devices too. */
const parseMac = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[^+#/]+$/.test(value) ? value : undefined;

/** The cloud answers the question for an absent device too. */
function isOfflineReport(message: unknown): boolean {
  const { isOnLine } = Object(message) as Report;
  return isOnLine === false || isCode(isOnLine, 0);
}

export class BluetoothRun extends Screen<NetworkParams & ProductParams> {
  readonly naming = new Naming(this, "'", randomString());
  readonly state = observableState({
    /** The progress lines, oldest first. */
    chengGongMsg: [] as TextKey[],
    /** The progress takes the form's place. */
    kaiShiLianJie: false,
    lianJieWanCheng: false,
    countdown: 0,
  });
  private readonly mac = parseMac(this.params.macAddress);
  private readonly utcIndex = nearestTimezone(-new Date().getTimezoneOffset() / 60);
  private readonly link = new DeviceLink(this, {
    connectQjMqtt: () => {
      this.link.subscribe(`returnisonline${this.mac}`, 0);
      this.link.subscribe(`PROWT${this.mac}`, 1);
    },
    reportHandlers: {},
    onMessage: ({ destinationName }, message) =>
      destinationName === `returnisonline${this.mac}` && this.handleOnlineReport(message),
  });
  private stopPoll: (() => void) | undefined;
  private isSaved = false;
  private hasReported = false;
  /** Whether the category has been handed back, before the module was saved and after it. */
  private readonly returnedCategoryStages = new Set<boolean>();
  /** What ends the timers of the wait for the online report. */
  private onlineWaitTimers: (() => void)[] = [];

  protected override onOpen(): void {
    if (this.mac) this.link.open();
    this.listen('goBackTwo', () => this.navigation.close());
    const subscription = BleModuleYinXiang.manager.onDisconnected(globals.LanYaPeiDuiSheBei, () => {
      if (this.failIfUnsent()) this.toast(t('蓝牙已断开连接'));
    });
    this.addCleanup(() => subscription.remove());
    this.naming.open();
  }

  protected override onClose(): void {
    emit('refSheBeiFenLei');
  }

  start(): void {
    if (!this.mac) this.toast(t('SC1000351'));
    else if (this.naming.checkComplete()) this.writeNetworking(this.mac);
  }

  private replaceLastLine(...lines: TextKey[]): void {
    this.state.chengGongMsg = [...this.state.chengGongMsg.slice(0, -1), ...lines];
  }

  private writeNetworking(mac: string): void {
    const { wifiSSID: name = '', wifiPassword: pwd = '' } = this.params;
    this.stopPoll?.();
    globals.LanYaPeiDui = noAnswerYet;
    this.state.chengGongMsg = ['将WIFI信息下发到设备加载'];
    BleModuleYinXiang.writeNT({ name, pwd, utc: this.utcIndex, city: ',' }).catch((error: unknown) => {
      if (this.isOpen && this.failIfUnsent() && String(error).includes('not connected'))
        this.toast(t('蓝牙已断开连接'));
    });
    this.stopPoll = this.runEvery(300, () => {
      const answer = globals.LanYaPeiDui;
      if (answer !== 0 && answer !== 1) return;
      globals.LanYaPeiDui = noAnswerYet;
      this.stopPoll?.();
      if (answer === 0) return this.replaceLastLine('将WIFI信息下发到设备失败');
      this.replaceLastLine('将WIFI信息下发到设备成功', '保存产品信息到云端加载');
      void this.saveSheBei(mac);
    });
  }

  /** The module has not taken its network, as far as anybody will ever know. Tells whether that was still open. */
  private failIfUnsent(): boolean {
    const wasPending =
      globals.LanYaPeiDui === noAnswerYet && this.state.chengGongMsg.at(-1) === '将WIFI信息下发到设备加载';
    if (wasPending) this.replaceLastLine('将WIFI信息下发到设备失败');
    return wasPending;
  }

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
    if (!answer?.success) {
      this.replaceLastLine('保存产品信息到云端失败');
      state.kaiShiLianJie = false;
      return this.toast(answer?.errorMsg?.[0], 2000);
    }
    this.isSaved = true;
    this.replaceLastLine('保存产品信息到云端成功', '等待设备联网加载');
    this.queryOnline();
    this.onlineWaitTimers = [
      this.countDown(onlineTimeoutSeconds, secondsLeft => (state.countdown = secondsLeft)),
      this.timeout(onlineTimeoutSeconds * 1000, () => this.finish('等待设备联网失败')),
    ];
  }

  private queryOnline(): void {
    this.link.publish(`findisonline${this.mac}`, '{}');
  }

  private handleOnlineReport(message: unknown): void {
    // The list asks its devices when it is handed a category, so each further answer would bring the next.
    const { fenLeiRowData } = this.naming.state;
    if (fenLeiRowData && !this.returnedCategoryStages.has(this.isSaved)) {
      this.returnedCategoryStages.add(this.isSaved);
      void returnCategory(this.params, fenLeiRowData);
    }
    if (!this.isSaved) return;
    const isFirstReport = !this.hasReported;
    this.hasReported = true;
    if (!isOfflineReport(message)) this.finish('等待设备联网成功');
    else if (isFirstReport && !this.state.lianJieWanCheng)
      this.onlineWaitTimers.push(this.runEvery(onlineQueryInterval, () => this.queryOnline()));
  }

  private finish(line: TextKey): void {
    for (const stop of this.onlineWaitTimers.splice(0)) stop();
    this.replaceLastLine(line);
    this.state.lianJieWanCheng = true;
  }
}
