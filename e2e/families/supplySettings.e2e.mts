/** Browser tests for the settings, charging and data group pages of power supplies, and for the AC meter. */
import { readFile } from 'node:fs/promises';

import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { colors } from '../../src/widgets/theme.ts';
import { drag, holds, isOn, openPerson, reads } from '../person.mts';

async function openDevice(macEnd: string) {
  const desk = await openPerson();
  const { page } = desk;
  const mac = `A4:C1:38:00:${macEnd}`;
  /** Returns helpers for the screen with this test ID. */
  const getScreen = (name: string) => {
    const getElement = (id: string) => page.getByTestId(name).getByTestId(id);
    const waitUntilClosed = () => page.getByTestId(name).waitFor({ state: 'detached' });
    return {
      getElement,
      waitUntilClosed,
      async leave() {
        await desk.back();
        await waitUntilClosed();
      },
    };
  };
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await page.getByTestId(`tile-${mac}`).click(tileCorner);
  return {
    ...desk,
    mac,
    getScreen,
    supply: getScreen('supply'),
    settings: getScreen('settings-page'),
    openSettings: () => page.getByTestId('header-button').last().click(),
    async downloadFile(click: () => Promise<void>) {
      const [file] = await Promise.all([page.waitForEvent('download'), click()]);
      return readFile(await file.path(), 'utf8');
    },
    /** Opens a subpage with its row on the settings page, and returns. */
    async visitSubpage(id: string, elementOnPage: Locator, actOnSubpage?: () => Promise<void>) {
      await getScreen('settings-page').getElement(id).click();
      await elementOnPage.first().waitFor();
      await actOnSubpage?.();
      await desk.back();
      await elementOnPage.first().waitFor({ state: 'detached' });
    },
  };
}
type DeviceDesk = Awaited<ReturnType<typeof openDevice>>;

test.concurrent.for([
  ['firmware', /1\.2\.0Is last$/],
  ['wifi', /V1\.3\.5Is last$/],
] as const)('the row "%s" on the settings page upgrades a second-generation supply', async ([id, done]) => {
  const desk = await openDevice('02:54');
  const { page, supply, settings } = desk;
  await reads(supply.getElement('V-SET'), '3.30');
  await desk.openSettings();
  await reads(settings.getElement(id), /Last/);
  await settings.getElement(id).click();
  await desk.tap('Upgrade now');
  await desk.tap('Ok');
  await page.getByTestId('upgrade-page').waitFor({ state: 'detached', timeout: 60_000 });
  await settings.leave();
  await desk.openSettings();
  await reads(settings.getElement(id), done);
  expect(desk.faults()).toEqual([]);
});

test.concurrent.for([
  ['a small classic', '02:52', '2.000A', '1.250'],
  ['a big classic', '02:56', '02.00A', '01.25'],
  ['a small second-generation', '02:54', '2.000A', '1.250'],
  ['a big second-generation', 'F2:42', '02.00A', '1.25'],
] as const)(
  '%s supply uses the edited values when their data group is selected',
  async ([, macEnd, storedCurrent, newCurrent]) => {
    const desk = await openDevice(macEnd);
    const { page, supply, tap } = desk;
    const form = desk.getScreen('data-group');
    await reads(supply.getElement('V-SET'), /\d/);
    await desk.device(desk.mac, { registers: { 34: 0 } });
    await tap('Modify DGP');
    await page.getByRole('radio', { name: 'M2' }).click();
    await reads(form.getElement('V-SET'), '05.00V');
    await reads(form.getElement('I-SET'), storedCurrent);
    for (const [id, keys] of [
      ['V-SET', '7.5'],
      ['I-SET', '1.25'],
    ] as const) {
      await form.getElement(id).click();
      await desk.keyIn(keys);
    }
    await form.getElement('submit').click();
    await desk.toast('Operation success');
    await form.leave();

    await supply.getElement('EXTRACT-M').click();
    // Press and release at the same position, which is a tap on M2.
    await drag(page.getByTestId('slider'), 2 / 9, { from: 2 / 9 });
    await tap('Confirm');
    await reads(supply.getElement('V-SET'), '7.50');
    await reads(supply.getElement('I-SET'), newCurrent);
    expect(desk.faults()).toEqual([]);
  },
);

