/**
 * The state of an upgrade, for the upgrade screens. For every report about the upgrade, the screen calls `onReport`,
 * and then `showProgress`, `fail` or `finish`, depending on the report. This works in every state: the upgrade may have
 * been started on another phone, and after a timeout, a late report shows that it continues.
 */
import { type Screen, observableState } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { type Firmware, Upgrade, type UpgradeOutcome } from '../kit/firmware/Upgrade';

export interface UpgradeRunOptions {
  /** How long the device may be silent after the command, in ms. Without it, there is no timeout. */
  reportTimeout?: number;
  /**
   * Closes the screen two seconds after a successful upgrade, unless the device has reported something else by then.
   */
  closesWhenDone?: true;
}

export class UpgradeRun {
  readonly state = observableState({
    /** What the screen shows. `latest` means that there is no newer version. */
    uiState: 'idle' as 'idle' | 'latest' | 'running' | 'done' | 'fail',
    /** The progress of the whole upgrade. */
    percent: 0,
    /** The last stage that the device has reported, or -1 before the first report. Wi-Fi modules report no stages. */
    stepCode: -1,
    /** The progress of the stage that writes the firmware, in percent. */
    writePct: 0,
    /** The title of the last error. */
    failTitle: '',
    /** The error code that the device has reported. Empty if there is none. */
    failErr: '',
  });
  private readonly upgrade: Upgrade;
  /** What the screen showed before the command. It is restored if the command is lost. */
  private previousState: UpgradeRun['state']['uiState'] = 'idle';
  private cancelClosing?: () => void;

  constructor(
    private readonly screen: Screen,
    firmware: Firmware,
    private readonly options: UpgradeRunOptions = {},
  ) {
    this.upgrade = new Upgrade(screen, firmware, options.reportTimeout ?? 0, outcome => this.showOutcome(outcome));
  }

  /** Starts an upgrade. `send` must send the command. */
  start(send: () => void): void {
    this.previousState = this.state.uiState;
    this.showRunning({ percent: 0, stepCode: -1, writePct: 0 });
    this.upgrade.start(send);
  }

  /**
   * Call this for every report about the upgrade. Stops the timeout until the next reconnect, because the device has
   * replied.
   */
  onReport(): void {
    this.upgrade.onProgress();
  }

  showProgress(changes: { percent?: number; stepCode?: number; writePct?: number }): void {
    if (!this.upgrade.state.isInProgress) this.upgrade.trackProgress();
    this.showRunning(changes);
  }

  private showRunning(changes: Partial<UpgradeRun['state']>): void {
    Object.assign(this.state, changes, { uiState: 'running' });
  }

  fail(failTitle: string, failErr = ''): void {
    this.upgrade.finish('failed');
    Object.assign(this.state, { failTitle, failErr });
  }

  finish(): void {
    this.upgrade.finish('done');
  }

  private showOutcome(outcome: UpgradeOutcome): void {
    const { state } = this;
    if (outcome === 'done') {
      Object.assign(state, { uiState: 'done', percent: 100 });
      if (this.options.closesWhenDone) this.cancelClosing ??= this.screen.runAfter(2000, () => this.closeIfDone());
    } else if (outcome === 'lost') {
      state.uiState = this.previousState;
    } else {
      Object.assign(state, { uiState: 'fail', failTitle: t('SC1000168'), failErr: '' });
    }
  }

  private closeIfDone(): void {
    this.cancelClosing = undefined;
    if (this.state.uiState === 'done') this.screen.navigation.close();
  }

  /** Closes the screen now, and cancels the automatic closing. */
  close(): void {
    this.cancelClosing?.();
    this.screen.navigation.close();
  }
}
