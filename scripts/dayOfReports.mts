/** Measures a screen in a browser after a day of one report a second, against one that has just been opened. */
import { readFile } from 'node:fs/promises';

import { closeDesks, openDesk } from '../e2e/desk.mts';
import { inPage } from '../src/testing/reactPrivates.ts';
import { longestTask, pageMetrics, watchLongTasks } from './browserMeasure.mts';
import { type Measure, median } from './measure.mts';

export interface Collecting {
  name: string;
  mac: string;
  /** The test id of a reading that follows the reports' first value, and its text for hundredths of a volt. */
  reading: string;
  textOf(volts: number): string;
  report(volts: number, n: number): object;
  /** A statement that puts row `n` into `screen`, as a report would put it there. */
  addRow: string;
}

const rows = 86_400;
const [rounds, reports] = [9, 20];

async function atDevice(subject: Collecting) {
  const { mac, reading } = subject;
  const { page, device, phone } = await openDesk();
  await phone({ lan: { devices: [] } });
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await page.getByTestId(`tile-${mac}`).click({ position: { x: 20, y: 15 } });
  await page
    .getByTestId(reading)
    .getByText(/\d\.\d/)
    .last()
    .waitFor();
  await device(mac, { silent: true });
  const { metrics } = await pageMetrics(page);
  let volts = 1000;
  return {
    page,
    /** ms of the main thread for each report, from its arrival to the drawn page. */
    async reportCost() {
      const before = await metrics();
      for (let n = 0; n < reports; n++) {
        const text = JSON.stringify({ MAC: mac, ...subject.report((volts += 10), n), ERR: 0 });
        await device(mac, { publish: { topic: `PROWT${mac}`, text } });
        await page.waitForFunction(
          `document.querySelector('[data-testid=${reading}]').textContent.includes('${subject.textOf(volts)}')`,
        );
      }
      return (1000 * ((await metrics()).TaskDuration! - before.TaskDuration!)) / reports;
    },
  };
}

export async function dayOfReports(subject: Collecting): Promise<Measure[]> {
  const [fresh, old] = [await atDevice(subject), await atDevice(subject)];
  await old.page.evaluate(`{
    const reading = document.querySelector('[data-testid=${subject.reading}]');
    const screen = ${inPage.propAbove}(reading, 'screen');
    for (let n = 0; n < ${rows}; n++) ${subject.addRow};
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
      what: `${subject.name}'s report with ${rows} rows collected against one on a fresh screen`,
      value: median(costs.map(([first, later]) => later / first)),
      unit: ' times',
      aim: 1.2,
      note: `${median(costs.map(([, later]) => later)).toFixed(1)} ms`,
    },
    longestTask(`${subject.name}'s export of ${rows} rows`, task),
  ];
}
