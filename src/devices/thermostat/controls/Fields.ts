/** Numbers of a thermostat that are typed with the phone's keyboard, and go out when that goes. */
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { PendingEdit, type RejectedText } from '../../kit/entry/PendingEdit';
import { decimalTextFilter, toWireNumber } from '../../kit/entry/numberText';
import { numberOf } from '../../kit/readings/numberOf';
import { roundDecimal } from '../../kit/readings/decimals';
import { type Range, labelText } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';
import type { ValueName, Values } from './Values';

/** When a field's range counts: at every key, or when it is sent. */
export type RangeCheck = 'typing' | 'sending';

export interface FieldConfig {
  title: string;
  unit: string;
  /** As the device has told it; NaN where its report lacks it. Before any report nothing, and the field does not act. */
  value: number | undefined;
  decimals: number;
  /** It takes no decimal; otherwise one. */
  isWhole?: boolean;
  check?: [when: RangeCheck, range: Range];
  send(number: string): void;
}

const isOutOfRange = (value: number, [min, max]: Range) => value < min || value > max;

export class Fields<Key extends string> {
  readonly edit: PendingEdit<Key>;

  constructor(
    private readonly screen: Screen,
    readonly configOf: (key: Key) => FieldConfig,
  ) {
    this.edit = new PendingEdit<Key>(screen, {
      filter: (key, text) => this.filter(configOf(key), text),
      commit: (key, text) => this.commit(configOf(key), text),
    });
  }

  reportedText(key: Key): string | undefined {
    const { value, decimals } = this.configOf(key);
    return roundDecimal(value, decimals);
  }

  private filter({ value, isWhole, check }: FieldConfig, typed: string): string | RejectedText {
    const text = decimalTextFilter(typed, { decimals: isWhole ? 0 : 1, negative: true });
    if (check?.[0] !== 'typing') return text;
    if (!text) this.screen.toast(t('INDEXWENDU01不能为空'));
    if (!isOutOfRange(numberOf(text), check[1])) return text;
    this.screen.toast(t(check[1][2]));
    return { previousText: Number.isFinite(value) ? String(value) : '' };
  }

  private commit(config: FieldConfig, text: string) {
    const { check } = config;
    const number = toWireNumber(text);
    // An empty text counts as 0 here.
    if (check?.[0] === 'sending' && isOutOfRange(Number(text), check[1])) this.screen.toast(t(check[1][2]));
    else if (number === undefined) this.screen.toast(t('INDEXWENDU01不能为空'));
    else if (config.value !== undefined) config.send(number);
  }
}

/** The field of a value in the status. */
export function valueField(link: ThermostatLink, values: Values, name: ValueName, when?: RangeCheck): FieldConfig {
  const { method, title, range, unit, decimalPlaces } = values.configOf(name);
  const wholeDegrees = when === 'typing' && link.state.flags.isGaoWen;
  return {
    title: labelText(title),
    unit,
    value: link.state.status?.[name],
    decimals: decimalPlaces,
    isWhole: decimalPlaces === 0 || wholeDegrees,
    check: when && [when, range],
    send: number => link.wenDuSheBeiSet(method, number),
  };
}
