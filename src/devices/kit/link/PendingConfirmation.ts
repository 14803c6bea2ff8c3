/**
 * Queries a setting until a report confirms it. Use this if `BusyOverlay` can't notice that a command got no reply:
 * because there is no overlay, or because an unrelated report may hide it.
 */
import type { Screen } from '../../../navigation/Screen';

/** How long to wait for a confirmation before the setting is queried, in ms. */
const replyTimeout = 10_000;

export class PendingConfirmation {
  /** Whether the setting was queried because there was no confirmation. The next report then has the present value. */
  hasTimedOut = false;
  private cancelTimeout?: () => void;

  constructor(
    private readonly screen: Screen,
    /** Queries the present value of the setting. */
    private readonly query: () => void,
  ) {}

  /** Call this after a command. Queries the setting every ten seconds, until `markConfirmed` is called. */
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
