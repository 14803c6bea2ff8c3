/**
 * The panel that sends commands to one slave or to all of them. Each control sends its command at once. The panel only
 * shows what was sent: the present state of the slaves is on their cards.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { t } from '../../../shell/i18n';
import { mqttClient } from '../../../shell/links/mqtt';
import { showOptimistically } from '../../../shell/links/optimisticUpdates';
import { Keypad } from '../../kit/entry/Keypad';
import { formatVoltage } from '../../kit/readings/formats';
import { isRecordStored } from '../../kit/readings/isRecordStored';
import {
  isTemperatureRegister,
  createRegisterKeypad,
  toRawRegisterValue,
  type EditableRegister,
  type RegisterName,
  registers,
  formatRegister,
} from '../../kit/readings/registers';
import { SlaveChoice } from '../choice/SlaveChoice';
import { isSlaveOnline, outputStates, type SlaveRecord } from '../slaveRecord';
import { convertRawValue, getTemperatureUnit, type Units } from '../units';
import { createAdvancedRows, type BatchButton, createCommonRows, type NumberRow, type SelectRow } from './batchRows';

/** Returns whether the command was sent. */
export type SendGroupCommand = (method: string, param: number[]) => boolean;

/** A number that the user has entered, with the unit on the keypad and the units of the slaves at that time. */
interface Entry {
  numberText: string;
  unit: string;
  units: Units;
}

function toRawValue(targetUnits: Units, register: EditableRegister, { numberText, unit, units }: Entry): number {
  if (isTemperatureRegister(register)) return convertRawValue(Number(numberText), register, units, targetUnits);
  return toRawRegisterValue(targetUnits, register, numberText, unit)!;
}

/** The longest delay to expect until the master's list shows the effect of a command, in ms. */
const maxReportDelay = 3000;
/** The numbers that the master's list contains, by control. */
const reportedNumbers = { setV: 'V-SET', setI: 'I-SET' } as const;

/** A value for each control. If a command is lost, only the value of its control is rolled back. */
type ByControl<Value> = Partial<Record<string, Value>>;

const createInitialState = () => ({
  /** The value of the highlighted button in each group of buttons. */
  segStates: observableState<ByControl<number>>({}),
  /** The position of the chosen option in each select. */
  selects: observableState<ByControl<number>>({}),
  /** The number that each number control has sent last. */
  afterUpdateValues: observableState<ByControl<Entry>>({}),
  /** Whether the advanced controls are visible. */
  advOpen: false,
  /** The select whose options the user sees at the moment. */
  openedSelect: undefined as SelectRow | undefined,
});

export class BatchControlPanel {
  readonly state = observableState({
    visible: false,
    ...createInitialState(),
  });
  readonly rows = { common: createCommonRows(), advanced: createAdvancedRows() };
  readonly choice = new SlaveChoice({
    onChosen: hasChanged => {
      if (hasChanged) this.clearSentValues();
    },
  });
  readonly keypad: Keypad;
  /** Returns the time since the last command, in ms. */
  private timeSinceCommand = () => Infinity;

  constructor(
    private readonly screen: Screen,
    private readonly send: SendGroupCommand,
  ) {
    this.keypad = new Keypad(screen);
  }

  /**
   * Chooses all slaves, and resets all controls except for the voltage and the current that were sent to all slaves.
   */
  openPanel(): void {
    // If a single slave was chosen, this clears all numbers that were sent to it.
    this.choice.selectDev();
    const { afterUpdateValues } = this.state;
    // The master's list shows whether the voltage and the current are still true. It doesn't contain the other numbers.
    for (const key of Object.keys(afterUpdateValues)) {
      const isReported = key in reportedNumbers;
      if (!isReported) afterUpdateValues[key] = undefined;
    }
    // Keep the object, so that a number still disappears if its command is lost.
    Object.assign(this.state, createInitialState(), { visible: true, afterUpdateValues });
  }

  /**
   * Runs when the user chooses another slave, because the values that were sent to the previous one would look like its
   * state. Replaces the state objects, so that a command for the previous slave that is lost now changes nothing.
   */
  private clearSentValues(): void {
    const { segStates, selects, afterUpdateValues } = createInitialState();
    Object.assign(this.state, { segStates, selects, afterUpdateValues });
  }

  closePanel(): void {
    this.state.visible = false;
  }

