/** What the benchmarks measure in a page. */
import type { Locator, Page } from 'playwright-core';

import { inPage } from '../src/testing/reactPrivates.ts';
import type { Measure } from './measure.mts';

/** Gives a function that tells the longest task since it was last asked. */
export async function watchLongTasks(page: Page): Promise<() => Promise<number>> {
  await page.evaluate(`window.longest = 0;
    new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
    }).observe({ type: 'longtask' })`);
  // The observer hears of a task a little after it.
  return () => page.evaluate<number>('new Promise(tell => setTimeout(() => (tell(longest), longest = 0), 200))');
}

export const longestTaskMeasure = (label: string, value: number): Measure => ({
  label: `${label}: longest task`,
  value,
  unit: ' ms',
  target: 50,
  note: value ? undefined : 'browsers count from 50 ms on',
});

interface TraceEvent {
  name: string;
  tid: number;
  /** The thread's own clock at its start, and how far that went on during it, in microseconds. */
  tts?: number;
  tdur?: number;
  args?: { data?: { frame?: string }; beginData?: { frame?: string } };
}

/**
 * The longest task that a piece of work makes, in processor time: what else runs on this machine doesn't count. Nor
 * does what runs in a frame, which on a phone is a web view with a process of its own.
 */
export async function measureLongestTask(page: Page, label: string, work: () => Promise<void>): Promise<Measure> {
  const { frameTree } = await (await page.context().newCDPSession(page)).send('Page.getFrameTree');
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] });
  await work();
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };

  const getFrameId = ({ args }: TraceEvent) => (args?.data ?? args?.beginData)?.frame;
  const mainThread = traceEvents.find(
    event => event.name === 'FunctionCall' && getFrameId(event) === frameTree.frame.id,
  )?.tid;
  const threadEvents = traceEvents
    .flatMap(({ tts, tdur, ...event }) => (event.tid === mainThread && tts && tdur ? { ...event, tts, tdur } : []))
    .toSorted((one, other) => one.tts - other.tts || other.tdur - one.tdur);
  const tasks: { own: number; framed: number }[] = [];
  let frameEventEnd = 0;
  for (const event of threadEvents) {
    const task = tasks.at(-1);
    if (event.name === 'RunTask') tasks.push({ own: event.tdur, framed: 0 });
    else if (task && event.tts >= frameEventEnd && (getFrameId(event) ?? frameTree.frame.id) !== frameTree.frame.id) {
      frameEventEnd = event.tts + event.tdur;
      task.own -= event.tdur;
      task.framed += event.tdur;
    }
  }
  if (!tasks.length) throw new Error('no task was traced');
  const getLongest = (part: 'own' | 'framed') => Math.round(Math.max(...tasks.map(task => task[part])) / 1000);
  const longestInFrame = getLongest('framed');
  return {
    ...longestTaskMeasure(label, getLongest('own')),
    note: `processor time${longestInFrame ? `; in the web view ${longestInFrame} ms` : ''}`,
  };
}

/** From one end to the other. What `drawn` says halfway shows that the drag did something. */
export async function dragAcross(target: Locator, changingElement: Locator): Promise<void> {
  const { mouse } = target.page();
  const { x, y, width, height } = (await target.boundingBox())!;
  const before = await changingElement.textContent();
  await mouse.move(x + 7, y + height / 2);
  await mouse.down();
  await mouse.move(x + width / 2, y + height / 2, { steps: 60 });
  if ((await changingElement.textContent()) === before) throw new Error('the drag changed nothing');
  await mouse.move(x + width - 7, y + height / 2, { steps: 60 });
  await mouse.up();
}

/**
 * Gives a function that tells how many of these elements have been drawn anew. React gives an element new properties
 * whenever its component has run, also where nothing changes on the page.
 */
export async function watchRedraws(page: Page, selector: string): Promise<() => Promise<number>> {
  const elementsVariable = `window[${JSON.stringify(selector)}]`;
  const elementCount = await page.evaluate<number>(
    `(${elementsVariable} = [...document.querySelectorAll(${JSON.stringify(selector)})].map(one => [one, ${inPage.propsOf}(one)])).length`,
  );
  if (!elementCount) throw new Error(`nothing is ${selector}`);
  return () =>
    page.evaluate<number>(`${elementsVariable}.filter(([one, props]) => ${inPage.propsOf}(one) !== props).length`);
}

/** The page's own counters. Their times are processor time, in seconds: what else runs on this machine doesn't count. */
export async function pageMetrics(page: Page) {
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' });
  const getMetrics = async () => {
    const { metrics: values } = await cdp.send('Performance.getMetrics');
    return Object.fromEntries(values.map(({ name, value }) => [name, value])) as Record<string, number>;
  };
  const getHeapSize = async () => {
    await cdp.send('HeapProfiler.collectGarbage');
    return (await getMetrics()).JSHeapUsedSize!;
  };
  return { getMetrics, getHeapSize };
}
