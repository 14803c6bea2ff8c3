/** The settings pages of thermostats, against the sandbox's devices and back end. */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { isOn, openPerson, reads } from '../person.mts';

const floor = 'A4:C1:38:00:00:05';
const propagator = 'A4:C1:38:00:00:1D';
const tank = 'A4:C1:38:00:01:0B';

function settingsOf(page: Page) {
  const row = (id: string) => page.getByTestId('settings-page').getByTestId(id);
  return {
    row,
    /** Through a door, until that shows, and back. */
    async visit(id: string, shown: Locator) {
      await row(id).click();
      const sign = shown.filter({ visible: true }).first();
      await sign.waitFor();
      await page.getByTestId('back').last().click();
      await shown.first().waitFor({ state: 'detached' });
    },
    async turn(id: string, on: boolean) {
      await isOn(row(id), !on);
      await row(id).click();
      await isOn(row(id), on);
    },
  };
}

async function openInGreenhouse(mac: string, language: 'en' | 'zh') {
  const person = await openPerson({ language, height: 1600 });
  const { page } = person;
  await page.getByText('Greenhouse', { exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  await page.getByTestId('reading').getByText(/\d/).first().waitFor();
  return { ...person, ...settingsOf(page), toSettings: () => page.getByTestId('header-button').last().click() };
}

async function openThermostat() {
  const person = await openPerson();
  const { page } = person;
  await page.getByTestId(`tile-${floor}`).getByText('客厅地暖').click();
  await page.getByTestId('reading').waitFor();
  const toSettings = () => page.getByTestId('header-button').last().click();
  return { ...person, ...settingsOf(page), toSettings };
}

test.concurrent('a thermostat is set, and its screen follows; then it is renamed and deleted', async () => {
  const person = await openThermostat();
  const { page, row, turn, tap, back, toSettings } = person;
  const hottest = async () => {
    const labels = await page.getByTestId('line-chart').locator('text').allTextContents();
    return Math.max(...labels.map(Number).filter(Number.isFinite));
  };
  await soon(async () => expect(await hottest()).toBeGreaterThan(10));
  expect(await hottest()).toBeLessThan(50);
  await toSettings();

  await turn('unit-F', true);
  await turn('led', false);
  await turn('mode-M', true);
  await turn('notice', true);
  for (const channel of ['wechatNotice', 'phoneNotice', 'smsNotice', 'emailNotice']) await turn(channel, true);
  await turn('smsNotice', false);
  await isOn(row('emailNotice'), true);
  await person.picture('thermostat-settings');

  await person.device(floor, { silent: true });
  await row('led').click();
  await page.getByTestId('busy-close').click();
  await isOn(row('led'), false);
  await person.device(floor, { silent: false });

  await person.visit('smsNotice-icon', page.getByText('Receive SMS phone number'));
  await person.visit('log', page.getByTestId('startTime'));
  await person.visit('share', page.getByText('The device is not shared to any user'));

  await row('name').click();
  await person.fill('Name:', 'Floor (east)');
  await tap('Confirm');
  await soon(async () => expect((await person.log()).some(({ text }) => text?.includes('Floor (east)'))).toBe(true));
  await back();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await page.getByTestId('reading').getByText(/℉|°F/).waitFor();
  await soon(async () => expect(await hottest()).toBeGreaterThan(50));
  await back();

  await page.getByTestId(`tile-${floor}`).getByText('Floor (east)').click();
  await page.getByTestId('reading').waitFor();
  await toSettings();
  await isOn(row('phoneNotice'), true);
  await row('delete').click();
  await tap('Confirm');
  await person.toast(/./);
  await page.getByTestId('reading').waitFor({ state: 'detached' });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await page.getByTestId(`tile-${floor}`).waitFor({ state: 'detached' });
  expect(person.errors).toEqual([]);
});

test.concurrent('both firmwares fail once, and are then replaced from the page', async () => {
  const person = await openThermostat();
  const { page, row, tap, toast } = person;
  const refreshes = async () => (await person.published(`PowerRefresh${floor}`)).length;
  const upgrade = async (id: string) => {
    await row(id).click();
    await tap('Ok');
  };
  await person.toSettings();

  await reads(row('firmware'), /^Temp Firmware Version1\.0\.7Last 1\.2\.0$/);
  // The list has asked on that topic too.
  await person.clearLog();
  await person.device(floor, { fail: { stage: 2, err: 9 } });
  await upgrade('firmware');
  await toast('upgrade fails, error code: 9');
  await upgrade('firmware');
  await person.cover(/Start upgrade/);
  await person.picture('thermostat-settings-upgrade');
  await reads(row('firmware'), /^Temp Firmware Version1\.2\.0Is last$/);
  await soon(async () => expect(await refreshes()).toBe(1));

  await person.device(floor, { fail: { stage: 2, err: 7 } });
  await upgrade('wifi');
  await toast('upgrade fails, error code: 7');
  await upgrade('wifi');
  await toast('Upgrade completed');
  await reads(row('wifi'), /^WiFi firmware versionV1\.3\.5Is last$/);
  expect(await refreshes()).toBe(2);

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
  const { page, field, row, turn, visit } = person;
  await person.breakBroker(2);
  await person.toSettings();
  await reads(row('zone'), /^时区东八区$/);

  await row('zone').click();
  await page.getByRole('radio', { name: '东九区' }).click();
  await reads(row('zone'), /^时区东九区$/);
  await turn('unit-1', true);
  await turn('beep', false);
  await turn('lock', true);
  await row('rate').click();
  await page.getByRole('radio', { name: '115200' }).click();
  await reads(row('rate'), /^波特率:115200$/);

  await field('设备地址').fill('248');
  await expect(field('设备地址').inputValue()).resolves.toBe('1');
  await field('设备地址').fill('12');
  await page.keyboard.press('Enter');
  await soon(async () => expect(await field('设备地址').inputValue()).toBe('12'));

  await row('city').click();
  await page.getByRole('textbox').last().fill('上海');
  await page.getByTestId('city').filter({ hasText: '上海' }).first().click();
  await reads(row('city'), /^城市上海$/);
  const addresses = (await person.published(`APPWT${propagator}`)).filter(text => text.includes('SlaveAdd'));
  expect(addresses).toEqual([expect.stringContaining('"param":12,')]);

  await visit('records', page.getByTestId('row'));
  await person.setCredits(propagator, 100);
  await visit('frequency', page.getByTestId('interval'));
  await visit('wifi', page.getByText('固件升级'));
  expect(person.faults()).toEqual([]);
});

test.concurrent("a level controller's page sets its mode and leads to its own logs", async () => {
  const { page, turn, visit, toSettings, back, errors } = await openInGreenhouse(tank, 'en');
  await toSettings();
  await turn('mode-M', true);
  await visit('log', page.getByTestId('startTime'));
  await visit('records', page.getByTestId('row'));
  await back();
  await page.getByTestId('relay').waitFor();
  expect(errors).toEqual([]);
});
