/** Measures a cold store's page in a browser, opened on 10,000 cached samples. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { dragAcross, longestOwnTask, watchRedraws } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const mac = 'A4:C1:38:00:00:21';
const samples = 10_000;

export default async function bench(): Promise<Measure[]> {
  const { page, device } = await openDesk({ height: 1200 });
  const now = Math.floor(Date.now() / 1000);
  const pages = [
    Array.from({ length: samples }, (_, n) => ({
      __time__: now - 25 * (n + 1),
      wd: (-18 + Math.sin(n / 900) + (n % 40) / 20).toFixed(1),
    })),
  ];
  await page.route('**/logstores/**', route => route.fulfill({ json: pages.shift() ?? [] }));
  await page.getByRole('tab', { name: 'Greenhouse' }).click();
  const chart = page.frameLocator('iframe').locator('svg');
  async function enter() {
    await page.getByTestId(`tile-${mac}`).click();
    await chart
      .getByText(/^\d+\/\d+ /)
      .first()
      .waitFor({ timeout: 60_000 });
    await page.waitForTimeout(1000);
  }
  // The first visit fills the cache.
  await enter();
  const openings: Measure[] = [];
  // Each after a new start, when the navigator's code and the screen's have not run yet.
  while (openings.length < 5) {
    await page.reload();
    await page.getByRole('tab', { name: 'Greenhouse' }).click();
    await page.getByTestId(`tile-${mac}`).scrollIntoViewIfNeeded();
    await page.waitForTimeout(1000);
    openings.push(await longestOwnTask(page, `a cold store with ${samples} cached samples opens`, enter));
  }
  const opening = openings.toSorted((one, other) => one.value - other.value)[2]!;
  const drag = await longestOwnTask(page, 'its handle over the whole track', () =>
    dragAcross(page.getByTestId('range-slider'), chart),
  );

  const charts = await watchRedraws(page, '[data-testid=trend-chart], [data-testid=range-slider]');
  await device(mac, { reading: -11.5 });
  await page.getByTestId('storeTemperature').getByText('-11.5').waitFor();
  const byStatus = await charts();

  await device(mac, { silent: true });
  await device(mac, { publish: { topic: `PROWT${mac}`, text: JSON.stringify({ param: Array(26).fill(0) }) } });
  await page.getByTestId('run-state').getByText('待机').waitFor();
  const buttons = await watchRedraws(page, '[role=radio][aria-checked=true], [role=radio][aria-checked=true] *');
  const all = await watchRedraws(page, '[data-testid=cold-store] *');
  await page.waitForTimeout(2500);
  const [blinked, redrawn] = await Promise.all([buttons(), all()]);
  if (!blinked) throw new Error('nothing blinks');
  await closeDesks();

  return [
    opening,
    drag,
    { what: 'its chart and slider redrawn by a status', value: byStatus, unit: '', aim: 0 },
    { what: 'elements beside its two buttons redrawn by the blink', value: redrawn - blinked, unit: '', aim: 0 },
  ];
}
