/** Opens the app in a browser page and starts a sandbox for it. Browser tests and benchmarks use this. */
import { AsyncLocalStorage } from 'node:async_hooks';
import { fileURLToPath } from 'node:url';

import { buildSync } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';

import { startSandbox } from '../sandbox/server.mts';
import type { SandboxDevice } from '../sandbox/types.mts';
import type { RouteName } from '../src/navigation/routes.ts';
import { CryptoHelper } from '../src/shell/backEnd/CryptoHelper.ts';
import { functionSources } from '../src/testing/reactInternals.ts';
import { findChromium } from './chromium.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

export interface AppOptions {
  /** The account that is signed in when the app starts. With `null`, the app starts with the sign-in screen. */
  account?: keyof typeof accounts | null;
  language?: 'en' | 'zh';
  /** Adds a category with this many relays. */
  load?: number;
  /** The folder with the app's web build. */
  webRoot?: string;
  /** Uses the sandbox at this URL, usually that of another opened app, for example to simulate a second phone. */
  sandboxOf?: { url: string };
  width?: number;
  height?: number;
  /** The time zone of the browser page. By default, the time zone of this machine. */
  timezone?: string;
  /** Runs before the browser page loads anything. */
  prepare?: (page: Page) => Promise<unknown>;
}

/** The phone number or e-mail address of each account in the sandbox, and its password. */
const accounts = {
  main: ['13800138000', '123456'],
  second: ['13800138001', '123456'],
  visitor: ['13900000000', '654321'],
  abroad: ['owner@example.com', '123456'],
} as const;

/** Bundles the app's secure storage as a script for the browser page. `signIn` uses it to save a login for the app. */
const buildSecretStoreScript = () =>
  buildSync({
    entryPoints: [`${root}src/platform/storage/secrets.ts`],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'store',
  }).outputFiles[0]!.text;

let browser: Promise<Browser> | undefined;
/** The apps that a test or a benchmark has opened. */
class OpenApps {
  readonly cleanups: (() => Promise<unknown>)[] = [];
  /** All browser pages, with the errors that occurred in each. */
  readonly errorsByPage = new Map<Page, string[]>();

  async close() {
    for (const cleanup of this.cleanups.splice(0).toReversed()) await cleanup();
  }
}
/**
 * The apps of the current test. Tests run concurrently, so each has its own. They are closed when the test ends, because
 * an app that stays open slows down the other tests.
 */
const appsOfTest = new AsyncLocalStorage<OpenApps>();
const appsOfBenchmark = new OpenApps();
const getOpenApps = () => appsOfTest.getStore() ?? appsOfBenchmark;

/** Closes the apps that a benchmark has opened, and the browser. */
export async function closeApps() {
  await appsOfBenchmark.close();
  await (await browser)?.close();
  browser = undefined;
}

/** Logs the errors of the current test's browser pages, and saves screenshots of them. */
async function logOpenPages(testId: string) {
  for (const [index, [page, errors]] of [...getOpenApps().errorsByPage].entries()) {
    const path = `${root}e2e/pictures/failed-${testId}-${index}.png`;
    const screenshotOrError = await page.screenshot({ path, timeout: 3000 }).then(() => path, String);
    console.log([`Page ${index}: ${screenshotOrError}`, ...errors].join('\n'));
  }
}

// Benchmarks also use this file, but they run without Vitest and call `closeApps` themselves.
if (process.env.VITEST) {
  const { afterAll, afterEach, aroundEach } = await import('vitest');
  aroundEach(async runTest => {
    const apps = new OpenApps();
    await appsOfTest.run(apps, runTest);
    await apps.close();
  });
  afterEach(({ task }) => (task.result?.state === 'fail' ? logOpenPages(task.id) : undefined));
  afterAll(closeApps);
}

/** Signs in at the back end, and saves the login in the browser page, where the app finds it when it starts. */
async function signIn(page: Page, url: string, account: keyof typeof accounts) {
  const [phone, password] = accounts[account];
  const countryCode = phone.includes('@') ? '+1' : '+86';
  const params = `{dianHuaQuHao:"${countryCode}",phone:"${phone}",password:"${password}",locale:"en_US"}`;
  const form = new FormData();
  form.append('params', CryptoHelper.encrypt(params));
  const response = await fetch(`${url}/api/user/login?lang=en_US`, { method: 'POST', body: form });
  const { result } = (await response.json()) as { result: { phone: string; appLoginToken: string } };
  const savedLogin = { phone: result.phone, loginToken: result.appLoginToken };
  const inThousandDays = Date.now() + 1000 * 24 * 3_600_000;
  const storedText = JSON.stringify({ data: savedLogin, until: inThousandDays });
  // Any page of the sandbox gives access to the app's storage. This one doesn't start the app.
  await page.goto(`${url}/sandbox/devices`);
  await page.evaluate(`(async () => {
    ${buildSecretStoreScript()}
    for (const key of ['submitLogin', 'lastLoginUser']) await store.secrets.set(key, ${JSON.stringify(storedText)});
  })()`);
}

