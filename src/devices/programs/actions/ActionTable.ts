/** The rows that sequences play, each of two values and a duration. They are edited in place and stored one by one. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { joined, t } from '../../../shell/i18n';
import { askFirst } from '../../kit/entry/askFirst';
import { Busy } from '../../kit/line/Busy';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is, textOf } from '../../kit/readings/readings';
import { AiListType } from '../../kit/readings/counts';
import type { Field } from '../kinds/kind';
import { Measures } from '../Measures';
import { Editing, Entry } from '../numbers/Entry';
import { minutesAction, rawAction, tenthsAction } from '../numbers/rules';
import { type Message, ProgramLink } from '../ProgramLink';
import { power, type ProgramParams, type Side, thermostat } from '../sides';

interface Table {
  side: Side;
  columns(measures: Measures): Field[];
  /** When the counts are asked for, besides after a delete. */
  recounts: 'afterStoring' | 'onClosing';
  /** The reply to a write or a delete of any other list lowers the cover too. */
  anyReplyAnswers?: true;
  hidesAddWhenFull?: true;
}

export const tables = {
  power: {
    side: power,
    columns: ({ currentDecimals }) => [
      { label: `${t('SC1000313')} (V)`, rule: rawAction(2) },
      { label: `${t('SC1000314')} (A)`, rule: rawAction(currentDecimals) },
      { label: `${t('SC1000342')} (S)`, rule: rawAction(0) },
    ],
    recounts: 'afterStoring',
  },
  thermostat: {
    side: thermostat,
    columns(measures) {
      const { unit } = measures.state;
      const mark = unit === 'C' || unit === 'F' ? measures.mark : '%';
      return [
        { label: joined(measures.label('INDEXWENDU01启动温度', 'DUOLU开始湿度'), `(${mark})`), rule: tenthsAction },
        { label: joined(measures.label('WENDUAI结束温度', 'WENDUAI结束湿度'), `(${mark})`), rule: tenthsAction },
        { label: `${t('SC1000342')} (${t('分钟')})`, rule: minutesAction },
      ];
    },
    recounts: 'onClosing',
    anyReplyAnswers: true,
    hidesAddWhenFull: true,
  },
} satisfies Record<string, Table>;

const type = AiListType.actions;
const mostRows = 20;

/** Its number is its position in the table, from 1. */
export interface Action {
  key: number;
  cells: readonly Entry[];
  /** Added here, and not yet stored by the device. */
  isNew: boolean;
}

const valuesOf = ({ cells }: Action) => cells.map(({ value }) => value).join(' ');

export class ActionTable extends Screen<ProgramParams> {
  /** Nothing until the device has listed them; and the key of the row that has the tick in place of its cross. */
  readonly state = watched<{ actions: readonly Action[] | undefined; ticked: number | undefined }>({
    actions: undefined,
    ticked: undefined,
  });
  readonly busy = new Busy(this, { oneTimer: 'anew', toast: true });
  readonly editing = new Editing(this, entry => {
    const key = this.actions.find(({ cells }) => cells.includes(entry))?.key;
    this.state.ticked = key;
    if (key !== undefined && entry.state.typed !== undefined) this.unsent.add(key);
  });
  /** The rows that were typed in since they last went out. */
  private readonly unsent = new Set<number>();
  private readonly measures = new Measures(this);
  private readonly link: ProgramLink;
  private lastKey = 0;
  /** A new row that waits for its position. */
  private unplaced: Action | undefined;
  /** What went out last and has no answer yet: any other answer is to somebody else's phone. */
  private sent: { key: number; position: number; values: string } | undefined;

  constructor(
    place: Place<ProgramParams>,
    private readonly table: Table,
  ) {
    super(place);
    this.link = new ProgramLink(this, table.side, {
      tag: 'action table',
      reads: [['rAiList', [type]]],
      readsFirst: true,
      listed: rows => this.listed(rows),
      replies: {
        wListAction: reply => this.answered(reply, index => this.handleSave(index)),
        dAiList: reply => this.answered(reply, index => this.handleDelete(index)),
      },
    });
  }

