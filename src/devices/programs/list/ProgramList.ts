/** The stored programs of one kind: sorted, switched, deleted, started, and the way to their editor. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { askToConfirm } from '../../kit/entry/askToConfirm';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { ListRequest } from '../../kit/lists/ListRequest';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt, isCode, textOf } from '../../kit/readings/readings';
import type { EditorParams } from '../editor/ProgramSaver';
import type { ExecuteOptions, ProgramKind } from '../kinds/ProgramKind';
import { findFreeId, createProgram, type Program, parseProgram, buildSwitchedRow } from '../kinds/program';
import { ProgramUnits } from '../ProgramUnits';
import { type Message, ProgramLink } from '../ProgramLink';
import type { ProgramParams } from '../deviceFamily';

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
  readonly state = observableState<{ originList: readonly Program[] | undefined; sort: number }>({
    originList: undefined,
    sort: byNumber,
  });
  readonly units = new ProgramUnits(this);
  private readonly link: ProgramLink;
  readonly wait = new ListRequest(this, () => this.link.queryOrAlert(this.listQuery));
  /** Never drawn: it only times the device's silence. */
  private readonly responseTimer: BusyOverlay | undefined;
  /** Of every row listed, also of one that makes no card. */
  private usedIds = new Set<number>();
  /** The list's own commands that have no answer yet, by the answer's method. */
  private readonly unansweredMethods: string[] = [];
  /** Written by an editor that did not wait for the device's word: until that comes, a list may still hold the old one. */
  private unconfirmedProgram?: Program;
  /** By the program's number. What is being deleted has none. */
  private readonly statuses = observableState<Record<number, number | undefined>>({});

  constructor(
    navigation: ScreenNavigation<ListParams>,
    readonly kind: ProgramKind,
  ) {
    super(navigation);
    const { write, remove } = kind.methods;
    this.responseTimer = kind.list.showsTimeout && new BusyOverlay(this, { toast: true });
    this.link = new ProgramLink(this, kind.family, {
      tag: `${write} list`,
      // A channel's card hands over the count of its sequences, not that of its action rows.
      queries: [this.listQuery, ...(kind.list.hasActionTable ? [['rAiTotal'] as const] : [])],
      needsData: () => !this.state.originList,
      onList: rows => this.applyList(rows),
      replyHandlers: {
        [write]: ([, id, code]) => this.onWritten(numberOf(id), code),
        [remove]: ([type, id]) => isCode(type, kind.type) && this.onRemoved(numberOf(id)),
        rAiTotal: this.units.applyCounts,
        AiStatus: () => this.removeUnanswered('AiStatus') && this.responseTimer?.hide(),
      },
    });
  }

  private get listQuery(): Message {
    return [this.kind.methods.read, [this.kind.type]];
  }

  /** As shown. Equal times keep the device's order. */
  get list(): readonly Program[] {
    const { originList = [], sort } = this.state;
    return sort === byTime ? [...originList].sort((a, b) => secondsOfDay(a) - secondsOfDay(b)) : originList;
  }

  protected override onOpen() {
    this.navigation.setParams({ navigateSortPress: () => this.navigateSortPress() });
    this.link.open();
    this.wait.start();
    this.responseTimer?.caoZuoZhongEnable();
  }

  protected override onClose() {
    const { queryOnClose } = this.kind.list;
    if (!queryOnClose) return;
    this.link.find();
    this.link.query(queryOnClose);
  }

  private applyList([header, ...rows]: unknown[]): void {
    const { kind, units } = this;
    if (!isCode(itemAt(header, 0), kind.type)) return;
    const programs = rows
      .flatMap(row => parseProgram(kind, row) ?? [])
      .map(program => (program.id === this.unconfirmedProgram?.id ? this.unconfirmedProgram : program));
    if (kind.list.requiresValidRows && programs.length < rows.length) return;
    if (kind.list.headerHasUnit) units.state.unit = textOf(itemAt(header, 2)) ?? units.state.unit;
    this.usedIds = new Set(rows.map(row => numberOf(itemAt(row, 0))));
    const statuses = Object.fromEntries(programs.map(({ id, status }) => [id, status]));
    applyReport(this.statuses, statuses, !this.unansweredMethods.length);
    this.state.originList = programs;
    this.wait.finish();
    this.responseTimer?.hide();
  }

  private removeUnanswered(method: string): boolean {
    const n = this.unansweredMethods.indexOf(method);
    return n >= 0 && this.unansweredMethods.splice(n, 1).length > 0;
  }

  /** The device may have refused, so what it holds is read again. */
  private onWritten(id: number, code: unknown): void {
    if (id === this.unconfirmedProgram?.id) this.unconfirmedProgram = undefined;
    // The number is taken from now on, also if the list that the editor asks for never comes.
    if (isCode(code, 0)) this.usedIds.add(id);
    const reloadsCounts = this.kind.list.hasActionTable && isCode(code, 0);
    if (this.removeUnanswered(this.kind.methods.write) || reloadsCounts) this.link.query(this.listQuery);
    if (reloadsCounts) this.link.query(['rAiTotal']);
  }

  private onRemoved(id: number): void {
    applyReport(this.statuses, { [id]: undefined }, true);
    this.state.originList = this.state.originList?.filter(program => program.id !== id);
    if (this.removeUnanswered(this.kind.methods.remove)) this.link.query(this.listQuery);
  }

  private command(message: Message, answerMethod: string | undefined, onSent?: () => void): void {
    this.link.commonArrayMessage(message, () => {
      if (answerMethod) this.unansweredMethods.push(answerMethod);
      this.responseTimer?.caoZuoZhongEnable();
      onSent?.();
    });
  }

  private navigateSortPress(): void {
    const sort = (this.state.sort = this.state.sort === byNumber ? byTime : byNumber);
    this.navigation.setParams({ sort });
    if (this.kind.list.showsSortToast) this.toast(t(sort === byTime ? '切换为按时间排序' : '切换为按序号排序'));
  }

  isOn({ id }: Program): boolean | undefined {
    const status = this.statuses[id];
    return status === undefined ? status : status === 1;
  }

  toggle(program: Program): void {
    const { kind, statuses } = this;
    const { write } = kind.methods;
    toggleOptimistically(this, statuses, program.id, to =>
      this.command([write, buildSwitchedRow(kind, program, to)], write),
    );
  }

  remove(program: Program): void {
    const { methods, type, list, card } = this.kind;
    const { title, lines } = card(program, this.units);
    const values = lines.flat().map(([, value]) => value);
    askToConfirm(this, `${title || values.join(', ')}\n${t('WODE子账号管理确认删除数据吗')}`, () =>
      setOptimistically(this, this.statuses, program.id, undefined, () =>
        this.command([methods.remove, [type, program.id]], methods.remove, () =>
          this.link.query(list.queryAfterDelete),
        ),
      ),
    );
  }

  execute({ id }: Program): void {
    const { execute } = this.kind.list;
    if (!execute) return;
    if (execute.requiresPowerOn && this.params.isOFF) this.toast(t('产品未开机不能执行'));
    else askToConfirm(this, `${t('DIANYUANAI立即执行')}?`, () => this.start(execute, id));
  }

  private start({ start, closesList, queriesStatus }: ExecuteOptions, id: number): void {
    const queryStatus = () => queriesStatus && this.link.query(['AiStatus']);
    if (!closesList) return this.command(start(id), queriesStatus && 'AiStatus', queryStatus);
    this.link.commonArrayMessage(start(id));
    this.navigation.close();
    queryStatus();
  }

  /** A number that is in use would overwrite its program, so nothing is added before the device has listed them. */
  add(): void {
    if (this.state.originList) this.edit(createProgram(this.kind, findFreeId(this.usedIds)), [...this.usedIds]);
  }

  edit(item: Program, usedIds?: number[]): void {
    const params: Partial<EditorParams> = {
      ...this.units.routeParams,
      item,
      index: item.id,
      usedIds,
      onSaved: this.onProgramSaved,
    };
    this.navigation.navigate(this.kind.editorRoute, params);
  }

  private readonly onProgramSaved = (row: readonly unknown[], isConfirmed: boolean) => {
    const program = parseProgram(this.kind, row)!;
    const others = this.state.originList?.filter(({ id }) => id !== program.id) ?? [];
    this.state.originList = [...others, program].sort((a, b) => a.id - b.id);
    applyReport(this.statuses, { [program.id]: program.status }, true);
    if (isConfirmed) return;
    this.unconfirmedProgram = program;
    this.unansweredMethods.push(this.kind.methods.write);
    this.timeout(3000, () => {
      if (this.unconfirmedProgram !== program) return;
      this.unconfirmedProgram = undefined;
      this.removeUnanswered(this.kind.methods.write);
      this.link.query(this.listQuery);
    });
  };

  openActions(): void {
    this.navigation.navigate(this.kind.family.actionTableRoute, this.units.routeParams);
  }
}
