/** Opens and closes every screen of the devices five times, in ten minutes, and looks for what is left behind. */
import type { Page } from 'playwright-core';

import { closeDesks, type Desk, openDesk, soon } from '../../e2e/desk.mts';
import { deviceParams, paramsFor } from '../../phone/routeParams.ts';
import type { RouteName } from '../../src/navigation/routes.ts';
import { screens } from '../../src/screens.ts';
import { inPage } from '../../src/testing/reactPrivates.ts';
import { pageMetrics } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const roundCount = 5;

/** Keeps book of the page's timers and sockets, each with the place that has started it. */
const trackingScript = `window.running = new Map();
  const where = () => new Error().stack.split('\\n').slice(3, 5).join().replace(/http\\S+\\/|-\\w{32}|\\s+at /g, '');
  for (const [start, stop, kind] of [
    ['setTimeout', 'clearTimeout', 'timer'],
    ['setInterval', 'clearInterval', 'timer'],
    ['requestAnimationFrame', 'cancelAnimationFrame', 'frame'],
  ]) {
    const [begin, end] = [window[start], window[stop]];
    window[start] = (act, ...rest) => {
      const id = begin((...given) => (start === 'setInterval' || running.delete(kind + id), act(...given)), ...rest);
      running.set(kind + id, start + ' ' + (rest[0] ?? '') + ' ' + where());
      return id;
    };
    window[stop] = id => (running.delete(kind + id), end(id));
  }
  window.WebSocket = class extends WebSocket {
    constructor(...given) {
      super(...given);
      running.set(this, 'socket ' + this.url);
      this.addEventListener('close', () => running.delete(this));
    }
  }`;

/** A script that gives the nearest property of this name above an element. */
const propAboveScript = (selector: string, name: string) =>
  `${inPage.propAbove}(document.querySelector('${selector}'), '${name}')`;

/**
 * The routes of the screens that have closed and can't be collected. Whatever still listens for a screen, to events,
 * the broker or a radio, holds on to it.
 */
async function findLeakedScreens(page: Page): Promise<string[]> {
  const cdp = await page.context().newCDPSession(page);
  const { result } = await cdp.send('Runtime.evaluate', {
    expression: `Object.getPrototypeOf(Object.getPrototypeOf(${propAboveScript('[data-testid^=tile-]', 'screen')}))`,
  });
  const { objects } = await cdp.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
  const response = await cdp.send('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: `function () {
      if (!this.some(screen => screen.phase === 'open')) throw new Error('not even the list is found');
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

/** Bytes of the heap that are the engine's compiled code, of which it makes more the more often a function has run. */
async function measureCompiledCode(page: Page): Promise<number> {
  const cdp = await page.context().newCDPSession(page);
  const chunks: string[] = [];
  cdp.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk));
  await cdp.send('HeapProfiler.takeHeapSnapshot');
  await cdp.detach();
  const { snapshot, nodes } = JSON.parse(chunks.join('')) as Snapshot;
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const [type, size, code] = [fields.indexOf('type'), fields.indexOf('self_size'), types[0].indexOf('code')];
  let sum = 0;
  for (let index = 0; index < nodes.length; index += fields.length)
    if (nodes[index + type] === code) sum += nodes[index + size]!;
  return sum;
}

const getPhoneState = async ({ url }: Desk) =>
  (await (await fetch(`${url}/sandbox/phone`)).json()) as { ports: number[]; links: string[]; camera: boolean };

interface Visit {
  route: RouteName;
  params: object;
  /** The screen stays until it has this. */
  expectedConnection?: 'links' | 'ports';
}

async function createVisits(desk: Desk): Promise<Visit[]> {
  const records = (await desk.devices()).map(({ record }) => record);
  const createDeviceVisit = (name: string, expectedConnection: Visit['expectedConnection']): Visit => {
    const record = records.find(({ nickName }) => nickName === name)!;
    return { route: record.controllerURL as RouteName, params: deviceParams(record), expectedConnection };
  };
  // The list stays beneath all, and no stack holds the speakers' console.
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
      params: paramsFor(route, records),
      expectedConnection: /^BlueYinXiang.*Control/.test(route) ? 'links' : undefined,
    })),
  ];
}

