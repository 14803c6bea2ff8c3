/** Creates the paged list of a log screen, which loads records from the cloud log. */
import { RetriedRequest } from '../../../navigation/RetriedRequest';
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { DateUtils } from '../../../shell/dates';
import { asOptionalNumber } from '../../../shell/backEnd/records';
import { getLogPage, type LogPage, type LogQuery, type LogRecord } from '../../kit/history/cloudLog';
import { PagedList } from '../../kit/lists/PagedList';

/** Route parameters of the log screens. */
export interface LogParams {
  macAddress: string;
  /** The name of the device. The names of exported files start with it. */
  nickName: string;
  title: string;
}

/** Selects the records of a log: the device, the kind of records and the time range. */
export type LogFilter = Omit<LogQuery, 'line' | 'reverse' | 'date'>;

/** Shows the error response of the log service. */
export const alertRefusal = (answer: unknown): void => alert('', JSON.stringify(answer));

type AnsweredPage = Exclude<LogPage, { kind: 'failed' }>;

interface LogListOptions<T> {
  /** Runs for each page, so that the user can change the time range. */
  createFilter: () => LogFilter;
  parseRecord: (record: LogRecord) => T;
  /**
   * Makes `createFilter` return another filter. Runs if the log has no records, and the list then loads the records for
   * the new filter. If there are none either, this runs again to switch back.
   */
  switchFilter?: () => void;
}

export function createLogList<T>(
  screen: Screen,
  { createFilter, parseRecord, switchFilter }: LogListOptions<T>,
): PagedList<T> {
  /** The arguments for the latest page. If there is no response, `request` sends them again. */
  let query: Parameters<typeof getLogPage>;
  let request: RetriedRequest<AnsweredPage> | undefined;
  const getPage = async (): Promise<AnsweredPage | undefined> => {
    const page = await getLogPage(...query);
    return page.kind === 'failed' ? undefined : page;
  };
  let loadCount = 0;
  return new PagedList<T>(screen, async (pageNumber, pageSize) => {
    const loadNumber = ++loadCount;
    const load = () => {
      query = [{ ...createFilter(), line: pageSize, reverse: true }, pageNumber];
      if (!request) request = new RetriedRequest(screen, getPage);
      return request.load();
    };
    const needsOtherFilter = ({ kind }: AnsweredPage) => {
      const isLogEmpty = kind === 'end' && pageNumber === 1;
      // If the user reloads the list meanwhile, both loads get the same response. Only the latest one may switch the
      // filter.
      const isLatestLoad = loadNumber === loadCount;
      return isLogEmpty && isLatestLoad;
    };
    let page = await load();
    if (switchFilter && needsOtherFilter(page)) {
      switchFilter();
      page = await load();
      if (needsOtherFilter(page)) switchFilter();
    }
    if (page.kind === 'refused') return { showError: () => alertRefusal(page.answer) };
    return page.kind === 'records' ? page.records.map(parseRecord) : [];
  });
}

export function formatRecordTime(record: LogRecord, pattern = 'yyyy-MM-dd hh:mm:ss'): string {
  const seconds = asOptionalNumber(record['__time__']);
  return seconds === undefined ? '' : DateUtils.formatDate(new Date(seconds * 1000), pattern);
}
