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
    if (state.ssid === HOTSPOT_SSID)
      return host === MODULE_ADDRESS && wifi.canReachHotspot() ? hotspotServer : undefined;
    if (!LOCAL_ADDRESS.test(host)) return internetServer;
    const device = context.devices.find(({ lan }) => lan?.IP.replaceAll(':', '.') === host);
    return state.ssid === null ? undefined : device?.handleHttpRequest;
  }

  async function handleRequest(request: HttpRequest) {
    const { hostname, pathname, search } = request.url;
    const server = findServer(hostname);
    const override = server && context.takeOverride(pathname, pathname + search);
    const serverAnswer = override?.body === undefined && !override?.drop ? await server?.(request) : undefined;
    await wait(60 + (override?.delay ?? 0), null, { ref: false });
    // The phone may have changed networks during the request.
    if (!server || override?.drop || findServer(hostname) !== server) throw createHttpError('network');
    const overrideBody = typeof override?.body === 'string' ? override.body : JSON.stringify(override?.body);
    const body = serverAnswer?.body ?? (overrideBody as string | undefined);
    if (body === undefined) return new Promise<never>(() => {});
    return { status: override?.status ?? serverAnswer?.status ?? 200, body: Buffer.from(body).toString('base64') };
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
      return Promise.race([handleRequest({ method, url: new URL(url), type, body: bytes }), timeoutError]).finally(() =>
        requestEnded.abort(),
      );
    },
  };
}