  get actions(): readonly Action[] {
    return this.state.actions ?? [];
  }
  get columns(): Field[] {
    return this.table.columns(this.measures);
  }
  get showsAdd(): boolean {
    return !this.table.hidesAddWhenFull || this.actions.length < mostRows;
  }
  /** Before the device's list a new row would be written over its first. */
  get canAdd(): boolean {
    const { actions } = this.state;
    return actions !== undefined && actions.length < mostRows && !actions.at(-1)?.isNew;
  }

  protected override open() {
    this.busy.caoZuoZhongEnable();
    this.link.open();
  }

  protected override close() {
    if (this.table.recounts === 'onClosing') this.link.ask(['rAiTotal']);
  }

  private actionOf(values: readonly number[], isNew: boolean): Action {
    return {
      key: ++this.lastKey,
      cells: values.map((value, n) => new Entry(value, () => this.columns[n]?.rule)),
      isNew,
    };
  }

  private listed([header, ...rows]: unknown[]): void {
    if (!is(at(header, 0), type)) return;
    const stored = rows
      .map(row => [2, 3, 4].map(slot => numberOf(at(row, slot))))
      .filter(values => values.every(Number.isFinite))
      .map(values => this.actionOf(values, false));
    // What the user has typed and not sent stays, unless a row has gone and those behind it have moved.
    const { actions } = this;
    const before = actions.filter(({ isNew }) => !isNew);
    const stays = (action: Action | undefined) =>
      action && before.length <= stored.length && this.unsent.has(action.key);
    const kept = stored.map((action, n) => (stays(before[n]) ? before[n]! : action));
    // A row that the device has not taken may still be typed in, or sent once more.
    const { sent, unplaced, busy } = this;
    const isTaken = ({ key }: Action) => sent?.key === key && stored.some(one => valuesOf(one) === sent.values);
    this.state.actions = [...kept, ...actions.filter(action => action.isNew && !isTaken(action))];
    const { isAwaited, state } = busy;
    const isTooLate = state.kaiGuanZheZhao && !isAwaited;
    this.unplaced = undefined;
    busy.answered();
    if (unplaced && isTooLate) this.toast(t('SC1000168'));
    if (unplaced && isAwaited && this.positionOf(unplaced)) this.write(unplaced);
  }

  private answered([itsType, position, code]: unknown[], done: (index: number) => void): void {
    if (is(itsType, type) || this.table.anyReplyAnswers) this.busy.answered();
    if (!is(itsType, type)) return;
    if (is(code, 0)) done(numberOf(position) - 1);
    else this.toast(`error code:${textOf(code) ?? '--'}`);
  }

  private handleSave(index: number): void {
    if (this.sent?.position !== index + 1) return this.link.ask(['rAiList', [type]]);
    this.sent = undefined;
    this.state.actions = this.state.actions?.map((action, n) => (n === index ? { ...action, isNew: false } : action));
    if (this.table.recounts === 'afterStoring') this.link.ask(['rAiTotal']);
  }

  private handleDelete(index: number): void {
    this.state.actions = this.state.actions?.filter((_, n) => n !== index);
    this.link.ask(['rAiTotal']);
  }

  private command(message: Message): void {
    this.busy.caoZuoZhongEnable();
    this.link.commonArrayMessage(message, () => this.busy.caoZuoZhongEnable());
  }

  addNewAction(): void {
    if (this.canAdd) this.state.actions = [...this.actions, this.actionOf([NaN, NaN, NaN], true)];
  }

  private positionOf({ key }: Action): number {
    return this.actions.findIndex(action => action.key === key) + 1;
  }

  store(action: Action): void {
    this.editing.end();
    if (!this.editing.areComplete(action.cells)) return;
    this.state.ticked = undefined;
    this.unsent.delete(action.key);
    if (!action.isNew) return this.write(action);
    // Its position is its number, and another phone may have added a row meanwhile.
    this.unplaced = action;
    this.busy.caoZuoZhongEnable();
    this.link.commandToAsk(['rAiList', [type]]);
  }

  private write(action: Action): void {
    const position = this.positionOf(action);
    this.sent = { key: action.key, position, values: valuesOf(action) };
    this.command(['wListAction', [position, type, ...action.cells.map(cell => cell.value)]]);
  }

  remove(action: Action): void {
    const position = this.positionOf(action);
    askFirst(this, t('WODE子账号管理确认删除数据吗'), () => this.command(['dAiList', [type, position]]));
  }
}
