import { expect, test, vi } from 'vitest';

import { http } from './http.native';

const url = 'http://127.0.0.1/config?a=secret';

test('bytes go both ways, whatever the status', async () => {
  vi.stubGlobal('fetch', async (_url: string, { body, method }: RequestInit) =>
    method === 'POST' ? new Response(body, { status: 500 }) : undefined,
  );
  const { status, bytes } = await http.request({ url, body: Uint8Array.of(0, 255, 128) });
  expect([status, [...bytes]]).toEqual([500, [0, 255, 128]]);
});

test.each([
  ['network', () => Promise.reject(new Error(`could not reach ${url}`))],
  ['timeout', async () => ({ arrayBuffer: () => new Promise(() => undefined) })],
])('a failure says "%s" and nothing of the address', async (reason, answer) => {
  vi.stubGlobal('fetch', answer);
  const failure = await http.request({ url, timeout: 20 }).catch((error: unknown) => error);
  expect([String(failure), JSON.stringify(failure)]).toEqual([`Error: ${reason}`, `{"reason":"${reason}"}`]);
});
