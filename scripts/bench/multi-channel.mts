/**
 * Measures the screen of a multi-channel controller in a browser: eight channels with countdowns, and ten reports per
 * second.
 */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { functionSources } from '../../src/testing/reactInternals.ts';
import { longestTaskMeasurement, watchLongTasks } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const mac = 'A4:C1:38:00:04:02';
const channels = [0, 1, 2, 3, 4, 5, 6, 7];
const seconds = 10;

/** Returns a channel's part of a report. Every second channel runs a loop timer, the others a program. */
function createChannel(index: number, reading: number, remaining: number, cycles: number) {
  const pair = [1, 10];
  const lop = [[pair, pair], index % 2 ? ['ON', remaining, cycles] : []];
  const ai = [[pair, pair, pair], index % 2 ? [] : [0, 'P1', remaining, cycles, 20, 25, 0, 0, 1]];
  return [reading, 'C', 1, index % 2 ? 1 : 2, 20, 25, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 10, { lop, ai }];
}

export default async function bench(): Promise<Measurement[]> {
  const { page, changeDevice } = await openApp({ height: 2400 });
  await page.getByText('Greenhouse', { exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click({ position: { x: 30, y: 20 } });
  await page.getByTestId('channel-8').waitFor();
  await page.setViewportSize({ width: 390, height: 844 });
  await changeDevice(mac, { silent: true });
  const publishReport = (param: unknown[]) =>
    changeDevice(mac, {
      publish: { topic: `PROWT${mac}`, text: JSON.stringify({ method: 'front', info: [1, 0, 0], param }) },
    });
  const initialChannels = channels.map(index => createChannel(index, 20, 9000, 1));
  await publishReport(initialChannels);
  await page.getByTestId('channel-8').getByRole('timer').waitFor();
  await page.waitForTimeout(1000);

  /** Stores the elements and their present props in the page, for the next calls of `countRedrawsOutside`. */
  const rememberElements = (selector: string) =>
    page.evaluate(`void (window.before = [...document.querySelectorAll('${selector}')]
      .map(element => [element, ${functionSources.getReactProps}(element)]))`);
  /**
   * Counts the stored elements that have been rendered again and aren't inside an element that matches `selector`.
   * React gives an element new props whenever its component renders, even if nothing changes on the page.
   */
  const countRedrawsOutside = (selector: string) =>
    page.evaluate<number>(
      `before.filter(([element, props]) => ${functionSources.getReactProps}(element) !== props && !element.closest('${selector}')).length`,
    );
  await rememberElements('[data-testid=multi-channel] *');
  await page.waitForTimeout(2000);
  const tickRedraws = await countRedrawsOutside('[role=timer]');
  if (!(await countRedrawsOutside('nothing'))) throw new Error('no countdown ticked');
  await publishReport(initialChannels.with(2, createChannel(2, 31.5, 500, 2)));
  await page.getByTestId('overview-3').getByText('31.').waitFor();
  const reportRedraws = await countRedrawsOutside('[role=timer], [data-testid=channel-3], [data-testid=overview-3]');

  const getLongestTask = await watchLongTasks(page);
  const start = Date.now();
  for (let n = 1; n <= seconds * 10; n++) {
    await publishReport(channels.map(index => createChannel(index, (200 + n + index) / 10, 9000 - n, n)));
    await new Promise(resolve => setTimeout(resolve, start + n * 100 - Date.now()));
  }
  await page
    .getByTestId('channel-8')
    .getByText(`Cycle: ${seconds * 10}`)
    .waitFor();
  const task = await getLongestTask();

  await changeDevice(mac, { silent: false });
  await page.getByTestId('channel-1').getByRole('button', { name: 'Basil' }).click();
  const channelScreen = page.getByTestId('regulator');
  await channelScreen.getByRole('radio', { name: '24h' }).waitFor({ timeout: 60_000 });
  await page.waitForTimeout(500);
  await rememberElements('[data-testid=line-chart], [data-testid=range-slider]');
  await changeDevice(mac, { channel: { number: 1, reading: 45.5 } });
  await channelScreen.getByTestId('reading').getByText('45.').waitFor();
  const chartRedraws = await countRedrawsOutside('nothing');
  await closeApps();
  return [
    longestTaskMeasurement('8 channels, all changed by 10 reports a second', task),
    { label: 'elements redrawn by a tick, besides its text', value: tickRedraws, unit: '', target: 0 },
    { label: 'elements redrawn by a report, outside the changed channel', value: reportRedraws, unit: '', target: 0 },
    { label: 'chart and slider of a channel redrawn by a report', value: chartRedraws, unit: '', target: 0 },
  ];
}
