/** Browser tests of device screens that get broken reports, and then lose the connection to the broker. */
import { fileURLToPath } from 'node:url';

import { buildSync } from 'esbuild';
import { connectAsync } from 'mqtt';
import { type ExpectStatic, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { openApp, type OpenedApp, waitFor } from '../openApp.mts';
import type { DeviceReport, reportInjector as ReportInjector, VisibleChange } from '../reportInjector.mts';

declare const reportInjector: typeof ReportInjector;

/** The fan's screen, which doesn't communicate with a device. */
const routeWithoutDevice = 'SheBeiCaoZuoSiLuFengShanScreen';
/** The devices are divided among several concurrent tests. Each number stands for one of them. */
const shards = [0, 1, 2];

const buildInjectorScript = () =>
  buildSync({
    entryPoints: [fileURLToPath(new URL('../reportInjector.mts', import.meta.url))],
    bundle: true,
    write: false,
  }).outputFiles[0]!.text;

/**
 * Collects the latest report of each kind from all simulated devices, until the broker is interrupted. Returns a
 * function that selects the reports on some topics.
 */
async function collectReports({ url }: OpenedApp) {
  const latest = new Map<string, DeviceReport>();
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

async function testDevice(app: OpenedApp, device: SandboxDevice, thorough: boolean, expect: ExpectStatic) {
  const { page, errors } = app;
  const { mac } = device;
  const { nickName } = device.record;
  const readTopScreen = () => page.evaluate(() => reportInjector.readTopScreen());
  const sendReports = (reports: DeviceReport[]) => page.evaluate(given => reportInjector.sendReports(given), reports);

  await app.changeDevice(mac, { online: true });
  const getReports = await collectReports(app);
  await (await findTile(app, device)).dispatchEvent('click');

  let topics: string[] = [];
  let good: DeviceReport[] = [];
  let visibleChange: VisibleChange | undefined;
  const findVisibleChange = async () => {
    const subscriptions = (await app.getLog()).filter(
      ({ kind, topic }) => kind === 'subscribe' && topic!.includes(mac),
    );
    topics = [...new Set(subscriptions.map(({ topic }) => topic!))];
    const knownCount = good.length;
    good = getReports(topics);
    // The device is still answering the screen's first queries.
    if (good.length > knownCount) return undefined;
    visibleChange = await page.evaluate(reports => reportInjector.findVisibleChange(reports), good);
    return visibleChange;
  };
  await waitFor(async () =>
    expect(await findVisibleChange(), `${nickName} shows a value that it reports`).toBeDefined(),
  );
  const { usual, changed, shows } = visibleChange!;
  const expectedTexts = expect.arrayContaining(shows);
  // From now on, the screen gets only the reports that this test sends.
  await app.changeDevice(mac, { silent: true });

  const nonsense = await page.evaluate(given => reportInjector.sendBrokenReports(given), {
    mac,
    topics,
    good,
    thorough,
  });
  expect
    .soft([...new Set([...nonsense, ...errors.splice(0)])], `${nickName} shows no invalid texts after broken reports`)
    .toEqual([]);
  // The test repeats the reports until the screen shows them, because the app ignores them while it is reconnecting.
  const sendReportsAndReadScreen = async (reports: DeviceReport[]) => {
    await sendReports(reports);
    return readTopScreen();
  };
  await waitFor(async () =>
    expect(await sendReportsAndReadScreen([...good, changed]), `${nickName} shows the next valid report`).toEqual(
      expectedTexts,
    ),
  );
  await waitFor(async () =>
    expect(await sendReportsAndReadScreen([usual]), `${nickName} shows the valid report after that`).not.toEqual(
      expectedTexts,
    ),
  );

  await app.stopBrokerFor(0);
  const publishAndReadScreen = async () => {
    await app.changeDevice(mac, { publish: changed });
    return readTopScreen();
  };
  await waitFor(async () =>
    expect(await publishAndReadScreen(), `${nickName} shows new reports after a reconnect`).toEqual(expectedTexts),
  );

  await page.evaluate(() => reportInjector.closeAlerts());
  await page.getByTestId('back').dispatchEvent('click');
  await page.getByTestId('back').waitFor({ state: 'detached' });
}

test.concurrent.for(shards)(
  'a screen survives broken reports, and still shows new ones after an interruption of the broker (part %i of the devices)',
  { timeout: 600_000 },
  async (shard, { expect }) => {
    const app = await openApp({ height: 1600 });
    // This test sends its reports through the broker. The app would ignore them while it uses Bluetooth or the LAN.
    await app.changePhone({ scan: [], lan: { devices: [] } });
    await app.page.evaluate(buildInjectorScript());
    const devices = (await getAccountDevices(app)).filter(({ record }) => record.controllerURL !== routeWithoutDevice);
    // For one device of each kind, the test also sends reports with a single wrong value.
    const thoroughlyTested = new Set(pickOnePerScreen(devices));
    for (const device of devices.filter((_, n) => n % shards.length === shard))
      await testDevice(app, device, thoroughlyTested.has(device), expect);
    expect(app.errors).toEqual([]);
  },
);
