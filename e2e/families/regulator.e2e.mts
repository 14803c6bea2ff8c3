/** Browser tests for single regulators and the multi-channel controller. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForTextIn, waitUntilOn } from '../openAppWithInput.mts';

const seedFridge = 'A4:C1:38:00:04:01';
const germinator = 'A4:C1:38:00:05:05';
const ventilationFan = 'A4:C1:38:00:05:06';
const climateCabinets = 'A4:C1:38:00:05:07';

async function openGreenhouseCategory(mac: string) {
  const app = await openAppWithInput({ height: 2400 });
  const { page } = app;
  await page.getByText('Greenhouse', { exact: true }).click();
  const tile = page.getByTestId(`tile-${mac}`);
  const createHelpers = (container: Locator) => {
    const getControl = (role: 'switch' | 'checkbox' | 'radio', name: string, checked?: boolean) =>
      container.getByRole(role, { name, exact: true, checked });
    return {
      container,
      getControl,
      tapButton: (name: string | RegExp) => container.getByRole('button', { name }).click(),
      /** Taps a control and waits until it has the new state. */
      async setControl(role: 'switch' | 'checkbox' | 'radio', name: string, checked = true) {
        await getControl(role, name, !checked).click();
        await getControl(role, name, checked).waitFor();
      },
      async enterNumber(testID: string, text: string, displayedValue: string) {
        await container.getByTestId(testID).click();
        await app.enterOnKeypad(text);
        await waitForTextIn(container.getByTestId(testID), displayedValue);
      },
      async waitForCountdown() {
        const time = container.getByRole('timer').filter({ hasText: /\d/ });
        const first = (await time.textContent())!;
        await waitFor(async () => expect((await time.textContent())! < first).toBe(true));
      },
    };
  };
  return {
    ...app,
    tile,
    createHelpers,
    /** Opens the device and waits for its controls. Before that, the settings button in the header does nothing. */
    async openScreen() {
      await tile.click({ position: { x: 30, y: 20 } });
      await page.getByTestId(/^(regulator|multi-channel)$/).waitFor();
    },
    regulator: createHelpers(page.getByTestId('regulator')),
    getChannelCard: (number: number) => createHelpers(page.getByTestId(`channel-${number}`)),
  };
}

test.concurrent('every control of a regulator works, and its chart can show 24 or 72 hours', async () => {
  const app = await openGreenhouseCategory(seedFridge);
  const { page, tap } = app;
  const { container, getControl, tapButton, setControl, enterNumber } = app.regulator;
  await app.openScreen();
  await waitForTextIn(container.getByTestId('work-state'), /refrigeration|cooling/);
  await enterNumber('first', '-2.5', '-2.5℃');
  await enterNumber('second', '3', '3.0℃');
  await enterNumber('delay', '1200', '1200s');
  await setControl('switch', 'Delay');
  await setControl('radio', 'Heat');
  await enterNumber('low', '-9', '-9.0');
  await enterNumber('high', '0', '0.0');
  await setControl('checkbox', 'Low');
  await setControl('checkbox', 'High');
  await waitForTextIn(container.getByTestId('fault'), 'High temp');

  await setControl('radio', 'Manual');
  await setControl('switch', 'alarm shutdown');
  await waitUntilOn(getControl('switch', 'alarm shutdown'));
  await container.getByTestId('relay').click();
  await app.waitForToast('In alarm or emergency stop state, the relay cannot be operated');
  await setControl('switch', 'alarm shutdown', false);
  await setControl('radio', 'OFF');
  await container.getByTestId('relay').click();
  await app.waitForToast('Cannot operate when powered off');
  await setControl('radio', 'ON');
  await container.getByTestId('relay').click();
  await getControl('switch', 'Open', true).waitFor();
  await tapButton(/^Select power on state/);
  await tap('Open');
  await container.getByText('POE').waitFor();

  await tapButton(/Latch$/);
  await page.getByRole('dialog').getByRole('switch').click();
  await container.getByText('Inch', { exact: true }).waitFor();
  await app.field('Keep time: s').focus();
  await app.fill('Keep time: s', '72.55');
  await tap('Confirm');
  await tapButton(/Inch$/);
  await waitFor(async () => expect(await app.field('Keep time: s').inputValue()).toBe('72.5'));
  await tap('Confirm');
  await tapButton(/Temp offset$/);
  await app.fill('Offset', '-1.5');
  await tap('Confirm');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await tapButton(/Temp offset$/);
  expect(await app.field('Offset').inputValue()).toBe('-1.5');
  await app.tap('Cancel');

  await getControl('radio', '24h', true).waitFor();
  const chartOfOneDay = await container.getByTestId('line-chart').textContent();
  await setControl('radio', '72h');
  expect(await container.getByTestId('line-chart').textContent()).not.toBe(chartOfOneDay);
  await app.saveScreenshot('regulator');

  await page.getByTestId('header-button').last().click();
  await page.getByTestId('unit-1').click();
  await page.locator('[data-testid=unit-1][aria-checked=true]').waitFor();
  await app.goBack();
  await waitForTextIn(container.getByTestId('high'), '32.0℉');
  expect(app.errors).toEqual([]);
});

