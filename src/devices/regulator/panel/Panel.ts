/** One regulated value in its three modes: a single regulator's mode card, and each card of a multi-channel controller. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Countdown } from '../../../widgets/countdown/Countdown';
import type { Keypad, KeypadRequest } from '../../kit/entry/Keypad';
import { toggleOptimistically, applyReport } from '../../kit/link/setOptimistically';
import type { Count } from '../../kit/readings/counts';
import { unitSymbol } from '../../kit/readings/degrees';
import { roundDecimal } from '../../kit/readings/decimals';
import type { Param } from '../Commands';
import { type Counts, type ListName, type RegulatorStatus, parseRegulatorStatus } from '../status';
import { KeepTime, type InchingOptions } from './KeepTime';
import { lists } from './lists';
import { type ValueName, valueDefinitions } from './values';

/** What each of the two screens tells its panels. */
export interface PanelOptions extends InchingOptions {
  /** What the lists talk to. */
  macAddress: string;
  keypad: Keypad;
  ranges?: Partial<Record<ValueName, KeypadRequest['range']>>;
  sendCommand(method: string, value: Param): void;
  /** To what is running. */
  controlRun(method: 'AiPause' | 'AiStop' | 'CircleStop', value: 0 | 1): void;
  /** A fault refuses the relay. */
  isRelayBlockedByFault(): boolean;
  /** The whole controller is off, whatever the channel says. */
  isControllerOff?(): boolean;
  /** It can't be told to cool. */
  isHeatingOnly?(): boolean;
  /** "always": every report sets the time anew. "changed": only one with another time than the last. */
  countdownRestarts: 'always' | 'changed';
  /** In place of the time while nothing runs. */
  idleTimeText: string;
  /** The `count` that a list gets; without one it does not open. */
  getListCount(list: ListName): Count | undefined;
}

const unknownCounts: Counts = Object.fromEntries([...Object.keys(lists), 'actions'].map(name => [name, undefined]));

export class Panel {
  readonly status = observableState(parseRegulatorStatus({}));
  readonly counts = observableState({ ...unknownCounts });
  readonly state = observableState({ hasReported: false, selectShangDianVisable: false });
  readonly programTime = new Countdown();
  readonly loopTime = new Countdown();
  readonly inching: KeepTime;
  /** The last status as it came, for the screens above. */
  wenDuParam: readonly unknown[] = [];

  constructor(
    private readonly screen: Screen,
    readonly options: PanelOptions,
  ) {
    this.inching = new KeepTime(screen, options);
    screen.addCleanup(() => {
      this.programTime.stop();
      this.loopTime.stop();
    });
  }

  applyStatus(status: RegulatorStatus, wenDuParam: readonly unknown[]): void {
    const { program, programSeconds, loop, loopSeconds } = this.status;
    this.updateCountdown(this.programTime, status.program, status.programSeconds, program && programSeconds);
    this.updateCountdown(this.loopTime, status.loop, status.loopSeconds, loop && loopSeconds);
    applyReport(this.status, status);
    this.wenDuParam = wenDuParam;
    this.state.hasReported = true;
  }

  applyCounts(counts: Counts): void {
    applyReport(this.counts, counts);
  }

  private updateCountdown(
    countdown: Countdown,
    run: { name: string; isPaused?: boolean } | undefined,
    seconds: number,
    previousSeconds?: number,
  ) {
    if (!run) return countdown.show(undefined);
    if (this.options.countdownRestarts === 'changed') {
      if (!Object.is(seconds, previousSeconds)) countdown.show(seconds || 0);
    } else if (seconds <= 0 && !run.isPaused) return countdown.stop();
    else countdown.show(seconds);
    if (run.isPaused) countdown.stop();
    else countdown.start();
  }

  /** None before the first report. */
  get unitSign(): string {
    return this.state.hasReported ? unitSymbol(this.status.unit, '℉', '%') : '';
  }

  setMode(mode: number): void {
    this.options.sendCommand('oprate', mode);
  }

  /** The one command that is ever refused. */
  switchRelay(): void {
    const { status, options, screen } = this;
    if (status.fault !== 0 && options.isRelayBlockedByFault()) screen.toast(t('INDEXWENDU01处于报警状态'), 1500);
    else if (status.power === 0 || options.isControllerOff?.()) screen.toast(t('关机状态无法操作'), 1500);
    else toggleOptimistically(this.screen, status, 'output', newValue => options.sendCommand('relay', newValue));
  }

  setDirection(isHeating: boolean): void {
    if (isHeating) this.options.sendCommand('mode', 0);
    else if (!this.options.isHeatingOnly?.()) this.options.sendCommand('mode', 1);
  }

  switchDelay(): void {
    toggleOptimistically(this.screen, this.status, 'delayOn', newValue => this.options.sendCommand('sw_dly', newValue));
  }

  setPowerOn(state: number): void {
    this.state.selectShangDianVisable = false;
    this.options.sendCommand('poweron', state);
  }

  pauseProgram(): void {
    const { status } = this;
    if (status.program)
      toggleOptimistically(this.screen, status, 'resumes', newValue => this.options.controlRun('AiPause', newValue));
  }

  /** Also one that was started a moment ago, of which no report has told yet. */
  stopProgram(): void {
    this.options.controlRun('AiStop', 1);
  }

  stopLoop(): void {
    this.options.controlRun('CircleStop', 1);
  }

  /** How a number reads, in its box and on the keypad. */
  formatValue(name: ValueName, value: number) {
    const { title, decimalPlaces, unit = this.unitSign } = valueDefinitions[name];
    return { title: title(this.status), value: roundDecimal(value, decimalPlaces), unit };
  }

  openKeypad(name: ValueName, value: number): void {
    const { method, ...keypadLimits } = valueDefinitions[name];
    const { keypad, ranges } = this.options;
    keypad.open({
      ...keypadLimits,
      ...this.formatValue(name, value),
      range: ranges?.[name],
      send: text => this.options.sendCommand(method, text),
    });
  }

  openList(name: ListName): void {
    const count = this.options.getListCount(name);
    if (!count) return;
    const { route, isProgram } = lists[name];
    this.screen.navigation.navigate(route, {
      macAddress: this.options.macAddress,
      wenDuParam: this.wenDuParam,
      fixNumber: 1,
      count: { ...count },
      unit: this.status.unit,
      ...(isProgram && { isOFF: this.status.power === 0 }),
    });
  }
}
