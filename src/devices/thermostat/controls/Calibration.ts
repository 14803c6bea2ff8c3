/** The offset of a thermostat's sensor, as its dialog edits it. */
import { watched } from '../../../navigation/Screen';
import { decimalTextFilter } from '../../kit/entry/typed';
import { unitSign } from '../../kit/readings/degrees';
import { numberOf } from '../../kit/readings/numberOf';
import { unitOf } from '../line/status';
import type { ThermostatLine } from '../line/ThermostatLine';

export class Calibration {
  readonly state = watched({
    isShowJiaoZheng: false,
    jiaoZhengWenDu: '',
    /** What was typed stands against all reports until it is confirmed, also while the dialog is closed. */
    jiaoZhengWenDuValueBianGengZhong: false,
  });

  constructor(private readonly line: ThermostatLine) {}

  get unit(): string {
    return this.line.rules.sign ?? unitSign(unitOf(this.line.state.status), '°F');
  }
  get limit(): number {
    return this.line.rules.calibration[unitOf(this.line.state.status)];
  }
  /** Only a warning: it is sent all the same. */
  get jiaoZhengWenDuError(): boolean {
    const { jiaoZhengWenDu, jiaoZhengWenDuValueBianGengZhong } = this.state;
    return jiaoZhengWenDuValueBianGengZhong && Math.abs(numberOf(jiaoZhengWenDu)) > this.limit;
  }

  /** Asks for a fresh status, and does not wait for it. */
  open(): void {
    this.line.wenDuSheBeiSet('find', '');
    this.line.busy.answered();
    this.state.isShowJiaoZheng = true;
  }

  reported(offset: number): void {
    if (!this.state.jiaoZhengWenDuValueBianGengZhong)
      this.state.jiaoZhengWenDu = Number.isFinite(offset) ? String(offset) : '';
  }

  type(text: string): void {
    this.state.jiaoZhengWenDuValueBianGengZhong = true;
    this.state.jiaoZhengWenDu = decimalTextFilter(text, { decimals: 1, negative: true });
  }

  confirm(): void {
    this.line.wenDuSheBeiSet('fix', this.state.jiaoZhengWenDu);
    this.state.jiaoZhengWenDuValueBianGengZhong = false;
    this.state.isShowJiaoZheng = false;
  }
}
