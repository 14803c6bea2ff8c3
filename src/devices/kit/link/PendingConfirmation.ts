/**
 * Queries a setting until a report confirms it. This is for settings where `BusyOverlay` can't notice that the device
 * missed the command, because no overlay is shown or a different report may hide it.
 */
import type { Screen } from '../../../navigation/Screen';

/** How long to wait for a confirmation before the setting is queried, in ms. */
const replyTimeout = 10_000;

export class PendingConfirmation {
  /** The device was queried again, so its next report shows the present value, whatever was sent before. */
  hasTimedOut = false;
  private cancelTimeout?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly query: () => void,
  ) {}

  /** Sends the query after ten seconds, and again every ten seconds until `markConfirmed`. */
  expectConfirmation(): void {
    this.markConfirmed();
    this.startTimeout();
  }

  markConfirmed(): void {
    this.cancelTimeout?.();
    this.hasTimedOut = false;
  }

  private startTimeout(): void {
    this.cancelTimeout = this.screen.startTimeout(replyTimeout, () => {
      this.hasTimedOut = true;
      this.startTimeout();
      this.query();
    });
  }
}