/** What is in `now` more often than in `before`. */
const findAdded = (current: string[], previous: string[]) => {
  const remaining = [...previous];
  return current.filter(one => !remaining.includes(one) || !remaining.splice(remaining.indexOf(one), 1));
};

/** Whatever a report has begun is over in a moment, and a loop is there each time, also when it starts a new timer. */
async function findConstantlyRunning(page: Page): Promise<string[]> {
  const getRunning = () => page.evaluate<string[]>('[...running.values()]');
  let constantlyRunning = await getRunning();
  for (let check = 0; check < 5; check++) {
    await page.waitForTimeout(170);
    constantlyRunning = findAdded(constantlyRunning, findAdded(constantlyRunning, await getRunning()));
  }
  return constantlyRunning;
}

const formatMegabytes = (sizes: number[]) => `${sizes.map(bytes => (bytes / 1e6).toFixed(1)).join(', ')} MB`;

export default async function bench(): Promise<Measure[]> {
  const desk = await openDesk();
  const { page } = desk;
  await page.addInitScript(trackingScript);
  await page.reload();
  await page
    .getByTestId(/^tile-/)
    .first()
    .waitFor();
  const navigationScript = propAboveScript('[data-testid^=tab-]', 'navigation');
  const { getHeapSize, getMetrics } = await pageMetrics(page);

  let lastRequestTime = 0;
  const onRequest = () => (lastRequestTime = Date.now());
  page.on('request', onRequest);
  page.on('requestfinished', onRequest);

  const waitForConnections = (kind: 'links' | 'ports', isExpected: boolean) =>
    soon(async () => {
      if ((await getPhoneState(desk))[kind].length > 0 !== isExpected)
        throw new Error(`${isExpected ? 'no' : 'left over:'} ${kind}`);
    }, 20_000);
  const openAndClose = async ({ route, params, expectedConnection }: Visit) => {
    // The screen before it may still be sliding out.
    if (expectedConnection) await waitForConnections(expectedConnection, false);
    await desk.open(route, params);
    // Until its code and its first answers are there. Large code runs for a while before it asks for anything.
    do {
      await page.waitForTimeout(250);
      await page.evaluate('new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)))');
    } while (Date.now() - lastRequestTime < 150);
    if (expectedConnection) await waitForConnections(expectedConnection, true);
    await page.evaluate(`${navigationScript}.popToTop()`);
  };
  const measureAtRest = async () => {
    // React keeps what it has drawn last, and a field that had the focus when its page went.
    await openAndClose({ route: 'GuanYuWoMenScreen', params: {} });
    await page.evaluate(`document.getElementById('root').dispatchEvent(new FocusEvent('focusout', { bubbles: true }))`);
    // Longer than what may outlive its screen: a toast, or a write that the user has asked for.
    await page.waitForTimeout(6000);
    return {
      heap: await getHeapSize(),
      listeners: (await getMetrics()).JSEventListeners!,
      running: await findConstantlyRunning(page),
    };
  };

  const visits = await createVisits(desk);
  const start = await measureAtRest();
  const measurements = [];
  const codeSizes: number[] = [];
  for (let round = 0; round < roundCount; round++) {
    for (const visit of visits) await openAndClose(visit);
    measurements.push(await measureAtRest());
    if (round === 0 || round === roundCount - 1) codeSizes.push(await measureCompiledCode(page));
  }
  const [first, last] = [measurements[0]!, measurements.at(-1)!];
  const { ports, links, camera } = await getPhoneState(desk);
  const leakedScreens = await findLeakedScreens(page);
  await closeDesks();

  const createLeakMeasure = (label: string, leftovers: unknown[]): Measure => ({
    label: `${label} left`,
    value: leftovers.length,
    unit: '',
    target: 0,
    note: [...new Set(leftovers)].join('; '),
  });
  return [
    createLeakMeasure(
      `${visits.length} screens opened and closed ${roundCount} times: timers and sockets`,
      findAdded(last.running, start.running),
    ),
    createLeakMeasure('LAN sockets, Bluetooth links and cameras', [...ports, ...links, ...(camera ? ['camera'] : [])]),
    createLeakMeasure('closed screens that a listener holds', leakedScreens),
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
