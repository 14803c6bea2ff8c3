/** Measures the export of 20,000 logged samples in a browser. */
import { readFile } from 'node:fs/promises';

import { closeApps, openApp } from '../../e2e/openApp.mts';
import { functionSources } from '../../src/testing/reactInternals.ts';
import { longestTaskMeasurement, watchLongTasks } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const rowCount = 20_000;

export default async function bench(): Promise<Measurement[]> {
  // The export contains only the samples since midnight. So choose a time zone where it is evening.
  const eveningHour = 20;
  // From -12 to 11.
  const hoursAheadOfUtc = ((eveningHour + 12 - new Date().getUTCHours()) % 24) - 12;
  // In these names, the sign is reversed: "Etc/GMT-3" is three hours ahead.
  const sign = hoursAheadOfUtc > 0 ? '-' : '+';
  const { page, openRoute } = await openApp({ timezone: `Etc/GMT${sign}${Math.abs(hoursAheadOfUtc)}` });
  const now = Math.floor(Date.now() / 1000);
  const records = Array.from({ length: rowCount }, (_, n) => ({
    __time__: now - n,
    wd: (20 + (n % 50) / 10).toFixed(1),
  }));
  await page.route('**/logstores/**', route => {
    const query = new URL(route.request().url()).searchParams;
    const offset = Number(query.get('offset'));
    return route.fulfill({ json: records.slice(offset, offset + Number(query.get('line'))) });
  });
  await openRoute('SheBeiCaoZuoWenDu01RiZhiScreen', {
    macAddress: 'A4:C1:38:00:00:05',
    nickName: 'Shed',
    wenDuDanWei: 'C',
  });
  await page
    .getByTestId('chart')
    .frameLocator('iframe')
    .getByText(/:\d\d$/)
    .first()
    .waitFor();
  await page.waitForTimeout(1000);

  // React gives an element new props whenever its component renders, even if nothing changes on the page.
  const elementPropsScript = `[...document.querySelectorAll('[data-testid=chart], [data-testid=row]')]
    .map(${functionSources.getReactProps})`;
  const elementCount = await page.evaluate<number>(`(window.before = ${elementPropsScript}).length`);
  if (elementCount < 21) throw new Error('the chart or the rows are missing');
  const getLongestTask = await watchLongTasks(page);
  const download = page.waitForEvent('download', { timeout: 120_000 });
  await page.getByRole('button', { name: 'Data export' }).click();
  const text = await readFile(await (await download).path(), 'utf8');
  if (text.split('\r\n').length !== rowCount + 3) throw new Error('the file is incomplete');
  const task = await getLongestTask();
  const redrawCount = await page.evaluate<number>(
    `${elementPropsScript}.filter((props, n) => props !== before[n]).length`,
  );
  await closeApps();

  return [
    longestTaskMeasurement(`an export of ${rowCount} rows`, task),
    { label: 'chart and rows redrawn by its progress', value: redrawCount, unit: '', target: 0 },
  ];
}