interface Navigation {
  navigate: (name: string, params: object) => void;
  dispatch: (action: { type: string; payload?: object }) => void;
}
/** Returns the `navigation` prop of the tab bar, with which a test can open and close screens. */
async function getNavigation(page: Page) {
  await page.locator('[role=tab]').first().waitFor({ state: 'attached' });
  return page.evaluateHandle<Navigation>(
    `${functionSources.findAncestorProp}(document.querySelector('[role=tab]'), 'navigation')`,
  );
}

/**
 * Runs in the browser page. Reports the text of each toast and busy overlay to the test. On a busy machine, these may
 * disappear before the test could look for them.
 */
function watchToastsAndOverlays() {
  const { reportText } = globalThis as unknown as { reportText: (kind: string, text: string) => void };
  const selector = '[data-testid=toast], [data-testid=busy]';
  const lastTexts = new WeakMap<Element, string>();
  new MutationObserver(changes => {
    const changedNodes = changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes]);
    // The toasts and overlays that contain a changed node or are inside it. The callback must stay anonymous: tsx,
    // which runs the benchmarks, adds a helper to named functions that doesn't exist in the browser page.
    const elements = changedNodes.flatMap(node => {
      const element = node instanceof Element ? node : node.parentElement;
      if (!element) return [];
      const container = element.closest(selector);
      const descendants = [...element.querySelectorAll(selector)];
      return container ? [container, ...descendants] : descendants;
    });
    for (const element of elements) {
      const text = element.textContent.replace(/\s+/g, ' ').trim();
      if (lastTexts.get(element) === text) continue;
      lastTexts.set(element, text);
      reportText((element as HTMLElement).dataset['testid']!, text);
    }
  }).observe(document, { subtree: true, childList: true, characterData: true });
}

/** Something that has reached the sandbox. Which of the fields exist depends on `kind`. */
interface LogEntry {
  kind: string;
  /** The time of arrival, in ms since 1970. */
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
  getOpenApps().cleanups.push(() => sandbox.stop());
  return sandbox;
}

