/**
 * Opens and closes all device screens five times, and looks for memory, timers, listeners and connections that remain.
 * Takes ten minutes.
 */
import type { Page } from 'playwright-core';

import { closeApps, type OpenedApp, openApp, waitFor } from '../../e2e/openApp.mts';
import { deviceParams, createRouteParams } from '../../phone/routeParams.ts';
import type { RouteName } from '../../src/navigation/routes.ts';
import { screens } from '../../src/screens.ts';
import { functionSources } from '../../src/testing/reactInternals.ts';
import { createMetricsReader } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const roundCount = 5;

/** Keeps a list of the page's timers and sockets in `window.running`, with the code that started each timer. */
const trackingScript = `window.running = new Map();
  const describeCaller = () => new Error().stack.split('\\n').slice(3, 5).join().replace(/http\\S+\\/|-\\w{32}|\\s+at /g, '');
  for (const [start, stop, kind] of [
    ['setTimeout', 'clearTimeout', 'timer'],
    ['setInterval', 'clearInterval', 'timer'],
    ['requestAnimationFrame', 'cancelAnimationFrame', 'frame'],
  ]) {
    const [originalStart, originalStop] = [window[start], window[stop]];
    window[start] = (callback, ...rest) => {
      const id = originalStart((...args) => {
        if (start !== 'setInterval') running.delete(kind + id);
        callback(...args);
      }, ...rest);
      running.set(kind + id, start + ' ' + (rest[0] ?? '') + ' ' + describeCaller());
      return id;
    };
    window[stop] = id => {
      running.delete(kind + id);
      originalStop(id);
    };
  }
  window.WebSocket = class extends WebSocket {
    constructor(...args) {
      super(...args);
      running.set(this, 'socket ' + this.url);
      this.addEventListener('close', () => running.delete(this));
    }
  }`;

/** Returns a script that finds the nearest component above an element with a certain prop, and returns the prop. */
const createPropScript = (selector: string, name: string) =>
  `${functionSources.findAncestorProp}(document.querySelector('${selector}'), '${name}')`;

/**
 * Returns the routes of closed screens that are still in memory. A screen stays in memory if it has not removed a
 * listener, for example for events, the broker or Bluetooth.
 */
