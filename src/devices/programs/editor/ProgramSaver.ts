/**
 * Saves a program on the device and then closes the editor. It queries the device's list before it writes, because
 * other phones may have changed the list meanwhile. A new program gets an id that is still free, and changes to an
 * existing program are merged with those from other phones.
 */
import { compareStructural } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt, equalsCode, parseShortText } from '../../kit/readings/readings';
import type { ProgramKind } from '../kinds/ProgramKind';
import {
  getChangedValues,
  findFreeId,
  type Program,
  parseProgram,
  buildRow,
  rowPositions,
  headerPositions,
} from '../kinds/program';
import { ProgramLink } from '../ProgramLink';
import type { ProgramUnits } from '../ProgramUnits';
import type { ProgramParams } from '../deviceFamily';

export interface EditorParams extends ProgramParams {
  item: Program;
  /** The program's id. A new program gets a different one if this id is in use when the user saves. */
  index: number;
  /** The ids that were in use when the editor opened. Only set for a new program. */
  usedIds: readonly number[];
  /**
   * Passes the written row to the program list, which shows it immediately. `isConfirmed` is false if the device hasn't
   * replied yet.
   */
  onSaved: (row: readonly unknown[], isConfirmed: boolean) => void;
  /** Runs when the editor closes after a timeout: the device may or may not have stored the program. */
  onClosedAfterTimeout: () => void;
}

/**
 * Whether two rows have the same weekdays and fields. Ignores the status, because the device switches a program off
 * after its only run.
 */
const hasSameValues = (row: readonly unknown[], otherRow: readonly unknown[]) =>
  compareStructural(row.slice(rowPositions.weekMask), otherRow.slice(rowPositions.weekMask));

export class ProgramSaver {
  /** The overlay is visible from the tap on "Save" until the device replies. */
  readonly busy: BusyOverlay;
  readonly link: ProgramLink;
  /** The ids that are in use, according to the last list and the replies since then. */
  private usedIds: Set<number>;
  /** Whether the program needs a new id: it isn't stored yet, or another phone has deleted it. */
  private isNew: boolean;
  /**
   * "querying": waiting for the list before the program is written. "writing": waiting for the reply to the write.
   * "stored": waiting for the list that shows whether another phone has used the same id. `undefined` unless a save is
   * in progress.
   */
  private step: 'querying' | 'writing' | 'stored' | undefined;
  /** The program in the editor at the last tap on "Save" or, before the first, when the editor opened. */
  private savedProgram: Program;
  /**
   * The values when the editor opened or when the device last stored the program. A value that differs from these was
   * changed by the user. Values that were written but not confirmed are missing, so that they are written again.
   */
  private baseline: Partial<Program>;
  /** The row that was last written or, before that, the row with which the editor opened. */
  private sentRow: readonly unknown[];
  /**
   * The number of replies to writes with this program's id since the last write. Replies to other phones count too, so
   * a second reply probably means that another phone has used the same id.
   */
  private writeReplyCount = 0;

  constructor(
    private readonly screen: Screen<EditorParams>,
    private readonly kind: ProgramKind,
    /** Returns the program as it is in the editor now. */
    private readonly getEditedProgram: () => Program,
    units: ProgramUnits,
  ) {
    this.busy = new BusyOverlay(screen);
    this.usedIds = new Set(screen.params.usedIds);
    this.savedProgram = getEditedProgram();
    this.baseline = { ...this.savedProgram };
    this.sentRow = this.savedProgram.origin;
    this.isNew = !this.sentRow.length;
    this.link = new ProgramLink(screen, kind.family, {
      tag: `${kind.methods.write} editor`,
      onList: rows => this.applyList(rows),
      replyHandlers: {
        [kind.methods.write]: param => this.handleWriteReply(param),
        rAiTotal: units.updateActionCount,
        tm_return: units.updateUnit,
      },
    });
  }

  /** Saves the program. Does nothing while the overlay is visible: a second tap would add a new program twice. */
  save(): void {
    if (this.busy.state.kaiGuanZheZhao) return;
    this.savedProgram = this.getEditedProgram();
    this.step = 'querying';
    this.busy.caoZuoZhongEnable();
    const listQuery = [this.kind.methods.read, [this.kind.type]] as const;
    this.link.queryOrAlert(listQuery);
    // Repeat the query once, because the query or its reply may be lost.
    this.screen.runAfter(3000, () => {
      if (this.step === 'querying' && this.busy.isUserWaiting) this.link.query(listQuery, 1);
    });
  }

  /**
   * Writes the program. `storedRow` is the row that the device has now. If it has changed since the editor opened, only
   * the user's changes are added to it. Otherwise, all values come from the editor, which may have rounded them.
   */
  private sendProgram(storedRow: unknown = this.sentRow): void {
    const { kind, savedProgram, baseline, sentRow, isNew } = this;
    const hasChangedSinceOpening = !isNew && storedRow !== savedProgram.origin;
    const storedProgram = hasChangedSinceOpening ? parseProgram(kind, storedRow) : undefined;
    const changes = getChangedValues(savedProgram, baseline);
    // These values count as changed until the device confirms that it has stored them.
    for (const name of Object.keys(changes)) delete baseline[name as keyof Program];
    const id = isNew ? findFreeId(this.usedIds) : parseNumber(sentRow[rowPositions.id]);
    this.sentRow = buildRow(kind, { ...savedProgram, ...storedProgram, ...changes, id });
    this.step = 'writing';
    this.writeReplyCount = 0;
    this.busy.caoZuoZhongEnable();
    this.link.commonArrayMessage([kind.methods.write, this.sentRow]);
  }

