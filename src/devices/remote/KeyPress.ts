/** Tells a tapped key from one that is held to be learned, and counts the hold down. */
import { type Screen, watched } from '../../navigation/Screen';

export const ON = 1;
export const STOP = 2;
export const OFF = 3;
export type Key = typeof ON | typeof STOP | typeof OFF;

export class KeyPress {
  /** `studyStat`: the countdown shows. */
  readonly state = watched({ studyStat: false, studyTime: 0 });
  /** This press has become a hold, so letting go is no tap: also not after "learn" has gone out. */
  private longPressClose = false;
  private stopTimer?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly owner: { tapped(key: Key): unknown; held(key: Key): void },
  ) {}

  /** The finger comes down. */
  openLongPressTip(key: Key): void {
    this.closeLongPressTip();
    this.longPressClose = false;
    this.stopTimer = this.screen.later(2000, () => {
      Object.assign(this.state, { studyStat: true, studyTime: 3 });
      this.longPressClose = true;
      this.stopTimer = this.screen.every(1000, () => this.tick(key));
    });
  }

  private tick(key: Key): void {
    if (this.state.studyTime > 0) return void this.state.studyTime--;
    this.closeLongPressTip();
    this.onLongPress(key);
  }

  /** The finger leaves, before the tap or after it. */
  closeLongPressTip(): void {
    this.stopTimer?.();
    this.state.studyStat = false;
  }

  onLongPress(key: Key): void {
    this.owner.held(key);
  }

  tap(key: Key): void {
    if (!this.longPressClose) this.owner.tapped(key);
    this.longPressClose = false;
  }
}
