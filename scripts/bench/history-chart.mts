/** Measures a thermostat's chart in a browser, with 72 hours held at one sample every 5 seconds. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { longestTask, watchLongTasks } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const mac = 'A4:C1:38:00:00:05';
const samples = (72 * 3600) / 5;
const moves = 120;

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
  await chart.getByText(/^avg /).waitFor({ timeout: 60_000 });
  await page.getByTestId('loading').waitFor({ state: 'detached' });
  await page.waitForTimeout(1000);

  const longest = await watchLongTasks(page);
  /** The longest task of a drag from one end to the other. What was drawn halfway shows that the drag did something. */
  async function drag(over: typeof chart) {
    const { x, y, width, height } = (await over.boundingBox())!;
    const before = await chart.textContent();
    await longest();
    await page.mouse.move(x + 7, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2, y + height / 2, { steps: moves / 2 });
    if ((await chart.textContent()) === before) throw new Error('the drag changed nothing');
    await page.mouse.move(x + width - 7, y + height / 2, { steps: moves / 2 });
    await page.mouse.up();
    return longest();
  }
  const probe = await drag(chart);
  const handle = await drag(slider);
  await page.getByRole('button', { name: 'Restore' }).click();

  // React gives an element new properties whenever its component has run, also where nothing changes on the page.
  const drawnWith = `[...document.querySelectorAll('[data-testid=line-chart], [data-testid=range-slider]')]
    .map(element => element[Object.keys(element).find(key => key.startsWith('__reactProps$'))])`;
  await page.evaluate(`void (window.before = ${drawnWith})`);
  await device(mac, { hold: true, reading: 31.5 });
  await page.getByTestId('reading').getByText('31.5').waitFor();
  const redrawn = await page.evaluate<number>(`${drawnWith}.filter((props, n) => props !== before[n]).length`);
  await closeDesks();

  const task = (what: string, value: number) => longestTask(`${samples} samples, ${what}`, value);
  return [
    task('a handle over the whole track', handle),
    task('the probe over the chart', probe),
    { what: 'chart and slider redrawn by a status report', value: redrawn, unit: '', aim: 0 },
  ];
}