async function findLeakedScreens(page: Page): Promise<string[]> {
  const cdp = await page.context().newCDPSession(page);
  // The device list is a screen that is always open. It leads to `Screen.prototype`, from which all screens inherit.
  const { result } = await cdp.send('Runtime.evaluate', {
    expression: `Object.getPrototypeOf(Object.getPrototypeOf(${createPropScript('[data-testid^=tile-]', 'screen')}))`,
  });
  const { objects } = await cdp.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
  const response = await cdp.send('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: `function () {
      if (!this.some(screen => screen.phase === 'open')) throw new Error('the open device list was not found, so closed screens would not be found either');
      return this.filter(screen => screen.phase === 'closed').map(screen => screen.navigation.key.split('-')[0]);
    }`,
    returnByValue: true,
  });
  await cdp.detach();
  if (response.exceptionDetails) throw new Error(response.result.description);
  return response.result.value as string[];
}

interface Snapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

/**
 * Measures the compiled code on the heap, in bytes. Its size grows even without a leak, because the engine optimizes
 * functions that run often.
 */
async function measureCompiledCode(page: Page): Promise<number> {
  const cdp = await page.context().newCDPSession(page);
  const chunks: string[] = [];
  cdp.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk));
  await cdp.send('HeapProfiler.takeHeapSnapshot');
  await cdp.detach();
  const { snapshot, nodes } = JSON.parse(chunks.join('')) as Snapshot;
  const { node_fields: fields, node_types: types } = snapshot.meta;
  // `nodes` contains the fields of all nodes, one after the other.
  const positions = { type: fields.indexOf('type'), size: fields.indexOf('self_size') };
  const codeType = types[0].indexOf('code');
  let sum = 0;
  for (let start = 0; start < nodes.length; start += fields.length)
    if (nodes[start + positions.type] === codeType) sum += nodes[start + positions.size]!;
  return sum;
}

const getPhoneState = async ({ url }: OpenedApp) =>
  (await (await fetch(`${url}/sandbox/phone`)).json()) as { ports: number[]; links: string[]; camera: boolean };

/** A screen to open and close. */
interface Visit {
  route: RouteName;
  params: object;
  /** The connection that the screen must have opened before it is closed. */
  expectedConnection?: 'links' | 'ports';
}

async function createVisits(app: OpenedApp): Promise<Visit[]> {
  const records = (await app.getDevices()).map(({ record }) => record);
  const createDeviceVisit = (name: string, expectedConnection: Visit['expectedConnection']): Visit => {
    const record = records.find(({ nickName }) => nickName === name)!;
    return { route: record.controllerURL as RouteName, params: deviceParams(record), expectedConnection };
  };
  // Leave out the device list, which is always open, and the test console, which no route opens.
  const routes = (Object.keys(screens) as RouteName[]).filter(
    route =>
      String(screens[route]).includes('/devices/') &&
      !['WoDeSheBeiIndexScreen', 'BlueYinXiangLiScreen'].includes(route),
  );
  return [
    createDeviceVisit('Bench supply', 'links'),
    createDeviceVisit('Lab supply', 'ports'),
    createDeviceVisit('Burn-in rack', 'ports'),
    ...routes.map((route): Visit => ({
      route,
      params: createRouteParams(route, records),
      expectedConnection: /^BlueYinXiang.*Control/.test(route) ? 'links' : undefined,
    })),
  ];
}

/** Returns the items that `current` contains more often than `previous`. */
const findAddedItems = (current: string[], previous: string[]) => {
  const unmatched = [...previous];
  return current.filter(item => {
    const index = unmatched.indexOf(item);
    if (index < 0) return true;
    unmatched.splice(index, 1);
    return false;
  });
};

/**
 * Returns the timers and sockets that are there at each of several checks. This leaves out the short timers that a
 * report causes, but not a loop that starts a new timer each time.
 */
async function findLastingTimersAndSockets(page: Page): Promise<string[]> {
  const getRunning = () => page.evaluate<string[]>('[...running.values()]');
  let constantlyRunning = await getRunning();
  for (let check = 0; check < 5; check++) {
    await page.waitForTimeout(170);
    const ended = findAddedItems(constantlyRunning, await getRunning());
    constantlyRunning = findAddedItems(constantlyRunning, ended);
  }
  return constantlyRunning;
}

const formatMegabytes = (sizes: number[]) => `${sizes.map(bytes => (bytes / 1e6).toFixed(1)).join(', ')} MB`;

export default async function bench(): Promise<Measurement[]> {
  const app = await openApp();
  const { page } = app;
  await page.addInitScript(trackingScript);
  await page.reload();
  await page
    .getByTestId(/^tile-/)
    .first()
    .waitFor();
  const navigationScript = createPropScript('[data-testid^=tab-]', 'navigation');
  const { getHeapSize, getMetrics } = await createMetricsReader(page);

  let lastRequestTime = 0;
  const onRequest = () => (lastRequestTime = Date.now());
  page.on('request', onRequest);
  page.on('requestfinished', onRequest);

  const waitForConnections = (kind: 'links' | 'ports', isExpected: boolean) =>
    waitFor(async () => {
      const phoneState = await getPhoneState(app);
      const isConnected = phoneState[kind].length > 0;
      if (isConnected !== isExpected) throw new Error(`${isExpected ? 'no' : 'left over:'} ${kind}`);
    }, 20_000);
  const openAndClose = async ({ route, params, expectedConnection }: Visit) => {
    // The last screen may still be closing its connection.
    if (expectedConnection) await waitForConnections(expectedConnection, false);
    await app.openRoute(route, params);
    // Wait until the screen's code and first data are loaded. A large screen needs some time before its first request.
    do {
      await page.waitForTimeout(250);
      await page.evaluate('new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)))');
    } while (Date.now() - lastRequestTime < 150);
    if (expectedConnection) await waitForConnections(expectedConnection, true);
    await page.evaluate(`${navigationScript}.popToTop()`);
  };
  const measureAtRest = async () => {
    // React keeps the last rendered screen in memory, and the last text field that had the focus. So open a small
    // screen, and tell React that the focus has moved.
    await openAndClose({ route: 'GuanYuWoMenScreen', params: {} });
    await page.evaluate(`document.getElementById('root').dispatchEvent(new FocusEvent('focusout', { bubbles: true }))`);
    // Toasts and some commands may continue for a few seconds after their screen has closed.
    await page.waitForTimeout(6000);
    return {
      heap: await getHeapSize(),
      listeners: (await getMetrics()).JSEventListeners!,
      running: await findLastingTimersAndSockets(page),
    };
  };

  const visits = await createVisits(app);
  const start = await measureAtRest();
  const measurements = [];
  const codeSizes: number[] = [];
  for (let round = 0; round < roundCount; round++) {
    for (const visit of visits) await openAndClose(visit);
    measurements.push(await measureAtRest());
    if (round === 0 || round === roundCount - 1) codeSizes.push(await measureCompiledCode(page));
  }
  const [first, last] = [measurements[0]!, measurements.at(-1)!];
  const { ports, links, camera } = await getPhoneState(app);
  const leakedScreens = await findLeakedScreens(page);
  await closeApps();

  const createLeakMeasurement = (label: string, leftovers: unknown[]): Measurement => ({
    label: `${label} left`,
    value: leftovers.length,
    unit: '',
    target: 0,
    note: [...new Set(leftovers)].join('; '),
  });
  return [
    createLeakMeasurement(
      `${visits.length} screens opened and closed ${roundCount} times: timers and sockets`,
      findAddedItems(last.running, start.running),
    ),
    createLeakMeasurement('LAN sockets, Bluetooth links and cameras', [
      ...ports,
      ...links,
      ...(camera ? ['camera'] : []),
    ]),
    createLeakMeasurement('closed screens in memory', leakedScreens),
    {
      label: "the page's listeners, more than after the first round",
      value: last.listeners - first.listeners,
      unit: '',
      target: 0,
    },
    {
      label: "heap without the engine's compiled code, against that after the first round",
      value: (last.heap - codeSizes[1]!) / (first.heap - codeSizes[0]!),
      unit: ' times',
      target: 1.1,
      note: `the whole ${(last.heap / first.heap).toFixed(2)} times: ${formatMegabytes(measurements.map(({ heap: all }) => all))}, of which code ${formatMegabytes(codeSizes)}`,
    },
  ];
}
