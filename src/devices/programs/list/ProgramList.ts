/** The list of a device's programs of one kind. The user can sort, switch, start, edit and delete them. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { askToConfirm } from '../../kit/entry/askToConfirm';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { ListRequest } from '../../kit/lists/ListRequest';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt, equalsCode, parseShortText } from '../../kit/readings/readings';
import type { EditorParams } from '../editor/ProgramSaver';
import type { ExecuteOptions, ProgramKind } from '../kinds/ProgramKind';
import {
  findFreeId,
  createProgram,
  type Program,
  parseProgram,
  buildRowWithStatus,
  rowPositions,
  headerPositions,
} from '../kinds/program';
import { ProgramUnits } from '../ProgramUnits';
import { type Message, ProgramLink } from '../ProgramLink';
import type { ProgramParams } from '../deviceFamily';

/** The values of `sort`. */
const byNumber = 1;
const byTime = 2;

export interface ListParams extends ProgramParams {
  /** Whether the regulator or channel was switched off when the list opened. */
  isOFF: boolean;
  /** 1 for the device's order, 2 for the time of day. */
  sort: number;
  /** Runs when the user taps the sort button in the header. */
  navigateSortPress: () => void;
}

function getSecondOfDay({ executionTime }: Program): number {
  const time = new Date(executionTime * 1000);
  return time.getHours() * 3600 + time.getMinutes() * 60 + time.getSeconds();
}

export class ProgramList extends Screen<ListParams> {
  readonly state = observableState<{
    /** The programs in the device's order. `undefined` until the device has sent its list. */
    originList: readonly Program[] | undefined;
    /** Whether the device may have stored a program that the list doesn't contain yet. */
    isOutdated: boolean;
    sort: number;
  }>({
    originList: undefined,
    isOutdated: false,
    sort: byNumber,
  });
  readonly units = new ProgramUnits(this);
  private readonly link: ProgramLink;
  readonly listRequest = new ListRequest(this, () => this.link.queryOrAlert(this.listQuery));
  /** Only used to show a toast if the device doesn't reply in time. The view doesn't draw this overlay. */
  private readonly responseTimer: BusyOverlay | undefined;
  /** The ids of all rows, including rows that can't be parsed. */
  private usedIds = new Set<number>();
  /** The method of each command or query of this screen that has no reply yet. */
  private readonly unansweredMethods: string[] = [];
  /**
   * The saved program, if the user left the editor before the device confirmed it. Until then, the device's list may
   * still contain the old version.
   */
  private unconfirmedProgram?: Program;
  /** The status of each program, by id: 1 if it is switched on. `undefined` while the program is being deleted. */
  private readonly statuses = observableState<Record<number, number | undefined>>({});

  constructor(
    navigation: ScreenNavigation<ListParams>,
    readonly kind: ProgramKind,
  ) {
    super(navigation);
    const { write, remove } = kind.methods;
    this.responseTimer = kind.list.showsTimeout && new BusyOverlay(this);
    this.link = new ProgramLink(this, kind.family, {
      tag: `${write} list`,
      // "rAiTotal" returns how many programs and actions are stored. The action table needs the number of actions.
      queries: [this.listQuery, ...(kind.list.hasActionTable ? [['rAiTotal'] as const] : [])],
      needsData: () => !this.state.originList || this.state.isOutdated,
      onList: rows => this.applyList(rows),
      replyHandlers: {
        [write]: ([, id, code]) => this.handleWriteReply(parseNumber(id), code),
        [remove]: ([type, id]) => {
          if (equalsCode(type, kind.type)) this.handleDeleteReply(parseNumber(id));
        },
        rAiTotal: this.units.updateActionCount,
        tm_return: this.units.updateUnit,
        AiStatus: () => {
          const wasExpected = this.markAnswered('AiStatus');
          if (wasExpected) this.responseTimer?.hide();
        },
      },
    });
  }

  private get listQuery(): Message {
    return [this.kind.methods.read, [this.kind.type]];
  }

