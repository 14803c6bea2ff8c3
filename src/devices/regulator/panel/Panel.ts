/**
 * The controls for one regulated value: the operating mode and the settings of each mode. The screen of a regulator has
 * one panel, the screen of a multi-channel controller has one for each channel.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Countdown } from '../../../widgets/countdown/Countdown';
import type { Keypad, KeypadRequest } from '../../kit/entry/Keypad';
import type { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport } from '../../kit/link/setOptimistically';
import type { EntryCount } from '../../kit/readings/entryCounts';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { roundDecimal } from '../../kit/readings/decimals';
import type { CommandParam } from '../RegulatorCommands';
import {
  coolingOrDehumidifying,
  heatingOrHumidifying,
  type ListCounts,
  type ListName,
  type RegulatorStatus,
  parseRegulatorStatus,
} from '../status';
import { InchingSettings, type InchingOptions } from './InchingSettings';
import { listDefinitions } from './listDefinitions';
import { type ValueName, valueDefinitions } from './valueDefinitions';

/** The differences between the panel of a regulator and the panel of a channel. */
export interface PanelOptions extends InchingOptions {
  /** The MAC address that the screens with the lists of programs, timers and loops get. */
  macAddress: string;
  keypad: Keypad;
  busy: BusyOverlay;
  ranges?: Partial<Record<ValueName, KeypadRequest['range']>>;
  sendCommand(method: string, value: CommandParam): void;
  /** Pauses, resumes or stops the running program or loop. */
  sendProgramCommand(method: 'AiPause' | 'AiStop' | 'CircleStop', value: 0 | 1): void;
  /**
   * Whether the user can't switch the relay on because of the present fault. Switching it off is always possible.
   * Without this function, no fault matters.
   */
  isStartBlockedByFault?(status: RegulatorStatus): boolean;
  /** Whether the whole controller is switched off. A channel doesn't report this. */
  isControllerOff?(): boolean;
  /** Whether the user can't change the direction from heating to cooling. */
  isHeatingOnly?(): boolean;
  /** Whether every report restarts the countdown, or only a report with a new remaining time. */
  countdownRestarts: 'always' | 'changed';
  /** Shown instead of the remaining time while nothing is running. */
  idleTimeText: string;
  /** Returns the `count` parameter for the screen of a list. The list doesn't open if this is `undefined`. */
  getListCount(list: ListName): EntryCount | undefined;
}

const unknownCounts: ListCounts = Object.fromEntries(
  [...Object.keys(listDefinitions), 'actions'].map(name => [name, undefined]),
);

export class Panel {
  readonly status = observableState(parseRegulatorStatus({}));
  readonly counts = observableState({ ...unknownCounts });
  readonly state = observableState({
    hasReported: false,
    /** Whether the dialog for the power-on state is open. */
    selectShangDianVisable: false,
  });
  readonly programTime = new Countdown();
  readonly loopTime = new Countdown();
  readonly inching: InchingSettings;
  /** The last status array as the device sent it. The screens of the lists get it as a parameter. */
  wenDuParam: readonly unknown[] = [];

  constructor(
    private readonly screen: Screen,
    readonly options: PanelOptions,
  ) {
    this.inching = new InchingSettings(screen, options);
    screen.addCleanup(() => {
      this.programTime.stop();
      this.loopTime.stop();
    });
  }

  applyStatus(status: RegulatorStatus, wenDuParam: readonly unknown[]): void {
    const previous = this.status;
    const previousProgramSeconds = previous.program ? previous.programSeconds : undefined;
    const previousLoopSeconds = previous.loop ? previous.loopSeconds : undefined;
    this.updateCountdown(this.programTime, status.program, status.programSeconds, previousProgramSeconds);
    this.updateCountdown(this.loopTime, status.loop, status.loopSeconds, previousLoopSeconds);
    applyReport(this.status, status);
    this.wenDuParam = wenDuParam;
    this.state.hasReported = true;
  }

  applyCounts(counts: ListCounts): void {
    applyReport(this.counts, counts);
  }

