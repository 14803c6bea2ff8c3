/** A speed controller for motors. Commands go over the broker; its status comes from there and over the LAN. */
import { Screen, observableState } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { showOptimistically } from '../../shell/links/optimistic';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { PowerOnSetting } from '../kit/entry/PowerOnSetting';
import { toggleOptimistically, setOptimistically } from '../kit/link/setOptimistically';
import type { DeviceParams } from '../record';
import { getdutyShow, setFreqBySliderValue } from './codes';
import { MotorDialogs } from './MotorDialogs';
import { MotorFields } from './MotorFields';
import { MotorLink } from './MotorLink';
import { type Output, outputFields, switchFields } from './status';

export class Motor extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly link = new MotorLink(this, this.device);
  readonly state = this.link.state;
  /** Where a slider is while it is dragged. */
  readonly draggedPositions = observableState({
    freq: undefined as number | undefined,
    duty: undefined as number | undefined,
  });
  readonly busy = this.link.busy;
  readonly upgrade = this.link.upgrade;
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly powerOn = new PowerOnSetting(this, status => this.upShangDianStatus(status));
  readonly fields = new MotorFields(this, this.binding, this.link);
  readonly dialogs = new MotorDialogs(this, this.fields, this.link);

  protected override onOpen() {
    this.fields.open();
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  guJianShengJi() {
    this.link.guJianShengJi();
  }

  private upShangDianStatus(status: number) {
    this.link.commonSingleMessage('pon', status);
  }

  toggleKeyLock() {
    if (this.state.zaiXian) this.toggleSwitch('lock');
    else this.toast(t('SC1000169'));
  }

  /** The duties keep their whole percent until the controller tells its own. */
  setMode(workMode: 0 | 1) {
    const { state } = this;
    if (workMode === state.workMode) return;
    const convertDuty = (duty: number) => Math.trunc(Number(getdutyShow(duty, state.workMode))) * (workMode ? 10 : 1);
    const duties = {
      duty: convertDuty(state.duty),
      dutyLowerLimit: convertDuty(state.dutyLowerLimit),
      dutyTopLimit: convertDuty(state.dutyTopLimit),
    };
    showOptimistically(state, { ...duties, workMode }, () => this.link.commonSingleMessage('mode', workMode));
  }

  /** A control of the panels whose position waits for the report. */
  sendControl(method: 'control' | 'comp', value: number | string) {
    if (this.state.hasStatus) this.link.commonSingleMessage(method, value);
  }

  kaiGuan() {
    toggleOptimistically(this, this.state, 'kaiGuan', newValue =>
      this.link.commonSingleMessage('pwm_sw', newValue ? 'open' : 'close'),
    );
  }

  toggleSwitch(method: keyof typeof switchFields) {
    toggleOptimistically(this, this.state, switchFields[method], newValue =>
      this.link.commonSingleMessage(method, newValue),
    );
  }

  /** 1 while the output brakes, or turns forward; nothing until both its levels are known. */
  outputSide(output: Output): 0 | 1 | undefined {
    const level = this.state[outputFields[output].level];
    const active = this.state[outputFields[output].active];
    return Number.isNaN(level + active) ? undefined : level === active ? 1 : 0;
  }

  setSide(output: Output, side: 0 | 1) {
    if (!this.state.hasStatus || side === this.outputSide(output)) return;
    const active = this.state[outputFields[output].active];
    const level = side ? active : Number(active !== 1);
    setOptimistically(this, this.state, outputFields[output].level, level, () =>
      this.link.commonSingleMessage(output, side),
    );
  }

  /** One thing is edited at a time: what was typed into a field goes out first. */
  drag(slider: 'freq' | 'duty', position: number) {
    keyboard.dismiss();
    this.draggedPositions[slider] = position;
  }

  releaseFreq(position: number) {
    const freq = setFreqBySliderValue(position, this.state.workMode);
    this.draggedPositions.freq = undefined;
    showOptimistically(this.state, { freq, freqSliderValue: position }, () => this.link.sendFrequency('fre', freq));
  }

  releaseDuty(position: number) {
    this.draggedPositions.duty = undefined;
    showOptimistically(this.state, { duty: position }, () => this.link.commonSingleMessage('duty', position));
  }
}
