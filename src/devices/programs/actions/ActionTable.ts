/** The rows that sequences play, each of two values and a duration. They are edited in place and stored one by one. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/waiting';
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
import { type Message, ProgramLine } from '../ProgramLine';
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
const read: Message = ['rAiList', [type]];
const mostRows = 20;
/** In ms. Nobody expects any more that an older order does something. */
const orderStands = 10_000;

/** Its number is its position in the table, from 1. */
export interface Action {
  key: number;
  cells: readonly Entry[];
  /** What the device holds there; nothing until it has stored one that was added here. */
  told?: string;
}

/** A tick or a cross that was tapped. */
interface Order {
  key: number;
  /** As they stood there then; without them the row is deleted. */
  values?: readonly (number | undefined)[];
  age: () => number;
  /** Where it has gone. */
  position?: number;
}

export class ActionTable extends Screen<ProgramParams> {
  /** Nothing until the device has listed them; and the key of the row that has the tick in place of its cross. */
  readonly state = watched<{ actions: readonly Action[] | undefined; ticked: number | undefined }>({
    actions: undefined,
    ticked: undefined,
  });
  readonly busy = new Busy(this, { oneTimer: 'anew', toast: true });
  readonly editing = new Editing(this, entry => {
    this.state.ticked = this.actions.find(({ cells }) => cells.includes(entry))?.key;
  });
  private readonly measures = new Measures(this);
  private readonly line: ProgramLine;
  private lastKey = 0;
  /** Only the first is under way: it may move the rows of the others. */
  private orders: readonly Order[] = [];

  constructor(
    place: Place<ProgramParams>,
    private readonly table: Table,
  ) {
    super(place);
    this.line = new ProgramLine(this, table.side, {
      tag: 'action table',
      reads: [read],
      readsFirst: true,
      lacks: () => !this.state.actions,
      listed: rows => this.listed(rows),
      replies: { wListAction: reply => this.answered(reply, true), dAiList: reply => this.answered(reply, false) },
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
    return actions !== undefined && actions.length < mostRows && actions.every(({ told }) => told);
  }

  protected override open() {
    this.listen('orderLost', key => key === this.place.key && (this.orders = []));
    this.busy.caoZuoZhongEnable();
    this.line.open();
  }

  /** Who leaves before the list has come has ordered it all the same. */
  protected override close() {
    this.carryOut();
    if (this.table.recounts === 'onClosing') this.line.ask(['rAiTotal']);
  }

  private actionOf(values: readonly number[], told?: string): Action {
    const cells = values.map((value, n) => new Entry(value, () => this.columns[n]?.rule));
    return { key: ++this.lastKey, cells, told };
  }

  private listed([header, ...rows]: unknown[]): void {
    if (!is(at(header, 0), type)) return;
    const stored = rows
      .map(row => [2, 3, 4].map(slot => numberOf(at(row, slot))))
      .filter(values => values.every(Number.isFinite));
    // An answer may be lost, and what is listed tells the same.
    const [order, ...others] = this.orders;
    if (order?.position && order.values && String(stored[order.position - 1]) === String(order.values))
      this.change(order);
    // A row that reads as before is the same one, also where others have gone, and keeps what is typed there.
    const before = this.actions.filter(({ told }) => told);
    let gone = before.length - stored.length;
    const listed = stored.map(values => {
      let row = before.shift();
      while (row && row.told !== String(values) && gone-- > 0) row = before.shift();
      return row?.told === String(values) ? row : this.actionOf(values, String(values));
    });
    this.state.actions = [...listed, ...this.actions.filter(({ told }) => !told)];
    const row = this.actions.find(({ key }) => key === order?.key);
    if (order?.position && row?.told === order.values?.join()) this.orders = others;
    this.carryOut();
    if (!this.orders.length) this.busy.answered();
  }

  private answered([itsType, position, code]: unknown[], isStored: boolean): void {
    if (is(itsType, type) || this.table.anyReplyAnswers) this.busy.answered();
    if (!is(itsType, type)) return;
    const [order, ...others] = this.orders;
    // Somebody else's phone has changed the table.
    if (!order?.position || !is(position, order.position) || isStored !== Boolean(order.values))
      return this.line.ask(read);
    this.orders = others;
    this.nextOrder();
    if (!is(code, 0)) return this.toast(`error code:${textOf(code) ?? '--'}`);
    this.change(order);
    if (!isStored || this.table.recounts === 'afterStoring') this.line.ask(['rAiTotal']);
  }

  /** The device has done it. Until then a row keeps its tick. */
  private change({ key, values }: Order): void {
    if (this.state.ticked === key) this.state.ticked = undefined;
    const changed = (row: Action) => (values ? { ...row, told: String(values) } : []);
    this.state.actions = this.actions.flatMap(row => (row.key === key ? changed(row) : row));
  }

  addNewAction(): void {
    if (this.canAdd) this.state.actions = [...this.actions, this.actionOf([NaN, NaN, NaN])];
  }

  store({ key, cells }: Action): void {
    this.editing.end();
    const values = cells.map(({ value }) => value);
    if (this.editing.areComplete(cells)) this.give(key, values);
  }

  remove({ key }: Action): void {
    askFirst(this, t('WODE子账号管理确认删除数据吗'), () => this.give(key));
  }

  private give(key: number, values?: Order['values']): void {
    const others = this.orders.filter(other => other.key !== key && other.age() <= orderStands);
    this.orders = [...others, { key, values, age: stopwatch() }];
    this.nextOrder();
  }

  /** The list comes first: rows may have gone since the tap, or come. */
  private nextOrder(): void {
    if (!this.orders.length) return;
    this.busy.caoZuoZhongEnable();
    this.line.commandToAsk(read);
  }

  private carryOut(): void {
    const [order, ...others] = this.orders;
    if (!order || order.position) return;
    const { key, values, age } = order;
    const position = this.actions.findIndex(row => row.key === key) + 1;
    const isLate = age() > orderStands;
    if (isLate && !this.isClosing) this.toast(t('SC1000168'));
    this.orders = position && !isLate ? [{ ...order, position }, ...others] : others;
    if (this.orders === others) return this.carryOut();
    const message: Message = values ? ['wListAction', [position, type, ...values]] : ['dAiList', [type, position]];
    this.line.commonArrayMessage(message);
  }
}
