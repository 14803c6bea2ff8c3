/** Adds or changes one program of any kind, and goes back when the device has stored it. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { rounded } from '../../kit/readings/decimals';
import type { Field, Kind } from '../kinds/kind';
import { newProgram, type NumberSlot, type Program, type TimeSlot } from '../kinds/program';
import { Measures } from '../Measures';
import { Editing, Entry } from '../numbers/Entry';
import { leading } from '../numbers/rules';
import { Curve } from './Curve';
import { type EditorParams, Saving } from './Saving';

export class ProgramEditor extends Screen<EditorParams> {
  /** The program holds all but the typed numbers, which stay texts until Save. */
  readonly state: { program: Program; picker: TimeSlot | undefined };
  readonly measures = new Measures(this);
  readonly editing = new Editing(this);
  readonly curve: Curve | undefined;
  private readonly entries = new Map<NumberSlot, Entry>();
  readonly saving: Saving;

  constructor(
    place: Place<EditorParams>,
    readonly kind: Kind,
  ) {
    super(place);
    const { index = 1, item = newProgram(kind, index) } = this.params;
    this.state = watched({ program: { ...item, id: index }, picker: undefined });
    this.curve = item.curveList && new Curve(item.curveList);
    for (const slot of Object.keys(kind.fields(item, this.measures)) as NumberSlot[])
      this.entries.set(slot, new Entry(item[slot] ?? NaN, () => this.field(slot).rule));
    this.saving = new Saving(this, kind, () => this.form, this.measures.counted);
  }

  protected override open() {
    this.saving.line.open();
  }

  protected override close() {
    this.saving.closed();
  }

  field(slot: NumberSlot): Field {
    return this.kind.fields(this.state.program, this.measures)[slot]!;
  }
  entry(slot: NumberSlot): Entry {
    return this.entries.get(slot)!;
  }

  change(values: Partial<Program>): void {
    this.state.program = { ...this.state.program, ...values };
  }

  /** The keyboard would lie over the picker. */
  pick(slot: TimeSlot): void {
    this.editing.end();
    this.state.picker = slot;
  }

  toggleDay(day: number): void {
    this.change({ weekMask: this.state.program.weekMask ^ (1 << day) });
  }

  /** The numbers stay as they read: 12.34 volts become 12.340 amperes. So each must be readable first. */
  choose(slot: NumberSlot, value: number, rounds: readonly NumberSlot[]): void {
    const before = rounds.map(name => this.entry(name)).map(entry => ({ entry, text: entry.text }));
    if (before.some(({ entry }) => !entry.rule)) return;
    this.change({ [slot]: value });
    for (const { entry, text } of before) entry.state.typed = rounded(leading(text), entry.rule?.decimals ?? 0) ?? text;
  }

  openActions(): void {
    this.editing.end();
    this.place.navigate(this.kind.side.actionTable, this.measures.handOn);
  }

  save(): void {
    const { curve, editing, entries } = this;
    editing.end();
    if (curve?.refusal) return this.toast(t(curve.refusal));
    if (editing.areComplete([...entries.values(), ...(curve?.entries ?? [])])) this.saving.save();
  }

  /** A number that waits for its scale stands as it came. */
  private get form(): Program {
    const numbers = [...this.entries].flatMap(([slot, { rule, value }]) => (rule ? [[slot, value]] : []));
    return { ...this.state.program, ...Object.fromEntries(numbers), curveList: this.curve?.curveList };
  }
}
