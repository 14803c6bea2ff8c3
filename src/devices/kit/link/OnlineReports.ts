/**
 * Passes the reports about a device's online state on to its screen. Hides short interruptions, and finds out the truth if
 * reports are outdated or contradict each other.
 */
import type { Screen } from '../../../navigation/Screen';
import type { Report } from '../../../shell/links/report';
import { OfflineCheck } from './OfflineCheck';

/** The shortest time between two queries because of a stored report, in ms. */
const minQueryInterval = 5000;
/**
 * How often the device may come back within `returnWindow` before the link waits with its queries. Contradictory answers
 * also look like this, and would otherwise cause endless queries.
 */
const maxReturns = 3;
/** The time within which `maxReturns` counts, in ms. */
const returnWindow = 30_000;
/** If the device comes back again within this time, in ms, it may only have answered the queries after the last return. */
const minReturnInterval = 1000;

interface Options {
  /** Whether the screen shows the device as online before the first report. */
  isOnlineAtFirst: boolean;
  /** Asks whether the device is online. The answer is a new report on the topic. */
  query: (topic: string) => void;
  /**
   * Runs after each "online" report. `hasReturned` means that the device was offline before. `returnsTooOften` means that
   * it has come back more than `maxReturns` times recently, or less than `minReturnInterval` ago.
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
  private queriedAt = -Infinity;
  /** The last "offline" report, until the device reports anything. */
  private offlineReport?: OnlineReport;
  /** Whether the device has been offline since the last `onOnline`, even if the screen didn't notice. */
  private wasOffline = false;
  /** When the device last came back. */
  private returnedAt = -Infinity;
  /** How often the device has come back within `returnWindow`. */
  private returnCount = 0;
  private readonly offlineCheck: OfflineCheck;

  constructor(
    private readonly screen: Screen,
    private readonly options: Options,
  ) {
    this.isShownOnline = options.isOnlineAtFirst;
    this.offlineCheck = new OfflineCheck({
      runAfter: (ms, callback) => screen.runAfter(ms, callback),
      query: () => this.offlineReport && options.query(this.offlineReport.topic),
      onOffline: () => this.showOffline(),
    });
  }

  handleReport(report: OnlineReport): void {
    const { topic, content, isStored, passOn } = report;
    if (content['isOnLine'] === false) {
      this.offlineReport = report;
      this.wasOffline = true;
      if (this.isShownOnline) return this.offlineCheck.start();
      if (isStored) this.queryAfterStoredReport(topic);
      return this.showOffline();
    }
    if (isStored) this.queryAfterStoredReport(topic);
    else {
      const wasNeverOffline = this.offlineCheck.onOnlineReport();
      if (wasNeverOffline) this.wasOffline = false;
    }
    this.markOnline();
    passOn(content);
    const hasReturned = this.wasOffline;
    this.wasOffline = false;
    this.options.onOnline({ hasReturned, returnsTooOften: hasReturned && this.returnsTooOften() });
  }

  /** Not after each stored report, because every subscription delivers the same one again. */
  private queryAfterStoredReport(topic: string): void {
    if (performance.now() - this.queriedAt < minQueryInterval) return;
    this.queriedAt = performance.now();
    this.options.query(topic);
  }

  private showOffline(): void {
    this.isShownOnline = false;
    this.offlineReport?.passOn(this.offlineReport.content);
  }

  private returnsTooOften(): boolean {
    const isRepeated = performance.now() - this.returnedAt < minReturnInterval;
    this.returnedAt = performance.now();
    this.returnCount++;
    this.screen.runAfter(returnWindow, () => this.returnCount--);
    return isRepeated || this.returnCount > maxReturns;
  }

  /** Call this when the device has reported anything else. A device that reports is online, whatever others say. */
  handleOtherReport(): void {
    const { isShownOnline, offlineReport } = this;
    this.markOnline();
    if (!isShownOnline) offlineReport?.passOn({ ...offlineReport.content, isOnLine: true });
  }

  private markOnline(): void {
    this.offlineCheck.stop();
    this.offlineReport = undefined;
    this.isShownOnline = true;
  }

  /** Call this after a reconnect of the app. */
  onReconnect(): void {
    this.queriedAt = -Infinity;
  }
}
