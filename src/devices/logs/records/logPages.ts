/** What the log screens share in reading the cloud log: their parameters, a page of a list, the time of an entry. */
import { RetriedRequest } from '../../../navigation/RetriedRequest';
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { DateUtils } from '../../../shell/dates';
import { asOptionalNumber } from '../../../shell/backEnd/records';
import { getLogPage, type LogPage, type LogQuery, type LogRecord } from '../../kit/history/cloudLog';
import { PagedList } from '../../kit/lists/PagedList';

export interface LogParams {
  macAddress: string;
  /** Begins the name of an exported file. */
  nickName: string;
  title: string;
}

/** Whose records, of which kind and time. They always come newest first. */
export type LogSource = Omit<LogQuery, 'line' | 'reverse' | 'date'>;

export const alertRefusal = (answer: unknown): void => alert('', JSON.stringify(answer));

type AnsweredPage = Exclude<LogPage, { kind: 'failed' }>;

export function createLogList<T>(
  screen: Screen,
  source: () => LogSource,
  parseRecord: (record: LogRecord) => T,
): PagedList<T> {
  let query: Parameters<typeof getLogPage>;
  let request: RetriedRequest<AnsweredPage> | undefined;
  const getPage = async (): Promise<AnsweredPage | undefined> => {
    const page = await getLogPage(...query);
    return page.kind === 'failed' ? undefined : page;
  };
  return new PagedList<T>(screen, async (pageNumber, pageSize) => {
    query = [{ ...source(), line: pageSize, reverse: true }, pageNumber];
    const page = await (request ??= new RetriedRequest(screen, getPage)).load();
    if (page.kind === 'refused') return { tellRefusal: () => alertRefusal(page.answer) };
    return page.kind === 'records' ? page.records.map(parseRecord) : [];
  });
}

export function formatRecordTime(record: LogRecord, pattern = 'yyyy-MM-dd hh:mm:ss'): string {
  const seconds = asOptionalNumber(record['__time__']);
  return seconds === undefined ? '' : DateUtils.formatDate(new Date(seconds * 1000), pattern);
}
