/** The sandbox: one server, at one address, that plays everything around the app and serves the app itself. */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import type { Server } from 'node:http';

import { createAdaptorServer } from '@hono/node-server';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { setCookie } from 'hono/cookie';
import { cors } from 'hono/cors';
import { WebSocketServer } from 'ws';

import { controls } from './controls.mts';
import { openDesk, type Desk } from './desk.mts';
import { Log } from './log.mts';
import { Requests, type Env } from './cloud/requests.mts';
import { gallery } from './gallery.mts';
import { sites } from './sites/sites.mts';
import { isOfThisMachine } from './thisMachine.mts';

export interface SandboxOptions {
  /** 0 takes any free port. */
  port: number;
  /** Folder of the app's export for browsers. */
  webRoot: string;
  /** So many relays fill one more category. */
  load?: number;
  /** Gets lines for the person at the sandbox, such as a verification code. */
  tell?: (line: string) => void;
}

/** What the control interface reaches. */
export interface Sandbox {
  readonly log: Log;
  readonly requests: Requests;
  desk: Desk;
  cutBroker(seconds: number): void;
  reset(): Promise<void>;
}

export async function startSandbox({ port, webRoot, load = 0, tell = () => {} }: SandboxOptions) {
  const log = new Log();
  const requests = new Requests(log);
  const sockets = new WebSocketServer({ noServer: true, handleProtocols: offered => [...offered][0] ?? false });
  let brokerBack = 0;
  const sandbox: Sandbox = {
    log,
    requests,
    desk: await openDesk(requests, load, tell),
    cutBroker(seconds) {
      brokerBack = Date.now() + seconds * 1000;
      sandbox.desk.broker.cut();
    },
    async reset() {
      const next = await openDesk(requests, load, tell);
      const old = sandbox.desk;
      sandbox.desk = next;
      sandbox.requests.forgetOrders();
      brokerBack = 0;
      await old.close();
    },
  };

  const app = new Hono<Env>();
  app.use((c, next) =>
    isOfThisMachine(c.req.header()) ? next() : Promise.resolve(c.text('for this machine only', 403)),
  );
  app.use(cors());
  for (const path of ['/api/*', '/wechat-api/*', '/logstores/*', '/site/maker/:folder/*'])
    app.use(path, sandbox.requests.take);
  app.post('/api/user/setLanguage', async (c, next) => {
    setCookie(c, 'language', c.req.query('lang') ?? '', { path: '/api', httpOnly: true });
    await next();
  });
  app.all('/api/*', c => {
    const { status, body } = sandbox.desk.cloud.answer(c.get('asked'));
    return c.json(body as object, status);
  });
  app.get('/logstores/:store', c => sandbox.desk.logService.answer(c));
  app.route('/sandbox', controls(sandbox));
  app.route('/', sites());
  app.route('/', gallery());

  // A rebuilt app shows at once: only files whose names change with their content are kept by browsers.
  app.get('*', async (c, next) => {
    await next();
    const hashed = /[.-][0-9a-f]{32}\.\w+$/.test(c.req.path);
    c.header('Cache-Control', hashed ? 'public, max-age=31536000, immutable' : 'no-cache');
  });
  app.get('*', serveStatic({ root: webRoot }));
  // The app finds its own way from any address that is no file.
  const page = serveStatic({ root: webRoot, path: 'index.html' });
  app.get('*', (c, next) => (/\.\w+$/.test(c.req.path) ? next() : page(c, next)));

  const server = createAdaptorServer(app) as Server;
  server.on('upgrade', (request, socket, head) => {
    const path = request.url?.split('?')[0];
    const { broker, phone } = sandbox.desk;
    const attach = { '/mqtt': Date.now() < brokerBack ? undefined : broker.attach, '/phone': phone.attach }[path ?? ''];
    if (attach && isOfThisMachine(request.headers)) sockets.handleUpgrade(request, socket, head, attach);
    else socket.destroy();
  });
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');

  const { port: taken } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${taken}`,
    port: taken,
    async stop() {
      await sandbox.desk.close();
      server.closeAllConnections();
      await new Promise(done => server.close(done));
    },
  };
}
