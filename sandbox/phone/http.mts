/**
 * The HTTP requests of the simulated phone. Simulated devices and the manufacturer's simulated website respond to them.
 */
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpFailure } from '../../src/platform/phoneProtocol.ts';
import { createSiteRoutes } from '../sites/siteRoutes.mts';
import type { HttpResponse, HttpRequest } from '../types.mts';
import type { CallHandlers, PhoneContext } from './types.mts';
import { HOTSPOT_SSID, type Wifi, type WifiState } from './wifi.mts';

/** Responds to an HTTP request. Returns `undefined` if there is no response. */
export type HttpServer = (request: HttpRequest) => HttpResponse | undefined | Promise<HttpResponse>;

/** The IP address of a new module in the hotspot that the module creates. */
const MODULE_ADDRESS = '192.168.0.1';
const LOCAL_ADDRESS = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;
/** The longest delay that a timer supports, in ms. */
const FOREVER = 2 ** 31 - 1;

const createHttpError = (reason: HttpFailure) => new Error(reason);

/** Returns a text unchanged, and any other value as JSON. Without a body, returns `undefined`. */
const formatBody = (body: unknown) => (typeof body === 'string' ? body : (JSON.stringify(body) as string | undefined));

export function simulateHttp(
  context: PhoneContext,
  state: WifiState,
  wifi: Wifi,
  handleHotspotRequest: HttpServer,
): CallHandlers<'http'> {
  const manufacturerSites = createSiteRoutes();
  const handleInternetRequest: HttpServer = async ({ url }) => {
    const response = await manufacturerSites.request(url);
    return { status: response.status, body: Buffer.from(await response.arrayBuffer()) };
  };

  function findServer(host: string): HttpServer | undefined {
    if (LOCAL_ADDRESS.test(host) && !state.wifi.localNetwork) return undefined;
    if (state.ssid === HOTSPOT_SSID) {
      // The hotspot has no internet access, so the module is the only server.
      const isModule = host === MODULE_ADDRESS && wifi.canReachHotspot();
      return isModule ? handleHotspotRequest : undefined;
    }
    if (!LOCAL_ADDRESS.test(host)) return handleInternetRequest;
    if (state.ssid === null) return undefined;
    const device = context.devices.find(({ lan }) => lan?.IP.replaceAll(':', '.') === host);
    return device?.handleHttpRequest;
  }

  async function handleRequest(request: HttpRequest) {
    const { hostname, pathname, search } = request.url;
    const server = findServer(hostname);
    const override = server && context.takeOverride(pathname, pathname + search);
    // If the override only changes the status or the delay, the server still handles the request.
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
      // Check that there is a host. For "http:///upload", `new URL` would use "upload" as the host.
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
