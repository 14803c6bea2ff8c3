/** Tells a tapped key from one that is held to be learned, and counts the hold down. */
import { type Screen, observableState } from '../../navigation/Screen';
import { appUnfocused } from '../../platform/appState';
import { alertIfLost } from '../kit/link/alertIfLost';

export const ON = 1;
export const STOP = 2;
export const OFF = 3;
export type Key = typeof ON | typeof STOP | typeof OFF;

export class KeyPress {
  /** `studyStat`: the countdown shows. */
  readonly state = observableState({ studyStat: false, studyTime: 0 });
  /**
   * A press that was held so long is no tap, also not after "learn" has gone out. One that a call has interrupted is neither:
   * nobody knows how long the finger stayed.
   */
  private pressState?: 'down' | 'held' | 'lost';
  private stopTimer?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly callbacks: { onTap(key: Key): unknown; onHold(key: Key): void },
  ) {
    screen.onFirstShown(() =>
      screen.addCleanup(appUnfocused.onChange(isUnfocused => isUnfocused && this.onInterrupted())),
    );
  }

  private onInterrupted(): void {
    if (this.pressState) this.pressState = 'lost';
    this.closeLongPressTip();
  }

  /** The finger comes down. */
  openLongPressTip(key: Key): void {
    this.closeLongPressTip();
    this.pressState = 'down';
    this.stopTimer = this.screen.runAfter(2000, () => {
      Object.assign(this.state, { studyStat: true, studyTime: 3 });
      this.pressState = 'held';
      this.stopTimer = this.screen.runEvery(1000, () => this.countDown(key));
    });
  }

  private countDown(key: Key): void {
    if (this.state.studyTime > 0) return void this.state.studyTime--;
    this.closeLongPressTip();
    this.onLongPress(key);
  }

  /** The finger leaves, before the tap or after it. */
  closeLongPressTip(): void {
    this.stopTimer?.();
    this.state.studyStat = false;
    if (this.pressState === 'down') this.pressState = undefined;
  }

  onLongPress(key: Key): void {
    if (this.pressState !== 'lost') alertIfLost(() => this.callbacks.onHold(key));
  }

  tap(key: Key): void {
    if (!this.pressState || this.pressState === 'down') this.callbacks.onTap(key);
    this.pressState = undefined;
  }
}
