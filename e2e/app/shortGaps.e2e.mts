/** Browser tests of device screens whose device or broker is disconnected for a moment. */
import { setTimeout as pause } from 'node:timers/promises';

import { type ExpectStatic, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';
import { readTopScreen } from '../readTopScreen.mts';

/** The fan's screen, which doesn't communicate with a device. */
const routeWithoutDevice = 'SheBeiCaoZuoSiLuFengShanScreen';
/** The devices are divided among several concurrent tests. Each number stands for one of them. */
const shards = [0, 1, 2];

/** Runs in the browser page. Watches the controls on the topmost screen, and collects those that move or disappear. */
function watchControls() {
  const tabs = document.querySelector('[data-testid^=tab-]')!.closest('[aria-hidden=true]')!;
  const screen = tabs.parentElement!.parentElement!.lastElementChild!;
  const getTop = (control: Element) => (control.isConnected ? control.getBoundingClientRect().top : NaN);
  const controls = [...screen.querySelectorAll('[role=button], [role=switch], [role=checkbox], [role=slider], input')];
  const positions = controls.map(control => ({ control, top: getTop(control) }));
  const movedControls = new Set<string>();
  const check = () => {
    for (const { control, top } of positions) {
      const hasStayed = Math.abs(getTop(control) - top) <= 2;
      if (!hasStayed) movedControls.add(control.ariaLabel || control.textContent);
    }
    requestAnimationFrame(check);
  };
  check();
  return { count: controls.length, movedControls };
}

async function testDevice(
  app: Awaited<ReturnType<typeof openAppWithBadConnection>>,
  device: SandboxDevice,
  expect: ExpectStatic,
) {
  const { page } = app;
  const { mac, record } = device;
  const watchDuring = async (interruption: () => Promise<unknown>) => {
    const watch = await page.evaluateHandle(watchControls);
    await interruption();
    await pause(1200);
    return watch.evaluate(({ count, movedControls }) => (count > 3 ? [...movedControls] : ['no controls']));
  };

  await app.changeDevice(mac, { online: true });
  await (await findTile(app, device)).dispatchEvent('click');
  // Rows that need the back end appear later than the others.
  await waitFor(async () => expect(await watchDuring(async () => {}), record.nickName).toEqual([]));

  const interruptions = {
    'the device is offline for a moment': async () => {
      await app.changeDevice(mac, { online: false });
      await pause(350);
      await app.changeDevice(mac, { online: true });
    },
    'the broker is disconnected for a second': () => app.disconnectFor(1000),
  };
  for (const [name, interruption] of Object.entries(interruptions))
    expect.soft(await watchDuring(interruption), `controls of ${record.nickName} that move while ${name}`).toEqual([]);

  const isOffline = async () =>
    (await page.evaluate(readTopScreen)).some(text => /device is offline|not available/.test(text));
  await app.changeDevice(mac, { online: false });
  await waitFor(async () => expect(await isOffline(), `${record.nickName} is offline`).toBe(true));
  await app.changeDevice(mac, { online: true });
  await waitFor(async () => expect(await isOffline(), `${record.nickName} is offline`).toBe(false));
  await app.closeAllScreens();
}

test.concurrent.for(shards)(
  'no control moves during a short interruption, and a screen says when its device is really offline (part %i of the devices)',
  async (shard, { expect }) => {
    const app = await openAppWithBadConnection();
    await waitFor(async () => expect(await app.page.getByTestId(/^tile-/).count()).not.toBe(0));
    // With Bluetooth or the LAN, the screen would not notice that the device has lost the broker.
    await app.changePhone({ scan: [], lan: { devices: [] } });
    const devices = pickOnePerScreen(await getAccountDevices(app)).filter(
      ({ record }) => record.controllerURL !== routeWithoutDevice,
    );
    for (const device of devices.filter((_, n) => n % shards.length === shard)) await testDevice(app, device, expect);
  },
);