  /**
   * `run` is the running program or loop, if there is one. `previousSeconds` is its remaining time in the last report.
   */
  private updateCountdown(
    countdown: Countdown,
    run: { name: string; isPaused?: boolean } | undefined,
    seconds: number,
    previousSeconds: number | undefined,
  ) {
    if (!run) return countdown.setSeconds(undefined);
    if (this.options.countdownRestarts === 'always') {
      const isOver = seconds <= 0 && !run.isPaused;
      if (isOver) return countdown.stop();
      countdown.setSeconds(seconds);
    } else {
      const hasChanged = !Object.is(seconds, previousSeconds);
      if (hasChanged) countdown.setSeconds(seconds || 0);
    }
    if (run.isPaused) countdown.stop();
    else countdown.start();
  }

  /** The sign of the unit. Empty before the first report. */
  get displayedUnit(): string {
    return this.state.hasReported ? unitSymbol(this.status.unit, { fallback: '%' }) : '';
  }

  /** Changes a setting. The overlay stays until the device reports the new value. */
  private changeSetting(method: string, name: 'mode' | 'direction' | 'powerOnState', value: number): void {
    this.options.sendCommand(method, value);
    this.options.busy.keepUntil(() => this.status[name] === value);
  }

  setMode(mode: number): void {
    this.changeSetting('oprate', 'mode', mode);
  }

  /** Switches the relay. If that isn't possible at the moment, shows a toast with the reason. */
  toggleRelay(): void {
    const { status, options, screen } = this;
    const isRelayOn = status.output === 1;
    const isBlockedByFault = !isRelayOn && options.isStartBlockedByFault?.(status);
    if (isBlockedByFault) return screen.toast(t('INDEXWENDU01处于报警状态'), 1500);
    const isSwitchedOff = status.power === 0 || options.isControllerOff?.();
    if (isSwitchedOff) return screen.toast(t('关机状态无法操作'), 1500);
    toggleOptimistically(screen, status, 'output', newValue => options.sendCommand('relay', newValue));
  }

  setDirection(isHeating: boolean): void {
    if (!isHeating && this.options.isHeatingOnly?.()) return;
    this.changeSetting('mode', 'direction', isHeating ? heatingOrHumidifying : coolingOrDehumidifying);
  }

  toggleDelay(): void {
    toggleOptimistically(this.screen, this.status, 'delayOn', newValue => this.options.sendCommand('sw_dly', newValue));
  }

  setPowerOnState(state: number): void {
    this.state.selectShangDianVisable = false;
    this.changeSetting('poweron', 'powerOnState', state);
  }

  togglePause(): void {
    const { status, options } = this;
    if (!status.program) return;
    toggleOptimistically(this.screen, status, 'offersResume', newValue =>
      options.sendProgramCommand('AiPause', newValue),
    );
  }

  /** Sends the command even if no program is reported, because a program may have just started. */
  stopProgram(): void {
    this.options.sendProgramCommand('AiStop', 1);
    this.options.busy.keepUntil(() => !this.status.program);
  }

  stopLoop(): void {
    this.options.sendProgramCommand('CircleStop', 1);
    this.options.busy.keepUntil(() => !this.status.loop);
  }

  /** Returns the texts that the panel and the keypad show for a value. */
  describeValue(name: ValueName, value: number) {
    const { title, decimalPlaces, unit = this.displayedUnit } = valueDefinitions[name];
    return { title: title(this.status), value: roundDecimal(value, decimalPlaces), unit };
  }

  openKeypad(name: ValueName, value: number): void {
    const { method, ...keypadLimits } = valueDefinitions[name];
    const { keypad, ranges } = this.options;
    keypad.open(() => ({
      ...keypadLimits,
      ...this.describeValue(name, value),
      range: ranges?.[name],
      send: text => this.options.sendCommand(method, text),
    }));
  }

  openList(name: ListName): void {
    const count = this.options.getListCount(name);
    if (!count) return;
    const { route, isProgram } = listDefinitions[name];
    this.screen.navigation.navigate(route, {
      macAddress: this.options.macAddress,
      wenDuParam: this.wenDuParam,
      // The divisor of raw values. Regulators report values that need none.
      fixNumber: 1,
      count: { ...count },
      unit: this.status.unit,
      ...(isProgram && { isOFF: this.status.power === 0 }),
    });
  }
}
