/** Measures the relay thermostat in a browser, with 10,000 cached samples and 500 periods. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { dragAcross, longestOwnTask, watchRedraws } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const mac = 'A4:C1:38:00:01:08';
const [samples, periods] = [10_000, 500];

export default async function bench(): Promise<Measure[]> {
  const { page, device } = await openDesk();
  const now = Math.floor(Date.now() / 1000);
  const logged = (length: number, fields: (n: number) => object) =>
    Array.from({ length }, (_, n) => ({ __time__: now - Math.round((600_000 / length) * (n + 1)), ...fields(n) }));
  const pages: Record<string, object[][]> = {
    WSD: [logged(samples, n => ({ wd: (21 + Math.sin(n / 900) + (n % 40) / 20).toFixed(1), wk: (n / 20) & 1 }))],
    YLT: [logged(periods, n => ({ bt: n % 3, rl: 20 }))],
  };
  await page.route('**/logstores/**', route => {
    const topic = new URL(route.request().url()).searchParams.get('topic')!;
    return route.fulfill({ json: pages[topic]?.shift() ?? [] });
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

  const drag = await longestOwnTask(page, `${samples} cached samples, a handle over the whole track`, () =>
    dragAcross(page.getByTestId('range-slider'), chart),
  );

  const redraws = await watchRedraws(page, '[data-testid=trend-chart], [data-testid=period]');
  await device(mac, { hold: true, reading: 31.5 });
  await page.getByTestId('reading').getByText('31.5').waitFor();
  const redrawn = await redraws();
  const drawn = await page.getByTestId('period').count();
  await closeDesks();

  return [
    drag,
    { what: 'chart and periods redrawn by a status report', value: redrawn, unit: '', aim: 0 },
    { what: `of ${periods} periods are drawn`, value: drawn, unit: '', aim: 50 },
  ];
}
