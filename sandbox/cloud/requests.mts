/** Notes every request to a back end in the log, and plays the answers that a test has ordered for its path. */
import { createDecipheriv } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context, HonoRequest, Next } from 'hono';
import { getCookie } from 'hono/cookie';

import { settings } from '../../src/shell/settings.ts';
import type { Log } from '../log.mts';

/** A request as it came. */
export interface Asked {
  method: string;
  path: string;
  query: URLSearchParams;
  token: string | null;
  /** The one that this phone has posted, from the cookie that it was given then. */
  language?: string;
  /** The one form field and what it holds, deciphered if it was enciphered. */
  field: string | null;
  text: string | null;
  enciphered: boolean;
}

/** How the next answers of one path differ: another status or text, none at all, or late. */
export interface Order {
  /** With a query only the requests with just this query are meant. */
  path: string;
  times?: number;
  status?: number;
  body?: unknown;
  drop?: boolean;
  delay?: number;
  /** So many ms pass before the request is taken up. */
  busy?: number;
}

export type Env = { Bindings: HttpBindings; Variables: { asked: Asked } };

export class Requests {
  readonly #orders: Order[] = [];

  constructor(readonly log: Log) {}

  order(order: Order) {
    if (!order.path?.startsWith('/')) throw new Error('"path" is the path of a back end, such as "/api/user/login"');
    if (order.times !== 0) this.#orders.push({ times: 1, ...order });
  }

  forgetOrders() {
    this.#orders.length = 0;
  }

  /** Uses up the order for the next answer of this path, if there is one. */
  readonly ordered = (path: string, address: string) => {
    const order = this.#orders.find(o => o.path === path || o.path === address);
    if (order && --order.times! <= 0) this.#orders.splice(this.#orders.indexOf(order), 1);
    return order;
  };

  readonly take = async (c: Context<Env>, next: Next) => {
    const asked = { ...(await readRequest(c.req)), language: getCookie(c, 'language') };
    const { method, path, token, field, text } = asked;
    // As it was sent: how the app writes values into an address is one of the things to be seen here.
    const address = c.env.incoming.url!;
    this.log.add({ kind: 'rest', method, path: address, token, field, text });
    c.set('asked', asked);

    const order = this.ordered(path, address);
    if (!order) return next();
    if (order.busy) await wait(order.busy, undefined, { ref: false });
    // A late answer tells how things were when it was asked for.
    if (order.body === undefined && !order.drop) await next();
    if (order.delay) await wait(order.delay, undefined, { ref: false });
    if (order.drop) {
      // Not just the end of the line: browsers then ask once more by themselves, and nobody notices.
      c.env.incoming.socket.end('This is no answer.');
      return RESPONSE_ALREADY_SENT;
    }
    if (typeof order.body === 'string') c.res = c.html(order.body);
    else if (order.body !== undefined) c.res = c.json(order.body as object);
    if (order.status) {
      const body = [204, 205, 304].includes(order.status) ? null : c.res.body;
      c.res = new Response(body, { status: order.status, headers: c.res.headers });
    }
  };
}

async function readRequest(request: HonoRequest): Promise<Asked> {
  const url = new URL(request.url);
  const form = request.header('content-type')?.startsWith('multipart/form-data') ? await request.parseBody() : {};
  const [field = null, value = null] = Object.entries(form)[0] ?? [];
  const text = typeof value === 'string' ? value : null;
  const clear = text && decipher(text);
  return {
    method: request.method,
    path: url.pathname,
    query: url.searchParams,
    token: request.header('xAuthToken') ?? null,
    field,
    text: clear ?? text,
    enciphered: typeof clear === 'string',
  };
}

/** The text that the app enciphered, or undefined where it enciphered none. */
function decipher(text: string) {
  try {
    const cipher = createDecipheriv('des-ede3-ecb', settings.requestKey, null);
    return cipher.update(text, 'base64', 'utf8') + cipher.final('utf8');
  } catch {
    return undefined;
  }
}
