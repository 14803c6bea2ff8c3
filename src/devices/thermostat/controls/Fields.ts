/** Numbers that the user types with the phone's keyboard. They are sent when the keyboard closes. */
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { PendingEdit, type RejectedText } from '../../kit/entry/PendingEdit';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { parseNumber } from '../../kit/readings/parseNumber';
import { roundDecimal } from '../../kit/readings/decimals';
import { type Range, labelText } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';
import type { ValueName, Values } from './Values';

/** When a number is compared with its range: while the user types, or before it is sent. */
export type RangeCheckTime = 'typing' | 'sending';

export interface FieldConfig {
  title: string;
  unit: string;
  /**
   * The reported value, or NaN if the report doesn't contain it. Before the first report it is `undefined`, and nothing
   * is sent.
   */
  value: number | undefined;
  decimals: number;
  /** Whether the user can only type whole numbers. Without this, one decimal is allowed. */
  isWhole?: boolean;
  /** Without this, the number isn't compared with a range. */
  check?: { when: RangeCheckTime; range: Range };
  send(numberText: string): void;
}

const isOutOfRange = (value: number, [min, max]: Range) => value < min || value > max;

export class Fields<Key extends string> {
  readonly pendingEdit: PendingEdit<Key>;

  constructor(
    private readonly screen: Screen,
    readonly getFieldConfig: (key: Key) => FieldConfig,
  ) {
    this.pendingEdit = new PendingEdit<Key>(screen, {
      filter: (key, text) => this.filterText(getFieldConfig(key), text),
      commit: (key, numberText) => this.checkAndSend(getFieldConfig(key), numberText),
      getUnit: key => getFieldConfig(key).unit,
      onMissingNumber: () => this.showEmptyToast(),
    });
  }

  getReportedText(key: Key): string | undefined {
    const { value, decimals } = this.getFieldConfig(key);
    return roundDecimal(value, decimals);
  }

  /**
   * Returns the text that the field shows after a change. A number that is out of range is replaced by the reported
   * value.
   */
  private filterText({ value, isWhole, check }: FieldConfig, typed: string): string | RejectedText {
    const text = decimalTextFilter(typed, { decimals: isWhole ? 0 : 1, negative: true });
    if (check?.when !== 'typing') return text;
    if (!text) {
      this.showEmptyToast();
      return text;
    }
    if (!isOutOfRange(parseNumber(text), check.range)) return text;
    this.showRangeToast(check.range);
    return { restoredText: Number.isFinite(value) ? String(value) : '' };
  }

  private checkAndSend(config: FieldConfig, numberText: string) {
    const { check, value } = config;
    const rangeToCheck = check?.when === 'sending' ? check.range : undefined;
    if (rangeToCheck && isOutOfRange(Number(numberText), rangeToCheck)) return this.showRangeToast(rangeToCheck);
    const hasReported = value !== undefined;
    if (hasReported) config.send(numberText);
  }

  private showEmptyToast() {
    this.screen.toast(t('INDEXWENDU01不能为空'));
  }

  private showRangeToast([, , errorText]: Range) {
    this.screen.toast(t(errorText));
  }
}

/** Creates the configuration of the field for one of the `Values`. Without `when`, the range is not checked. */
export function createValueFieldConfig(
  link: ThermostatLink,
  values: Values,
  name: ValueName,
  when?: RangeCheckTime,
): FieldConfig {
  const { method, title, range, unit, decimalPlaces } = values.getValueConfig(name);
  // Models for high temperatures take only whole degrees in the fields that are checked while the user types.
  const takesWholeDegrees = when === 'typing' && link.state.flags.isGaoWen;
  return {
    title: labelText(title),
    unit,
    value: link.state.status?.[name],
    decimals: decimalPlaces,
    isWhole: decimalPlaces === 0 || takesWholeDegrees,
    check: when && { when, range },
    send: numberText => link.wenDuSheBeiSet(method, numberText),
  };
}
