/** Measures the multi-channel screen in a browser: eight channels, each with a countdown, under ten reports a second. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { inPage } from '../../src/testing/reactPrivates.ts';
import { longestTask, watchLongTasks } from '../browserMeasure.mts';
import type { Measure } from '../measure.mts';

const mac = 'A4:C1:38:00:04:02';
const channels = [0, 1, 2, 3, 4, 5, 6, 7];
const seconds = 10;

/** Every other channel runs a loop timer, the rest a program. */
function channel(ch: number, reading: number, left: number, cycles: number) {
  const pair = [1, 10];
  const lop = [[pair, pair], ch % 2 ? ['ON', left, cycles] : []];
  const ai = [[pair, pair, pair], ch % 2 ? [] : [0, 'P1', left, cycles, 20, 25, 0, 0, 1]];
  return [reading, 'C', 1, ch % 2 ? 1 : 2, 20, 25, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 10, { lop, ai }];
}

export default async function bench(): Promise<Measure[]> {
  const { page, device } = await openDesk({ height: 2400 });
  await page.getByText('Greenhouse', { exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click({ position: { x: 30, y: 20 } });
  await page.getByTestId('channel-8').waitFor();
  await page.setViewportSize({ width: 390, height: 844 });
  await device(mac, { silent: true });
  const report = (param: unknown[]) =>
    device(mac, {
      publish: { topic: `PROWT${mac}`, text: JSON.stringify({ method: 'front', info: [1, 0, 0], param }) },
    });
  const steady = channels.map(ch => channel(ch, 20, 9000, 1));
  await report(steady);
  await page.getByTestId('channel-8').getByRole('timer').waitFor();
  await page.waitForTimeout(1000);

  // React gives an element new properties whenever its component has run, also where nothing changes on the page.
  const remember = (elements: string) =>
    page.evaluate(`void (window.before = [...document.querySelectorAll('${elements}')]
      .map(element => [element, ${inPage.propsOf}(element)]))`);
  const redrawnOutside = (parts: string) =>
    page.evaluate<number>(
      `before.filter(([element, props]) => ${inPage.propsOf}(element) !== props && !element.closest('${parts}')).length`,
    );
  await remember('[data-testid=multi-channel] *');
  await page.waitForTimeout(2000);
  const byTicks = await redrawnOutside('[role=timer]');
  if (!(await redrawnOutside('nothing'))) throw new Error('no countdown ticked');
  await report(steady.with(2, channel(2, 31.5, 500, 2)));
  await page.getByTestId('overview-3').getByText('31.').waitFor();
  const byReport = await redrawnOutside('[role=timer], [data-testid=channel-3], [data-testid=overview-3]');

  const longest = await watchLongTasks(page);
  const start = Date.now();
  for (let n = 1; n <= seconds * 10; n++) {
    await report(channels.map(ch => channel(ch, (200 + n + ch) / 10, 9000 - n, n)));
    await new Promise(resolve => setTimeout(resolve, start + n * 100 - Date.now()));
  }
  await page
    .getByTestId('channel-8')
    .getByText(`Cycle: ${seconds * 10}`)
    .waitFor();
  const task = await longest();

  await device(mac, { silent: false });
  await page.getByTestId('channel-1').getByRole('button', { name: 'Basil' }).click();
  const own = page.getByTestId('regulator');
  await own.getByRole('radio', { name: '24h' }).waitFor({ timeout: 60_000 });
  await page.waitForTimeout(500);
  await remember('[data-testid=line-chart], [data-testid=range-slider]');
  await device(mac, { channel: { number: 1, reading: 45.5 } });
  await own.getByTestId('reading').getByText('45.').waitFor();
  const ofChart = await redrawnOutside('nothing');
  await closeDesks();
  return [
    longestTask('8 channels, all changed by 10 reports a second', task),
    { what: 'elements redrawn by a tick, besides its text', value: byTicks, unit: '', aim: 0 },
    { what: 'elements redrawn by a report, outside the changed channel', value: byReport, unit: '', aim: 0 },
    { what: 'chart and slider of a channel redrawn by a report', value: ofChart, unit: '', aim: 0 },
  ];
}
