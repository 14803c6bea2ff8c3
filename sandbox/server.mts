/** The sandbox: one server, at one address, that plays everything around the app and serves the app itself. */
import { once } from 'node:events';
import type { IncomingMessage, Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';

import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { setCookie } from 'hono/cookie';
import { cors } from 'hono/cors';
import { WebSocketServer } from 'ws';

import { createControlRoutes } from './controlRoutes.mts';
import { startSimulation, type Simulation } from './simulation.mts';
import { Log } from './Log.mts';
import { Requests, type Env } from './cloud/Requests.mts';
import { createExportRoutes } from './exportRoutes.mts';
import { createGalleryRoutes } from './galleryRoutes.mts';
import { createSiteRoutes } from './sites/siteRoutes.mts';
import { isOfThisMachine } from './isOfThisMachine.mts';

type Upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer) => void;

interface Options {
  /** So many relays fill one more category. */
  load?: number;
  /** Gets lines for the person at the sandbox, such as a verification code. */
  tell?: (line: string) => void;
}

/** Serves the app itself: whatever the sandbox does not know. */
interface AppServer {
  fetch: (request: Request) => Response | Promise<Response>;
  upgrade?: Upgrade;
}

/** What the control interface reaches. */
export interface Sandbox {
  readonly log: Log;
  readonly requests: Requests;
  simulation: Simulation;
  disconnectBroker(seconds: number): void;
  reset(): Promise<void>;
}

/** All but the address. */
export async function openSandbox(appServer: AppServer, { load = 0, tell = () => {} }: Options = {}) {
  const log = new Log();
  const requests = new Requests(log);
  const sockets = new WebSocketServer({ noServer: true, handleProtocols: offered => [...offered][0] ?? false });
  let brokerBackAt = 0;
  const sandbox: Sandbox = {
    log,
    requests,
    simulation: await startSimulation(requests, load, tell),
    disconnectBroker(seconds) {
      brokerBackAt = Date.now() + seconds * 1000;
      sandbox.simulation.broker.disconnectClients();
    },
    async reset() {
      const newSimulation = await startSimulation(requests, load, tell);
      const oldSimulation = sandbox.simulation;
      sandbox.simulation = newSimulation;
      sandbox.requests.clearOverrides();
      brokerBackAt = 0;
      await oldSimulation.close();
    },
  };

  const app = new Hono<Env>();
  app.use((c, next) =>
    isOfThisMachine(c.req.header()) ? next() : Promise.resolve(c.text('for this machine only', 403)),
  );
  app.use(cors());
  for (const path of ['/api/*', '/wechat-api/*', '/logstores/*', '/site/maker/:folder/*'])
    app.use(path, sandbox.requests.handle);
  app.post('/api/user/setLanguage', async (c, next) => {
    setCookie(c, 'language', c.req.query('lang') ?? '', { path: '/api', httpOnly: true });
    await next();
  });
  app.all('/api/*', c => {
    const { status, body } = sandbox.simulation.cloud.answer(c.get('asked'));
    return c.json(body as object, status);
  });
  app.get('/logstores/:store', c => sandbox.simulation.logService.answer(c));
  app.route('/sandbox', createControlRoutes(sandbox));
  app.route('/', createSiteRoutes());
  app.route('/', createGalleryRoutes());

  app.all('*', c => appServer.fetch(c.req.raw));

  const upgrade: Upgrade = (request, socket, head) => {
    const path = request.url?.split('?')[0] ?? '';
    const { broker, phone } = sandbox.simulation;
    const endpoints = { '/mqtt': Date.now() < brokerBackAt ? undefined : broker.attach, '/phone': phone.attach };
    const attach = endpoints[path as keyof typeof endpoints];
    if (!isOfThisMachine(request.headers)) socket.destroy();
    else if (attach) sockets.handleUpgrade(request, socket, head, attach);
    else if (appServer.upgrade && !(path in endpoints)) appServer.upgrade(request, socket, head);
    else socket.destroy();
  };
  return { sandbox, fetch: app.fetch, upgrade, close: () => sandbox.simulation.close() };
}

type OpenSandbox = Awaited<ReturnType<typeof openSandbox>>;

/** Answers at an address with what `current` gives: while developing, one sandbox follows the other. Port 0 is any free one. */
export async function listen(port: number, getCurrentSandbox: () => Pick<OpenSandbox, 'fetch' | 'upgrade'>) {
  const server = createAdaptorServer({ fetch: (request, env) => getCurrentSandbox().fetch(request, env) }) as Server;
  server.on('upgrade', (...args) => getCurrentSandbox().upgrade(...args));
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  const { port: actualPort } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${actualPort}`,
    port: actualPort,
    async stop() {
      server.closeAllConnections();
      await new Promise(done => server.close(done));
    },
  };
}

/** `webRoot` is the folder of the app's export for browsers. */
export async function startSandbox({ port, webRoot, ...options }: Options & { port: number; webRoot: string }) {
  const open = await openSandbox(createExportRoutes(webRoot), options);
  const { stop, ...address } = await listen(port, () => open);
  return {
    ...address,
    async stop() {
      await open.close();
      await stop();
    },
  };
}
