/** What a test of a screen's class puts around it: a place in the tree, a broker and a back end, all in its hands. */
import { onTestFinished, vi } from 'vitest';

import type { DeviceParams, DeviceRecord } from '../devices/record';
import type { Place, Screen } from '../navigation/Screen';
import { files } from '../platform/storage/files';
import { keyboard } from '../platform/input/keyboard';
import { secrets } from '../platform/storage/secrets';
import { CryptoHelper } from '../shell/backEnd/crypto';
import { ifThisIsLost } from '../shell/links/early';
import { mqttClient } from '../shell/links/mqtt';
import { isPlain } from '../shell/links/mqttConnection';
import type { ApiResult } from '../shell/backEnd/rest';
import { toasts } from '../widgets/overlay/overlays';

/** Notes what the screen asks of its place. */
export function testPlace<Params extends object>(params: Partial<Params> = {}) {
  const listeners = new Set<(inFront: boolean) => void>();
  let inFront = true;
  const place = {
    key: 'test',
    params,
    opened: [] as [route: string, params?: object][],
    closed: 0,
    navigate: (route: string, with_?: object) => void place.opened.push([route, with_]),
    replace(route: string, with_?: object) {
      place.close();
      place.navigate(route, with_);
    },
    setParams: (more: Partial<Params>) => void Object.assign(params, more),
    close: () => void place.closed++,
    popToTop: () => void place.closed++,
    isInFront: () => inFront,
    isLeaving: (): boolean => place.closed > 0,
    onFront(listener: (inFront: boolean) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    /** The test lays another screen on top, or takes it away. */
    cover(covered: boolean) {
      inFront = !covered;
      for (const listener of listeners) listener(inFront);
    },
  };
  return place satisfies Place<Params>;
}

/** Stands in for the connection: `up` and `reachable` are the test's to switch. */
export function testBroker() {
  const broker = {
    up: true,
    /** Whether a connect succeeds. */
    reachable: true,
    sent: [] as { topic: string; text: string; qos: number; retained: boolean }[],
    subscribed: [] as [topic: string, qos: number][],
    /** The broker delivers a text to every handler. */
    say(topic: string, text: string, retained = false) {
      const client = mqttClient as unknown as { received(topic: string, payload: Uint8Array, retained: boolean): void };
      client.received(topic, new TextEncoder().encode(text), retained);
    },
  };
  vi.spyOn(mqttClient, 'isConnected').mockImplementation(() => broker.up);
  vi.spyOn(mqttClient, 'connect').mockImplementation(async () => {
    if (!broker.reachable) throw new Error('no broker');
    await Promise.resolve();
    broker.up = true;
  });
  vi.spyOn(mqttClient, 'publish').mockImplementation((topic, text, qos, retained) => {
    const leaves = broker.up && isPlain(topic);
    if (leaves) broker.sent.push({ topic, text, qos, retained });
    else ifThisIsLost()?.();
    return leaves;
  });
  vi.spyOn(mqttClient, 'subscribe').mockImplementation((topic, qos) => {
    if (!broker.up) throw new Error('not connected to the broker');
    broker.subscribed.push([topic, qos]);
  });
  return broker;
}

/** What went to the broker since the last look, in its order: topics without the device's address, subscriptions with a plus. */
export function brokerSteps(mac: string) {
  const { publish, subscribe } = vi.mocked(mqttClient);
  const all = [
    ...publish.mock.calls.flatMap(([topic, text, qos, retained], n) =>
      publish.mock.results[n]!.value
        ? {
            at: publish.mock.invocationCallOrder[n]!,
            step: `${topic.replace(mac, '')} ${qos}${retained ? ' retained' : ''} ${text}`,
          }
        : [],
    ),
    ...subscribe.mock.calls.map(([topic, qos], n) => ({
      at: subscribe.mock.invocationCallOrder[n]!,
      step: `+${topic.replace(mac, '')} ${qos}`,
    })),
  ];
  publish.mockClear();
  subscribe.mockClear();
  return all.sort((a, b) => a.at - b.at).map(({ step }) => step);
}

/** A device's own page with what the list hands it, open until the test ends. */
export function openDevicePage<S extends Screen, Params extends DeviceParams>(
  Class: new (place: Place<Params>) => S,
  record: Partial<DeviceRecord> & { macAddress: string },
) {
  const ids = { businessId: 'b1', controllerURL: '', productClassifyBusinessId: '', productBusinessId: '' };
  const shebeiValue: DeviceRecord = { ...ids, nickName: 'Device', ...record };
  return openScreen(Class, { shebeiValue, fname: '', title: 'Device' } as Partial<Params>);
}

/** Any screen, open until the test ends. */
export function openScreen<S extends Screen, Params extends object>(
  Class: new (place: Place<Params>) => S,
  params: Partial<Params>,
) {
  const place = testPlace<Params>(params);
  const screen = new Class(place) as S & { place: typeof place };
  screen.begin();
  onTestFinished(() => screen.end());
  return screen;
}

/** The toast in the middle of the screen, once. */
export function toasted() {
  const text = toasts.middle?.text;
  toasts.middle = undefined;
  return text;
}

/** An `ApiResult` that went well, with these fields; or any other record. A list or `null` goes as it is, and a promise is late. */
type Answer = Partial<ApiResult> | object | null | ((asked: Asked) => object | null | undefined);
export interface Asked {
  path: string;
  query: Record<string, string>;
  token: string | undefined;
  /** Name and deciphered text of the one form field. */
  field?: string;
  text?: string;
}

const givenUp = (signal: AbortSignal | null | undefined) =>
  new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(new TypeError('given up'))));

