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

const endpointTables: Endpoints[] = [
  appEndpoints,
  accountEndpoints,
  subAccountEndpoints,
  deviceEndpoints,
  timerEndpoints,
  creditEndpoints,
  noticeEndpoints,
  weatherEndpoints,
  pairingEndpoints,
];
/** All endpoints of `endpointTables`, by their key there. `access` says who can use the endpoint. */
const endpoints = new Map<string, { access: keyof Endpoints; handler: (call: SignedInCall) => unknown }>();
for (const table of endpointTables)
  for (const access of ['anyone', 'signedIn', 'members'] as const)
    for (const [key, handler] of Object.entries(table[access] ?? {})) endpoints.set(key, { access, handler });

const createSuccessBody = (result: unknown, text: string) => ({
  success: true,
  result,
  successMsg: [text],
  errorMsg: [],
  msg: '',
});
const createErrorBody = (text: string) => ({
  success: false,
  result: null,
  successMsg: [],
  errorMsg: [text],
  msg: text,
});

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
    const translate = (messageKey: MessageKey) => {
      const [english, chinese] = messages[messageKey];
      return isEnglish ? english : chinese;
    };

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
        successResponse: (result = null, messageKey = 'done') => createSuccessBody(result, translate(messageKey)),
      });
      return { status: 200, body };
    } catch (error) {
      if (error instanceof ApiError) return { status: 200, body: createErrorBody(translate(error.messageKey)) };
      throw error;
    }
  }
}

/** Returns the parameters of the request, which are an object or a list. Rejects the request if they can't be read. */
function parseParams({ path, field, text, isEncrypted }: BackEndRequest) {
  const expectedField = pathsWithParamField.has(path) ? 'param' : 'params';
  if (!isEncrypted || field !== expectedField) throw new ApiError('unreadable');
  // The parameters can be a list, but `parseMessage` only accepts objects. So put them into an object.
  const params = parseMessage(`{all:${text}}`)?.['all'];
  if (!(params instanceof Object)) throw new ApiError('unreadable');
  return params;
}

/** Returns the values of these keys as texts. Rejects the request if a key is missing. */
function pickValues<K extends string>(values: object, keys: K[]) {
  const allValues = new Map(Object.entries(values));
  const isComplete = keys.every(key => allValues.has(key));
  if (!isComplete) throw new ApiError('missing');
  return Object.fromEntries(keys.map(key => [key, String(allValues.get(key))])) as Record<K, string>;
}
