/** Measures a thermostat's chart in a browser, with one sample every 5 seconds for 72 hours. */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { dragAcross, longestTaskMeasurement, watchLongTasks, watchRedraws } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const mac = 'A4:C1:38:00:00:05';
const sampleCount = (72 * 3600) / 5;

export default async function bench(): Promise<Measurement[]> {
  const { page, changeDevice } = await openApp();
  const now = Math.floor(Date.now() / 1000);
  // The chart keeps only the lowest and the highest sample of every 20 seconds. The noise makes these two different
  // samples.
  const records = Array.from({ length: sampleCount }, (_, n) => ({
    __time__: now - 5 * (sampleCount - n),
    wd: (21 + 3 * Math.sin(n / 3000) + ((n * 7) % 11) / 10).toFixed(1),
  }));
  const pages = [records];
  await page.route('**/logstores/**', route => route.fulfill({ json: pages.shift() ?? [] }));
  await page.getByTestId(`tile-${mac}`).click();
  const [chart, slider] = [page.getByTestId('line-chart'), page.getByTestId('range-slider')];
  await chart.getByText(/^avg /).last().waitFor({ timeout: 60_000 });
  await page.getByTestId('loading').waitFor({ state: 'detached' });
  await page.waitForTimeout(1000);

  const getLongestTask = await watchLongTasks(page);
  async function measureDrag(target: typeof chart) {
    await getLongestTask();
    await dragAcross(target, chart);
    return getLongestTask();
  }
  const probeTask = await measureDrag(chart);
  const handleTask = await measureDrag(slider);
  await page.getByRole('button', { name: 'Restore' }).click();

  const countRedraws = await watchRedraws(page, '[data-testid=line-chart], [data-testid=range-slider]');
  await changeDevice(mac, { hold: true, reading: 31.5 });
  await page.getByTestId('reading').getByText('31.5').waitFor();
  const redrawCount = await countRedraws();
  await closeApps();

  const createSampleMeasurement = (label: string, value: number) =>
    longestTaskMeasurement(`${sampleCount} samples, ${label}`, value);
  return [
    createSampleMeasurement('a handle over the whole track', handleTask),
    createSampleMeasurement('the probe over the chart', probeTask),
    { label: 'chart and slider redrawn by a status report', value: redrawCount, unit: '', target: 0 },
  ];
}
