/** The dialog for the calibration offset of a thermostat's sensor. */
import { observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter, formatNumberForCommand } from '../../kit/entry/numberText';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { roundDecimal } from '../../kit/readings/decimals';
import { parseNumber } from '../../kit/readings/parseNumber';
import { getUnit } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

export class Calibration {
  readonly state = observableState({
    /** Whether the dialog for the calibration offset is open. */
    isShowJiaoZheng: false,
  });
  /** The typed offset, and the unit that the device had at that time. Empty until the user types. */
  private readonly draft = new Draft<{ jiaoZhengWenDu?: string; unit?: 'C' | 'F' }>({});

  constructor(private readonly link: ThermostatLink) {}

  /** The unit of the typed offset, or the device's unit if the user has typed nothing. */
  private get unitLetter() {
    return this.draft.changes.unit ?? getUnit(this.link.state.status);
  }
  get unit(): string {
    return this.link.rules.unitSign ?? unitSymbol(this.unitLetter, { fahrenheit: '°F' });
  }
  /** The largest offset that can be sent, whether positive or negative. */
  get maxOffset(): number {
    return this.link.rules.maxOffset[this.unitLetter];
  }
  /** "Calibration temperature": the typed offset, or the reported one if the user has typed nothing. */
  get jiaoZhengWenDu(): string {
    const { offset = NaN } = this.link.state.status ?? {};
    return this.draft.changes.jiaoZhengWenDu ?? (Number.isFinite(offset) ? String(offset) : '');
  }
  /** Whether the typed offset is too large. The dialog then shows a warning, and stays open. */
  get jiaoZhengWenDuError(): boolean {
    return Math.abs(parseNumber(this.draft.changes.jiaoZhengWenDu)) > this.maxOffset;
  }

  open(): void {
    this.link.queryStatus();
    this.state.isShowJiaoZheng = true;
  }

  close(): void {
    this.state.isShowJiaoZheng = false;
    this.draft.clearChanges();
  }

  changeText(text: string): void {
    this.draft.changeSettings({
      jiaoZhengWenDu: decimalTextFilter(text, { decimals: 1, negative: true }),
      unit: this.unitLetter,
    });
  }

  /** Sends the offset. Converts it first if the device's unit has changed since the user typed it. */
  confirm(): void {
    if (this.jiaoZhengWenDuError) return;
    const { unitLetter: typedUnit, jiaoZhengWenDu: typedOffset } = this;
    const isNumber = formatNumberForCommand(typedOffset) !== undefined;
    if (!isNumber) return this.link.screen.toast(t('INDEXWENDU01不能为空'));
    this.close();
    const deviceUnit = getUnit(this.link.state.status);
    const offset = typedUnit === deviceUnit ? typedOffset : convertOffset(typedOffset, typedUnit);
    this.link.wenDuSheBeiSet('fix', offset);
  }
}

/** Converts a temperature difference to the other unit. */
function convertOffset(offset: string, unit: 'C' | 'F'): string {
  const factor = unit === 'C' ? 9 / 5 : 5 / 9;
  return roundDecimal(Number(offset) * factor, 1)!;
}
