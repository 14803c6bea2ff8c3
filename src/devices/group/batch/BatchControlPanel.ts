/** Sends commands to all slaves or to one, each at once. It marks what it has sent; what the slaves do shows on their cards. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { currentRollback, showOptimistically } from '../../../shell/links/optimistic';
import { Keypad } from '../../kit/entry/Keypad';
import { formatVoltage } from '../../kit/readings/formats';
import {
  isTemperature,
  registerKeypad,
  toRawRegister,
  type RegisterName,
  registers,
  formatRegister,
} from '../../kit/readings/registers';
import { SlaveChoice } from '../choice/SlaveChoice';
import { convertValue, tempUnit, type Units } from '../units';
import { advancedRows, type BatchButton, commonRows, type NumberRow, type SelectRow } from './batchRows';

/** Tells whether the command left the phone. */
export type SendGroupCommand = (method: string, param: number[]) => boolean;

/** A number as it was confirmed, with the keypad's unit and the units of the slaves that it was typed for. */
interface Entry {
  number: string;
  unit: string;
  units: Units;
}

const toRawValue = (targetUnits: Units, { register }: NumberRow, { number, unit, units }: Entry): number =>
  isTemperature(register)
    ? convertValue(Number(number), register, units, targetUnits)
    : toRawRegister(targetUnits, register, number, unit)!;

/** Each by itself: of two orders only one may be lost. */
type ByControl<Value> = Partial<Record<string, Value>>;

const initialState = () => ({
  /** By group, the value of the lit button. */
  segStates: observableState<ByControl<number>>({}),
  /** By select, the place of the chosen option. */
  selects: observableState<ByControl<number>>({}),
  advOpen: false,
  /** The select whose options are listed. */
  openedSelect: undefined as SelectRow | undefined,
});

export class BatchControlPanel {
  readonly state = observableState({
    visible: false,
    ...initialState(),
    afterUpdateValues: observableState<ByControl<Entry>>({}),
  });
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
    Object.assign(this.state, initialState(), { visible: true });
  }

  closePanel(): void {
    this.state.visible = false;
  }

  private handleBatchConfirm(method: string, getValue: (units: Units) => number, registerNames?: RegisterName[]): void {
    const recipients = this.choice.recipients(registerNames);
    if (!recipients.length) {
      currentRollback()?.();
      return this.screen.toastAtTop(t('没有在线的从机'));
    }
    if (recipients.every(({ address, units }) => this.send(method, [address, getValue(units)])))
      this.screen.toastAtTop(t('指令已下发'));
  }

  isHighlighted({ group, value }: BatchButton): boolean {
    return this.state.segStates[group] === value;
  }

  toggleSeg(button: BatchButton): void {
    const { group, method, value } = button;
    const newValue = this.isHighlighted(button) ? undefined : value;
    showOptimistically(this.state.segStates, { [group]: newValue }, () => this.handleBatchConfirm(method, () => value));
  }

  /** The option that is shown may otherwise be taken for what the slaves do. */
  isChosen({ key }: SelectRow): boolean {
    return this.state.selects[key] !== undefined;
  }

  selectedLabel({ key, options }: SelectRow): string {
    return options[this.state.selects[key] ?? 0]!.label;
  }

  /** A select that stands at an option without a value has it ticked; one where nothing was chosen yet has no tick. */
  isOptionSelected({ key, options }: SelectRow, index: number): boolean {
    const chosen = this.state.selects[key];
    return chosen === undefined ? options[index]!.value === undefined : chosen === index;
  }

  setSelect({ key, method, options }: SelectRow, index: number): void {
    const { value } = options[index]!;
    this.state.openedSelect = undefined;
    showOptimistically(this.state.selects, { [key]: index }, () => {
      if (value !== undefined) this.handleBatchConfirm(method, () => value);
    });
  }

  unitOf({ key, register, overrides }: NumberRow): string {
    if (isTemperature(register)) return tempUnit(this.choice.units);
    return this.state.afterUpdateValues[key]?.unit ?? overrides?.unit ?? registers[register].unit;
  }

  formatValue(row: NumberRow): string {
    const { key, register, showsAsReading } = row;
    const entry = this.state.afterUpdateValues[key];
    if (!entry) return '--.--';
    // The unit beside it follows the choice of slave.
    if (isTemperature(register)) return String(toRawValue(this.choice.units, row, entry));
    if (!showsAsReading) return entry.number;
    if (registers[register].unit === 'V') return formatVoltage(entry.number);
    return formatRegister({ ...entry.units, [register]: toRawValue(entry.units, row, entry) }, register);
  }

  edit(row: NumberRow): void {
    const { units } = this.choice;
    this.keypad.open({
      ...registerKeypad(units, row.register, () => undefined),
      ...row.overrides,
      title: row.label,
      unit: this.unitOf(row),
      allowNegative: false,
      // An empty entry leaves the keypad open.
      valueWhenEmpty: '',
      accepts: number => {
        if (!number) this.screen.toastAtTop(t('值不能为空'));
        return number !== '';
      },
      send: (number, { unit }) => this.handleConfirm(row, { number, unit, units }),
    });
  }

  private handleConfirm(row: NumberRow, entry: Entry): void {
    showOptimistically(this.state.afterUpdateValues, { [row.key]: entry }, () =>
      this.handleBatchConfirm(row.method, units => toRawValue(units, row, entry), [row.register]),
    );
  }
}
