/**
 * The screen of a receiver for radio remote controls. It has three keys: on, stop and off. The user can press them in
 * the app, and make the receiver learn which signals of a remote control belong to them.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { reloadDeviceList } from '../../shell/events';
import { t } from '../../shell/i18n';
import { rollBackIfLost } from '../../shell/links/optimisticUpdates';
import { escapeJson } from '../../shell/backEnd/rest';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { ValueEdit } from '../kit/entry/ValueEdit';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { BrokerLink } from '../kit/link/BrokerLink';
import { parseNumber } from '../kit/readings/parseNumber';
import { formatUnixTime } from '../kit/link/commandTexts';
import { roundDecimal, normalizeDecimal } from '../kit/readings/decimals';
import { itemAt, equalsCode, parseShortText } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { type Key, KeyPress } from './KeyPress';

/** The codes of the keys that the receiver can learn. 5 is a lock key, which the app doesn't show. */
const learnableKeys = new Set([1, 2, 3, 5]);
/** The time after which the app ends the learning, in seconds. */
const learningTime = 60;

/** Every status list has the frequency as its third item. */
const isStatusList = (list: unknown): list is unknown[] => Number.isFinite(parseNumber(itemAt(list, 2)));

export class Receiver extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** Whether the receiver is online. `undefined` until this is reported. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /** Whether the user gets notices from this device by WeChat. `undefined` until the receiver reports it. */
    weixinNotice: undefined as boolean | undefined,
    /** Whether the keys on the receiver itself are disabled. `undefined` until the receiver reports it. */
    keyDisable: undefined as boolean | undefined,
    /** The radio frequency in MHz. `undefined` until the receiver reports it. */
    freq: undefined as string | undefined,
    /** The code of the key that the receiver is executing. 0 if it executes none. */
    runningOrder: 0,
    /**
     * At least four binary digits. The second, third and fourth say whether the keys off, stop and on were learned (1).
     * `undefined` until the receiver reports them.
     */
    studyList: undefined as string | undefined,
    /** Whether the learning dialog is open. */
    studyModalShow: false,
    /** The seconds until the app ends the learning. */
    remainTime: learningTime,
  });
  readonly busy = new BusyOverlay(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly freqModal = new ValueEdit(this);
  readonly keys = new KeyPress(this, {
    onTap: key => {
      if (!this.state.studyModalShow) this.commonSingleMessage('send', key);
    },
    onHold: key => this.commonSingleMessage('learn', key, { withoutOverlay: true }),
  });
  private cancelRunningTimer?: () => void;
  /** Functions that cancel the countdown in the learning dialog, and the timeout at its end. */
  private learningTimers: (() => void)[] = [];

  private readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`APPWT${mac}`, `{"method":"find", "mac": "${mac}", "time":${formatUnixTime()}}`);
      link.subscribe(`PROWT${mac}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
    },
    needsData: () => this.state.keyDisable === undefined,
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = parseShortText(version) || this.state.guJianVersion;
        // The learning dialog only closes on a report. An offline receiver sends none, and the dialog would block the
        // app.
        if (!isOnLine) this.closeLearningDialog();
      },
      [`PROWT${this.mac}`]: ({ method, param }) => {
        const hasNoMethod = method === undefined || method === null;
        if (method === 'upload') this.applyUpgradeResult(param);
        else if (hasNoMethod && isStatusList(param)) this.applyStatus(param);
      },
      [`ClientProducerToServer${this.mac}`]: { update: ({ param }) => this.applyUpgradeResult(param) },
    },
  });

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.loadShareCount();
    this.schedules.load();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  private applyStatus([notice, keysDisabled, megahertz, runningKey, learnedKeys, learningKey]: unknown[]) {
    const { state } = this;
    applyReport(state, { keyDisable: equalsCode(keysDisabled, 1), weixinNotice: notice === 1 });
    state.freq = normalizeDecimal(megahertz);
    this.showRunningKey(parseNumber(runningKey) || 0);
    state.studyList = (parseNumber(learnedKeys) || 0).toString(2).padStart(4, '0');

    const key = parseNumber(learningKey);
    const isLearning = key > 0;
    if (isLearning && !learnableKeys.has(key)) return;
    if (isLearning) this.openLearningDialog();
    else this.closeLearningDialog();
    this.busy.hide();
  }

  /** Shows for a second that the receiver is executing a key. Pass 0 if it executes none. */
  private showRunningKey(key: number) {
    const { state } = this;
    state.runningOrder = key;
    this.cancelRunningTimer?.();
    if (key > 0) this.cancelRunningTimer = this.runAfter(1000, () => (state.runningOrder = 0));
  }

  /** Opens the learning dialog and starts its countdown. */
  private openLearningDialog() {
    if (this.state.studyModalShow) return;
    Object.assign(this.state, { studyModalShow: true, remainTime: learningTime });
    this.learningTimers = [
      this.countDown(learningTime, secondsLeft => (this.state.remainTime = secondsLeft)),
      // The receiver may end the learning while the app is in the background. `startTimeout` gives its report time to
      // arrive after the user returns.
      this.startTimeout((learningTime + 1) * 1000, () => this.quitLearning()),
    ];
  }

  private closeLearningDialog() {
    if (!this.state.studyModalShow) return;
    for (const stop of this.learningTimers.splice(0)) stop();
    Object.assign(this.state, { studyModalShow: false, remainTime: learningTime });
  }

  /** Whether the receiver has learned the key. `undefined` until it reports this. */
  isLearned(key: Key): boolean | undefined {
    const { studyList } = this.state;
    if (studyList === undefined) return undefined;
    // The digits are in reverse order: the fourth one belongs to the key with the code 1.
    return studyList[4 - key] === '1';
  }

  /** Shows the result of an upgrade. `result` is `undefined` while the receiver only reports the progress. */
  private applyUpgradeResult(result: unknown) {
    if (result !== undefined) this.upgrade.applyResultCode(result);
  }

  /** Sends a command with one parameter. */
  private commonSingleMessage(method: string, param: number | string, { withoutOverlay = false } = {}) {
    this.link.sendWhenConnected(() => {
      if (!withoutOverlay) this.busy.caoZuoZhongEnable();
      this.busy.delayShowing();
      this.link.publish(`APPWT${this.mac}`, `{"method":"${method}","param":${param},"time":${formatUnixTime()}}`);
    });
  }

  /**
   * Makes the receiver stop learning. The dialog closes when the receiver reports this. If the command is lost, the
   * dialog closes at once, because otherwise it would block the app. The next report opens it again if the receiver is
   * still learning.
   */
  quitLearning({ withoutOverlay = false } = {}) {
    const send = () => {
      const isSent = this.link.publish(`APPWT${this.mac}`, `{"method":"quitlearn","time":${formatUnixTime()}}`);
      if (isSent && !withoutOverlay) this.busy.caoZuoZhongEnable();
    };
    const closeDialog = () => {
      this.closeLearningDialog();
      this.busy.hide();
    };
    rollBackIfLost({ send, onLost: closeDialog });
  }

  /** Disables or enables the keys on the receiver itself. */
  setKeyDisable(on: boolean) {
    setOptimistically(this, this.state, 'keyDisable', on, () => this.commonSingleMessage('key', Number(on)));
  }

  /** Turns notices by WeChat on or off. */
  setWeiXinNotice(on: boolean) {
    setOptimistically(this, this.state, 'weixinNotice', on, () => this.commonSingleMessage('wechat', Number(on)));
  }

  openFrequencyDialog() {
    if (this.state.freq === undefined) return;
    this.freqModal.init({
      name: t('SHEBEICAOZUO频率'),
      value: this.state.freq,
      inputMaxLength: 6,
      text: t('YAOKONG频率范围'),
      onSubmit: entry => {
        const megahertz = Number(entry);
        const isOutOfRange = megahertz < 310 || megahertz > 580;
        if (isOutOfRange) return this.toast(t('DIANJI输入数值错误'));
        this.commonSingleMessage('fre', roundDecimal(megahertz, 2)!);
        this.freqModal.close();
      },
    });
  }

  /** Upgrades the firmware of the Wi-Fi module. */
  guJianShengJi() {
    const formatCommand = (mac: string, url: string) =>
      `{"method":"update","MAC":"${mac}","param":"${escapeJson(url)}"}`;
    this.upgrade.requestWifiUpgrade(this.link, this.device, { formatCommand, overlay: t('SC1000160') });
  }
}
