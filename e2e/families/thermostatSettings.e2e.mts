/** Browser tests for the settings pages of thermostats, regulators and level controllers. */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForSwitch, waitForTextIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

const floorHeating = 'A4:C1:38:00:00:05';
const propagator = 'A4:C1:38:00:00:1D';
const rainTank = 'A4:C1:38:00:01:0B';

function createSettingsHelpers(page: Page) {
  const getRow = (id: string) => page.getByTestId('settings-page').getByTestId(id);
  return {
    getRow,
    /** Opens a subpage with its row on the settings page, and returns. */
    async visitSubpage(id: string, elementOnPage: Locator) {
      await getRow(id).click();
      const visibleElement = elementOnPage.filter({ visible: true }).first();
      await visibleElement.waitFor();
      await page.getByTestId('back').last().click();
      await elementOnPage.first().waitFor({ state: 'detached' });
    },
    async setSwitch(id: string, on: boolean) {
      await waitForSwitch(getRow(id), !on);
      await getRow(id).click();
      await waitForSwitch(getRow(id), on);
    },
  };
}

async function openGreenhouseDevice(mac: string, language: 'en' | 'zh') {
  const app = await openAppWithInput({ language, height: 1600 });
  const { page } = app;
  await page.getByText('Greenhouse', { exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  await page.getByTestId('reading').getByText(/\d/).first().waitFor();
  return {
    ...app,
    ...createSettingsHelpers(page),
    openSettings: () => page.getByTestId('header-button').last().click(),
  };
}

async function openThermostat() {
  const app = await openAppWithInput();
  const { page } = app;
  await page.getByTestId(`tile-${floorHeating}`).getByText('客厅地暖').click();
  await page.getByTestId('reading').waitFor();
  const openSettings = () => page.getByTestId('header-button').last().click();
  return { ...app, ...createSettingsHelpers(page), openSettings };
}

test.concurrent("changed settings appear on a thermostat's screen, and it can be renamed and deleted", async () => {
  const app = await openThermostat();
  const { page, getRow, setSwitch, tap, goBack, openSettings } = app;
  const readHighestLabel = async () => {
    const labels = await page.getByTestId('line-chart').locator('text').allTextContents();
    return Math.max(...labels.map(Number).filter(Number.isFinite));
  };
  await waitFor(async () => expect(await readHighestLabel()).toBeGreaterThan(10));
  expect(await readHighestLabel()).toBeLessThan(50);
  await openSettings();

  await setSwitch('unit-F', true);
  await setSwitch('led', false);
  await setSwitch('mode-M', true);
  await setSwitch('notice', true);
  await setSwitch('wechatNotice', true);
  // The other channels have no receivers yet, so the page opens where the user can add one.
  for (const channel of ['phoneNotice', 'smsNotice', 'emailNotice'])
    await app.visitSubpage(channel, page.getByTestId('add-receiver'));
  await setSwitch('smsNotice', false);
  await waitUntilOn(getRow('emailNotice'));
  await app.saveScreenshot('thermostat-settings');

  await app.changeDevice(floorHeating, { silent: true });
  await getRow('led').click();
  await page.getByTestId('busy-close').click();
  await waitUntilOff(getRow('led'));
  await app.changeDevice(floorHeating, { silent: false });

  await app.visitSubpage('smsNotice-icon', page.getByText('Receive SMS phone number'));
  await app.visitSubpage('log', page.getByTestId('startTime'));
  await app.visitSubpage('share', page.getByText('The device is not shared to any user'));

  await getRow('name').click();
  await app.fill('Name:', 'Floor (east)');
  await tap('Confirm');
  await waitFor(async () => expect((await app.getLog()).some(({ text }) => text?.includes('Floor (east)'))).toBe(true));
  await goBack();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await page.getByTestId('reading').getByText(/℉|°F/).waitFor();
  await waitFor(async () => expect(await readHighestLabel()).toBeGreaterThan(50));
  await goBack();

  await page.getByTestId(`tile-${floorHeating}`).getByText('Floor (east)').click();
  await page.getByTestId('reading').waitFor();
  await openSettings();
  await waitUntilOn(getRow('phoneNotice'));
  await getRow('delete').click();
  await tap('Confirm');
  await app.waitForToast(/./);
  await page.getByTestId('reading').waitFor({ state: 'detached' });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await page.getByTestId(`tile-${floorHeating}`).waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});

test.concurrent('the upgrades of both firmwares work after a failed attempt', async () => {
  const app = await openThermostat();
  const { page, getRow, tap, waitForToast } = app;
  const countRefreshes = async () => (await app.getPublishedTexts(`PowerRefresh${floorHeating}`)).length;
  const startUpgrade = async (id: string) => {
    await getRow(id).click();
    await tap('Ok');
  };
  await app.openSettings();

  await waitForTextIn(getRow('firmware'), /^Temp Firmware Version1\.0\.7Last 1\.2\.0$/);
  // The device list has sent queries with the topic "PowerRefresh" too.
  await app.clearLog();
  await app.changeDevice(floorHeating, { fail: { stage: 2, err: 9 } });
  await startUpgrade('firmware');
  await waitForToast('upgrade fails, error code: 9');
  await startUpgrade('firmware');
  await app.waitForOverlay(/Start upgrade/);
  await app.saveScreenshot('thermostat-settings-upgrade');
  await waitForTextIn(getRow('firmware'), /^Temp Firmware Version1\.2\.0Is last$/);
  await waitFor(async () => expect(await countRefreshes()).toBe(1));

  await app.changeDevice(floorHeating, { fail: { stage: 2, err: 7 } });
  await startUpgrade('wifi');
  await waitForToast('upgrade fails, error code: 7');
  await startUpgrade('wifi');
  await waitForToast('Upgrade completed');
  await waitForTextIn(getRow('wifi'), /^WiFi firmware versionV1\.3\.5Is last$/);
  expect(await countRefreshes()).toBe(2);

  // Older modules report the result with a topic that the main screen below handles too. Only one toast must appear.
  await app.changeDevice(floorHeating, {
    publish: { topic: `ClientProducerToServer${floorHeating}`, text: '{method:"upload",param:4}' },
  });
  await waitForToast('upgrade fails, error code: 4');
  expect(await page.getByTestId('toast').count()).toBe(1);
  expect(app.errors).toEqual([]);
});

test.concurrent("a regulator's settings page loads after a reconnect, and every setting can be changed", async () => {
  const app = await openGreenhouseDevice(propagator, 'zh');
  const { page, field, getRow, setSwitch, visitSubpage } = app;
  await app.stopBrokerFor(2);
  await app.openSettings();
  await waitForTextIn(getRow('zone'), /^时区东八区$/);

  await getRow('zone').click();
  await page.getByRole('radio', { name: '东九区' }).click();
  await waitForTextIn(getRow('zone'), /^时区东九区$/);
  await setSwitch('unit-1', true);
  await setSwitch('beep', false);
  await setSwitch('lock', true);
  await getRow('rate').click();
  await page.getByRole('radio', { name: '115200' }).click();
  await waitForTextIn(getRow('rate'), /^波特率:115200$/);

  await field('设备地址').fill('248');
  await expect(field('设备地址').inputValue()).resolves.toBe('1');
  // After a refused number, the field refuses further keys for a second.
  await page.waitForTimeout(1100);
  await field('设备地址').fill('12');
  await page.keyboard.press('Enter');
  await waitFor(async () => expect(await field('设备地址').inputValue()).toBe('12'));

  await getRow('city').click();
  await page.getByRole('textbox').last().fill('上海');
  await page.getByTestId('city').filter({ hasText: '上海' }).first().click();
  await waitForTextIn(getRow('city'), /^城市上海$/);
  const addressCommands = (await app.getPublishedTexts(`APPWT${propagator}`)).filter(text => text.includes('SlaveAdd'));
  expect(addressCommands).toEqual([expect.stringContaining('"param":12,')]);

  await visitSubpage('records', page.getByTestId('row'));
  await app.setCredits(propagator, 100);
  await visitSubpage('frequency', page.getByTestId('interval'));
  await visitSubpage('wifi', page.getByText('固件升级'));
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent("a level controller's settings page changes its mode and opens its logs", async () => {
  const { page, setSwitch, visitSubpage, openSettings, goBack, errors } = await openGreenhouseDevice(rainTank, 'en');
  await openSettings();
  await setSwitch('mode-M', true);
  await visitSubpage('log', page.getByTestId('startTime'));
  await visitSubpage('records', page.getByTestId('row'));
  await goBack();
  await page.getByTestId('relay').waitFor();
  expect(errors).toEqual([]);
});
