/** One person's desk: a sandbox of its own, a browser at phone size with the app in it, and the sandbox's controls. */
import { fileURLToPath } from 'node:url';

import { buildSync } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';

import { startSandbox } from '../sandbox/server.mts';
import type { SandboxDevice } from '../sandbox/types.mts';
import type { RouteName } from '../src/navigation/routes.ts';
import { CryptoHelper } from '../src/shell/backEnd/CryptoHelper.ts';
import { inPage } from '../src/testing/reactPrivates.ts';
import { findChromium } from './chromium.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

export interface DeskOptions {
  /** Signed in from the start, without a walk through the sign-in screen. */
  account?: keyof typeof accounts | null;
  language?: 'en' | 'zh';
  /** So many relays in one more category. */
  load?: number;
  /** Folder of the app's export. */
  webRoot?: string;
  /** Another person's desk: both meet in its sandbox. */
  beside?: { url: string };
  width?: number;
  height?: number;
  /** Where the phone is; otherwise where this machine is. */
  timezone?: string;
  /** What the page must have before it loads anything. */
  prepare?: (page: Page) => Promise<unknown>;
}

const accounts = {
  main: ['13800138000', '123456'],
  second: ['13800138001', '123456'],
  visitor: ['13900000000', '654321'],
  abroad: ['owner@example.com', '123456'],
} as const;

/** The app's own secure store, as a script for the page: what it writes is what the app reads. */
const buildSecretStoreScript = () =>
  buildSync({
    entryPoints: [`${root}src/platform/storage/secrets.ts`],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'store',
  }).outputFiles[0]!.text;

let browser: Promise<Browser> | undefined;
const cleanups: (() => Promise<unknown>)[] = [];
/** The open pages, with what each has complained of. */
const errorsByPage = new Map<Page, string[]>();
export async function closeDesks() {
  errorsByPage.clear();
  for (const cleanup of cleanups.splice(0).toReversed()) await cleanup();
  await (await browser)?.close();
  browser = undefined;
}

/** A step that times out says only what it missed. Walks run side by side, so all pages of the file are shown. */
async function logOpenPages(testId: string) {
  for (const [n, [page, errors]] of [...errorsByPage].entries()) {
    if (page.isClosed()) continue;
    const path = `${root}e2e/pictures/failed-${testId}-${n}.png`;
    const screenshotOrError = await page.screenshot({ path, timeout: 3000 }).then(() => path, String);
    console.log([`Page ${n}: ${screenshotOrError}`, ...errors].join('\n'));
  }
}

// A benchmark opens a desk too, and closes it by itself.
if (process.env.VITEST) {
  const { afterAll, afterEach } = await import('vitest');
  afterEach(({ task }) => (task.result?.state === 'fail' ? logOpenPages(task.id) : undefined));
  afterAll(closeDesks);
}

async function signIn(page: Page, url: string, account: keyof typeof accounts) {
  const [phone, password] = accounts[account];
  const form = new FormData();
  form.append(
    'params',
    CryptoHelper.encrypt(
      `{dianHuaQuHao:"${phone.includes('@') ? '+1' : '+86'}",phone:"${phone}",password:"${password}",locale:"en_US"}`,
    ),
  );
  const answer = (await (await fetch(`${url}/api/user/login?lang=en_US`, { method: 'POST', body: form })).json()) as {
    result: { phone: string; appLoginToken: string };
  };
  const record = { phone: answer.result.phone, loginToken: answer.result.appLoginToken };
  const stored = JSON.stringify({ data: record, until: Date.now() + 864e8 });
  await page.goto(`${url}/sandbox/devices`);
  await page.evaluate(`(async () => {
    ${buildSecretStoreScript()}
    for (const key of ['submitLogin', 'lastLoginUser']) await store.secrets.set(key, ${JSON.stringify(stored)});
  })()`);
}

interface Navigation {
  navigate: (name: string, params: object) => void;
  dispatch: (action: { type: string; payload?: object }) => void;
}
/** What the tabs were drawn with, and a screen of the app would use. */
async function getNavigation(page: Page) {
  await page.locator('[role=tab]').first().waitFor({ state: 'attached' });
  return page.evaluateHandle<Navigation>(`${inPage.propAbove}(document.querySelector('[role=tab]'), 'navigation')`);
}

/** Runs in the page, and tells what a toast or a cover says: by the time that a busy machine looks, it may have gone. */
function watchToastsAndOverlays() {
  const { passed } = globalThis as unknown as { passed: (kind: string, text: string) => void };
  const selector = '[data-testid=toast], [data-testid=busy]';
  const lastTexts = new WeakMap<Element, string>();
  new MutationObserver(changes => {
    const changedNodes = changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes]);
    const elements = changedNodes.flatMap(node => {
      const element = node instanceof Element ? node : node.parentElement;
      return element ? [element.closest(selector) ?? [], ...element.querySelectorAll(selector)].flat() : [];
    });
    for (const element of elements) {
      const text = element.textContent.replace(/\s+/g, ' ').trim();
      if (lastTexts.get(element) === text) continue;
      lastTexts.set(element, text);
      passed((element as HTMLElement).dataset['testid']!, text);
    }
  }).observe(document, { subtree: true, childList: true, characterData: true });
}

interface LogEntry {
  kind: string;
  at: number;
  method?: string;
  path?: string;
  token?: string | null;
  field?: string;
  text?: string;
  client?: string;
  topic?: string;
  qos?: number;
  retain?: boolean;
  url?: string;
  device?: string;
  op?: string;
  hex?: string;
}

