/** The simulated phone's HTTP requests. Simulated modules and the manufacturer's simulated site answer them. */
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpFailure } from '../../src/platform/phoneProtocol.ts';
import { createSiteRoutes } from '../sites/siteRoutes.mts';
import type { HttpResponse, HttpRequest } from '../types.mts';
import type { CallHandlers, PhoneContext } from './types.mts';
import { HOTSPOT_SSID, type Wifi } from './wifi.mts';

/** Returns `undefined` to leave the request unanswered. */
export type HttpServer = (request: HttpRequest) => HttpResponse | undefined | Promise<HttpResponse>;

const MODULE_ADDRESS = '192.168.0.1';
const LOCAL_ADDRESS = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;
const FOREVER = 2 ** 31 - 1;

const createHttpError = (reason: HttpFailure) => new Error(reason);

/** Texts are sent as they are, and all other values as JSON. */
const formatBody = (body: unknown) => (typeof body === 'string' ? body : (JSON.stringify(body) as string | undefined));

export function simulateHttp(
  context: PhoneContext,
  state: { ssid: string | null },
  wifi: Wifi,
  hotspotServer: HttpServer,
): CallHandlers<'http'> {
  const manufacturerSites = createSiteRoutes();
  const internetServer: HttpServer = async ({ url }) => {
    const answer = await manufacturerSites.request(url);
    return { status: answer.status, body: Buffer.from(await answer.arrayBuffer()) };
  };

  function findServer(host: string): HttpServer | undefined {
    if (state.ssid === HOTSPOT_SSID) {
      const isModule = host === MODULE_ADDRESS && wifi.canReachHotspot();
      return isModule ? hotspotServer : undefined;
    }
    if (!LOCAL_ADDRESS.test(host)) return internetServer;
    if (state.ssid === null) return undefined;
    const device = context.devices.find(({ lan }) => lan?.IP.replaceAll(':', '.') === host);
    return device?.handleHttpRequest;
  }

  async function handleRequest(request: HttpRequest) {
    const { hostname, pathname, search } = request.url;
    const server = findServer(hostname);
    const override = server && context.takeOverride(pathname, pathname + search);
    const isServerReached = !override?.drop && override?.body === undefined;
    const serverResponse = isServerReached ? await server?.(request) : undefined;
    await wait(60 + (override?.delay ?? 0), null, { ref: false });
    // The phone may have changed networks during the request.
    if (!server || override?.drop || findServer(hostname) !== server) throw createHttpError('network');

    const body = serverResponse ? serverResponse.body : formatBody(override?.body);
    // Without a response, the request only ends at its timeout.
    if (body === undefined) return new Promise<never>(() => {});
    const status = override?.status ?? serverResponse?.status ?? 200;
    return { status, body: Buffer.from(body).toString('base64') };
  }

  return {
    'http.request': async ({ method, url, headers = {}, body = '', timeout = FOREVER }) => {
      const bytes = Buffer.from(body, 'base64');
      const type = new Headers(headers).get('content-type') ?? undefined;
      context.log({ kind: 'http', method, url, type, bytes: bytes.length });
      // Without a host, as in "http:///upload", `new URL` would use the path as the host.
      if (!/^https?:\/\/[^/]/.test(url) || !URL.canParse(url)) throw createHttpError('network');
      const requestEnded = new AbortController();
      const timeoutError = wait(timeout, null, { signal: requestEnded.signal, ref: false }).then(() => {
        throw createHttpError('timeout');
      });
      const response = handleRequest({ method, url: new URL(url), type, body: bytes });
      return Promise.race([response, timeoutError]).finally(() => requestEnded.abort());
    },
  };
}
