/** Browser tests for heat-and-cool, program and relay thermostats, the level controller and the heating pad. */
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { drag, holds, isOn, openPerson, reads, readsOfLoss } from '../person.mts';

async function openDevice(macEnd: string, category: string, initialState: object = { hold: true }, ip?: string) {
  const mac = `A4:C1:38:00:${macEnd}`;
  const desk = await openPerson({ height: 2000 });
  const { page } = desk;
  await desk.device(mac, initialState);
  if (ip) await desk.phone({ lan: { devices: [{ mac, ip, port: 5000 }] } });
  await page.getByRole('tab', { name: category, exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const getControl = (role: 'switch' | 'checkbox' | 'radio', name: string, checked?: boolean) =>
    page.getByRole(role, { name, exact: true, checked });
  return {
    ...desk,
    changeDevice: (patch: object) => desk.device(mac, patch),
    /** Taps a control and waits until it has the new state. */
    async setControl(role: 'switch' | 'checkbox' | 'radio', name: string, checked = true) {
      await getControl(role, name, !checked).click();
      await getControl(role, name, checked).waitFor();
    },
    async enterText(testID: string, text: string, displayedText = text) {
      await page.getByTestId(testID).fill(text);
      await page.keyboard.press('Enter');
      await holds(page.getByTestId(testID), displayedText);
    },
    getCommands: async (method: RegExp) =>
      (await desk.published(`APPWT${mac}`)).filter(text => method.test(text)).map(text => text.split(/, ?"time"/)[0]),
    /** Adds a delay and a loop for the relay, and checks that their buttons show the new number. */
    async addDelayAndLoop() {
      await desk.tap('Delay');
      await desk.tap('Add');
      await getControl('radio', 'Off').click();
      await desk.tap('Save');
      await page.getByTestId('entry').waitFor();
      await desk.back();
      await desk.button('Delay 1').waitFor();
      await desk.tap('Circle');
      await getControl('radio', 'Off').click();
      await page.getByTestId('zhouQi-hours').click();
      await getControl('radio', '01').click();
      await desk.tap('Save');
      await desk.toast(/./);
      await desk.back();
      await desk.button('Circle 1').waitFor();
    },
    /** Checks that the open dialog stays open while the device is offline for a moment, and closes it. */
    async testDialogWhileOffline() {
      await page.getByRole('dialog').waitFor();
      await desk.device(mac, { online: false });
      await page.getByText('The device is offline').waitFor();
      await desk.device(mac, { online: true });
      await page.getByTestId('dialog-close').click();
    },
    async visitSettings() {
      await page.getByTestId('header-button').click();
      await page.getByTestId('settings-page').getByTestId('records').waitFor();
      await desk.back();
      await page.getByTestId('settings-page').waitFor({ state: 'detached' });
    },
  };
}

test.concurrent('a heat-and-cool thermostat gets a typed value when the user leaves the field', async () => {
  const desk = await openDevice('00:1B', 'Greenhouse');
  const { page, setControl, enterText } = desk;
  await desk.changeDevice({ reading: 25 });
  await reads(page.getByTestId('work-state'), '(In refrigeration)');
  await desk.typeInto(page.getByTestId('hysteresis'), '9');
  await desk.typeInto(page.getByTestId('setPoint'), '31。55');
  await desk.changeDevice({ reading: 18 });
  await reads(page.getByTestId('reading'), '18.0℃');
  const expectedCommands = ['{"method":"btemp","param":9', '{"method":"stemp","param":31.5'];
  expect(await desk.getCommands(/temp/)).toEqual(expectedCommands.slice(0, 1));
  await page.getByText('Threshold').click();
  await soon(async () => expect(await desk.getCommands(/temp/)).toEqual(expectedCommands));
  await holds(page.getByTestId('setPoint'), '31.5');
  await reads(page.getByTestId('work-state'), '(Heating)');
  await enterText('delay', '15');
  await enterText('high', '17', '17.0');
  await setControl('switch', 'LED:', false);
  await desk.tap('Temp offset');
  await desk.fill('Offset', '9');
  await desk.testDialogWhileOffline();
  await desk.tap('Temp offset');
  await holds(desk.field('Offset'), '0');
  await desk.fill('Offset', '1.5');
  await desk.tap('Confirm');
  await reads(page.getByTestId('reading'), '19.5℃');
  await setControl('radio', 'Manual');
  await setControl('switch', 'Cool');
  await setControl('checkbox', 'High Temp');
  const heatSwitch = page.getByRole('switch', { name: 'Heat', exact: true });
  // The thermostat has switched this off, and reports it later than the other changes.
  await isOn(heatSwitch, false);
  await heatSwitch.click();
  await desk.toast(/In alarm or emergency stop state/);
  await desk.visitSettings();
  expect([await desk.getCommands(/temp/), desk.errors]).toEqual([expectedCommands, []]);
});

test.concurrent('the segments and the emergency stop of a program work, also after a reconnect', async () => {
  const desk = await openDevice('01:06', 'Greenhouse', { hold: true, online: false });
  const { page, setControl, enterText } = desk;
  await page.getByText('The device is offline').waitFor();
  await desk.changeDevice({ online: true });
  await holds(page.getByTestId('step1'), '1.5');
  await enterText('step2', '0.3');
  await enterText('hours2', '5');
  await enterText('minutes2', '45');
  await setControl('switch', '第二段');
  await enterText('preAlarm', '55', '55.0');
  await desk.changeDevice({ reading: 60 });
  await page.getByText('温度过高').waitFor();
  await setControl('radio', 'Cool');
  await page.getByText('温度减少').first().waitFor();
  await page.getByTestId('stop').click();
  await desk.testDialogWhileOffline();
  await page.getByTestId('stop').click();
  await desk.tap('Confirm');
  await reads(page.getByTestId('stop'), 'Stop work');
  await page
    .frameLocator('iframe')
    .getByText(/^\d+\/\d+ /)
    .first()
    .waitFor();
  await desk.visitSettings();
  expect(desk.errors).toEqual([]);

  await page.getByTestId('header-button').click();
  await page.getByRole('radio', { name: 'Manual' }).click();
  await page.getByRole('radio', { name: 'Manual', checked: true }).first().waitFor();
  await desk.back();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await reads(page.getByTestId('reading'), '60.0℃');
  await reads(page.getByTestId('stop'), 'Stop work');
  await desk.picture('thermostat-program-manual');
  await page.getByRole('radio', { name: 'Auto' }).click();
  await page.getByTestId('step1').waitFor();

  await desk.clearLog();
  await desk.breakBroker(3600);
  await page.getByRole('switch', { name: '第三段' }).click();
  await readsOfLoss(page);
  await desk.breakBroker(0);
  await soon(async () => expect(await desk.getCommands(/rTempList/)).not.toEqual([]), 20_000);
  expect(await desk.getCommands(/WListEnable/)).toEqual([]);
  await desk.changeDevice({ reading: 33 });
  await reads(page.getByTestId('reading'), '33.0℃');
  await desk.back();
  await page.getByTestId('tile-A4:C1:38:00:01:06').getByText('33').waitFor();
});

test.concurrent('a relay thermostat works in both modes, and shows when it was on and off', async () => {
  const desk = await openDevice('01:08', 'Greenhouse');
  const { page, setControl, enterText } = desk;
  await enterText('setPoint', '26', '26.0');
  await reads(page.getByTestId('fact'), '设定值:26℃');
  await desk.changeDevice({ state: { 3: 101.5, 4: 'F' } });
  for (const reading of ['reading', 'panel-reading']) await reads(page.getByTestId(reading), '101.5℉');
  await reads(page.getByTestId('fact'), /设定值:26℉.*波动值:1℉/);
  await desk.changeDevice({ state: { 3: 19.2, 4: 'C' } });
  await setControl('switch', 'Delay');
  await desk.tap('Temp Reserve');
  await page.getByTestId('entry').first().waitFor();
  await desk.back();
  await desk.changeDevice({ state: { 0: 0, 1: 'M' } });
  // The app ignores a tap on a switch that a report has just changed.
  await page.waitForTimeout(500);
  await page.getByTestId('relay').click();
  await page.getByRole('switch', { name: 'Open', exact: true, checked: true }).waitFor();
  await page.getByRole('button', { name: /^Timer/ }).click();
  await page.getByText('Timer list').waitFor();
  await desk.back();
  await desk.addDelayAndLoop();
  await page.getByTestId('power-on').click();
  await page.getByRole('dialog').getByText('Open').click();
  await reads(page.getByTestId('power-on'), 'Open');
  await desk.tap('Inching');
  await desk.testDialogWhileOffline();
  await desk.tap('Inching');
  await page.getByRole('switch', { name: 'Close/Open:' }).click();
  await desk.fill('Keep time: s', '5');
  await desk.tap('Confirm');
  await desk.tap('Inching');
  await page.getByRole('switch', { name: 'Close/Open:', checked: true }).waitFor();
  await soon(async () => expect(await desk.field('Keep time: s').inputValue()).toBe('5'));
  await desk.tap('Confirm');
  await desk.visitSettings();
  await page.getByTestId('period').first().waitFor();
  await page
    .frameLocator('iframe')
    .getByText(/^\d{4}\/\d+\/\d+ /)
    .first()
    .waitFor();
  // The list only renders older periods when the user scrolls to them.
  const readLastPeriod = () => page.getByTestId('period').last().textContent();
  const before = await readLastPeriod();
  await soon(async () => {
    await page.getByTestId('timeline').evaluate(list => {
      list.scrollTop = list.scrollHeight;
    });
    expect(await readLastPeriod()).not.toBe(before);
  });
  expect(desk.errors).toEqual([]);
});

test.concurrent('readings arrive over the LAN while the broker is down', async () => {
  const desk = await openDevice('01:08', 'Greenhouse', { hold: true }, '10.0.0.79');
  const reading = desk.page.getByTestId('reading');
  await reads(reading, /\d/);
  await soon(async () => expect(await desk.published('appport')).not.toEqual([]));
  await desk.breakBroker(60);
  await desk.changeDevice({ reading: 77 });
  await reads(reading, '77.0℃');
});

test.concurrent('a level controller can be set, and has schedules, delays and loops', async () => {
  const desk = await openDevice('01:0B', 'Greenhouse', { hold: true, reading: 42.5 });
  const { page, setControl, tap } = desk;
  await reads(page.getByTestId('reading'), /^43%$/);
  await reads(page.getByTestId('work-state'), '工作中');
  await page.getByTestId('setPoint').click();
  await desk.keyIn('20');
  await reads(page.getByTestId('setPoint'), '20%');
  await reads(page.getByTestId('work-state'), '停止工作');
  expect(await desk.getCommands(/stemp/)).toEqual(['{"method":"stemp","param":"20"']);
  await setControl('radio', '递减');
  await setControl('checkbox', '上限');
  await reads(page.getByTestId('baudRate'), '9600');
  await tap('液位预约');
  await page.getByTestId('entry').first().waitFor();
  await desk.back();
  await setControl('radio', 'Manual');
  await desk.addDelayAndLoop();
  await desk.visitSettings();
  expect(desk.errors).toEqual([]);
});

test.concurrent('a heating pad still shows new reports after a visit to the temperatures of its zones', async () => {
  const desk = await openDevice('00:0A', 'Home', { state: { 3: 0 } });
  const { page, setControl } = desk;
  await page.getByText('3th sensor not connected').waitFor();
  await page.getByRole('switch', { name: 'ON', exact: true, checked: true }).waitFor();
  await setControl('switch', 'sleep');
  await drag(page.getByTestId('temp'), 1.05);
  await soon(async () => expect(await desk.getCommands(/s_temp/)).toEqual(['{"method":"s_temp","param":80']));
  await setControl('switch', 'shutdown');
  await reads(page.getByTestId('fact'), /remainder0[01]:/);
  await desk.tap('real-time');
  await reads(page.getByTestId('zones'), /(\d+℃){7}/);
  await desk.back();
  for (const degrees of [45, 46]) {
    await desk.changeDevice({ state: { 2: degrees } });
    await reads(page.getByTestId('temp-value'), `${degrees}℃`);
  }
  expect([await desk.getCommands(/s_temp/), desk.errors]).toEqual([['{"method":"s_temp","param":80'], []]);

  await desk.tap('upgrade');
  await desk.toast('Upgrade completed');
  await reads(page.getByTestId('fact'), /firmwareV/);
});
