/**
 * A setting that the device may have missed without a cover telling: none was raised, or another report has lowered it. So
 * the setting is asked for when nothing has told it in time, and again until something has.
 */
import type { Screen } from '../../../navigation/Screen';

const answerTimeout = 10_000;

export class PendingConfirmation {
  /** The device has been asked: whatever it tells now is how things stand. */
  hasTimedOut = false;
  private cancelTimeout?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly query: () => void,
  ) {}

  markSent(): void {
    this.markConfirmed();
    this.startTimeout();
  }

  markConfirmed(): void {
    this.cancelTimeout?.();
    this.hasTimedOut = false;
  }

  private startTimeout(): void {
    this.cancelTimeout = this.screen.timeout(answerTimeout, () => {
      this.hasTimedOut = true;
      this.startTimeout();
      this.query();
    });
  }
}
