/** Adds or changes one program of any kind, and goes back when the device has stored it. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { roundDecimal } from '../../kit/readings/decimals';
import type { NumberFieldSpec, ProgramKind } from '../kinds/ProgramKind';
import { createProgram, type NumberSlot, type Program, type TimeSlot } from '../kinds/program';
import { ProgramUnits } from '../ProgramUnits';
import { Editing, Entry } from '../numbers/Entry';
import { numberPrefix } from '../numbers/rules';
import { Curve } from './Curve';
import { type EditorParams, ProgramSaver } from './ProgramSaver';

export class ProgramEditor extends Screen<EditorParams> {
  /** The program holds all but the typed numbers, which stay texts until Save. */
  readonly state: { program: Program; picker: TimeSlot | undefined };
  readonly units = new ProgramUnits(this);
  readonly editing = new Editing(this);
  readonly curve: Curve | undefined;
  private readonly entries = new Map<NumberSlot, Entry>();
  readonly saver: ProgramSaver;

  constructor(
    navigation: ScreenNavigation<EditorParams>,
    readonly kind: ProgramKind,
  ) {
    super(navigation);
    const { index = 1, item = createProgram(kind, index) } = this.params;
    this.state = observableState({ program: { ...item, id: index }, picker: undefined });
    this.curve = item.curveList && new Curve(item.curveList);
    for (const slot of Object.keys(kind.numberFields(item, this.units)) as NumberSlot[])
      this.entries.set(slot, new Entry(item[slot] ?? NaN, () => this.field(slot).rule));
    this.saver = new ProgramSaver(this, kind, () => this.editedProgram, this.units.applyCounts);
  }

  protected override onOpen() {
    this.saver.link.open();
  }

  protected override onClose() {
    this.saver.onEditorClosed();
  }

  field(slot: NumberSlot): NumberFieldSpec {
    return this.kind.numberFields(this.state.program, this.units)[slot]!;
  }
  entry(slot: NumberSlot): Entry {
    return this.entries.get(slot)!;
  }

  change(values: Partial<Program>): void {
    this.state.program = { ...this.state.program, ...values };
  }

  /** The keyboard would lie over the picker. */
  openTimePicker(slot: TimeSlot): void {
    this.editing.finish();
    this.state.picker = slot;
  }

  toggleDay(day: number): void {
    this.change({ weekMask: this.state.program.weekMask ^ (1 << day) });
  }

  /** The numbers stay as they read: 12.34 volts become 12.340 amperes. So each must be readable first. */
  changeChoice(slot: NumberSlot, value: number, roundedSlots: readonly NumberSlot[]): void {
    const before = roundedSlots.map(name => this.entry(name)).map(entry => ({ entry, text: entry.text }));
    if (before.some(({ entry }) => !entry.rule)) return;
    this.change({ [slot]: value });
    for (const { entry, text } of before)
      entry.state.typed = roundDecimal(numberPrefix(text), entry.rule?.decimals ?? 0) ?? text;
  }

  openActions(): void {
    this.editing.finish();
    this.navigation.navigate(this.kind.family.actionTableRoute, this.units.routeParams);
  }

  save(): void {
    const { curve, editing, entries } = this;
    editing.finish();
    if (curve?.validationError) return this.toast(t(curve.validationError));
    if (editing.checkComplete([...entries.values(), ...(curve?.entries ?? [])])) this.saver.save();
  }

  /** A number that waits for its scale stands as it came. */
  private get editedProgram(): Program {
    const numbers = [...this.entries].flatMap(([slot, { rule, value }]) => (rule ? [[slot, value]] : []));
    return { ...this.state.program, ...Object.fromEntries(numbers), curveList: this.curve?.curveList };
  }
}
