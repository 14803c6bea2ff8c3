/** Inching of a thermostat's relay. Unlike a relay's it takes 0 seconds, says nothing, and no report overwrites the typing. */
import { watched } from '../../../navigation/Screen';
import { decimalTextFilter, within } from '../../kit/entry/typed';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is } from '../../kit/readings/readings';
import type { ThermostatLine } from '../line/ThermostatLine';

export type TimeField = 'minutes' | 'seconds';

export class ThermostatInching {
  readonly state = watched({
    isShowZiSuo: false,
    /** Nothing until the device has told. */
    isOn: undefined as boolean | undefined,
    /** The keep time that the device has told, and the fields that were touched since the dialog opened. */
    reported: { minutes: '', seconds: '' },
    edited: {} as Partial<Record<TimeField, string>>,
  });

  constructor(
    private readonly line: ThermostatLine,
    /** The least time is a second in all: minutes count too. */
    private readonly addsMinutes?: boolean,
  ) {}

  open(): void {
    Object.assign(this.state, { isShowZiSuo: true, edited: {} });
    this.line.tellModule('{"method":"rself","commandContent":"0"}');
  }

  reported(param: unknown): void {
    if (!Array.isArray(param)) return;
    const total = Math.max(0, Math.trunc(numberOf(at(param, 1))) || 0);
    this.state.isOn = !is(at(param, 0), 0);
    this.state.reported = { minutes: String(Math.floor(total / 60)), seconds: String(total % 60) };
  }

  textOf(field: TimeField): string {
    return this.state.edited[field] ?? this.state.reported[field];
  }

  focus(field: TimeField): void {
    this.hold(field, this.textOf(field));
  }

  /** A zero typed into seconds becomes 1 where they held none, or where there are no minutes. */
  type(field: TimeField, text: string): void {
    const kept = within(decimalTextFilter(text, { decimals: 0 }), '0', '59');
    const isNone = !Number(this.textOf(this.addsMinutes ? 'minutes' : 'seconds'));
    this.hold(field, field === 'seconds' && kept === '0' && isNone ? '1' : kept);
  }

  private hold(field: TimeField, text: string) {
    this.state.edited = { ...this.state.edited, [field]: text };
  }

  /** A setting that was never read is not written over. */
  jiDianQiZiSuoUpdate(): void {
    const { isOn } = this.state;
    const seconds = Number(this.textOf('minutes')) * 60 + Number(this.textOf('seconds'));
    Object.assign(this.state, { isShowZiSuo: false, edited: {} });
    if (isOn !== undefined) this.line.tellModule(`{"method":"wself","param":[${isOn ? 1 : 0},${seconds}]}`);
  }
}
