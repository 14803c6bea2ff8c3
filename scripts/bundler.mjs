// Starts Expo's development server, which bundles the app for `npm run dev`. The sandbox passes the browser's requests
// on to it.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

import { proxy } from 'hono/proxy';

const errorPanelScript = readFileSync(join(import.meta.dirname, 'errorPanel.js'), 'utf8');

async function findFreePort() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address();
  server.close();
  return port;
}

/** Resolves to functions that pass requests on to the bundler, as soon as it is ready. */
export async function startBundler() {
  const port = await findFreePort();
  const address = `http://127.0.0.1:${port}`;
  // If `CI` is set, Expo doesn't watch the files for changes.
  const { CI: _, ...env } = process.env;
  const bundler = spawn(process.execPath, ['node_modules/expo/bin/cli', 'start', '--localhost', '--port', port], {
    env: { ...env, EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  process.on('exit', () => bundler.kill());
  // Print the output only if the bundler ends. It contains an address that nobody should open, and error messages that
  // the page shows anyway.
  let output = '';
  for (const stream of [bundler.stdout, bundler.stderr])
    stream.on('data', data => (output = (output + data).slice(-3000)));
  bundler.on('exit', code => {
    console.error(`The bundler has ended (${code}):\n${output}`);
    process.exit(1);
  });
  while (!(await fetch(`${address}/status`).catch(() => null))) await pause(100);

  return {
    /** Passes a request on to the bundler. Adds the error panel to pages. */
    async fetch({ url, method, headers, body }) {
      const { pathname, search } = new URL(url);
      const response = await proxy(address + pathname + search, { method, headers, body, duplex: 'half' });
      if (!response.headers.get('content-type')?.startsWith('text/html')) return response;
      const page = (await response.text()).replace('<head>', `<head><script>${errorPanelScript}</script>`);
      return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } });
    },
    /** Passes a WebSocket connection on to the bundler. `rawHeaders` contains names and values in turn. */
    upgrade({ method, url, rawHeaders }, socket, head) {
      const connection = connect(port, '127.0.0.1');
      let headers = '';
      for (let index = 0; index < rawHeaders.length; index += 2)
        headers += `${rawHeaders[index]}: ${rawHeaders[index + 1]}\r\n`;
      connection.write(`${method} ${url} HTTP/1.1\r\n${headers}\r\n`);
      connection.write(head);
      socket.pipe(connection).pipe(socket);
      socket.on('error', () => connection.destroy());
      connection.on('error', () => socket.destroy());
    },
    /** Bundles the whole app once, so that the first page loads quickly. */
    async warmUp() {
      const page = await (await fetch(address)).text();
      const [, escapedPath] = /<script src="([^"]+)"/.exec(page);
      const path = escapedPath.replaceAll('&amp;', '&').replace('lazy=true', 'lazy=false');
      await (await fetch(address + path)).arrayBuffer();
    },
  };
}
