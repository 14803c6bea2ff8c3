/** What the benchmarks measure in a page. */
import type { Page } from 'playwright-core';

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
