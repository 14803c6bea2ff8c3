/** The dialog for the calibration offset of a regulator's sensor. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter, formatNumberForCommand } from '../../kit/entry/numberText';
import { warnIfUnitChanged } from '../../kit/entry/warnIfUnitChanged';
import { normalizeDecimal } from '../../kit/readings/decimals';
import { parseNumber } from '../../kit/readings/parseNumber';
import { unitSymbol } from '../../kit/readings/temperatureUnits';

export class CalibrationOffset {
  readonly state = observableState({
    /** Whether the dialog for the calibration offset is open. */
    isShowJiaoZheng: false,
  });
  readonly form = new Draft({
    /** The calibration offset. Empty until the device reports it. */
    jiaoZhengWenDu: '',
    /** The sign of the unit in which the user has typed the offset. `undefined` if the user has typed nothing. */
    unit: undefined as string | undefined,
  });

  constructor(
    private readonly screen: Screen,
    private readonly getUnit: () => string | undefined,
    private readonly send: (offset: string) => void,
  ) {}

  private get unitSign(): string {
    return unitSymbol(this.getUnit(), { fallback: '' });
  }

  /** The largest offset, whether positive or negative. */
  get maxOffset(): number {
    return this.getUnit() === 'F' ? 18 : 10;
  }

  /** Whether the typed offset is too large. The dialog then shows a warning, and stays open. */
  get isTooLarge(): boolean {
    return Math.abs(parseNumber(this.form.changes.jiaoZhengWenDu)) > this.maxOffset;
  }

  open(): void {
    this.form.clearChanges();
    this.state.isShowJiaoZheng = true;
  }

  applyReport(offset: number): void {
    this.form.applyReport({ jiaoZhengWenDu: normalizeDecimal(offset) ?? '' });
  }

  changeOffset(text: string): void {
    // After clearing the field, the user types a new number, in the present unit.
    const typedUnit = text ? this.form.changes.unit : undefined;
    this.form.changeSettings({
      jiaoZhengWenDu: decimalTextFilter(text, { decimals: 1, negative: true }),
      unit: typedUnit ?? this.unitSign,
    });
  }

  confirm(): void {
    const { unit: typedUnit } = this.form.changes;
    if (typedUnit !== undefined) {
      const hasUnitChanged = warnIfUnitChanged(this.screen, typedUnit, this.unitSign);
      if (hasUnitChanged) return this.form.clearChanges();
    }
    if (this.isTooLarge) return;
    const offset = formatNumberForCommand(this.form.values.jiaoZhengWenDu);
    if (offset === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    this.send(offset);
    this.state.isShowJiaoZheng = false;
  }
}
