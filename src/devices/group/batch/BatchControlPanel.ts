/** Sends commands to all slaves or to one, each at once. It marks what it has sent; what the slaves do shows on their cards. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { ifThisIsLost, showEarly } from '../../../shell/links/early';
import { Keypad } from '../../kit/entry/Keypad';
import { formatVoltage } from '../../kit/readings/formats';
import { isTemperature, keypadFor, rawFor, type RegisterName, registers, shownOf } from '../../kit/readings/registers';
import { SlaveChoice } from '../choice/SlaveChoice';
import { converted, tempUnit, type Units } from '../units';
import { advancedRows, type BatchButton, commonRows, type NumberRow, type SelectRow } from './batchRows';

/** Tells whether the command left the phone. */
export type SendGroupCommand = (method: string, param: number[]) => boolean;

/** A number as it was confirmed, with the keypad's unit and the units of the slaves that it was typed for. */
interface Entry {
  number: string;
  unit: string;
  units: Units;
}

const rawIn = (to: Units, { register }: NumberRow, { number, unit, units }: Entry): number =>
  isTemperature(register) ? converted(Number(number), register, units, to) : rawFor(to, register, number, unit)!;

/** Each by itself: of two orders only one may be lost. */
type Marks<Value> = Partial<Record<string, Value>>;

const atOpening = () => ({
  /** By group, the value of the lit button. */
  segStates: watched<Marks<number>>({}),
  /** By select, the place of the chosen option. */
  selects: watched<Marks<number>>({}),
  advOpen: false,
  /** The select whose options are listed. */
  selecting: undefined as SelectRow | undefined,
});

export class BatchControlPanel {
  readonly state = watched({ visible: false, ...atOpening(), afterUpdateValues: watched<Marks<Entry>>({}) });
  readonly rows = { common: commonRows(), advanced: advancedRows() };
  readonly choice = new SlaveChoice();
  readonly keypad: Keypad;

  constructor(
    private readonly screen: Screen,
    private readonly send: SendGroupCommand,
  ) {
    this.keypad = new Keypad(screen);
  }

  /** The value boxes keep what they showed. */
  openPanel(): void {
    this.choice.selectDev();
    Object.assign(this.state, atOpening(), { visible: true });
  }

  closePanel(): void {
    this.state.visible = false;
  }

  private handleBatchConfirm(method: string, valueIn: (units: Units) => number, needs?: RegisterName[]): void {
    const recipients = this.choice.recipients(needs);
    if (!recipients.length) {
      ifThisIsLost()?.();
      return this.screen.toastAtTop(t('没有在线的从机'));
    }
    if (recipients.every(({ address, units }) => this.send(method, [address, valueIn(units)])))
      this.screen.toastAtTop(t('指令已下发'));
  }

  isLit({ group, value }: BatchButton): boolean {
    return this.state.segStates[group] === value;
  }

  toggleSeg(button: BatchButton): void {
    const { group, method, value } = button;
    const mark = this.isLit(button) ? undefined : value;
    showEarly(this.state.segStates, { [group]: mark }, () => this.handleBatchConfirm(method, () => value));
  }

  /** The option that is shown may otherwise be taken for what the slaves do. */
  isChosen({ key }: SelectRow): boolean {
    return this.state.selects[key] !== undefined;
  }

  selected({ key, options }: SelectRow): string {
    return options[this.state.selects[key] ?? 0]!.label;
  }

  /** A select that stands at an option without a value has it ticked; one where nothing was chosen yet has no tick. */
  isTicked({ key, options }: SelectRow, place: number): boolean {
    const chosen = this.state.selects[key];
    return chosen === undefined ? options[place]!.value === undefined : chosen === place;
  }

  setSelect({ key, method, options }: SelectRow, place: number): void {
    const { value } = options[place]!;
    this.state.selecting = undefined;
    showEarly(this.state.selects, { [key]: place }, () => {
      if (value !== undefined) this.handleBatchConfirm(method, () => value);
    });
  }

  unitOf({ key, register, own }: NumberRow): string {
    if (isTemperature(register)) return tempUnit(this.choice.units);
    return this.state.afterUpdateValues[key]?.unit ?? own?.unit ?? registers[register].unit;
  }

  valueOf(row: NumberRow): string {
    const { key, register, asReading } = row;
    const entry = this.state.afterUpdateValues[key];
    if (!entry) return '--.--';
    // The unit beside it follows the choice of slave.
    if (isTemperature(register)) return String(rawIn(this.choice.units, row, entry));
    if (!asReading) return entry.number;
    if (registers[register].unit === 'V') return formatVoltage(entry.number);
    return shownOf({ ...entry.units, [register]: rawIn(entry.units, row, entry) }, register);
  }

  edit(row: NumberRow): void {
    const { units } = this.choice;
    this.keypad.open({
      ...keypadFor(units, row.register, () => undefined),
      ...row.own,
      title: row.label,
      unit: this.unitOf(row),
      allowNegative: false,
      // An empty entry leaves the keypad open.
      whenEmpty: '',
      accepts: number => {
        if (!number) this.screen.toastAtTop(t('值不能为空'));
        return number !== '';
      },
      send: (number, { unit }) => this.handleConfirm(row, { number, unit, units }),
    });
  }

  private handleConfirm(row: NumberRow, entry: Entry): void {
    showEarly(this.state.afterUpdateValues, { [row.key]: entry }, () =>
      this.handleBatchConfirm(row.method, units => rawIn(units, row, entry), [row.register]),
    );
  }
}
