/** What the benchmarks measure in a page. */
import type { Locator, Page } from 'playwright-core';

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

export const longestTask = (what: string, value: number): Measure => ({
  what: `${what}: longest task`,
  value,
  unit: ' ms',
  aim: 50,
  note: value ? undefined : 'browsers count from 50 ms on',
});

/** From one end to the other. What `drawn` says halfway shows that the drag did something. */
export async function dragAcross(over: Locator, drawn: Locator): Promise<void> {
  const { mouse } = over.page();
  const { x, y, width, height } = (await over.boundingBox())!;
  const before = await drawn.textContent();
  await mouse.move(x + 7, y + height / 2);
  await mouse.down();
  await mouse.move(x + width / 2, y + height / 2, { steps: 60 });
  if ((await drawn.textContent()) === before) throw new Error('the drag changed nothing');
  await mouse.move(x + width - 7, y + height / 2, { steps: 60 });
  await mouse.up();
}

/**
 * Gives a function that tells how many of these elements have been drawn anew. React gives an element new properties
 * whenever its component has run, also where nothing changes on the page.
 */
export async function watchRedraws(page: Page, selector: string): Promise<() => Promise<number>> {
  const propsOf = `(element => element[Object.keys(element).find(key => key.startsWith('__reactProps$'))])`;
  const key = `window[${JSON.stringify(selector)}]`;
  const watched = await page.evaluate<number>(
    `(${key} = [...document.querySelectorAll(${JSON.stringify(selector)})].map(one => [one, ${propsOf}(one)])).length`,
  );
  if (!watched) throw new Error(`nothing is ${selector}`);
  return () => page.evaluate<number>(`${key}.filter(([one, props]) => ${propsOf}(one) !== props).length`);
}

/** The page's own counters. Their times are processor time, in seconds: what else runs on this machine doesn't count. */
export async function pageMetrics(page: Page) {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' });
  const metrics = async () => {
    const { metrics: values } = await browser.send('Performance.getMetrics');
    return Object.fromEntries(values.map(({ name, value }) => [name, value])) as Record<string, number>;
  };
  const heap = async () => {
    await browser.send('HeapProfiler.collectGarbage');
    return (await metrics()).JSHeapUsedSize!;
  };
  return { metrics, heap };
}
