/** The pages above a supply's screen, and the AC meter, against the sandbox's devices. */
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
  /** One screen by its test id, and its parts by theirs. */
  const getScreen = (name: string) => {
    const getPart = (id: string) => page.getByTestId(name).getByTestId(id);
    const waitUntilClosed = () => page.getByTestId(name).waitFor({ state: 'detached' });
    return {
      getPart,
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
    async download(click: () => Promise<void>) {
      const [file] = await Promise.all([page.waitForEvent('download'), click()]);
      return readFile(await file.path(), 'utf8');
    },
    /** Through a row of the settings page to what shows behind it, and back. */
    async visitSubpage(id: string, elementOnPage: Locator, act?: () => Promise<void>) {
      await getScreen('settings-page').getPart(id).click();
      await elementOnPage.first().waitFor();
      await act?.();
      await desk.back();
      await elementOnPage.first().waitFor({ state: 'detached' });
    },
  };
}
type DeviceDesk = Awaited<ReturnType<typeof openDevice>>;

test.concurrent.for([
  ['firmware', /1\.2\.0Is last$/],
  ['wifi', /V1\.3\.5Is last$/],
] as const)('a second-generation supply is upgraded from its row "%s"', async ([id, done]) => {
  const desk = await openDevice('02:54');
  const { page, supply, settings } = desk;
  await reads(supply.getPart('V-SET'), '3.30');
  await desk.openSettings();
  await reads(settings.getPart(id), /Last/);
  await settings.getPart(id).click();
  await desk.tap('Upgrade now');
  await desk.tap('Ok');
  await page.getByTestId('upgrade-page').waitFor({ state: 'detached', timeout: 60_000 });
  await settings.leave();
  await desk.openSettings();
  await reads(settings.getPart(id), done);
  expect(desk.faults()).toEqual([]);
});

test.concurrent.for([
  ['a small classic', '02:52', '2.000A', '1.250'],
  ['a big classic', '02:56', '02.00A', '01.25'],
  ['a small second-generation', '02:54', '2.000A', '1.250'],
  ['a big second-generation', 'F2:42', '02.00A', '1.25'],
] as const)('%s supply recalls the group that was edited', async ([, macEnd, storedCurrent, amperes]) => {
  const desk = await openDevice(macEnd);
  const { page, supply, tap } = desk;
  const form = desk.getScreen('data-group');
  await reads(supply.getPart('V-SET'), /\d/);
  await desk.device(desk.mac, { registers: { 34: 0 } });
  await tap('Modify DGP');
  await page.getByRole('radio', { name: 'M2' }).click();
  await reads(form.getPart('V-SET'), '05.00V');
  await reads(form.getPart('I-SET'), storedCurrent);
  for (const [id, keys] of [
    ['V-SET', '7.5'],
    ['I-SET', '1.25'],
  ] as const) {
    await form.getPart(id).click();
    for (const key of [...keys.split(''), 'Confirm']) await tap(key);
  }
  await form.getPart('submit').click();
  await desk.toast('Operation success');
  await form.leave();

  await supply.getPart('EXTRACT-M').click();
  // A tap.
  await drag(page.getByTestId('slider'), 2 / 9, { from: 2 / 9 });
  await tap('Confirm');
  await reads(supply.getPart('V-SET'), '7.50');
  await reads(supply.getPart('I-SET'), amperes);
  expect(desk.faults()).toEqual([]);
});

/** Sets battery and MPPT, and finds both again. */
async function testCharging(desk: DeviceDesk) {
  const { supply } = desk;
  const charging = desk.getScreen('charging');
  const save = () => charging.getPart('save').click().then(charging.waitUntilClosed);
  await supply.getPart('battery').click();
  await holds(charging.getPart('cut-off'), '0.100');
  await charging.getPart('cut-off-switch').click();
  await charging.getPart('cut-off').fill('.0567');
  await charging.getPart('threshold').fill('2.5');
  await save();
  await supply.getPart('battery').click();
  await holds(charging.getPart('cut-off'), '0.057');
  await holds(charging.getPart('threshold'), '2.50');
  await isOn(charging.getPart('cut-off-switch'), true);
  await charging.leave();

  await supply.getPart('mppt').click();
  await holds(charging.getPart('ratio'), '0.80');
  await charging.getPart('ratio').fill('0.5');
  await charging.getPart('save').click();
  await desk.toast('between 0.7~1.0');
  await desk.page.getByTestId('toast').waitFor({ state: 'detached' });
  await charging.getPart('ratio').fill('0.85');
  await save();
  await supply.getPart('mppt').click();
  await holds(charging.getPart('ratio'), '0.85');
  await charging.leave();
}

