/** Browser tests for the settings pages of thermostats, regulators and level controllers. */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { isOn, openPerson, reads } from '../person.mts';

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
      await isOn(getRow(id), !on);
      await getRow(id).click();
      await isOn(getRow(id), on);
    },
  };
}

async function openGreenhouseDevice(mac: string, language: 'en' | 'zh') {
  const desk = await openPerson({ language, height: 1600 });
  const { page } = desk;
  await page.getByText('Greenhouse', { exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  await page.getByTestId('reading').getByText(/\d/).first().waitFor();
  return {
    ...desk,
    ...createSettingsHelpers(page),
    openSettings: () => page.getByTestId('header-button').last().click(),
  };
}

async function openThermostat() {
  const desk = await openPerson();
  const { page } = desk;
  await page.getByTestId(`tile-${floorHeating}`).getByText('客厅地暖').click();
  await page.getByTestId('reading').waitFor();
  const openSettings = () => page.getByTestId('header-button').last().click();
  return { ...desk, ...createSettingsHelpers(page), openSettings };
}

test.concurrent("changed settings appear on a thermostat's screen, and it can be renamed and deleted", async () => {
  const desk = await openThermostat();
  const { page, getRow, setSwitch, tap, back, openSettings } = desk;
  const readHighestLabel = async () => {
    const labels = await page.getByTestId('line-chart').locator('text').allTextContents();
    return Math.max(...labels.map(Number).filter(Number.isFinite));
  };
  await soon(async () => expect(await readHighestLabel()).toBeGreaterThan(10));
  expect(await readHighestLabel()).toBeLessThan(50);
  await openSettings();

  await setSwitch('unit-F', true);
  await setSwitch('led', false);
  await setSwitch('mode-M', true);
  await setSwitch('notice', true);
  await setSwitch('wechatNotice', true);
  // The other channels have no receivers yet, so the page opens where the user can add one.
  for (const channel of ['phoneNotice', 'smsNotice', 'emailNotice'])
    await desk.visitSubpage(channel, page.getByTestId('add-receiver'));
  await setSwitch('smsNotice', false);
  await isOn(getRow('emailNotice'), true);
  await desk.picture('thermostat-settings');

  await desk.device(floorHeating, { silent: true });
  await getRow('led').click();
  await page.getByTestId('busy-close').click();
  await isOn(getRow('led'), false);
  await desk.device(floorHeating, { silent: false });

  await desk.visitSubpage('smsNotice-icon', page.getByText('Receive SMS phone number'));
  await desk.visitSubpage('log', page.getByTestId('startTime'));
  await desk.visitSubpage('share', page.getByText('The device is not shared to any user'));

  await getRow('name').click();
  await desk.fill('Name:', 'Floor (east)');
  await tap('Confirm');
  await soon(async () => expect((await desk.log()).some(({ text }) => text?.includes('Floor (east)'))).toBe(true));
  await back();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await page.getByTestId('reading').getByText(/℉|°F/).waitFor();
  await soon(async () => expect(await readHighestLabel()).toBeGreaterThan(50));
  await back();

  await page.getByTestId(`tile-${floorHeating}`).getByText('Floor (east)').click();
  await page.getByTestId('reading').waitFor();
  await openSettings();
  await isOn(getRow('phoneNotice'), true);
  await getRow('delete').click();
  await tap('Confirm');
  await desk.toast(/./);
  await page.getByTestId('reading').waitFor({ state: 'detached' });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await page.getByTestId(`tile-${floorHeating}`).waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});

test.concurrent('the upgrades of both firmwares work after a failed attempt', async () => {
  const desk = await openThermostat();
  const { page, getRow, tap, toast } = desk;
  const countRefreshes = async () => (await desk.published(`PowerRefresh${floorHeating}`)).length;
  const startUpgrade = async (id: string) => {
    await getRow(id).click();
    await tap('Ok');
  };
  await desk.openSettings();

  await reads(getRow('firmware'), /^Temp Firmware Version1\.0\.7Last 1\.2\.0$/);
  // The device list has sent queries with the topic "PowerRefresh" too.
  await desk.clearLog();
  await desk.device(floorHeating, { fail: { stage: 2, err: 9 } });
  await startUpgrade('firmware');
  await toast('upgrade fails, error code: 9');
  await startUpgrade('firmware');
  await desk.cover(/Start upgrade/);
  await desk.picture('thermostat-settings-upgrade');
  await reads(getRow('firmware'), /^Temp Firmware Version1\.2\.0Is last$/);
  await soon(async () => expect(await countRefreshes()).toBe(1));

  await desk.device(floorHeating, { fail: { stage: 2, err: 7 } });
  await startUpgrade('wifi');
  await toast('upgrade fails, error code: 7');
  await startUpgrade('wifi');
  await toast('Upgrade completed');
  await reads(getRow('wifi'), /^WiFi firmware versionV1\.3\.5Is last$/);
  expect(await countRefreshes()).toBe(2);

  // Older modules report the result with a topic that the main screen below handles too. Only one toast must appear.
  await desk.device(floorHeating, {
    publish: { topic: `ClientProducerToServer${floorHeating}`, text: '{method:"upload",param:4}' },
  });
  await toast('upgrade fails, error code: 4');
  expect(await page.getByTestId('toast').count()).toBe(1);
  expect(desk.errors).toEqual([]);
});

test.concurrent("a regulator's settings page loads after a reconnect, and every setting can be changed", async () => {
  const desk = await openGreenhouseDevice(propagator, 'zh');
  const { page, field, getRow, setSwitch, visitSubpage } = desk;
  await desk.breakBroker(2);
  await desk.openSettings();
  await reads(getRow('zone'), /^时区东八区$/);

  await getRow('zone').click();
  await page.getByRole('radio', { name: '东九区' }).click();
  await reads(getRow('zone'), /^时区东九区$/);
  await setSwitch('unit-1', true);
  await setSwitch('beep', false);
  await setSwitch('lock', true);
  await getRow('rate').click();
  await page.getByRole('radio', { name: '115200' }).click();
  await reads(getRow('rate'), /^波特率:115200$/);

  await field('设备地址').fill('248');
  await expect(field('设备地址').inputValue()).resolves.toBe('1');
  // After a refused number, the field refuses further keys for a second.
  await page.waitForTimeout(1100);
  await field('设备地址').fill('12');
  await page.keyboard.press('Enter');
  await soon(async () => expect(await field('设备地址').inputValue()).toBe('12'));

  await getRow('city').click();
  await page.getByRole('textbox').last().fill('上海');
  await page.getByTestId('city').filter({ hasText: '上海' }).first().click();
  await reads(getRow('city'), /^城市上海$/);
  const addressCommands = (await desk.published(`APPWT${propagator}`)).filter(text => text.includes('SlaveAdd'));
  expect(addressCommands).toEqual([expect.stringContaining('"param":12,')]);

  await visitSubpage('records', page.getByTestId('row'));
  await desk.setCredits(propagator, 100);
  await visitSubpage('frequency', page.getByTestId('interval'));
  await visitSubpage('wifi', page.getByText('固件升级'));
  expect(desk.faults()).toEqual([]);
});

test.concurrent("a level controller's settings page changes its mode and opens its logs", async () => {
  const { page, setSwitch, visitSubpage, openSettings, back, errors } = await openGreenhouseDevice(rainTank, 'en');
  await openSettings();
  await setSwitch('mode-M', true);
  await visitSubpage('log', page.getByTestId('startTime'));
  await visitSubpage('records', page.getByTestId('row'));
  await back();
  await page.getByTestId('relay').waitFor();
  expect(errors).toEqual([]);
});
