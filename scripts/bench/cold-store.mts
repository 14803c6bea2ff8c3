/** Measures a cold store's screen in a browser, with 10,000 stored temperatures. */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { dragAcross, measureLongestTask, watchRedraws } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const mac = 'A4:C1:38:00:00:21';
const sampleCount = 10_000;

export default async function bench(): Promise<Measurement[]> {
  const { page, changeDevice } = await openApp({ height: 1200 });
  const now = Math.floor(Date.now() / 1000);
  const pages = [
    Array.from({ length: sampleCount }, (_, n) => ({
      __time__: now - 25 * (n + 1),
      wd: (-18 + Math.sin(n / 900) + (n % 40) / 20).toFixed(1),
    })),
  ];
  await page.route('**/logstores/**', route => route.fulfill({ json: pages.shift() ?? [] }));
  await page.getByRole('tab', { name: 'Greenhouse' }).click();
  const chart = page.frameLocator('iframe').locator('svg');
  async function openScreen() {
    await page.getByTestId(`tile-${mac}`).click();
    await chart
      .getByText(/^\d+\/\d+ /)
      .first()
      .waitFor({ timeout: 60_000 });
    await page.waitForTimeout(1000);
  }
  // The first visit stores the temperatures.
  await openScreen();
  const openingMeasurements: Measurement[] = [];
  // Reload the app before each measurement, because the first opening after a start is the slowest.
  while (openingMeasurements.length < 5) {
    await page.reload();
    await page.getByRole('tab', { name: 'Greenhouse' }).click();
    await page.getByTestId(`tile-${mac}`).scrollIntoViewIfNeeded();
    await page.waitForTimeout(1000);
    openingMeasurements.push(
      await measureLongestTask(page, `a cold store with ${sampleCount} cached samples opens`, openScreen),
    );
  }
  const medianOpening = openingMeasurements.toSorted((one, other) => one.value - other.value)[2]!;
  const dragMeasurement = await measureLongestTask(page, 'its handle over the whole track', () =>
    dragAcross(page.getByTestId('range-slider'), chart),
  );

  const countChartRedraws = await watchRedraws(page, '[data-testid=trend-chart], [data-testid=range-slider]');
  await changeDevice(mac, { reading: -11.5 });
  await page.getByTestId('storeTemperature').getByText('-11.5').waitFor();
  const chartRedraws = await countChartRedraws();

  await changeDevice(mac, { silent: true });
  await changeDevice(mac, { publish: { topic: `PROWT${mac}`, text: JSON.stringify({ param: Array(26).fill(0) }) } });
  await page.getByTestId('run-state').getByText('待机').waitFor();
  const countButtonRedraws = await watchRedraws(
    page,
    '[role=radio][aria-checked=true], [role=radio][aria-checked=true] *',
  );
  const countAllRedraws = await watchRedraws(page, '[data-testid=cold-store] *');
  await page.waitForTimeout(2500);
  const [buttonRedraws, allRedraws] = await Promise.all([countButtonRedraws(), countAllRedraws()]);
  if (!buttonRedraws) throw new Error('no button blinks');
  await closeApps();

  return [
    medianOpening,
    dragMeasurement,
    { label: 'its chart and slider redrawn by a status', value: chartRedraws, unit: '', target: 0 },
    {
      label: 'elements beside its two buttons redrawn by the blink',
      value: allRedraws - buttonRedraws,
      unit: '',
      target: 0,
    },
  ];
}
