/** The maker's back end: finds the endpoint of a request, checks who asks, and reads what was given. */
import { accountEndpoints } from './accountEndpoints.mts';
import { appEndpoints } from './appEndpoints.mts';
import { Refusal, messages, type Endpoints, type SignedInCall, type MessageKey, type Services } from './endpoints.mts';
import { creditEndpoints } from './credits/creditEndpoints.mts';
import { pairingEndpoints } from './clocks/pairingEndpoints.mts';
import { weatherEndpoints } from './clocks/weatherEndpoints.mts';
import { deviceEndpoints } from './deviceEndpoints.mts';
import { parseMessage } from '../devices/parts/parseMessage.mts';
import { noticeEndpoints } from './noticeEndpoints.mts';
import type { BackEndRequest } from './Requests.mts';
import { subAccountEndpoints } from './subAccountEndpoints.mts';
import { startTimers } from './timers/running.mts';
import { timerEndpoints } from './timers/timerEndpoints.mts';

/** The form field of these calls is "param", that of all others "params". */
const pathsWithParamField = new Set(['/api/appupdate/getVersion', '/api/user/logout', '/api/user/cancelUser']);

/**
 * The key is the bare path for POST and "GET /path" or the like for other methods. If two tables
 * have the same key, the later one replaces the earlier.
 */
const endpoints = new Map<string, { access: keyof Endpoints; handler: (call: SignedInCall) => unknown }>();
for (const endpointTable of [
  appEndpoints,
  accountEndpoints,
  subAccountEndpoints,
  deviceEndpoints,
  timerEndpoints,
  creditEndpoints,
  noticeEndpoints,
  weatherEndpoints,
  pairingEndpoints,
])
  for (const access of ['anyone', 'signedIn', 'members'] as const)
    for (const [path, handler] of Object.entries(endpointTable[access] ?? {})) endpoints.set(path, { access, handler });

export class Cloud {
  /** As posted last, for callers that keep no cookies. */
  #language = 'zh_CN';

  constructor(readonly services: Services) {
    startTimers(services);
  }

  /**
   * A refusal is a normal reply with status 200 and success false. Only an unknown endpoint gives
   * 404, and errors other than Refusal go on to the caller.
   */
  answer(request: BackEndRequest): { status: 200 | 404; body: unknown } {
    const { method, path, query } = request;
    // An empty `lang` counts as none, because of `||`. The query comes before the language of the
    // request, and that before the one posted last.
    const language = query.get('lang') || request.language || this.#language;
    // Done before the token is checked, so that the language can be set without signing in.
    if (path === '/api/user/setLanguage') this.#language = language;
    const isEnglish = language === 'en_US';
    const translate = (said: MessageKey) => messages[said][isEnglish ? 0 : 1];
    const createRefusal = (text: string) => ({
      success: false,
      result: null,
      successMsg: [],
      errorMsg: [text],
      msg: text,
    });

    const endpoint = endpoints.get(method === 'POST' ? path : `${method} ${path}`);
    if (!endpoint) return { status: 404, body: createRefusal(`The sandbox has no ${method} ${path}`) };
    const { access, handler } = endpoint;
    const token = request.token ?? '';
    const account = this.services.store.tokens.get(token);
    try {
      // This has to come before the visitor check, which relies on the account being there.
      if (access !== 'anyone' && !account) throw new Refusal('signInAgain');
      if (access === 'members' && account!.visitor) throw new Refusal('visitor');
      // The form is read only when a handler asks for it, so endpoints that need none work without
      // a body.
      const allParams = () => readParams(request);
      // The result is not awaited, so handlers have to be synchronous: a Refusal from a promise
      // would get past the catch below.
      const body = handler({
        ...this.services,
        token,
        isEnglish,
        account: account!,
        allParams,
        query: (...keys) => pickValues(Object.fromEntries(query), keys),
        optionalQuery: key => query.get(key) ?? undefined,
        params: (...keys) => pickValues(allParams(), keys),
        success: (result = null, said = 'done') => ({
          success: true,
          result,
          successMsg: [translate(said)],
          errorMsg: [],
          msg: '',
        }),
      });
      return { status: 200, body };
    } catch (error) {
      if (error instanceof Refusal) return { status: 200, body: createRefusal(translate(error.messageKey)) };
      throw error;
    }
  }
}

function readParams({ path, field, text, isEncrypted }: BackEndRequest) {
  const isValid = isEncrypted && field === (pathsWithParamField.has(path) ? 'param' : 'params');
  // Wrapping the text lets arrays through as well as objects: [1] becomes {all:[1]}. Plain
  // strings, numbers and null fail the check that follows.
  const value = isValid ? parseMessage(`{all:${text}}`)?.['all'] : undefined;
  if (!(value instanceof Object)) throw new Refusal('unreadable');
  return value;
}

function pickValues<K extends string>(values: object, keys: K[]) {
  // A map of the object's own entries does not find inherited names such as "constructor". An
  // empty value passes as present, and values become strings: true gives "true".
  const entries = new Map(Object.entries(values));
  if (!keys.every(key => entries.has(key))) throw new Refusal('missing');
  return Object.fromEntries(keys.map(key => [key, String(entries.get(key))])) as Record<K, string>;
}
