/**
 * One upgrade on a page of its own. The page calls `heard` for every report, then what the report means, in whatever state
 * the run is: an upgrade may have been started elsewhere, and a late report revives one that was given up.
 */
import { type Screen, watched } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { type Firmware, Upgrade, type UpgradeEnd } from '../kit/firmware/Upgrade';

export interface RunPlan {
  /** In ms: how long the device may stay silent after the command. Without it the run is never given up. */
  patience?: number;
  /** The page goes by itself after a moment, unless the device has said since that more is to come. */
  leaves?: true;
}

export class UpgradeRun {
  readonly state = watched({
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
  private before: UpgradeRun['state']['uiState'] = 'idle';
  private leaving?: () => void;

  constructor(
    private readonly screen: Screen,
    firmware: Firmware,
    private readonly plan: RunPlan = {},
  ) {
    this.upgrade = new Upgrade(screen, firmware, plan.patience ?? 0, how => this.ended(how));
  }

  /** `send` gives the command. */
  start(send: () => void): void {
    this.before = this.state.uiState;
    this.show({ percent: 0, stepCode: -1, writePct: 0 });
    this.upgrade.begin(send);
  }

  /** The first report ends the time-out, until an outage. */
  heard(): void {
    this.upgrade.heard();
  }

  progress(now: { percent?: number; stepCode?: number; writePct?: number }): void {
    if (!this.upgrade.state.isUnderWay) this.upgrade.follow();
    this.show(now);
  }

  private show(now: Partial<UpgradeRun['state']>): void {
    Object.assign(this.state, now, { uiState: 'running' });
  }

  fail(failTitle: string, failErr = ''): void {
    this.upgrade.end('failed');
    Object.assign(this.state, { failTitle, failErr });
  }

  done(): void {
    this.upgrade.end('done');
  }

  private ended(how: UpgradeEnd): void {
    const { state } = this;
    if (how === 'lost') state.uiState = this.before;
    else if (how !== 'done') Object.assign(state, { uiState: 'fail', failTitle: t('SC1000168'), failErr: '' });
    else {
      Object.assign(state, { uiState: 'done', percent: 100 });
      if (this.plan.leaves) this.leaving ??= this.screen.later(2000, () => this.leaveIfDone());
    }
  }

  private leaveIfDone(): void {
    this.leaving = undefined;
    if (this.state.uiState === 'done') this.screen.place.close();
  }

  /** Goes back now. The clock must not do it once more. */
  leave(): void {
    this.leaving?.();
    this.screen.place.close();
  }
}
