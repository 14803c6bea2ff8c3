/** A speed controller for motors. Commands go over the broker; its status comes from there and over the LAN. */
import { Screen, watched } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { showEarly } from '../../shell/links/early';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { PowerOn } from '../kit/entry/PowerOn';
import { flip, turn } from '../kit/line/turn';
import type { DeviceParams } from '../record';
import { getdutyShow, setFreqBySliderValue } from './codes';
import { MotorDialogs } from './MotorDialogs';
import { MotorFields } from './MotorFields';
import { MotorLine } from './MotorLine';
import { type Output, outputs, switches } from './status';

export class Motor extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly line = new MotorLine(this, this.device);
  readonly state = this.line.state;
  /** Where a slider is while it is dragged. */
  readonly dragged = watched({ freq: undefined as number | undefined, duty: undefined as number | undefined });
  readonly busy = this.line.busy;
  readonly upgrade = this.line.upgrade;
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly powerOn = new PowerOn(this, status => this.upShangDianStatus(status));
  readonly fields = new MotorFields(this, this.binding, this.line);
  readonly dialogs = new MotorDialogs(this, this.fields, this.line);

  protected override open() {
    this.fields.open();
    this.binding.offerRemoval();
    this.line.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  guJianShengJi() {
    this.line.guJianShengJi();
  }

  private upShangDianStatus(status: number) {
    this.line.commonSingleMessage('pon', status);
  }

  switchLock() {
    if (this.state.zaiXian) this.flip('lock');
    else this.toast(t('SC1000169'));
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
    showEarly(state, { ...duties, workMode }, () => this.line.commonSingleMessage('mode', workMode));
  }

  /** A control of the panels whose position waits for the report. */
  set(method: 'control' | 'comp', value: number | string) {
    if (this.state.hasStatus) this.line.commonSingleMessage(method, value);
  }

  kaiGuan() {
    flip(this, this.state, 'kaiGuan', to => this.line.commonSingleMessage('pwm_sw', to ? 'open' : 'close'));
  }

  flip(method: keyof typeof switches) {
    flip(this, this.state, switches[method], to => this.line.commonSingleMessage(method, to));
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
    turn(this, this.state, outputs[output].level, level, () => this.line.commonSingleMessage(output, side));
  }

  /** One thing is edited at a time: what was typed into a field goes out first. */
  drag(slider: 'freq' | 'duty', position: number) {
    keyboard.dismiss();
    this.dragged[slider] = position;
  }

  releaseFreq(position: number) {
    const freq = setFreqBySliderValue(position, this.state.workMode);
    this.dragged.freq = undefined;
    showEarly(this.state, { freq, freqSliderValue: position }, () => this.line.sendFrequency('fre', freq));
  }

  releaseDuty(position: number) {
    this.dragged.duty = undefined;
    showEarly(this.state, { duty: position }, () => this.line.commonSingleMessage('duty', position));
  }
}
