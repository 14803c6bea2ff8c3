/** Gives a module its network over the link that the scan screen holds, registers it, and waits until it is online. */
import { Screen, watched } from '../../../navigation/Screen';
import { BleModuleYinXiang } from '../../../shell/links/ble';
import { emit } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t, type TextKey } from '../../../shell/i18n';
import { text } from '../../../shell/backEnd/records';
import type { Report } from '../../../shell/links/report';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { is } from '../../kit/readings/readings';
import { nearestTimezone } from '../../kit/settings/timezones';
import type { NetworkParams, ProductParams } from '../params';
import { Naming, randomString } from '../registration/Naming';
import { createUserDevice, handBack } from '../registration/registration';

const noAnswerYet = 9;
const onlineWithin = 30;
const askAgainEvery = 3000;

/** It becomes part of topics, where these signs would mean other devices too. */
const macOf = (said: unknown): string | undefined =>
  typeof said === 'string' && /^[^+#/]+$/.test(said) ? said : undefined;

/** The cloud answers the question for an absent device too. */
function saysOffline(said: unknown): boolean {
  const { isOnLine } = Object(said) as Report;
  return isOnLine === false || is(isOnLine, 0);
}

export class BluetoothRun extends Screen<NetworkParams & ProductParams> {
  readonly naming = new Naming(this, "'", randomString());
  readonly state = watched({
    /** The progress lines, oldest first. */
    chengGongMsg: [] as TextKey[],
    /** The progress takes the form's place. */
    kaiShiLianJie: false,
    lianJieWanCheng: false,
    countdown: 0,
  });
  private readonly mac = macOf(this.params.macAddress);
  private readonly utcIndex = nearestTimezone(-new Date().getTimezoneOffset() / 60);
  private readonly link = new DeviceLink(this, {
    connectQjMqtt: () => {
      this.link.subscribe(`returnisonline${this.mac}`, 0);
      this.link.subscribe(`PROWT${this.mac}`, 1);
    },
    reports: {},
    heard: ({ destinationName }, said) => destinationName === `returnisonline${this.mac}` && this.hear(said),
  });
  private stopPoll: (() => void) | undefined;
  private isSaved = false;
  private isAnswered = false;
  /** Whether the category has been handed back, before the module was saved and after it. */
  private readonly handedBack = new Set<boolean>();
  /** What ends the timers of the wait for the online report. */
  private waiting: (() => void)[] = [];

  protected override open(): void {
    if (this.mac) this.link.open();
    this.listen('goBackTwo', () => this.place.close());
    const watch = BleModuleYinXiang.manager.onDisconnected(globals.LanYaPeiDuiSheBei, () => {
      if (this.notSent()) this.toast(t('蓝牙已断开连接'));
    });
    this.own(() => watch.remove());
    this.naming.open();
  }

  protected override close(): void {
    emit('refSheBeiFenLei');
  }

  start(): void {
    if (!this.mac) this.toast(t('SC1000351'));
    else if (this.naming.isComplete()) this.writeNetworking(this.mac);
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
      if (this.isOpen && this.notSent() && String(error).includes('not connected')) this.toast(t('蓝牙已断开连接'));
    });
    this.stopPoll = this.every(300, () => {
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
  private notSent(): boolean {
    const isOpen = globals.LanYaPeiDui === noAnswerYet && this.state.chengGongMsg.at(-1) === '将WIFI信息下发到设备加载';
    if (isOpen) this.replaceLastLine('将WIFI信息下发到设备失败');
    return isOpen;
  }

  private async saveSheBei(mac: string): Promise<void> {
    const { state } = this;
    const { childModel } = this.params;
    state.kaiShiLianJie = true;
    const models = Array.isArray(childModel) ? childModel.map(text) : undefined;
    const answer = await createUserDevice(
      this,
      { ...this.naming.chosen, macAddress: mac.replace(/:/g, ''), models },
      "'",
    );
    if (!answer?.success) {
      this.replaceLastLine('保存产品信息到云端失败');
      state.kaiShiLianJie = false;
      return this.toast(answer?.errorMsg?.[0], 2000);
    }
    this.isSaved = true;
    this.replaceLastLine('保存产品信息到云端成功', '等待设备联网加载');
    this.askIfOnline();
    this.waiting = [
      this.countDown(onlineWithin, left => (state.countdown = left)),
      this.limit(onlineWithin * 1000, () => this.finish('等待设备联网失败')),
    ];
  }

  private askIfOnline(): void {
    this.link.publish(`findisonline${this.mac}`, '{}');
  }

  private hear(said: unknown): void {
    // The list asks its devices when it is handed a category, so each further answer would bring the next.
    const { fenLeiRowData } = this.naming.state;
    if (fenLeiRowData && !this.handedBack.has(this.isSaved)) {
      this.handedBack.add(this.isSaved);
      void handBack(this.params, fenLeiRowData);
    }
    if (!this.isSaved) return;
    const isFirst = !this.isAnswered;
    this.isAnswered = true;
    if (!saysOffline(said)) this.finish('等待设备联网成功');
    else if (isFirst && !this.state.lianJieWanCheng)
      this.waiting.push(this.every(askAgainEvery, () => this.askIfOnline()));
  }

  private finish(line: TextKey): void {
    for (const stop of this.waiting.splice(0)) stop();
    this.replaceLastLine(line);
    this.state.lianJieWanCheng = true;
  }
}
