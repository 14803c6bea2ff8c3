/** The one frame of every exchange with the back end: address, token, enciphered parameters, answer. */
import { startTimeout } from '../../platform/timers';
import { CryptoHelper } from './CryptoHelper';
import { globals } from '../globals';

/**
 * In ms, for what `isRepeatable` and for orders, whose answer counts however late a living back end gives it. An Android asks
 * one address five things at a time: as many that hang would keep back all others.
 */
const requestTimeouts = { read: 30_000, order: 120_000 };

/** The answer of nearly every call. Lists and texts may be missing. */
export interface ApiResult<T = unknown> {
  success?: boolean;
  result?: T;
  successMsg?: string[] | null;
  errorMsg?: string[] | null;
  msg?: string | null;
}

export type Value = string | number | bigint | boolean | null | readonly (string | number)[] | undefined;

/** One call of the back end. Tables of these stand beside the screens that make the calls. */
export interface Endpoint {
  /** Begins with "/api/". */
  path: string;
  method?: 'GET';
  /** Names of the values that travel in the address, in their order. */
  query?: readonly string[];
  /** Names of the values that travel enciphered in the form, in their order; [] sends "{}". Left out: no form at all. */
  params?: readonly string[];
  /** A form text that does not come from values; `plain` sends it as it stands. */
  text?: string;
  isUnencrypted?: true;
  /** "param" on a few calls. */
  field?: 'param';
  /** The tenant's id ends the parameters when one is set. */
  sendsTenantId?: true;
  /** False: the call is made without the login token. */
  sendsToken?: false;
  /** Only for a call without a form, which names its own. */
  contentType?: string;
  /** Where an answer says that the sign-in has expired: "errorMsg" unless told otherwise; "msgChinese" knows one text only. */
  signInExpiryField?: 'errorMsg' | 'msg' | 'msgChinese' | 'either' | 'never';
  /** An alert tells of a missing answer. A text is the number that it begins with. */
  alertOnFailure?: boolean | string;
  /** Asked twice it does no harm, so one that hangs is cut off. Of an order any answer counts, however late. */
  isRepeatable?: true;
  /** No page shows whether it was done: without an answer an alert says that nobody knows. */
  hasNoVisibleResult?: true;
}

/** The body of a JSON string, for a text that stands in quotes. Texts to devices need the same. */
export const escapeJson = (text: string): string => JSON.stringify(text).slice(1, -1);

function formatValue(value: Value): string {
  if (value === undefined) return '""';
  if (typeof value === 'string') return `"${escapeJson(value)}"`;
  return typeof value === 'bigint' ? String(value) : JSON.stringify(value);
}

/** Parameters as the back end reads them: bare keys, no blanks; texts in quotes, all else bare. */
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

/** A tenant id is written without quotes where it is a number, and may be longer than other numbers stay exact. */
const parseTenantId = (id: string): Value => (/^\d+$/.test(id) ? BigInt(id) : id);

/**
 * Sends one call and reads the answer as JSON, whatever the HTTP status. Rejects when there is no answer or none that
 * can be read. The screen that waits decides when it has waited long enough, and whether to ask again.
 */
export async function request<T = ApiResult>(endpoint: Endpoint, values: Record<string, Value> = {}): Promise<T> {
  const abortController = new AbortController();
  const stopTimeout = startTimeout(requestTimeouts[endpoint.isRepeatable ? 'read' : 'order'], () =>
    abortController.abort(),
  );
  try {
    const answer = await fetch(buildUrl(endpoint, values), {
      method: endpoint.method ?? 'POST',
      headers: {
        ...(endpoint.sendsToken !== false && { xAuthToken: globals.headerToken }),
        ...(endpoint.contentType && { 'Content-Type': endpoint.contentType }),
      },
      body: buildForm(endpoint, values),
      // A browser lets a GET wait behind an identical one that hangs, unless it goes past the cache.
      cache: 'no-store',
      signal: abortController.signal,
    });
    return keepTextMessages(await answer.json()) as T;
  } finally {
    stopTimeout();
  }
}

/** Screens show these lists as they come, so nothing but texts is left in them. `null` is an answer too: one that says nothing. */
function keepTextMessages(answer: unknown): unknown {
  const fields = Object(answer) as Record<string, unknown>;
  for (const name of ['successMsg', 'errorMsg'])
    if (fields[name]) fields[name] = [fields[name]].flat().filter(message => typeof message === 'string');
  return fields;
}

const signInExpiredTexts = ['请重新登录', 'Please login again'];

/** Whether a refusal means that the sign-in has expired. */
export function isSignInExpired(endpoint: Endpoint, { success, errorMsg, msg }: ApiResult): boolean {
  const expiryField = endpoint.signInExpiryField ?? 'errorMsg';
  if (success || expiryField === 'never') return false;
  if (expiryField === 'msgChinese') return msg === signInExpiredTexts[0];
  return (
    (expiryField !== 'msg' && signInExpiredTexts.includes(errorMsg?.[0] ?? '')) ||
    (expiryField !== 'errorMsg' && signInExpiredTexts.includes(msg ?? ''))
  );
}
