/**
 * The action table. Each row is one step of a sequence: two values and a duration. The user edits the values in the
 * table and saves each row separately.
 */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { joinTexts, t } from '../../../shell/i18n';
import { askToConfirm } from '../../kit/entry/askToConfirm';
import { warnIfUnitChanged } from '../../kit/entry/warnIfUnitChanged';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt, equalsCode, parseShortText } from '../../kit/readings/readings';
import { AiListType } from '../../kit/readings/entryCounts';
import type { NumberFieldSpec } from '../kinds/ProgramKind';
import { headerPositions } from '../kinds/program';
import { ProgramUnits } from '../ProgramUnits';
import { NumberFieldEditing, NumberDraft } from '../numbers/NumberDraft';
import { minutesActionRule, createSupplyActionRule, regulatorActionRule } from '../numbers/rules';
import { type Message, ProgramLink } from '../ProgramLink';
import { supplyFamily, type ProgramParams, type DeviceFamily, regulatorFamily } from '../deviceFamily';

interface TableKind {
  family: DeviceFamily;
  columns(units: ProgramUnits): NumberFieldSpec[];
  /** When to query the entry counts. They are also queried after a row is deleted. */
  reloadsCounts: 'afterStoring' | 'onClosing';
  /** The overlay also disappears after replies that belong to other lists. */
  anyReplyHidesOverlay?: true;
  hidesAddWhenFull?: true;
}

export const tables = {
  supply: {
    family: supplyFamily,
    columns: ({ currentDecimals }) => [
      { label: `${t('SC1000313')} (V)`, rule: createSupplyActionRule(2) },
      { label: `${t('SC1000314')} (A)`, rule: createSupplyActionRule(currentDecimals) },
      { label: `${t('SC1000342')} (S)`, rule: createSupplyActionRule(0) },
    ],
    reloadsCounts: 'afterStoring',
  },
  regulator: {
    family: regulatorFamily,
    columns(units) {
      const { unit } = units.state;
      const mark = unit === 'C' || unit === 'F' ? units.unitSymbol : '%';
      return [
        {
          label: joinTexts(units.pickLabelByUnit('INDEXWENDU01启动温度', 'DUOLU开始湿度'), `(${mark})`),
          rule: regulatorActionRule,
        },
        {
          label: joinTexts(units.pickLabelByUnit('WENDUAI结束温度', 'WENDUAI结束湿度'), `(${mark})`),
          rule: regulatorActionRule,
        },
        { label: `${t('SC1000342')} (${t('分钟')})`, rule: minutesActionRule },
      ];
    },
    reloadsCounts: 'onClosing',
    anyReplyHidesOverlay: true,
    hidesAddWhenFull: true,
  },
} satisfies Record<string, TableKind>;

const listType = AiListType.actions;
const listQuery: Message = ['rAiList', [listType]];
/** The positions of the two values and the duration in a row of the device's list. */
const valuePositions = [2, 3, 4];
const maxRows = 20;
/**
 * How long a command may wait to be sent, in ms. After that it is dropped, because the user no longer expects its
 * effect.
 */
const commandTimeout = 10_000;

/** A row of the table. Messages identify it by its position, which starts at 1. */
export interface Action {
  key: number;
  cells: readonly NumberDraft[];
  /** The values that the device has stored, as a text. `undefined` until a new row is stored. */
  reported?: string;
}

const isStored = ({ reported }: Action): boolean => reported !== undefined;

/** A command from the save or the delete button of a row, until the device replies. */
interface PendingCommand {
  key: number;
  /** The values to save. `undefined` to delete the row. */
  values?: readonly (number | undefined)[];
  /** Returns the time since the tap, in ms. */
  age: () => number;
  /** The row's position in the command that was sent. `undefined` until then. */
  sentPosition?: number;
}

/** Whether a list from the device contains the values of a save command at the position to which they were sent. */
const isSaveConfirmed = ({ values, sentPosition }: PendingCommand, storedValues: readonly number[][]): boolean =>
  values !== undefined && sentPosition !== undefined && String(storedValues[sentPosition - 1]) === String(values);

export class ActionTable extends Screen<ProgramParams> {
  readonly state = observableState<{
    /** The rows of the table. `undefined` until the device has sent its list. */
    actions: readonly Action[] | undefined;
  }>({
    actions: undefined,
  });
  readonly busy = new BusyOverlay(this);
  readonly editing = new NumberFieldEditing(this);
  private readonly units = new ProgramUnits(this);
  private readonly link: ProgramLink;
  /** The unit when the table opened, or at the last attempt to save a row. */
  private shownUnit = this.units.unitSymbol;
  private lastKey = 0;
  /** These commands are sent one after the other, because each can change the positions of the other rows. */
  private pendingCommands: readonly PendingCommand[] = [];

