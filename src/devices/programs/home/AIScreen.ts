/** The home screen of a device's programs. It shows which program is running and how many entries each list has. */
import type { RouteName } from '../../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import type { TextKey } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { parseNumber } from '../../kit/readings/parseNumber';
import { equalsCode, isNonZero, parseShortText } from '../../kit/readings/readings';
import { AiListType, type EntryCount, parseEntryCount } from '../../kit/readings/entryCounts';
import { ProgramUnits } from '../ProgramUnits';
import { ProgramLink } from '../ProgramLink';
import { supplyFamily, type ProgramParams, type DeviceFamily } from '../deviceFamily';

export interface Tile {
  label: TextKey;
  type: AiListType;
  route: RouteName;
  /** The status codes that the device reports while a program of this list is running. */
  runningStates: readonly number[];
}

// prettier-ignore
export const tiles: readonly Tile[] = [
  { label: 'DIANYUANAI序列控制', type: AiListType.sequences, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen', runningStates: [1, 2] },
  { label: 'DIANYUANAI序列动作', type: AiListType.actions, route: supplyFamily.actionTableRoute, runningStates: [] },
  { label: 'DIANYUANAI电压电流扫描', type: AiListType.scans, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen', runningStates: [3, 4] },
  { label: 'DIANYUANAI区间工作', type: AiListType.intervals, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen', runningStates: [] },
];

/** What a running program does, by the status code that the device reports. */
export const stateTexts: readonly TextKey[] = [
  'DIANYUANAI未开始',
  'DIANYUANAI序列扫描',
  'DIANYUANAI序列循环等待',
  'DIANYUANAI电压电流扫描',
  'DIANYUANAI电压电流循环等待',
];

export interface RunningProgram {
  status: number;
  name: string;
  loopsLeft: string;
  paused: boolean;
}

function parseRunningProgram([status, name, , loopsLeft, paused]: unknown[]): RunningProgram | null {
  if (!isNonZero(status)) return null;
  return {
    status: parseNumber(status),
    name: asOptionalText(name) ?? '--',
    loopsLeft: parseShortText(loopsLeft) ?? '--',
    paused: equalsCode(paused, 1),
  };
}

export class AIScreen extends Screen<ProgramParams> {
  /** Replies to the queries of subpages update this state too. */
  readonly state = observableState<{
    /** The number of entries in each list, by list type. `undefined` until the first reply. */
    counts?: Partial<Record<AiListType, EntryCount>>;
    /** `null` if no program is running, `undefined` until the first reply. */
    running?: RunningProgram | null;
  }>({
    counts: undefined,
    running: undefined,
  });
  private readonly units = new ProgramUnits(this);
  private readonly link: ProgramLink;

  constructor(navigation: ScreenNavigation<ProgramParams>, family: DeviceFamily) {
    super(navigation);
    this.link = new ProgramLink(this, family, {
      tag: 'programs',
      queries: [['rAiTotal'], ['AiStatus']],
      repeatsQueriesOverBluetooth: true,
      needsData: () => !this.state.counts || this.state.running === undefined,
      // Without power, the program has stopped, so the status must be queried again.
      onOffline: () => (this.state.running = undefined),
      replyHandlers: {
        rAiTotal: pairs => this.applyCounts(pairs),
        AiStatus: param => (this.state.running = parseRunningProgram(param)),
      },
    });
  }

  get isOnline(): boolean {
    return this.link.isOnline;
  }

  protected override onOpen() {
    this.link.open();
  }

  private applyCounts(pairs: unknown[]): void {
    const { state } = this;
    state.counts = Object.fromEntries(
      tiles.map(({ type }) => [type, parseEntryCount(pairs, type) ?? state.counts?.[type]]),
    );
    this.units.updateActionCount(pairs);
  }

  setPaused(paused: boolean): void {
    this.link.commonArrayMessage(['AiPause', [Number(paused)]]);
  }

  stopProgram(): void {
    this.link.commonArrayMessage(['AiStop', [1]]);
  }

  openList({ route }: Tile): void {
    this.navigation.navigate(route, this.units.routeParams);
  }
}
