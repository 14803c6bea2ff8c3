/** Browser tests of screens that open while their device is silent, or while the connection is interrupted. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { createRouteParams } from '../../phone/routeParams.ts';
import { isOpenableRoute, type RouteName, routes } from '../../src/navigation/routes.ts';
import { getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { type OpenedApp, waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';
import { openAppWithInput } from '../openAppWithInput.mts';
import { readTopScreen } from '../readTopScreen.mts';

/** The device list is always open below the other screens. The other two show web pages of the manufacturer. */
const excludedRoutes = /^(WoDeSheBeiIndex|ChanPinShuoMing|DouYinIndex)Screen$/;
/** These screens communicate with new modules and speakers directly, not through the broker. */
const radioRoutes = /^(BlueYinXiang|LianJie|souSuoLanYa|IosAp|AndroidAp|FirstPage|SecondPage)/;
const testedRoutes = (Object.keys(routes) as RouteName[]).filter(
  route =>
    isOpenableRoute(route) &&
    routes[route].table !== 'LoginRouters' &&
    !excludedRoutes.test(route) &&
    !radioRoutes.test(route),
);

const waitForList = ({ page }: OpenedApp) =>
  waitFor(async () => expect(await page.getByTestId(/^tile-/).count()).not.toBe(0));

/** The settings of the devices, and other screens that show a device's status. */
const deviceSubpages = testedRoutes.filter(route =>
  /CaoZuo(02|ChuMoPing|YeWeiDingZhi)?(Screen)?$|IndexWeather.*(Config|NightLight|Theme|Tomato|Alarm)Screen/.test(route),
);

/** Runs in the browser page. Returns the names of all enabled switches and checkboxes above the tabs that are off. */
function findTappableOffSwitches(): string[] {
  const tabs = document.querySelector('[data-testid^=tab-]')!.closest('[aria-hidden=true]')!;
  return [...document.querySelectorAll('[role=switch], [role=checkbox]')]
    .filter(box => box.ariaChecked === 'false' && box.ariaDisabled !== 'true' && !tabs.contains(box))
    .map(box => box.ariaLabel || box.textContent);
}

test.concurrent('a switch is not shown as off and enabled before the device has reported its state', async () => {
  const app = await openAppWithInput();
  await waitForList(app);
  const devices = await getAccountDevices(app);
  for (const { mac } of devices) await app.changeDevice(mac, { silent: true });
  const records = devices.map(({ record }) => record);
  const deviceRoutes = pickOnePerScreen(devices)
    .map(({ record }) => record.controllerURL as RouteName)
    // The fan's screen doesn't communicate with a device.
    .filter(route => route !== 'SheBeiCaoZuoSiLuFengShanScreen');
  const wronglyOff = new Set<string>();
  for (const [n, route] of [...deviceRoutes, ...deviceSubpages].entries()) {
    await app.openRoute(route, createRouteParams(route, records));
    await waitFor(async () => expect((await app.page.evaluate(readTopScreen)).length, route).toBeGreaterThan(1));
    // This also checks the screens below again, which have had more time since they opened.
    for (const name of await app.page.evaluate(findTappableOffSwitches))
      wronglyOff.add(`${name}, when ${route} was open`);
    if (n % 5 === 4) await app.closeAllScreens();
  }
  // The checkboxes "Total Slaves", "Online Slaves" and "Abnormal Slaves" only filter a list.
  expect([...wronglyOff].filter(name => !/ Slaves,/.test(name))).toEqual([]);
});

/** Returns the texts on the topmost screen, sorted. Numbers are replaced by "#", because they change all the time. */
const readScreenTexts = async ({ page }: OpenedApp) =>
  [
    ...new Set((await page.evaluate(readTopScreen)).map(text => text.replace(/\d+([.,:/]\d+)*/g, '#').trim())),
  ].toSorted();

/**
 * These screens close when their device is silent for ten seconds, or open another screen when the device reports a
 * running timer. So the test opens no other screens above them.
 */
const topmostOnlyRoutes = /^SheBeiCaoZuo(WenDu0\d|WenDuZiZhu|YeWeiDingZhi|IndexWeather(2|Tomato(Clock)?)?)Screen$/;
/** This screen isn't tested. When it opens, it starts a timer on the clock, and it closes if this command is lost. */
const timerStartingRoute = 'SheBeiCaoZuoIndexWeatherTomatoClockScreen';

// How long the test may take, in ms. It opens all screens on two phones, which takes long on a busy machine.
const timeout = 900_000;
test.concurrent(
  'a screen that was opened without a connection shows everything after the reconnect',
  { timeout },
  async () => {
    const goodPhone = await openAppWithInput();
    const badPhone = await openAppWithBadConnection({ sandboxOf: goodPhone });
    const phones = [goodPhone, badPhone];
    let hasCoverage = true;
    await badPhone.page.route(/\/api\//, request => (hasCoverage ? request.continue() : request.abort()));
    await Promise.all(phones.map(waitForList));
    const records = (await getAccountDevices(goodPhone)).map(({ record }) => record);
    const homeRequest = (await goodPhone.getLog()).find(({ path }) => path?.includes('getDevicesByClassifyId'))!;
    /** The category "Home", for screens that show a category. */
    const fenLeiData = { businessId: homeRequest.path!.split('=')[1], name: 'Home' };
    const expectSameTexts = async (route: RouteName) => {
      const alert = badPhone.page.getByRole('alertdialog').getByRole('button').last();
      if (await alert.count()) await alert.click();
      const expectedTexts = await readScreenTexts(goodPhone);
      expect(expectedTexts, route).not.toEqual([]);
      expect(await readScreenTexts(badPhone), route).toEqual(expectedTexts);
    };
    const topmostRoutes = testedRoutes.filter(route => topmostOnlyRoutes.test(route) && route !== timerStartingRoute);
    const otherRoutes = testedRoutes.filter(route => !topmostOnlyRoutes.test(route));
    while (otherRoutes.length || topmostRoutes.length) {
      // Each interruption takes time, so several screens are opened during one interruption.
      const openedRoutes = [...otherRoutes.splice(0, 8), ...topmostRoutes.splice(0, 1)];
      hasCoverage = false;
      badPhone.stallConnection();
      for (const route of openedRoutes)
        await Promise.all(
          phones.map(app => app.openRoute(route, { ...createRouteParams(route, records), fenLeiData })),
        );
      // In this second, the screens send their first queries, which are lost.
      await pause(1000);
      hasCoverage = true;
      await badPhone.disconnectFor(0);
      for (const route of openedRoutes.toReversed()) {
        await waitFor(() => expectSameTexts(route));
        await Promise.all(phones.map(app => app.closeTopScreen()));
      }
    }
  },
);
