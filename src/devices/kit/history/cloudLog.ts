/** Reads what a device has logged in the cloud: one signed page, or all pages of a range. */
import { Base64, HmacSHA1 } from 'crypto-es';

import { startTimeout } from '../../../platform/timers';
import { globals } from '../../../shell/globals';
import { settings } from '../../../shell/settings';

export interface LogQuery {
  store: 'wenshidu' | 'dianyuan';
  /** Temperature, humidity, run states, relay actions; a supply's readings. */
  topic: 'WSD' | 'SD' | 'YLT' | 'JDQ' | 'dianyuan';
  mac: string;
  /** One slave on the device's bus. */
  add?: string | number;
  /** Unix seconds. */
  from: number;
  to: number;
  /** Records on a page. */
  line: number;
  /** Newest first. */
  reverse: boolean;
  /** The request date, where a run keeps one for all its pages; otherwise each page takes the present. */
  date?: string;
}

/** `__time__` and the topic's fields, as they came. */
export type LogRecord = Record<string, unknown>;

/** Why there are no records: the range has no more, the service said no, or no answer came that can be read. */
export type LogEnd = { kind: 'end' } | { kind: 'refused'; answer: unknown } | { kind: 'failed'; error: string };
export type LogPage = { kind: 'records'; records: LogRecord[] } | LogEnd;

const requestTimeout = 20_000;

/** Pages count from 1. A short page is not the end; an empty one is. */
export async function getLogPage(query: LogQuery, page: number): Promise<LogPage> {
  const { address, headers } = signRequest(query, page);
  const abort = new AbortController();
  const cancelTimeout = startTimeout(requestTimeout, () => abort.abort());
  try {
    const answer: unknown = await (await fetch(address, { headers, signal: abort.signal, cache: 'no-store' })).json();
    if (!Array.isArray(answer)) return { kind: 'refused', answer };
    if (!answer.length) return { kind: 'end' };
    return {
      kind: 'records',
      records: answer.filter((record): record is LogRecord => typeof record === 'object' && record !== null),
    };
  } catch (error) {
    // Some platforms name the address in their error.
    return { kind: 'failed', error: String(error).replace(/\S*\/logstores\/\S*/g, '…') };
  } finally {
    cancelTimeout();
  }
}

/** Devices log once a second at most, and a report that arrived twice stands there twice. */
const maxPages = ({ from, to, line }: LogQuery) => Math.ceil((2 * (to - from + 1)) / line) + 1;

/**
 * Hands over page after page. `goOn` is asked before each; only "end" means that the range is whole. A service that never
 * comes to an end has failed, and a sign-out stops every run.
 */
export async function getAllLogPages(
  query: LogQuery,
  onPage: (records: LogRecord[]) => unknown,
  shouldContinue: () => boolean,
): Promise<LogEnd | { kind: 'stopped' }> {
  const { accountChanges } = globals;
  const seenPages = new Set<string>();
  for (let pageNumber = 1; shouldContinue() && accountChanges === globals.accountChanges; pageNumber++) {
    const page = await getLogPage(query, pageNumber);
    if (page.kind !== 'records') return page;
    const pageKey = JSON.stringify([page.records[0], page.records.at(-1)]);
    if (seenPages.has(pageKey) || pageNumber > maxPages(query)) return { kind: 'failed', error: 'the log has no end' };
    seenPages.add(pageKey);
    await onPage(page.records);
  }
  return { kind: 'stopped' };
}

/** The query is signed as it reads and travels encoded. "Host" is the platform's to add, and browsers drop "Date". */
function signRequest(
  { store, topic, mac, add, from, to, line, reverse, date = new Date().toUTCString() }: LogQuery,
  page: number,
) {
  const { endpoint, accessKeyId, accessKeySecret } = settings.logService;
  const searchText = `* and source: ${mac.replaceAll(':', '\\:')}${add === undefined ? '' : ` and add:${add}`}`;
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
