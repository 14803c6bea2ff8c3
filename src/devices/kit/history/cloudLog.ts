/** Loads the records that a device has logged in the cloud: one page, or all pages of a time range. */
import { Base64, HmacSHA1 } from 'crypto-es';

import { startTimeout } from '../../../platform/timers';
import { startAccountCheck } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';

export interface LogQuery {
  store: 'wenshidu' | 'dianyuan';
  /**
   * "WSD": temperature. "SD": humidity. "YLT": on, off and alarm periods of a thermostat. "JDQ": switching of relays.
   * "dianyuan": readings of a power supply.
   */
  topic: 'WSD' | 'SD' | 'YLT' | 'JDQ' | 'dianyuan';
  mac: string;
  /** The bus address of a slave. Only the records of this slave are then loaded. */
  add?: string | number;
  /** The start of the time range, in Unix seconds. `to` is its end. */
  from: number;
  to: number;
  /** Records per page. */
  line: number;
  /** Whether the newest record comes first. */
  reverse: boolean;
  /** The "Date" header. Pass it to use the same date for all pages. Without it, each request has the current date. */
  date?: string;
}

/**
 * An entry of the log. `__time__` is in Unix seconds. The other fields depend on the topic, and their values aren't
 * checked.
 */
export type LogRecord = Record<string, unknown>;

/**
 * Why a page has no records. "end": the time range has no more records. "refused": the log service returned an error.
 * "failed": there was no valid response. `error` is a message for the user.
 */
export type LogEnd = { kind: 'end' } | { kind: 'refused'; answer: unknown } | { kind: 'failed'; error: string };
export type LogPage = { kind: 'records'; records: LogRecord[] } | LogEnd;

/** How long a page of the log may take to arrive, in ms. */
const requestTimeout = 20_000;

/** Loads a page. The first page has the number 1. Only an empty page means that there are no more records. */
export async function getLogPage(query: LogQuery, page: number): Promise<LogPage> {
  const { address, headers } = createSignedRequest(query, page);
  const abort = new AbortController();
  const cancelTimeout = startTimeout(requestTimeout, () => abort.abort());
  try {
    const response = await fetch(address, { headers, signal: abort.signal, cache: 'no-store' });
    const answer: unknown = await response.json();
    if (!Array.isArray(answer)) return { kind: 'refused', answer };
    if (!answer.length) return { kind: 'end' };
    return {
      kind: 'records',
      records: answer.filter((record): record is LogRecord => typeof record === 'object' && record !== null),
    };
  } catch {
    return { kind: 'failed', error: t('网络错误') };
  } finally {
    cancelTimeout();
  }
}

/**
 * The highest possible number of pages. Devices log at most one record per second. Each record can be in the log twice,
 * because reports are sometimes delivered twice.
 */
const maxPageCount = ({ from, to, line }: LogQuery) => Math.ceil((2 * (to - from + 1)) / line) + 1;

/**
 * Loads all pages of a time range one after another, and passes each of them to `onPage`. Stops if `shouldContinue`
 * returns `false` before a page, or if the user signs out. Fails if the service repeats a page, or sends more pages
 * than the range can have. Only the result "end" means that all records were loaded.
 */
export async function getAllLogPages(
  query: LogQuery,
  onPage: (records: LogRecord[]) => unknown,
  shouldContinue: () => boolean,
): Promise<LogEnd | { kind: 'stopped' }> {
  const isSameAccount = startAccountCheck();
  const seenPages = new Set<string>();
  for (let pageNumber = 1; shouldContinue() && isSameAccount(); pageNumber++) {
    const page = await getLogPage(query, pageNumber);
    if (page.kind !== 'records') return page;
    // Two pages with the same first and last record are the same page.
    const pageKey = JSON.stringify([page.records[0], page.records.at(-1)]);
    if (seenPages.has(pageKey) || pageNumber > maxPageCount(query)) {
      console.log('the log has no end');
      return { kind: 'failed', error: t('网络错误') };
    }
    seenPages.add(pageKey);
    await onPage(page.records);
  }
  return { kind: 'stopped' };
}

/**
 * Returns the URL and the headers of a request. Browsers don't send the header "Date", so "x-log-date" has the same
 * value.
 */
function createSignedRequest(
  { store, topic, mac, add, from, to, line, reverse, date = new Date().toUTCString() }: LogQuery,
  page: number,
) {
  const { endpoint, accessKeyId, accessKeySecret } = settings.logService;
  const slaveFilter = add === undefined ? '' : ` and add:${add}`;
  const searchText = `* and source: ${mac.replaceAll(':', '\\:')}${slaveFilter}`;
  const queryParams = Object.entries({
    from,
    line,
    offset: line * (page - 1),
    query: searchText,
    reverse,
    to,
    topic,
    type: 'log',
  });
  const buildPath = (encode: (value: string) => string) =>
    `/logstores/${store}?${queryParams.map(([key, value]) => `${key}=${encode(String(value))}`).join('&')}`;
  const logHeaders = { 'x-log-apiversion': '0.6.0', 'x-log-bodyrawsize': '0', 'x-log-signaturemethod': 'hmac-sha1' };
  const contentType = 'application/x-protobuf';
  // The service expects a signature of the path before percent-encoding.
  const signedText = [
    'GET',
    '',
    contentType,
    date,
    ...Object.entries(logHeaders).map(header => header.join(':')),
    buildPath(String),
  ].join('\n');
  const signature = HmacSHA1(signedText, accessKeySecret).toString(Base64);
  return {
    address: endpoint + buildPath(value => encodeURIComponent(value).replaceAll('*', '%2A')),
    headers: {
      Authorization: `LOG ${accessKeyId}:${signature}`,
      'x-log-date': date,
      Date: date,
      ...logHeaders,
      'Content-Type': contentType,
    },
  };
}
