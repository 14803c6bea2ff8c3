/** Browser tests for heat-and-cool, program and relay thermostats, the level controller and the heating pad. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import {
  closeLostCommandAlert,
  drag,
  openAppWithInput,
  waitForTextIn,
  waitForValueIn,
  waitUntilOff,
} from '../openAppWithInput.mts';

async function openDevice(macEnd: string, category: string, initialState: object = { hold: true }, ip?: string) {
  const mac = `A4:C1:38:00:${macEnd}`;
  const app = await openAppWithInput({ height: 2000 });
  const { page } = app;
  await app.changeDevice(mac, initialState);
  if (ip) await app.changePhone({ lan: { devices: [{ mac, ip, port: 5000 }] } });
  await page.getByRole('tab', { name: category, exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const getControl = (role: 'switch' | 'checkbox' | 'radio', name: string, checked?: boolean) =>
    page.getByRole(role, { name, exact: true, checked });
  return {
    ...app,
    changeOpenDevice: (patch: object) => app.changeDevice(mac, patch),
    /** Taps a control and waits until it has the new state. */
    async setControl(role: 'switch' | 'checkbox' | 'radio', name: string, checked = true) {
      await getControl(role, name, !checked).click();
      await getControl(role, name, checked).waitFor();
    },
    async enterText(testID: string, text: string, displayedText = text) {
      await page.getByTestId(testID).fill(text);
      await page.keyboard.press('Enter');
      await waitForValueIn(page.getByTestId(testID), displayedText);
    },
    getCommands: async (method: RegExp) =>
      (await app.getPublishedTexts(`APPWT${mac}`))
        .filter(text => method.test(text))
        .map(text => text.split(/, ?"time"/)[0]),
    /** Adds a delay and a loop for the relay, and checks that their buttons show the new number. */
    async addDelayAndLoop() {
      await app.tap('Delay');
      await app.tap('Add');
      await getControl('radio', 'Off').click();
      await app.tap('Save');
      await page.getByTestId('entry').waitFor();
      await app.goBack();
      await app.button('Delay 1').waitFor();
      await app.tap('Circle');
      await getControl('radio', 'Off').click();
      await page.getByTestId('zhouQi-hours').click();
      await getControl('radio', '01').click();
      await app.tap('Save');
      await app.waitForToast(/./);
      await app.goBack();
      await app.button('Circle 1').waitFor();
    },
    /** Checks that the open dialog stays open while the device is offline for a moment, and closes it. */
    async testDialogWhileOffline() {
      await page.getByRole('dialog').waitFor();
      await app.changeDevice(mac, { online: false });
      await page.getByText('The device is offline').waitFor();
      await app.changeDevice(mac, { online: true });
      await page.getByTestId('dialog-close').click();
    },
    async visitSettings() {
      await page.getByTestId('header-button').click();
      await page.getByTestId('settings-page').getByTestId('records').waitFor();
      await app.goBack();
      await page.getByTestId('settings-page').waitFor({ state: 'detached' });
    },
  };
}

test.concurrent('a heat-and-cool thermostat gets a typed value when the user leaves the field', async () => {
  const app = await openDevice('00:1B', 'Greenhouse');
  const { page, setControl, enterText } = app;
  await app.changeOpenDevice({ reading: 25 });
  await waitForTextIn(page.getByTestId('work-state'), '(In refrigeration)');
  await app.typeInto(page.getByTestId('hysteresis'), '9');
  await app.typeInto(page.getByTestId('setPoint'), '31。55');
  await app.changeOpenDevice({ reading: 18 });
  await waitForTextIn(page.getByTestId('reading'), '18.0℃');
  const expectedCommands = ['{"method":"btemp","param":9', '{"method":"stemp","param":31.5'];
  expect(await app.getCommands(/temp/)).toEqual(expectedCommands.slice(0, 1));
  await page.getByText('Threshold').click();
  await waitFor(async () => expect(await app.getCommands(/temp/)).toEqual(expectedCommands));
  await waitForValueIn(page.getByTestId('setPoint'), '31.5');
  await waitForTextIn(page.getByTestId('work-state'), '(Heating)');
  await enterText('delay', '15');
  await enterText('high', '17', '17.0');
  await setControl('switch', 'LED:', false);
  await app.tap('Temp offset');
  await app.fill('Offset', '9');
  await app.testDialogWhileOffline();
  await app.tap('Temp offset');
  await waitForValueIn(app.field('Offset'), '0');
  await app.fill('Offset', '1.5');
  await app.tap('Confirm');
  await waitForTextIn(page.getByTestId('reading'), '19.5℃');
  await setControl('radio', 'Manual');
  await setControl('switch', 'Cool');
  await setControl('checkbox', 'High Temp');
  const heatSwitch = page.getByRole('switch', { name: 'Heat', exact: true });
  // The thermostat has switched this off, and reports it later than the other changes.
  await waitUntilOff(heatSwitch);
  await heatSwitch.click();
  await app.waitForToast(/In alarm or emergency stop state/);
  await app.visitSettings();
  expect([await app.getCommands(/temp/), app.errors]).toEqual([expectedCommands, []]);
});

