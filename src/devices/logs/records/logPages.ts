/** What the log screens share in reading the cloud log: their parameters, a page of a list, the time of an entry. */
import { Reading } from '../../../navigation/Reading';
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { DateUtils } from '../../../shell/dates';
import { maybeNumber } from '../../../shell/backEnd/records';
import { getLogPage, type LogPage, type LogQuery, type LogRecord } from '../../kit/history/cloudLog';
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

type Told = Exclude<LogPage, { kind: 'failed' }>;

export function logList<T>(screen: Screen, source: () => LogSource, read: (record: LogRecord) => T): GrowingList<T> {
  let asked: Parameters<typeof getLogPage>;
  let reading: Reading<Told> | undefined;
  const getPage = async (): Promise<Told | undefined> => {
    const page = await getLogPage(...asked);
    return page.kind === 'failed' ? undefined : page;
  };
  return new GrowingList<T>(screen, async (number, line) => {
    asked = [{ ...source(), line, reverse: true }, number];
    const page = await (reading ??= new Reading(screen, getPage)).ask();
    if (page.kind === 'refused') return { tellRefusal: () => tellRefusal(page.answer) };
    return page.kind === 'records' ? page.records.map(read) : [];
  });
}

export function timeOf(record: LogRecord, pattern = 'yyyy-MM-dd hh:mm:ss'): string {
  const seconds = maybeNumber(record['__time__']);
  return seconds === undefined ? '' : DateUtils.formatDate(new Date(seconds * 1000), pattern);
}
