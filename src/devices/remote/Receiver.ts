/** The receiver of a radio remote control: it carries out three keys, and learns them. */
import { Screen, observableState } from '../../navigation/Screen';
import { clamp } from '../../shell/clamp';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import { rollBackIfLost } from '../../shell/links/optimistic';
import { escapeJson } from '../../shell/backEnd/rest';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { ValueEdit } from '../kit/entry/ValueEdit';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceLink } from '../kit/link/DeviceLink';
import { numberOf } from '../kit/readings/numberOf';
import { unixTimeText } from '../kit/link/commandTexts';
import { roundDecimal, shiftDecimalPoint } from '../kit/readings/decimals';
import { itemAt, isCode, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { type Key, KeyPress } from './KeyPress';

/** What can be learned: the three keys, and the lock, which only the receiver itself begins. */
const learnableKeys = new Set([1, 2, 3, 5]);
const learningTime = 60;

const isStatusList = (list: unknown): list is unknown[] => Number.isFinite(numberOf(itemAt(list, 2)));

export class Receiver extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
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
  readonly busy = new BusyOverlay(this, { singleTimeout: true, toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly freqModal = new ValueEdit(this);
  readonly keys = new KeyPress(this, {
    onTap: key => this.state.studyModalShow || this.commonSingleMessage('send', key),
    onHold: key => this.commonSingleMessage('learn', key, { withoutOverlay: true }),
  });
  private cancelRunningTimer?: () => void;
  /** The countdown in the dialog, and its end. */
  private learningTimers: (() => void)[] = [];

  private readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`APPWT${mac}`, `{"method":"find", "mac": "${mac}", "time":${unixTimeText()}}`);
      link.subscribe(`PROWT${mac}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
    },
    needsData: () => this.state.keyDisable === undefined,
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        Object.assign(this.state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' });
        // Only the receiver's word ends the dialog, and one that has gone would hold the whole app behind it.
        if (!isOnLine) this.showLearning(false);
      },
      [`PROWT${this.mac}`]: ({ method, param }) => {
        if (method === 'upload') this.onUpgradeResult(param);
        else if ((method ?? null) === null && isStatusList(param)) this.onReport(param);
      },
      [`ClientProducerToServer${this.mac}`]: { update: ({ param }) => this.onUpgradeResult(param) },
    },
  });

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  private onReport([notice, keysDisabled, megahertz, runningKey, learnedKeys, learningKey]: unknown[]) {
    const { state } = this;
    applyReport(state, { keyDisable: isCode(keysDisabled, 1), weixinNotice: notice === 1 });
    state.freq = shiftDecimalPoint(megahertz, 0);
    state.runningOrder = numberOf(runningKey) || 0;
    this.cancelRunningTimer?.();
    if (state.runningOrder > 0) this.cancelRunningTimer = this.runAfter(1000, () => (state.runningOrder = 0));
    state.studyList = (numberOf(learnedKeys) || 0).toString(2).padStart(4, '0');

    const key = numberOf(learningKey);
    if (key > 0 && !learnableKeys.has(key)) return;
    this.showLearning(key > 0);
    this.busy.hide();
  }

  private showLearning(isLearning: boolean) {
    if (isLearning === this.state.studyModalShow) return;
    for (const stop of this.learningTimers.splice(0)) stop();
    Object.assign(this.state, { studyModalShow: isLearning, remainTime: learningTime });
    if (!isLearning) return;
    this.learningTimers = [
      this.countDown(learningTime, secondsLeft => (this.state.remainTime = secondsLeft)),
      // The receiver may have ended it by itself while the phone was away: it has its say first.
      this.timeout((learningTime + 1) * 1000, () => this.quitLearn()),
    ];
  }

  /** The digits count from the left, so a mask of five digits shifts them. */
  isLearned(key: Key): boolean | undefined {
    return this.state.studyList === undefined ? undefined : this.state.studyList[4 - key] === '1';
  }

  /** A message without a result tells of progress. */
  private onUpgradeResult(result: unknown) {
    if (result !== undefined) this.upgrade.applyResult(result);
  }

  private command(text: () => string, { withoutOverlay = false }) {
    this.link.command(() => {
      if (!withoutOverlay) this.busy.caoZuoZhongEnable();
      this.busy.delayShowing();
      this.link.publish(`APPWT${this.mac}`, text());
    });
  }

  private commonSingleMessage(method: string, param: number | string, options = {}) {
    this.command(() => `{"method":"${method}","param":${param},"time":${unixTimeText()}}`, options);
  }

  /**
   * The dialog stays until the receiver says that it has stopped. Without a line that word would never come, and the dialog
   * would hold the whole app: an order that is lost closes it, and the receiver's next word opens it again if it still learns.
   */
  quitLearn({ withoutOverlay = false } = {}) {
    const giveUp = () => {
      this.showLearning(false);
      this.busy.hide();
    };
    rollBackIfLost(giveUp, () => {
      const isSent = this.link.publish(`APPWT${this.mac}`, `{"method":"quitlearn","time":${unixTimeText()}}`);
      if (isSent && !withoutOverlay) this.busy.caoZuoZhongEnable();
    });
  }

  setKeyDisable(on: boolean) {
    setOptimistically(this, this.state, 'keyDisable', on, () => this.commonSingleMessage('key', Number(on)));
  }

  setWeiXinNotice(on: boolean) {
    setOptimistically(this, this.state, 'weixinNotice', on, () => this.commonSingleMessage('wechat', Number(on)));
  }

  editFreq() {
    if (this.state.freq === undefined) return;
    this.freqModal.init({
      name: t('SHEBEICAOZUO频率'),
      value: this.state.freq,
      inputMaxLength: 6,
      text: t('YAOKONG频率范围'),
      onSubmit: (entry = '0') => {
        this.commonSingleMessage('fre', roundDecimal(clamp(Number(entry), 310, 580), 2)!);
        this.freqModal.close();
      },
    });
  }

  guJianShengJi() {
    const formatCommand = (mac: string, url: string) =>
      `{"method":"update","MAC":"${mac}","param":"${escapeJson(url)}"}`;
    this.upgrade.request(this.link, this.device, { formatCommand, overlay: t('SC1000160') });
  }
}
