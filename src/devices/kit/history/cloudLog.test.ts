import { expect, test, vi } from 'vitest';

import { globals } from '../../../shell/globals';
import { getAllLogPages, getLogPage, type LogQuery } from './cloudLog';
import { advanceTime } from '../../../testing/time';

const query: LogQuery = {
  store: 'wenshidu',
  topic: 'WSD',
  mac: 'A4:C1',
  from: 100,
  to: 200,
  line: 100,
  reverse: false,
};

test('signs the plain query, but sends it percent-encoded', async () => {
  const fetch = vi.fn(async (_address: string, _init: RequestInit) => new Response('[]'));
  vi.stubGlobal('fetch', fetch);
  await getLogPage({ ...query, add: 3, date: 'Thu, 07 Mar 2024 08:15:05 GMT' }, 3);
  const [address, { headers }] = fetch.mock.calls[0]!;
  expect(address.split('/logstores/')[1]).toBe(
    'wenshidu?from=100&line=100&offset=200&query=%2A%20and%20source%3A%20A4%5C%3AC1%20and%20add%3A3&reverse=false&to=200&topic=WSD&type=log',
  );
  // Calculated with openssl.
  expect(headers).toMatchObject({ Authorization: 'LOG sandbox-access-key-id-00:eDoPgnUsFqQSczJTzCa7uczuzF0=' });
});

test.each<[string, (page: number) => object, expectedRequests: number, expectedPages: number]>([
  ['sends the same page again and again', () => [{ wd: 1 }], 2, 1],
  ['alternates two pages', page => [{ wd: page % 2 }], 3, 2],
  ['sends more than the range can hold', page => [{ wd: page }], 7, 6],
])('fails if the log service %s', async (_, page, expectedRequests, expectedPages) => {
  let requestCount = 0;
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(page(++requestCount))));
  const onPage = vi.fn<() => void>();
  const end = await getAllLogPages({ ...query, to: 300 }, onPage, () => true);
  expect([end.kind, requestCount, onPage.mock.calls.length]).toEqual(['failed', expectedRequests, expectedPages]);
});

test('stops loading when the user signs out', async () => {
  let requestCount = 0;
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify([{ wd: ++requestCount }])));
  const signOut = () => {
    if (requestCount === 2) globals.accountChangeCount++;
  };
  expect([(await getAllLogPages(query, signOut, () => true)).kind, requestCount]).toEqual(['stopped', 2]);
});

test.each<[last: string, body: string | undefined, kind: string]>([
  ['empty', '[]', 'end'],
  ['refused', '{"errorCode":"Unauthorized"}', 'refused'],
  ['incomplete', '[{"wd":', 'failed'],
  ['never answered', undefined, 'failed'],
  ['no longer needed', '[{"wd":"3"}]', 'stopped'],
])('keeps the first two pages and returns the reason if the third page is %s', async (_, lastPage, kind) => {
  vi.useFakeTimers();
  const pages = ['[{"wd":"1"},null]', '[{"wd":"2"}]', lastPage];
  vi.stubGlobal('fetch', (_address: string, { signal }: RequestInit) => {
    const body = pages.shift();
    if (body) return Promise.resolve({ json: async (): Promise<unknown> => JSON.parse(body) });
    return new Promise((_resolve, reject) => signal!.addEventListener('abort', reject));
  });
  const loadedRecords: unknown[] = [];
  const run = getAllLogPages(
    query,
    records => loadedRecords.push(...records),
    () => kind !== 'stopped' || loadedRecords.length < 2,
  );
  await advanceTime(20_000);
  expect([(await run).kind, loadedRecords]).toEqual([kind, [{ wd: '1' }, { wd: '2' }]]);
});
