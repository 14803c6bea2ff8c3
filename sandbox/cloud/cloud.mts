/** The maker's back end: finds the endpoint of a request, checks who asks, and reads what was given. */
import { accountCalls } from './accounts.mts';
import { appCalls } from './appCalls.mts';
import { Refusal, says, type Calls, type OwnCall, type Said, type Services } from './call.mts';
import { creditCalls } from './credits/creditCalls.mts';
import { pairingCalls } from './clocks/pairingCalls.mts';
import { weatherCalls } from './clocks/weatherCalls.mts';
import { deviceCalls } from './deviceCalls.mts';
import { read } from '../devices/parts/reader.mts';
import { noticeCalls } from './notices.mts';
import type { Asked } from './requests.mts';
import { subAccountCalls } from './subAccounts.mts';
import { runRecords } from './timers/running.mts';
import { timerCalls } from './timers/timerCalls.mts';

/** The form field of these calls is "param", that of all others "params". */
const singular = new Set(['/api/appupdate/getVersion', '/api/user/logout', '/api/user/cancelUser']);

/**
 * Keyed by the bare path for POST and by method and path for others, as in "GET
 * /api/wxPay/unifiedOrder". If two tables hold the same key, the later one wins.
 */
const endpoints = new Map<string, { who: keyof Calls; run: (call: OwnCall) => unknown }>();
for (const table of [
  appCalls,
  accountCalls,
  subAccountCalls,
  deviceCalls,
  timerCalls,
  creditCalls,
  noticeCalls,
  weatherCalls,
  pairingCalls,
])
  for (const who of ['anyone', 'signedIn', 'members'] as const)
    for (const [path, run] of Object.entries(table[who] ?? {})) endpoints.set(path, { who, run });

export class Cloud {
  /** As posted last, for callers that keep no cookies. */
  #language = 'zh_CN';

  constructor(readonly services: Services) {
    runRecords(services);
  }

  /**
   * An unknown endpoint gives 404. A `Refusal` still gives 200, with `success` false and the
   * reason in the chosen language, while other errors pass through to the caller.
   */
  answer(asked: Asked): { status: 200 | 404; body: unknown } {
    const { method, path, query } = asked;
    // An empty `lang` falls through to the language of the request, and then to the one remembered
    // from the last setLanguage call.
    const language = query.get('lang') || asked.language || this.#language;
    if (path === '/api/user/setLanguage') this.#language = language;
    const english = language === 'en_US';
    const words = (said: Said) => says[said][english ? 0 : 1];
    const refuse = (text: string) => ({ success: false, result: null, successMsg: [], errorMsg: [text], msg: text });

    const endpoint = endpoints.get(method === 'POST' ? path : `${method} ${path}`);
    if (!endpoint) return { status: 404, body: refuse(`The sandbox has no ${method} ${path}`) };
    const { who, run } = endpoint;
    const token = asked.token ?? '';
    const account = this.services.store.tokens.get(token);
    try {
      // This check must come before the next one, which reads `account!.visitor`. Endpoints under
      // "anyone" skip both, so their `account` may be undefined despite its type.
      if (who !== 'anyone' && !account) throw new Refusal('signInAgain');
      if (who === 'members' && account!.visitor) throw new Refusal('visitor');
      // Reading is put off until an endpoint asks for its parameters, so an unreadable body does
      // not disturb endpoints that never use it. The refusal then arises inside this `try` and
      // becomes an ordinary answer.
      const parameters = () => readParameters(asked);
      const body = run({
        ...this.services,
        token,
        english,
        account: account!,
        parameters,
        // `query` refuses the request if a key is absent, whereas `optional` below gives
        // undefined.
        query: (...keys) => pick(Object.fromEntries(query), keys),
        optional: key => query.get(key) ?? undefined,
        given: (...keys) => pick(parameters(), keys),
        done: (result = null, said = 'done') => ({
          success: true,
          result,
          successMsg: [words(said)],
          errorMsg: [],
          msg: '',
        }),
      });
      return { status: 200, body };
    } catch (error) {
      if (error instanceof Refusal) return { status: 200, body: refuse(words(error.said)) };
      throw error;
    }
  }
}

/**
 * The text is wrapped as the value of one key, read, and taken out again. Anything but an object
 * is refused, as is text that came unenciphered or in the wrong form field.
 */
function readParameters({ path, field, text, enciphered }: Asked) {
  const right = enciphered && field === (singular.has(path) ? 'param' : 'params');
  const value = right ? read(`{all:${text}}`)?.['all'] : undefined;
  if (!(value instanceof Object)) throw new Refusal('unreadable');
  return value;
}

/**
 * Presence is what counts: a key with an empty value passes, so endpoints must check for blanks
 * themselves. Values become strings, so 5 turns into "5" and null into "null".
 */
function pick<K extends string>(values: object, keys: K[]) {
  const found = new Map(Object.entries(values));
  if (!keys.every(key => found.has(key))) throw new Refusal('missing');
  return Object.fromEntries(keys.map(key => [key, String(found.get(key))])) as Record<K, string>;
}