/** Changes the battery and MPPT settings, and checks that they are stored. */
async function testCharging(desk: DeviceDesk) {
  const { supply } = desk;
  const charging = desk.getScreen('charging');
  const save = async () => {
    await charging.getElement('save').click();
    await charging.waitUntilClosed();
  };
  await supply.getElement('battery').click();
  await holds(charging.getElement('cut-off'), '0.100');
  await charging.getElement('cut-off-switch').click();
  await charging.getElement('cut-off').fill('.0567');
  await charging.getElement('threshold').fill('2.5');
  await save();
  await supply.getElement('battery').click();
  await holds(charging.getElement('cut-off'), '0.057');
  await holds(charging.getElement('threshold'), '2.50');
  await isOn(charging.getElement('cut-off-switch'), true);
  await charging.leave();

  await supply.getElement('mppt').click();
  await holds(charging.getElement('ratio'), '0.80');
  await charging.getElement('ratio').fill('0.5');
  await charging.getElement('save').click();
  await desk.toast('between 0.7~1.0');
  await desk.page.getByTestId('toast').waitFor({ state: 'detached' });
  await charging.getElement('ratio').fill('0.85');
  await save();
  await supply.getElement('mppt').click();
  await holds(charging.getElement('ratio'), '0.85');
  await charging.leave();
}

/**
 * Changes the display settings and checks that they are stored. Also exports the readings that have arrived while the
 * settings page was open.
 */
