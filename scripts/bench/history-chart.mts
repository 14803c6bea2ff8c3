/** Measures a thermostat's chart in a browser, with 72 hours held at one sample every 5 seconds. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { dragAcross, longestTask, watchLongTasks, watchRedraws } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const mac = 'A4:C1:38:00:00:05';
const samples = (72 * 3600) / 5;

export default async function bench(): Promise<Measure[]> {
  const { page, device } = await openDesk();
  const now = Math.floor(Date.now() / 1000);
  // Noise, so that the thinning keeps two samples of every bucket.
  const records = Array.from({ length: samples }, (_, n) => ({
    __time__: now - 5 * (samples - n),
    wd: (21 + 3 * Math.sin(n / 3000) + ((n * 7) % 11) / 10).toFixed(1),
  }));
  const pages = [records];
  await page.route('**/logstores/**', route => route.fulfill({ json: pages.shift() ?? [] }));
  await page.getByTestId(`tile-${mac}`).click();
  const [chart, slider] = [page.getByTestId('line-chart'), page.getByTestId('range-slider')];
  await chart.getByText(/^avg /).last().waitFor({ timeout: 60_000 });
  await page.getByTestId('loading').waitFor({ state: 'detached' });
  await page.waitForTimeout(1000);

  const longest = await watchLongTasks(page);
  async function drag(over: typeof chart) {
    await longest();
    await dragAcross(over, chart);
    return longest();
  }
  const probe = await drag(chart);
  const handle = await drag(slider);
  await page.getByRole('button', { name: 'Restore' }).click();

  const redraws = await watchRedraws(page, '[data-testid=line-chart], [data-testid=range-slider]');
  await device(mac, { hold: true, reading: 31.5 });
  await page.getByTestId('reading').getByText('31.5').waitFor();
  const redrawn = await redraws();
  await closeDesks();

  const task = (what: string, value: number) => longestTask(`${samples} samples, ${what}`, value);
  return [
    task('a handle over the whole track', handle),
    task('the probe over the chart', probe),
    { what: 'chart and slider redrawn by a status report', value: redrawn, unit: '', aim: 0 },
  ];
}
