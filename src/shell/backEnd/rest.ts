/**
 * Sends requests to the back end. Screens use the methods of `Screen`, such as `sendRequest`, which also handle errors.
 */
import { startTimeout } from '../../platform/timers';
import { CryptoHelper } from './CryptoHelper';
import { globals } from '../globals';

/**
 * How long a request may take, in ms. `read` is for requests that are `isRepeatable`. Other requests get more time,
 * because the user must learn their result. They still need a timeout: Android sends only five requests to a server at
 * the same time, so five that never get a response would block all others.
 */
const requestTimeouts = { read: 30_000, write: 120_000 };

/** The response to almost every request. */
export interface ApiResult<T = unknown> {
  success?: boolean;
  result?: T;
  successMsg?: string[] | null;
  errorMsg?: string[] | null;
  msg?: string | null;
}

export type Value = string | number | bigint | boolean | null | readonly (string | number)[] | undefined;

/** A kind of request that the back end accepts. */
export interface Endpoint {
  /** Starts with "/api/". */
  path: string;
  method?: 'GET';
  /** Names of the values that are sent in the URL, in this order. */
  query?: readonly string[];
  /**
   * Names of the values that are sent encrypted in a form, in this order. An empty list sends "{}". Without `params`
   * and `text`, the request has no form.
   */
  params?: readonly string[];
  /** A fixed text for the form, instead of `params`. */
  text?: string;
  /** Sends the form's text unencrypted. */
  isUnencrypted?: true;
  /** The name of the form's field, "params" by default. */
  field?: 'param';
  /** Appends the tenant's id to `params`, if there is one. */
  sendsTenantId?: true;
  /** `false` sends the request without the login token. */
  sendsToken?: false;
  /** Only for requests without a form: forms set their own content type. */
  contentType?: string;
  /**
   * The field of the response that says when the login has expired, "errorMsg" by default. "msgChinese" means the field
   * `msg`, but only its Chinese text counts.
   */
  signInExpiryField?: 'errorMsg' | 'msg' | 'msgChinese' | 'either' | 'none';
  /**
   * Shows the alert "Network error" if there is no response. A text, such as an error code, is shown before these
   * words.
   */
  networkErrorAlert?: boolean | string;
  /** It does no harm to send the request twice. So the request gets a short timeout, and can be sent again. */
  isRepeatable?: true;
  /**
   * If there is no response, an alert says that the result is unknown. For requests whose success the user can't see
   * on the screen.
   */
  alertsIfUnanswered?: true;
}

/** Escapes a text that is put between double quotes. */
export const escapeJson = (text: string): string => JSON.stringify(text).slice(1, -1);

function formatValue(value: Value): string {
  if (value === undefined) return '""';
  // `JSON.stringify` doesn't accept a `bigint`.
  if (typeof value === 'bigint') return String(value);
  return JSON.stringify(value);
}

/** Formats parameters as the back end expects them: like JSON, but without quotes around the keys. */
export const formatParameters = (members: readonly (readonly [string, Value])[]): string =>
  `{${members.map(([key, value]) => `${key}:${formatValue(value)}`).join(',')}}`;

function buildUrl(endpoint: Endpoint, values: Record<string, Value> = {}): string {
  const query = (endpoint.query ?? [])
    .filter(name => values[name] !== undefined)
    .map(name => `${name}=${encodeURIComponent(String(values[name]))}`)
    .join('&');
  return globals.backGroundUrl + endpoint.path + (query && `?${query}`);
}

function buildForm(endpoint: Endpoint, values: Record<string, Value>): FormData | undefined {
  const { params, text, isUnencrypted, field = 'params', sendsTenantId } = endpoint;
  if (!params && text === undefined) return undefined;
  const members = (params ?? []).map(name => [name, values[name]] as const);
  if (sendsTenantId && globals.tenantId) members.push(['tenantId', parseTenantId(globals.tenantId)]);
  const content = text ?? formatParameters(members);
  const form = new FormData();
  form.append(field, isUnencrypted ? content : CryptoHelper.encrypt(content));
  return form;
}

/** A numeric id is sent without quotes. It can have more digits than a `number` keeps. */
const parseTenantId = (id: string): Value => (/^\d+$/.test(id) ? BigInt(id) : id);

/**
 * Sends a request and returns the JSON of the response, whatever its HTTP status. Rejects if there is no response, or
 * one that isn't JSON. Doesn't retry.
 */
export async function request<T = ApiResult>(endpoint: Endpoint, values: Record<string, Value> = {}): Promise<T> {
  const abortController = new AbortController();
  const timeout = endpoint.isRepeatable ? requestTimeouts.read : requestTimeouts.write;
  const stopTimeout = startTimeout(timeout, () => abortController.abort());
  try {
    const answer = await fetch(buildUrl(endpoint, values), {
      method: endpoint.method ?? 'POST',
      headers: {
        ...(endpoint.sendsToken !== false && { xAuthToken: globals.headerToken }),
        ...(endpoint.contentType && { 'Content-Type': endpoint.contentType }),
      },
      body: buildForm(endpoint, values),
      // Bypass the cache. Otherwise a browser delays a GET request until an identical one has ended.
      cache: 'no-store',
      signal: abortController.signal,
    });
    return removeInvalidMessages(await answer.json()) as T;
  } finally {
    stopTimeout();
  }
}

/**
 * Removes everything but texts from the lists of messages, because screens show the messages directly. Returns `{}` for
 * a response that is `null`.
 */
function removeInvalidMessages(answer: unknown): unknown {
  // `Object(null)` is `{}`.
  const fields = Object(answer) as Record<string, unknown>;
  for (const name of ['successMsg', 'errorMsg']) {
    if (!fields[name]) continue;
    // The field can contain a list or a single message.
    const messages = [fields[name]].flat();
    fields[name] = messages.filter(message => typeof message === 'string');
  }
  return fields;
}

const signInExpiredTexts = ['请重新登录', 'Please login again'];

/** Whether the back end has rejected the request because the login has expired. */
export function isSignInExpired(endpoint: Endpoint, { success, errorMsg, msg }: ApiResult): boolean {
  if (success) return false;
  const isInErrorMsg = signInExpiredTexts.includes(errorMsg?.[0] ?? '');
  const isInMsg = signInExpiredTexts.includes(msg ?? '');
  switch (endpoint.signInExpiryField ?? 'errorMsg') {
    case 'errorMsg':
      return isInErrorMsg;
    case 'msg':
      return isInMsg;
    case 'msgChinese':
      return msg === signInExpiredTexts[0];
    case 'either':
      return isInErrorMsg || isInMsg;
    case 'none':
      return false;
  }
}
