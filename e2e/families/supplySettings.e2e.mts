/** The pages above a supply's screen, and the AC meter, against the sandbox's devices. */
import { readFile } from 'node:fs/promises';

import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { colors } from '../../src/widgets/theme.ts';
import { drag, holds, isOn, openPerson, reads } from '../person.mts';

async function atDevice(end: string) {
  const desk = await openPerson();
  const { page } = desk;
  const mac = `A4:C1:38:00:${end}`;
  /** One screen by its test id, and its parts by theirs. */
  const screen = (name: string) => {
    const part = (id: string) => page.getByTestId(name).getByTestId(id);
    const gone = () => page.getByTestId(name).waitFor({ state: 'detached' });
    return {
      part,
      gone,
      async leave() {
        await desk.back();
        await gone();
      },
    };
  };
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await page.getByTestId(`tile-${mac}`).click(tileCorner);
  return {
    ...desk,
    mac,
    screen,
    supply: screen('supply'),
    settings: screen('settings-page'),
    toSettings: () => page.getByTestId('header-button').last().click(),
    async download(click: () => Promise<void>) {
      const [file] = await Promise.all([page.waitForEvent('download'), click()]);
      return readFile(await file.path(), 'utf8');
    },
    /** Through a row of the settings page to what shows behind it, and back. */
    async visit(id: string, there: Locator, act?: () => Promise<void>) {
      await screen('settings-page').part(id).click();
      await there.first().waitFor();
      await act?.();
      await desk.back();
      await there.first().waitFor({ state: 'detached' });
    },
  };
}
type AtDevice = Awaited<ReturnType<typeof atDevice>>;

test.concurrent.for([
  ['firmware', /1\.2\.0Is last$/],
  ['wifi', /V1\.3\.5Is last$/],
] as const)('a second-generation supply is upgraded from its row "%s"', async ([id, done]) => {
  const desk = await atDevice('02:54');
  const { page, supply, settings } = desk;
  await reads(supply.part('V-SET'), '3.30');
  await desk.toSettings();
  await reads(settings.part(id), /Last/);
  await settings.part(id).click();
  await desk.tap('Upgrade now');
  await desk.tap('Ok');
  await page.getByTestId('upgrade-page').waitFor({ state: 'detached', timeout: 60_000 });
  await settings.leave();
  await desk.toSettings();
  await reads(settings.part(id), done);
  expect(desk.faults()).toEqual([]);
});

test.concurrent.for([
  ['a small classic', '02:52', '2.000A', '1.250'],
  ['a big classic', '02:56', '02.00A', '01.25'],
  ['a small second-generation', '02:54', '2.000A', '1.250'],
  ['a big second-generation', 'F2:42', '02.00A', '1.25'],
] as const)('%s supply recalls the group that was edited', async ([, end, stored, amperes]) => {
  const desk = await atDevice(end);
  const { page, supply, tap } = desk;
  const form = desk.screen('data-group');
  await reads(supply.part('V-SET'), /\d/);
  await desk.device(desk.mac, { registers: { 34: 0 } });
  await tap('Modify DGP');
  await page.getByRole('radio', { name: 'M2' }).click();
  await reads(form.part('V-SET'), '05.00V');
  await reads(form.part('I-SET'), stored);
  for (const [id, keys] of [
    ['V-SET', '7.5'],
    ['I-SET', '1.25'],
  ] as const) {
    await form.part(id).click();
    for (const key of [...keys.split(''), 'Confirm']) await tap(key);
  }
  await form.part('submit').click();
  await desk.toast('Operation success');
  await form.leave();

  await supply.part('EXTRACT-M').click();
  // A tap.
  await drag(page.getByTestId('slider'), 2 / 9, { from: 2 / 9 });
  await tap('Confirm');
  await reads(supply.part('V-SET'), '7.50');
  await reads(supply.part('I-SET'), amperes);
  expect(desk.faults()).toEqual([]);
});

/** Sets battery and MPPT, and finds both again. */
async function charge(desk: AtDevice) {
  const { supply } = desk;
  const charging = desk.screen('charging');
  const save = () => charging.part('save').click().then(charging.gone);
  await supply.part('battery').click();
  await holds(charging.part('cut-off'), '0.100');
  await charging.part('cut-off-switch').click();
  await charging.part('cut-off').fill('.0567');
  await charging.part('threshold').fill('2.5');
  await save();
  await supply.part('battery').click();
  await holds(charging.part('cut-off'), '0.057');
  await holds(charging.part('threshold'), '2.50');
  await isOn(charging.part('cut-off-switch'), true);
  await charging.leave();

  await supply.part('mppt').click();
  await holds(charging.part('ratio'), '0.80');
  await charging.part('ratio').fill('0.5');
  await charging.part('save').click();
  await desk.toast('between 0.7~1.0');
  await desk.page.getByTestId('toast').waitFor({ state: 'detached' });
  await charging.part('ratio').fill('0.85');
  await save();
  await supply.part('mppt').click();
  await holds(charging.part('ratio'), '0.85');
  await charging.leave();
}

