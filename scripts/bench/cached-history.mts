/**
 * Measures a relay thermostat's screen in a browser, with 10,000 stored temperatures and 500 periods in its timeline.
 */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { dragAcross, measureLongestTask, watchRedraws } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const mac = 'A4:C1:38:00:01:08';
const [sampleCount, periodCount] = [10_000, 500];

export default async function bench(): Promise<Measurement[]> {
  const { page, changeDevice } = await openApp();
  const now = Math.floor(Date.now() / 1000);
  const createLogPage = (length: number, fields: (n: number) => object) =>
    Array.from({ length }, (_, n) => ({ __time__: now - Math.round((600_000 / length) * (n + 1)), ...fields(n) }));
  const pagesByTopic: Record<string, object[][]> = {
    WSD: [
      createLogPage(sampleCount, n => ({ wd: (21 + Math.sin(n / 900) + (n % 40) / 20).toFixed(1), wk: (n / 20) & 1 })),
    ],
    YLT: [createLogPage(periodCount, n => ({ bt: n % 3, rl: 20 }))],
  };
  await page.route('**/logstores/**', route => {
    const topic = new URL(route.request().url()).searchParams.get('topic')!;
    return route.fulfill({ json: pagesByTopic[topic]?.shift() ?? [] });
  });
  await page.getByRole('tab', { name: 'Greenhouse' }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const chart = page.frameLocator('iframe').locator('svg');
  await chart
    .getByText(/^\d{4}\//)
    .first()
    .waitFor({ timeout: 60_000 });
  await page.getByTestId('period').first().waitFor();
  await page.waitForTimeout(1000);

  const dragMeasurement = await measureLongestTask(
    page,
    `${sampleCount} cached samples, a handle over the whole track`,
    () => dragAcross(page.getByTestId('range-slider'), chart),
  );

  const countRedraws = await watchRedraws(page, '[data-testid=trend-chart], [data-testid=period]');
  await changeDevice(mac, { hold: true, reading: 31.5 });
  await page.getByTestId('reading').getByText('31.5').waitFor();
  const redrawCount = await countRedraws();
  const drawnPeriodCount = await page.getByTestId('period').count();
  await closeApps();

  return [
    dragMeasurement,
    { label: 'chart and periods redrawn by a status report', value: redrawCount, unit: '', target: 0 },
    { label: `of ${periodCount} periods are drawn`, value: drawnPeriodCount, unit: '', target: 50 },
  ];
}
