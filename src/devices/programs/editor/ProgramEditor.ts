/** Edits a new or existing program of any kind, and closes when the device has stored it. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { warnIfUnitChanged } from '../../kit/entry/warnIfUnitChanged';
import { roundDecimal } from '../../kit/readings/decimals';
import type { NumberFieldSpec, ProgramKind } from '../kinds/ProgramKind';
import { createProgram, type NumberFieldName, type Program, type TimeFieldName } from '../kinds/program';
import { ProgramUnits } from '../ProgramUnits';
import { NumberFieldEditing, NumberDraft } from '../numbers/NumberDraft';
import { findNumberPrefix } from '../numbers/rules';
import { CurveDraft } from './CurveDraft';
import { type EditorParams, ProgramSaver } from './ProgramSaver';

export class ProgramEditor extends Screen<EditorParams> {
  readonly state: {
    /**
     * The edited program. The numbers that the user types aren't in it: they stay in `numberDrafts` until the program
     * is saved.
     */
    program: Program;
    /** The time whose picker is open. */
    timePickerField: TimeFieldName | undefined;
  };
  readonly units = new ProgramUnits(this);
  readonly editing = new NumberFieldEditing(this);
  readonly curve: CurveDraft | undefined;
  /** The unit when the editor opened, or at the last tap on "Save". */
  private shownUnit = this.units.unitSymbol;
  private readonly numberDrafts = new Map<NumberFieldName, NumberDraft>();
  readonly saver: ProgramSaver;

  constructor(
    navigation: ScreenNavigation<EditorParams>,
    readonly kind: ProgramKind,
  ) {
    super(navigation);
    const { index = 1, item = createProgram(kind, index) } = this.params;
    this.state = observableState({ program: { ...item, id: index }, timePickerField: undefined });
    this.curve = item.curveList && new CurveDraft(item.curveList);
    const fieldNames = Object.keys(kind.getNumberFields(item, this.units)) as NumberFieldName[];
    for (const fieldName of fieldNames) {
      const draft = new NumberDraft(item[fieldName] ?? NaN, () => this.getNumberField(fieldName).rule);
      this.numberDrafts.set(fieldName, draft);
    }
    this.saver = new ProgramSaver(this, kind, () => this.editedProgram, this.units);
  }

  protected override onOpen() {
    this.saver.link.open();
  }

  protected override onClose() {
    this.saver.completeSaveOnClose();
  }

  getNumberField(fieldName: NumberFieldName): NumberFieldSpec {
    return this.kind.getNumberFields(this.state.program, this.units)[fieldName]!;
  }
  getNumberDraft(fieldName: NumberFieldName): NumberDraft {
    return this.numberDrafts.get(fieldName)!;
  }

  updateProgram(values: Partial<Program>): void {
    this.state.program = { ...this.state.program, ...values };
  }

  /** Closes the keyboard first, because it would cover the picker. */
  openTimePicker(fieldName: TimeFieldName): void {
    this.editing.finishEditing();
    this.state.timePickerField = fieldName;
  }

  toggleDay(day: number): void {
    this.updateProgram({ weekMask: this.state.program.weekMask ^ (1 << day) });
  }

  /**
   * Stores a choice. The numbers in `roundedFields` then have a different unit, but stay the same: 12.34 V becomes
   * 12.340 A. Does nothing while the decimals of one of them are unknown.
   */
  changeChoice(fieldName: NumberFieldName, value: number, roundedFields: readonly NumberFieldName[]): void {
    const drafts = roundedFields.map(name => this.getNumberDraft(name));
    const textsBefore = drafts.map(({ text }) => text);
    const hasUnknownDecimals = drafts.some(({ rule }) => !rule);
    if (hasUnknownDecimals) return;
    this.updateProgram({ [fieldName]: value });
    for (const [n, draft] of drafts.entries()) {
      const text = textsBefore[n]!;
      // The choice has changed the rules of the numbers.
      const newDecimals = draft.rule?.decimals ?? 0;
      draft.state.typed = roundDecimal(findNumberPrefix(text), newDecimals) ?? text;
    }
  }

  openActionTable(): void {
    this.editing.finishEditing();
    this.navigation.navigate(this.kind.family.actionTableRoute, this.units.routeParams);
  }

  /** Whether the program contains temperatures or humidities. Timers and sequences don't. */
  private get hasValuesInUnit(): boolean {
    const fields = Object.values(this.kind.getNumberFields(this.state.program, this.units));
    return fields.some(({ unit }) => unit === this.units.unitSymbol);
  }

  save(): void {
    const { curve, editing, numberDrafts } = this;
    editing.finishEditing();
    const typedUnit = this.shownUnit;
    this.shownUnit = this.units.unitSymbol;
    if (this.hasValuesInUnit) {
      const hasUnitChanged = warnIfUnitChanged(this, typedUnit, this.shownUnit);
      if (hasUnitChanged) return;
    }
    if (curve?.validationError) return this.toast(t(curve.validationError));
    const { origin, executionTime, stopTime } = this.state.program;
    // An interval with equal times never runs. Both are the present time until the user selects another one.
    const isNew = !origin.length;
    if (isNew && executionTime === stopTime) return this.toast(t('请选择时间'));
    const curveDrafts = curve?.numberDrafts ?? [];
    const canSave = editing.checkBeforeSaving([...numberDrafts.values(), ...curveDrafts]);
    if (canSave) this.saver.save();
  }

  /** The program with the typed numbers. Numbers whose decimals are still unknown keep their stored values. */
  private get editedProgram(): Program {
    const numbers: Partial<Record<NumberFieldName, number>> = {};
    for (const [fieldName, { rule, value }] of this.numberDrafts) {
      if (rule) numbers[fieldName] = value;
    }
    return { ...this.state.program, ...numbers, curveList: this.curve?.curveList };
  }
}