/** Sets the display, exports what came meanwhile, and finds the settings again. */
async function setDisplay(desk: AtDevice) {
  const { page, settings, supply, tap } = desk;
  await desk.toSettings();
  await reads(settings.part('zone'), /UTC\+8$/);
  await settings.part('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await reads(settings.part('zone'), /UTC\+9$/);
  await settings.part('notice').click();
  await tap('Ok');
  await isOn(settings.part('notice'), true);
  await drag(settings.part('sleep'), 1);
  await desk.device(desk.mac, { registers: { 0: 432 } });
  await reads(supply.part('voltage'), '04.32V');
  expect(await desk.download(() => settings.part('export').click())).toMatch(/INPUT\(V\)\r\n.*,4\.32,/s);
  await settings.leave();

  await desk.device(desk.mac, { registers: { 0: 543 } });
  await reads(supply.part('voltage'), '05.43V');
  await desk.toSettings();
  await reads(settings.part('zone'), /UTC\+9$/);
  await page.getByTestId('settings-page').getByText('9', { exact: true }).waitFor();
}

async function pickCity({ page, settings, fill }: AtDevice) {
  await settings.part('city').click();
  await fill('Search region', 'Hangzhou');
  await page.getByTestId('city').filter({ hasText: 'Hangzhou' }).first().click();
  await reads(settings.part('city'), 'Hangzhou');
}

test.concurrent('over the broker: charging, the display, the doors; then the supply is deleted', async () => {
  const desk = await atDevice('02:54');
  const { page, settings } = desk;
  await reads(desk.supply.part('V-SET'), '3.30');
  await desk.supply.part('output').click();
  await reads(desk.supply.part('output'), 'OFF');
  await charge(desk);
  await setDisplay(desk);

  await pickCity(desk);
  await desk.visit('log', page.getByTestId('row'));
  await desk.visit('frequency', page.getByTestId('interval'));
  await desk.visit('records', page.getByTestId('row'));

  await settings.part('delete').click();
  await desk.tap('Confirm');
  await desk.supply.gone();
  await page.getByTestId(`tile-${desk.mac}`).waitFor({ state: 'detached' });
  expect(desk.faults()).toEqual([]);
});

test.concurrent('over Bluetooth while the broker is down', async () => {
  const desk = await atDevice('F1:3F');
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await desk.breakBroker(3600);
  await charge(desk);
  await setDisplay(desk);
  await reads(desk.settings.part('bluetooth'), 'connect success');
  await desk.phone({ scan: [], drop: true });
  await reads(desk.settings.part('bluetooth'), 'Unconnected');
  await desk.settings.part('bluetooth').click();
  await desk.phone({ scan: ['velmorax-3f'] });
  await reads(desk.settings.part('bluetooth'), 'connect success');
  expect(desk.faults()).toEqual([]);
});

test.concurrent('on the LAN: charging and groups take the broker, the display also works without it', async () => {
  const desk = await atDevice('02:51');
  await reads(desk.supply.part('V-SET'), '15.00');
  await soon(async () => expect((await desk.log()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await charge(desk);
  await desk.tap('Modify DGP');
  await reads(desk.screen('data-group').part('V-SET'), /\d/);
  await desk.screen('data-group').leave();
  await desk.device(desk.mac, { online: false });
  await desk.device(desk.mac, { registers: { 12: 1400 } });
  await reads(desk.supply.part('V-SET'), '14.00');
  await setDisplay(desk);
  await reads(desk.settings.part('ip'), '10.0.0.51');
  expect(desk.faults()).toEqual([]);
});

test.concurrent('a supply behind a master has the short page', async () => {
  const desk = await atDevice('00:13');
  await reads(desk.supply.part('V-SET'), '5.00');
  await desk.supply.part('output').click();
  await reads(desk.supply.part('output'), 'OFF');
  await desk.toSettings();
  await reads(desk.settings.part('model'), /KP-\d+$/);
  expect(await desk.settings.part('delete').count()).toBe(0);
  expect(await desk.published(`APPWT${desk.mac}`)).toContainEqual(expect.stringContaining('"front","add":3,'));
  await desk.visit('log', desk.page.getByTestId('row'));
  expect(desk.faults()).toEqual([]);
});

test.concurrent("a master's page sets its display, and leaves its list of slaves alive", async () => {
  const desk = await atDevice('F5:A1');
  const { page, settings } = desk;
  await page.getByTestId('slave-1').waitFor();
  await desk.toSettings();
  await reads(settings.part('wifi'), /^Master firmware version/);
  await settings.part('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await reads(settings.part('zone'), /UTC\+9$/);
  await settings.leave();
  await desk.device(desk.mac, { slave: { address: 1, registers: { 0: 432 } } });
  await reads(desk.screen('slave-1').part('V'), /4\.32/);
  expect(desk.faults()).toEqual([]);
});

test.concurrent('the classic page: its module, and both upgrades fail once and then run to their end', async () => {
  const desk = await atDevice('02:52');
  const { page, settings, tap, mac } = desk;
  const upgrade = (id: string) =>
    settings
      .part(id)
      .click()
      .then(() => tap('Ok'));
  await reads(desk.supply.part('V-SET'), '12.00');
  await desk.toSettings();
  await reads(settings.part('city'), 'Shenzhen');
  await settings.part('zone').click();
  await page.getByRole('dialog').getByText('UTC+7', { exact: true }).click();
  await reads(settings.part('zone'), /UTC\+7$/);
  await pickCity(desk);
  await settings.part('name').click();
  await desk.fill('Name:', 'Bay "2"');
  await tap('Confirm');
  await desk.visit('records', page.getByTestId('row'));
  await desk.visit('delays', desk.button('Add'), async () => {
    await tap('Add');
    await page.getByRole('radio', { name: 'Off', exact: true }).click();
    await tap('Save');
    await page.getByTestId('entry').waitFor();
  });
  await reads(settings.part('delays'), /1$/);

  const before = desk.said.toast.length;
  await desk.device(mac, { fail: { stage: 2, err: 7 } });
  await upgrade('wifi');
  await desk.toast('upgrade fails, error code: 7');
  await upgrade('wifi');
  await desk.toast('Upgrade completed');
  await reads(settings.part('wifi'), /Is last$/);

  await reads(settings.part('firmware'), /Last 1\.2\.0$/);
  await desk.device(mac, { fail: { stage: 2, err: 9 } });
  await upgrade('firmware');
  await desk.toast('upgrade fails, error code: 9');
  await upgrade('firmware');
  await desk.cover(/Start upgrade/);
  await reads(settings.part('firmware'), /1\.2\.0Is last$/);
  await settings.leave();
  const failed = 'upgrade fails, error code: ';
  expect(desk.said.toast.slice(before)).toEqual([`${failed}7`, 'Upgrade completed', `${failed}9`]);
  await desk.supply.leave();
  await page.getByTestId(`tile-${mac}`).getByText('Bay "2"').waitFor();
  expect(desk.faults()).toEqual([]);
});

test.concurrent('the meter: chart, controls, both exports, an upgrade, and its reports after a visit to the timers', async () => {
  const desk = await atDevice('00:16');
  const { page, settings, tap, mac } = desk;
  const meter = desk.screen('meter');
  await reads(meter.part('relay'), 'ON');
  await meter.part('relay').click();
  await reads(meter.part('current'), '0.000A');
  for (const [id, on] of [
    ['beep', false],
    ['charge', true],
    ['lock', true],
  ] as const) {
    await meter.part(id).click();
    await isOn(meter.part(id), on);
  }
  await desk.device(mac, { registers: { 9: 4 } });
  await reads(meter.part('alarm'), 'LVP');
  await meter.part('alarm').click();
  await tap('Confirm');
  await reads(meter.part('alarm'), /^$/);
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

  await desk.toSettings();
  await settings.part('timers').click();
  await page.getByTestId('settings-page').waitFor({ state: 'hidden' });
  await desk.back();
  await page.getByTestId('settings-page').getByRole('button', { name: 'Wechat or Email notification' }).click();
  await tap('Ok');
  await isOn(settings.part('notice'), true);
  await desk.device(mac, { registers: { 0: 19_900 } });
  await reads(meter.part('voltage'), '199.0V');
  expect(await desk.download(() => settings.part('export').click())).toMatch(/,199\.00,0\.000,0\.00,0\.95\r\n/);
  await settings.part('wifi').click();
  await tap('Ok');
  await soon(async () => expect(String(await desk.published(`ServerProducerToClient${mac}`))).toContain('codeurl'));
  // The module says how it went while nobody can hear it.
  await desk.breakBroker(8);
  await desk.toast('Upgrade completed');
  await reads(settings.part('wifi'), /V1\.3\.5Is last$/);
  await settings.leave();

  await desk.breakBroker(3600);
  await desk.device(mac, { registers: { 0: 20_100 } });
  await reads(meter.part('voltage'), '201.0V');
  await desk.phone({ lan: { devices: [] } });
  await desk.breakBroker(0);
  await desk.device(mac, { registers: { 0: 20_200 } });
  await reads(meter.part('voltage'), '202.0V');
  expect(desk.faults()).toEqual([]);
});
