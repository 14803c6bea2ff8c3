/** Every device of the sandbox on a bad day: its reports are broken, then the broker goes away. */
import { fileURLToPath } from 'node:url';

import { buildSync } from 'esbuild';
import { connectAsync } from 'mqtt';
import { type ExpectStatic, test } from 'vitest';

import type { DeskDevice } from '../../sandbox/types.mts';
import { type Desk, openDesk, soon } from '../desk.mts';
import { findTile, heldDevices, oneOfEachKind } from '../heldDevices.mts';
import type { spoiler as Spoiler, Said, Telltale } from '../spoiler.mts';

declare const spoiler: typeof Spoiler;

/** The fan's page talks to no device. */
const mute = 'SheBeiCaoZuoSiLuFengShanScreen';
const shares = [0, 1, 2];

const spoilerScript = () =>
  buildSync({ entryPoints: [fileURLToPath(new URL('../spoiler.mts', import.meta.url))], bundle: true, write: false })
    .outputFiles[0]!.text;

/** The latest report of each kind that the desk's devices send, until the next outage. */
async function overhear({ url }: Desk) {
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

async function walk(desk: Desk, device: DeskDevice, thorough: boolean, expect: ExpectStatic) {
  const { page, errors } = desk;
  const { mac } = device;
  const { nickName } = device.record;
  const look = () => page.evaluate(() => spoiler.look());
  const feed = (all: Said[]) => page.evaluate(given => spoiler.feedAll(given), all);

  await desk.device(mac, { online: true });
  const saidOn = await overhear(desk);
  await (await findTile(desk, device)).dispatchEvent('click');

  let topics: string[] = [];
  let good: Said[] = [];
  let found: Telltale | undefined;
  const telltale = async () => {
    const asked = (await desk.log()).filter(({ kind, topic }) => kind === 'subscribe' && topic!.includes(mac));
    topics = [...new Set(asked.map(({ topic }) => topic!))];
    const known = good.length;
    good = saidOn(topics);
    // The answers to the screen's first questions are still coming.
    if (good.length > known) return undefined;
    return (found = await page.evaluate(all => spoiler.findTelltale(all), good));
  };
  await soon(async () => expect(await telltale(), `${nickName} shows a report`).toBeDefined());
  const { usual, changed, shows } = found!;
  const shown = expect.arrayContaining(shows);
  // From now on the screen knows only what it is told here.
  await desk.device(mac, { silent: true });

  const nonsense = await page.evaluate(given => spoiler.spoil(given), { mac, topics, good, thorough });
  expect.soft([...new Set([...nonsense, ...errors.splice(0)])], `${nickName} takes broken reports`).toEqual([]);
  await feed([...good, changed]);
  await soon(async () => expect(await look(), `${nickName} shows the next good report`).toEqual(shown));
  await feed([usual]);
  await soon(async () => expect(await look(), `${nickName} shows the one after it`).not.toEqual(shown));

  // An ordinary outage: a line that is lost soon after each connect is made anew later and later.
  await page.evaluate(() => spoiler.passTime(10_000));
  await desk.breakBroker(0);
  const heard = () => desk.device(mac, { publish: changed }).then(look);
  await soon(async () => expect(await heard(), `${nickName} is heard after an outage`).toEqual(shown));

  await page.evaluate(() => spoiler.answerAlerts());
  await page.getByTestId('back').dispatchEvent('click');
  await page.getByTestId('back').waitFor({ state: 'detached' });
}

test.concurrent.for(shares)(
  'no broken report takes a screen down, and no outage makes it deaf (share %i of the devices)',
  { timeout: 600_000 },
  async (share, { expect }) => {
    const desk = await openDesk({ height: 1600 });
    // Only the broker is fed here, and its reports don't count while Bluetooth or the LAN is in use.
    await desk.phone({ scan: [], lan: { devices: [] } });
    await desk.page.evaluate(spoilerScript());
    const all = (await heldDevices(desk)).filter(({ record }) => record.controllerURL !== mute);
    // These also have each of their values spoilt singly.
    const thorough = new Set(oneOfEachKind(all));
    for (const device of all.filter((_, n) => n % shares.length === share))
      await walk(desk, device, thorough.has(device), expect);
    expect(desk.errors).toEqual([]);
  },
);
