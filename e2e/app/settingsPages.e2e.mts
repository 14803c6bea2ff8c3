/** Browser test of all settings pages while the back end and the broker are slow. */
import { setTimeout as pause } from 'node:timers/promises';

import { test } from 'vitest';

import type { HeaderName } from '../../src/navigation/headers.ts';
import { type RouteName, routes } from '../../src/navigation/routes.ts';
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';

/** The headers with a button that opens a settings page. */
const settingsHeaders = new Set<HeaderName>(['settings', 'groupSettings', 'weather']);
/** The devices are divided among several concurrent tests. Each number stands for one of them. */
const shards = [0, 1, 2];

/** Runs in the browser page. Watches the rows of the next settings page, and collects those that move or disappear. */
function watchRows() {
  /** The first vertical position of each row, by test id. A row's element may be replaced, for example by a button. */
  const firstTops = new Map<string, number>();
  const movedRows = new Set<string>();
  const check = () => {
    const rows = [...document.querySelectorAll<HTMLElement>('[data-testid=settings-page] [data-testid]')];
    const tops = new Map(rows.map(row => [row.dataset['testid']!, row.getBoundingClientRect().top]));
    for (const [id, top] of tops) if (!firstTops.has(id)) firstTops.set(id, top);
    for (const [id, firstTop] of firstTops) {
      const hasStayed = Math.abs((tops.get(id) ?? NaN) - firstTop) <= 2;
      if (!hasStayed) movedRows.add(id);
    }
    requestAnimationFrame(check);
  };
  check();
  return movedRows;
}

test.concurrent.for(shards)(
  'no row of a settings page moves when the answers of the back end and of the device arrive (part %i of the devices)',
  async (shard, { expect }) => {
    const app = await openAppWithBadConnection();
    const { page, connection } = app;
    await waitFor(async () => expect(await page.getByTestId(/^tile-/).count()).not.toBe(0));
    const devices = pickOnePerScreen(await getAccountDevices(app)).filter(({ record }) =>
      settingsHeaders.has(routes[record.controllerURL as RouteName].header),
    );
    const settingsButton = page.getByTestId('header-button').last();
    for (const device of devices.filter((_, n) => n % shards.length === shard)) {
      const { nickName } = device.record;
      await (await findTile(app, device)).dispatchEvent('click');
      await settingsButton.waitFor();
      // The device reports its status meanwhile, which the settings page receives from this screen.
      await pause(2500);
      await app.changeResponses({ path: '/api/user/getSysConfig', delay: 1000, times: 2 });
      connection.messageDelay = 400;
      const watch = await page.evaluateHandle(watchRows);
      // Some screens open their settings only after the device has reported.
      await waitFor(async () => {
        await settingsButton.dispatchEvent('click');
        await page.getByTestId('settings-page').waitFor({ timeout: 5000 });
      });
      await pause(3000);
      expect.soft(await watch.evaluate(movedRows => [...movedRows]), `moved rows of ${nickName}`).toEqual([]);
      connection.messageDelay = 0;
      await app.closeAllScreens();
    }
  },
);
