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
const apart = /^(WoDeSheBeiIndex|ChanPinShuoMing|DouYinIndex)Screen$/;
/** They hear a module or a speaker over the phone's own radios. */
const nearby = /^(BlueYinXiang|LianJie|souSuoLanYa|IosAp|AndroidAp|FirstPage|SecondPage)/;
const pages = (Object.keys(routes) as RouteName[]).filter(
  route => isOpenable(route) && routes[route].table !== 'LoginRouters' && !apart.test(route) && !nearby.test(route),
);

const listIsThere = ({ page }: Desk) => soon(async () => expect(await page.getByTestId(/^tile-/).count()).not.toBe(0));

/** Beneath a device's own page: its settings, and what else shows how it stands. */
const pagesBeneath = pages.filter(route =>
  /CaoZuo(02|ChuMoPing|YeWeiDingZhi)?(Screen)?$|IndexWeather.*(Config|NightLight|Theme|Tomato|Alarm)Screen/.test(route),
);

/** Runs in the page: what reads "off" above the tabs, and can be tapped. */
function offAndTappable(): string[] {
  const tabs = document.querySelector('[data-testid^=tab-]')!.closest('[aria-hidden=true]')!;
  return [...document.querySelectorAll('[role=switch], [role=checkbox]')]
    .filter(box => box.ariaChecked === 'false' && box.ariaDisabled !== 'true' && !tabs.contains(box))
    .map(box => box.ariaLabel || box.textContent);
}

test.concurrent('what a silent device has not told reads "off" nowhere where a tap would count', async () => {
  const desk = await openPerson();
  await listIsThere(desk);
  const held = await heldDevices(desk);
  for (const { mac } of held) await desk.device(mac, { silent: true });
  const records = held.map(({ record }) => record);
  const kinds = oneOfEachKind(held).map(({ record }) => record.controllerURL as RouteName);
  // The fan's page talks to no device.
  kinds.splice(kinds.indexOf('SheBeiCaoZuoSiLuFengShanScreen'), 1);
  const off = new Set<string>();
  for (const [n, route] of [...kinds, ...pagesBeneath].entries()) {
    await desk.open(route, paramsFor(route, records));
    await soon(async () => expect((await desk.page.evaluate(look)).length, route).toBeGreaterThan(1));
    // Those beneath it have had time to say more since.
    for (const name of await desk.page.evaluate(offAndTappable)) off.add(`${name}, when ${route} was open`);
    if (n % 5 === 4) await desk.closeAll();
  }
  // These choose among what is shown.
  expect([...off].filter(name => !/ Slaves,/.test(name))).toEqual([]);
});

/** Numbers go on while somebody looks. */
const wordsOf = async ({ page }: Desk) =>
  [...new Set((await page.evaluate(look)).map(text => text.replace(/\d+([.,:/]\d+)*/g, '#').trim()))].toSorted();

/** They close when their device stays silent for ten seconds, or open another page when it tells of a running timer. */
const staysOnTop = /^SheBeiCaoZuo(WenDu0\d|WenDuZiZhu|YeWeiDingZhi|IndexWeather(2|Tomato(Clock)?)?)Screen$/;
/** It starts the timer as it opens, and closes if that order is lost. */
const orders = 'SheBeiCaoZuoIndexWeatherTomatoClockScreen';

// It opens all pages twice, and a busy machine takes long over that.
const timeout = 900_000;
test.concurrent('a page whose first answers are lost is as on a good line once that is back', { timeout }, async () => {
  const good = await openPerson();
  const bad = await openSlow({ beside: good });
  const both = [good, bad];
  let isCovered = true;
  await bad.page.route(/\/api\//, request => (isCovered ? request.continue() : request.abort()));
  await Promise.all(both.map(listIsThere));
  const records = (await heldDevices(good)).map(({ record }) => record);
  const home = (await good.log()).find(({ path }) => path?.includes('getDevicesByClassifyId'))!;
  const fenLeiData = { businessId: home.path!.split('=')[1], name: 'Home' };
  const isGood = async (route: RouteName) => {
    const alert = bad.page.getByRole('alertdialog').getByRole('button').last();
    if (await alert.count()) await alert.click();
    const there = await wordsOf(good);
    expect(there, route).not.toEqual([]);
    expect(await wordsOf(bad), route).toEqual(there);
  };
  const top = pages.filter(route => staysOnTop.test(route) && route !== orders);
  const others = pages.filter(route => !staysOnTop.test(route));
  while (others.length || top.length) {
    // Each gap takes its time, so several pages lie above each other when the line comes back.
    const opened = [...others.splice(0, 8), ...top.splice(0, 1)];
    isCovered = false;
    bad.hang();
    for (const route of opened)
      await Promise.all(both.map(desk => desk.open(route, { ...paramsFor(route, records), fenLeiData })));
    // What is asked later than that belongs to a good line.
    await pause(1000);
    isCovered = true;
    await bad.cut(0);
    for (const route of opened.toReversed()) {
      await soon(() => isGood(route));
      await Promise.all(both.map(desk => desk.closeOne()));
    }
  }
});
