/** Browser tests of an app that goes to the background during an operation, and of connections that fail unnoticed. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { phoneKinds } from '../../src/testing/leaveApp.ts';
import { waitFor } from '../openApp.mts';
import { openAppWithBackgroundSimulation } from '../openAppWithBackgroundSimulation.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';
import { closeLostCommandAlert, waitForTextIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

/** MAC addresses of simulated devices. */
const lamp = 'A4:C1:38:00:00:01';
const frostGuard = 'A4:C1:38:00:00:07';
const pcStick = 'A4:C1:38:00:00:04';
const weatherClock = 'A4:C1:38:00:00:0C';
/** The length of a minute, in ms. */
const minutes = 60_000;
const night = 480 * minutes;

async function openDevice(mac: string) {
  const app = await openAppWithBackgroundSimulation();
  await app.openTile(mac);
  return app;
}

test.concurrent.each(phoneKinds)(
  '%s: taps without a connection never switch the lamp later, and the first tap after the reconnect works',
  async phone => {
    const app = await openDevice(lamp);
    const relay = app.page.getByTestId('relay');
    const getOperateCommands = async () =>
      (await app.getPublishedTexts(`ServerProducerToClient${lamp}`)).filter(text => text.includes('operate'));
    await waitUntilOn(relay);
    app.loseCoverage();
    // The first command is lost on the broken connection. By the second tap, the app knows that it is disconnected.
    for (let taps = 0; taps < 2; taps++) {
      await relay.click();
      await closeLostCommandAlert(app.page);
    }
    await app.leaveAppFor(phone, 5 * minutes);
    await pause(3000);
    expect(await getOperateCommands()).toEqual([]);
    await waitUntilOn(relay);
    await app.leaveAppFor(phone, 5 * minutes);
    await relay.click();
    await waitUntilOff(relay);
    expect(await getOperateCommands()).toHaveLength(1);
  },
);

test.concurrent.each(phoneKinds)(
  '%s: a submitted time slot is sent before the phone sleeps, and only once',
  async phone => {
    const app = await openDevice(frostGuard);
    const { page, tap } = app;
    const getSlotCommands = async () =>
      (await app.getPublishedTexts(`ServerProducerToClient${frostGuard}`)).filter(text => text.includes('addtemp'));
    await tap('Temp Reserve');
    await app.button('Edit').nth(2).click();
    await page.getByTestId('value-0').fill('13.5');
    await tap('Submit');
    await app.leaveAppFor(phone, night, () => waitFor(async () => expect(await getSlotCommands()).toHaveLength(1)));
    await app.button('Edit').nth(2).waitFor();
    await pause(3000);
    expect(await getSlotCommands()).toHaveLength(1);
  },
);

test.concurrent.each(phoneKinds)(
  '%s: a firmware upgrade that ends while the app is in the background is shown as completed',
  async phone => {
    const app = await openDevice(pcStick);
    const { page } = app;
    const { record } = (await app.getDevices()).find(({ mac }) => mac === pcStick)!;
    await page.getByTestId('upgrade').click();
    await app.waitForOverlay(/Upgrading.../);
    await app.leaveAppFor(phone, 10 * minutes, () => pause(10_000));
    await page.getByTestId('upgrade').waitFor({ state: 'detached' });
    await page.getByTestId('busy').waitFor({ state: 'detached' });
    await pause(1000);
    expect(app.shownMessages.toast, record.guJianBanBen ?? '').toEqual(['Upgrade completed']);
  },
);

test.concurrent.each(phoneKinds)(
  "%s: after a night in the background, a clock's screen loads the weather again and shows the light's present state",
  async phone => {
    const app = await openDevice(weatherClock);
    const { page } = app;
    const light = page.getByRole('switch', { name: 'Night light' });
    await waitUntilOn(light);
    await waitForTextIn(page.getByTestId('weather-today'), 'aqi:');
    await app.clearLog();
    await app.leaveAppFor(phone, night, () =>
      app.publishAsOtherPhone(`APPWT${weatherClock}`, '{"method":"lightsw","param":0}'),
    );
    await waitFor(async () =>
      expect((await app.getLog()).some(({ path }) => path?.includes('getWeatherInfo'))).toBe(true),
    );
    await waitUntilOff(light);
  },
);

test.concurrent('a visible app without the focus notices that its connection hangs, and reconnects', async () => {
  const app = await openAppWithBadConnection();
  const { page } = app;
  const relay = page.getByTestId('relay');
  await app.openTile(lamp);
  await waitUntilOn(relay);
  await page.evaluate(() => {
    document.hasFocus = () => false;
    window.dispatchEvent(new Event('blur'));
  });
  app.stallConnection();
  await app.publishAsOtherPhone(`ServerProducerToClient${lamp}`, '{"method":"operate","switch":"close"}');
  await waitFor(async () => expect(await relay.getAttribute('aria-checked')).toBe('false'), 60_000);
});
