/** What the motor's page asks in a dialog: frequencies and times, the outputs' active levels, the Modbus rate. */
import { type Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t, type TextKey } from '../../shell/i18n';
import { ValueEdit } from '../kit/entry/ValueEdit';
import { calTimeMQVal, isAbove, type Quantity } from './codes';
import type { MotorFields } from './MotorFields';
import type { MotorLink } from './MotorLink';
import { type Output, outputFields } from './status';

/** By the field of the status that each edits. */
const valueDialogs = {
  freq: { name: 'SHEBEICAOZUO频率', method: 'fre' },
  freqLowerLimit: { name: 'DIANJI频率下限', method: 'f-n' },
  freqTopLimit: { name: 'DIANJI频率上限', method: 'f-u' },
  yanShiTime: { name: 'SHEBEICAOZUO延时启动时间', method: 'dly' },
  zuiDaTime: { name: 'SHEBEICAOZUO最大运行时间', method: 'opt' },
} as const satisfies Record<string, { name: TextKey; method: string }>;
export type MotorValue = keyof typeof valueDialogs;

export const timeUnitText = (unit: number): string => t(unit ? 'SC1000309' : 'SC1000310');
const frequencyUnitText = (unit: number): string => (unit ? 'Khz' : 'Hz');

/** A dialog stays this long after its button, whether or not the command has gone out by then. */
const closeDelay = 500;

export class MotorDialogs {
  readonly valueEdit: ValueEdit;
  readonly state = observableState({
    /** The picker of an output's active level, while it shows. */
    levelPicker: undefined as { output: Output } | undefined,
    /** 1 high, 0 low. */
    inputVal: 0,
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
    this.valueEdit.init({
      name: t(name),
      value: state[field].value,
      unitVal: state[field].unit,
      options: [0, 1].map(unit => ({ label: (isTime ? timeUnitText : frequencyUnitText)(unit), value: unit })),
      inputMaxLength: isTime ? 5 : 4,
      text: t(isTime ? 'DIANJI时间范围' : state.workMode === 0 ? 'DIANJI频率范围0' : 'DIANJI频率范围1'),
      onSubmit: (value, unit) => {
        if (value === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
        if (isTime) this.link.commonArrayMessage(method, calTimeMQVal(value, unit));
        else if (method === 'fre') this.link.sendFrequency(method, this.clampFrequency({ value, unit }));
        else if (!this.sendLimit(method, { value, unit }))
          return alert(t('DIANJI输入数值错误'), '', [{ text: t('WODE确定') }]);
        this.valueEdit.closeAfter(closeDelay);
      },
    });
  }

  private clampFrequency(entry: Quantity): Quantity {
    const { freqTopLimit, freqLowerLimit } = this.link.state;
    const cappedFrequency = isAbove(entry, freqTopLimit) ? freqTopLimit : entry;
    return isAbove(freqLowerLimit, cappedFrequency) ? freqLowerLimit : cappedFrequency;
  }

  /** A limit takes the frequency along. Tells whether it was sent: one that crosses the other limit is not. */
  private sendLimit(method: 'f-n' | 'f-u', limit: Quantity): boolean {
    const { freq, freqLowerLimit, freqTopLimit } = this.link.state;
    const crosses = (other: Quantity) => (method === 'f-n' ? isAbove(limit, other) : isAbove(other, limit));
    if (crosses(method === 'f-n' ? freqTopLimit : freqLowerLimit)) return false;
    if (crosses(freq)) this.link.sendFrequency('fre', limit);
    this.link.sendFrequency(method, limit);
    return true;
  }

  openLevelPicker(output: Output): void {
    const { state } = this.link;
    if (!state.hasStatus) return;
    Object.assign(this.state, { levelPicker: { output }, inputVal: state[outputFields[output].active] ? 1 : 0 });
  }

  submitLevel(): void {
    const { levelPicker, inputVal } = this.state;
    if (!levelPicker) return;
    this.link.commonSingleMessage(`${levelPicker.output}_t`, inputVal);
    this.screen.runAfter(closeDelay, () => this.state.levelPicker === levelPicker && this.closeLevelPicker());
  }

  closeLevelPicker(): void {
    this.state.levelPicker = undefined;
  }

  setBaudRate(rate: number): void {
    this.state.selectBoTeLvVisable = false;
    this.link.wenDuSheBeiSet('rate', rate);
  }
}
