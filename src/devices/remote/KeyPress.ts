/** Tells a tapped key from one that is held to be learned, and counts the hold down. */
import { type Screen, watched } from '../../navigation/Screen';
import { withoutFocus } from '../../platform/away';
import { sayIfLost } from '../kit/line/sayIfLost';

export const ON = 1;
export const STOP = 2;
export const OFF = 3;
export type Key = typeof ON | typeof STOP | typeof OFF;

export class KeyPress {
  /** `studyStat`: the countdown shows. */
  readonly state = watched({ studyStat: false, studyTime: 0 });
  /**
   * A press that was held so long is no tap, also not after "learn" has gone out. One that a call has interrupted is neither:
   * nobody knows how long the finger stayed.
   */
  private press?: 'down' | 'held' | 'lost';
  private stopTimer?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly owner: { tapped(key: Key): unknown; held(key: Key): void },
  ) {
    screen.whenShown(() => screen.own(withoutFocus.onChange(isElsewhere => isElsewhere && this.lose())));
  }

  private lose(): void {
    if (this.press) this.press = 'lost';
    this.closeLongPressTip();
  }

  /** The finger comes down. */
  openLongPressTip(key: Key): void {
    this.closeLongPressTip();
    this.press = 'down';
    this.stopTimer = this.screen.later(2000, () => {
      Object.assign(this.state, { studyStat: true, studyTime: 3 });
      this.press = 'held';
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
    if (this.press === 'down') this.press = undefined;
  }

  onLongPress(key: Key): void {
    if (this.press !== 'lost') sayIfLost(() => this.owner.held(key));
  }

  tap(key: Key): void {
    if (!this.press || this.press === 'down') this.owner.tapped(key);
    this.press = undefined;
  }
}
