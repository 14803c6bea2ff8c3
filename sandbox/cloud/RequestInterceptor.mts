/**
 * Logs every request to the back end, and changes the responses that a test has overridden with `POST /sandbox/answer`.
 */
import { createDecipheriv } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';

import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context, HonoRequest, Next } from 'hono';
import { getCookie } from 'hono/cookie';

import { settings } from '../../src/shell/settings.ts';
import type { Log } from '../Log.mts';

/** A request from the app, with decrypted parameters. */
export interface BackEndRequest {
  method: string;
  path: string;
  query: URLSearchParams;
  token: string | null;
  /** The language that the client has set in an earlier request. The client sends it in a cookie. */
  language?: string;
  /** The name of the form field that contains the parameters. A request has only one form field. */
  field: string | null;
  /** The parameters. If they were encrypted, this is the decrypted text. */
  text: string | null;
  isEncrypted: boolean;
}

/** The body of `POST /sandbox/answer`. Changes the next responses for one path. */
export interface ResponseOverride {
  /** The path of the requests. If it includes a query string, only requests with exactly this query string match. */
  path: string;
  /** How many responses to change. Without it, only the next response changes. */
  times?: number;
  status?: number;
  body?: unknown;
  /** Closes the connection without a valid response. */
  drop?: boolean;
  /** The delay before the response is sent, in ms. The back end still processes the request immediately. */
  delay?: number;
  /** The delay before the back end processes the request, in ms. */
  busy?: number;
}

/** Hono's types for the routes that `RequestInterceptor` intercepts. */
export type Env = { Bindings: HttpBindings; Variables: { backEndRequest: BackEndRequest } };

export class RequestInterceptor {
  readonly #overrides: ResponseOverride[] = [];

  constructor(readonly log: Log) {}

  addOverride(override: ResponseOverride) {
    if (!override.path?.startsWith('/')) throw new Error('"path" is the path of a back end, such as "/api/user/login"');
    if (override.times !== 0) this.#overrides.push({ times: 1, ...override });
  }

  clearOverrides() {
    this.#overrides.length = 0;
  }

  /**
   * Returns the override for a request, and reduces the number of responses that the override still changes. `address`
   * is the path with the query string.
   */
  readonly takeOverride = (path: string, address: string) => {
    const override = this.#overrides.find(entry => entry.path === path || entry.path === address);
    if (!override) return undefined;
    override.times!--;
    const isUsedUp = override.times! <= 0;
    if (isUsedUp) this.#overrides.splice(this.#overrides.indexOf(override), 1);
    return override;
  };

  /** Handles a request before its endpoint does: logs it, and changes the response if there is an override. */
  readonly intercept = async (c: Context<Env>, next: Next) => {
    const request = { ...(await readRequest(c.req)), language: getCookie(c, 'language') };
    const { method, path, token, field, text } = request;
    // The URL as the app sent it, because tests check how the app encodes values.
    const address = c.env.incoming.url!;
    this.log.add({ kind: 'rest', method, path: address, token, field, text });
    c.set('backEndRequest', request);

    const override = this.takeOverride(path, address);
    if (!override) return next();
    if (override.busy) await wait(override.busy, undefined, { ref: false });
    // Process the request before the delay, so that a late response contains the data from the time of the request.
    if (override.body === undefined && !override.drop) await next();
    if (override.delay) await wait(override.delay, undefined, { ref: false });
    if (override.drop) {
      // Send something that isn't HTTP. If the connection were only closed, browsers would silently repeat the request.
      c.env.incoming.socket.end('This is no answer.');
      return RESPONSE_ALREADY_SENT;
    }
    if (typeof override.body === 'string') c.res = c.html(override.body);
    else if (override.body !== undefined) c.res = c.json(override.body as object);
    if (override.status) {
      const canHaveBody = ![204, 205, 304].includes(override.status);
      const body = canHaveBody ? c.res.body : null;
      c.res = new Response(body, { status: override.status, headers: c.res.headers });
    }
  };
}

/** Reads and decrypts what the app has sent. */
async function readRequest(request: HonoRequest): Promise<BackEndRequest> {
  const url = new URL(request.url);
  const form = request.header('content-type')?.startsWith('multipart/form-data') ? await request.parseBody() : {};
  const [field = null, value = null] = Object.entries(form)[0] ?? [];
  const text = typeof value === 'string' ? value : null;
  const decrypted = text && tryDecrypt(text);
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

/** Returns the decrypted text, or `undefined` if the text wasn't encrypted. */
function tryDecrypt(text: string) {
  try {
    const decipher = createDecipheriv('des-ede3-ecb', settings.requestKey, null);
    return decipher.update(text, 'base64', 'utf8') + decipher.final('utf8');
  } catch {
    return undefined;
  }
}
