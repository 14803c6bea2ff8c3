// @vitest-environment node
import { createHmac } from 'node:crypto';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { settings } from '../../src/shell/settings.ts';
import { startSandbox } from '../server.mts';
import type { SandboxDevice } from '../types.mts';

/**
 * Every field except the time arrives as text, because the log service converts the numbers, so
 * the tests below match fields with regular expressions.
 */
type Entry = Record<string, string> & { __time__: number };

/**
 * In seconds, and read only once, before the sandbox starts. All pages of one query thus share the
 * same `to`, and an entry written during a test can't be older than `now`.
 */
const now = Math.floor(Date.now() / 1000);
let sandbox: Awaited<ReturnType<typeof startSandbox>>;
let devices: SandboxDevice[];

beforeAll(async () => {
  sandbox = await startSandbox({ port: 0, webRoot: '.' });
  devices = await (await fetch(`${sandbox.url}/sandbox/devices`)).json();
});
afterAll(() => sandbox.stop());

/** Requests a page of log entries like the app, by default from the last three days. */
async function fetchEntries(nickName: string, more: Record<string, string | number> = {}, secret?: string) {
  // `store` belongs to the path and `add` to the search text, so neither may end up among the
  // query parameters. Whatever remains replaces a default.
  const { store = 'wenshidu', add = '', ...changed } = more;
  // The service accepts a colon in the source only after a backslash, so "a1:b2" is sent as
  // "a1\:b2".
  const source = devices.find(({ record }) => record.nickName === nickName)!.mac.replaceAll(':', '\\:');
  const search = `* and source: ${source}${add}`;
  const defaults = {
    from: now - 259_200,
    line: 100,
    offset: 0,
    query: search,
    reverse: 'false',
    to: now,
    topic: 'WSD',
  };
  // The order matters: the service rebuilds the signed text with the parameters from `from` to
  // `type` in alphabetical order. Spreading `changed` over the defaults keeps their positions, and
  // `type` stays last.
  const query = Object.entries({ ...defaults, type: 'log', ...changed });
  // Called twice: with plain values for the signature, and with encoded values for the request
  // itself.
  const createUrl = (formatValue: (value: string | number) => string) =>
    `/logstores/${store}?${query.map(([key, value]) => `${key}=${formatValue(value)}`).join('&')}`;
  const date = new Date().toUTCString();
  const text = `GET

application/x-protobuf
${date}
x-log-apiversion:0.6.0
x-log-bodyrawsize:0
x-log-signaturemethod:hmac-sha1
${createUrl(String)}`;
  const key = secret ?? settings.logService.accessKeySecret;
  const signature = createHmac('sha1', key).update(text).digest('base64');
  const response = await fetch(sandbox.url + createUrl(encodeURIComponent), {
    headers: {
      Authorization: `LOG ${settings.logService.accessKeyId}:${signature}`,
      'x-log-date': date,
      Date: date,
      'x-log-bodyrawsize': '0',
      'x-log-apiversion': '0.6.0',
      'x-log-signaturemethod': 'hmac-sha1',
      'Content-Type': 'application/x-protobuf',
    },
  });
  // A refused request returns an object with an `errorCode` instead of a list. The cast hides
  // this, and the last test relies on it.
  return (await response.json()) as Entry[];
}

test('three days of entries can be read page by page in both directions, and end with an empty page', async () => {
  const pages: Entry[][] = [];
  let page: Entry[];
  // With 4320 entries, 43 full pages and one of 20 entries come before the empty page that ends
  // the loop.
  do {
    page = await fetchEntries('客厅地暖', { offset: pages.length * 100 });
    pages.push(page);
  } while (page.length);
  const entries = pages.flat();
  const times = entries.map(({ __time__: time }) => time);
  expect(times.length).toBeGreaterThanOrEqual(72 * 60);
  // Fails if a minute is repeated or out of order, also across the border of two pages.
  expect(times).toEqual([...new Set(times)].sort((a, b) => a - b));

  // Both limits are inclusive, so two neighbouring minutes return exactly two entries.
  expect(await fetchEntries('客厅地暖', { from: times[500]!, to: times[501]! })).toEqual(entries.slice(500, 502));
  expect(await fetchEntries('客厅地暖', { reverse: 'true', line: 20, offset: 20 })).toEqual(
    entries.reverse().slice(20, 40),
  );
});

