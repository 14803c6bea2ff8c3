/** The offset of a thermostat's sensor, as its dialog edits it. */
import { observableState } from '../../../navigation/Screen';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { unitSymbol } from '../../kit/readings/degrees';
import { roundDecimal } from '../../kit/readings/decimals';
import { numberOf } from '../../kit/readings/numberOf';
import { unitOf } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

export class Calibration {
  readonly state = observableState({ isShowJiaoZheng: false });
  /** What was typed, and the unit that it was typed in. */
  private readonly draft = new Draft<{ jiaoZhengWenDu?: string; unit?: 'C' | 'F' }>({});

  constructor(private readonly link: ThermostatLink) {}

  /** Without the draft the device's own. */
  private get unitLetter() {
    return this.draft.changes.unit ?? unitOf(this.link.state.status);
  }
  get unit(): string {
    return this.link.rules.unitSign ?? unitSymbol(this.unitLetter, '°F');
  }
  get limit(): number {
    return this.link.rules.maxOffset[this.unitLetter];
  }
  get jiaoZhengWenDu(): string {
    const { offset = NaN } = this.link.state.status ?? {};
    return this.draft.changes.jiaoZhengWenDu ?? (Number.isFinite(offset) ? String(offset) : '');
  }
  /** Only a warning: it is sent all the same. */
  get jiaoZhengWenDuError(): boolean {
    return Math.abs(numberOf(this.draft.changes.jiaoZhengWenDu)) > this.limit;
  }

  open(): void {
    this.link.find();
    this.state.isShowJiaoZheng = true;
  }

  close(): void {
    this.state.isShowJiaoZheng = false;
    this.draft.clearChanges();
  }

  setText(text: string): void {
    this.draft.change({
      jiaoZhengWenDu: decimalTextFilter(text, { decimals: 1, negative: true }),
      unit: this.unitLetter,
    });
  }

  /** Somebody may have changed the device's unit since it was typed. */
  confirm(): void {
    const { unitLetter, jiaoZhengWenDu: typed } = this;
    this.close();
    const converted =
      unitLetter !== this.unitLetter && roundDecimal(numberOf(typed) * (unitLetter === 'C' ? 9 / 5 : 5 / 9), 1);
    this.link.wenDuSheBeiSet('fix', converted || typed);
  }
}
