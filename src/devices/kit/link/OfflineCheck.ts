/**
 * Finds out whether a device is really offline when a report says so.
 *
 * "Online" and "offline" can be reported by the device, by the broker, or by a back end that is late or wrong, and a report
 * doesn't say who has sent it. So these rules apply:
 *
 * 1. After an "offline", the app asks whether the device is online. Without an "online" within a second, it is offline.
 * 2. Either answer may come from a back end that hasn't noticed yet that the device has failed or returned. So after an "online"
 *    and an "offline" within two minutes, the app asks again, ever more rarely. It stops when the device reports anything else:
 *    only a device that is online does that.
 * 3. If the answers to a query contradict each other, the device counts as online, and the app waits longer for the next query.
 */

/**
 * How long an answer may take, in ms. This is also the longest interruption that screens and tiles don't show. Otherwise,
 * controls would disappear for a moment and come back at another place, just under the user's finger.
 */
const answerTimeout = 1000;
/**
 * How long an answer may take on a slow connection, in ms. If an "offline" follows on a query or on an "online" within this
 * time, it may be one of several answers to the same query.
 */
const slowAnswerTimeout = 3000;
/** The shortest time until the app asks again, in ms. */
const minQueryDelay = 5000;
/** The longest time between an "online" and an "offline" that contradict each other, in ms. No back end should be later. */
const maxContradictionTime = 120_000;

interface Options {
  runAfter: (ms: number, callback: () => void) => () => void;
  /** Whether the device is shown as online at the moment. */
  isShownOnline: () => boolean;
  /** Asks whether the device is online. */
  query: () => void;
  /** Runs when the device turns out to be offline, and after each further "offline". */
  onOffline: () => void;
}

export class OfflineCheck {
  /** Since when it has been in doubt whether the device is online. */
  private doubtfulSince?: number;
  private isReportedOffline = false;
  private reportedOfflineAt = -Infinity;
  private reportedOnlineAt = -Infinity;
  private queriedAt = -Infinity;
  /** Whether the answers to the last query contradict each other. */
  private isContradictory = false;
  /** How many queries before the last one had contradictory answers, without a break. */
  private contradictionCount = 0;
  private cancelNextQuery?: () => void;
  private cancelTimeout?: () => void;

  constructor(private readonly options: Options) {}

  onOfflineReport(): void {
    const now = performance.now();
    this.isReportedOffline = true;
    this.reportedOfflineAt = now;
    if (!this.options.isShownOnline()) return this.showOffline();
    const isWaitingForAnswer = this.cancelTimeout !== undefined;
    if (isWaitingForAnswer) return;

    const wasContradictory = this.hasContradictions;
    const timeSinceQueryOrOnline = now - Math.max(this.queriedAt, this.reportedOnlineAt);
    this.isContradictory = timeSinceQueryOrOnline < slowAnswerTimeout;
    const hasRepeatedContradictions = wasContradictory && this.isContradictory;
    // A back end that always contradicts the device would otherwise cause endless queries.
    if (!hasRepeatedContradictions) return this.query();
    const isAnswered = this.reportedOnlineAt > this.queriedAt;
    if (isAnswered) this.queryLater();
    else this.waitForOnlineReport(slowAnswerTimeout);
  }

  /** Also call this for an "online" that the broker has stored: the device may have been plugged in a moment ago. */
  onOnlineReport(): void {
    this.reportedOnlineAt = performance.now();
    this.isReportedOffline = false;
    this.cancelTimeout?.();
    this.cancelTimeout = undefined;
    this.queryLater();
  }

  /** Whether the last "offline" was probably only a wrong answer, so that the device was never offline. */
  get hasContradictions(): boolean {
    return this.isContradictory || this.contradictionCount > 0;
  }

  /**
   * Ends the check. Call this when the device has reported anything except its online state, and after a reconnect of the app:
   * the broker then delivers the present state.
   */
  stop(): void {
    this.isReportedOffline = false;
    this.reportedOfflineAt = -Infinity;
    this.doubtfulSince = undefined;
    this.cancelTimers();
  }

  private query(): void {
    this.cancelTimers();
    this.queriedAt = performance.now();
    this.contradictionCount = this.isContradictory ? this.contradictionCount + 1 : 0;
    this.isContradictory = false;
    const mayBeOffline = this.isReportedOffline && this.options.isShownOnline();
    if (mayBeOffline) this.waitForOnlineReport(this.contradictionCount > 1 ? slowAnswerTimeout : answerTimeout);
    this.options.query();
  }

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
   * Asks again, unless all reports of the last two minutes agree. The delay grows with the time in doubt, and doubles after
   * each query with contradictory answers.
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
