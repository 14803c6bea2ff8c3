/** Mocks everything around a screen's class: navigation, broker, back end, keyboard and storage. */
import { onTestFinished, vi } from 'vitest';

import type { DeviceParams, DeviceRecord } from '../devices/record';
import type { ScreenNavigation, Screen } from '../navigation/Screen';
import { files } from '../platform/storage/files';
import { keyboard } from '../platform/input/keyboard';
import { secrets } from '../platform/storage/secrets';
import { CryptoHelper } from '../shell/backEnd/CryptoHelper';
import { getRollbackOfCurrentCommand } from '../shell/links/optimisticUpdates';
import { mqttClient } from '../shell/links/mqtt';
import { isValidTopicPart } from '../shell/links/MqttConnection';
import type { ApiResult } from '../shell/backEnd/rest';
import { toasts } from '../widgets/overlay/overlays';

/** Records the routes that the screen opens, and how often it closes itself. */
export function mockNavigation<Params extends object>(params: Partial<Params> = {}) {
  const listeners = new Set<(inFront: boolean) => void>();
  const goBackHandlers = new Set<(goBack: () => void) => boolean>();
  let isCurrentlyFocused = true;
  const navigation = {
    key: 'test',
    params,
    openedRoutes: [] as [route: string, params?: object][],
    closeCount: 0,
    navigate: (route: string, routeParams?: object) => void navigation.openedRoutes.push([route, routeParams]),
    replace(route: string, routeParams?: object) {
      navigation.close();
      navigation.navigate(route, routeParams);
    },
    setParams: (changes: Partial<Params>) => void Object.assign(params, changes),
    close: () => void navigation.closeCount++,
    popToTop: () => void navigation.closeCount++,
    onGoBack(handler: (goBack: () => void) => boolean) {
      goBackHandlers.add(handler);
      return () => void goBackHandlers.delete(handler);
    },
    /** Simulates that the user taps on the back arrow. */
    goBack() {
      const isPrevented = [...goBackHandlers].some(handler => handler(() => navigation.close()));
      if (!isPrevented) navigation.close();
    },
    isFocused: () => isCurrentlyFocused,
    isLeaving: (): boolean => navigation.closeCount > 0,
    onFocusChange(listener: (isFocused: boolean) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    /** Simulates that another screen opens above this one, or closes again. */
    setCovered(covered: boolean) {
      isCurrentlyFocused = !covered;
      for (const listener of listeners) listener(isCurrentlyFocused);
    },
  };
  return navigation satisfies ScreenNavigation<Params>;
}

/** Mocks the connection to the broker. Tests may change `isConnected` and `isReachable`. */
export function mockBroker() {
  const broker = {
    isConnected: true,
    /** Whether an attempt to connect succeeds. */
    isReachable: true,
    sentMessages: [] as { topic: string; text: string; qos: number; retained: boolean }[],
    subscribed: [] as [topic: string, qos: number][],
    /** Delivers a message to all handlers of the app. */
    deliver(topic: string, text: string, retained = false) {
      const client = mqttClient as unknown as {
        deliverMessage(topic: string, payload: Uint8Array, retained: boolean): void;
      };
      client.deliverMessage(topic, new TextEncoder().encode(text), retained);
    },
  };
  vi.spyOn(mqttClient, 'isConnected').mockImplementation(() => broker.isConnected);
  vi.spyOn(mqttClient, 'connect').mockImplementation(async () => {
    if (!broker.isReachable) throw new Error('no broker');
    await Promise.resolve();
    broker.isConnected = true;
  });
  vi.spyOn(mqttClient, 'publish').mockImplementation((topic, text, qos = 1, retained = false) => {
    const isSent = broker.isConnected && isValidTopicPart(topic);
    if (isSent) broker.sentMessages.push({ topic, text, qos, retained });
    else getRollbackOfCurrentCommand()?.();
    return isSent;
  });
  vi.spyOn(mqttClient, 'subscribe').mockImplementation((topic, qos) => {
    if (!broker.isConnected) throw new Error('not connected to the broker');
    broker.subscribed.push([topic, qos]);
  });
  return broker;
}

/**
 * Returns what was sent to the broker since the last call, in this order: messages as "TOPIC QOS TEXT", subscriptions
 * as "+TOPIC QOS". The topics don't include the device's address.
 */
export function takeBrokerCalls(mac: string) {
  const { publish, subscribe } = vi.mocked(mqttClient);
  const calls: { order: number; text: string }[] = [];
  for (const [n, [topic, text, qos = 1, retained]] of publish.mock.calls.entries()) {
    const wasSent = publish.mock.results[n]!.value;
    if (!wasSent) continue;
    const options = retained ? `${qos} retained` : qos;
    calls.push({
      order: publish.mock.invocationCallOrder[n]!,
      text: `${topic.replace(mac, '')} ${options} ${text}`,
    });
  }
  for (const [n, [topic, qos]] of subscribe.mock.calls.entries())
    calls.push({ order: subscribe.mock.invocationCallOrder[n]!, text: `+${topic.replace(mac, '')} ${qos}` });
  discardBrokerCalls();
  return calls.sort((a, b) => a.order - b.order).map(({ text }) => text);
}

/** Forgets what was sent to the broker until now, so that `takeBrokerCalls` doesn't return it. */
export function discardBrokerCalls(): void {
  vi.mocked(mqttClient.publish).mockClear();
  vi.mocked(mqttClient.subscribe).mockClear();
}

/** Opens a device's screen with the route params that the device list would pass. It closes when the test ends. */
export function openDeviceScreen<S extends Screen, Params extends DeviceParams>(
  Class: new (navigation: ScreenNavigation<Params>) => S,
  record: Partial<DeviceRecord> & { macAddress: string },
) {
  const ids = { businessId: 'b1', controllerURL: '', productClassifyBusinessId: '', productBusinessId: '' };
  const shebeiValue: DeviceRecord = { ...ids, nickName: 'Device', ...record };
  return openScreen(Class, { shebeiValue, fname: '', title: 'Device' } as Partial<Params>);
}

/** Opens any screen. It closes when the test ends. */
export function openScreen<S extends Screen, Params extends object>(
  Class: new (navigation: ScreenNavigation<Params>) => S,
  params: Partial<Params>,
) {
  const navigation = mockNavigation<Params>(params);
  const screen = new Class(navigation) as S & { navigation: typeof navigation };
  screen.mount();
  onTestFinished(() => screen.unmount());
  return screen;
}

/** Returns the text of the toast in the middle of the screen, and removes it. */
export function takeToast() {
  const text = toasts.middle?.text;
  toasts.middle = undefined;
  return text;
}

/** Removes all toasts, so that the test only finds those that appear later. */
export function clearToasts(): void {
  toasts.middle = undefined;
  toasts.top = undefined;
}

/**
 * The response of an endpoint. An object becomes a successful `ApiResult` with these fields, while a list or `null` is
 * sent as it is, and so is a `Response`. With a promise, the response arrives later.
 */
type Answer = Partial<ApiResult> | object | null | ((request: BackEndRequest) => object | null | undefined);
export interface BackEndRequest {
  path: string;
  query: Record<string, string>;
  token: string | undefined;
  /** Name and decrypted text of the only form field. */
  field?: string;
  text?: string;
}

/** Decrypts the text of a request. Some endpoints get their text unencrypted, such as "{}". */
const decryptIfEncrypted = (text: string) => (/^[\w+/=]+$/.test(text) ? CryptoHelper.decrypt(text) : text);

/** Like `fetch`, rejects when the app cancels the request. Never resolves. */
const rejectOnAbort = (signal: AbortSignal | null | undefined) =>
  new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(new TypeError('given up'))));

