/** Measures the device list in a browser while a category of many devices talks, all of them every second. */
import { connectAsync } from 'mqtt';

import { closeDesks, openDesk, soon } from '../../e2e/desk.mts';
import { longestTask, pageMetrics, watchLongTasks } from '../browserMeasure.mts';
import { type Measure, median } from '../measure.mts';

const devices = 500;
const seconds = 20;
const taps = 21;

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

export default async function bench(): Promise<Measure[]> {
  const { page, url, log, clearLog, ...desk } = await openDesk({ load: devices });
  const many = (await desk.devices()).slice(-devices);
  await page.getByRole('tab', { selected: true, name: 'Home' }).waitFor();
  const names = await page.getByRole('tablist').first().getByRole('tab').allTextContents();
  await page.getByRole('tab', { name: names.at(-2)! }).click();
  await page.getByTestId(`toggle-${many[0]!.mac}`).waitFor();
  const broker = await connectAsync(`${url.replace('http', 'ws')}/mqtt`, { protocolVersion: 4 });
  // The questions to so many devices are answered first.
  await wait(8000);

  const { metrics, heap } = await pageMetrics(page);
  await page.evaluate(`Object.assign(window, { taps: [] });
    addEventListener('click', event => taps.push(performance.timeOrigin + event.timeStamp), true)`);

  const end = new AbortController();
  const talk = (async () => {
    for (let second = 0; !end.signal.aborted; second++) {
      const next = Date.now() + 1000;
      for (const { mac } of many)
        broker.publish(`returnnowstatus${mac}`, `{"MAC":"${mac}","switch":"${second % 2 ? 'open' : 'close'}"}`, {
          qos: 1,
        });
      await wait(next - Date.now());
    }
  })();
  await wait(2000);
  const memory = await heap();
  const longestSince = await watchLongTasks(page);
  const before = await metrics();
  await wait(seconds * 1000);
  const after = await metrics();
  const longest = await longestSince();
  const memoryAfter = await heap();

  await clearLog();
  for (let tap = 0; tap < taps; tap++) {
    // A finger stays for a moment.
    await page.getByTestId(`toggle-${many[tap % 4]!.mac}`).click({ delay: 60 });
    await wait(150 + (tap % 5) * 40);
  }
  const tapped = await page.evaluate<number[]>('taps');
  const arrived = () =>
    log().then(entries => entries.filter(({ topic }) => topic?.startsWith('ServerProducerToClient')));
  // These relays switch by themselves, and what has just turned takes no tap.
  await soon(async () => {
    if ((await arrived()).length < taps / 2) throw new Error('commands are missing');
  });
  await wait(500);
  const commands = await arrived();
  end.abort();
  await talk;
  await broker.endAsync();
  await closeDesks();

  const ofDevices = `${devices} devices, each with a report a second`;
  return [
    {
      what: `${ofDevices}: main thread busy`,
      value: (100 * (after.TaskDuration! - before.TaskDuration!)) / (after.Timestamp! - before.Timestamp!),
      unit: ' %',
      aim: 10,
    },
    longestTask(ofDevices, longest),
    {
      what: `${ofDevices}: memory after ${seconds} s against before`,
      value: memoryAfter / memory,
      unit: ' times',
      aim: 1.1,
      note: `${(memoryAfter / 1e6).toFixed(1)} MB`,
    },
    {
      what: `${ofDevices}: from a tap to the command at the broker`,
      value: median(commands.map(({ at }) => at - tapped.findLast(tap => tap <= at)!)),
      unit: ' ms',
      aim: 3,
    },
  ];
}
