/** What the log screens share in reading the cloud log: their parameters, a page of a list, the time of an entry. */
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { DateUtils } from '../../../shell/dates';
import { maybeNumber } from '../../../shell/backEnd/records';
import { getLogPage, type LogQuery, type LogRecord } from '../../kit/history/cloudLog';
import { GrowingList } from '../../kit/lists/GrowingList';

export interface LogParams {
  macAddress: string;
  /** Begins the name of an exported file. */
  nickName: string;
  title: string;
}

/** Whose records, of which kind and time. They always come newest first. */
export type LogSource = Omit<LogQuery, 'line' | 'reverse' | 'date'>;

export const tellRefusal = (answer: unknown): void => alert('', JSON.stringify(answer));

export const logList = <T>(screen: Screen, source: () => LogSource, read: (record: LogRecord) => T) =>
  new GrowingList<T>(screen, async (number, line) => {
    const page = await getLogPage({ ...source(), line, reverse: true }, number);
    if (page.kind === 'failed') return undefined;
    if (page.kind === 'refused') return { tellRefusal: () => tellRefusal(page.answer) };
    return page.kind === 'end' ? [] : page.records.map(read);
  });

export function timeOf(record: LogRecord, pattern = 'yyyy-MM-dd hh:mm:ss'): string {
  const seconds = maybeNumber(record['__time__']);
  return seconds === undefined ? '' : DateUtils.formatDate(new Date(seconds * 1000), pattern);
}