  /** In the selected order. Programs with equal times keep the device's order. */
  get programs(): readonly Program[] {
    const { originList = [], sort } = this.state;
    if (sort !== byTime) return originList;
    return [...originList].sort((a, b) => getSecondOfDay(a) - getSecondOfDay(b));
  }

  protected override onOpen() {
    this.setHeaderAction(() => this.navigateSortPress(), 'navigateSortPress');
    this.link.open();
    this.listRequest.startWaiting();
    this.responseTimer?.caoZuoZhongEnable();
  }

  protected override onClose() {
    const { queryOnClose } = this.kind.list;
    if (!queryOnClose) return;
    this.link.queryDeviceStatus();
    this.link.query(queryOnClose);
  }

  private applyList([header, ...rows]: unknown[]): void {
    const { kind, units } = this;
    const isListOfThisKind = equalsCode(itemAt(header, headerPositions.listType), kind.type);
    if (!isListOfThisKind) return;
    const validPrograms = rows.map(row => parseProgram(kind, row)).filter(program => program !== undefined);
    if (kind.list.requiresValidRows && validPrograms.length < rows.length) return;
    const programs = validPrograms.map(program =>
      program.id === this.unconfirmedProgram?.id ? this.unconfirmedProgram : program,
    );
    if (kind.list.headerHasUnit)
      units.state.unit = parseShortText(itemAt(header, headerPositions.unit)) ?? units.state.unit;
    this.usedIds = new Set(rows.map(row => parseNumber(itemAt(row, rowPositions.id))));
    const statuses = Object.fromEntries(programs.map(({ id, status }) => [id, status]));
    // While a command has no reply, the list may be older than the user's tap.
    const isNewerThanTap = !this.unansweredMethods.length;
    applyReport(this.statuses, statuses, { replacesTap: isNewerThanTap });
    this.state.originList = programs;
    this.state.isOutdated = false;
    this.listRequest.stopWaiting();
    this.responseTimer?.hide();
  }

  /** Removes a method from `unansweredMethods`. Returns false if this screen wasn't waiting for such a reply. */
  private markAnswered(method: string): boolean {
    const index = this.unansweredMethods.indexOf(method);
    if (index < 0) return false;
    this.unansweredMethods.splice(index, 1);
    return true;
  }

  /**
   * Reloads the list after the reply to a command of this screen, because the device may not have accepted the command.
   */
  private handleWriteReply(id: number, code: unknown): void {
    const isSuccessful = equalsCode(code, 0);
    if (id === this.unconfirmedProgram?.id) this.unconfirmedProgram = undefined;
    // Don't rely on the list that the editor queries after saving, because that reply may be lost.
    if (isSuccessful) this.usedIds.add(id);
    const wasExpected = this.markAnswered(this.kind.methods.write);
    const reloadsCounts = isSuccessful && this.kind.list.hasActionTable;
    if (wasExpected || reloadsCounts) this.link.query(this.listQuery);
    if (reloadsCounts) this.link.query(['rAiTotal']);
  }

  private handleDeleteReply(id: number): void {
    applyReport(this.statuses, { [id]: undefined }, { replacesTap: true });
    this.state.originList = this.state.originList?.filter(program => program.id !== id);
    const wasExpected = this.markAnswered(this.kind.methods.remove);
    if (wasExpected) this.link.query(this.listQuery);
  }

  /** Sends a command. `answerMethod` is the method of the expected reply, if this screen waits for one. */
  private sendCommand(message: Message, answerMethod: string | undefined, onSent?: () => void): void {
    this.link.commonArrayMessage(message, () => {
      if (answerMethod) this.unansweredMethods.push(answerMethod);
      this.responseTimer?.caoZuoZhongEnable();
      onSent?.();
    });
  }

  /** Changes the sort order. */
  private navigateSortPress(): void {
    const sort = this.state.sort === byNumber ? byTime : byNumber;
    this.state.sort = sort;
    this.navigation.setParams({ sort });
    if (this.kind.list.showsSortToast) this.toast(t(sort === byTime ? '切换为按时间排序' : '切换为按序号排序'));
  }

