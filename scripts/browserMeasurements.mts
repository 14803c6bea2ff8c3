/** Functions for benchmarks that measure the app in a browser. */
import type { Locator, Page } from 'playwright-core';

import { functionSources } from '../src/testing/reactInternals.ts';
import type { Measurement } from './measurement.mts';

/** Resolves to a function that returns the longest task of the page since the last call, in ms. */
export async function watchLongTasks(page: Page): Promise<() => Promise<number>> {
  await page.evaluate(`window.longest = 0;
    new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
    }).observe({ type: 'longtask' })`);
  // The browser reports a task shortly after its end.
  return () =>
    page.evaluate<number>(`new Promise(resolve => setTimeout(() => {
      resolve(longest);
      longest = 0;
    }, 200))`);
}

/** Creates a measurement of the longest task, in ms. Browsers call tasks of more than 50 ms "long". */
export const longestTaskMeasurement = (label: string, value: number): Measurement => ({
  label: `${label}: longest task`,
  value,
  unit: ' ms',
  target: 50,
  note: value ? undefined : 'browsers report only tasks of at least 50 ms',
});

interface TraceEvent {
  name: string;
  tid: number;
  /** The thread's processor time at the start of the event, in microseconds. */
  tts?: number;
  /** The processor time that the event took, in microseconds. */
  tdur?: number;
  args?: { data?: { frame?: string }; beginData?: { frame?: string } };
}

type TimedEvent = TraceEvent & { tts: number; tdur: number };

const hasDuration = (event: TraceEvent): event is TimedEvent => Boolean(event.tts && event.tdur);
const getFrameId = ({ args }: TraceEvent) => (args?.data ?? args?.beginData)?.frame;

/**
 * Returns the processor time of each task of the page's main thread, in microseconds. `pageTime` is for code of the
 * page itself, and `frameTime` for code in its iframes.
 */
function measureTasks(traceEvents: TraceEvent[], pageFrameId: string) {
  /** The thread that runs the page's own code. */
  const mainThread = traceEvents.find(event => event.name === 'FunctionCall' && getFrameId(event) === pageFrameId)?.tid;
  // Sort the events so that each one comes before the events inside it.
  const threadEvents = traceEvents
    .filter(event => event.tid === mainThread)
    .filter(hasDuration)
    .toSorted((one, other) => one.tts - other.tts || other.tdur - one.tdur);
  const tasks: { pageTime: number; frameTime: number }[] = [];
  let frameEventEnd = 0;
  for (const event of threadEvents) {
    if (event.name === 'RunTask') {
      tasks.push({ pageTime: event.tdur, frameTime: 0 });
      continue;
    }
    const task = tasks.at(-1);
    const isInFrame = (getFrameId(event) ?? pageFrameId) !== pageFrameId;
    // An event inside another one is already part of its time.
    const isNested = event.tts < frameEventEnd;
    if (!task || !isInFrame || isNested) continue;
    frameEventEnd = event.tts + event.tdur;
    task.pageTime -= event.tdur;
    task.frameTime += event.tdur;
  }
  return tasks;
}

/**
 * Measures the longest task that `work` causes in the page. It counts processor time, so that other programs on this
 * machine don't change the result. Code in an iframe doesn't count, because on a phone it runs in a web view, which has
 * its own process.
 */
export async function measureLongestTask(page: Page, label: string, work: () => Promise<void>): Promise<Measurement> {
  const { frameTree } = await (await page.context().newCDPSession(page)).send('Page.getFrameTree');
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] });
  await work();
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };
  const tasks = measureTasks(traceEvents, frameTree.frame.id);
  if (!tasks.length) throw new Error('no task was traced');
  const getLongest = (part: 'pageTime' | 'frameTime') => Math.round(Math.max(...tasks.map(task => task[part])) / 1000);
  const longestInFrame = getLongest('frameTime');
  const frameNote = longestInFrame ? `; in the web view ${longestInFrame} ms` : '';
  return { ...longestTaskMeasurement(label, getLongest('pageTime')), note: `processor time${frameNote}` };
}

/** Drags the mouse from the left to the right end of `target`. This must change the text of `changingElement`. */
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
 * Resolves to a function that returns how many of the elements have been rendered again. React gives an element new
 * props whenever its component renders, even if nothing changes on the page.
 */
export async function watchRedraws(page: Page, selector: string): Promise<() => Promise<number>> {
  const { getReactProps } = functionSources;
  const selectorText = JSON.stringify(selector);
  /** The page keeps the elements and their present props in this variable. */
  const elementsVariable = `window[${selectorText}]`;
  const elementCount = await page.evaluate<number>(`{
    const elements = [...document.querySelectorAll(${selectorText})];
    ${elementsVariable} = elements.map(element => [element, ${getReactProps}(element)]);
    elements.length;
  }`);
  if (!elementCount) throw new Error(`no element matches ${selector}`);
  return () =>
    page.evaluate<number>(
      `${elementsVariable}.filter(([element, props]) => ${getReactProps}(element) !== props).length`,
    );
}

/**
 * Resolves to functions that read the browser's metrics of the page. `getMetrics` returns times as processor time in
 * seconds, so that other programs on this machine don't change them. `getHeapSize` returns bytes.
 */
export async function createMetricsReader(page: Page) {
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
