// @vitest-environment node
import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';

import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';

import { startSandbox } from './server.mts';

test('only pages that this machine serves can use the sandbox, over HTTP and over WebSocket', async () => {
  const { url, stop } = await startSandbox({ port: 0, webRoot: '.' });
  onTestFinished(stop);
  const requests: [Record<string, string>, isAllowed: boolean][] = [
    [{}, true],
    [{ origin: 'http://localhost:8081', host: 'localhost:9000' }, true],
    [{ origin: 'https://foreign.example' }, false],
    [{ origin: 'http://localhost.foreign.example' }, false],
    [{ origin: 'null' }, false],
    [{ host: 'foreign.example' }, false],
  ];
  for (const [headers, isAllowed] of requests) {
    const [response] = (await once(get(`${url}/sandbox/log`, { headers }), 'response')) as [IncomingMessage];
    const socket = new WebSocket(`${url.replace('http', 'ws')}/mqtt`, { headers });
    const opened = await once(socket, 'open').then(Boolean, () => false);
    socket.terminate();
    expect([headers, response.resume().statusCode, opened]).toEqual([headers, isAllowed ? 200 : 403, isAllowed]);
  }
});