  constructor(
    navigation: ScreenNavigation<ProgramParams>,
    private readonly tableKind: TableKind,
  ) {
    super(navigation);
    this.link = new ProgramLink(this, tableKind.family, {
      tag: 'action table',
      queries: [listQuery],
      queriesBeforeSubscribing: true,
      needsData: () => !this.state.actions,
      onList: rows => this.applyList(rows),
      replyHandlers: {
        wListAction: reply => this.handleReply('save', reply),
        dAiList: reply => this.handleReply('delete', reply),
        tm_return: this.units.updateUnit,
      },
    });
  }

  get actions(): readonly Action[] {
    return this.state.actions ?? [];
  }
  get columns(): NumberFieldSpec[] {
    return this.tableKind.columns(this.units);
  }
  get showsAddButton(): boolean {
    return !this.tableKind.hidesAddWhenFull || this.actions.length < maxRows;
  }
  /**
   * Whether the user can add a row. False until the device has sent its list, because a new row would otherwise
   * overwrite the first one.
   */
  get canAdd(): boolean {
    const { actions } = this.state;
    return actions !== undefined && actions.length < maxRows && actions.every(isStored);
  }

  /** Whether the user has changed the row and the device hasn't stored that yet. Such a row has a save button. */
  isUnsaved(action: Action): boolean {
    const { cells, reported } = action;
    const isTyped = cells.some(({ state }) => state.typed !== undefined);
    if (!isTyped) return false;
    const values = cells.map(({ value }) => value);
    return isStored(action) ? String(values) !== reported : values.some(value => value !== undefined);
  }

  protected override onOpen() {
    // There won't be a reply, and the other commands would wait for it.
    this.listen('orderLost', key => {
      if (key === this.navigation.key) this.pendingCommands = [];
    });
    this.busy.caoZuoZhongEnable();
    this.link.open();
  }

  /** If a command is still waiting for the device's list, sends it now. */
  protected override onClose() {
    this.sendNextCommand();
    const hasUnansweredCommand = this.pendingCommands.length > 0;
    if (this.tableKind.reloadsCounts === 'onClosing' || hasUnansweredCommand) this.link.query(['rAiTotal']);
  }

  private createAction(values: readonly number[], reported?: string): Action {
    const cells = values.map((value, n) => new NumberDraft(value, () => this.columns[n]?.rule));
    return { key: ++this.lastKey, cells, reported };
  }

  private applyList([header, ...rows]: unknown[]): void {
    const isActionList = equalsCode(itemAt(header, headerPositions.listType), listType);
    if (!isActionList) return;
    const storedValues = rows
      .map(row => valuePositions.map(position => parseNumber(itemAt(row, position))))
      .filter(values => values.every(Number.isFinite));
    const [command, ...laterCommands] = this.pendingCommands;
    const sentCommand = command?.sentPosition ? command : undefined;
    // If the reply to a save is lost, the list confirms it too.
    if (sentCommand && isSaveConfirmed(sentCommand, storedValues)) this.applyCommand(sentCommand);
    const storedRows = this.createStoredRows(storedValues);
    const newRows = this.actions.filter(row => !isStored(row));
    this.state.actions = [...storedRows, ...newRows];
    if (sentCommand && this.hasTakenEffect(sentCommand)) {
      this.pendingCommands = laterCommands;
      // The reply was lost, so the counts on the previous screens are outdated too.
      this.link.query(['rAiTotal']);
    }
    this.sendNextCommand();
    if (!this.pendingCommands.length) this.busy.hide();
  }

  /**
   * Creates the rows for a list from the device. A row with the same values as before keeps what the user has typed,
   * even if rows above it were deleted.
   */
  private createStoredRows(storedValues: readonly number[][]): Action[] {
    const rowsBefore = this.actions.filter(isStored);
    let deletedCount = rowsBefore.length - storedValues.length;
    return storedValues.map(values => {
      const reported = String(values);
      let row = rowsBefore.shift();
      // A row with other values was probably deleted, so compare with the next one.
      while (row && row.reported !== reported && deletedCount > 0) {
        deletedCount--;
        row = rowsBefore.shift();
      }
      return row?.reported === reported ? row : this.createAction(values, reported);
    });
  }

