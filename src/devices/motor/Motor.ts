/** A speed controller for motors. Commands go over the broker; its status comes from there and over the LAN. */
import { Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { showEarly } from '../../shell/links/early';
import { LanLink } from '../../shell/links/lanLink';
import type { Report } from '../../shell/links/report';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { PowerOn } from '../kit/entry/PowerOn';
import { moduleOf } from '../kit/firmware/UpgradeEnd';
import { UpgradeWait } from '../kit/firmware/UpgradeWait';
import { commandText } from '../kit/line/commandText';
import { Busy } from '../kit/line/Busy';
import { DeviceLink } from '../kit/line/DeviceLink';
import { is, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { calFreqMQVal, getdutyShow, type Pair, type Quantity, setFreqBySliderValue } from './codes';
import { MotorDialogs } from './MotorDialogs';
import { MotorFields } from './MotorFields';
import { isStatus, type Output, outputs, readBus, readStatus, ticks } from './status';

export class Motor extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: false,
    guJianVersion: '',
    /** The Wi-Fi module can't reach the controller behind it. */
    tongXunYiChang: false,
    /** Until then the panels do nothing. */
    hasStatus: false,
    ...readStatus(undefined),
    boTeLv: NaN,
    sheBeiDiZhi: NaN,
    /** Where a slider is while it is dragged. */
    freqDragged: undefined as number | undefined,
    dutyDragged: undefined as number | undefined,
  });
  readonly busy = new Busy(this, { oneTimer: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new UpgradeWait(this, moduleOf(this));
  readonly powerOn = new PowerOn(this, () => this.upShangDianStatus());
  readonly fields: MotorFields = new MotorFields(this);
  readonly dialogs: MotorDialogs = new MotorDialogs(this);

  private readonly lan = new LanLink('motor', {
    macAddress: this.mac,
    connectQjMqtt: () => this.connectQjMqtt(),
    reported: report => this.reported(report),
  });
  private readonly link = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian', 'mqttChongLian'],
    connectQjMqtt: () => this.connectQjMqtt(),
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) =>
        Object.assign(this.state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' }),
      [`returnport${this.mac}`]: report => this.lan.returnPort(report),
      [`ClientProducerToServer${this.mac}`]: ({ param }) => param !== undefined && this.upgrade.result(param),
      [`PROWT${this.mac}`]: report => {
        this.reported(report);
        if (isStatus(report.param)) Object.assign(this.state, readBus(report.param));
      },
    },
  });

  protected override open() {
    this.fields.open();
    this.lan.open();
    this.binding.offerRemoval();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
    this.lan.close();
  }

  private connectQjMqtt() {
    const { link, mac } = this;
    for (let n = 0; n < 4; n++)
      link.publish(`findisonline${mac}`, `{"method":"isOnline", "mac": "${mac}", "commandContent": ""}`);
    link.subscribe(`returnisonline${mac}`, 0);
    this.tell(`{"method":"find", "mac": "${mac}", "time":${DateUtils.getTimeStamp()}}`);
    link.subscribe(`PROWT${mac}`, 0);
    link.subscribe(`ClientProducerToServer${mac}`, 1);
    link.publish(`findport${mac}`, this.lan.findText());
    link.subscribe(`returnport${mac}`, this.lan.returnPortQos);
  }

  private reported({ param, ERR }: Report) {
    this.state.tongXunYiChang = !is(ERR, 0);
    if (isStatus(param)) Object.assign(this.state, readStatus(param), { hasStatus: true });
    this.busy.answered();
  }

  private tell(text: string) {
    this.link.publish(`APPWT${this.mac}`, text);
  }

  /** The value goes out bare, also a word. */
  commonSingleMessage(method: string, value: number | string) {
    this.link.command(() => {
      this.busy.caoZuoZhongEnable();
      this.tell(commandText(method, value));
    });
  }

  commonArrayMessage(method: string, [value, code]: Pair) {
    this.commonSingleMessage(method, `[${value},${code}]`);
  }

  /** For the Modbus side. */
  wenDuSheBeiSet(method: 'rate' | 'slaveadd', value: number) {
    this.busy.caoZuoZhongEnable();
    this.link.command(
      () => this.tell(`{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`),
      () => this.wenDuSheBeiSet(method, value),
    );
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { sending: () => this.busy.caoZuoZhongEnable() });
  }

  private upShangDianStatus() {
    this.commonSingleMessage('pon', this.powerOn.state.shangDianUpdateStatus);
  }

  setButtonLock(on: boolean) {
    if (!this.state.zaiXian) return this.toast(t('SC1000169'));
    showEarly(this.state, { buttonLock: Number(on) }, () => this.commonSingleMessage('lock', Number(on)));
  }

  setWeiXinNotice(on: boolean) {
    this.busy.caoZuoZhongEnable();
    showEarly(this.state, { weixinNotice: on }, () => this.commonSingleMessage('wechat', Number(on)));
  }

  /** The duties keep their whole percent until the controller tells its own. */
  setMode(workMode: 0 | 1) {
    const { state } = this;
    if (workMode === state.workMode) return;
    const inMode = (duty: number) => Math.trunc(Number(getdutyShow(duty, state.workMode))) * (workMode ? 10 : 1);
    const duties = {
      duty: inMode(state.duty),
      dutyLowerLimit: inMode(state.dutyLowerLimit),
      dutyTopLimit: inMode(state.dutyTopLimit),
    };
    showEarly(state, { ...duties, workMode }, () => this.commonSingleMessage('mode', workMode));
  }

  /** A control of the panels whose position waits for the report. */
  set(method: 'pwm_sw' | '0_10v' | 'control' | 'comp', value: number | string) {
    if (this.state.hasStatus) this.commonSingleMessage(method, value);
  }

  kaiGuan() {
    this.set('pwm_sw', this.state.kaiGuan ? 'close' : 'open');
  }

  tick(method: keyof typeof ticks) {
    if (!this.state.hasStatus) return;
    const field = ticks[method];
    const ticked = this.state[field] === 1 ? 0 : 1;
    showEarly(this.state, { [field]: ticked }, () => this.commonSingleMessage(method, ticked));
  }

  /** 1 while the output brakes, or turns forward; nothing until both its levels are known. */
  sideOf(output: Output): 0 | 1 | undefined {
    const level = this.state[outputs[output].level];
    const active = this.state[outputs[output].active];
    return Number.isNaN(level + active) ? undefined : level === active ? 1 : 0;
  }

  setSide(output: Output, side: 0 | 1) {
    if (!this.state.hasStatus || side === this.sideOf(output)) return;
    const active = this.state[outputs[output].active];
    const level = side ? active : Number(active !== 1);
    showEarly(this.state, { [outputs[output].level]: level }, () => this.commonSingleMessage(output, side));
  }

  sendFrequency(method: 'fre' | 'f-n' | 'f-u', { value, unit }: Quantity) {
    this.commonArrayMessage(method, calFreqMQVal(value, unit, this.state.workMode));
  }

  /** One thing is edited at a time: what was typed into a field goes out first. */
  drag(slider: 'freqDragged' | 'dutyDragged', position: number) {
    keyboard.dismiss();
    this.state[slider] = position;
  }

  releaseFreq(position: number) {
    const freq = setFreqBySliderValue(position, this.state.workMode);
    this.state.freqDragged = undefined;
    showEarly(this.state, { freq, freqSliderValue: position }, () => this.sendFrequency('fre', freq));
  }

  releaseDuty(position: number) {
    this.commonSingleMessage('duty', position);
    this.state.dutyDragged = undefined;
  }
}
