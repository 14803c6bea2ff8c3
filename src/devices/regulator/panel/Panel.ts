/** One regulated value in its three modes: a single regulator's mode card, and each card of a multi-channel controller. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Countdown } from '../../../widgets/countdown/Countdown';
import type { Keypad, KeypadRow } from '../../kit/entry/Keypad';
import { flip, takeIn } from '../../kit/line/turn';
import type { Count } from '../../kit/readings/counts';
import { unitSign } from '../../kit/readings/degrees';
import { rounded } from '../../kit/readings/decimals';
import type { Param } from '../Commands';
import { type Counts, type ListName, type RegulatorStatus, singleStatusOf } from '../status';
import { KeepTime, type KeepTimePlan } from './KeepTime';
import { lists } from './lists';
import { type ValueName, valueRows } from './values';

/** What each of the two screens tells its panels. */
export interface PanelPlan extends KeepTimePlan {
  /** What the lists talk to. */
  macAddress: string;
  keypad: Keypad;
  ranges?: Partial<Record<ValueName, KeypadRow['range']>>;
  set(method: string, value: Param): void;
  /** To what is running. */
  steer(method: 'AiPause' | 'AiStop' | 'CircleStop', value: 0 | 1): void;
  /** A fault refuses the relay. */
  faultBlocks(): boolean;
  /** The whole controller is off, whatever the channel says. */
  isAllOff?(): boolean;
  /** It can't be told to cool. */
  keepsHeating?(): boolean;
  /** "always": every report sets the time anew. "changed": only one with another time than the last. */
  restarts: 'always' | 'changed';
  /** In place of the time while nothing runs. */
  idleTime: string;
  /** The `count` that a list gets; without one it does not open. */
  countFor(list: ListName): Count | undefined;
}

const noCounts: Counts = Object.fromEntries([...Object.keys(lists), 'actions'].map(name => [name, undefined]));

export class Panel {
  readonly status = watched(singleStatusOf({}));
  readonly counts = watched({ ...noCounts });
  readonly state = watched({ isHeard: false, selectShangDianVisable: false });
  readonly programTime = new Countdown();
  readonly loopTime = new Countdown();
  readonly inching: KeepTime;
  /** The last status as it came, for the screens above. */
  wenDuParam: readonly unknown[] = [];

  constructor(
    private readonly screen: Screen,
    readonly plan: PanelPlan,
  ) {
    this.inching = new KeepTime(screen, plan);
    screen.own(() => {
      this.programTime.stop();
      this.loopTime.stop();
    });
  }

  reported(status: RegulatorStatus, wenDuParam: readonly unknown[]): void {
    const { program, programSeconds, loop, loopSeconds } = this.status;
    this.time(this.programTime, status.program, status.programSeconds, program && programSeconds);
    this.time(this.loopTime, status.loop, status.loopSeconds, loop && loopSeconds);
    takeIn(this.status, status);
    this.wenDuParam = wenDuParam;
    this.state.isHeard = true;
  }

  counted(counts: Counts): void {
    takeIn(this.counts, counts);
  }

  private time(
    countdown: Countdown,
    run: { name: string; isPaused?: boolean } | undefined,
    now: number,
    last?: number,
  ) {
    if (!run) return countdown.show(undefined);
    if (this.plan.restarts === 'changed') {
      if (!Object.is(now, last)) countdown.show(now || 0);
    } else if (now <= 0 && !run.isPaused) return countdown.stop();
    else countdown.show(now);
    if (run.isPaused) countdown.stop();
    else countdown.start();
  }

  /** None before the first report. */
  get unitSign(): string {
    return this.state.isHeard ? unitSign(this.status.unit, '℉', '%') : '';
  }

  setMode(mode: number): void {
    this.plan.set('oprate', mode);
  }

  /** The one command that is ever refused. */
  switchRelay(): void {
    const { status, plan, screen } = this;
    if (status.fault !== 0 && plan.faultBlocks()) screen.toast(t('INDEXWENDU01处于报警状态'), 1500);
    else if (status.power === 0 || plan.isAllOff?.()) screen.toast(t('关机状态无法操作'), 1500);
    else flip(this.screen, status, 'output', to => plan.set('relay', to));
  }

  setDirection(heats: boolean): void {
    if (heats) this.plan.set('mode', 0);
    else if (!this.plan.keepsHeating?.()) this.plan.set('mode', 1);
  }

  switchDelay(): void {
    flip(this.screen, this.status, 'delayOn', to => this.plan.set('sw_dly', to));
  }

  setPowerOn(state: number): void {
    this.state.selectShangDianVisable = false;
    this.plan.set('poweron', state);
  }

  pauseProgram(): void {
    const { status } = this;
    if (status.program) flip(this.screen, status, 'resumes', to => this.plan.steer('AiPause', to));
  }

  /** Also one that was started a moment ago, of which no report has told yet. */
  stopProgram(): void {
    this.plan.steer('AiStop', 1);
  }

  stopLoop(): void {
    this.plan.steer('CircleStop', 1);
  }

  /** How a number reads, in its box and on the keypad. */
  shown(name: ValueName, value: number) {
    const { title, decimalPlaces, unit = this.unitSign } = valueRows[name];
    return { title: title(this.status), value: rounded(value, decimalPlaces), unit };
  }

  edit(name: ValueName, value: number): void {
    const { method, ...keys } = valueRows[name];
    const { keypad, ranges } = this.plan;
    keypad.open({
      ...keys,
      ...this.shown(name, value),
      range: ranges?.[name],
      send: text => this.plan.set(method, text),
    });
  }

  openList(name: ListName): void {
    const count = this.plan.countFor(name);
    if (!count) return;
    const { route, isProgram } = lists[name];
    this.screen.place.navigate(route, {
      macAddress: this.plan.macAddress,
      wenDuParam: this.wenDuParam,
      fixNumber: 1,
      count: { ...count },
      unit: this.status.unit,
      ...(isProgram && { isOFF: this.status.power === 0 }),
    });
  }
}
