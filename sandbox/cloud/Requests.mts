/** Notes every request to a back end in the log, and plays the answers that a test has ordered for its path. */
import { createDecipheriv } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context, HonoRequest, Next } from 'hono';
import { getCookie } from 'hono/cookie';

import { settings } from '../../src/shell/settings.ts';
import type { Log } from '../Log.mts';

/** A request as it came. */
export interface BackEndRequest {
  method: string;
  path: string;
  query: URLSearchParams;
  token: string | null;
  /** The one that this phone has posted, from the cookie that it was given then. */
  language?: string;
  /** The one form field and what it holds, deciphered if it was enciphered. */
  field: string | null;
  text: string | null;
  isEncrypted: boolean;
}

/** How the next answers of one path differ: another status or text, none at all, or late. */
export interface AnswerOverride {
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

export type Env = { Bindings: HttpBindings; Variables: { asked: BackEndRequest } };

export class Requests {
  readonly #orders: AnswerOverride[] = [];

  constructor(readonly log: Log) {}

  addOverride(order: AnswerOverride) {
    if (!order.path?.startsWith('/')) throw new Error('"path" is the path of a back end, such as "/api/user/login"');
    if (order.times !== 0) this.#orders.push({ times: 1, ...order });
  }

  clearOverrides() {
    this.#orders.length = 0;
  }

  /** Uses up the order for the next answer of this path, if there is one. */
  readonly takeOverride = (path: string, address: string) => {
    const override = this.#orders.find(entry => entry.path === path || entry.path === address);
    if (override && --override.times! <= 0) this.#orders.splice(this.#orders.indexOf(override), 1);
    return override;
  };

  readonly handle = async (c: Context<Env>, next: Next) => {
    const request = { ...(await readRequest(c.req)), language: getCookie(c, 'language') };
    const { method, path, token, field, text } = request;
    // As it was sent: how the app writes values into an address is one of the things to be seen here.
    const address = c.env.incoming.url!;
    this.log.add({ kind: 'rest', method, path: address, token, field, text });
    c.set('asked', request);

    const override = this.takeOverride(path, address);
    if (!override) return next();
    if (override.busy) await wait(override.busy, undefined, { ref: false });
    // A late answer tells how things were when it was asked for.
    if (override.body === undefined && !override.drop) await next();
    if (override.delay) await wait(override.delay, undefined, { ref: false });
    if (override.drop) {
      // Not just the end of the line: browsers then ask once more by themselves, and nobody notices.
      c.env.incoming.socket.end('This is no answer.');
      return RESPONSE_ALREADY_SENT;
    }
    if (typeof override.body === 'string') c.res = c.html(override.body);
    else if (override.body !== undefined) c.res = c.json(override.body as object);
    if (override.status) {
      const body = [204, 205, 304].includes(override.status) ? null : c.res.body;
      c.res = new Response(body, { status: override.status, headers: c.res.headers });
    }
  };
}

async function readRequest(request: HonoRequest): Promise<BackEndRequest> {
  const url = new URL(request.url);
  const form = request.header('content-type')?.startsWith('multipart/form-data') ? await request.parseBody() : {};
  const [field = null, value = null] = Object.entries(form)[0] ?? [];
  const text = typeof value === 'string' ? value : null;
  const decrypted = text && decrypt(text);
  return {
    method: request.method,
    path: url.pathname,
    query: url.searchParams,
    token: request.header('xAuthToken') ?? null,
    field,
    text: decrypted ?? text,
    isEncrypted: typeof decrypted === 'string',
  };
}

/** The text that the app enciphered, or undefined where it enciphered none. */
function decrypt(text: string) {
  try {
    const decipher = createDecipheriv('des-ede3-ecb', settings.requestKey, null);
    return decipher.update(text, 'base64', 'utf8') + decipher.final('utf8');
  } catch {
    return undefined;
  }
}
