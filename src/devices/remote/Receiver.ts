/** The receiver of a radio remote control: it carries out three keys, and learns them. */
import { Screen, watched } from '../../navigation/Screen';
import { clamp } from '../../shell/clamp';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import { ifLost } from '../../shell/links/early';
import { escaped } from '../../shell/backEnd/rest';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { ValueEdit } from '../kit/entry/ValueEdit';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { Busy } from '../kit/line/Busy';
import { takeIn, turn } from '../kit/line/turn';
import { DeviceLink } from '../kit/line/DeviceLink';
import { numberOf } from '../kit/readings/numberOf';
import { secMs } from '../kit/line/texts';
import { rounded, shifted } from '../kit/readings/decimals';
import { at, is, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { type Key, KeyPress } from './KeyPress';

/** What can be learned: the three keys, and the lock, which only the receiver itself begins. */
const learnable = new Set([1, 2, 3, 5]);
const learningTime = 60;

const isStatus = (list: unknown): list is unknown[] => Number.isFinite(numberOf(at(list, 2)));

export class Receiver extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    guJianVersion: '',
    /** Both are nothing until the receiver has told. */
    weixinNotice: undefined as boolean | undefined,
    /** The receiver's own keys do nothing. */
    keyDisable: undefined as boolean | undefined,
    /** In MHz. */
    freq: undefined as string | undefined,
    /** The key that is being carried out; 0 for none. */
    runningOrder: 0,
    /** The binary digits of the learned keys, at least four; nothing until the receiver has told. */
    studyList: undefined as string | undefined,
    studyModalShow: false,
    /** Seconds until learning is given up. */
    remainTime: learningTime,
  });
  readonly busy = new Busy(this, { oneTimer: true, toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new Upgrade(this, moduleOf(this));
  readonly freqModal = new ValueEdit(this);
  readonly keys = new KeyPress(this, {
    tapped: key => this.state.studyModalShow || this.commonSingleMessage('send', key),
    held: key => this.commonSingleMessage('learn', key, { uncovered: true }),
  });
  private stopRunning?: () => void;
  /** The countdown in the dialog, and its end. */
  private stopLearning: (() => void)[] = [];

  private readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`APPWT${mac}`, `{"method":"find", "mac": "${mac}", "time":${secMs()}}`);
      link.subscribe(`PROWT${mac}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
    },
    lacks: () => this.state.keyDisable === undefined,
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        Object.assign(this.state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' });
        // Only the receiver's word ends the dialog, and one that has gone would hold the whole app behind it.
        if (!isOnLine) this.showLearning(false);
      },
      [`PROWT${this.mac}`]: ({ method, param }) => {
        if (method === 'upload') this.upgraded(param);
        else if ((method ?? null) === null && isStatus(param)) this.reported(param);
      },
      [`ClientProducerToServer${this.mac}`]: { update: ({ param }) => this.upgraded(param) },
    },
  });

  protected override open() {
    this.binding.offerRemoval();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  private reported([notice, keysOff, megahertz, running, learned, learning]: unknown[]) {
    const { state } = this;
    takeIn(state, { keyDisable: is(keysOff, 1), weixinNotice: notice === 1 });
    state.freq = shifted(megahertz, 0);
    state.runningOrder = numberOf(running) || 0;
    this.stopRunning?.();
    if (state.runningOrder > 0) this.stopRunning = this.later(1000, () => (state.runningOrder = 0));
    state.studyList = (numberOf(learned) || 0).toString(2).padStart(4, '0');

    const key = numberOf(learning);
    if (key > 0 && !learnable.has(key)) return;
    this.showLearning(key > 0);
    this.busy.answered();
  }

  private showLearning(learns: boolean) {
    if (learns === this.state.studyModalShow) return;
    for (const stop of this.stopLearning.splice(0)) stop();
    Object.assign(this.state, { studyModalShow: learns, remainTime: learningTime });
    if (!learns) return;
    this.stopLearning = [
      this.countDown(learningTime, left => (this.state.remainTime = left)),
      // The receiver may have ended it by itself while the phone was away: it has its say first.
      this.limit((learningTime + 1) * 1000, () => this.quitLearn()),
    ];
  }

  /** The digits count from the left, so a mask of five digits shifts them. */
  isLearned(key: Key): boolean | undefined {
    return this.state.studyList === undefined ? undefined : this.state.studyList[4 - key] === '1';
  }

  /** A message without a result tells of progress. */
  private upgraded(result: unknown) {
    if (result !== undefined) this.upgrade.result(result);
  }

  private command(text: () => string, { uncovered = false }) {
    this.link.command(() => {
      if (!uncovered) this.busy.caoZuoZhongEnable();
      this.busy.letThrough();
      this.link.publish(`APPWT${this.mac}`, text());
    });
  }

  private commonSingleMessage(method: string, param: number | string, how = {}) {
    this.command(() => `{"method":"${method}","param":${param},"time":${secMs()}}`, how);
  }

  /**
   * The dialog stays until the receiver says that it has stopped. Without a line that word would never come, and the dialog
   * would hold the whole app: an order that is lost closes it, and the receiver's next word opens it again if it still learns.
   */
  quitLearn({ uncovered = false } = {}) {
    const giveUp = () => {
      this.showLearning(false);
      this.busy.answered();
    };
    ifLost(giveUp, () => {
      const hasLeft = this.link.publish(`APPWT${this.mac}`, `{"method":"quitlearn","time":${secMs()}}`);
      if (hasLeft && !uncovered) this.busy.caoZuoZhongEnable();
    });
  }

  setKeyDisable(on: boolean) {
    turn(this, this.state, 'keyDisable', on, () => this.commonSingleMessage('key', Number(on)));
  }

  setWeiXinNotice(on: boolean) {
    turn(this, this.state, 'weixinNotice', on, () => this.commonSingleMessage('wechat', Number(on)));
  }

  editFreq() {
    if (this.state.freq === undefined) return;
    this.freqModal.init({
      name: t('SHEBEICAOZUO频率'),
      value: this.state.freq,
      inputMaxLength: 6,
      text: t('YAOKONG频率范围'),
      onSubmit: (entry = '0') => {
        this.commonSingleMessage('fre', rounded(clamp(Number(entry), 310, 580), 2)!);
        this.freqModal.close();
      },
    });
  }

  guJianShengJi() {
    const text = (mac: string, url: string) => `{"method":"update","MAC":"${mac}","param":"${escaped(url)}"}`;
    this.upgrade.request(this.link, this.device, { text, cover: t('SC1000160') });
  }
}