/** Sets the display, exports what came meanwhile, and finds the settings again. */
async function testDisplaySettings(desk: DeviceDesk) {
  const { page, settings, supply, tap } = desk;
  await desk.openSettings();
  await reads(settings.getPart('zone'), /UTC\+8$/);
  await settings.getPart('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await reads(settings.getPart('zone'), /UTC\+9$/);
  await settings.getPart('notice').click();
  await tap('Ok');
  await isOn(settings.getPart('notice'), true);
  await drag(settings.getPart('sleep'), 1);
  await desk.device(desk.mac, { registers: { 0: 432 } });
  await reads(supply.getPart('voltage'), '04.32V');
  expect(await desk.download(() => settings.getPart('export').click())).toMatch(/INPUT\(V\)\r\n.*,4\.32,/s);
  await settings.leave();

  await desk.device(desk.mac, { registers: { 0: 543 } });
  await reads(supply.getPart('voltage'), '05.43V');
  await desk.openSettings();
  await reads(settings.getPart('zone'), /UTC\+9$/);
  await page.getByTestId('settings-page').getByText('9', { exact: true }).waitFor();
}

async function pickCity({ page, settings, fill }: DeviceDesk) {
  await settings.getPart('city').click();
  await fill('Search region', 'Hangzhou');
  await page.getByTestId('city').filter({ hasText: 'Hangzhou' }).first().click();
  await reads(settings.getPart('city'), 'Hangzhou');
}

test.concurrent('over the broker: charging, the display, the doors; then the supply is deleted', async () => {
  const desk = await openDevice('02:54');
  const { page, settings } = desk;
  await reads(desk.supply.getPart('V-SET'), '3.30');
  await desk.supply.getPart('output').click();
  await reads(desk.supply.getPart('output'), 'OFF');
  await testCharging(desk);
  await testDisplaySettings(desk);

  await pickCity(desk);
  await desk.visitSubpage('log', page.getByTestId('row'));
  await desk.visitSubpage('frequency', page.getByTestId('interval'));
  await desk.visitSubpage('records', page.getByTestId('row'));

  await settings.getPart('delete').click();
  await desk.tap('Confirm');
  await desk.supply.waitUntilClosed();
  await page.getByTestId(`tile-${desk.mac}`).waitFor({ state: 'detached' });
  expect(desk.faults()).toEqual([]);
});

test.concurrent('over Bluetooth while the broker is down', async () => {
  const desk = await openDevice('F1:3F');
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await desk.breakBroker(3600);
  await testCharging(desk);
  await testDisplaySettings(desk);
  await reads(desk.settings.getPart('bluetooth'), 'connect success');
  await desk.phone({ scan: [], drop: true });
  await reads(desk.settings.getPart('bluetooth'), 'Unconnected');
  await desk.settings.getPart('bluetooth').click();
  await desk.phone({ scan: ['velmorax-3f'] });
  await reads(desk.settings.getPart('bluetooth'), 'connect success');
  expect(desk.faults()).toEqual([]);
});

test.concurrent('on the LAN: charging and groups take the broker, the display also works without it', async () => {
  const desk = await openDevice('02:51');
  await reads(desk.supply.getPart('V-SET'), '15.00');
  await soon(async () => expect((await desk.log()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await testCharging(desk);
  await desk.tap('Modify DGP');
  await reads(desk.getScreen('data-group').getPart('V-SET'), /\d/);
  await desk.getScreen('data-group').leave();
  await desk.device(desk.mac, { online: false });
  await desk.device(desk.mac, { registers: { 12: 1400 } });
  await reads(desk.supply.getPart('V-SET'), '14.00');
  await testDisplaySettings(desk);
  await reads(desk.settings.getPart('ip'), '10.0.0.51');
  expect(desk.faults()).toEqual([]);
});

test.concurrent('a supply behind a master has the short page', async () => {
  const desk = await openDevice('00:13');
  await reads(desk.supply.getPart('V-SET'), '5.00');
  await desk.supply.getPart('output').click();
  await reads(desk.supply.getPart('output'), 'OFF');
  await desk.openSettings();
  await reads(desk.settings.getPart('model'), /KP-\d+$/);
  expect(await desk.settings.getPart('delete').count()).toBe(0);
  expect(await desk.published(`APPWT${desk.mac}`)).toContainEqual(expect.stringContaining('"front","add":3,'));
  await desk.visitSubpage('log', desk.page.getByTestId('row'));
  expect(desk.faults()).toEqual([]);
});

test.concurrent("a master's page sets its display, and leaves its list of slaves alive", async () => {
  const desk = await openDevice('F5:A1');
  const { page, settings } = desk;
  await page.getByTestId('slave-1').waitFor();
  await desk.openSettings();
  await reads(settings.getPart('wifi'), /^Master firmware version/);
  await settings.getPart('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await reads(settings.getPart('zone'), /UTC\+9$/);
  await settings.leave();
  await desk.device(desk.mac, { slave: { address: 1, registers: { 0: 432 } } });
  await reads(desk.getScreen('slave-1').getPart('V'), /4\.32/);
  expect(desk.faults()).toEqual([]);
});

test.concurrent('the classic page: its module, and both upgrades fail once and then run to their end', async () => {
  const desk = await openDevice('02:52');
  const { page, settings, tap, mac } = desk;
  const upgrade = (id: string) =>
    settings
      .getPart(id)
      .click()
      .then(() => tap('Ok'));
  await reads(desk.supply.getPart('V-SET'), '12.00');
  await desk.openSettings();
  await reads(settings.getPart('city'), 'Shenzhen');
  await settings.getPart('zone').click();
  await page.getByRole('dialog').getByText('UTC+7', { exact: true }).click();
  await reads(settings.getPart('zone'), /UTC\+7$/);
  await pickCity(desk);
  await settings.getPart('name').click();
  await desk.fill('Name:', 'Bay "2"');
  await tap('Confirm');
  await desk.visitSubpage('records', page.getByTestId('row'));
  await desk.visitSubpage('delays', desk.button('Add'), async () => {
    await tap('Add');
    await page.getByRole('radio', { name: 'Off', exact: true }).click();
    await tap('Save');
    await page.getByTestId('entry').waitFor();
  });
  await reads(settings.getPart('delays'), /1$/);

  const toastCount = desk.said.toast.length;
  await desk.device(mac, { fail: { stage: 2, err: 7 } });
  await upgrade('wifi');
  await desk.toast('upgrade fails, error code: 7');
  await upgrade('wifi');
  await desk.toast('Upgrade completed');
  await reads(settings.getPart('wifi'), /Is last$/);

  await reads(settings.getPart('firmware'), /Last 1\.2\.0$/);
  await desk.device(mac, { fail: { stage: 2, err: 9 } });
  await upgrade('firmware');
  await desk.toast('upgrade fails, error code: 9');
  await upgrade('firmware');
  await desk.cover(/Start upgrade/);
  await reads(settings.getPart('firmware'), /1\.2\.0Is last$/);
  await settings.leave();
  const failed = 'upgrade fails, error code: ';
  expect(desk.said.toast.slice(toastCount)).toEqual([`${failed}7`, 'Upgrade completed', `${failed}9`]);
  await desk.supply.leave();
  await page.getByTestId(`tile-${mac}`).getByText('Bay "2"').waitFor();
  expect(desk.faults()).toEqual([]);
});

test.concurrent('the meter: chart, controls, both exports, an upgrade, and its reports after a visit to the timers', async () => {
  const desk = await openDevice('00:16');
  const { page, settings, tap, mac } = desk;
  const meter = desk.getScreen('meter');
  await reads(meter.getPart('relay'), 'ON');
  await meter.getPart('relay').click();
  await reads(meter.getPart('current'), '0.000A');
  for (const [id, on] of [
    ['beep', false],
    ['charge', true],
    ['lock', true],
  ] as const) {
    await meter.getPart(id).click();
    await isOn(meter.getPart(id), on);
  }
  await desk.device(mac, { registers: { 9: 4 } });
  await reads(meter.getPart('alarm'), 'LVP');
  await meter.getPart('alarm').click();
  await tap('Confirm');
  await reads(meter.getPart('alarm'), /^$/);
  const chart = page.frameLocator('iframe');
  await chart
    .getByText(/^2(29|30)(\.\d+)?$/)
    .first()
    .waitFor();
  await soon(async () =>
    expect(await chart.locator(`path[stroke="${colors.accent}"]`).getAttribute('d')).toMatch(/^M.+[CL]/),
  );
  await desk.picture('meter');
  expect(await desk.download(() => tap('Export'))).toMatch(/Voltage\(V\)\r\n(\d+-\d+,[\d:]{8},2\d\d\.\d\d\r\n){5,}$/);

  await desk.openSettings();
  await settings.getPart('timers').click();
  await page.getByTestId('settings-page').waitFor({ state: 'hidden' });
  await desk.back();
  await page.getByTestId('settings-page').getByRole('button', { name: 'Wechat or Email notification' }).click();
  await tap('Ok');
  await isOn(settings.getPart('notice'), true);
  await desk.device(mac, { registers: { 0: 19_900 } });
  await reads(meter.getPart('voltage'), '199.0V');
  expect(await desk.download(() => settings.getPart('export').click())).toMatch(/,199\.00,0\.000,0\.00,0\.95\r\n/);
  await settings.getPart('wifi').click();
  await tap('Ok');
  await soon(async () => expect(String(await desk.published(`ServerProducerToClient${mac}`))).toContain('codeurl'));
  // The module says how it went while nobody can hear it.
  await desk.breakBroker(8);
  await desk.toast('Upgrade completed');
  await reads(settings.getPart('wifi'), /V1\.3\.5Is last$/);
  await settings.leave();

  await desk.breakBroker(3600);
  await desk.device(mac, { registers: { 0: 20_100 } });
  await reads(meter.getPart('voltage'), '201.0V');
  await desk.phone({ lan: { devices: [] } });
  await desk.breakBroker(0);
  await desk.device(mac, { registers: { 0: 20_200 } });
  await reads(meter.getPart('voltage'), '202.0V');
  expect(desk.faults()).toEqual([]);
});