test.each([
  ['Germination chamber', 'WSD', 8],
  ['恒温水浴', 'YLT', 8],
  ['Orchid room', 'WSD', 3],
])('the log of %s under the topic %s contains the last %i days', async (nickName, topic, days) => {
  // With `from: 0`, the service starts at its own limit. Entries of "YLT" are 45 minutes apart, so
  // the oldest may be up to 44 minutes late, which is within the tolerance of 0.05 days (72
  // minutes).
  const [oldest] = await fetchEntries(nickName, { topic, from: 0 });
  expect((now - oldest!['__time__']) / 86_400).toBeCloseTo(days, 1);
});

test.each([
  ['Propagator', '', 'WSD', 'SD'],
  ['菇房加湿', '', 'SD', 'WSD'],
  ['育苗棚三路控制器', '_1', 'WSD', 'SD'],
  ['育苗棚三路控制器', '_3', 'SD', 'WSD'],
])('the regulator %s%s has log entries under the topic %s, but not under %s', async (nickName, add, topic, other) => {
  // 100 is the default page size, not the number of entries in the log.
  expect(await fetchEntries(nickName, { add, topic })).toHaveLength(100);
  expect(await fetchEntries(nickName, { add, topic: other })).toEqual([]);
});

test.each([
  ['Rain tank', { topic: 'SD' }, { wd: /^7\d/ }],
  ['Irrigation tank', {}, { wd: /^6\d/ }],
  ['鲜切花冷库', {}, { wd: /^-1\d/ }],
  ['Guest room heater', {}, { wd: /^(18|19)/ }],
  ['Bench supply', { store: 'dianyuan', topic: 'dianyuan' }, { V: /^1\d/, A: /^1/ }],
  ['Living room lamp', { topic: 'JDQ' }, { tp: /^[123]$/, cz: /^[01]$/ }],
  ['Rack supply 3', { topic: 'JDQ', add: ' and add:3' }, { tp: /^[123]$/, cz: /^[01]$/ }],
  ['Garage frost guard', { topic: 'YLT' }, { bt: /^[012]$/, rl: /^45$/ }],
])('%s with the query %o has log entries with its own fields', async (nickName, more, fields) => {
  // This is the oldest entry of the range, so it is simulated. Readings may differ by 4 % from the
  // first real one, hence the loose patterns.
  const [entry] = await fetchEntries(nickName, more);
  for (const [name, text] of Object.entries(fields)) expect(entry![name]).toMatch(text);
});

test('when a power supply on a bus switches, only the log of its bus address gets a new entry', async () => {
  const { mac } = devices.find(({ record }) => record.nickName === 'Rack supply 3')!;
  await fetch(`${sandbox.url}/sandbox/device/${mac}`, { method: 'POST', body: '{"registers":{"16":0}}' });
  // Starting at `now` leaves out the simulated entries, so only the real switching remains.
  const fetchNewEntries = (add: string) =>
    fetchEntries('Rack supply 3', { topic: 'JDQ', add, from: now, to: now + 600, reverse: 'true' });
  expect(await fetchNewEntries(' and add:3')).toMatchObject([{ tp: '1', cz: '11' }]);
  expect(await fetchNewEntries(' and add:4')).toEqual([]);
});

test('wrongly signed and unknown requests are refused, and the request log does not contain the access key', async () => {
  expect(await fetchEntries('客厅地暖', {}, 'another secret')).toEqual({ errorCode: 'WrongSignature' });
  expect(await fetchEntries('客厅地暖', { store: 'nowhere' })).toEqual({ errorCode: 'UnknownTopic' });
  // A known device without temperatures gets an empty list, not an error.
  expect(await fetchEntries('Living room lamp')).toEqual([]);
  const log = await (await fetch(`${sandbox.url}/sandbox/log`)).text();
  expect(log).toContain('"kind":"rest","method":"GET","path":"/logstores/nowhere?from=');
  expect(log).not.toContain(settings.logService.accessKeyId);
});
