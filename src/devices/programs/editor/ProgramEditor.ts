/** Edits a new or existing program of any kind, and closes when the device has stored it. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { roundDecimal } from '../../kit/readings/decimals';
import type { NumberFieldSpec, ProgramKind } from '../kinds/ProgramKind';
import { createProgram, type NumberSlot, type Program, type TimeSlot } from '../kinds/program';
import { ProgramUnits } from '../ProgramUnits';
import { NumberFieldEditing, NumberDraft } from '../numbers/NumberDraft';
import { findNumberPrefix } from '../numbers/rules';
import { CurveDraft } from './CurveDraft';
import { type EditorParams, ProgramSaver } from './ProgramSaver';

export class ProgramEditor extends Screen<EditorParams> {
  readonly state: {
    /** Doesn't contain what the user types into number fields. That stays in `numberDrafts` until the program is saved. */
    program: Program;
    /** The time whose picker is open. */
    pickerSlot: TimeSlot | undefined;
  };
  readonly units = new ProgramUnits(this);
  readonly editing = new NumberFieldEditing(this);
  readonly curve: CurveDraft | undefined;
  private readonly numberDrafts = new Map<NumberSlot, NumberDraft>();
  readonly saver: ProgramSaver;

  constructor(
    navigation: ScreenNavigation<EditorParams>,
    readonly kind: ProgramKind,
  ) {
    super(navigation);
    const { index = 1, item = createProgram(kind, index) } = this.params;
    this.state = observableState({ program: { ...item, id: index }, pickerSlot: undefined });
    this.curve = item.curveList && new CurveDraft(item.curveList);
    for (const slot of Object.keys(kind.getNumberFields(item, this.units)) as NumberSlot[])
      this.numberDrafts.set(slot, new NumberDraft(item[slot] ?? NaN, () => this.getNumberField(slot).rule));
    this.saver = new ProgramSaver(this, kind, () => this.editedProgram, this.units.updateActionCount);
  }

  protected override onOpen() {
    this.saver.link.open();
  }

  protected override onClose() {
    this.saver.onEditorClosed();
  }

  getNumberField(slot: NumberSlot): NumberFieldSpec {
    return this.kind.getNumberFields(this.state.program, this.units)[slot]!;
  }
  getNumberDraft(slot: NumberSlot): NumberDraft {
    return this.numberDrafts.get(slot)!;
  }

  updateProgram(values: Partial<Program>): void {
    this.state.program = { ...this.state.program, ...values };
  }

  /** Closes the keyboard first, because it would cover the picker. */
  openTimePicker(slot: TimeSlot): void {
    this.editing.finishEditing();
    this.state.pickerSlot = slot;
  }

  toggleDay(day: number): void {
    this.updateProgram({ weekMask: this.state.program.weekMask ^ (1 << day) });
  }

  /**
   * Stores a choice. The fields in `roundedSlots` then have a different meaning, but keep their numbers: 12.34 V becomes
   * 12.340 A. Does nothing while the decimals of one of them are unknown.
   */
  changeChoice(slot: NumberSlot, value: number, roundedSlots: readonly NumberSlot[]): void {
    const drafts = roundedSlots.map(name => this.getNumberDraft(name));
    const textsBefore = drafts.map(({ text }) => text);
    if (drafts.some(({ rule }) => !rule)) return;
    this.updateProgram({ [slot]: value });
    for (const [n, draft] of drafts.entries()) {
      const text = textsBefore[n]!;
      draft.state.typed = roundDecimal(findNumberPrefix(text), draft.rule?.decimals ?? 0) ?? text;
    }
  }

  openActionTable(): void {
    this.editing.finishEditing();
    this.navigation.navigate(this.kind.family.actionTableRoute, this.units.routeParams);
  }

  save(): void {
    const { curve, editing, numberDrafts } = this;
    editing.finishEditing();
    if (curve?.validationError) return this.toast(t(curve.validationError));
    const curveDrafts = curve?.numberDrafts ?? [];
    const allHaveValues = editing.checkAllHaveValues([...numberDrafts.values(), ...curveDrafts]);
    if (allHaveValues) this.saver.save();
  }

  /** The program with the typed numbers. Numbers whose decimals are still unknown keep their stored values. */
  private get editedProgram(): Program {
    const numbers: Partial<Record<NumberSlot, number>> = {};
    for (const [slot, { rule, value }] of this.numberDrafts) {
      if (rule) numbers[slot] = value;
    }
    return { ...this.state.program, ...numbers, curveList: this.curve?.curveList };
  }
}