test.concurrent('the segments and the emergency stop of a program work, also after a reconnect', async () => {
  const app = await openDevice('01:06', 'Greenhouse', { hold: true, online: false });
  const { page, setControl, enterText } = app;
  await page.getByText('The device is offline').waitFor();
  await app.changeOpenDevice({ online: true });
  await waitForValueIn(page.getByTestId('step1'), '1.5');
  await enterText('step2', '0.3');
  await enterText('hours2', '5');
  await enterText('minutes2', '45');
  await setControl('switch', '第二段');
  await enterText('preAlarm', '55', '55.0');
  await app.changeOpenDevice({ reading: 60 });
  await page.getByText('温度过高').waitFor();
  await setControl('radio', 'Cool');
  await page.getByText('温度减少').first().waitFor();
  await page.getByTestId('stop').click();
  await app.testDialogWhileOffline();
  await page.getByTestId('stop').click();
  await app.tap('Confirm');
  await waitForTextIn(page.getByTestId('stop'), 'Stop work');
  await page
    .frameLocator('iframe')
    .getByText(/^\d+\/\d+ /)
    .first()
    .waitFor();
  await app.visitSettings();
  expect(app.errors).toEqual([]);

  await page.getByTestId('header-button').click();
  await page.getByRole('radio', { name: 'Manual' }).click();
  await page.getByRole('radio', { name: 'Manual', checked: true }).first().waitFor();
  await app.goBack();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await waitForTextIn(page.getByTestId('reading'), '60.0℃');
  await waitForTextIn(page.getByTestId('stop'), 'Stop work');
  await app.saveScreenshot('thermostat-program-manual');
  await page.getByRole('radio', { name: 'Auto' }).click();
  await page.getByTestId('step1').waitFor();

  await app.clearLog();
  await app.stopBrokerFor(3600);
  await page.getByRole('switch', { name: '第三段' }).click();
  await closeLostCommandAlert(page);
  await app.restoreBroker();
  await waitFor(async () => expect(await app.getCommands(/rTempList/)).not.toEqual([]), 20_000);
  expect(await app.getCommands(/WListEnable/)).toEqual([]);
  await app.changeOpenDevice({ reading: 33 });
  await waitForTextIn(page.getByTestId('reading'), '33.0℃');
  await app.goBack();
  await page.getByTestId('tile-A4:C1:38:00:01:06').getByText('33').waitFor();
});

