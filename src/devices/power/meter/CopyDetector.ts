/** Detects reports that arrive a second time, because the meter sends each of them over the broker and over the LAN. */
import type { ConnType } from '../../../shell/links/LanLink';

/** In ms. The longest time between the two copies of a report. */
const maxDelay = 10_000;

interface ReceivedReport {
  transport: ConnType;
  content: string;
  time: number;
}

export class CopyDetector {
  /** Recent reports that have arrived over only one transport so far. */
  private singleReports: readonly ReceivedReport[] = [];

  /** Returns whether a report with this content has already arrived over the other transport. */
  isCopy(transport: ConnType, content: string): boolean {
    const time = performance.now();
    const recentReports = this.singleReports.filter(report => time - report.time < maxDelay);
    const original = recentReports.find(report => report.transport !== transport && report.content === content);
    // Without its original, the next report with the same content counts as a new measurement.
    this.singleReports = original
      ? recentReports.filter(report => report !== original)
      : [...recentReports, { transport, content, time }];
    return original !== undefined;
  }
}
