/** Opens and closes every screen of the devices five times, in ten minutes, and looks for what is left behind. */
import type { Page } from 'playwright-core';

import { closeDesks, type Desk, openDesk, soon } from '../../e2e/desk.mts';
import { about, paramsFor } from '../../phone/routeParams.ts';
import type { RouteName } from '../../src/navigation/routes.ts';
import { screens } from '../../src/screens.ts';
import { inPage } from '../../src/testing/reactPrivates.ts';
import { pageMetrics } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const rounds = 5;

/** Keeps book of the page's timers and sockets, each with the place that has started it. */
const bookkeeper = `window.running = new Map();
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
const above = (selector: string, name: string) =>
  `${inPage.propAbove}(document.querySelector('${selector}'), '${name}')`;

/**
 * The routes of the screens that have closed and can't be collected. Whatever still listens for a screen, to events,
 * the broker or a radio, holds on to it.
 */
async function closedButHeld(page: Page): Promise<string[]> {
  const browser = await page.context().newCDPSession(page);
  const { result } = await browser.send('Runtime.evaluate', {
    expression: `Object.getPrototypeOf(Object.getPrototypeOf(${above('[data-testid^=tile-]', 'screen')}))`,
  });
  const { objects } = await browser.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
  const held = await browser.send('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: `function () {
      if (!this.some(screen => screen.phase === 'open')) throw new Error('not even the list is found');
      return this.filter(screen => screen.phase === 'closed').map(screen => screen.place.key.split('-')[0]);
    }`,
    returnByValue: true,
  });
  await browser.detach();
  if (held.exceptionDetails) throw new Error(held.result.description);
  return held.result.value as string[];
}

interface Snapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

/** Bytes of the heap that are the engine's compiled code, of which it makes more the more often a function has run. */
async function compiledCode(page: Page): Promise<number> {
  const browser = await page.context().newCDPSession(page);
  const chunks: string[] = [];
  browser.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk));
  await browser.send('HeapProfiler.takeHeapSnapshot');
  await browser.detach();
  const { snapshot, nodes } = JSON.parse(chunks.join('')) as Snapshot;
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const [type, size, code] = [fields.indexOf('type'), fields.indexOf('self_size'), types[0].indexOf('code')];
  let sum = 0;
  for (let at = 0; at < nodes.length; at += fields.length) if (nodes[at + type] === code) sum += nodes[at + size]!;
  return sum;
}

const phoneOf = async ({ url }: Desk) =>
  (await (await fetch(`${url}/sandbox/phone`)).json()) as { ports: number[]; links: string[]; camera: boolean };

interface Visit {
  route: RouteName;
  params: object;
  /** The screen stays until it has this. */
  gets?: 'links' | 'ports';
}

async function visitsOf(desk: Desk): Promise<Visit[]> {
  const records = (await desk.devices()).map(({ record }) => record);
  const named = (name: string, gets: Visit['gets']): Visit => {
    const record = records.find(({ nickName }) => nickName === name)!;
    return { route: record.controllerURL as RouteName, params: about(record), gets };
  };
  // The list stays beneath all, and no stack holds the speakers' console.
  const routes = (Object.keys(screens) as RouteName[]).filter(
    route =>
      String(screens[route]).includes('/devices/') &&
      !['WoDeSheBeiIndexScreen', 'BlueYinXiangLiScreen'].includes(route),
  );
  return [
    named('Bench supply', 'links'),
    named('Lab supply', 'ports'),
    named('Burn-in rack', 'ports'),
    ...routes.map((route): Visit => ({
      route,
      params: paramsFor(route, records),
      gets: /^BlueYinXiang.*Control/.test(route) ? 'links' : undefined,
    })),
  ];
}

/** What is in `now` more often than in `before`. */
const added = (now: string[], before: string[]) => {
  const known = [...before];
  return now.filter(one => !known.includes(one) || !known.splice(known.indexOf(one), 1));
};

/** Whatever a report has begun is over in a moment, and a loop is there each time, also when it starts a new timer. */
async function alwaysRunning(page: Page): Promise<string[]> {
  const now = () => page.evaluate<string[]>('[...running.values()]');
  let always = await now();
  for (let look = 0; look < 5; look++) {
    await page.waitForTimeout(170);
    always = added(always, added(always, await now()));
  }
  return always;
}

const megabytes = (all: number[]) => `${all.map(bytes => (bytes / 1e6).toFixed(1)).join(', ')} MB`;

export default async function bench(): Promise<Measure[]> {
  const desk = await openDesk();
  const { page } = desk;
  await page.addInitScript(bookkeeper);
  await page.reload();
  await page
    .getByTestId(/^tile-/)
    .first()
    .waitFor();
  const navigation = above('[data-testid^=tab-]', 'navigation');
  const { heap, metrics } = await pageMetrics(page);

  let lastHeard = 0;
  const heard = () => (lastHeard = Date.now());
  page.on('request', heard);
  page.on('requestfinished', heard);

  const until = (what: 'links' | 'ports', some: boolean) =>
    soon(async () => {
      if ((await phoneOf(desk))[what].length > 0 !== some) throw new Error(`${some ? 'no' : 'left over:'} ${what}`);
    }, 20_000);
  const visit = async ({ route, params, gets }: Visit) => {
    // The screen before it may still be sliding out.
    if (gets) await until(gets, false);
    await desk.open(route, params);
    // Until its code and its first answers are there. Large code runs for a while before it asks for anything.
    do {
      await page.waitForTimeout(250);
      await page.evaluate('new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)))');
    } while (Date.now() - lastHeard < 150);
    if (gets) await until(gets, true);
    await page.evaluate(`${navigation}.popToTop()`);
  };
  const atRest = async () => {
    // React keeps what it has drawn last, and a field that had the focus when its page went.
    await visit({ route: 'GuanYuWoMenScreen', params: {} });
    await page.evaluate(`document.getElementById('root').dispatchEvent(new FocusEvent('focusout', { bubbles: true }))`);
    // Longer than what may outlive its screen: a toast, or a write that the user has asked for.
    await page.waitForTimeout(6000);
    return {
      heap: await heap(),
      listeners: (await metrics()).JSEventListeners!,
      running: await alwaysRunning(page),
    };
  };

  const visits = await visitsOf(desk);
  const start = await atRest();
  const after = [];
  const code: number[] = [];
  for (let round = 0; round < rounds; round++) {
    for (const one of visits) await visit(one);
    after.push(await atRest());
    if (round === 0 || round === rounds - 1) code.push(await compiledCode(page));
  }
  const [first, last] = [after[0]!, after.at(-1)!];
  const { ports, links, camera } = await phoneOf(desk);
  const held = await closedButHeld(page);
  await closeDesks();

  const none = (what: string, left: unknown[]): Measure => ({
    what: `${what} left`,
    value: left.length,
    unit: '',
    aim: 0,
    note: [...new Set(left)].join('; '),
  });
  return [
    none(
      `${visits.length} screens opened and closed ${rounds} times: timers and sockets`,
      added(last.running, start.running),
    ),
    none('LAN sockets, Bluetooth links and cameras', [...ports, ...links, ...(camera ? ['camera'] : [])]),
    none('closed screens that a listener holds', held),
    {
      what: "the page's listeners, more than after the first round",
      value: last.listeners - first.listeners,
      unit: '',
      aim: 0,
    },
    {
      what: "heap without the engine's compiled code, against that after the first round",
      value: (last.heap - code[1]!) / (first.heap - code[0]!),
      unit: ' times',
      aim: 1.1,
      note: `the whole ${(last.heap / first.heap).toFixed(2)} times: ${megabytes(after.map(({ heap: all }) => all))}, of which code ${megabytes(code)}`,
    },
  ];
}
