// @vitest-environment node
import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';
import { PassThrough } from 'node:stream';

import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';

import { openSandbox, startSandbox } from './server.mts';

// The real server is started here, and the same headers are tried over both ways in, since a
// WebSocket handshake doesn't pass through the ordinary HTTP handling.
test('only pages that this machine serves can use the sandbox, over HTTP and over WebSocket', async () => {
  // Port 0 lets the system choose a free port, so the test doesn't collide with a running sandbox.
  const { url, stop } = await startSandbox({ port: 0, webRoot: '.' });
  onTestFinished(stop);
  // Ports don't matter, so the second case passes although its ports differ from the real one. The
  // fourth must fail because localhost is only the beginning of its name. Browsers send the word
  // null for pages without an origin of their own.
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
    // `once` rejects when the socket emits an error first, so a refused handshake becomes false
    // instead of failing the test.
    const opened = await once(socket, 'open').then(Boolean, () => false);
    socket.terminate();
    // The headers stand on both sides only to show in a failure which case it was.
    expect([headers, response.resume().statusCode, opened]).toEqual([headers, isAllowed ? 200 : 403, isAllowed]);
  }
});

test('phones in the local network can use the sandbox only if it is open to them, and never its controls', async () => {
  const address = '192.168.1.5';
  // Nothing listens here: the handlers are called directly, so that a test can claim a remote
  // address.
  const findAllowedPaths = async (lanAddresses: string[], host: string, remoteAddress: string) => {
    const { fetch, upgrade, close } = await openSandbox({ fetch: () => new Response() }, { lanAddresses });
    onTestFinished(close);
    const headers = { host, origin: `http://${host}` };
    const isAllowed = async (path: string) => {
      const request: object = { headers, url: path, socket: { remoteAddress } };
      if (path === '/mqtt' || path === '/phone') {
        // The handshake can't succeed on this stream, but only a refused socket is destroyed at once.
        const socket = new PassThrough();
        upgrade(request as IncomingMessage, socket, Buffer.of());
        return !socket.destroyed;
      }
      return (await fetch(new Request(`http://${host}${path}`, { headers }), { incoming: request })).ok;
    };
    const paths = ['/api/guanggao/guangGaoInfo', '/mqtt', '/sandbox/log', '/phone', '/'];
    const areAllowed = await Promise.all(paths.map(isAllowed));
    return paths.filter((_, index) => areAllowed[index]);
  };
  const forPhones = ['/api/guanggao/guangGaoInfo', '/mqtt'];
  expect(await findAllowedPaths([], `${address}:8080`, '192.168.1.7')).toEqual([]);
  expect(await findAllowedPaths([address], `${address}:8080`, '192.168.1.7')).toEqual(forPhones);
  // The Host header can say anything. A phone that claims localhost still gets only the paths for
  // phones, because its remote address counts as well.
  expect(await findAllowedPaths([address], 'localhost:8080', '192.168.1.7')).toEqual(forPhones);
  expect(await findAllowedPaths([address], 'localhost:8080', '127.0.0.1')).toEqual([
    ...forPhones,
    '/sandbox/log',
    '/phone',
    '/',
  ]);
  // A foreign host name gets nothing, even while the sandbox is open to the network.
  expect(await findAllowedPaths([address], 'foreign.example', '192.168.1.7')).toEqual([]);
});
