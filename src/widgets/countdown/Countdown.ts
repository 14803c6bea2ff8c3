/** A time that runs down on the phone between two reports of a device. */
import { observable } from 'mobx';

import { runAfter } from '../../platform/timers';
import { formatBase60, twoDigits } from '../../shell/dates';

/** Hours keep all their digits. */
const formatTime = (seconds: number): string =>
  `${formatBase60(Math.floor(seconds / 60))}:${twoDigits(Math.floor(seconds % 60))}`;

/** Its owner stops it when the screen closes. */
export class Countdown {
  private readonly secondsLeft = observable.box<number | undefined>(undefined);
  private stopTimer: (() => void) | undefined;

  /** Nothing while there is no time to show. */
  get text(): string | undefined {
    const seconds = this.secondsLeft.get();
    return seconds === undefined ? undefined : formatTime(seconds);
  }

  /** Stands still at so many seconds; what is no number is no time. */
  show(seconds: number | undefined): void {
    this.stop();
    this.secondsLeft.set(
      seconds !== undefined && Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : undefined,
    );
  }

  /**
   * From what it shows, against a deadline by the phone's clock: while a phone sleeps, timers and `performance.now` stand
   * still. One that runs is left alone.
   */
  start(): void {
    const seconds = this.secondsLeft.get();
    if (this.stopTimer || !seconds) return;
    const deadline = Date.now() + seconds * 1000;
    const tick = () => {
      const msLeft = Math.max(0, deadline - Date.now());
      this.secondsLeft.set(Math.ceil(msLeft / 1000));
      this.stopTimer = msLeft ? runAfter(msLeft % 1000 || 1000, tick) : undefined;
    };
    this.stopTimer = runAfter(1000, tick);
  }

  /** The text stays. */
  stop(): void {
    this.stopTimer?.();
    this.stopTimer = undefined;
  }
}