async function testDisplaySettings(desk: DeviceDesk) {
  const { page, settings, supply, tap } = desk;
  await desk.openSettings();
  await reads(settings.getElement('zone'), /UTC\+8$/);
  await settings.getElement('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await reads(settings.getElement('zone'), /UTC\+9$/);
  await settings.getElement('notice').click();
  await tap('Ok');
  await isOn(settings.getElement('notice'), true);
  await drag(settings.getElement('sleep'), 1);
  await desk.device(desk.mac, { registers: { 0: 432 } });
  await reads(supply.getElement('voltage'), '04.32V');
  expect(await desk.downloadFile(() => settings.getElement('export').click())).toMatch(/INPUT\(V\)\r\n.*,4\.32,/s);
  await settings.leave();

  await desk.device(desk.mac, { registers: { 0: 543 } });
  await reads(supply.getElement('voltage'), '05.43V');
  await desk.openSettings();
  await reads(settings.getElement('zone'), /UTC\+9$/);
  await page.getByTestId('settings-page').getByText('9', { exact: true }).waitFor();
}

async function chooseCity({ page, settings, fill }: DeviceDesk) {
  await settings.getElement('city').click();
  await fill('Search region', 'Hangzhou');
  await page.getByTestId('city').filter({ hasText: 'Hangzhou' }).first().click();
  await reads(settings.getElement('city'), 'Hangzhou');
}

test.concurrent('over the broker, a supply can be set and deleted, and its subpages open', async () => {
  const desk = await openDevice('02:54');
  const { page, settings } = desk;
  await reads(desk.supply.getElement('V-SET'), '3.30');
  await desk.supply.getElement('output').click();
  await reads(desk.supply.getElement('output'), 'OFF');
  await testCharging(desk);
  await testDisplaySettings(desk);

  await chooseCity(desk);
  await desk.visitSubpage('log', page.getByTestId('row'));
  await desk.visitSubpage('frequency', page.getByTestId('interval'));
  await desk.visitSubpage('records', page.getByTestId('row'));

  await settings.getElement('delete').click();
  await desk.tap('Confirm');
  await desk.supply.waitUntilClosed();
  await page.getByTestId(`tile-${desk.mac}`).waitFor({ state: 'detached' });
  expect(desk.faults()).toEqual([]);
});

test.concurrent('over Bluetooth, charging and display settings work while the broker is down', async () => {
  const desk = await openDevice('F1:3F');
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await desk.breakBroker(3600);
  await testCharging(desk);
  await testDisplaySettings(desk);
  await reads(desk.settings.getElement('bluetooth'), 'connect success');
  await desk.phone({ scan: [], drop: true });
  await reads(desk.settings.getElement('bluetooth'), 'Unconnected');
  await desk.settings.getElement('bluetooth').click();
  await desk.phone({ scan: ['velmorax-3f'] });
  await reads(desk.settings.getElement('bluetooth'), 'connect success');
  expect(desk.faults()).toEqual([]);
});

test.concurrent('on the LAN, the charging settings work, and the display settings also without the broker', async () => {
  const desk = await openDevice('02:51');
  await reads(desk.supply.getElement('V-SET'), '15.00');
  await soon(async () => expect((await desk.log()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await testCharging(desk);
  await desk.tap('Modify DGP');
  await reads(desk.getScreen('data-group').getElement('V-SET'), /\d/);
  await desk.getScreen('data-group').leave();
  await desk.device(desk.mac, { online: false });
  await desk.device(desk.mac, { registers: { 12: 1400 } });
  await reads(desk.supply.getElement('V-SET'), '14.00');
  await testDisplaySettings(desk);
  await reads(desk.settings.getElement('ip'), '10.0.0.51');
  expect(desk.faults()).toEqual([]);
});

test.concurrent('a supply behind a master has a shorter settings page, without a delete button', async () => {
  const desk = await openDevice('00:13');
  await reads(desk.supply.getElement('V-SET'), '5.00');
  await desk.supply.getElement('output').click();
  await reads(desk.supply.getElement('output'), 'OFF');
  await desk.openSettings();
  await reads(desk.settings.getElement('model'), /KP-\d+$/);
  expect(await desk.settings.getElement('delete').count()).toBe(0);
  expect(await desk.published(`APPWT${desk.mac}`)).toContainEqual(expect.stringContaining('"front","add":3,'));
  await desk.visitSubpage('log', desk.page.getByTestId('row'));
  expect(desk.faults()).toEqual([]);
});

test.concurrent("a master's display settings work, and its list of slaves shows new reports afterwards", async () => {
  const desk = await openDevice('F5:A1');
  const { page, settings } = desk;
  await page.getByTestId('slave-1').waitFor();
  await desk.openSettings();
  await reads(settings.getElement('wifi'), /^Master firmware version/);
  await settings.getElement('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await reads(settings.getElement('zone'), /UTC\+9$/);
  await settings.leave();
  await desk.device(desk.mac, { slave: { address: 1, registers: { 0: 432 } } });
  await reads(desk.getScreen('slave-1').getElement('V'), /4\.32/);
  expect(desk.faults()).toEqual([]);
});

test.concurrent("a classic supply's module can be set, and both upgrades work after a failed attempt", async () => {
  const desk = await openDevice('02:52');
  const { page, settings, tap, mac } = desk;
  const startUpgrade = async (id: string) => {
    await settings.getElement(id).click();
    await tap('Ok');
  };
  await reads(desk.supply.getElement('V-SET'), '12.00');
  await desk.openSettings();
  await reads(settings.getElement('city'), 'Shenzhen');
  await settings.getElement('zone').click();
  await page.getByRole('dialog').getByText('UTC+7', { exact: true }).click();
  await reads(settings.getElement('zone'), /UTC\+7$/);
  await chooseCity(desk);
  await settings.getElement('name').click();
  await desk.fill('Name:', 'Bay "2"');
  await tap('Confirm');
  await desk.visitSubpage('records', page.getByTestId('row'));
  await desk.visitSubpage('delays', desk.button('Add'), async () => {
    await tap('Add');
    await page.getByRole('radio', { name: 'Off', exact: true }).click();
    await tap('Save');
    await page.getByTestId('entry').waitFor();
  });
  await reads(settings.getElement('delays'), /1$/);

  const toastCount = desk.said.toast.length;
  await desk.device(mac, { fail: { stage: 2, err: 7 } });
  await startUpgrade('wifi');
  await desk.toast('upgrade fails, error code: 7');
  await startUpgrade('wifi');
  await desk.toast('Upgrade completed');
  await reads(settings.getElement('wifi'), /Is last$/);

  await reads(settings.getElement('firmware'), /Last 1\.2\.0$/);
  await desk.device(mac, { fail: { stage: 2, err: 9 } });
  await startUpgrade('firmware');
  await desk.toast('upgrade fails, error code: 9');
  await startUpgrade('firmware');
  await desk.cover(/Start upgrade/);
  await reads(settings.getElement('firmware'), /1\.2\.0Is last$/);
  await settings.leave();
  const failed = 'upgrade fails, error code: ';
  expect(desk.said.toast.slice(toastCount)).toEqual([`${failed}7`, 'Upgrade completed', `${failed}9`]);
  await desk.supply.leave();
  await page.getByTestId(`tile-${mac}`).getByText('Bay "2"').waitFor();
  expect(desk.faults()).toEqual([]);
});

test.concurrent('an AC meter can be controlled, exported and upgraded, over the broker and the LAN', async () => {
  const desk = await openDevice('00:16');
  const { page, settings, tap, mac } = desk;
  const meter = desk.getScreen('meter');
  await reads(meter.getElement('relay'), 'ON');
  await meter.getElement('relay').click();
  await reads(meter.getElement('current'), '0.000A');
  for (const [id, on] of [
    ['beep', false],
    ['charge', true],
    ['lock', true],
  ] as const) {
    await meter.getElement(id).click();
    await isOn(meter.getElement(id), on);
  }
  await desk.device(mac, { registers: { 9: 4 } });
  await reads(meter.getElement('alarm'), 'LVP');
  await meter.getElement('alarm').click();
  await tap('Confirm');
  await reads(meter.getElement('alarm'), /^$/);
  const chart = page.frameLocator('iframe');
  await chart
    .getByText(/^2(29|30)(\.\d+)?$/)
    .first()
    .waitFor();
  await soon(async () =>
    expect(await chart.locator(`path[stroke="${colors.accent}"]`).getAttribute('d')).toMatch(/^M.+[CL]/),
  );
  await desk.picture('meter');
  expect(await desk.downloadFile(() => tap('Export'))).toMatch(
    /Voltage\(V\)\r\n(\d+-\d+,[\d:]{8},2\d\d\.\d\d\r\n){5,}$/,
  );

  await desk.openSettings();
  await settings.getElement('timers').click();
  await page.getByTestId('settings-page').waitFor({ state: 'hidden' });
  await desk.back();
  await page.getByTestId('settings-page').getByRole('button', { name: 'Wechat or Email notification' }).click();
  await tap('Ok');
  await isOn(settings.getElement('notice'), true);
  await desk.device(mac, { registers: { 0: 19_900 } });
  await reads(meter.getElement('voltage'), '199.0V');
  expect(await desk.downloadFile(() => settings.getElement('export').click())).toMatch(
    /,Power factor\r\n.*,199\.00,0\.000,0\.00,0\.95\r\n/s,
  );
  await settings.getElement('wifi').click();
  await tap('Ok');
  await soon(async () => expect(String(await desk.published(`ServerProducerToClient${mac}`))).toContain('codeurl'));
  // The module reports the result while the phone is disconnected, so the app has to query the version afterwards.
  await desk.breakBroker(8);
  await desk.toast('Upgrade completed');
  await reads(settings.getElement('wifi'), /V1\.3\.5Is last$/);
  await settings.leave();

  await desk.breakBroker(3600);
  await desk.device(mac, { registers: { 0: 20_100 } });
  await reads(meter.getElement('voltage'), '201.0V');
  await desk.phone({ lan: { devices: [] } });
  await desk.breakBroker(0);
  await desk.device(mac, { registers: { 0: 20_200 } });
  await reads(meter.getElement('voltage'), '202.0V');
  expect(desk.faults()).toEqual([]);
});
