// @vitest-environment node
import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';

import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';

import { openSandbox, startSandbox } from './server.mts';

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

test('phones in the local network can use the sandbox only if it is open to them, and never its controls', async () => {
  const address = '192.168.1.5';
  const requestStatuses = async (lanAddresses: string[], host: string, remoteAddress: string) => {
    const { fetch, close } = await openSandbox({ fetch: () => new Response() }, { lanAddresses });
    onTestFinished(close);
    const send = (path: string) => {
      const connection: object = { incoming: { socket: { remoteAddress }, url: path } };
      return fetch(new Request(`http://${host}${path}`, { headers: { host, origin: `http://${host}` } }), connection);
    };
    return [(await send('/api/guanggao/guangGaoInfo')).status, (await send('/sandbox/log')).status];
  };
  expect(await requestStatuses([], `${address}:8080`, '192.168.1.7')).toEqual([403, 403]);
  expect(await requestStatuses([address], `${address}:8080`, '192.168.1.7')).toEqual([200, 403]);
  expect(await requestStatuses([address], 'localhost:8080', '192.168.1.7')).toEqual([200, 403]);
  expect(await requestStatuses([address], 'localhost:8080', '127.0.0.1')).toEqual([200, 200]);
  expect(await requestStatuses([address], 'foreign.example', '192.168.1.7')).toEqual([403, 403]);
});
