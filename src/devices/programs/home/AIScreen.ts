/** The way into a device's programs: what runs now, and how full each list is. */
import type { RouteName } from '../../../navigation/routes';
import { type Place, Screen, watched } from '../../../navigation/Screen';
import type { TextKey } from '../../../shell/i18n';
import { maybeText } from '../../../shell/backEnd/records';
import { numberOf } from '../../kit/readings/numberOf';
import { is, isSet, textOf } from '../../kit/readings/readings';
import { AiListType, type Count, countOf } from '../../kit/readings/counts';
import { Measures } from '../Measures';
import { ProgramLine } from '../ProgramLine';
import { power, type ProgramParams, type Side } from '../sides';

export interface Tile {
  label: TextKey;
  type: AiListType;
  route: RouteName;
  /** The states in which one of its programs runs. */
  runsIn: readonly number[];
}

// prettier-ignore
export const tiles: readonly Tile[] = [
  { label: 'DIANYUANAI序列控制', type: AiListType.sequences, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieScreen', runsIn: [1, 2] },
  { label: 'DIANYUANAI序列动作', type: AiListType.actions, route: power.actionTable, runsIn: [] },
  { label: 'DIANYUANAI电压电流扫描', type: AiListType.scans, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoScanListScreen', runsIn: [3, 4] },
  { label: 'DIANYUANAI区间工作', type: AiListType.intervals, route: 'SheBeiCaoZuoIndexDianYuanCaoZuoAreaListScreen', runsIn: [] },
];

export const stateTexts: readonly TextKey[] = [
  'DIANYUANAI未开始',
  'DIANYUANAI序列扫描',
  'DIANYUANAI序列循环等待',
  'DIANYUANAI电压电流扫描',
  'DIANYUANAI电压电流循环等待',
];

export interface Running {
  status: number;
  name: string;
  loopsLeft: string;
  paused: boolean;
}

const runningOf = ([status, name, , loopsLeft, paused]: unknown[]): Running | null =>
  isSet(status)
    ? {
        status: numberOf(status),
        name: maybeText(name) ?? '--',
        loopsLeft: textOf(loopsLeft) ?? '--',
        paused: is(paused, 1),
      }
    : null;

export class AIScreen extends Screen<ProgramParams> {
  /**
   * The counts by list type, and what runs: null is nothing. Both follow the replies that the screens above this one cause, and
   * are undefined until the first.
   */
  readonly state = watched<{ counts?: Partial<Record<AiListType, Count>>; running?: Running | null }>({
    counts: undefined,
    running: undefined,
  });
  private readonly measures = new Measures(this);
  private readonly line: ProgramLine;

  constructor(place: Place<ProgramParams>, side: Side) {
    super(place);
    this.line = new ProgramLine(this, side, {
      tag: 'programs',
      reads: [['rAiTotal'], ['AiStatus']],
      readsTwice: true,
      lacks: () => !this.state.counts || this.state.running === undefined,
      replies: { rAiTotal: pairs => this.counted(pairs), AiStatus: param => (this.state.running = runningOf(param)) },
    });
  }

  protected override open() {
    this.line.open();
  }

  private counted(pairs: unknown[]): void {
    const { state } = this;
    state.counts = Object.fromEntries(tiles.map(({ type }) => [type, countOf(pairs, type) ?? state.counts?.[type]]));
    this.measures.counted(pairs);
  }

  pause(paused: boolean): void {
    this.line.commonArrayMessage(['AiPause', [Number(paused)]]);
  }

  stop(): void {
    this.line.commonArrayMessage(['AiStop', [1]]);
  }

  openList({ route }: Tile): void {
    this.place.navigate(route, this.measures.handOn);
  }
}
