/**
 * The sandbox server. It serves the app and simulates everything that the app communicates with, all at one address.
 */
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
import { RequestInterceptor, type Env } from './cloud/RequestInterceptor.mts';
import { createWebAppRoutes } from './webAppRoutes.mts';
import { createGalleryRoutes } from './galleryRoutes.mts';
import { createSiteRoutes } from './sites/siteRoutes.mts';
import { isLocalRequest } from './isLocalRequest.mts';

type UpgradeHandler = (request: IncomingMessage, socket: Duplex, head: Buffer) => void;

interface Options {
  /** The number of additional relays, to test the app with many devices. They are in a category of their own. */
  load?: number;
  /** The IP addresses of this machine at which phones in the local network may use the sandbox. By default, none. */
  lanAddresses?: readonly string[];
  /** Prints a line for the user of the sandbox, such as a verification code. Without it, nothing is printed. */
  print?: (line: string) => void;
}

/** Serves the app. Gets all requests for which the sandbox has no route. */
interface AppServer {
  fetch: (request: Request) => Response | Promise<Response>;
  upgrade?: UpgradeHandler;
}

/** The parts of the sandbox that the control endpoints use. */
export interface Sandbox {
  readonly log: Log;
  readonly requestInterceptor: RequestInterceptor;
  simulation: Simulation;
  /** Disconnects all clients from the broker. The broker then rejects new connections for this number of seconds. */
  disconnectBroker(seconds: number): void;
  /** Starts a new simulation with the initial data, and closes the old one. The log is kept. */
  reset(): Promise<void>;
}

const isFromThisMachine = ({ socket }: IncomingMessage) => socket.remoteAddress === '127.0.0.1';

/** Creates a sandbox that doesn't listen on a port yet. */
export async function openSandbox(
  appServer: AppServer,
  { load = 0, lanAddresses = [], print = () => {} }: Options = {},
) {
  const log = new Log();
  const requestInterceptor = new RequestInterceptor(log);
  // Selects the first protocol that a client offers. If the server selected none, browsers would close the connection.
  const webSocketServer = new WebSocketServer({ noServer: true, handleProtocols: offered => [...offered][0] ?? false });
  /** When the broker accepts connections again, in epoch milliseconds. */
  let brokerDownUntil = 0;
  const sandbox: Sandbox = {
    log,
    requestInterceptor,
    simulation: await startSimulation(requestInterceptor, load, print),
    disconnectBroker(seconds) {
      brokerDownUntil = Date.now() + seconds * 1000;
      sandbox.simulation.broker.disconnectClients();
    },
    async reset() {
      const newSimulation = await startSimulation(requestInterceptor, load, print);
      const oldSimulation = sandbox.simulation;
      sandbox.simulation = newSimulation;
      sandbox.requestInterceptor.clearOverrides();
      brokerDownUntil = 0;
      await oldSimulation.close();
    },
  };

  const app = new Hono<Env>();
  app.use(async (c, next) => {
    if (!isLocalRequest(c.req.header(), lanAddresses)) return c.text('for this machine only', 403);
    await next();
  });
  app.use(cors());
  for (const path of ['/api/*', '/wechat-api/*', '/logstores/*', '/site/maker/:folder/*'])
    app.use(path, sandbox.requestInterceptor.intercept);
  app.post('/api/user/setLanguage', async (c, next) => {
    setCookie(c, 'language', c.req.query('lang') ?? '', { path: '/api', httpOnly: true });
    await next();
  });
  app.all('/api/*', c => {
    const { status, body } = sandbox.simulation.backEnd.handleRequest(c.get('backEndRequest'));
    return c.json(body as object, status);
  });
  app.get('/logstores/:store', c => sandbox.simulation.logService.handleRequest(c));
  app.route('/', createSiteRoutes());

  // Phones in the local network need none of the following routes. The log contains passwords.
  app.use(async (c, next) => {
    if (!isFromThisMachine(c.env.incoming)) return c.text('for this machine only', 403);
    await next();
  });
  app.route('/sandbox', createControlRoutes(sandbox));
  app.route('/', createGalleryRoutes());
  app.all('*', c => appServer.fetch(c.req.raw));

  const handleUpgrade: UpgradeHandler = (request, socket, head) => {
    const path = request.url?.split('?')[0];
    const { broker, phone } = sandbox.simulation;
    const isBrokerDown = Date.now() < brokerDownUntil;
    // Phones in the local network only need the broker.
    const isAllowed = isLocalRequest(request.headers, lanAddresses) && (path === '/mqtt' || isFromThisMachine(request));
    if (!isAllowed || (path === '/mqtt' && isBrokerDown)) socket.destroy();
    else if (path === '/mqtt') webSocketServer.handleUpgrade(request, socket, head, broker.handleConnection);
    else if (path === '/phone') webSocketServer.handleUpgrade(request, socket, head, phone.connectTab);
    else if (appServer.upgrade) appServer.upgrade(request, socket, head);
    else socket.destroy();
  };
  return { sandbox, fetch: app.fetch, upgrade: handleUpgrade, close: () => sandbox.simulation.close() };
}

type OpenSandbox = Awaited<ReturnType<typeof openSandbox>>;

/**
 * Listens on a port, and passes each request to the sandbox that `getCurrentSandbox` returns. With `npm run dev`, a new
 * sandbox replaces the old one whenever the code of the sandbox changes. If `port` is 0, the system chooses a free
 * port.
 */
export async function listen(
  port: number,
  getCurrentSandbox: () => Pick<OpenSandbox, 'fetch' | 'upgrade'>,
  { lanAddresses = [] }: Options = {},
) {
  const server = createAdaptorServer({ fetch: (request, env) => getCurrentSandbox().fetch(request, env) }) as Server;
  server.on('upgrade', (...args) => getCurrentSandbox().upgrade(...args));
  server.listen(port, lanAddresses.length ? '0.0.0.0' : '127.0.0.1');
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

/** Starts a sandbox that serves the web export of the app from the folder `webRoot`. */
export async function startSandbox({ port, webRoot, ...options }: Options & { port: number; webRoot: string }) {
  const sandbox = await openSandbox(createWebAppRoutes(webRoot), options);
  const { stop, ...address } = await listen(port, () => sandbox, options);
  return {
    ...address,
    async stop() {
      await sandbox.close();
      await stop();
    },
  };
}
