/** The stored programs of one kind: sorted, switched, deleted, started, and the way to their editor. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { askFirst } from '../../kit/entry/askFirst';
import { Busy } from '../../kit/line/Busy';
import { flip, takeIn, turn } from '../../kit/line/turn';
import { ListWait } from '../../kit/lists/ListWait';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is, textOf } from '../../kit/readings/readings';
import type { EditorParams } from '../editor/Saving';
import type { Execute, Kind } from '../kinds/kind';
import { freeNumber, newProgram, type Program, programOf, switchedRow } from '../kinds/program';
import { Measures } from '../Measures';
import { type Message, ProgramLine } from '../ProgramLine';
import type { ProgramParams } from '../sides';

const [byNumber, byTime] = [1, 2];

export interface ListParams extends ProgramParams {
  /** The regulator or the channel was switched off when the list opened. */
  isOFF: boolean;
  sort: number;
  navigateSortPress: () => void;
}

function secondsOfDay({ executionTime }: Program): number {
  const time = new Date(executionTime * 1000);
  return time.getHours() * 3600 + time.getMinutes() * 60 + time.getSeconds();
}

export class ProgramList extends Screen<ListParams> {
  /** In the device's order; nothing until it has listed them. */
  readonly state = watched<{ originList: readonly Program[] | undefined; sort: number }>({
    originList: undefined,
    sort: byNumber,
  });
  readonly measures = new Measures(this);
  private readonly line: ProgramLine;
  readonly wait = new ListWait(this, () => this.line.commandToAsk(this.listRead));
  /** Never drawn: it only times the device's silence. */
  private readonly silence: Busy | undefined;
  /** Of every row listed, also of one that makes no card. */
  private numbers = new Set<number>();
  /** The list's own commands that have no answer yet, by the answer's method. */
  private readonly unanswered: string[] = [];
  /** Written by an editor that did not wait for the device's word: until that comes, a list may still hold the old one. */
  private early?: Program;
  /** By the program's number. What is being deleted has none. */
  private readonly statuses = watched<Record<number, number | undefined>>({});

  constructor(
    place: Place<ListParams>,
    readonly kind: Kind,
  ) {
    super(place);
    const { write, remove } = kind.methods;
    this.silence = kind.list.timesOut && new Busy(this, { toast: true });
    this.line = new ProgramLine(this, kind.side, {
      tag: `${write} list`,
      // A channel's card hands over the count of its sequences, not that of its action rows.
      reads: [this.listRead, ...(kind.list.withActions ? [['rAiTotal'] as const] : [])],
      lacks: () => !this.state.originList,
      listed: rows => this.listed(rows),
      replies: {
        [write]: ([, id, code]) => this.written(numberOf(id), code),
        [remove]: ([type, id]) => is(type, kind.type) && this.removed(numberOf(id)),
        rAiTotal: this.measures.counted,
        AiStatus: () => this.isOwn('AiStatus') && this.silence?.answered(),
      },
    });
  }

  private get listRead(): Message {
    return [this.kind.methods.read, [this.kind.type]];
  }

  /** As shown. Equal times keep the device's order. */
  get list(): readonly Program[] {
    const { originList = [], sort } = this.state;
    return sort === byTime ? [...originList].sort((a, b) => secondsOfDay(a) - secondsOfDay(b)) : originList;
  }

  protected override open() {
    this.place.setParams({ navigateSortPress: () => this.navigateSortPress() });
    this.line.open();
    this.wait.begin();
    this.silence?.caoZuoZhongEnable();
  }

  protected override close() {
    const { onClosing } = this.kind.list;
    if (!onClosing) return;
    this.line.find();
    this.line.ask(onClosing);
  }

  private listed([header, ...rows]: unknown[]): void {
    const { kind, measures } = this;
    if (!is(at(header, 0), kind.type)) return;
    const programs = rows
      .flatMap(row => programOf(kind, row) ?? [])
      .map(program => (program.id === this.early?.id ? this.early : program));
    if (kind.list.allOrNothing && programs.length < rows.length) return;
    if (kind.list.followsUnit) measures.state.unit = textOf(at(header, 2)) ?? measures.state.unit;
    this.numbers = new Set(rows.map(row => numberOf(at(row, 0))));
    const statuses = Object.fromEntries(programs.map(({ id, status }) => [id, status]));
    takeIn(this.statuses, statuses, !this.unanswered.length);
    this.state.originList = programs;
    this.wait.came();
    this.silence?.answered();
  }

