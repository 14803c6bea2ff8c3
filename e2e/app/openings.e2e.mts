/** Every page, opened on a bad day: its device says nothing, or the first answers are lost. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { paramsFor } from '../../phone/routeParams.ts';
import { isOpenable, type RouteName, routes } from '../../src/navigation/routes.ts';
import { type Desk, soon } from '../desk.mts';
import { heldDevices, oneOfEachKind } from '../heldDevices.mts';
import { look } from '../look.mts';
import { openPerson } from '../person.mts';
import { openSlow } from '../slowLine.mts';

/** The list lies beneath all others, and the maker's own web pages ask us nothing. */
const excludedRoutes = /^(WoDeSheBeiIndex|ChanPinShuoMing|DouYinIndex)Screen$/;
/** They hear a module or a speaker over the phone's own radios. */
const radioRoutes = /^(BlueYinXiang|LianJie|souSuoLanYa|IosAp|AndroidAp|FirstPage|SecondPage)/;
const testedRoutes = (Object.keys(routes) as RouteName[]).filter(
  route =>
    isOpenable(route) &&
    routes[route].table !== 'LoginRouters' &&
    !excludedRoutes.test(route) &&
    !radioRoutes.test(route),
);

const waitForList = ({ page }: Desk) => soon(async () => expect(await page.getByTestId(/^tile-/).count()).not.toBe(0));

/** Beneath a device's own page: its settings, and what else shows how it stands. */
const deviceSubpages = testedRoutes.filter(route =>
  /CaoZuo(02|ChuMoPing|YeWeiDingZhi)?(Screen)?$|IndexWeather.*(Config|NightLight|Theme|Tomato|Alarm)Screen/.test(route),
);

/** Runs in the page: what reads "off" above the tabs, and can be tapped. */
function findTappableOffSwitches(): string[] {
  const tabs = document.querySelector('[data-testid^=tab-]')!.closest('[aria-hidden=true]')!;
  return [...document.querySelectorAll('[role=switch], [role=checkbox]')]
    .filter(box => box.ariaChecked === 'false' && box.ariaDisabled !== 'true' && !tabs.contains(box))
    .map(box => box.ariaLabel || box.textContent);
}

test.concurrent('what a silent device has not told reads "off" nowhere where a tap would count', async () => {
  const desk = await openPerson();
  await waitForList(desk);
  const devices = await heldDevices(desk);
  for (const { mac } of devices) await desk.device(mac, { silent: true });
  const records = devices.map(({ record }) => record);
  const deviceRoutes = oneOfEachKind(devices).map(({ record }) => record.controllerURL as RouteName);
  // The fan's page talks to no device.
  deviceRoutes.splice(deviceRoutes.indexOf('SheBeiCaoZuoSiLuFengShanScreen'), 1);
  const wronglyOff = new Set<string>();
  for (const [n, route] of [...deviceRoutes, ...deviceSubpages].entries()) {
    await desk.open(route, paramsFor(route, records));
    await soon(async () => expect((await desk.page.evaluate(look)).length, route).toBeGreaterThan(1));
    // Those beneath it have had time to say more since.
    for (const name of await desk.page.evaluate(findTappableOffSwitches))
      wronglyOff.add(`${name}, when ${route} was open`);
    if (n % 5 === 4) await desk.closeAll();
  }
  // These choose among what is shown.
  expect([...wronglyOff].filter(name => !/ Slaves,/.test(name))).toEqual([]);
});

/** Numbers go on while somebody looks. */
const readScreenTexts = async ({ page }: Desk) =>
  [...new Set((await page.evaluate(look)).map(text => text.replace(/\d+([.,:/]\d+)*/g, '#').trim()))].toSorted();

/** They close when their device stays silent for ten seconds, or open another page when it tells of a running timer. */
const topmostOnlyRoutes = /^SheBeiCaoZuo(WenDu0\d|WenDuZiZhu|YeWeiDingZhi|IndexWeather(2|Tomato(Clock)?)?)Screen$/;
/** It starts the timer as it opens, and closes if that order is lost. */
const timerStartingRoute = 'SheBeiCaoZuoIndexWeatherTomatoClockScreen';

// It opens all pages twice, and a busy machine takes long over that.
const timeout = 900_000;
test.concurrent('a page whose first answers are lost is as on a good line once that is back', { timeout }, async () => {
  const goodPhone = await openPerson();
  const badPhone = await openSlow({ beside: goodPhone });
  const phones = [goodPhone, badPhone];
  let hasCoverage = true;
  await badPhone.page.route(/\/api\//, request => (hasCoverage ? request.continue() : request.abort()));
  await Promise.all(phones.map(waitForList));
  const records = (await heldDevices(goodPhone)).map(({ record }) => record);
  const homeRequest = (await goodPhone.log()).find(({ path }) => path?.includes('getDevicesByClassifyId'))!;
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
    // Each gap takes its time, so several pages lie above each other when the line comes back.
    const openedRoutes = [...otherRoutes.splice(0, 8), ...topmostRoutes.splice(0, 1)];
    hasCoverage = false;
    badPhone.hang();
    for (const route of openedRoutes)
      await Promise.all(phones.map(desk => desk.open(route, { ...paramsFor(route, records), fenLeiData })));
    // What is asked later than that belongs to a good line.
    await pause(1000);
    hasCoverage = true;
    await badPhone.cut(0);
    for (const route of openedRoutes.toReversed()) {
      await soon(() => expectSameTexts(route));
      await Promise.all(phones.map(desk => desk.closeOne()));
    }
  }
});
