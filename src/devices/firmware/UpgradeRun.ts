/**
 * One upgrade on a page of its own. The page calls `heard` for every report, then what the report means, in whatever state
 * the run is: an upgrade may have been started elsewhere, and a late report revives one that was given up.
 */
import { type Screen, observableState } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { type Firmware, Upgrade, type UpgradeOutcome } from '../kit/firmware/Upgrade';

export interface UpgradeRunOptions {
  /** In ms: how long the device may stay silent after the command. Without it the run is never given up. */
  reportTimeout?: number;
  /** The page goes by itself after a moment, unless the device has said since that more is to come. */
  closesWhenDone?: true;
}

export class UpgradeRun {
  readonly state = observableState({
    uiState: 'idle' as 'idle' | 'latest' | 'running' | 'done' | 'fail',
    /** Of the whole upgrade. */
    percent: 0,
    /** The last stage that a product's chip has told; -1 before the first. */
    stepCode: -1,
    /** Of the stage that writes the firmware. */
    writePct: 0,
    /** What the latest failure was called. */
    failTitle: '',
    /** The device's own number for it; empty when there is none. */
    failErr: '',
  });
  private readonly upgrade: Upgrade;
  /** What the page showed before the command. */
  private previousState: UpgradeRun['state']['uiState'] = 'idle';
  private cancelClosing?: () => void;

  constructor(
    private readonly screen: Screen,
    firmware: Firmware,
    private readonly options: UpgradeRunOptions = {},
  ) {
    this.upgrade = new Upgrade(screen, firmware, options.reportTimeout ?? 0, outcome => this.onEnd(outcome));
  }

  /** `send` gives the command. */
  start(send: () => void): void {
    this.previousState = this.state.uiState;
    this.showRunning({ percent: 0, stepCode: -1, writePct: 0 });
    this.upgrade.start(send);
  }

  /** The first report ends the time-out, until an outage. */
  onReport(): void {
    this.upgrade.onProgress();
  }

  showProgress(changes: { percent?: number; stepCode?: number; writePct?: number }): void {
    if (!this.upgrade.state.isUnderWay) this.upgrade.trackProgress();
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

  private onEnd(outcome: UpgradeOutcome): void {
    const { state } = this;
    if (outcome === 'lost') state.uiState = this.previousState;
    else if (outcome !== 'done') Object.assign(state, { uiState: 'fail', failTitle: t('SC1000168'), failErr: '' });
    else {
      Object.assign(state, { uiState: 'done', percent: 100 });
      if (this.options.closesWhenDone) this.cancelClosing ??= this.screen.runAfter(2000, () => this.closeIfDone());
    }
  }

  private closeIfDone(): void {
    this.cancelClosing = undefined;
    if (this.state.uiState === 'done') this.screen.navigation.close();
  }

  /** Goes back now. The clock must not do it once more. */
  close(): void {
    this.cancelClosing?.();
    this.screen.navigation.close();
  }
}
