/** Browser tests of an app that goes to the background during an operation, and of connections that fail unnoticed. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { phoneKinds } from '../../src/testing/leaveApp.ts';
import { soon, tileCorner } from '../desk.mts';
import { isOn, reads, readsOfLoss } from '../person.mts';
import { openSleeper } from '../sleeper.mts';
import { openSlow } from '../slowLine.mts';

/** MAC addresses of simulated devices. */
const lamp = 'A4:C1:38:00:00:01';
const frostGuard = 'A4:C1:38:00:00:07';
const pcStick = 'A4:C1:38:00:00:04';
const weatherClock = 'A4:C1:38:00:00:0C';
/** The length of a minute, in ms. */
const minutes = 60_000;
const night = 480 * minutes;

async function openDevice(mac: string) {
  const desk = await openSleeper();
  await desk.page.getByTestId(`tile-${mac}`).click(tileCorner);
  return desk;
}

test.concurrent.each(phoneKinds)(
  '%s: taps without a connection never switch the lamp later, and the first tap after the reconnect works',
  async phone => {
    const desk = await openDevice(lamp);
    const relay = desk.page.getByTestId('relay');
    const getOperateCommands = async () =>
      (await desk.published(`ServerProducerToClient${lamp}`)).filter(text => text.includes('operate'));
    await isOn(relay);
    desk.loseCoverage();
    // The first command is lost on the broken connection. By the second tap, the app knows that it is disconnected.
    for (let taps = 0; taps < 2; taps++) {
      await relay.click();
      await readsOfLoss(desk.page);
    }
    await desk.away(phone, 5 * minutes);
    await pause(3000);
    expect(await getOperateCommands()).toEqual([]);
    await isOn(relay);
    await desk.away(phone, 5 * minutes);
    await relay.click();
    await isOn(relay, false);
    expect(await getOperateCommands()).toHaveLength(1);
  },
);

test.concurrent.each(phoneKinds)(
  '%s: a submitted time slot is sent before the phone sleeps, and only once',
  async phone => {
    const desk = await openDevice(frostGuard);
    const { page, tap } = desk;
    const getSlotCommands = async () =>
      (await desk.published(`ServerProducerToClient${frostGuard}`)).filter(text => text.includes('addtemp'));
    await tap('Temp Reserve');
    await desk.button('Edit').nth(2).click();
    await page.getByTestId('value-0').fill('13.5');
    await tap('Submit');
    await desk.away(phone, night, () => soon(async () => expect(await getSlotCommands()).toHaveLength(1)));
    await desk.button('Edit').nth(2).waitFor();
    await pause(3000);
    expect(await getSlotCommands()).toHaveLength(1);
  },
);

test.concurrent.each(phoneKinds)(
  '%s: a firmware upgrade that ends while the app is in the background is shown as completed',
  async phone => {
    const desk = await openDevice(pcStick);
    const { page } = desk;
    const { record } = (await desk.devices()).find(({ mac }) => mac === pcStick)!;
    await page.getByTestId('upgrade').click();
    await desk.cover(/Upgrading.../);
    await desk.away(phone, 10 * minutes, () => pause(10_000));
    await page.getByTestId('upgrade').waitFor({ state: 'detached' });
    await page.getByTestId('busy').waitFor({ state: 'detached' });
    await pause(1000);
    expect(desk.said.toast, record.guJianBanBen ?? '').toEqual(['Upgrade completed']);
  },
);

test.concurrent.each(phoneKinds)(
  "%s: after a night in the background, a clock's screen loads the weather again and shows the light's present state",
  async phone => {
    const desk = await openDevice(weatherClock);
    const { page } = desk;
    const light = page.getByRole('switch', { name: 'Night light' });
    await isOn(light);
    await reads(page.getByTestId('weather-today'), 'aqi:');
    await desk.clearLog();
    await desk.away(phone, night, () => desk.order(`APPWT${weatherClock}`, '{"method":"lightsw","param":0}'));
    await soon(async () => expect((await desk.log()).some(({ path }) => path?.includes('getWeatherInfo'))).toBe(true));
    await isOn(light, false);
  },
);

test.concurrent('a visible app without the focus notices that its connection hangs, and reconnects', async () => {
  const desk = await openSlow();
  const { page } = desk;
  const relay = page.getByTestId('relay');
  await page.getByTestId(`tile-${lamp}`).click(tileCorner);
  await isOn(relay);
  await page.evaluate(() => {
    document.hasFocus = () => false;
    window.dispatchEvent(new Event('blur'));
  });
  desk.hang();
  await desk.order(`ServerProducerToClient${lamp}`, '{"method":"operate","switch":"close"}');
  await soon(async () => expect(await relay.getAttribute('aria-checked')).toBe('false'), 60_000);
});
