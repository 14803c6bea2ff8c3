/** Measures a supply's screen in a browser after a day of one report a second, against one that has just been opened. */
import { readFile } from 'node:fs/promises';

import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { longestTask, pageMetrics, watchLongTasks } from '../browserMeasure.mts';
import { type Measure, median } from '../measure.mts';

const mac = 'A4:C1:38:00:02:54';
const rows = 86_400;
const [rounds, reports] = [9, 20];

async function atSupply() {
  const { page, device } = await openDesk();
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await page.getByTestId(`tile-${mac}`).click({ position: { x: 20, y: 15 } });
  await page.getByTestId('V-SET').getByText('3.30').waitFor();
  await device(mac, { silent: true });
  const { metrics } = await pageMetrics(page);
  let volts = 1000;
  return {
    page,
    /** ms of the main thread for each report, from its arrival to the drawn page. */
    async reportCost() {
      const before = await metrics();
      for (let n = 0; n < reports; n++) {
        const param = Object.assign(Array<number>(41).fill(1), [++volts, 500 + n, 600 + n], { 23: 3000 });
        const text = JSON.stringify({ MAC: mac, method: 'pw_return', param, ERR: 0 });
        await device(mac, { publish: { topic: `PROWT${mac}`, text } });
        await page.waitForFunction(
          `document.querySelector('[data-testid=voltage]').textContent.endsWith('${(volts / 100).toFixed(2)}V')`,
        );
      }
      return (1000 * ((await metrics()).TaskDuration! - before.TaskDuration!)) / reports;
    },
  };
}

export default async function bench(): Promise<Measure[]> {
  const [fresh, old] = [await atSupply(), await atSupply()];
  // The day's rows go straight into the screen's recording, each as a report would put it there.
  await old.page.evaluate(`{
    const panel = document.querySelector('[data-testid=voltage]');
    let drawn = panel[Object.keys(panel).find(key => key.startsWith('__reactFiber$'))];
    while (!drawn.memoizedProps?.screen) drawn = drawn.return;
    for (let n = 0; n < ${rows}; n++)
      drawn.memoizedProps.screen.recording.add({ voltage: n % 3000, current: n % 5000, power: n, input: 3600 }, 1);
  }`);
  const costs: [fresh: number, old: number][] = [];
  // The first rounds only warm the engine up.
  for (let round = -2; round < rounds; round++) {
    const pair: [number, number] = [await fresh.reportCost(), await old.reportCost()];
    if (round >= 0) costs.push(pair);
  }

  const longest = await watchLongTasks(old.page);
  const [download] = await Promise.all([
    old.page.waitForEvent('download'),
    old.page.getByRole('button', { name: 'Export' }).click(),
  ]);
  const task = await longest();
  const lines = (await readFile(await download.path(), 'utf8')).split('\r\n').length;
  if (lines < rows) throw new Error(`the export has only ${lines} lines`);
  await closeDesks();

  return [
    {
      what: `a supply's report with ${rows} rows collected against one on a fresh screen`,
      value: median(costs.map(([first, later]) => later / first)),
      unit: ' times',
      aim: 1.2,
      note: `${median(costs.map(([, later]) => later)).toFixed(1)} ms`,
    },
    longestTask(`the export of ${rows} rows`, task),
  ];
}
