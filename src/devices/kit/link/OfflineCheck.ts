/**
 * Finds out whether a device is really offline when a report says so.
 *
 * Reports that a device is "online" or "offline" come from the device, from the broker, or from a back end that can be
 * late or wrong. They don't say who has sent them. So these rules apply:
 *
 * 1. After an "offline" report, the app queries whether the device is online. If no "online" report arrives within a
 *    second, the device is offline.
 * 2. The reply may come from a back end that hasn't noticed yet that the device has failed or returned. So if an
 *    "online" and an "offline" report arrive within two minutes, the app repeats the query, with growing delays. It
 *    stops when the device reports anything else, because only a device that is online does that.
 * 3. If the replies to a query contradict each other, the device counts as online, and the app waits longer before the
 *    next query.
 */

/**
 * How long a reply may take, in ms. Screens and tiles don't show interruptions that are shorter than this. Otherwise,
 * controls would disappear for a moment and come back at another place, just under the user's finger.
 */
const replyTimeout = 1000;
/**
 * How long a reply may take on a slow connection, in ms. An "offline" report within this time after a query, or after
 * an "online" report, may be one of several replies to the same query.
 */
const slowReplyTimeout = 3000;
/** The shortest time until the query is repeated, in ms. */
const minQueryDelay = 5000;
/**
 * The longest time between an "online" and an "offline" report that contradict each other, in ms. No back end should be
 * later.
 */
const maxContradictionTime = 120_000;

interface Options {
  runAfter: (ms: number, callback: () => void) => () => void;
  /** Whether the device is shown as online at the moment. */
  isShownOnline: () => boolean;
  /** Queries whether the device is online. */
  query: () => void;
  /** Runs when the device turns out to be offline, and after each further "offline" report. */
  onOffline: () => void;
}

export class OfflineCheck {
  /** When reports began to contradict each other. `undefined` while they agree. */
  private doubtfulSince?: number;
  private isReportedOffline = false;
  private reportedOfflineAt = -Infinity;
  private reportedOnlineAt = -Infinity;
  private queriedAt = -Infinity;
  /** Whether the replies to the last query contradict each other. */
  private isContradictory = false;
  /** How many queries in a row had contradictory replies, without the last query. */
  private contradictionCount = 0;
  private cancelNextQuery?: () => void;
  private cancelTimeout?: () => void;

  constructor(private readonly options: Options) {}

  /**
   * Call this for each "offline" report. Shows the device as offline, or first finds out whether the report is right.
   */
  onOfflineReport(): void {
    const now = performance.now();
    this.isReportedOffline = true;
    this.reportedOfflineAt = now;
    if (!this.options.isShownOnline()) return this.showOffline();
    const isWaitingForReply = this.cancelTimeout !== undefined;
    if (isWaitingForReply) return;

    const wasContradictory = this.hasContradictions;
    const timeSinceQueryOrOnline = now - Math.max(this.queriedAt, this.reportedOnlineAt);
    this.isContradictory = timeSinceQueryOrOnline < slowReplyTimeout;
    const hasRepeatedContradictions = wasContradictory && this.isContradictory;
    // A back end that always contradicts the device would otherwise cause endless queries.
    if (!hasRepeatedContradictions) return this.query();
    const hasOnlineReply = this.reportedOnlineAt > this.queriedAt;
    if (hasOnlineReply) this.queryLater();
    else this.waitForOnlineReport(slowReplyTimeout);
  }

  /**
   * Call this for each "online" report, even if the broker had stored it: the device may have been plugged in a moment
   * ago.
   */
  onOnlineReport(): void {
    this.reportedOnlineAt = performance.now();
    this.isReportedOffline = false;
    this.cancelTimeout?.();
    this.cancelTimeout = undefined;
    this.queryLater();
  }

  /** Whether the last "offline" report was probably wrong, so that the device was never offline. */
  get hasContradictions(): boolean {
    return this.isContradictory || this.contradictionCount > 0;
  }

  /**
   * Ends the check. Call this when the device has reported anything except its online state, and after a reconnect of
   * the app: the broker then delivers the present state.
   */
  stop(): void {
    this.isReportedOffline = false;
    this.reportedOfflineAt = -Infinity;
    this.doubtfulSince = undefined;
    this.cancelTimers();
  }

  /** Queries whether the device is online. If the last report said "offline", waits for an "online" report. */
  private query(): void {
    this.cancelTimers();
    this.queriedAt = performance.now();
    this.contradictionCount = this.isContradictory ? this.contradictionCount + 1 : 0;
    this.isContradictory = false;
    const mayBeOffline = this.isReportedOffline && this.options.isShownOnline();
    const timeout = this.contradictionCount > 1 ? slowReplyTimeout : replyTimeout;
    if (mayBeOffline) this.waitForOnlineReport(timeout);
    this.options.query();
  }

  /** Shows the device as offline after the timeout, unless `onOnlineReport` cancels it. */
  private waitForOnlineReport(timeout: number): void {
    this.cancelTimeout = this.options.runAfter(timeout, () => {
      this.cancelTimeout = undefined;
      this.isContradictory = false;
      this.contradictionCount = 0;
      this.showOffline();
    });
  }

  private showOffline(): void {
    this.options.onOffline();
    this.queryLater();
  }

  /**
   * Repeats the query after a delay, unless all reports of the last two minutes agree. The longer the reports have
   * contradicted each other, the longer the delay. It also doubles after each query with contradictory replies.
   */
  private queryLater(): void {
    if (this.cancelNextQuery) return;
    const now = performance.now();
    const oppositeReportedAt = this.isReportedOffline ? this.reportedOnlineAt : this.reportedOfflineAt;
    const hasRecentContradiction = now - oppositeReportedAt <= maxContradictionTime;
    if (!hasRecentContradiction) {
      this.doubtfulSince = undefined;
      return;
    }
    this.doubtfulSince ??= now;
    const timeInDoubt = now - this.doubtfulSince;
    const delayAfterContradictions = (minQueryDelay / 2) * 2 ** this.contradictionCount;
    const delay = Math.max(minQueryDelay, timeInDoubt / 2, delayAfterContradictions);
    this.cancelNextQuery = this.options.runAfter(delay, () => this.query());
  }

  private cancelTimers(): void {
    this.cancelNextQuery?.();
    this.cancelTimeout?.();
    this.cancelNextQuery = undefined;
    this.cancelTimeout = undefined;
  }
}
