/** The offset of a thermostat's sensor, as its dialog edits it. */
import { watched } from '../../../navigation/Screen';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/typed';
import { unitSign } from '../../kit/readings/degrees';
import { rounded } from '../../kit/readings/decimals';
import { numberOf } from '../../kit/readings/numberOf';
import { unitOf } from '../line/status';
import type { ThermostatLine } from '../line/ThermostatLine';

export class Calibration {
  readonly state = watched({ isShowJiaoZheng: false });
  /** What was typed, and the unit that it was typed in. */
  private readonly form = new Draft<{ jiaoZhengWenDu?: string; unit?: 'C' | 'F' }>({});

  constructor(private readonly line: ThermostatLine) {}

  /** Without the draft the device's own. */
  private get letter() {
    return this.form.changes.unit ?? unitOf(this.line.state.status);
  }
  get unit(): string {
    return this.line.rules.sign ?? unitSign(this.letter, '°F');
  }
  get limit(): number {
    return this.line.rules.calibration[this.letter];
  }
  get jiaoZhengWenDu(): string {
    const { offset = NaN } = this.line.state.status ?? {};
    return this.form.changes.jiaoZhengWenDu ?? (Number.isFinite(offset) ? String(offset) : '');
  }
  /** Only a warning: it is sent all the same. */
  get jiaoZhengWenDuError(): boolean {
    return Math.abs(numberOf(this.form.changes.jiaoZhengWenDu)) > this.limit;
  }

  open(): void {
    this.line.find();
    this.state.isShowJiaoZheng = true;
  }

  close(): void {
    this.state.isShowJiaoZheng = false;
    this.form.drop();
  }

  type(text: string): void {
    this.form.change({ jiaoZhengWenDu: decimalTextFilter(text, { decimals: 1, negative: true }), unit: this.letter });
  }

  /** Somebody may have changed the device's unit since it was typed. */
  confirm(): void {
    const { letter, jiaoZhengWenDu: typed } = this;
    this.close();
    const converted = letter !== this.letter && rounded(numberOf(typed) * (letter === 'C' ? 9 / 5 : 5 / 9), 1);
    this.line.wenDuSheBeiSet('fix', converted || typed);
  }
}
