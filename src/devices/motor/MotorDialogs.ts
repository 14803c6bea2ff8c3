/** The dialogs for the motor's frequencies and times, the active levels of its outputs, and the baud rate. */
import { type Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t, type TextKey } from '../../shell/i18n';
import { ValueEdit } from '../kit/entry/ValueEdit';
import {
  calTimeMQVal,
  frequencyUnits,
  isAbove,
  isFrequencyInRange,
  type Quantity,
  timeUnits,
  workModes,
} from './quantities';
import type { MotorFields } from './MotorFields';
import type { MotorLink } from './MotorLink';
import { type Output, outputFields } from './status';

/** By field of the motor's status: the name in the dialog, and the method of the command. */
const valueDialogs = {
  freq: { name: 'SHEBEICAOZUO频率', method: 'fre' },
  freqLowerLimit: { name: 'DIANJI频率下限', method: 'f-n' },
  freqTopLimit: { name: 'DIANJI频率上限', method: 'f-u' },
  yanShiTime: { name: 'SHEBEICAOZUO延时启动时间', method: 'dly' },
  zuiDaTime: { name: 'SHEBEICAOZUO最大运行时间', method: 'opt' },
} as const satisfies Record<string, { name: TextKey; method: string }>;
export type MotorValue = keyof typeof valueDialogs;
type ValueMethod = (typeof valueDialogs)[MotorValue]['method'];

export const timeUnitText = (unit: number): string => t(unit === timeUnits.minutes ? 'SC1000309' : 'SC1000310');
const frequencyUnitText = (unit: number): string => (unit === frequencyUnits.kilohertz ? 'Khz' : 'Hz');

/** The help text with the valid range. */
function getRangeText(isTime: boolean, workMode: number): string {
  if (isTime) return t('DIANJI时间范围');
  return t(workMode === workModes.normal ? 'DIANJI频率范围0' : 'DIANJI频率范围1');
}

/**
 * The time from the tap on a dialog's button until the dialog closes, in ms. The dialog closes even if the command
 * isn't sent yet.
 */
const closeDelay = 500;

export class MotorDialogs {
  readonly valueEdit: ValueEdit;
  readonly state = observableState({
    /** The output whose active level the user is choosing. `undefined` while this dialog is closed. */
    levelPicker: undefined as { output: Output } | undefined,
    /** The chosen level: 1 for high, 0 for low. */
    inputVal: 0,
    /** Whether the dialog for the baud rate is open. */
    selectBoTeLvVisable: false,
  });

  constructor(
    private readonly screen: Screen,
    private readonly fields: MotorFields,
    private readonly link: MotorLink,
  ) {
    this.valueEdit = new ValueEdit(screen);
  }

  openValueDialog(field: MotorValue): void {
    const { state } = this.link;
    if (!state.hasStatus) return;
    this.fields.discardEdit();
    const { name, method } = valueDialogs[field];
    const isTime = method === 'dly' || method === 'opt';
    const formatUnit = isTime ? timeUnitText : frequencyUnitText;
    this.valueEdit.init({
      name: t(name),
      value: state[field].value,
      unitVal: state[field].unit,
      options: [0, 1].map(unit => ({ label: formatUnit(unit), value: unit })),
      inputMaxLength: isTime ? 5 : 4,
      text: getRangeText(isTime, state.workMode),
      onSubmit: (value, unit) => {
        const isValid = this.sendValue(method, value, unit);
        if (!isValid) return alert(t('DIANJI输入数值错误'), '', [{ text: t('WODE确定') }]);
        this.valueEdit.closeAfter(closeDelay);
      },
    });
  }

  /** Sends the value from a dialog. Returns `false` and sends nothing if it isn't valid. */
  private sendValue(method: ValueMethod, value: string, unit: number): boolean {
    if (method === 'dly' || method === 'opt') return this.sendTime(method, value, unit);
    const frequency = { value, unit };
    if (!isFrequencyInRange(frequency, this.link.state.workMode)) return false;
    if (method === 'f-n' || method === 'f-u') return this.sendFrequencyLimit(method, frequency);
    this.link.sendFrequency(method, this.clampFrequency(frequency));
    return true;
  }

  /** Sends a time. Returns `false` and sends nothing if the controller can't store it. */
  private sendTime(method: 'dly' | 'opt', value: string, unit: number): boolean {
    const time = calTimeMQVal(value, unit);
    if (!time) return false;
    this.link.commonArrayMessage(method, time);
    return true;
  }

  /** Replaces a frequency outside the limits that the user has set by the nearest limit. */
  private clampFrequency(frequency: Quantity): Quantity {
    const { freqTopLimit, freqLowerLimit } = this.link.state;
    if (isAbove(frequency, freqTopLimit)) return freqTopLimit;
    return isAbove(freqLowerLimit, frequency) ? freqLowerLimit : frequency;
  }

  /**
   * Sends a new limit. If the present frequency is outside the new range, sends the limit as the new frequency too.
   * Returns `false` and sends nothing if a lower limit is above the upper one.
   */
  private sendFrequencyLimit(method: 'f-n' | 'f-u', limit: Quantity): boolean {
    const { freq, freqLowerLimit, freqTopLimit } = this.link.state;
    const isLowerLimit = method === 'f-n';
    const otherLimit = isLowerLimit ? freqTopLimit : freqLowerLimit;
    /** Whether a frequency would be outside the new range. */
    const excludes = (frequency: Quantity) => (isLowerLimit ? isAbove(limit, frequency) : isAbove(frequency, limit));
    if (excludes(otherLimit)) return false;
    if (excludes(freq)) this.link.sendFrequency('fre', limit);
    this.link.sendFrequency(method, limit);
    return true;
  }

  openLevelPicker(output: Output): void {
    const { state } = this.link;
    if (!state.hasStatus) return;
    const isActiveLevelHigh = Boolean(state[outputFields[output].activeLevel]);
    Object.assign(this.state, { levelPicker: { output }, inputVal: isActiveLevelHigh ? 1 : 0 });
  }

  sendActiveLevel(): void {
    const { levelPicker, inputVal } = this.state;
    if (!levelPicker) return;
    this.link.commonSingleMessage(`${levelPicker.output}_t`, inputVal);
    this.screen.runAfter(closeDelay, () => {
      // Meanwhile, the user may have closed this dialog and opened it again.
      const isSameDialog = this.state.levelPicker === levelPicker;
      if (isSameDialog) this.closeLevelPicker();
    });
  }

  closeLevelPicker(): void {
    this.state.levelPicker = undefined;
  }

  setBaudRate(rate: number): void {
    this.state.selectBoTeLvVisable = false;
    this.link.wenDuSheBeiSet('rate', rate);
  }
}
