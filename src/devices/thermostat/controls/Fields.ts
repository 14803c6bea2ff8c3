/** Numbers of a thermostat that are typed with the phone's keyboard, and go out when that goes. */
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { PendingEdit, type PutBack } from '../../kit/entry/PendingEdit';
import { decimalTextFilter, onWire } from '../../kit/entry/typed';
import { numberOf } from '../../kit/readings/numberOf';
import { rounded } from '../../kit/readings/decimals';
import { type Range, say } from '../line/models';
import type { ThermostatLine } from '../line/ThermostatLine';
import type { ValueName, Values } from './Values';

/** When a field's range counts: at every key, or when it is sent. */
export type Check = 'typing' | 'sending';

export interface FieldRow {
  title: string;
  unit: string;
  /** As the device has told it; NaN where its report lacks it. Before any report nothing, and the field does not act. */
  value: number | undefined;
  decimals: number;
  /** It takes no decimal; otherwise one. */
  isWhole?: boolean;
  check?: [when: Check, range: Range];
  send(number: string): void;
}

const isOutside = (value: number, [least, most]: Range) => value < least || value > most;

export class Fields<Key extends string> {
  readonly edit: PendingEdit<Key>;

  constructor(
    private readonly screen: Screen,
    readonly rowOf: (key: Key) => FieldRow,
  ) {
    this.edit = new PendingEdit<Key>(screen, {
      filter: (key, text) => this.filter(rowOf(key), text),
      commit: (key, text) => this.commit(rowOf(key), text),
    });
  }

  reported(key: Key): string | undefined {
    const { value, decimals } = this.rowOf(key);
    return rounded(value, decimals);
  }

  private filter({ value, isWhole, check }: FieldRow, typed: string): string | PutBack {
    const text = decimalTextFilter(typed, { decimals: isWhole ? 0 : 1, negative: true });
    if (check?.[0] !== 'typing') return text;
    if (!text) this.screen.toast(t('INDEXWENDU01不能为空'));
    if (!isOutside(numberOf(text), check[1])) return text;
    this.screen.toast(t(check[1][2]));
    return { old: Number.isFinite(value) ? String(value) : '' };
  }

  private commit(row: FieldRow, text: string) {
    const { check } = row;
    const number = onWire(text);
    // An empty text counts as 0 here.
    if (check?.[0] === 'sending' && isOutside(Number(text), check[1])) this.screen.toast(t(check[1][2]));
    else if (number === undefined) this.screen.toast(t('INDEXWENDU01不能为空'));
    else if (row.value !== undefined) row.send(number);
  }
}

/** The field of a value in the status. */
export function valueField(line: ThermostatLine, values: Values, name: ValueName, when?: Check): FieldRow {
  const { method, title, range, unit, decimalPlaces } = values.rowOf(name);
  const wholeDegrees = when === 'typing' && line.state.flags.isGaoWen;
  return {
    title: say(title),
    unit,
    value: line.state.status?.[name],
    decimals: decimalPlaces,
    isWhole: decimalPlaces === 0 || wholeDegrees,
    check: when && [when, range],
    send: number => line.wenDuSheBeiSet(method, number),
  };
}
