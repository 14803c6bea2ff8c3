/*
 * Checks the native `http` against a stubbed `fetch`. Bodies must pass byte for byte in both
 * directions, and an error status must still resolve. A failure may carry only its reason, because
 * the underlying message can contain the URL with its secret. The last test covers a timeout that
 * runs out while the app is away.
 */
import { expect, test, vi } from 'vitest';

import { leaveAppFor } from '../../testing/leaveApp';
import { http } from './http.native';

const url = 'http://127.0.0.1/config?a=secret';

test('sends and receives bytes unchanged, also with an error status', async () => {
  vi.stubGlobal('fetch', async (_url: string, { body, method }: RequestInit) =>
    method === 'POST' ? new Response(body, { status: 500 }) : undefined,
  );
  const { status, bytes } = await http.request({ url, body: Uint8Array.of(0, 255, 128) });
  expect([status, [...bytes]]).toEqual([500, [0, 255, 128]]);
});

test.each([
  ['network', () => Promise.reject(new Error(`could not reach ${url}`))],
  ['timeout', async () => ({ arrayBuffer: () => new Promise(() => undefined) })],
])('a failed request reports "%s", but not the URL', async (reason, answer) => {
  vi.stubGlobal('fetch', answer);
  // The second case answers at once, but its body never arrives, so it ends as `timeout` only if
  // the 20 ms also cover reading the body.
  const failure = await http.request({ url, timeout: 20 }).catch((error: unknown) => error);
  expect([String(failure), JSON.stringify(failure)]).toEqual([`Error: ${reason}`, `{"reason":"${reason}"}`]);
});

test('accepts a response whose timeout ended while an iPhone was in the background', async () => {
  vi.useFakeTimers();
  let resolveFetch!: (answer: Response) => void;
  vi.stubGlobal('fetch', () => new Promise<Response>(resolve => (resolveFetch = resolve)));
  const call = http.request({ url, timeout: 5000 });
  leaveAppFor('iPhone', 60_000);
  resolveFetch(new Response('yes'));
  expect((await call).text()).toBe('yes');
  vi.useRealTimers();
});
