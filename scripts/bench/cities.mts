/** Measures typing in the city picker, where each key searches the whole world. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { longestTask, pageMetrics, watchLongTasks } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

/** Blanks list the whole table. */
const queries = ['   ', 'san francisco', 'a', '中国'];

export default async function bench(): Promise<Measure[]> {
  const { page, open } = await openDesk();
  await open('SheBeiCaoZuoIndexWeatherLocationScreen', {
    params: { shebeiValue: { macAddress: 'A4:C1:38:00:00:0C' } },
  });
  const field = page.getByRole('textbox', { name: 'Search region' });
  await field.click();
  const { metrics } = await pageMetrics(page);
  const longest = await watchLongTasks(page);
  let dearest = 0;
  for (const query of queries) {
    await field.click();
    for (const key of query) {
      const before = await metrics();
      await page.keyboard.type(key);
      // The list draws its further rows in batches.
      await page.waitForTimeout(300);
      dearest = Math.max(dearest, (await metrics()).TaskDuration! - before.TaskDuration!);
    }
    await page.getByTestId('city').first().waitFor();
    await page.getByRole('button', { name: 'clear' }).click();
  }
  const measures = [
    longestTask('typing in the city picker', await longest()),
    { what: 'typing in the city picker: all tasks of the dearest key', value: dearest * 1000, unit: ' ms', aim: 100 },
  ];
  await closeDesks();
  return measures;
}
