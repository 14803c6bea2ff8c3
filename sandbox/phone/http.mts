/** Plain HTTP from the phone. Nothing really leaves: a module's server or the maker's site answers right here. */
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpFailure } from '../../src/platform/phoneWire.ts';
import { sites } from '../sites/sites.mts';
import type { HttpAnswer, HttpAsked } from '../types.mts';
import type { Answers, Surface } from './types.mts';
import { HOTSPOT, type Wifi } from './wifi.mts';

/** Gives nothing where the request is taken and never answered. */
export type Server = (asked: HttpAsked) => HttpAnswer | undefined | Promise<HttpAnswer>;

const MODULE = '192.168.0.1';
const LOCAL = /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./;
const FOREVER = 2 ** 31 - 1;

const failure = (why: HttpFailure) => new Error(why);

export function playHttp(desk: Surface, state: { ssid: string | null }, wifi: Wifi, hotspot: Server): Answers<'http'> {
  const web = sites();
  const internet: Server = async ({ url }) => {
    const answer = await web.request(url);
    return { status: answer.status, body: Buffer.from(await answer.arrayBuffer()) };
  };

  function serverAt(host: string): Server | undefined {
    if (state.ssid === HOTSPOT) return host === MODULE && wifi.reachesHotspot() ? hotspot : undefined;
    if (!LOCAL.test(host)) return internet;
    const device = desk.devices.find(({ lan }) => lan?.IP.replaceAll(':', '.') === host);
    return state.ssid === null ? undefined : device?.serve;
  }

  async function exchange(asked: HttpAsked) {
    const { hostname, pathname, search } = asked.url;
    const server = serverAt(hostname);
    const order = server && desk.ordered(pathname, pathname + search);
    const own = order?.body === undefined && !order?.drop ? await server?.(asked) : undefined;
    await wait(60 + (order?.delay ?? 0), null, { ref: false });
    // The network may have gone meanwhile.
    if (!server || order?.drop || serverAt(hostname) !== server) throw failure('network');
    const ordered = typeof order?.body === 'string' ? order.body : JSON.stringify(order?.body);
    const body = own?.body ?? (ordered as string | undefined);
    if (body === undefined) return new Promise<never>(() => {});
    return { status: order?.status ?? own?.status ?? 200, body: Buffer.from(body).toString('base64') };
  }

  return {
    'http.request': async ({ method, url, headers = {}, body = '', timeout = FOREVER }) => {
      const bytes = Buffer.from(body, 'base64');
      const type = new Headers(headers).get('content-type') ?? undefined;
      desk.log({ kind: 'http', method, url, type, bytes: bytes.length });
      // The parser would take the path of "http:///upload" for its host.
      if (!/^https?:\/\/[^/]/.test(url) || !URL.canParse(url)) throw failure('network');
      const over = new AbortController();
      const late = wait(timeout, null, { signal: over.signal, ref: false }).then(() => {
        throw failure('timeout');
      });
      return Promise.race([exchange({ method, url: new URL(url), type, body: bytes }), late]).finally(() =>
        over.abort(),
      );
    },
  };
}
