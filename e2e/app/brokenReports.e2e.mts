/** Browser tests of device screens that get broken reports, and then lose the connection to the broker. */
import { fileURLToPath } from 'node:url';

import { buildSync } from 'esbuild';
import { connectAsync } from 'mqtt';
import { type ExpectStatic, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { type Desk, openDesk, soon } from '../desk.mts';
import { findTile, heldDevices, oneOfEachKind } from '../heldDevices.mts';
import type { spoiler as Spoiler, Said, Telltale } from '../spoiler.mts';

declare const spoiler: typeof Spoiler;

/** The fan's screen, which doesn't communicate with a device. */
const routeWithoutDevice = 'SheBeiCaoZuoSiLuFengShanScreen';
/** The devices are divided among several concurrent tests. Each number stands for one of them. */
const shards = [0, 1, 2];

const buildSpoilerScript = () =>
  buildSync({ entryPoints: [fileURLToPath(new URL('../spoiler.mts', import.meta.url))], bundle: true, write: false })
    .outputFiles[0]!.text;

/**
 * Collects the latest report of each kind from all simulated devices, until the broker is interrupted. Returns a
 * function that selects the reports on some topics.
 */
async function collectReports({ url }: Desk) {
  const latest = new Map<string, Said>();
  const client = await connectAsync(`${url.replace('http', 'ws')}/mqtt`, { clientId: 'listener', reconnectPeriod: 0 });
  client.on('message', (topic, payload) => {
    const text = payload.toString();
    try {
      const report = JSON.parse(text) as { method?: string };
      latest.set(`${topic} ${report.method ?? Object.keys(report).join()}`, { topic, text });
    } catch {
      // Not a report, but a command of the app. Some commands are not valid JSON.
    }
  });
  await client.subscribeAsync('#');
  // Sorted, so that the order doesn't depend on which report arrived first.
  return (topics: string[]) =>
    [...latest.keys()]
      .toSorted()
      .map(kind => latest.get(kind)!)
      .filter(({ topic }) => topics.includes(topic));
}

async function testDevice(desk: Desk, device: SandboxDevice, thorough: boolean, expect: ExpectStatic) {
  const { page, errors } = desk;
  const { mac } = device;
  const { nickName } = device.record;
  const look = () => page.evaluate(() => spoiler.look());
  const feedReports = (reports: Said[]) => page.evaluate(given => spoiler.feedAll(given), reports);

  await desk.device(mac, { online: true });
  const getReports = await collectReports(desk);
  await (await findTile(desk, device)).dispatchEvent('click');

  let topics: string[] = [];
  let good: Said[] = [];
  let telltale: Telltale | undefined;
  const findTelltale = async () => {
    const subscriptions = (await desk.log()).filter(({ kind, topic }) => kind === 'subscribe' && topic!.includes(mac));
    topics = [...new Set(subscriptions.map(({ topic }) => topic!))];
    const knownCount = good.length;
    good = getReports(topics);
    // The device is still answering the screen's first queries.
    if (good.length > knownCount) return undefined;
    telltale = await page.evaluate(reports => spoiler.findTelltale(reports), good);
    return telltale;
  };
  await soon(async () => expect(await findTelltale(), `${nickName} shows a value that it reports`).toBeDefined());
  const { usual, changed, shows } = telltale!;
  const expectedTexts = expect.arrayContaining(shows);
  // From now on, the screen gets only the reports that this test sends.
  await desk.device(mac, { silent: true });

  const nonsense = await page.evaluate(given => spoiler.spoil(given), { mac, topics, good, thorough });
  expect
    .soft([...new Set([...nonsense, ...errors.splice(0)])], `${nickName} shows no invalid texts after broken reports`)
    .toEqual([]);
  await feedReports([...good, changed]);
  await soon(async () => expect(await look(), `${nickName} shows the next valid report`).toEqual(expectedTexts));
  await feedReports([usual]);
  await soon(async () =>
    expect(await look(), `${nickName} shows the valid report after that`).not.toEqual(expectedTexts),
  );

  await desk.breakBroker(0);
  const publishAndLook = async () => {
    await desk.device(mac, { publish: changed });
    return look();
  };
  await soon(async () =>
    expect(await publishAndLook(), `${nickName} shows new reports after a reconnect`).toEqual(expectedTexts),
  );

  await page.evaluate(() => spoiler.answerAlerts());
  await page.getByTestId('back').dispatchEvent('click');
  await page.getByTestId('back').waitFor({ state: 'detached' });
}

test.concurrent.for(shards)(
  'a screen survives broken reports, and still shows new ones after an interruption of the broker (part %i of the devices)',
  { timeout: 600_000 },
  async (shard, { expect }) => {
    const desk = await openDesk({ height: 1600 });
    // This test sends its reports through the broker. The app would ignore them while it uses Bluetooth or the LAN.
    await desk.phone({ scan: [], lan: { devices: [] } });
    await desk.page.evaluate(buildSpoilerScript());
    const devices = (await heldDevices(desk)).filter(({ record }) => record.controllerURL !== routeWithoutDevice);
    // For one device of each kind, the test also sends reports with a single wrong value.
    const thoroughlyTested = new Set(oneOfEachKind(devices));
    for (const device of devices.filter((_, n) => n % shards.length === shard))
      await testDevice(desk, device, thoroughlyTested.has(device), expect);
    expect(desk.errors).toEqual([]);
  },
);