  /** Call this with each list that the master reports. */
  updateSlaves(records: readonly SlaveRecord[]): void {
    this.choice.updateSlaves(records);
    const { chosen } = this.choice.state;
    const recipients = records.filter(record => isSlaveOnline(record) && (!chosen || record.id === chosen.id));
    // Over a slow connection, the list may be older than the last command until the broker has acknowledged the
    // command.
    const isListOutdated = this.timeSinceCommand() <= maxReportDelay || mqttClient.hasUnacknowledgedMessages;
    if (!isListOutdated) recipients.forEach(record => this.clearDisprovedValues(record));
  }

  /**
   * Clears the sent values that differ from the state of a slave. Either the slave hasn't received the command, or
   * somebody else has changed its state since.
   */
  private clearDisprovedValues({ turnOn, raw, units }: SlaveRecord): void {
    const { segStates, afterUpdateValues } = this.state;
    const reportedPower = turnOn === outputStates.on ? 1 : 0;
    if (segStates['power'] !== reportedPower) segStates['power'] = undefined;
    for (const key of ['setV', 'setI'] as const) {
      const entry = afterUpdateValues[key];
      if (!entry) continue;
      // Without the previous value, a difference of one always counts as a rounding error.
      const sent = { record: [toRawValue(units, reportedNumbers[key], entry)], previousRecord: [] };
      if (!isRecordStored(sent, [raw[key]])) afterUpdateValues[key] = undefined;
    }
  }

  /**
   * Sends a command to the chosen slaves, and then shows a toast. `getValue` returns the value in the units of a slave.
   * `registerNames` are the registers that the value is for.
   */
  private handleBatchConfirm(method: string, getValue: (units: Units) => number, registerNames?: RegisterName[]): void {
    for (const { address, units } of this.choice.getRecipients(registerNames)) {
      this.timeSinceCommand = startStopwatch();
      const wasSent = this.send(method, [address, getValue(units)]);
      if (!wasSent) return;
    }
    this.screen.toastAtTop(t('指令已下发'));
  }

  isHighlighted({ group, value }: BatchButton): boolean {
    return this.state.segStates[group] === value;
  }

  /** Sends the button's command, and highlights the button. A second tap sends it again and removes the highlight. */
  toggleSeg(button: BatchButton): void {
    const { group, method, value } = button;
    const newValue = this.isHighlighted(button) ? undefined : value;
    showOptimistically(this.state.segStates, { [group]: newValue }, () => this.handleBatchConfirm(method, () => value));
  }

  /** Returns "--" until an option is selected. The first one would look like the slaves' present setting. */
  getSelectedLabel(row: SelectRow): string {
    return row.options.find((_, index) => this.isOptionSelected(row, index))?.label ?? '--';
  }

  /** Until the user has chosen an option, only an option without a value counts as selected. */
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

  getUnit({ key, register }: NumberRow): string {
    if (isTemperatureRegister(register)) return getTemperatureUnit(this.choice.units);
    return this.state.afterUpdateValues[key]?.unit ?? registers[register].unit;
  }

  formatValue(row: NumberRow): string {
    const { key, register, showsAsReading } = row;
    const entry = this.state.afterUpdateValues[key];
    if (!entry) return '--.--';
    // The unit next to the value is that of the slave that is chosen now, so convert the value.
    if (isTemperatureRegister(register)) return String(toRawValue(this.choice.units, register, entry));
    if (!showsAsReading) return entry.numberText;
    if (registers[register].unit === 'V') return formatVoltage(entry.numberText);
    const raw = toRawValue(entry.units, register, entry);
    return formatRegister({ ...entry.units, [register]: raw }, register);
  }

  editNumber(row: NumberRow): void {
    const { units } = this.choice;
    this.keypad.open({
      // `send` below replaces the empty function.
      ...createRegisterKeypad(units, row.register, () => undefined),
      ...row.overrides,
      title: row.label,
      unit: this.getUnit(row),
      allowNegative: false,
      validate: numberText => {
        if (numberText === undefined) this.screen.toastAtTop(t('值不能为空'));
        return numberText !== undefined;
      },
      send: (numberText, { unit }) => this.handleConfirm(row, { numberText, unit, units }),
    });
  }

  /** Sends the number that the user has entered, and shows it. */
  private handleConfirm(row: NumberRow, entry: Entry): void {
    showOptimistically(this.state.afterUpdateValues, { [row.key]: entry }, () =>
      this.handleBatchConfirm(row.method, units => toRawValue(units, row.register, entry), [row.register]),
    );
  }
}
