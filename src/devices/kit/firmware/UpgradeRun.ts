/**
 * One upgrade on a page of its own. The page calls `heard` for every report, then what the report means, in whatever state
 * the run is: an upgrade may have been started elsewhere, and a late report revives one that was given up.
 */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import { type Firmware, UpgradeEnd } from './UpgradeEnd';

export interface RunPlan {
  /** In ms: how long the device may stay silent after the command. Without it the run is never given up. */
  limit?: number;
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
  private readonly end: UpgradeEnd;
  private leaving?: () => void;

  constructor(
    private readonly screen: Screen,
    firmware: Firmware,
    private readonly plan: RunPlan = {},
  ) {
    const silent = () => void (this.state.uiState === 'running' && this.giveUp());
    this.end = new UpgradeEnd(screen, firmware, {
      renewed: () => this.done(),
      silent: plan.limit === undefined ? undefined : silent,
    });
  }

  /** `send` gives the command. One that is lost has begun nothing. */
  start(send: () => void): void {
    const { uiState } = this.state;
    this.progress({ percent: 0, stepCode: -1, writePct: 0 });
    if (this.plan.limit) this.end.waitFor(this.plan.limit);
    ifLost(() => {
      if (this.state.uiState !== 'running') return;
      this.end.heard();
      this.state.uiState = uiState;
    }, send);
  }

  /** The first report ends the time-out, until an outage. */
  heard(): void {
    this.end.heard();
  }

  progress(now: { percent?: number; stepCode?: number; writePct?: number }): void {
    if (this.state.uiState !== 'running') this.end.begin();
    Object.assign(this.state, now, { uiState: 'running' });
  }

  fail(failTitle: string, failErr = ''): void {
    this.end.over();
    Object.assign(this.state, { uiState: 'fail', failTitle, failErr });
  }

  /** Should the device bring the new version after all, that is still told. */
  private giveUp(): void {
    Object.assign(this.state, { uiState: 'fail', failTitle: t('SC1000168'), failErr: '' });
  }

  done(): void {
    this.end.over();
    Object.assign(this.state, { uiState: 'done', percent: 100 });
    if (!this.plan.leaves) return;
    this.leaving ??= this.screen.later(2000, () => {
      this.leaving = undefined;
      if (this.state.uiState === 'done') this.screen.place.close();
    });
  }

  /** Goes back now. The clock must not do it once more. */
  leave(): void {
    this.leaving?.();
    this.screen.place.close();
  }
}
