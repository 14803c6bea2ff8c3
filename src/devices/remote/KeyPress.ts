/**
 * Handles the receiver's keys in the app. A tap makes the receiver execute the key. After a long press with a
 * countdown, the receiver learns which signal of a remote control belongs to the key.
 */
import { type Screen, observableState } from '../../navigation/Screen';
import { appUnfocused } from '../../platform/appState';
import { alertIfLost } from '../kit/link/alertIfLost';

/** The codes of the keys in the receiver's messages. */
export const ON = 1;
export const STOP = 2;
export const OFF = 3;
export type Key = typeof ON | typeof STOP | typeof OFF;

export class KeyPress {
  readonly state = observableState({
    /** Whether the countdown is shown. */
    studyStat: false,
    /** The seconds that the countdown shows. */
    studyTime: 0,
  });
  /**
   * - `undefined`: no key is pressed.
   * - `down`: a key is pressed, and the press may still become a tap.
   * - `held`: the press is too long for a tap. The value stays after the release, because `handleTap` may run then.
   * - `lost`: the app lost the focus during the press, for example because of a phone call. The length of the press is
   *   unknown, so it neither executes the key nor starts the learning.
   */
  private pressState?: 'down' | 'held' | 'lost';
  private stopTimer?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly callbacks: { onTap(key: Key): void; onHold(key: Key): void },
  ) {
    screen.onFirstShown(() => {
      const stopListening = appUnfocused.onChange(isUnfocused => {
        if (isUnfocused) this.cancelPress();
      });
      screen.addCleanup(stopListening);
    });
  }

  private cancelPress(): void {
    if (this.pressState) this.pressState = 'lost';
    this.closeLongPressTip();
  }

  /**
   * Runs when the user presses a key. If they hold it for two seconds, a countdown starts. At its end, the receiver
   * starts to learn the key.
   */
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
    if (this.state.studyTime > 0) {
      this.state.studyTime--;
      return;
    }
    this.closeLongPressTip();
    this.onLongPress(key);
  }

  /** Runs when the user releases the key, either before `handleTap` or after it. */
  closeLongPressTip(): void {
    this.stopTimer?.();
    this.state.studyStat = false;
    if (this.pressState === 'down') this.pressState = undefined;
  }

  /** Makes the receiver learn the key, unless the press was interrupted. */
  onLongPress(key: Key): void {
    if (this.pressState !== 'lost') alertIfLost(() => this.callbacks.onHold(key));
  }

  /** Runs when React Native reports a tap. Ignores the tap if the press was too long or was interrupted. */
  handleTap(key: Key): void {
    const isTap = this.pressState !== 'held' && this.pressState !== 'lost';
    if (isTap) this.callbacks.onTap(key);
    this.pressState = undefined;
  }
}
