/**
 * Finds out whether a device is really offline when a report says so. The report may be outdated, or the answer of a back
 * end that hasn't noticed that the device is back.
 */

/**
 * How long the device may take to answer, in ms. This is also the longest interruption that screens and tiles don't show.
 * Otherwise, controls would disappear for a moment and come back at another place, just under the user's finger.
 */
const answerTimeout = 1000;
/** If "offline" follows on the device's answer within this time, in ms, it may be another answer to the same query. */
const maxContradictionDelay = 5000;
/**
 * The delay before the next query after contradictory answers, in ms. It grows each time. Otherwise a back end that always
 * contradicts the device would cause endless queries.
 */
const firstDelay = 1000;
/**
 * The longest delay before a query, in ms. A device with a bad connection also causes reports that look contradictory, and
 * during the delay, it is shown as online.
 */
const maxDelay = 16_000;

interface Options {
  runAfter: (ms: number, callback: () => void) => () => void;
  /** Asks whether the device is online. */
  query: () => void;
  /** Runs if the device hasn't answered. */
  onOffline: () => void;
}

export class OfflineCheck {
  /** Whether the device hasn't reported since the last query. */
  private isUnanswered = false;
  /** When the device last answered a query of this class. */
  private answeredAt = -Infinity;
  /** The delay before the next query after contradictory answers, in ms. */
  private delay = firstDelay;
  private cancelQuery?: () => void;
  private cancelTimeout?: () => void;

  constructor(private readonly options: Options) {}

  /** Call this when a report says that the device is offline. */
  start(): void {
    if (this.cancelTimeout) return;
    const isContradiction = performance.now() - this.answeredAt < maxContradictionDelay;
    if (!isContradiction) {
      this.delay = firstDelay;
      return this.query();
    }
    if (this.cancelQuery) return;
    this.cancelQuery = this.options.runAfter(this.delay, () => {
      this.delay = Math.min(this.delay * 4, maxDelay);
      this.query();
    });
  }

  private query(): void {
    this.stop();
    this.isUnanswered = true;
    this.cancelTimeout = this.options.runAfter(answerTimeout, () => {
      this.cancelTimeout = undefined;
      this.options.onOffline();
    });
    this.options.query();
  }

  /** Call this when the device has reported anything. */
  stop(): void {
    this.cancelQuery?.();
    this.cancelTimeout?.();
    this.cancelQuery = this.cancelTimeout = undefined;
  }

  /**
   * Call this when the device has reported that it is online. Returns whether this only refutes a contradictory report, so
   * that the device was probably never offline.
   */
  onOnlineReport(): boolean {
    const refutesContradiction = this.cancelTimeout !== undefined && this.delay !== firstDelay;
    if (this.isUnanswered) this.answeredAt = performance.now();
    this.isUnanswered = false;
    this.stop();
    return refutesContradiction;
  }
}
