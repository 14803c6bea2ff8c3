/** What the motor's page asks in a dialog: frequencies and times, the outputs' active levels, the Modbus rate. */
import { type Screen, watched } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t, type TextKey } from '../../shell/i18n';
import { ValueEdit } from '../kit/entry/ValueEdit';
import { calTimeMQVal, isAbove, type Quantity } from './codes';
import type { MotorFields } from './MotorFields';
import type { MotorLine } from './MotorLine';
import { type Output, outputs } from './status';

/** By the field of the status that each edits. */
const valueDialogs = {
  freq: { name: 'SHEBEICAOZUO频率', method: 'fre' },
  freqLowerLimit: { name: 'DIANJI频率下限', method: 'f-n' },
  freqTopLimit: { name: 'DIANJI频率上限', method: 'f-u' },
  yanShiTime: { name: 'SHEBEICAOZUO延时启动时间', method: 'dly' },
  zuiDaTime: { name: 'SHEBEICAOZUO最大运行时间', method: 'opt' },
} as const satisfies Record<string, { name: TextKey; method: string }>;
export type MotorValue = keyof typeof valueDialogs;

export const timeUnitOf = (unit: number): string => t(unit ? 'SC1000309' : 'SC1000310');
const frequencyUnitOf = (unit: number): string => (unit ? 'Khz' : 'Hz');

/** A dialog stays this long after its button, whether or not the command has gone out by then. */
const lingering = 500;

export class MotorDialogs {
  readonly value: ValueEdit;
  readonly state = watched({
    /** The picker of an output's active level, while it shows. */
    picking: undefined as { output: Output } | undefined,
    /** 1 high, 0 low. */
    inputVal: 0,
    selectBoTeLvVisable: false,
  });

  constructor(
    private readonly screen: Screen,
    private readonly fields: MotorFields,
    private readonly line: MotorLine,
  ) {
    this.value = new ValueEdit(screen);
  }

  openValue(field: MotorValue): void {
    const { state } = this.line;
    if (!state.hasStatus) return;
    this.fields.abandon();
    const { name, method } = valueDialogs[field];
    const isTime = method === 'dly' || method === 'opt';
    this.value.init({
      name: t(name),
      value: state[field].value,
      unitVal: state[field].unit,
      options: [0, 1].map(unit => ({ label: (isTime ? timeUnitOf : frequencyUnitOf)(unit), value: unit })),
      inputMaxLength: isTime ? 5 : 4,
      text: t(isTime ? 'DIANJI时间范围' : state.workMode === 0 ? 'DIANJI频率范围0' : 'DIANJI频率范围1'),
      onSubmit: (value, unit) => {
        if (value === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
        if (isTime) this.line.commonArrayMessage(method, calTimeMQVal(value, unit));
        else if (method === 'fre') this.line.sendFrequency(method, this.insideLimits({ value, unit }));
        else if (!this.setLimit(method, { value, unit }))
          return alert(t('DIANJI输入数值错误'), '', [{ text: t('WODE确定') }]);
        this.value.closeAfter(lingering);
      },
    });
  }

  private insideLimits(entry: Quantity): Quantity {
    const { freqTopLimit, freqLowerLimit } = this.line.state;
    const capped = isAbove(entry, freqTopLimit) ? freqTopLimit : entry;
    return isAbove(freqLowerLimit, capped) ? freqLowerLimit : capped;
  }

  /** A limit takes the frequency along. Tells whether it was sent: one that crosses the other limit is not. */
  private setLimit(method: 'f-n' | 'f-u', limit: Quantity): boolean {
    const { freq, freqLowerLimit, freqTopLimit } = this.line.state;
    const passes = (other: Quantity) => (method === 'f-n' ? isAbove(limit, other) : isAbove(other, limit));
    if (passes(method === 'f-n' ? freqTopLimit : freqLowerLimit)) return false;
    if (passes(freq)) this.line.sendFrequency('fre', limit);
    this.line.sendFrequency(method, limit);
    return true;
  }

  openLevel(output: Output): void {
    const { state } = this.line;
    if (!state.hasStatus) return;
    Object.assign(this.state, { picking: { output }, inputVal: state[outputs[output].active] ? 1 : 0 });
  }

  submitLevel(): void {
    const { picking, inputVal } = this.state;
    if (!picking) return;
    this.line.commonSingleMessage(`${picking.output}_t`, inputVal);
    this.screen.later(lingering, () => this.state.picking === picking && this.closeLevel());
  }

  closeLevel(): void {
    this.state.picking = undefined;
  }

  chooseRate(rate: number): void {
    this.state.selectBoTeLvVisable = false;
    this.line.wenDuSheBeiSet('rate', rate);
  }
}
