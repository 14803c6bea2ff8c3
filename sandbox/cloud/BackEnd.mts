/** The simulated back end. Finds the endpoint for a request, and checks the sign-in and the parameters. */
import { accountEndpoints } from './accountEndpoints.mts';
import { appEndpoints } from './appEndpoints.mts';
import { ApiError, messages, type Endpoints, type SignedInCall, type MessageKey, type Services } from './endpoints.mts';
import { creditEndpoints } from './credits/creditEndpoints.mts';
import { pairingEndpoints } from './clocks/pairingEndpoints.mts';
import { weatherEndpoints } from './clocks/weatherEndpoints.mts';
import { deviceEndpoints } from './deviceEndpoints.mts';
import { parseMessage } from '../devices/parts/parseMessage.mts';
import { noticeEndpoints } from './noticeEndpoints.mts';
import type { BackEndRequest } from './RequestInterceptor.mts';
import { subAccountEndpoints } from './subAccountEndpoints.mts';
import { startTimers } from './timers/startTimers.mts';
import { timerEndpoints } from './timers/timerEndpoints.mts';

/** Endpoints that expect their parameters in the form field "param". All other endpoints expect them in "params". */
const pathsWithParamField = new Set(['/api/appupdate/getVersion', '/api/user/logout', '/api/user/cancelUser']);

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

export class BackEnd {
  /** The language that was set last, by any client. It is used for requests that contain no language. */
  #lastLanguage = 'zh_CN';

  constructor(readonly services: Services) {
    startTimers(services);
  }

  handleRequest(request: BackEndRequest): { status: 200 | 404; body: unknown } {
    const { method, path, query } = request;
    const language = query.get('lang') || request.language || this.#lastLanguage;
    if (path === '/api/user/setLanguage') this.#lastLanguage = language;
    const isEnglish = language === 'en_US';
    const translate = (messageKey: MessageKey) => messages[messageKey][isEnglish ? 0 : 1];
    const createErrorBody = (text: string) => ({
      success: false,
      result: null,
      successMsg: [],
      errorMsg: [text],
      msg: text,
    });

    const endpointKey = method === 'POST' ? path : `${method} ${path}`;
    const endpoint = endpoints.get(endpointKey);
    if (!endpoint) return { status: 404, body: createErrorBody(`The sandbox has no ${method} ${path}`) };
    const { access, handler } = endpoint;
    const token = request.token ?? '';
    const account = this.services.store.tokens.get(token);
    try {
      if (access !== 'anyone' && !account) throw new ApiError('signInAgain');
      if (access === 'members' && account!.visitor) throw new ApiError('visitor');
      const readAllParams = () => parseParams(request);
      const body = handler({
        ...this.services,
        token,
        isEnglish,
        account: account!,
        readAllParams,
        readQuery: (...keys) => pickValues(Object.fromEntries(query), keys),
        readOptionalQuery: key => query.get(key) ?? undefined,
        readParams: (...keys) => pickValues(readAllParams(), keys),
        successResponse: (result = null, messageKey = 'done') => ({
          success: true,
          result,
          successMsg: [translate(messageKey)],
          errorMsg: [],
          msg: '',
        }),
      });
      return { status: 200, body };
    } catch (error) {
      if (error instanceof ApiError) return { status: 200, body: createErrorBody(translate(error.messageKey)) };
      throw error;
    }
  }
}

function parseParams({ path, field, text, isEncrypted }: BackEndRequest) {
  const expectedField = pathsWithParamField.has(path) ? 'param' : 'params';
  if (!isEncrypted || field !== expectedField) throw new ApiError('unreadable');
  // The parameters can be a list, but `parseMessage` only accepts objects. So put them into an object.
  const params = parseMessage(`{all:${text}}`)?.['all'];
  if (!(params instanceof Object)) throw new ApiError('unreadable');
  return params;
}

/** Returns the values of these keys as texts. Refuses the request if a key is missing. */
function pickValues<K extends string>(values: object, keys: K[]) {
  const entries = new Map(Object.entries(values));
  if (!keys.every(key => entries.has(key))) throw new ApiError('missing');
  return Object.fromEntries(keys.map(key => [key, String(entries.get(key))])) as Record<K, string>;
}