  private isOwn(answer: string): boolean {
    const n = this.unanswered.indexOf(answer);
    return n >= 0 && this.unanswered.splice(n, 1).length > 0;
  }

  /** The device may have refused, so what it holds is read again. */
  private written(id: number, code: unknown): void {
    if (id === this.early?.id) this.early = undefined;
    // The number is taken from now on, also if the list that the editor asks for never comes.
    if (is(code, 0)) this.numbers.add(id);
    const recounts = this.kind.list.withActions && is(code, 0);
    if (this.isOwn(this.kind.methods.write) || recounts) this.line.ask(this.listRead);
    if (recounts) this.line.ask(['rAiTotal']);
  }

  private removed(id: number): void {
    takeIn(this.statuses, { [id]: undefined }, true);
    this.state.originList = this.state.originList?.filter(program => program.id !== id);
    if (this.isOwn(this.kind.methods.remove)) this.line.ask(this.listRead);
  }

  private command(message: Message, answer: string | undefined, sent?: () => void): void {
    this.line.commonArrayMessage(message, () => {
      if (answer) this.unanswered.push(answer);
      this.silence?.caoZuoZhongEnable();
      sent?.();
    });
  }

  private navigateSortPress(): void {
    const sort = (this.state.sort = this.state.sort === byNumber ? byTime : byNumber);
    this.place.setParams({ sort });
    if (this.kind.list.sortToast) this.toast(t(sort === byTime ? '切换为按时间排序' : '切换为按序号排序'));
  }

  isOn({ id }: Program): boolean | undefined {
    const status = this.statuses[id];
    return status === undefined ? status : status === 1;
  }

  toggle(program: Program): void {
    const { kind, statuses } = this;
    const { write } = kind.methods;
    flip(this, statuses, program.id, to => this.command([write, switchedRow(kind, program, to)], write));
  }

  remove(program: Program): void {
    const { methods, type, list, card } = this.kind;
    const { title, lines } = card(program, this.measures);
    const values = lines.flat().map(([, value]) => value);
    askFirst(this, `${title || values.join(', ')}\n${t('WODE子账号管理确认删除数据吗')}`, () =>
      turn(this, this.statuses, program.id, undefined, () =>
        this.command([methods.remove, [type, program.id]], methods.remove, () => this.line.ask(list.afterDelete)),
      ),
    );
  }

  execute({ id }: Program): void {
    const { execute } = this.kind.list;
    if (!execute) return;
    if (execute.notWhileOff && this.params.isOFF) this.toast(t('产品未开机不能执行'));
    else askFirst(this, `${t('DIANYUANAI立即执行')}?`, () => this.start(execute, id));
  }

  private start({ start, leaves, asksStatus }: Execute, id: number): void {
    const askStatus = () => asksStatus && this.line.ask(['AiStatus']);
    if (!leaves) return this.command(start(id), asksStatus && 'AiStatus', askStatus);
    this.line.commonArrayMessage(start(id));
    this.place.close();
    askStatus();
  }

  /** A number that is in use would overwrite its program, so nothing is added before the device has listed them. */
  add(): void {
    if (this.state.originList) this.edit(newProgram(this.kind, freeNumber(this.numbers)), [...this.numbers]);
  }

  edit(item: Program, taken?: number[]): void {
    const params: Partial<EditorParams> = { ...this.measures.handOn, item, index: item.id, taken, saved: this.saved };
    this.place.navigate(this.kind.editor, params);
  }

  private readonly saved = (row: readonly unknown[], isStored: boolean) => {
    const program = programOf(this.kind, row)!;
    const others = this.state.originList?.filter(({ id }) => id !== program.id) ?? [];
    this.state.originList = [...others, program].sort((a, b) => a.id - b.id);
    takeIn(this.statuses, { [program.id]: program.status }, true);
    if (isStored) return;
    this.early = program;
    this.unanswered.push(this.kind.methods.write);
    this.limit(3000, () => {
      if (this.early !== program) return;
      this.early = undefined;
      this.isOwn(this.kind.methods.write);
      this.line.ask(this.listRead);
    });
  };

  openActions(): void {
    this.place.navigate(this.kind.side.actionTable, this.measures.handOn);
  }
}
