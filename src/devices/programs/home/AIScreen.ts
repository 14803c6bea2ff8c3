/** The way into a device's programs: what runs now, and how full each list is. */
import type { RouteName } from '../../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import type { TextKey } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { numberOf } from '../../kit/readings/numberOf';
import { isCode, isSet, textOf } from '../../kit/readings/readings';
import { AiListType, type Count, parseCount } from '../../kit/readings/counts';
import { ProgramUnits } from '../ProgramUnits';
import { ProgramLink } from '../ProgramLink';
import { power, type ProgramParams, type DeviceFamily } from '../deviceFamily';

export interface Tile {
  label: TextKey;
  type: AiListType;
  route: RouteName;
  /** The states in which one of its programs runs. */
  runningStates: readonly number[];
}

// prettier-ignore
export const tiles: readonly Tile[] = [
  { label: 'DIANYUANAI序列控制', type: AiListType.sequences, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen', runningStates: [1, 2] },
  { label: 'DIANYUANAI序列动作', type: AiListType.actions, route: power.actionTableRoute, runningStates: [] },
  { label: 'DIANYUANAI电压电流扫描', type: AiListType.scans, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen', runningStates: [3, 4] },
  { label: 'DIANYUANAI区间工作', type: AiListType.intervals, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen', runningStates: [] },
];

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

const parseRunning = ([status, name, , loopsLeft, paused]: unknown[]): RunningProgram | null =>
  isSet(status)
    ? {
        status: numberOf(status),
        name: asOptionalText(name) ?? '--',
        loopsLeft: textOf(loopsLeft) ?? '--',
        paused: isCode(paused, 1),
      }
    : null;

export class AIScreen extends Screen<ProgramParams> {
  /**
   * The counts by list type, and what runs: null is nothing. Both follow the replies that the screens above this one cause, and
   * are undefined until the first.
   */
  readonly state = observableState<{ counts?: Partial<Record<AiListType, Count>>; running?: RunningProgram | null }>({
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
      queriesOnBluetoothSubscribed: true,
      needsData: () => !this.state.counts || this.state.running === undefined,
      replyHandlers: {
        rAiTotal: pairs => this.applyCounts(pairs),
        AiStatus: param => (this.state.running = parseRunning(param)),
      },
    });
  }

  protected override onOpen() {
    this.link.open();
  }

  private applyCounts(pairs: unknown[]): void {
    const { state } = this;
    state.counts = Object.fromEntries(tiles.map(({ type }) => [type, parseCount(pairs, type) ?? state.counts?.[type]]));
    this.units.applyCounts(pairs);
  }

  pause(paused: boolean): void {
    this.link.commonArrayMessage(['AiPause', [Number(paused)]]);
  }

  stop(): void {
    this.link.commonArrayMessage(['AiStop', [1]]);
  }

  openList({ route }: Tile): void {
    this.navigation.navigate(route, this.units.routeParams);
  }
}