  /** Whether the table shows the result of a command: the row has the saved values, or is deleted. */
  private hasTakenEffect({ key, values }: PendingCommand): boolean {
    const row = this.actions.find(action => action.key === key);
    return values ? row?.reported === values.join() : !row;
  }

  /** Handles the reply to a command, which may come from another phone. */
  private handleReply(commandType: 'save' | 'delete', [repliedListType, position, code]: unknown[]): void {
    const isForActionTable = equalsCode(repliedListType, listType);
    if (isForActionTable || this.tableKind.anyReplyHidesOverlay) this.busy.hide();
    if (!isForActionTable) return;
    const [command, ...laterCommands] = this.pendingCommands;
    const isExpectedReply =
      command?.sentPosition !== undefined &&
      equalsCode(position, command.sentPosition) &&
      commandType === (command.values ? 'save' : 'delete');
    // The reply doesn't belong to a command of this screen, so another phone has changed the table.
    if (!isExpectedReply) return this.link.query(listQuery);
    this.pendingCommands = laterCommands;
    this.queryBeforeNextCommand();
    if (!equalsCode(code, 0)) return this.toast(`error code:${parseShortText(code) ?? '--'}`);
    this.applyCommand(command);
    if (commandType === 'delete' || this.tableKind.reloadsCounts === 'afterStoring') this.link.query(['rAiTotal']);
  }

  /** Updates or removes the row after the device has executed its command. */
  private applyCommand({ key, values }: PendingCommand): void {
    if (values) {
      const reported = String(values);
      this.state.actions = this.actions.map(row => (row.key === key ? { ...row, reported } : row));
    } else this.removeRow(key);
  }

  private removeRow(key: number): void {
    this.state.actions = this.actions.filter(row => row.key !== key);
  }

  addNewAction(): void {
    if (this.canAdd) this.state.actions = [...this.actions, this.createAction([NaN, NaN, NaN])];
  }

  saveAction({ key, cells }: Action): void {
    this.editing.finishEditing();
    const typedUnit = this.shownUnit;
    this.shownUnit = this.units.unitSymbol;
    if (warnIfUnitChanged(this, typedUnit, this.shownUnit)) return;
    const values = cells.map(({ value }) => value);
    const canSave = this.editing.checkBeforeSaving(cells);
    if (canSave) this.queueCommand(key, values);
  }

  removeAction({ key }: Action): void {
    askToConfirm(this, t('WODE子账号管理确认删除数据吗'), () => {
      const isNew = this.actions.some(row => row.key === key && !isStored(row));
      if (isNew) this.removeNewRow(key);
      else this.queueCommand(key);
    });
  }

  /**
   * Removes a row that the device hasn't stored. Doesn't send the delete command, because another phone may have stored
   * a row at the same position meanwhile.
   */
  private removeNewRow(key: number): void {
    this.pendingCommands = this.pendingCommands.filter(command => command.key !== key);
    this.removeRow(key);
    // If the row was being saved, the device may have stored it after all.
    this.link.query(listQuery);
    this.link.query(['rAiTotal']);
  }

  private queueCommand(key: number, values?: PendingCommand['values']): void {
    const others = this.pendingCommands.filter(other => other.key !== key && other.age() <= commandTimeout);
    this.pendingCommands = [...others, { key, values, age: startStopwatch() }];
    this.queryBeforeNextCommand();
  }

  /** Queries the list first, because the positions of the rows may have changed. `applyList` then sends the command. */
  private queryBeforeNextCommand(): void {
    if (!this.pendingCommands.length) return;
    this.busy.caoZuoZhongEnable();
    this.link.queryOrAlert(listQuery);
  }

  /**
   * Sends the next command, unless the device hasn't replied to the previous one. Drops commands that are too old or
   * whose row no longer exists.
   */
  private sendNextCommand(): void {
    const [command, ...laterCommands] = this.pendingCommands;
    const isSent = command?.sentPosition !== undefined;
    if (!command || isSent) return;
    const { key, values, age } = command;
    const index = this.actions.findIndex(row => row.key === key);
    const isRowMissing = index < 0;
    const isLate = age() > commandTimeout;
    if (isLate && !this.isClosing) this.toast(t('SC1000168'));
    if (isLate || isRowMissing) {
      this.pendingCommands = laterCommands;
      this.sendNextCommand();
      return;
    }
    const position = index + 1;
    this.pendingCommands = [{ ...command, sentPosition: position }, ...laterCommands];
    const message: Message = values
      ? ['wListAction', [position, listType, ...values]]
      : ['dAiList', [listType, position]];
    this.link.commonArrayMessage(message);
  }
}