test.concurrent('a relay thermostat works in both modes, and shows when it was on and off', async () => {
  const app = await openDevice('01:08', 'Greenhouse');
  const { page, setControl, enterText } = app;
  await enterText('setPoint', '26', '26.0');
  await waitForTextIn(page.getByTestId('fact'), '设定值:26℃');
  await app.changeOpenDevice({ state: { 3: 101.5, 4: 'F' } });
  for (const reading of ['reading', 'panel-reading']) await waitForTextIn(page.getByTestId(reading), '101.5℉');
  await waitForTextIn(page.getByTestId('fact'), /设定值:26℉.*波动值:1℉/);
  await app.changeOpenDevice({ state: { 3: 19.2, 4: 'C' } });
  await setControl('switch', 'Delay');
  await app.tap('Temp Reserve');
  await page.getByTestId('entry').first().waitFor();
  await app.goBack();
  await app.changeOpenDevice({ state: { 0: 0, 1: 'M' } });
  // The app ignores a tap on a switch that a report has just changed.
  await page.waitForTimeout(500);
  await page.getByTestId('relay').click();
  await page.getByRole('switch', { name: 'Open', exact: true, checked: true }).waitFor();
  await page.getByRole('button', { name: /^Timer/ }).click();
  await page.getByText('Timer list').waitFor();
  await app.goBack();
  await app.addDelayAndLoop();
  await page.getByTestId('power-on').click();
  await page.getByRole('dialog').getByText('Open').click();
  await waitForTextIn(page.getByTestId('power-on'), 'Open');
  await app.tap('Inching');
  await app.testDialogWhileOffline();
  await app.tap('Inching');
  await page.getByRole('switch', { name: 'Close/Open:' }).click();
  await app.fill('Keep time: s', '5');
  await app.tap('Confirm');
  await app.tap('Inching');
  await page.getByRole('switch', { name: 'Close/Open:', checked: true }).waitFor();
  await waitFor(async () => expect(await app.field('Keep time: s').inputValue()).toBe('5'));
  await app.tap('Confirm');
  await app.visitSettings();
  await page.getByTestId('period').first().waitFor();
  await page
    .frameLocator('iframe')
    .getByText(/^\d{4}\/\d+\/\d+ /)
    .first()
    .waitFor();
  // The list only renders older periods when the user scrolls to them.
  const readLastPeriod = () => page.getByTestId('period').last().textContent();
  const before = await readLastPeriod();
  await waitFor(async () => {
    await page.getByTestId('timeline').evaluate(list => {
      list.scrollTop = list.scrollHeight;
    });
    expect(await readLastPeriod()).not.toBe(before);
  });
  expect(app.errors).toEqual([]);
});

test.concurrent('readings arrive over the LAN while the broker is down', async () => {
  const app = await openDevice('01:08', 'Greenhouse', { hold: true }, '10.0.0.79');
  const reading = app.page.getByTestId('reading');
  await waitForTextIn(reading, /\d/);
  await waitFor(async () => expect(await app.getPublishedTexts('appport')).not.toEqual([]));
  await app.stopBrokerFor(60);
  await app.changeOpenDevice({ reading: 77 });
  await waitForTextIn(reading, '77.0℃');
});

test.concurrent('a level controller can be set, and has schedules, delays and loops', async () => {
  const app = await openDevice('01:0B', 'Greenhouse', { hold: true, reading: 42.5 });
  const { page, setControl, tap } = app;
  await waitForTextIn(page.getByTestId('reading'), /^43%$/);
  await waitForTextIn(page.getByTestId('work-state'), '工作中');
  await page.getByTestId('setPoint').click();
  await app.enterOnKeypad('20');
  await waitForTextIn(page.getByTestId('setPoint'), '20%');
  await waitForTextIn(page.getByTestId('work-state'), '停止工作');
  expect(await app.getCommands(/stemp/)).toEqual(['{"method":"stemp","param":"20"']);
  await setControl('radio', '递减');
  await setControl('checkbox', '上限');
  await waitForTextIn(page.getByTestId('baudRate'), '9600');
  await tap('液位预约');
  await page.getByTestId('entry').first().waitFor();
  await app.goBack();
  await setControl('radio', 'Manual');
  await app.addDelayAndLoop();
  await app.visitSettings();
  expect(app.errors).toEqual([]);
});

test.concurrent('a heating pad still shows new reports after a visit to the temperatures of its zones', async () => {
  const app = await openDevice('00:0A', 'Home', { state: { 3: 0 } });
  const { page, setControl } = app;
  await page.getByText('3th sensor not connected').waitFor();
  await page.getByRole('switch', { name: 'ON', exact: true, checked: true }).waitFor();
  await setControl('switch', 'sleep');
  await drag(page.getByTestId('temp'), 1.05);
  await waitFor(async () => expect(await app.getCommands(/s_temp/)).toEqual(['{"method":"s_temp","param":80']));
  await setControl('switch', 'shutdown');
  await waitForTextIn(page.getByTestId('fact'), /remainder0[01]:/);
  await app.tap('real-time');
  await waitForTextIn(page.getByTestId('zones'), /(\d+℃){7}/);
  await app.goBack();
  for (const degrees of [45, 46]) {
    await app.changeOpenDevice({ state: { 2: degrees } });
    await waitForTextIn(page.getByTestId('temp-value'), `${degrees}℃`);
  }
  expect([await app.getCommands(/s_temp/), app.errors]).toEqual([['{"method":"s_temp","param":80'], []]);

  await app.tap('upgrade');
  await app.waitForToast('Upgrade completed');
  await waitForTextIn(page.getByTestId('fact'), /firmwareV/);
});
