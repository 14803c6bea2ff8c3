/** The settings pages of thermostats, against the sandbox's devices and back end. */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { isOn, openPerson, reads } from '../person.mts';

const floor = 'A4:C1:38:00:00:05';
const propagator = 'A4:C1:38:00:00:1D';
const tank = 'A4:C1:38:00:01:0B';

function createSettingsHelpers(page: Page) {
  const getRow = (id: string) => page.getByTestId('settings-page').getByTestId(id);
  return {
    getRow,
    /** Through a door, until that shows, and back. */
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

async function openInGreenhouse(mac: string, language: 'en' | 'zh') {
  const person = await openPerson({ language, height: 1600 });
  const { page } = person;
  await page.getByText('Greenhouse', { exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  await page.getByTestId('reading').getByText(/\d/).first().waitFor();
  return {
    ...person,
    ...createSettingsHelpers(page),
    openSettings: () => page.getByTestId('header-button').last().click(),
  };
}

async function openThermostat() {
  const person = await openPerson();
  const { page } = person;
  await page.getByTestId(`tile-${floor}`).getByText('客厅地暖').click();
  await page.getByTestId('reading').waitFor();
  const openSettings = () => page.getByTestId('header-button').last().click();
  return { ...person, ...createSettingsHelpers(page), openSettings };
}

test.concurrent('a thermostat is set, and its screen follows; then it is renamed and deleted', async () => {
  const person = await openThermostat();
  const { page, getRow, setSwitch, tap, back, openSettings } = person;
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
  for (const channel of ['wechatNotice', 'phoneNotice', 'smsNotice', 'emailNotice']) await setSwitch(channel, true);
  await setSwitch('smsNotice', false);
  await isOn(getRow('emailNotice'), true);
  await person.picture('thermostat-settings');

  await person.device(floor, { silent: true });
  await getRow('led').click();
  await page.getByTestId('busy-close').click();
  await isOn(getRow('led'), false);
  await person.device(floor, { silent: false });

  await person.visitSubpage('smsNotice-icon', page.getByText('Receive SMS phone number'));
  await person.visitSubpage('log', page.getByTestId('startTime'));
  await person.visitSubpage('share', page.getByText('The device is not shared to any user'));

  await getRow('name').click();
  await person.fill('Name:', 'Floor (east)');
  await tap('Confirm');
  await soon(async () => expect((await person.log()).some(({ text }) => text?.includes('Floor (east)'))).toBe(true));
  await back();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await page.getByTestId('reading').getByText(/℉|°F/).waitFor();
  await soon(async () => expect(await readHighestLabel()).toBeGreaterThan(50));
  await back();

  await page.getByTestId(`tile-${floor}`).getByText('Floor (east)').click();
  await page.getByTestId('reading').waitFor();
  await openSettings();
  await isOn(getRow('phoneNotice'), true);
  await getRow('delete').click();
  await tap('Confirm');
  await person.toast(/./);
  await page.getByTestId('reading').waitFor({ state: 'detached' });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await page.getByTestId(`tile-${floor}`).waitFor({ state: 'detached' });
  expect(person.errors).toEqual([]);
});

test.concurrent('both firmwares fail once, and are then replaced from the page', async () => {
  const person = await openThermostat();
  const { page, getRow, tap, toast } = person;
  const countRefreshes = async () => (await person.published(`PowerRefresh${floor}`)).length;
  const upgrade = async (id: string) => {
    await getRow(id).click();
    await tap('Ok');
  };
  await person.openSettings();

  await reads(getRow('firmware'), /^Temp Firmware Version1\.0\.7Last 1\.2\.0$/);
  // The list has asked on that topic too.
  await person.clearLog();
  await person.device(floor, { fail: { stage: 2, err: 9 } });
  await upgrade('firmware');
  await toast('upgrade fails, error code: 9');
  await upgrade('firmware');
  await person.cover(/Start upgrade/);
  await person.picture('thermostat-settings-upgrade');
  await reads(getRow('firmware'), /^Temp Firmware Version1\.2\.0Is last$/);
  await soon(async () => expect(await countRefreshes()).toBe(1));

  await person.device(floor, { fail: { stage: 2, err: 7 } });
  await upgrade('wifi');
  await toast('upgrade fails, error code: 7');
  await upgrade('wifi');
  await toast('Upgrade completed');
  await reads(getRow('wifi'), /^WiFi firmware versionV1\.3\.5Is last$/);
  expect(await countRefreshes()).toBe(2);

  // Older modules report where the screen beneath listens too.
  await person.device(floor, {
    publish: { topic: `ClientProducerToServer${floor}`, text: '{method:"upload",param:4}' },
  });
  await toast('upgrade fails, error code: 4');
  expect(await page.getByTestId('toast').count()).toBe(1);
  expect(person.errors).toEqual([]);
});

test.concurrent("a regulator's page that opens during an outage gets its record, and the device takes every setting", async () => {
  const person = await openInGreenhouse(propagator, 'zh');
  const { page, field, getRow, setSwitch, visitSubpage } = person;
  await person.breakBroker(2);
  await person.openSettings();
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
  await field('设备地址').fill('12');
  await page.keyboard.press('Enter');
  await soon(async () => expect(await field('设备地址').inputValue()).toBe('12'));

  await getRow('city').click();
  await page.getByRole('textbox').last().fill('上海');
  await page.getByTestId('city').filter({ hasText: '上海' }).first().click();
  await reads(getRow('city'), /^城市上海$/);
  const addresses = (await person.published(`APPWT${propagator}`)).filter(text => text.includes('SlaveAdd'));
  expect(addresses).toEqual([expect.stringContaining('"param":12,')]);

  await visitSubpage('records', page.getByTestId('row'));
  await person.setCredits(propagator, 100);
  await visitSubpage('frequency', page.getByTestId('interval'));
  await visitSubpage('wifi', page.getByText('固件升级'));
  expect(person.faults()).toEqual([]);
});

test.concurrent("a level controller's page sets its mode and leads to its own logs", async () => {
  const { page, setSwitch, visitSubpage, openSettings, back, errors } = await openInGreenhouse(tank, 'en');
  await openSettings();
  await setSwitch('mode-M', true);
  await visitSubpage('log', page.getByTestId('startTime'));
  await visitSubpage('records', page.getByTestId('row'));
  await back();
  await page.getByTestId('relay').waitFor();
  expect(errors).toEqual([]);
});