test.concurrent('a program can be paused and stopped, and reports arrive over the LAN without the broker', async () => {
  const app = await openGreenhouseCategory(germinator);
  const { container, tapButton, waitForCountdown } = app.regulator;
  await app.changePhone({ lan: { devices: [{ mac: germinator, ip: '10.0.0.78', port: 5000 }] } });
  await app.openScreen();
  await waitForCountdown();
  await tapButton('Pause');
  await tapButton('continue');
  await container.getByRole('button', { name: 'Pause' }).waitFor();
  await waitForCountdown();
  await tapButton('Stop');
  await waitForTextIn(container.getByTestId('program'), 'Not run--:--:--');

  await tapButton('List Temp 2/');
  await app.page.getByText('Day and night').waitFor();
  await app.goBack();

  await app.stopBrokerFor(60);
  await app.changeDevice(germinator, { reading: 77 });
  await waitForTextIn(container.getByTestId('reading'), /^7[67]\./);
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('a loop counts down and stops, and an offline regulator only shows its chart', async () => {
  const app = await openGreenhouseCategory(ventilationFan);
  const { container, tapButton, waitForCountdown } = app.regulator;
  await app.openScreen();
  await waitForCountdown();
  await tapButton('Stop');
  await container.getByTestId('loop').waitFor({ state: 'detached' });
  await app.changeDevice(ventilationFan, { online: false });
  await container.getByTestId('relay').waitFor({ state: 'detached' });
  await container.getByTestId('reading').waitFor({ state: 'detached' });
  await container.getByTestId('line-chart').waitFor();
  await app.changeDevice(ventilationFan, { online: true });
  await container.getByTestId('relay').waitFor();
  expect(app.errors).toEqual([]);
});

test.concurrent('the settings page of a multi-channel controller changes its city and deletes it', async () => {
  const app = await openGreenhouseCategory(climateCabinets);
  const { page, tap } = app;
  const { container } = app.createHelpers(page.getByTestId('settings-page'));
  await app.openScreen();
  await page.getByTestId('header-button').last().click();
  await container.getByTestId('share').click();
  await page.getByText('The device is not shared to any user').waitFor();
  await app.goBack();
  await container.getByTestId('city').click();
  await app.fill('Search region', 'Shanghai');
  await page.getByTestId('city').filter({ hasText: 'Shanghai' }).first().click();
  await waitForTextIn(container.getByTestId('city'), 'Shanghai');
  await container.getByTestId('delete').click();
  await tap('Confirm');
  await page.getByTestId('multi-channel').waitFor({ state: 'detached' });
  await app.tile.waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});

test.concurrent("a multi-channel controller can be operated on its cards and on a channel's own screen", async () => {
  const app = await openGreenhouseCategory(climateCabinets);
  const { page, tap, getChannelCard, regulator } = app;
  const controller = app.createHelpers(page.getByTestId('multi-channel'));
  await app.openScreen();
  await getChannelCard(1).waitForCountdown();
  await getChannelCard(1).tapButton('Pause');
  await getChannelCard(1).tapButton('continue');
  await getChannelCard(1).tapButton('Stop');
  await waitForTextIn(getChannelCard(1).container.getByTestId('program'), 'Not run');
  await getChannelCard(2).waitForCountdown();
  await app.saveScreenshot('multi-channel');
  await getChannelCard(2).tapButton('Stop');
  await getChannelCard(2).container.getByTestId('loop').waitFor({ state: 'detached' });

  await getChannelCard(2).tapButton(/^Select power on state/);
  await tap('Close');
  await getChannelCard(2).container.getByText('POD').waitFor();
  await getChannelCard(2).tapButton(/Latch$/);
  await page.getByRole('dialog').getByRole('switch').click();
  await app.fill('Keep time: s', '2.5');
  await tap('Confirm');
  await getChannelCard(2).container.getByText('Inch', { exact: true }).waitFor();
  await waitFor(async () =>
    expect(await app.getPublishedTexts(`APPWT${climateCabinets}`)).toContain('{"method":"insh_time","param":[1,25]}'),
  );
  for (const [number, list] of [
    [1, /^Curve Temp/],
    [1, /^Interval Control/],
    [2, /^Timing/],
    [2, /^Cycle/],
  ] as const) {
    await getChannelCard(number).tapButton(list);
    const programs = page.getByTestId('programs');
    await programs.getByTestId('program').first().waitFor();
    await app.goBack();
    await programs.waitFor({ state: 'detached' });
  }

  await getChannelCard(3).setControl('radio', 'Automatic');
  await getChannelCard(3).enterNumber('first', '55', '55.0%');
  await getChannelCard(3).setControl('radio', 'Dehum');
  await getChannelCard(3).tapButton('Cuttings');
  await regulator.enterNumber('second', '44', '44.0%');
  await page.getByTestId('header-button').last().click();
  await page.getByTestId('settings-page').getByTestId('name').click();
  await app.fill('Name:', 'Ferns');
  await tap('Confirm');
  // It would delete the whole controller.
  expect(await page.getByTestId('delete').count()).toBe(0);
  await app.goBack();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await app.goBack();
  await waitForTextIn(getChannelCard(3).container.getByTestId('second'), '44.0%');
  await getChannelCard(3).container.getByRole('heading', { name: 'Ferns' }).waitFor();
  await app.changeDevice(climateCabinets, { channel: { number: 3, sensor: false } });
  await waitForTextIn(controller.container.getByTestId('overview-3'), 'Sensor err');

  await controller.setControl('switch', 'Alert Tone');
  await controller.setControl('switch', 'Key Lock');
  await controller.setControl('radio', 'OFF');
  await getChannelCard(2).container.getByTestId('relay').click();
  await app.waitForToast('Cannot operate when powered off');
  expect(app.errors).toEqual([]);
});

test.concurrent('a multi-channel controller can be set, and new channel types require a new pairing', async () => {
  const app = await openGreenhouseCategory(climateCabinets);
  const { page, tap } = app;
  const { container } = app.createHelpers(page.getByTestId('settings-page'));
  const openSettings = () => page.getByTestId('header-button').last().click();
  await app.openScreen();
  await openSettings();
  await waitForTextIn(container.getByTestId('zone'), 'UTC+8');
  for (const [row, name] of [
    ['name', 'Cabinets'],
    ['name-2', 'Airing'],
  ] as const) {
    await container.getByTestId(row).click();
    await app.fill('Name:', name);
    await tap('Confirm');
    await waitForTextIn(container.getByTestId(row), name);
  }
  await container.getByTestId('zone').click();
  await page.getByRole('radio', { name: 'UTC+9', exact: true }).click();
  await waitForTextIn(container.getByTestId('zone'), 'UTC+9');
  await container.getByTestId('city').click();
  await app.fill('Search region', 'Hangzhou');
  await page.getByRole('button', { name: /^Hangzhou/ }).click();
  await waitForTextIn(container.getByTestId('city'), 'Hangzhou');
  for (const slider of ['light_lv', 'sleep']) {
    const { width, height } = (await container.getByTestId(slider).boundingBox())!;
    await container.getByTestId(slider).click({ position: { x: width - 1, y: height / 2 } });
  }
  await container.getByText('8分钟').waitFor();
  expect(await app.getPublishedTexts(`APPWT${climateCabinets}`)).toContainEqual(
    expect.stringContaining('"light_lv","param":8,'),
  );
  await container.getByTestId('wifi').click();
  await tap('Ok');
  await app.waitForToast('Upgrade completed');
  await waitForTextIn(container.getByTestId('wifi'), 'Is last');
  await app.goBack();
  await app.getChannelCard(2).container.getByRole('heading', { name: 'Airing' }).waitFor();

  await openSettings();
  await container.getByTestId('channels').click();
  const firstChannel = app.createHelpers(page.getByTestId('setup-1'));
  await firstChannel.setControl('radio', '探头2 (NTC 10K)');
  await app.createHelpers(page.getByRole('radiogroup', { name: '探头2:' })).setControl('radio', 'PT100');
  await firstChannel.getControl('radio', '探头2 (PT100)', true).waitFor();
  await firstChannel.getControl('radio', '湿度').click();
  await page.getByRole('dialog', { name: 'Confirm deletion?' }).waitFor();
  await tap('Confirm');
  await page.getByTestId('multi-channel').waitFor({ state: 'detached' });
  await app.tile.waitFor({ state: 'detached' });
  await page.getByTestId(`tile-${germinator}`).waitFor();
  expect(app.errors).toEqual([]);
});