/** Answers by path; a path without an answer, or an answer of `undefined`, is a request that fails. */
export function testBackEnd(answers: Record<string, Answer> = {}) {
  const asked: Asked[] = [];
  /** Method, path and query of each request, as they were written. */
  const addresses: string[] = [];
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const { pathname: path, searchParams } = new URL(address, 'http://desk');
    const [field, value] = init.body instanceof FormData ? ([...init.body.entries()][0] ?? []) : [];
    const one: Asked = {
      path,
      query: Object.fromEntries(searchParams),
      token: (init.headers as Record<string, string> | undefined)?.xAuthToken,
      field,
      text: typeof value !== 'string' ? undefined : /^[\w+/=]+$/.test(value) ? CryptoHelper.decrypt(value) : value,
    };
    asked.push(one);
    addresses.push(`${init.method ?? 'GET'} ${address.slice(address.indexOf(path))}`);
    const answer = answers[path];
    const given = typeof answer === 'function' ? (answer as (asked: Asked) => object | null | undefined)(one) : answer;
    const body: unknown = given instanceof Promise ? await Promise.race([given, givenUp(init.signal)]) : given;
    if (body === undefined) throw new TypeError('no answer');
    if (body === null || Array.isArray(body)) return new Response(JSON.stringify(body));
    return new Response(JSON.stringify({ success: true, successMsg: [], errorMsg: [], msg: '', ...body }));
  });
  return { asked, addresses, answers };
}

/** The phone's keyboard. Gives a function that makes it go. */
export function testKeyboard() {
  const listeners = new Set<() => void>();
  vi.spyOn(keyboard, 'onGone').mockImplementation(listener => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  });
  const hide = () => listeners.forEach(listener => listener());
  vi.spyOn(keyboard, 'dismiss').mockImplementation(hide);
  return hide;
}

/** The downloads folder and the share sheet: `writable` is the test's to switch. */
export function testFiles() {
  const folder = { writable: true, saved: new Map<string, string>(), shared: [] as string[] };
  vi.spyOn(files, 'save').mockImplementation(async (name, text) => {
    if (!folder.writable) throw new Error('no room');
    folder.saved.set(name, text);
    return name;
  });
  vi.spyOn(files, 'share').mockImplementation(address => void folder.shared.push(address));
  return folder;
}

/** The secure store, which a test's browser lacks. */
export function testSecrets() {
  const kept = new Map<string, string>();
  vi.spyOn(secrets, 'get').mockImplementation(async key => kept.get(key) ?? null);
  vi.spyOn(secrets, 'set').mockImplementation(async (key, text) => void kept.set(key, text));
  vi.spyOn(secrets, 'remove').mockImplementation(async key => void kept.delete(key));
  return kept;
}
