/** Measures a screen in a browser after a day of one report a second, against one that has just been opened. */
import { readFile } from 'node:fs/promises';

import { closeDesks, openDesk } from '../e2e/desk.mts';
import { inPage } from '../src/testing/reactPrivates.ts';
import { longestTaskMeasure, pageMetrics, watchLongTasks } from './browserMeasure.mts';
import { type Measure, median } from './measure.mts';

export interface ReportingScreen {
  name: string;
  mac: string;
  /** The test id of a reading that follows the reports' first value, and its text for hundredths of a volt. */
  reading: string;
  formatReading(volts: number): string;
  createReport(volts: number, n: number): object;
  /** A statement that puts row `n` into `screen`, as a report would put it there. */
  addRowScript: string;
}

const rowCount = 86_400;
const [roundCount, reportCount] = [9, 20];

async function openDevice(subject: ReportingScreen) {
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
  const { getMetrics } = await pageMetrics(page);
  let volts = 1000;
  return {
    page,
    /** ms of the main thread for each report, from its arrival to the drawn page. */
    async measureReportCost() {
      const before = await getMetrics();
      for (let n = 0; n < reportCount; n++) {
        const text = JSON.stringify({ MAC: mac, ...subject.createReport((volts += 10), n), ERR: 0 });
        await device(mac, { publish: { topic: `PROWT${mac}`, text } });
        await page.waitForFunction(
          `document.querySelector('[data-testid=${reading}]').textContent.includes('${subject.formatReading(volts)}')`,
        );
      }
      return (1000 * ((await getMetrics()).TaskDuration! - before.TaskDuration!)) / reportCount;
    },
  };
}

export async function dayOfReports(subject: ReportingScreen): Promise<Measure[]> {
  const [freshScreen, filledScreen] = [await openDevice(subject), await openDevice(subject)];
  await filledScreen.page.evaluate(`{
    const reading = document.querySelector('[data-testid=${subject.reading}]');
    const screen = ${inPage.propAbove}(reading, 'screen');
    for (let n = 0; n < ${rowCount}; n++) ${subject.addRowScript};
  }`);
  const costs: [fresh: number, old: number][] = [];
  // The first rounds only warm the engine up.
  for (let round = -2; round < roundCount; round++) {
    const pair: [number, number] = [await freshScreen.measureReportCost(), await filledScreen.measureReportCost()];
    if (round >= 0) costs.push(pair);
  }

  const getLongestTask = await watchLongTasks(filledScreen.page);
  const [download] = await Promise.all([
    filledScreen.page.waitForEvent('download'),
    filledScreen.page.getByRole('button', { name: 'Export' }).click(),
  ]);
  const task = await getLongestTask();
  const lineCount = (await readFile(await download.path(), 'utf8')).split('\r\n').length;
  if (lineCount < rowCount) throw new Error(`the export has only ${lineCount} lines`);
  await closeDesks();

  return [
    {
      label: `${subject.name}'s report with ${rowCount} rows collected against one on a fresh screen`,
      value: median(costs.map(([first, later]) => later / first)),
      unit: ' times',
      target: 1.2,
      note: `${median(costs.map(([, later]) => later)).toFixed(1)} ms`,
    },
    longestTaskMeasure(`${subject.name}'s export of ${rowCount} rows`, task),
  ];
}
