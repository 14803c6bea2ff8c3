/** Every device of the sandbox on a bad day: its reports are broken, then the broker goes away. */
import { fileURLToPath } from 'node:url';

import { buildSync } from 'esbuild';
import { connectAsync } from 'mqtt';
import { type ExpectStatic, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { type Desk, openDesk, soon } from '../desk.mts';
import { findTile, heldDevices, oneOfEachKind } from '../heldDevices.mts';
import type { spoiler as Spoiler, Said, Telltale } from '../spoiler.mts';

declare const spoiler: typeof Spoiler;

/** The fan's page talks to no device. */
const routeWithoutDevice = 'SheBeiCaoZuoSiLuFengShanScreen';
const shards = [0, 1, 2];

const buildSpoilerScript = () =>
  buildSync({ entryPoints: [fileURLToPath(new URL('../spoiler.mts', import.meta.url))], bundle: true, write: false })
    .outputFiles[0]!.text;

/** The latest report of each kind that the desk's devices send, until the next outage. */
async function collectReports({ url }: Desk) {
  const latest = new Map<string, Said>();
  const client = await connectAsync(`${url.replace('http', 'ws')}/mqtt`, { clientId: 'listener', reconnectPeriod: 0 });
  client.on('message', (topic, payload) => {
    const text = payload.toString();
    try {
      const report = JSON.parse(text) as { method?: string };
      latest.set(`${topic} ${report.method ?? Object.keys(report).join()}`, { topic, text });
    } catch {
      // One of the app's own commands.
    }
  });
  await client.subscribeAsync('#');
  // In one order, however they came.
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
    // The answers to the screen's first questions are still coming.
    if (good.length > knownCount) return undefined;
    return (telltale = await page.evaluate(reports => spoiler.findTelltale(reports), good));
  };
  await soon(async () => expect(await findTelltale(), `${nickName} shows a report`).toBeDefined());
  const { usual, changed, shows } = telltale!;
  const expectedTexts = expect.arrayContaining(shows);
  // From now on the screen knows only what it is told here.
  await desk.device(mac, { silent: true });

  const nonsense = await page.evaluate(given => spoiler.spoil(given), { mac, topics, good, thorough });
  expect.soft([...new Set([...nonsense, ...errors.splice(0)])], `${nickName} takes broken reports`).toEqual([]);
  await feedReports([...good, changed]);
  await soon(async () => expect(await look(), `${nickName} shows the next good report`).toEqual(expectedTexts));
  await feedReports([usual]);
  await soon(async () => expect(await look(), `${nickName} shows the one after it`).not.toEqual(expectedTexts));

  // An ordinary outage: a line that is lost soon after each connect is made anew later and later.
  await page.evaluate(() => spoiler.passTime(10_000));
  await desk.breakBroker(0);
  const publishAndLook = () => desk.device(mac, { publish: changed }).then(look);
  await soon(async () => expect(await publishAndLook(), `${nickName} is heard after an outage`).toEqual(expectedTexts));

  await page.evaluate(() => spoiler.answerAlerts());
  await page.getByTestId('back').dispatchEvent('click');
  await page.getByTestId('back').waitFor({ state: 'detached' });
}

test.concurrent.for(shards)(
  'no broken report takes a screen down, and no outage makes it deaf (share %i of the devices)',
  { timeout: 600_000 },
  async (shard, { expect }) => {
    const desk = await openDesk({ height: 1600 });
    // Only the broker is fed here, and its reports don't count while Bluetooth or the LAN is in use.
    await desk.phone({ scan: [], lan: { devices: [] } });
    await desk.page.evaluate(buildSpoilerScript());
    const devices = (await heldDevices(desk)).filter(({ record }) => record.controllerURL !== routeWithoutDevice);
    // These also have each of their values spoilt singly.
    const thoroughlyTested = new Set(oneOfEachKind(devices));
    for (const device of devices.filter((_, n) => n % shards.length === shard))
      await testDevice(desk, device, thoroughlyTested.has(device), expect);
    expect(desk.errors).toEqual([]);
  },
);