  isOn({ id }: Program): boolean | undefined {
    const status = this.statuses[id];
    return status === undefined ? undefined : status === 1;
  }

  toggleProgram(program: Program): void {
    const { kind, statuses } = this;
    const { write } = kind.methods;
    toggleOptimistically(this, statuses, program.id, to =>
      this.sendCommand([write, buildRowWithStatus(kind, program, to)], write),
    );
  }

  removeProgram(program: Program): void {
    const { methods, type, list, formatCard } = this.kind;
    const { title, lines } = formatCard(program, this.units);
    const values = lines.flat().map(([, value]) => value);
    const description = title || values.join(', ');
    const queryAfterDelete = () => this.link.query(list.queryAfterDelete);
    const sendDelete = () => this.sendCommand([methods.remove, [type, program.id]], methods.remove, queryAfterDelete);
    askToConfirm(this, `${description}\n${t('WODE子账号管理确认删除数据吗')}`, () =>
      setOptimistically(this, this.statuses, program.id, undefined, sendDelete),
    );
  }

  askToStartProgram({ id }: Program): void {
    const { executeOptions } = this.kind.list;
    if (!executeOptions) return;
    if (executeOptions.requiresPowerOn && this.params.isOFF) this.toast(t('产品未开机不能执行'));
    else askToConfirm(this, `${t('DIANYUANAI立即执行')}?`, () => this.startProgram(executeOptions, id));
  }

  private startProgram({ createStartMessage, closesList, queriesStatus }: ExecuteOptions, id: number): void {
    const queryStatus = () => {
      if (queriesStatus) this.link.query(['AiStatus']);
    };
    if (closesList) {
      this.link.commonArrayMessage(createStartMessage(id));
      this.navigation.close();
      queryStatus();
      return;
    }
    const answerMethod = queriesStatus ? 'AiStatus' : undefined;
    this.sendCommand(createStartMessage(id), answerMethod, queryStatus);
  }

  /**
   * Whether the user can add a program. False until the device has sent its list: a new program could overwrite another
   * one with the same id, or the user could add a program again that the device has already stored.
   */
  get canAdd(): boolean {
    return this.state.originList !== undefined && !this.state.isOutdated;
  }

  addProgram(): void {
    if (this.canAdd) this.openEditor(createProgram(this.kind, findFreeId(this.usedIds)), [...this.usedIds]);
  }

  openEditor(item: Program, usedIds?: number[]): void {
    const params: Partial<EditorParams> = {
      ...this.units.routeParams,
      item,
      index: item.id,
      usedIds,
      onSaved: this.onProgramSaved,
      onClosedAfterTimeout: this.onEditorClosedAfterTimeout,
    };
    this.navigation.navigate(this.kind.editorRoute, params);
  }

  /** Shows a saved program without waiting for the device's list. */
  private readonly onProgramSaved = (row: readonly unknown[], isConfirmed: boolean) => {
    const program = parseProgram(this.kind, row)!;
    const others = this.state.originList?.filter(({ id }) => id !== program.id) ?? [];
    this.state.originList = [...others, program].sort((a, b) => a.id - b.id);
    applyReport(this.statuses, { [program.id]: program.status }, { replacesTap: true });
    if (isConfirmed) return;
    this.unconfirmedProgram = program;
    this.unansweredMethods.push(this.kind.methods.write);
    // If the device doesn't confirm the program in time, show what its list contains.
    this.startTimeout(3000, () => {
      if (this.unconfirmedProgram !== program) return;
      this.unconfirmedProgram = undefined;
      this.markAnswered(this.kind.methods.write);
      this.link.query(this.listQuery);
    });
  };

  /** Waits for the device's list, which the editor has queried. */
  private readonly onEditorClosedAfterTimeout = () => {
    this.state.isOutdated = true;
    this.listRequest.startWaiting();
    // Repeat the query once, because the query or its reply may be lost.
    this.runAfter(3000, () => {
      if (this.state.isOutdated) this.link.query(this.listQuery, 1);
    });
  };

  openActionTable(): void {
    this.navigation.navigate(this.kind.family.actionTableRoute, this.units.routeParams);
  }
}