function parseRequest(address: string, { body, headers }: RequestInit): BackEndRequest {
  const { pathname, searchParams } = new URL(address, 'http://localhost');
  const formFields = body instanceof FormData ? [...body.entries()] : [];
  const [field, value] = formFields[0] ?? [];
  return {
    path: pathname,
    query: Object.fromEntries(searchParams),
    token: (headers as Record<string, string> | undefined)?.xAuthToken,
    field,
    text: typeof value === 'string' ? decryptIfEncrypted(value) : undefined,
  };
}

/** Creates the response to a request. Unlike an `Answer`, `body` is no function and no promise. */
function createResponse(body: unknown): Response {
  if (body === undefined) throw new TypeError('no answer');
  if (body instanceof Response) return body;
  if (body === null || Array.isArray(body)) return new Response(JSON.stringify(body));
  return new Response(JSON.stringify({ success: true, successMsg: [], errorMsg: [], msg: '', ...body }));
}

/**
 * Mocks the back end, with one answer per path. A request fails if there is no answer for its path, or if the answer is
 * `undefined`.
 */
export function mockBackEnd(answers: Record<string, Answer> = {}) {
  const requests: BackEndRequest[] = [];
  /** Method, path and query of each request, exactly as sent. */
  const requestLines: string[] = [];
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const request = parseRequest(address, init);
    requests.push(request);
    const pathAndQuery = address.slice(address.indexOf(request.path));
    requestLines.push(`${init.method ?? 'GET'} ${pathAndQuery}`);
    const answer = answers[request.path];
    const result =
      typeof answer === 'function'
        ? (answer as (request: BackEndRequest) => object | null | undefined)(request)
        : answer;
    const body: unknown = result instanceof Promise ? await Promise.race([result, rejectOnAbort(init.signal)]) : result;
    return createResponse(body);
  });
  return { requests, requestLines, answers };
}

/** Mocks the phone's keyboard. Returns a function that hides it. */
export function mockKeyboard() {
  const listeners = new Set<() => void>();
  vi.spyOn(keyboard, 'onHidden').mockImplementation(listener => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  });
  const hide = () => listeners.forEach(listener => listener());
  vi.spyOn(keyboard, 'dismiss').mockImplementation(hide);
  return hide;
}

/** Mocks the downloads folder and the share sheet. Tests may change `isWritable`. */
export function mockFiles() {
  const folder = { isWritable: true, saved: new Map<string, string>(), shared: [] as string[] };
  vi.spyOn(files, 'save').mockImplementation(async (name, text) => {
    if (!folder.isWritable) throw new Error('no room');
    folder.saved.set(name, text);
    return name;
  });
  vi.spyOn(files, 'share').mockImplementation(url => void folder.shared.push(url));
  return folder;
}

/** Mocks the secure storage, which the test environment doesn't have. */
export function mockSecrets() {
  const storedSecrets = new Map<string, string>();
  vi.spyOn(secrets, 'get').mockImplementation(async key => storedSecrets.get(key) ?? null);
  vi.spyOn(secrets, 'set').mockImplementation(async (key, text) => void storedSecrets.set(key, text));
  vi.spyOn(secrets, 'remove').mockImplementation(async key => void storedSecrets.delete(key));
  return storedSecrets;
}
