/** Measures the device list in a browser, with a category of 500 devices that all send a report every second. */
import { connectAsync } from 'mqtt';

import { closeApps, openApp, waitFor } from '../../e2e/openApp.mts';
import { longestTaskMeasurement, createMetricsReader, watchLongTasks } from '../browserMeasurements.mts';
import { type Measurement, median } from '../measurement.mts';

const deviceCount = 500;
const seconds = 20;
const tapCount = 21;

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

export default async function bench(): Promise<Measurement[]> {
  const { page, url, getLog, clearLog, ...app } = await openApp({ load: deviceCount });
  const manyDevices = (await app.getDevices()).slice(-deviceCount);
  await page.getByRole('tab', { selected: true, name: 'Home' }).waitFor();
  const names = await page.getByRole('tablist').first().getByRole('tab').allTextContents();
  await page.getByRole('tab', { name: names.at(-2)! }).click();
  await page.getByTestId(`toggle-${manyDevices[0]!.mac}`).waitFor();
  const broker = await connectAsync(`${url.replace('http', 'ws')}/mqtt`, { protocolVersion: 4 });
  // Wait until all devices have replied to the app's first queries.
  await wait(8000);

  const { getMetrics, getHeapSize } = await createMetricsReader(page);
  await page.evaluate(`Object.assign(window, { taps: [] });
    addEventListener('click', event => taps.push(performance.timeOrigin + event.timeStamp), true)`);

  const abortController = new AbortController();
  const sendReportsUntilAborted = async () => {
    for (let second = 0; !abortController.signal.aborted; second++) {
      const nextReportTime = Date.now() + 1000;
      const state = second % 2 ? 'open' : 'close';
      for (const { mac } of manyDevices)
        broker.publish(`returnnowstatus${mac}`, `{"MAC":"${mac}","switch":"${state}"}`, { qos: 1 });
      await wait(nextReportTime - Date.now());
    }
  };
  const reporting = sendReportsUntilAborted();
  await wait(2000);
  const heapBefore = await getHeapSize();
  const getLongestTask = await watchLongTasks(page);
  const metricsBefore = await getMetrics();
  await wait(seconds * 1000);
  const metricsAfter = await getMetrics();
  const longest = await getLongestTask();
  const heapAfter = await getHeapSize();

  await clearLog();
  for (let tap = 0; tap < tapCount; tap++) {
    // Hold the button for 60 ms, like a finger.
    await page.getByTestId(`toggle-${manyDevices[tap % 4]!.mac}`).click({ delay: 60 });
    await wait(150 + (tap % 5) * 40);
  }
  const tapTimes = await page.evaluate<number[]>('taps');
  const getCommands = () =>
    getLog().then(entries => entries.filter(({ topic }) => topic?.startsWith('ServerProducerToClient')));
  // Some taps cause no command: these relays also switch by themselves, and a switch that has just changed ignores
  // taps.
  await waitFor(async () => {
    if ((await getCommands()).length < tapCount / 2) throw new Error('commands are missing');
  });
  await wait(500);
  const commands = await getCommands();
  abortController.abort();
  await reporting;
  await broker.endAsync();
  await closeApps();

  const busyTime = metricsAfter.TaskDuration! - metricsBefore.TaskDuration!;
  const totalTime = metricsAfter.Timestamp! - metricsBefore.Timestamp!;
  const scenario = `${deviceCount} devices, each with a report a second`;
  return [
    {
      label: `${scenario}: main thread busy`,
      value: (100 * busyTime) / totalTime,
      unit: ' %',
      target: 10,
    },
    longestTaskMeasurement(scenario, longest),
    {
      label: `${scenario}: memory after ${seconds} s against before`,
      value: heapAfter / heapBefore,
      unit: ' times',
      target: 1.1,
      note: `${(heapAfter / 1e6).toFixed(1)} MB`,
    },
    {
      label: `${scenario}: from a tap to the command at the broker`,
      value: median(commands.map(({ at }) => at - tapTimes.findLast(tap => tap <= at)!)),
      unit: ' ms',
      target: 3,
    },
  ];
}