  /**
   * Handles the reply to a write, even if it is late. A reply that arrives before the write belongs to a different
   * command: the switches in the program list use the same method.
   */
  private handleWriteReply([, id, code]: unknown[]): void {
    const isSuccessful = equalsCode(code, 0);
    if (isSuccessful) this.usedIds.add(parseNumber(id));
    const isForThisProgram = equalsCode(id, parseNumber(this.sentRow[rowPositions.id]));
    if (!isForThisProgram) return;
    this.writeReplyCount++;
    const isExpected = this.step === 'writing' && this.writeReplyCount === 1;
    if (!isExpected) return;
    if (isSuccessful) {
      // If another phone has chosen the same free id, give it time to write its program too.
      this.screen.runAfter(100, () => this.reloadListThenFinish());
      return;
    }
    this.step = undefined;
    this.busy.hide();
    alert('', `edit error, code : ${parseShortText(code) ?? '--'}`);
  }

  /**
   * Runs when the device has stored the program. After adding a program, waits for the new list before the editor
   * closes, because another phone may have used the same id at the same moment.
   */
  private reloadListThenFinish(): void {
    this.updatePreviousScreens();
    this.step = 'stored';
    if (!this.isNew) return this.finishSaving();
    // The list may be lost.
    this.screen.runAfter(2000, () => {
      if (this.step === 'stored') this.finishSaving();
    });
  }

  private applyList([header, ...rows]: unknown[]): void {
    const isListOfThisKind = equalsCode(itemAt(header, headerPositions.listType), this.kind.type);
    if (!isListOfThisKind) return;
    this.usedIds = new Set(rows.map(row => parseNumber(itemAt(row, rowPositions.id))));
    const { sentRow, step } = this;
    const sentId = parseNumber(sentRow[rowPositions.id]);
    const storedRow = rows.find(row => equalsCode(itemAt(row, rowPositions.id), sentId));
    const isStoredAsSent = Array.isArray(storedRow) && hasSameValues(storedRow, sentRow);
    const isBeforeWrite = step === undefined || step === 'querying';
    // If a new program is already stored, an earlier write was successful, but its reply was lost.
    if (isBeforeWrite) this.isNew = !storedRow || (this.isNew && !isStoredAsSent);
    // Don't update `baseline` before the write: `savedProgram` already contains changes that haven't been written.
    if (step === 'querying') return this.sendAfterQuery(storedRow, isStoredAsSent);
    if (isStoredAsSent) this.baseline = { ...this.savedProgram };
    if (step === 'stored' && this.busy.state.kaiGuanZheZhao) {
      const isDifferentProgram = Boolean(storedRow) && !isStoredAsSent;
      const hasOtherPhoneUsedId = isDifferentProgram && this.writeReplyCount > 1;
      this.finishSavingOrChangeId(hasOtherPhoneUsedId);
    }
  }

  /** Writes the program when the device's list has arrived. `storedRow` is the program's row in that list. */
  private sendAfterQuery(storedRow: unknown, isStoredAsSent: boolean): void {
    if (!this.busy.isUserWaiting) return;
    const { sentRow } = this;
    const { status } = rowPositions;
    const hasSameStatus = equalsCode(itemAt(storedRow, status), parseNumber(sentRow[status]));
    const isUnchanged = isStoredAsSent && hasSameStatus;
    this.sendProgram(isUnchanged ? sentRow : storedRow);
  }

  /** Closes the editor, or writes the program again with a new id if another phone has used the same id. */
  private finishSavingOrChangeId(hasOtherPhoneUsedId: boolean): void {
    if (!hasOtherPhoneUsedId || !this.busy.isUserWaiting) return this.finishSaving();
    this.sendProgram();
    // Change the id only once. The device may also have changed the values and replied twice, which looks the same
    // here.
    this.isNew = false;
  }

  /** Closes the editor, unless the user has changed something since the tap on "Save". */
  private finishSaving(): void {
    this.busy.hide();
    this.isNew = false;
    this.step = undefined;
    const hasNewChanges = !compareStructural(this.getEditedProgram(), this.savedProgram);
    if (!hasNewChanges) this.screen.navigation.close();
  }

  /**
   * Completes the save if the user leaves the editor before the device has replied. After a timeout, only queries the
   * device, because the reply may be lost although the program is stored.
   */
  completeSaveOnClose(): void {
    if (!this.step) return;
    if (this.step === 'querying' && this.busy.isUserWaiting) this.sendProgram();
    this.updatePreviousScreens();
  }

  /** Shows the saved program in the program list. The replies to the queries update all previous screens. */
  private updatePreviousScreens(): void {
    const { methods, type, family } = this.kind;
    const { onSaved, onClosedAfterTimeout } = this.screen.params;
    const isConfirmed = this.writeReplyCount > 0;
    const hasTimedOut = !isConfirmed && !this.busy.state.kaiGuanZheZhao;
    const isWritten = this.step !== 'querying';
    if (hasTimedOut) onClosedAfterTimeout?.();
    else if (isWritten) onSaved?.(this.sentRow, isConfirmed);
    this.link.query([methods.read, [type]]);
    if (family.editorReloadsCounts) this.link.query(['rAiTotal']);
  }
}
