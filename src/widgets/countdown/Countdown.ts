/** Counts down the remaining time of a device, so that the time also changes between two reports. */
import { observable } from 'mobx';

import { runAfter } from '../../platform/timers';
import { formatBase60, twoDigits } from '../../shell/dates';

/** Formats as hh:mm:ss. There can be more than two digits for the hours. */
const formatTime = (seconds: number): string =>
  `${formatBase60(Math.floor(seconds / 60))}:${twoDigits(Math.floor(seconds % 60))}`;

/** A screen that starts a countdown must stop it when it closes. */
export class Countdown {
  private readonly secondsLeft = observable.box<number | undefined>(undefined);
  private stopTimer: (() => void) | undefined;

  /** `undefined` while there is no time to show. */
  get text(): string | undefined {
    const seconds = this.secondsLeft.get();
    return seconds === undefined ? undefined : formatTime(seconds);
  }

  /** Stops the countdown and sets the time. If it isn't a finite number, no time is shown. */
  setSeconds(seconds: number | undefined): void {
    this.stop();
    const hasTime = seconds !== undefined && Number.isFinite(seconds);
    this.secondsLeft.set(hasTime ? Math.max(0, Math.floor(seconds)) : undefined);
  }

  /**
   * Counts down from the current time, unless the countdown is running already. The remaining time is calculated from
   * the phone's clock, because timers and `performance.now` stand still while the phone sleeps.
   */
  start(): void {
    const seconds = this.secondsLeft.get();
    if (this.stopTimer || !seconds) return;
    const deadline = Date.now() + seconds * 1000;
    const tick = () => {
      const msLeft = Math.max(0, deadline - Date.now());
      this.secondsLeft.set(Math.ceil(msLeft / 1000));
      const msToNextTick = msLeft % 1000 || 1000;
      this.stopTimer = msLeft ? runAfter(msToNextTick, tick) : undefined;
    };
    this.stopTimer = runAfter(1000, tick);
  }

  /** Stops counting, but keeps the time. */
  stop(): void {
    this.stopTimer?.();
    this.stopTimer = undefined;
  }
}
