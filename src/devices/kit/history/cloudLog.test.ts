import { expect, test, vi } from 'vitest';

import { globals } from '../../../shell/globals';
import { getAllLogPages, getLogPage, type LogQuery } from './cloudLog';

const query: LogQuery = {
  store: 'wenshidu',
  topic: 'WSD',
  mac: 'A4:C1',
  from: 100,
  to: 200,
  line: 100,
  reverse: false,
};

test('a page is signed as it reads and asked for encoded', async () => {
  const fetch = vi.fn(async (_address: string, _init: RequestInit) => new Response('[]'));
  vi.stubGlobal('fetch', fetch);
  await getLogPage({ ...query, add: 3, date: 'Thu, 07 Mar 2024 08:15:05 GMT' }, 3);
  const [address, { headers }] = fetch.mock.calls[0]!;
  expect(address.split('/logstores/')[1]).toBe(
    'wenshidu?from=100&line=100&offset=200&query=%2A%20and%20source%3A%20A4%5C%3AC1%20and%20add%3A3&reverse=false&to=200&topic=WSD&type=log',
  );
  // Worked out with openssl.
  expect(headers).toMatchObject({ Authorization: 'LOG sandbox-access-key-id-00:eDoPgnUsFqQSczJTzCa7uczuzF0=' });
});

test.each<[string, (page: number) => object, asked: number, taken: number]>([
  ['sends the same page for ever', () => [{ wd: 1 }], 2, 1],
  ['alternates two pages', page => [{ wd: page % 2 }], 3, 2],
  ['sends more than the range can hold', page => [{ wd: page }], 7, 6],
])('a service that %s has failed', async (_, page, expectedRequests, expectedPages) => {
  let requestCount = 0;
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(page(++requestCount))));
  const onPage = vi.fn<() => void>();
  const end = await getAllLogPages({ ...query, to: 300 }, onPage, () => true);
  expect([end.kind, requestCount, onPage.mock.calls.length]).toEqual(['failed', expectedRequests, expectedPages]);
});

test('a sign-out stops a run that may outlive its screen', async () => {
  let requestCount = 0;
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify([{ wd: ++requestCount }])));
  const signOut = () => void (requestCount === 2 && globals.accountChanges++);
  expect([(await getAllLogPages(query, signOut, () => true)).kind, requestCount]).toEqual(['stopped', 2]);
});

test.each<[last: string, body: string | undefined, kind: string]>([
  ['empty', '[]', 'end'],
  ['refused', '{"errorCode":"Unauthorized"}', 'refused'],
  ['cut', '[{"wd":', 'failed'],
  ['never answered', undefined, 'failed'],
  ['not wanted any more', '[{"wd":"3"}]', 'stopped'],
])('a run whose third page is %s keeps what came, and says how it ended', async (_, lastPage, kind) => {
  vi.useFakeTimers();
  const pages = ['[{"wd":"1"},null]', '[{"wd":"2"}]', lastPage];
  vi.stubGlobal('fetch', (_address: string, { signal }: RequestInit) => {
    const body = pages.shift();
    if (body) return Promise.resolve({ json: async (): Promise<unknown> => JSON.parse(body) });
    return new Promise((_resolve, reject) => signal!.addEventListener('abort', reject));
  });
  const takenRecords: unknown[] = [];
  const run = getAllLogPages(
    query,
    records => takenRecords.push(...records),
    () => kind !== 'stopped' || takenRecords.length < 2,
  );
  await vi.advanceTimersByTimeAsync(20_000);
  expect([(await run).kind, takenRecords]).toEqual([kind, [{ wd: '1' }, { wd: '2' }]]);
});