/** Creates functions that control the sandbox. `docs/sandbox.md` explains these controls. */
function createSandboxControls(url: string) {
  const requestSandbox = async (method: string, path: string, body?: object) => {
    const response = await fetch(`${url}/sandbox/${path}`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`);
    return response;
  };
  const readFromSandbox = async (path: string): Promise<unknown> => (await requestSandbox('GET', path)).json();
  const getLog = async () => (await readFromSandbox('log')) as LogEntry[];
  return {
    /** Returns what has reached the sandbox since the last `clearLog`, such as requests and MQTT messages. */
    getLog,
    /** Returns the messages to all topics with this prefix that clients have published since the last `clearLog`. */
    getPublishedTexts: async (topic: string) =>
      (await getLog())
        .filter(entry => entry.kind === 'publish' && entry.topic?.startsWith(topic))
        .map(entry => entry.text ?? ''),
    /** Returns all simulated devices, including those of other accounts and new ones that no account has added. */
    getDevices: async () => (await readFromSandbox('devices')) as SandboxDevice[],
    clearLog: () => requestSandbox('DELETE', 'log'),
    /** Changes the state of a simulated device, or what happens to it. */
    changeDevice: (mac: string, patch: object) => requestSandbox('POST', `device/${mac}`, patch),
    /**
     * Makes the device miss the next commands, although the broker accepts them. `times` is their number. `of` lists
     * methods or topic names, such as "APPWT". All other messages, such as the screen's queries, still arrive.
     */
    loseNextCommands: (mac: string, of: string[], times = 1) =>
      requestSandbox('POST', `device/${mac}`, { misses: { times, of } }),
    /** Like `loseNextCommands`, but the device executes the command, and only its reply is lost. */
    loseNextReplies: (mac: string, of: string[], times = 1) =>
      requestSandbox('POST', `device/${mac}`, { losesAnswer: { times, of } }),
    /** Changes or delays the next responses of the back end to the requests that `rule` describes. */
    changeResponses: (rule: object) => requestSandbox('POST', 'answer', rule),
    /**
     * Disconnects all clients from the broker. It accepts no connections for this many seconds. With 0, they can
     * reconnect at once.
     */
    stopBrokerFor: (seconds: number) => requestSandbox('POST', 'broker', { down: seconds }),
    /** Ends `stopBrokerFor` early, so that all clients can reconnect. */
    restoreBroker: () => requestSandbox('POST', 'broker', { down: 0 }),
    /**
     * Makes the broker misbehave whenever a client subscribes: it closes the connection ("closes") or sends invalid
     * data ("babbles").
     */
    disturbBroker: (trouble: 'closes' | 'babbles') => requestSandbox('POST', 'broker', { trouble, down: 0 }),
    /** Moves the clock of the sandbox ahead, but not the clock of the browser page. */
    moveClock: (duration: { minutes?: number; seconds?: number }) => requestSandbox('POST', 'clock', duration),
    /** Sets how many log credits the main account has for a device's product. */
    setCredits: (mac: string, count: number) => requestSandbox('POST', 'credits', { mac, count }),
    /** Changes the simulated phone, for example its Wi-Fi network or the modules in Bluetooth range. */
    changePhone: (patch: object) => requestSandbox('POST', 'phone', patch),
    /** Returns what the app currently uses of the simulated phone, such as Bluetooth connections, ports and scans. */
    getPhoneUsage: async () => (await readFromSandbox('phone')) as object,
  };
}

/**
 * Opens the app in a browser page of the size of a phone. Returns the page, and functions that control the app and the
 * sandbox.
 */
export async function openApp({
  account = 'main',
  language = 'en',
  load,
  webRoot = process.env.WEB_ROOT ?? `${root}dist-web`,
  sandboxOf,
  width = 390,
  height = 844,
  timezone,
  prepare,
}: AppOptions = {}) {
  const { url } = sandboxOf ?? (await startOwnSandbox(webRoot, load));
  browser ??= chromium.launch({ executablePath: findChromium() });
  const startedBrowser = await browser;
  const context = await startedBrowser.newContext({
    viewport: { width, height },
    // Without a graphics card, each pixel costs processor time, and tests don't need sharp images.
    deviceScaleFactor: process.env.VITEST ? 1 : 2,
    hasTouch: true,
    locale: language === 'zh' ? 'zh-CN' : 'en-US',
    timezoneId: timezone,
  });
  getOpenApps().cleanups.push(() => context.close());
  const page = await context.newPage();
  // The timeout for each step, in ms. Long enough for a busy machine, on which the browser is slow.
  page.setDefaultTimeout(40_000);
  // Longer, because several tests load the app at the same time.
  page.setDefaultNavigationTimeout(60_000);
  /** Uncaught exceptions, and errors in the browser's console. */
  const errors: string[] = [];
  getOpenApps().errorsByPage.set(page, errors);
  page.on('pageerror', error => errors.push(String(error.stack ?? error)));
  page.on('console', message => {
    if (message.type() === 'error') errors.push(message.text());
  });
  /** The texts of all toasts and busy overlays that have appeared, the oldest first. */
  const shownMessages = { toast: [] as string[], busy: [] as string[] };
  await page.exposeFunction('reportText', (kind: keyof typeof shownMessages, text: string) =>
    shownMessages[kind].push(text),
  );
  await page.addInitScript(watchToastsAndOverlays);
  await prepare?.(page);
  if (account) await signIn(page, url, account);
  await page.goto(url);

  return {
    ...createSandboxControls(url),
    url,
    page,
    errors,
    shownMessages,
    /** Opens a device by a click on its tile in the device list. The category of the device must be selected. */
    openTile: (mac: string) => page.getByTestId(`tile-${mac}`).click(tileCorner),
    /** Opens a screen directly, without the taps that lead to it. */
    openRoute: async (route: RouteName, params: object) =>
      (await getNavigation(page)).evaluate(
        (navigation, [name, routeParams]) => navigation.navigate(name, routeParams),
        [route, params] as const,
      ),
    /** Closes the topmost screen. */
    closeTopScreen: async () =>
      (await getNavigation(page)).evaluate(navigation => navigation.dispatch({ type: 'POP', payload: { count: 1 } })),
    /** Closes all screens above the tabs. */
    closeAllScreens: async () =>
      (await getNavigation(page)).evaluate(navigation => navigation.dispatch({ type: 'POP_TO_TOP' })),
    /** Returns `errors` without those that the browser logs for each failed connection to the broker. */
    getUnexpectedErrors: () => errors.filter(error => !error.includes('WebSocket')),
    /** Saves a screenshot in `e2e/pictures`. No test compares it: it is for people to look at. */
    saveScreenshot: (name: string) => page.screenshot({ path: `${root}e2e/pictures/${name}.png` }),
  };
}
export type OpenedApp = Awaited<ReturnType<typeof openApp>>;

/** Repeats `check` until it throws no error. After `ms`, it throws the last error. */
export async function waitFor(check: () => Promise<void> | void, ms = 30_000): Promise<void> {
  const deadline = Date.now() + ms;
  for (;;)
    try {
      return await check();
    } catch (error) {
      if (Date.now() > deadline) throw error;
      await new Promise(resolve => setTimeout(resolve, 50));
    }
}

/** Where to click on a tile of the device list to open the device. The tile's own buttons are elsewhere. */
export const tileCorner = { position: { x: 20, y: 15 } };
