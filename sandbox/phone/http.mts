/** Plain HTTP from the phone. Nothing really leaves: a module's server or the maker's site answers right here. */
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpFailure } from '../../src/platform/phoneWire.ts';
import { createSiteRoutes } from '../sites/siteRoutes.mts';
import type { HttpResponse, HttpRequest } from '../types.mts';
import type { Answers, PhoneSurroundings } from './types.mts';
import { HOTSPOT, type Wifi } from './wifi.mts';

/** Gives nothing where the request is taken and never answered. */
export type HttpServer = (request: HttpRequest) => HttpResponse | undefined | Promise<HttpResponse>;

const MODULE_ADDRESS = '192.168.0.1';
const LOCAL_ADDRESS = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;
const FOREVER = 2 ** 31 - 1;

const createFailure = (reason: HttpFailure) => new Error(reason);

export function simulateHttp(
  surroundings: PhoneSurroundings,
  state: { ssid: string | null },
  wifi: Wifi,
  hotspot: HttpServer,
): Answers<'http'> {
  const makerSites = createSiteRoutes();
  const internet: HttpServer = async ({ url }) => {
    const answer = await makerSites.request(url);
    return { status: answer.status, body: Buffer.from(await answer.arrayBuffer()) };
  };

  function findServer(host: string): HttpServer | undefined {
    if (state.ssid === HOTSPOT) return host === MODULE_ADDRESS && wifi.canReachHotspot() ? hotspot : undefined;
    if (!LOCAL_ADDRESS.test(host)) return internet;
    const device = surroundings.devices.find(({ lan }) => lan?.IP.replaceAll(':', '.') === host);
    return state.ssid === null ? undefined : device?.handleHttpRequest;
  }

  async function handleRequest(request: HttpRequest) {
    const { hostname, pathname, search } = request.url;
    const server = findServer(hostname);
    const override = server && surroundings.takeOverride(pathname, pathname + search);
    const serverAnswer = override?.body === undefined && !override?.drop ? await server?.(request) : undefined;
    await wait(60 + (override?.delay ?? 0), null, { ref: false });
    // The network may have gone meanwhile.
    if (!server || override?.drop || findServer(hostname) !== server) throw createFailure('network');
    const overrideBody = typeof override?.body === 'string' ? override.body : JSON.stringify(override?.body);
    const body = serverAnswer?.body ?? (overrideBody as string | undefined);
    if (body === undefined) return new Promise<never>(() => {});
    return { status: override?.status ?? serverAnswer?.status ?? 200, body: Buffer.from(body).toString('base64') };
  }

  return {
    'http.request': async ({ method, url, headers = {}, body = '', timeout = FOREVER }) => {
      const bytes = Buffer.from(body, 'base64');
      const type = new Headers(headers).get('content-type') ?? undefined;
      surroundings.log({ kind: 'http', method, url, type, bytes: bytes.length });
      // The parser would take the path of "http:///upload" for its host.
      if (!/^https?:\/\/[^/]/.test(url) || !URL.canParse(url)) throw createFailure('network');
      const requestEnded = new AbortController();
      const timeoutError = wait(timeout, null, { signal: requestEnded.signal, ref: false }).then(() => {
        throw createFailure('timeout');
      });
      return Promise.race([handleRequest({ method, url: new URL(url), type, body: bytes }), timeoutError]).finally(() =>
        requestEnded.abort(),
      );
    },
  };
}