async function startOwnSandbox(webRoot: string, load?: number) {
  const sandbox = await startSandbox({ port: 0, webRoot, load });
  cleanups.push(() => sandbox.stop());
  return sandbox;
}

export async function openDesk({
  account = 'main',
  language = 'en',
  load,
  webRoot = process.env.WEB_ROOT ?? `${root}dist-web`,
  beside,
  width = 390,
  height = 844,
  timezone,
  prepare,
}: DeskOptions = {}) {
  const { url } = beside ?? (await startOwnSandbox(webRoot, load));
  browser ??= chromium.launch({ executablePath: findChromium() });
  const context = await (
    await browser
  ).newContext({
    viewport: { width, height },
    // Without a graphics card every pixel costs processor time, and a walk looks at none of them.
    deviceScaleFactor: process.env.VITEST ? 1 : 2,
    hasTouch: true,
    locale: language === 'zh' ? 'zh-CN' : 'en-US',
    timezoneId: timezone,
  });
  cleanups.push(() => context.close());
  const page = await context.newPage();
  // A step that fails does so for good; a browser that others starve only takes its time.
  page.setDefaultTimeout(40_000);
  // Several walks load the app at the same moment, which a busy machine takes long over.
  page.setDefaultNavigationTimeout(60_000);
  /** What the page complained of; a good walk leaves it empty. */
  const errors: string[] = [];
  errorsByPage.set(page, errors);
  page.on('pageerror', error => errors.push(String(error.stack ?? error)));
  page.on('console', message => {
    if (message.type() === 'error') errors.push(message.text());
  });
  /** All that toasts and covers have said, in its order. */
  const said = { toast: [] as string[], busy: [] as string[] };
  await page.exposeFunction('passed', (kind: keyof typeof said, text: string) => said[kind].push(text));
  await page.addInitScript(watchToastsAndOverlays);
  await prepare?.(page);
  if (account) await signIn(page, url, account);
  await page.goto(url);

  const requestSandbox = async (method: string, path: string, body?: object) => {
    const response = await fetch(`${url}/sandbox/${path}`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`);
    return response;
  };
  return {
    url,
    page,
    errors,
    said,
    /** Straight to a screen whose way in belongs to another walk. */
    open: async (route: RouteName, params: object) =>
      (await getNavigation(page)).evaluate(
        (navigation, [name, routeParams]) => navigation.navigate(name, routeParams),
        [route, params] as const,
      ),
    closeOne: async () =>
      (await getNavigation(page)).evaluate(navigation => navigation.dispatch({ type: 'POP', payload: { count: 1 } })),
    /** Closes all that lies above the tabs. */
    closeAll: async () =>
      (await getNavigation(page)).evaluate(navigation => navigation.dispatch({ type: 'POP_TO_TOP' })),
    log: async () => (await (await requestSandbox('GET', 'log')).json()) as LogEntry[],
    /** Texts published to the topics that begin so, since the last clearing. */
    published: async (topic: string) =>
      ((await (await requestSandbox('GET', 'log')).json()) as LogEntry[])
        .filter(entry => entry.kind === 'publish' && entry.topic?.startsWith(topic))
        .map(entry => entry.text ?? ''),
    /** All that are on the desk, also those that are in nobody's hands or in another's. */
    devices: async () => (await (await requestSandbox('GET', 'devices')).json()) as SandboxDevice[],
    clearLog: () => requestSandbox('DELETE', 'log'),
    device: (mac: string, patch: object) => requestSandbox('POST', `device/${mac}`, patch),
    /**
     * The next command that bears one of the names, a method or a topic's word, does not reach the device, though the
     * broker has taken it. Others, such as the page's own questions, do.
     */
    misses: (mac: string, of: string[], times = 1) =>
      requestSandbox('POST', `device/${mac}`, { misses: { times, of } }),
    /** The same for the answer: the device does as it was told, and nobody hears of it. */
    losesAnswer: (mac: string, of: string[], times = 1) =>
      requestSandbox('POST', `device/${mac}`, { losesAnswer: { times, of } }),
    answer: (rule: object) => requestSandbox('POST', 'answer', rule),
    breakBroker: (seconds: number) => requestSandbox('POST', 'broker', { down: seconds }),
    troubleBroker: (trouble: 'closes' | 'babbles') => requestSandbox('POST', 'broker', { trouble, down: 0 }),
    moveClock: (duration: { minutes?: number; seconds?: number }) => requestSandbox('POST', 'clock', duration),
    setCredits: (mac: string, count: number) => requestSandbox('POST', 'credits', { mac, count }),
    phone: (patch: object) => requestSandbox('POST', 'phone', patch),
    /** What the app has left open on the phone: links, ports, scans. */
    phoneHolds: async () => (await (await requestSandbox('GET', 'phone')).json()) as object,
    /** The page's complaints but those of a broker that is away. */
    faults: () => errors.filter(error => !error.includes('WebSocket')),
    /** A picture to look at, in e2e/pictures. */
    picture: (name: string) => page.screenshot({ path: `${root}e2e/pictures/${name}.png` }),
  };
}
export type Desk = Awaited<ReturnType<typeof openDesk>>;

/** Tries again until it holds: what devices and pages do takes its time. */
export async function soon(check: () => Promise<void> | void, ms = 30_000): Promise<void> {
  const deadline = Date.now() + ms;
  for (;;)
    try {
      return await check();
    } catch (error) {
      if (Date.now() > deadline) throw error;
      await new Promise(resolve => setTimeout(resolve, 50));
    }
}

/** Where a tap opens a tile's device, clear of the tile's own controls. */
export const tileCorner = { position: { x: 20, y: 15 } };
