/** The rows that sequences play, each of two values and a duration. They are edited in place and stored one by one. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/timers';
import { joinTexts, t } from '../../../shell/i18n';
import { askToConfirm } from '../../kit/entry/askToConfirm';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt, isCode, textOf } from '../../kit/readings/readings';
import { AiListType } from '../../kit/readings/counts';
import type { NumberFieldSpec } from '../kinds/ProgramKind';
import { ProgramUnits } from '../ProgramUnits';
import { Editing, Entry } from '../numbers/Entry';
import { minutesAction, rawAction, tenthsAction } from '../numbers/rules';
import { type Message, ProgramLink } from '../ProgramLink';
import { power, type ProgramParams, type DeviceFamily, thermostat } from '../deviceFamily';

interface TableKind {
  family: DeviceFamily;
  columns(units: ProgramUnits): NumberFieldSpec[];
  /** When the counts are asked for, besides after a delete. */
  reloadsCounts: 'afterStoring' | 'onClosing';
  /** The reply to a write or a delete of any other list lowers the cover too. */
  anyReplyHidesOverlay?: true;
  hidesAddWhenFull?: true;
}

export const tables = {
  power: {
    family: power,
    columns: ({ currentDecimals }) => [
      { label: `${t('SC1000313')} (V)`, rule: rawAction(2) },
      { label: `${t('SC1000314')} (A)`, rule: rawAction(currentDecimals) },
      { label: `${t('SC1000342')} (S)`, rule: rawAction(0) },
    ],
    reloadsCounts: 'afterStoring',
  },
  thermostat: {
    family: thermostat,
    columns(units) {
      const { unit } = units.state;
      const mark = unit === 'C' || unit === 'F' ? units.unitSymbol : '%';
      return [
        {
          label: joinTexts(units.quantityLabel('INDEXWENDU01启动温度', 'DUOLU开始湿度'), `(${mark})`),
          rule: tenthsAction,
        },
        {
          label: joinTexts(units.quantityLabel('WENDUAI结束温度', 'WENDUAI结束湿度'), `(${mark})`),
          rule: tenthsAction,
        },
        { label: `${t('SC1000342')} (${t('分钟')})`, rule: minutesAction },
      ];
    },
    reloadsCounts: 'onClosing',
    anyReplyHidesOverlay: true,
    hidesAddWhenFull: true,
  },
} satisfies Record<string, TableKind>;

const listType = AiListType.actions;
const listQuery: Message = ['rAiList', [listType]];
const maxRows = 20;
/** In ms. Nobody expects any more that an older order does something. */
const commandTimeout = 10_000;

/** Its number is its position in the table, from 1. */
export interface Action {
  key: number;
  cells: readonly Entry[];
  /** What the device holds there; nothing until it has stored one that was added here. */
  reported?: string;
}

/** A tick or a cross that was tapped. */
interface PendingCommand {
  key: number;
  /** As they stood there then; without them the row is deleted. */
  values?: readonly (number | undefined)[];
  age: () => number;
  /** Where it has gone. */
  sentPosition?: number;
}

export class ActionTable extends Screen<ProgramParams> {
  /** Nothing until the device has listed them; and the key of the row that has the tick in place of its cross. */
  readonly state = observableState<{ actions: readonly Action[] | undefined; unsavedKey: number | undefined }>({
    actions: undefined,
    unsavedKey: undefined,
  });
  readonly busy = new BusyOverlay(this, { singleTimeout: 'anew', toast: true });
  readonly editing = new Editing(this, entry => {
    this.state.unsavedKey = this.actions.find(({ cells }) => cells.includes(entry))?.key;
  });
  private readonly units = new ProgramUnits(this);
  private readonly link: ProgramLink;
  private lastKey = 0;
  /** Only the first is under way: it may move the rows of the others. */
  private pendingCommands: readonly PendingCommand[] = [];

  constructor(
    navigation: ScreenNavigation<ProgramParams>,
    private readonly table: TableKind,
  ) {
    super(navigation);
    this.link = new ProgramLink(this, table.family, {
      tag: 'action table',
      queries: [listQuery],
      queriesBeforeSubscribing: true,
      needsData: () => !this.state.actions,
      onList: rows => this.applyList(rows),
      replyHandlers: {
        wListAction: reply => this.handleReply(reply, true),
        dAiList: reply => this.handleReply(reply, false),
      },
    });
  }

  get actions(): readonly Action[] {
    return this.state.actions ?? [];
  }
  get columns(): NumberFieldSpec[] {
    return this.table.columns(this.units);
  }
  get showsAdd(): boolean {
    return !this.table.hidesAddWhenFull || this.actions.length < maxRows;
  }
  /** Before the device's list a new row would be written over its first. */
  get canAdd(): boolean {
    const { actions } = this.state;
    return actions !== undefined && actions.length < maxRows && actions.every(({ reported }) => reported);
  }

