/** Browser tests for the settings, charging and data group pages of power supplies, and for the AC meter. */
import { readFile } from 'node:fs/promises';

import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { colors } from '../../src/widgets/theme.ts';
import { waitFor } from '../openApp.mts';
import {
  drag,
  openAppWithInput,
  waitForSwitch,
  waitForTextIn,
  waitForValueIn,
  waitUntilOn,
} from '../openAppWithInput.mts';

async function openDevice(macEnd: string) {
  const app = await openAppWithInput();
  const { page } = app;
  const mac = `A4:C1:38:00:${macEnd}`;
  /** Returns helpers for the screen with this test ID. */
  const getScreen = (name: string) => {
    const getElement = (id: string) => page.getByTestId(name).getByTestId(id);
    const waitUntilClosed = () => page.getByTestId(name).waitFor({ state: 'detached' });
    return {
      getElement,
      waitUntilClosed,
      async leave() {
        await app.goBack();
        await waitUntilClosed();
      },
    };
  };
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await app.openTile(mac);
  return {
    ...app,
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
      await app.goBack();
      await elementOnPage.first().waitFor({ state: 'detached' });
    },
  };
}
type DeviceApp = Awaited<ReturnType<typeof openDevice>>;

test.concurrent.for([
  ['firmware', /1\.2\.0Is last$/],
  ['wifi', /V1\.3\.5Is last$/],
] as const)('the row "%s" on the settings page upgrades a second-generation supply', async ([id, done]) => {
  const app = await openDevice('02:54');
  const { page, supply, settings } = app;
  await waitForTextIn(supply.getElement('V-SET'), '3.30');
  await app.openSettings();
  await waitForTextIn(settings.getElement(id), /Last/);
  await settings.getElement(id).click();
  await app.tap('Upgrade now');
  await app.tap('Ok');
  await page.getByTestId('upgrade-page').waitFor({ state: 'detached', timeout: 60_000 });
  await settings.leave();
  await app.openSettings();
  await waitForTextIn(settings.getElement(id), done);
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent.for([
  ['a small classic', '02:52', '2.000A', '1.250'],
  ['a big classic', '02:56', '02.00A', '01.25'],
  ['a small second-generation', '02:54', '2.000A', '1.250'],
  ['a big second-generation', 'F2:42', '02.00A', '1.25'],
] as const)(
  '%s supply uses the edited values when their data group is selected',
  async ([, macEnd, storedCurrent, newCurrent]) => {
    const app = await openDevice(macEnd);
    const { page, supply, tap } = app;
    const form = app.getScreen('data-group');
    await waitForTextIn(supply.getElement('V-SET'), /\d/);
    await app.changeDevice(app.mac, { registers: { 34: 0 } });
    await tap('Modify DGP');
    await page.getByRole('radio', { name: 'M2' }).click();
    await waitForTextIn(form.getElement('V-SET'), '05.00V');
    await waitForTextIn(form.getElement('I-SET'), storedCurrent);
    for (const [id, keys] of [
      ['V-SET', '7.5'],
      ['I-SET', '1.25'],
    ] as const) {
      await form.getElement(id).click();
      await app.enterOnKeypad(keys);
    }
    await form.getElement('submit').click();
    await app.waitForToast('Operation success');
    await form.leave();

    await supply.getElement('EXTRACT-M').click();
    await waitForTextIn(page.getByTestId('slider-value'), 'M0');
    // Press and release at the same position, which is a tap on M2.
    await drag(page.getByTestId('slider'), 2 / 9, { from: 2 / 9 });
    await tap('Confirm');
    await waitForTextIn(supply.getElement('V-SET'), '7.50');
    await waitForTextIn(supply.getElement('I-SET'), newCurrent);
    expect(app.getUnexpectedErrors()).toEqual([]);
  },
);

/** Changes the battery and MPPT settings, and checks that they are stored. */
async function testCharging(app: DeviceApp) {
  const { supply } = app;
  const charging = app.getScreen('charging');
  const save = async () => {
    await charging.getElement('save').click();
    await charging.waitUntilClosed();
  };
  await supply.getElement('battery').click();
  await waitForValueIn(charging.getElement('cut-off'), '0.100');
  await charging.getElement('cut-off-switch').click();
  await charging.getElement('cut-off').fill('.0567');
  await charging.getElement('threshold').fill('2.5');
  await save();
  await supply.getElement('battery').click();
  await waitForValueIn(charging.getElement('cut-off'), '0.057');
  await waitForValueIn(charging.getElement('threshold'), '2.50');
  await waitUntilOn(charging.getElement('cut-off-switch'));
  await charging.leave();

  await supply.getElement('mppt').click();
  await waitForValueIn(charging.getElement('ratio'), '0.80');
  await charging.getElement('ratio').fill('0.5');
  await charging.getElement('save').click();
  await app.waitForToast('between 0.7~1.0');
  await app.page.getByTestId('toast').waitFor({ state: 'detached' });
  await charging.getElement('ratio').fill('0.85');
  await save();
  await supply.getElement('mppt').click();
  await waitForValueIn(charging.getElement('ratio'), '0.85');
  await charging.leave();
}

/**
 * Changes the display settings and checks that they are stored. Also exports the readings that have arrived while the
 * settings page was open.
 */
async function testDisplaySettings(app: DeviceApp) {
  const { page, settings, supply, tap } = app;
  await app.openSettings();
  await waitForTextIn(settings.getElement('zone'), /UTC\+8$/);
  await settings.getElement('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await waitForTextIn(settings.getElement('zone'), /UTC\+9$/);
  await settings.getElement('notice').click();
  await tap('Ok');
  await waitUntilOn(settings.getElement('notice'));
  await drag(settings.getElement('sleep'), 1);
  await app.changeDevice(app.mac, { registers: { 0: 432 } });
  await waitForTextIn(supply.getElement('voltage'), '04.32V');
  expect(await app.downloadFile(() => settings.getElement('export').click())).toMatch(/INPUT\(V\)\r\n.*,4\.32,/s);
  await settings.leave();

  await app.changeDevice(app.mac, { registers: { 0: 543 } });
  await waitForTextIn(supply.getElement('voltage'), '05.43V');
  await app.openSettings();
  await waitForTextIn(settings.getElement('zone'), /UTC\+9$/);
  await page.getByTestId('settings-page').getByText('9', { exact: true }).waitFor();
}

async function chooseCity({ page, settings, fill }: DeviceApp) {
  await settings.getElement('city').click();
  await fill('Search region', 'Hangzhou');
  await page.getByTestId('city').filter({ hasText: 'Hangzhou' }).first().click();
  await waitForTextIn(settings.getElement('city'), 'Hangzhou');
}

test.concurrent('over the broker, a supply can be set and deleted, and its subpages open', async () => {
  const app = await openDevice('02:54');
  const { page, settings } = app;
  await waitForTextIn(app.supply.getElement('V-SET'), '3.30');
  await app.supply.getElement('output').click();
  await waitForTextIn(app.supply.getElement('output'), 'OFF');
  await testCharging(app);
  await testDisplaySettings(app);

  await chooseCity(app);
  await app.visitSubpage('log', page.getByTestId('row'));
  await app.visitSubpage('frequency', page.getByTestId('interval'));
  await app.visitSubpage('records', page.getByTestId('row'));

  await settings.getElement('delete').click();
  await app.tap('Confirm');
  await app.supply.waitUntilClosed();
  await page.getByTestId(`tile-${app.mac}`).waitFor({ state: 'detached' });
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('over Bluetooth, charging and display settings work while the broker is down', async () => {
  const app = await openDevice('F1:3F');
  await waitFor(async () => expect((await app.getLog()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await app.stopBrokerFor(3600);
  await testCharging(app);
  await testDisplaySettings(app);
  await waitForTextIn(app.settings.getElement('bluetooth'), 'connect success');
  await app.changePhone({ scan: [], drop: true });
  await waitForTextIn(app.settings.getElement('bluetooth'), 'Unconnected');
  await app.settings.getElement('bluetooth').click();
  await app.changePhone({ scan: ['velmorax-3f'] });
  await waitForTextIn(app.settings.getElement('bluetooth'), 'connect success');
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('on the LAN, the charging settings work, and the display settings also without the broker', async () => {
  const app = await openDevice('02:51');
  await waitForTextIn(app.supply.getElement('V-SET'), '15.00');
  await waitFor(async () => expect((await app.getLog()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await testCharging(app);
  await app.tap('Modify DGP');
  await waitForTextIn(app.getScreen('data-group').getElement('V-SET'), /\d/);
  await app.getScreen('data-group').leave();
  await app.changeDevice(app.mac, { online: false });
  await app.changeDevice(app.mac, { registers: { 12: 1400 } });
  await waitForTextIn(app.supply.getElement('V-SET'), '14.00');
  await testDisplaySettings(app);
  await waitForTextIn(app.settings.getElement('ip'), '10.0.0.51');
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('a supply behind a master has a shorter settings page, without a delete button', async () => {
  const app = await openDevice('00:13');
  await waitForTextIn(app.supply.getElement('V-SET'), '5.00');
  await app.supply.getElement('output').click();
  await waitForTextIn(app.supply.getElement('output'), 'OFF');
  await app.openSettings();
  await waitForTextIn(app.settings.getElement('model'), /KP-\d+$/);
  expect(await app.settings.getElement('delete').count()).toBe(0);
  expect(await app.getPublishedTexts(`APPWT${app.mac}`)).toContainEqual(expect.stringContaining('"front","add":3,'));
  await app.visitSubpage('log', app.page.getByTestId('row'));
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent("a master's display settings work, and its list of slaves shows new reports afterwards", async () => {
  const app = await openDevice('F5:A1');
  const { page, settings } = app;
  await page.getByTestId('slave-1').waitFor();
  await app.openSettings();
  await waitForTextIn(settings.getElement('wifi'), /^Master firmware version/);
  await settings.getElement('zone').click();
  await page.getByRole('dialog').getByText('UTC+9', { exact: true }).click();
  await waitForTextIn(settings.getElement('zone'), /UTC\+9$/);
  await settings.leave();
  await app.changeDevice(app.mac, { slave: { address: 1, registers: { 0: 432 } } });
  await waitForTextIn(app.getScreen('slave-1').getElement('V'), /4\.32/);
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent("a classic supply's module can be set, and both upgrades work after a failed attempt", async () => {
  const app = await openDevice('02:52');
  const { page, settings, tap, mac } = app;
  const startUpgrade = async (id: string) => {
    await settings.getElement(id).click();
    await tap('Ok');
  };
  await waitForTextIn(app.supply.getElement('V-SET'), '12.00');
  await app.openSettings();
  await waitForTextIn(settings.getElement('city'), 'Shenzhen');
  await settings.getElement('zone').click();
  await page.getByRole('dialog').getByText('UTC+7', { exact: true }).click();
  await waitForTextIn(settings.getElement('zone'), /UTC\+7$/);
  await chooseCity(app);
  await settings.getElement('name').click();
  await app.fill('Name:', 'Bay "2"');
  await tap('Confirm');
  await app.visitSubpage('records', page.getByTestId('row'));
  await app.visitSubpage('delays', app.button('Add'), async () => {
    await tap('Add');
    await page.getByRole('radio', { name: 'Off', exact: true }).click();
    await tap('Save');
    await page.getByTestId('entry').waitFor();
  });
  await waitForTextIn(settings.getElement('delays'), /1$/);

  const toastCount = app.shownMessages.toast.length;
  await app.changeDevice(mac, { fail: { stage: 2, err: 7 } });
  await startUpgrade('wifi');
  await app.waitForToast('upgrade fails, error code: 7');
  await startUpgrade('wifi');
  await app.waitForToast('Upgrade completed');
  await waitForTextIn(settings.getElement('wifi'), /Is last$/);

  await waitForTextIn(settings.getElement('firmware'), /Last 1\.2\.0$/);
  await app.changeDevice(mac, { fail: { stage: 2, err: 9 } });
  await startUpgrade('firmware');
  await app.waitForToast('upgrade fails, error code: 9');
  await startUpgrade('firmware');
  await app.waitForOverlay(/Start upgrade/);
  await waitForTextIn(settings.getElement('firmware'), /1\.2\.0Is last$/);
  await settings.leave();
  const failed = 'upgrade fails, error code: ';
  expect(app.shownMessages.toast.slice(toastCount)).toEqual([`${failed}7`, 'Upgrade completed', `${failed}9`]);
  await app.supply.leave();
  await page.getByTestId(`tile-${mac}`).getByText('Bay "2"').waitFor();
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('an AC meter can be controlled, exported and upgraded, over the broker and the LAN', async () => {
  const app = await openDevice('00:16');
  const { page, settings, tap, mac } = app;
  const meter = app.getScreen('meter');
  await waitForTextIn(meter.getElement('relay'), 'ON');
  await meter.getElement('relay').click();
  await waitForTextIn(meter.getElement('current'), '0.000A');
  for (const [id, on] of [
    ['beep', false],
    ['charge', true],
    ['lock', true],
  ] as const) {
    await meter.getElement(id).click();
    await waitForSwitch(meter.getElement(id), on);
  }
  await app.changeDevice(mac, { registers: { 9: 4 } });
  await waitForTextIn(meter.getElement('alarm'), 'LVP');
  await meter.getElement('alarm').click();
  await tap('Confirm');
  await waitForTextIn(meter.getElement('alarm'), /^$/);
  const chart = page.frameLocator('iframe');
  await chart
    .getByText(/^2(29|30)(\.\d+)?$/)
    .first()
    .waitFor();
  await waitFor(async () =>
    expect(await chart.locator(`path[stroke="${colors.accent}"]`).getAttribute('d')).toMatch(/^M.+[CL]/),
  );
  await app.saveScreenshot('meter');
  expect(await app.downloadFile(() => tap('Export'))).toMatch(
    /Voltage\(V\)\r\n(\d+-\d+,[\d:]{8},2\d\d\.\d\d\r\n){5,}$/,
  );

  await app.openSettings();
  await settings.getElement('timers').click();
  await page.getByTestId('settings-page').waitFor({ state: 'hidden' });
  await app.goBack();
  await page.getByTestId('settings-page').getByRole('button', { name: 'Wechat or Email notification' }).click();
  await tap('Ok');
  await waitUntilOn(settings.getElement('notice'));
  await app.changeDevice(mac, { registers: { 0: 19_900 } });
  await waitForTextIn(meter.getElement('voltage'), '199.0V');
  expect(await app.downloadFile(() => settings.getElement('export').click())).toMatch(
    /,Power factor\r\n.*,199\.00,0\.000,0\.00,0\.95\r\n/s,
  );
  await settings.getElement('wifi').click();
  await tap('Ok');
  await waitFor(async () =>
    expect(String(await app.getPublishedTexts(`ServerProducerToClient${mac}`))).toContain('codeurl'),
  );
  // The module reports the result while the phone is disconnected, so the app has to query the version afterwards.
  await app.stopBrokerFor(8);
  await app.waitForToast('Upgrade completed');
  await waitForTextIn(settings.getElement('wifi'), /V1\.3\.5Is last$/);
  await settings.leave();

  await app.stopBrokerFor(3600);
  await app.changeDevice(mac, { registers: { 0: 20_100 } });
  await waitForTextIn(meter.getElement('voltage'), '201.0V');
  await app.changePhone({ lan: { devices: [] } });
  await app.restoreBroker();
  await app.changeDevice(mac, { registers: { 0: 20_200 } });
  await waitForTextIn(meter.getElement('voltage'), '202.0V');
  expect(app.getUnexpectedErrors()).toEqual([]);
});
