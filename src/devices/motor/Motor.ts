/**
 * The screen of a speed controller for motors. Commands are sent over the broker. Status reports arrive over the broker
 * and the LAN.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { reloadDeviceList } from '../../shell/events';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { showOptimistically } from '../../shell/links/optimisticUpdates';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { PowerOnSetting } from '../kit/entry/PowerOnSetting';
import { toggleOptimistically, setOptimistically } from '../kit/link/setOptimistically';
import type { DeviceParams } from '../record';
import { getdutyShow, setFreqBySliderValue, workModes } from './quantities';
import { MotorDialogs } from './MotorDialogs';
import { MotorFields } from './MotorFields';
import { MotorLink } from './MotorLink';
import { type Output, outputFields, switchFields } from './status';

export class Motor extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly link = new MotorLink(this, this.device);
  readonly state = this.link.state;
  /** The position of each slider while the user drags it. */
  readonly draggedPositions = observableState({
    freq: undefined as number | undefined,
    duty: undefined as number | undefined,
  });
  readonly busy = this.link.busy;
  readonly upgrade = this.link.upgrade;
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly powerOn = new PowerOnSetting(
    this,
    status => this.upShangDianStatus(status),
    () => this.state.shangDianStatus,
  );
  readonly fields = new MotorFields(this, this.binding, this.link);
  readonly dialogs = new MotorDialogs(this, this.fields, this.link);

  protected override onOpen() {
    this.fields.open();
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.loadShareCount();
    this.schedules.load();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** "Firmware upgrade" of the Wi-Fi module. */
  guJianShengJi() {
    this.link.guJianShengJi();
  }

  /** Sends the power-on state: whether the motor starts when power returns. */
  private upShangDianStatus(status: number) {
    this.link.commonSingleMessage('pon', status);
  }

  toggleKeyLock() {
    if (this.state.zaiXian) this.toggleSwitch('lock');
    else this.toast(t('SC1000169'));
  }

  /**
   * Switches to another of the `workModes`. The normal mode counts duty cycles in percent, the fine mode in tenths of a
   * percent. So the present values are converted, and shown until the controller reports new ones.
   */
  setMode(workMode: number) {
    const { state } = this;
    if (workMode === state.workMode) return;
    if (state.zaiXian === false) return this.toast(t('SC1000169'));
    const unitsPerPercent = workMode === workModes.fine ? 10 : 1;
    const convertDuty = (duty: number) => {
      const percent = Number(getdutyShow(duty, state.workMode));
      return Math.trunc(percent) * unitsPerPercent;
    };
    const duties = {
      duty: convertDuty(state.duty),
      dutyLowerLimit: convertDuty(state.dutyLowerLimit),
      dutyTopLimit: convertDuty(state.dutyTopLimit),
    };
    showOptimistically(state, { ...duties, workMode }, () => this.link.commonSingleMessage('mode', workMode));
  }

  /** Sends the control mode of the outputs, or a combination. The screen shows the new value once it is reported. */
  sendOutputControl(method: 'control' | 'comp', value: number | string) {
    if (this.state.hasStatus) this.link.commonSingleMessage(method, value);
  }

  /** "Switch": starts or stops the motor. */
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

  /**
   * 1 if the brake is on, or if the direction is forward. `undefined` until the controller reports the output's levels.
   */
  getOutputState(output: Output): 0 | 1 | undefined {
    const level = this.state[outputFields[output].level];
    const activeLevel = this.state[outputFields[output].activeLevel];
    if (Number.isNaN(level) || Number.isNaN(activeLevel)) return undefined;
    return level === activeLevel ? 1 : 0;
  }

  setOutputState(output: Output, newState: 0 | 1) {
    if (!this.state.hasStatus || newState === this.getOutputState(output)) return;
    const activeLevel = this.state[outputFields[output].activeLevel];
    const inactiveLevel = activeLevel === 1 ? 0 : 1;
    const level = newState === 1 ? activeLevel : inactiveLevel;
    setOptimistically(this, this.state, outputFields[output].level, level, () =>
      this.link.commonSingleMessage(output, newState),
    );
  }

  /**
   * Closes the keyboard first, so that the text of a field that the user was editing is sent before the slider's value.
   */
  onSliderDrag(slider: 'freq' | 'duty', position: number) {
    keyboard.dismiss();
    this.draggedPositions[slider] = position;
  }

  sendSliderFrequency(position: number) {
    const freq = setFreqBySliderValue(position, this.state.workMode);
    this.draggedPositions.freq = undefined;
    showOptimistically(this.state, { freq, freqSliderValue: position }, () => this.link.sendFrequency('fre', freq));
  }

  sendSliderDuty(position: number) {
    this.draggedPositions.duty = undefined;
    showOptimistically(this.state, { duty: position }, () => this.link.commonSingleMessage('duty', position));
  }
}
