/**
 * Brings a program into the device's store and then goes back. The device is asked for its list first: a new one takes a number
 * that is free at that moment, and of a stored one only what was changed here goes over what others have saved since.
 */
import { compareStructural } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt, isCode, textOf } from '../../kit/readings/readings';
import type { ProgramKind } from '../kinds/ProgramKind';
import { changedValues, findFreeId, type Program, parseProgram, buildRow } from '../kinds/program';
import { ProgramLink } from '../ProgramLink';
import type { ProgramParams } from '../deviceFamily';

export interface EditorParams extends ProgramParams {
  item: Program;
  /** The number that it is stored under; a new one gets another if this is in use by then. */
  index: number;
  /** For a new one: the numbers in use when it was begun. */
  usedIds: readonly number[];
  /** Tells the list beneath what was written: its own answer may come later, or never. */
  onSaved: (row: readonly unknown[], isConfirmed: boolean) => void;
}

/** The slots behind the switch, which goes off by itself when a program has run once. */
const isSameProgram = (one: readonly unknown[], other: readonly unknown[]) =>
  compareStructural(one.slice(3), other.slice(3));

export class ProgramSaver {
  /** From the tap to the device's word, or for ten seconds. */
  readonly busy: BusyOverlay;
  readonly link: ProgramLink;
  /** The numbers in use, as far as was heard. */
  private usedIds: Set<number>;
  /** Nobody has stored it yet, or somebody else has deleted it. */
  private isNew: boolean;
  private step: 'asks' | 'writes' | 'stored' | undefined;
  /** What stood in the form at opening, then at the last Save. */
  private savedForm: Program;
  /** The form as it was opened or last stored, without what is under way: what stands there otherwise was changed here. */
  private baseline: Partial<Program>;
  /** What was written last; before that, the row that the form began with. */
  private sentRow: readonly unknown[];
  /** How often its number was written since, by whomever. */
  private writeCount = 0;

  constructor(
    private readonly screen: Screen<EditorParams>,
    private readonly kind: ProgramKind,
    /** What stands in the form. */
    private readonly getForm: () => Program,
    onCounts: (param: unknown[]) => void,
  ) {
    this.busy = new BusyOverlay(screen, { singleTimeout: 'anew', toast: true });
    this.usedIds = new Set(screen.params.usedIds);
    this.savedForm = getForm();
    this.baseline = { ...this.savedForm };
    this.sentRow = this.savedForm.origin;
    this.isNew = !this.sentRow.length;
    this.link = new ProgramLink(screen, kind.family, {
      tag: `${kind.methods.write} editor`,
      onList: rows => this.applyList(rows),
      replyHandlers: { [kind.methods.write]: param => this.onWritten(param), rAiTotal: onCounts },
    });
  }

  /** An impatient hand would add a new one twice. */
  save(): void {
    if (this.busy.state.kaiGuanZheZhao) return;
    this.savedForm = this.getForm();
    this.step = 'asks';
    this.busy.caoZuoZhongEnable();
    const listQuery = [this.kind.methods.read, [this.kind.type]] as const;
    this.link.queryOrAlert(listQuery);
    // The device may have missed it, or its answer was lost.
    this.screen.runAfter(3000, () => this.step === 'asks' && this.busy.isUserWaiting && this.link.query(listQuery, 1));
  }

  /** What is new, or stands as it was opened, goes out as the form reads, which may round it. */
  private write(storedRow: unknown = this.sentRow): void {
    const { kind, savedForm, baseline, sentRow, isNew } = this;
    const storedProgram = isNew || storedRow === savedForm.origin ? undefined : parseProgram(kind, storedRow);
    const changes = changedValues(savedForm, baseline);
    for (const name of Object.keys(changes)) delete baseline[name as keyof Program];
    const id = isNew ? findFreeId(this.usedIds) : numberOf(sentRow[0]);
    this.sentRow = buildRow(kind, { ...savedForm, ...storedProgram, ...changes, id });
    this.step = 'writes';
    this.writeCount = 0;
    this.busy.caoZuoZhongEnable();
    this.link.commonArrayMessage([kind.methods.write, this.sentRow]);
  }

  /** However late. What came before the write answers somebody else: the list's switch has the same method. */
  private onWritten([, id, code]: unknown[]): void {
    if (isCode(code, 0)) this.usedIds.add(numberOf(id));
    if (!isCode(id, numberOf(this.sentRow[0]))) return;
    this.writeCount++;
    if (this.step !== 'writes' || this.writeCount > 1) return;
    // A second phone that has found the same number free needs a moment to write there too.
    if (isCode(code, 0)) return void this.screen.runAfter(100, () => this.onStored());
    this.step = undefined;
    this.busy.hide();
    alert('', `edit error, code : ${textOf(code) ?? '--'}`);
  }

  /** Two phones that save at the same moment have found the same number free, so the list has the last word. */
  private onStored(): void {
    this.updateScreensBelow();
    this.step = 'stored';
    if (this.isNew) this.screen.runAfter(2000, () => this.step === 'stored' && this.finish());
    else this.finish();
  }

  private applyList([header, ...rows]: unknown[]): void {
    if (!isCode(itemAt(header, 0), this.kind.type)) return;
    this.usedIds = new Set(rows.map(row => numberOf(itemAt(row, 0))));
    const { sentRow, step } = this;
    const storedRow = rows.find(row => isCode(itemAt(row, 0), numberOf(sentRow[0])));
    const isAsSent = Array.isArray(storedRow) && isSameProgram(storedRow, sentRow);
    // What went out before may have been stored, and its answer lost.
    if (!step || step === 'asks') this.isNew = !storedRow || (this.isNew && !isAsSent);
    // The form of a Save that has begun since is not what is listed.
    if (isAsSent && step !== 'asks') this.baseline = { ...this.savedForm };
    const { isUserWaiting } = this.busy;
    if (step === 'asks' && isUserWaiting) return this.write(isAsSent ? sentRow : storedRow);
    if (step !== 'stored' || !this.busy.state.kaiGuanZheZhao) return;
    // Once at most: a device may store it changed, and be heard twice.
    if (!isUserWaiting || !storedRow || isAsSent || this.writeCount < 2) return this.finish();
    this.write();
    this.isNew = false;
  }

  /** Not with what was typed since: the next Save writes that over what is stored now. */
  private finish(): void {
    this.busy.hide();
    this.isNew = false;
    this.step = undefined;
    if (compareStructural(this.getForm(), this.savedForm)) this.screen.navigation.close();
  }

  /** Who leaves earlier has saved all the same. */
  onEditorClosed(): void {
    if (!this.busy.state.kaiGuanZheZhao) return;
    if (this.step === 'asks' && this.busy.isUserWaiting) this.write();
    this.updateScreensBelow();
  }

  /** For the screens beneath. */
  private updateScreensBelow(): void {
    const { methods, type, family } = this.kind;
    if (this.step !== 'asks') this.screen.params.onSaved?.(this.sentRow, this.writeCount > 0);
    this.link.query([methods.read, [type]]);
    if (family.editorReloadsCounts) this.link.query(['rAiTotal']);
  }
}
