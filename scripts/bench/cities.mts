/** Measures how fast the city picker reacts to typing. Each key searches the cities of the whole world. */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { longestTaskMeasurement, createMetricsReader, watchLongTasks } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

/** The query of only spaces matches all cities. */
const queries = ['   ', 'san francisco', 'a', '中国'];

export default async function bench(): Promise<Measurement[]> {
  const { page, openRoute } = await openApp();
  await openRoute('SheBeiCaoZuoIndexWeatherLocationScreen', {
    params: { shebeiValue: { macAddress: 'A4:C1:38:00:00:0C' } },
  });
  const field = page.getByRole('textbox', { name: 'Search region' });
  await field.click();
  const { getMetrics } = await createMetricsReader(page);
  const getLongestTask = await watchLongTasks(page);
  let maxCost = 0;
  for (const query of queries) {
    await field.click();
    for (const key of query) {
      const before = await getMetrics();
      await page.keyboard.type(key);
      // The list renders its rows in several batches.
      await page.waitForTimeout(300);
      maxCost = Math.max(maxCost, (await getMetrics()).TaskDuration! - before.TaskDuration!);
    }
    await page.getByTestId('city').first().waitFor();
    await page.getByRole('button', { name: 'clear' }).click();
  }
  const measurements = [
    longestTaskMeasurement('typing in the city picker', await getLongestTask()),
    {
      label: 'typing in the city picker: all tasks of the slowest key',
      value: maxCost * 1000,
      unit: ' ms',
      target: 100,
    },
  ];
  await closeApps();
  return measurements;
}
