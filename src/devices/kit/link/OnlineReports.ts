/**
 * Passes the reports about a device's online state on to its screen. Hides short interruptions, and finds out the truth if
 * reports are outdated or contradict each other.
 */
import type { Screen } from '../../../navigation/Screen';
import type { Report } from '../../../shell/links/report';

/**
 * The longest interruption that a screen doesn't notice, in ms. Otherwise, its controls would disappear for a moment and
 * come back at another place, just under the user's finger.
 */
const maxUnnoticedGap = 1000;
/** If "offline" follows on "online" within this time, in ms, both may be answers to the same query. */
const contradictionTime = 1000;
/** The shortest time between two queries because of a stored report, in ms. */
const minQueryInterval = 5000;
/**
 * How often the device may come back within `returnWindow` before the link waits with its queries. Contradictory answers
 * also look like this, and would otherwise cause endless queries.
 */
const maxReturns = 3;
/** In ms. */
const returnWindow = 30_000;

interface Options {
  /** Whether the screen shows the device as online before the first report. */
  isOnlineAtFirst: boolean;
  /** Asks whether the device is online. The answer is a new report on the topic. */
  query: (topic: string) => void;
  /**
   * Runs after each "online" report. `hasReturned` means that the device was offline before. `returnsTooOften` means that
   * this has happened more than `maxReturns` times.
   */
  onOnline: (state: { hasReturned: boolean; returnsTooOften: boolean }) => void;
}

interface OnlineReport {
  topic: string;
  content: Report;
  /** Whether the broker had stored the report, so that it may be outdated. */
  isStored: boolean;
  passOn: (report: Report) => void;
}

export class OnlineReports {
  /** Whether the last report that the screen has received was "online". */
  private isShownOnline: boolean;
  /** When the last "online" report arrived. Stored ones don't count. */
  private onlineAt = -Infinity;
  private queriedAt = -Infinity;
  /** Set while an "offline" report waits for `maxUnnoticedGap`. */
  private cancelOfflineReport?: () => void;
  /** Set while the screen shows the device as offline. Tells the screen that it is online. */
  private revokeOfflineReport?: () => void;
  /** Whether the device has been offline since the last `onOnline`. */
  private wasOffline = false;
  /** How often the device has come back within `returnWindow`. */
  private returnCount = 0;

  constructor(
    private readonly screen: Screen,
    private readonly options: Options,
  ) {
    this.isShownOnline = options.isOnlineAtFirst;
  }

  handleReport(report: OnlineReport): void {
    const { topic, content, isStored, passOn } = report;
    if (isStored) this.queryAfterStoredReport(topic);
    if (content['isOnLine'] === false) return this.handleOfflineReport(report);
    if (!isStored) this.onlineAt = performance.now();
    this.markOnline();
    passOn(content);
    const hasReturned = this.wasOffline;
    this.wasOffline = false;
    this.options.onOnline({ hasReturned, returnsTooOften: hasReturned && this.countReturn() > maxReturns });
  }

  /** Not after each stored report, because every subscription delivers the same one again. */
  private queryAfterStoredReport(topic: string): void {
    if (performance.now() - this.queriedAt < minQueryInterval) return;
    this.queriedAt = performance.now();
    this.options.query(topic);
  }

  private handleOfflineReport({ topic, content, passOn }: OnlineReport): void {
    // A back end with an outdated state may have answered the same query as the device. Ask again: a device that was really
    // disconnected doesn't answer. If the device answers each time, believe the device.
    const isContradiction = performance.now() - this.onlineAt < contradictionTime;
    if (isContradiction) {
      if (this.countReturn() > maxReturns) return;
      this.options.query(topic);
    } else {
      this.wasOffline = true;
    }
    const showOffline = () => {
      this.cancelOfflineReport = undefined;
      this.isShownOnline = false;
      this.wasOffline = true;
      this.revokeOfflineReport = () => passOn({ ...content, isOnLine: true });
      passOn(content);
    };
    if (this.isShownOnline) this.cancelOfflineReport ??= this.screen.runAfter(maxUnnoticedGap, showOffline);
    else showOffline();
  }

  private countReturn(): number {
    this.screen.runAfter(returnWindow, () => this.returnCount--);
    return ++this.returnCount;
  }

  /** Call this when the device has reported anything else. A device that reports is online, whatever others say. */
  handleOtherReport(): void {
    const { revokeOfflineReport } = this;
    this.markOnline();
    revokeOfflineReport?.();
  }

  private markOnline(): void {
    this.cancelOfflineReport?.();
    this.cancelOfflineReport = undefined;
    this.revokeOfflineReport = undefined;
    this.isShownOnline = true;
  }

  /** Call this after a reconnect of the app. */
  onReconnect(): void {
    this.onlineAt = -Infinity;
    this.queriedAt = -Infinity;
  }
}