  protected override onOpen() {
    this.listen('orderLost', key => key === this.navigation.key && (this.pendingCommands = []));
    this.busy.caoZuoZhongEnable();
    this.link.open();
  }

  /** Who leaves before the list has come has ordered it all the same. */
  protected override onClose() {
    this.sendNextCommand();
    if (this.table.reloadsCounts === 'onClosing') this.link.query(['rAiTotal']);
  }

  private createAction(values: readonly number[], reported?: string): Action {
    const cells = values.map((value, n) => new Entry(value, () => this.columns[n]?.rule));
    return { key: ++this.lastKey, cells, reported };
  }

  private applyList([header, ...rows]: unknown[]): void {
    if (!isCode(itemAt(header, 0), listType)) return;
    const stored = rows
      .map(row => [2, 3, 4].map(slot => numberOf(itemAt(row, slot))))
      .filter(values => values.every(Number.isFinite));
    // An answer may be lost, and what is listed tells the same.
    const [command, ...others] = this.pendingCommands;
    if (command?.sentPosition && command.values && String(stored[command.sentPosition - 1]) === String(command.values))
      this.applyCommand(command);
    // A row that reads as before is the same one, also where others have gone, and keeps what is typed there.
    const before = this.actions.filter(({ reported }) => reported);
    let removedCount = before.length - stored.length;
    const listed = stored.map(values => {
      let row = before.shift();
      while (row && row.reported !== String(values) && removedCount-- > 0) row = before.shift();
      return row?.reported === String(values) ? row : this.createAction(values, String(values));
    });
    this.state.actions = [...listed, ...this.actions.filter(({ reported }) => !reported)];
    const row = this.actions.find(({ key }) => key === command?.key);
    if (command?.sentPosition && row?.reported === command.values?.join()) this.pendingCommands = others;
    this.sendNextCommand();
    if (!this.pendingCommands.length) this.busy.hide();
  }

  private handleReply([replyType, position, code]: unknown[], isStoreReply: boolean): void {
    if (isCode(replyType, listType) || this.table.anyReplyHidesOverlay) this.busy.hide();
    if (!isCode(replyType, listType)) return;
    const [command, ...others] = this.pendingCommands;
    // Somebody else's phone has changed the table.
    if (!command?.sentPosition || !isCode(position, command.sentPosition) || isStoreReply !== Boolean(command.values))
      return this.link.query(listQuery);
    this.pendingCommands = others;
    this.startNextCommand();
    if (!isCode(code, 0)) return this.toast(`error code:${textOf(code) ?? '--'}`);
    this.applyCommand(command);
    if (!isStoreReply || this.table.reloadsCounts === 'afterStoring') this.link.query(['rAiTotal']);
  }

  /** The device has done it. Until then a row keeps its tick. */
  private applyCommand({ key, values }: PendingCommand): void {
    if (this.state.unsavedKey === key) this.state.unsavedKey = undefined;
    const changed = (row: Action) => (values ? { ...row, reported: String(values) } : []);
    this.state.actions = this.actions.flatMap(row => (row.key === key ? changed(row) : row));
  }

  addNewAction(): void {
    if (this.canAdd) this.state.actions = [...this.actions, this.createAction([NaN, NaN, NaN])];
  }

  store({ key, cells }: Action): void {
    this.editing.finish();
    const values = cells.map(({ value }) => value);
    if (this.editing.checkComplete(cells)) this.queueCommand(key, values);
  }

  remove({ key }: Action): void {
    askToConfirm(this, t('WODE子账号管理确认删除数据吗'), () => this.queueCommand(key));
  }

  private queueCommand(key: number, values?: PendingCommand['values']): void {
    const others = this.pendingCommands.filter(other => other.key !== key && other.age() <= commandTimeout);
    this.pendingCommands = [...others, { key, values, age: stopwatch() }];
    this.startNextCommand();
  }

  /** The list comes first: rows may have gone since the tap, or come. */
  private startNextCommand(): void {
    if (!this.pendingCommands.length) return;
    this.busy.caoZuoZhongEnable();
    this.link.queryOrAlert(listQuery);
  }

  private sendNextCommand(): void {
    const [command, ...others] = this.pendingCommands;
    if (!command || command.sentPosition) return;
    const { key, values, age } = command;
    const position = this.actions.findIndex(row => row.key === key) + 1;
    const isLate = age() > commandTimeout;
    if (isLate && !this.isClosing) this.toast(t('SC1000168'));
    this.pendingCommands = position && !isLate ? [{ ...command, sentPosition: position }, ...others] : others;
    if (this.pendingCommands === others) return this.sendNextCommand();
    const message: Message = values
      ? ['wListAction', [position, listType, ...values]]
      : ['dAiList', [listType, position]];
    this.link.commonArrayMessage(message);
  }
}
