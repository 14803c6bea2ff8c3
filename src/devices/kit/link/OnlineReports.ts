/**
 * Passes reports that a device is online or offline on to its screen. Hides short interruptions, and finds out the
 * truth if reports are outdated or contradict each other.
 */
import type { Screen } from '../../../navigation/Screen';
import type { Report } from '../../../shell/links/report';
import { OfflineCheck } from './OfflineCheck';

/** The shortest time between two queries because of a stored report, in ms. */
const minQueryInterval = 5000;

interface Options {
  /** Whether the screen shows the device as online before the first report. */
  isOnlineAtFirst: boolean;
  /** Queries whether the device is online. The reply is a new report on the topic. */
  query: (topic: string) => void;
  /**
   * Runs after each "online" report. `hasReturned` means that there was an "offline" report before. `isContradiction`
   * means that both reports may be replies to the same query, so that the device was probably never offline.
   */
  onOnline: (state: { hasReturned: boolean; isContradiction: boolean }) => void;
}

interface OnlineReport {
  topic: string;
  content: Report;
  /** Whether the broker had stored the report, which may then be outdated. */
  isStored: boolean;
  /** Passes a report on to the screen's handlers. */
  passOn: (report: Report) => void;
}

export class OnlineReports {
  /** Whether the last report that the screen has received was "online". */
  private isShownOnline: boolean;
  /** The topic of the last report. */
  private topic = '';
  /**
   * The fields of all reports so far, with their last values. Not every report contains the version of the Wi-Fi
   * module.
   */
  private reportedContent: Report = {};
  private queriedAt = -Infinity;
  /** The last "offline" report, until the device reports anything. */
  private offlineReport?: OnlineReport;
  /** Whether the device has been offline since the last `onOnline`, even if the screen didn't notice. */
  private wasOffline = false;
  private readonly offlineCheck: OfflineCheck;

  constructor(
    screen: Screen,
    private readonly options: Options,
  ) {
    this.isShownOnline = options.isOnlineAtFirst;
    this.offlineCheck = new OfflineCheck({
      runAfter: (ms, callback) => screen.runAfter(ms, callback),
      isShownOnline: () => this.isShownOnline,
      query: () => options.query(this.topic),
      onOffline: () => this.showOffline(),
    });
  }

  /** Call this for each report that the device is online or offline. */
  handleReport(report: OnlineReport): void {
    const { topic, content, isStored, passOn } = report;
    this.topic = topic;
    this.reportedContent = { ...this.reportedContent, ...content };
    if (isStored) this.queryAfterStoredReport(topic);
    if (content['isOnLine'] === false) {
      // Don't pass the report on yet. `offlineCheck` first queries the device, and calls `showOffline` if it is really
      // offline.
      this.offlineReport = report;
      this.wasOffline = true;
      return this.offlineCheck.onOfflineReport();
    }
    this.offlineCheck.onOnlineReport();
    this.markOnline();
    passOn(content);
    const hasReturned = this.wasOffline;
    this.wasOffline = false;
    this.options.onOnline({ hasReturned, isContradiction: this.offlineCheck.hasContradictions });
  }

  /**
   * Checks a stored report, which may be outdated. Every subscription delivers the same report again, so this is done
   * at most every five seconds.
   */
  private queryAfterStoredReport(topic: string): void {
    if (performance.now() - this.queriedAt < minQueryInterval) return;
    this.queriedAt = performance.now();
    this.options.query(topic);
  }

  private showOffline(): void {
    this.isShownOnline = false;
    this.offlineReport?.passOn(this.offlineReport.content);
  }

  /**
   * Call this when the device has reported anything else. It is then online, even if the last report said "offline".
   */
  handleOtherReport(): void {
    const { isShownOnline, offlineReport } = this;
    this.offlineCheck.stop();
    this.markOnline();
    if (!isShownOnline) offlineReport?.passOn({ ...this.reportedContent, isOnLine: true });
  }

  private markOnline(): void {
    this.offlineReport = undefined;
    this.isShownOnline = true;
  }

  /** Call this when the app has reconnected to the broker. */
  onReconnect(): void {
    this.queriedAt = -Infinity;
    this.offlineCheck.stop();
  }
}
