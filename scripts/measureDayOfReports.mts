/**
 * Measures in a browser whether a screen stays fast after it has received one report per second for a day. The same
 * screen, newly opened, is the reference.
 */
import { readFile } from 'node:fs/promises';

import { closeApps, openApp } from '../e2e/openApp.mts';
import { functionSources } from '../src/testing/reactInternals.ts';
import { longestTaskMeasurement, createMetricsReader, watchLongTasks } from './browserMeasurements.mts';
import { type Measurement, median } from './measurement.mts';

/** A screen that shows and records a voltage. */
export interface ReportingScreen {
  name: string;
  mac: string;
  /** The test id of the element that shows the voltage. */
  reading: string;
  /** Returns the element's text for a voltage. */
  formatReading(centivolts: number): string;
  /** Creates a report with this voltage. `n` makes its other values different from those of the previous report. */
  createReport(centivolts: number, n: number): object;
  /** A statement that adds row `n` to the data of `screen`, as a report does. */
  addRowScript: string;
}

const rowCount = 86_400;
const [roundCount, reportCount] = [9, 20];

/** Opens the screen, and silences the device, so that only the benchmark's own reports arrive. */
async function openDevice(screen: ReportingScreen) {
  const { mac, reading } = screen;
  const { page, changeDevice, changePhone, openTile } = await openApp();
  await changePhone({ lan: { devices: [] } });
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await openTile(mac);
  await page
    .getByTestId(reading)
    .getByText(/\d\.\d/)
    .last()
    .waitFor();
  await changeDevice(mac, { silent: true });
  const { getMetrics } = await createMetricsReader(page);
  let centivolts = 1000;
  return {
    page,
    /** Resolves to the main thread's average time for a report, in ms, until the page shows its voltage. */
    async measureReportCost() {
      const before = await getMetrics();
      for (let n = 0; n < reportCount; n++) {
        centivolts += 10;
        const text = JSON.stringify({ MAC: mac, ...screen.createReport(centivolts, n), ERR: 0 });
        await changeDevice(mac, { publish: { topic: `PROWT${mac}`, text } });
        await page.waitForFunction(
          `document.querySelector('[data-testid=${reading}]').textContent.includes('${screen.formatReading(centivolts)}')`,
        );
      }
      const seconds = (await getMetrics()).TaskDuration! - before.TaskDuration!;
      return (1000 * seconds) / reportCount;
    },
  };
}

export async function measureDayOfReports(screen: ReportingScreen): Promise<Measurement[]> {
  const [freshScreen, filledScreen] = [await openDevice(screen), await openDevice(screen)];
  await filledScreen.page.evaluate(`{
    const reading = document.querySelector('[data-testid=${screen.reading}]');
    const screen = ${functionSources.findAncestorProp}(reading, 'screen');
    for (let n = 0; n < ${rowCount}; n++) ${screen.addRowScript};
  }`);
  const costs: [fresh: number, filled: number][] = [];
  // The first two rounds don't count, because the JavaScript engine is still compiling the code.
  for (let round = -2; round < roundCount; round++) {
    const freshCost = await freshScreen.measureReportCost();
    const filledCost = await filledScreen.measureReportCost();
    if (round >= 0) costs.push([freshCost, filledCost]);
  }

  const getLongestTask = await watchLongTasks(filledScreen.page);
  const [download] = await Promise.all([
    filledScreen.page.waitForEvent('download'),
    filledScreen.page.getByRole('button', { name: 'Export' }).click(),
  ]);
  const task = await getLongestTask();
  const lineCount = (await readFile(await download.path(), 'utf8')).split('\r\n').length;
  if (lineCount < rowCount) throw new Error(`the export has only ${lineCount} lines`);
  await closeApps();

  return [
    {
      label: `${screen.name}'s report with ${rowCount} rows collected against one on a fresh screen`,
      value: median(costs.map(([fresh, filled]) => filled / fresh)),
      unit: ' times',
      target: 1.2,
      note: `${median(costs.map(([, filled]) => filled)).toFixed(1)} ms`,
    },
    longestTaskMeasurement(`${screen.name}'s export of ${rowCount} rows`, task),
  ];
}
