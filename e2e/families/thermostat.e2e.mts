/** Browser tests for thermostats with one relay, which come in two families. */
import type { Response } from 'playwright-core';
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { closeLostCommandAlert, openAppWithInput, waitForTextIn } from '../openAppWithInput.mts';

const frostGuard = 'A4:C1:38:00:00:07';
const floorHeating = 'A4:C1:38:00:00:05';
const guestRoom = 'A4:C1:38:00:00:06';

async function prepareThermostat(mac: string, initialState?: object) {
  const app = await openAppWithInput({ height: 1400 });
  const { page } = app;
  /** For each script that the app has loaded: the position of the web chart's code, or -1 if there is none. */
  const webChartPositions: number[] = [];
  page.on('response', response => {
    if (response.url().endsWith('.js'))
      void response.text().then(
        text => webChartPositions.push(text.indexOf('myChart')),
        () => undefined,
      );
  });
  await app.changeDevice(mac, { hold: true, ...initialState });
  const openScreen = () => page.getByTestId(`tile-${mac}`).click();
  return {
    ...app,
    webChartPositions,
    openScreen,
    chooseOption: (name: string) => page.getByRole('radio', { name, exact: true }).click(),
    waitForControl: (role: 'switch' | 'checkbox' | 'radio', name: string, checked = true) =>
      page.getByRole(role, { name, exact: true, checked }).waitFor(),
    async enterNumber(testID: string, text: string) {
      await page.getByTestId(testID).click();
      await app.enterOnKeypad(text);
    },
    getCommandParams: async (method: string) =>
      (await app.getPublishedTexts(`APPWT${mac}`))
        .filter(text => text.includes(`"${method}"`))
        .map(text => text.split(',')[1]),
  };
}

test.concurrent('every control of a base thermostat works after its bus address is corrected', async () => {
  const app = await prepareThermostat(frostGuard);
  const { page, enterNumber, tap, chooseOption, waitForControl } = app;
  await app.openScreen();
  await page.getByRole('alert').getByText('Modbus error').waitFor();
  await enterNumber('address', '2');
  await waitForTextIn(page.getByTestId('address'), '2');
  await app.changeDevice(frostGuard, { reading: 3.25 });
  await waitForTextIn(page.getByTestId('reading'), /^3\.[23]℃$/);
  await waitForTextIn(page.getByTestId('work-state'), '(Heating)');
  expect(await page.getByText('Modbus error').count()).toBe(0);

  await enterNumber('setPoint', '111');
  await app.waitForToast('Between -40~110');
  await enterNumber('setPoint', '-2.5');
  await waitForTextIn(page.getByTestId('setPoint'), '-2.5');
  expect(await app.getCommandParams('stemp')).toEqual(['"param":"-2.5"']);
  await enterNumber('hysteresis', '3');
  await waitForTextIn(page.getByTestId('hysteresis'), '3.0');
  await enterNumber('delay', '1200');
  await waitForTextIn(page.getByTestId('delay'), '1200');
  await chooseOption('Cool');
  await waitForControl('radio', 'Cool');
  for (const [role, name, checked] of [
    ['switch', 'Delay', true],
    ['switch', 'Buzzer', false],
    ['checkbox', 'Low Temp', true],
  ] as const) {
    await page.getByRole(role, { name }).click();
    await waitForControl(role, name, checked);
  }
  await enterNumber('low', '4');
  await page.getByRole('img', { name: /low/i }).waitFor();

  await enterNumber('high', '3');
  await page.getByRole('checkbox', { name: 'High Temp' }).click();
  await page.getByRole('img', { name: /high/i }).waitFor();
  await enterNumber('high', '60');
  await page.getByRole('img', { name: /high/i }).waitFor({ state: 'detached' });

  await tap('Temp offset');
  await app.fill('Offset', '12');
  await page.getByText('Parameter error').waitFor();
  await app.saveScreenshot('thermostat-calibration');
  await app.fill('Offset', '1.05');
  await tap('Confirm');
  await waitForTextIn(page.getByTestId('reading'), /^4\.[23]℃$/);

  await tap('Temp Reserve');
  await page.getByTestId('entry').first().waitFor();
  await app.goBack();

  await chooseOption('Manual');
  await page.getByTestId('relay').waitFor();
  await page.getByRole('button', { name: /^Timer/ }).click();
  await page.getByText('Timer list').waitFor();
  await app.goBack();
  await page.getByTestId('power-on').click();
  await page.getByRole('dialog').getByText('Open').click();
  await waitForTextIn(page.getByTestId('power-on'), 'Open');
  await tap('Inching');
  await page.getByRole('switch', { name: 'Close/Open:' }).click();
  await app.fill('Keep time: min', '1');
  await app.fill('Keep time: s', '5');
  await app.saveScreenshot('thermostat-inching');
  await tap('Confirm');
  // The relay is still on, because the thermostat was cooling in automatic mode.
  await page.getByRole('switch', { name: 'Open', exact: true }).click();
  await page.getByRole('switch', { name: 'Close', exact: true }).click();
  // The hold time only starts when the relay gets the command, so one jump of the clock may be too early.
  await waitFor(async () => {
    await app.moveClock({ seconds: 66 });
    expect(await page.getByRole('switch', { name: 'Close', exact: true, checked: false }).count()).toBe(1);
  });

  await page.getByTestId('stop').click();
  await page.getByText('Force to stop work?').waitFor();
  await tap('Confirm');
  await waitForTextIn(page.getByTestId('stop'), 'Stop work');
  await page.getByTestId('relay').click();
  await app.waitForToast(/In alarm or emergency stop state/);

  await page.getByTestId('baudRate').click();
  await app.saveScreenshot('thermostat-baud');
  await chooseOption('56000');
  await waitForTextIn(page.getByTestId('baudRate'), '56000');
  await page.getByRole('alert').getByText('Modbus error').waitFor();
  // Neither the start of the app nor this screen has loaded the code of the web chart.
  expect([app.webChartPositions.length > 0, app.webChartPositions.some(at => at >= 0), app.errors]).toEqual([
    true,
    false,
    [],
  ]);
});

test.concurrent('a second-family thermostat stores its chart, and works on the LAN and after a reconnect', async () => {
  const app = await prepareThermostat(floorHeating, { reading: 20 });
  const { page } = app;
  const chart = page.getByTestId('line-chart');
  const readChartTimes = () => chart.getByText(/^\d+\/\d+ /).allTextContents();
  const logQueries: URLSearchParams[] = [];
  let emptyPages = 0;
  const countIfEmpty = async (response: Response) => {
    const text = await response.text().catch(() => '');
    if (text === '[]') emptyPages++;
  };
  page.on('response', response => {
    if (!response.url().includes('/logstores/')) return;
    logQueries.push(new URL(response.url()).searchParams);
    void countIfEmpty(response);
  });
  await app.openScreen();
  await waitFor(() => expect(emptyPages).toBe(1));
  await app.enterNumber('setPoint', '23.5');
  await waitForTextIn(page.getByTestId('setPoint'), '23.5');
  expect(await app.getCommandParams('stemp')).toEqual(['"param":23.5']);

  // New samples are only drawn after they were stored. "Restore" draws them at once.
  await app.tap('Restore');
  const allTimes = await readChartTimes();
  await page.getByTestId('range-slider').click({ position: { x: 70, y: 20 } });
  await waitFor(async () => expect((await readChartTimes())[0]).not.toBe(allTimes[0]));
  await app.tap('Cut');
  await app.tap('Restore');
  await waitFor(async () => expect(await readChartTimes()).toEqual(allTimes));
  await chart.hover({ position: { x: 5, y: 100 } });
  await page.mouse.down();
  await waitFor(async () => expect(await readChartTimes()).toEqual([...allTimes, allTimes[0]]));
  await page.mouse.up();

  await app.goBack();
  await chart.waitFor({ state: 'detached' });
  await app.changePhone({ lan: { devices: [{ mac: floorHeating, ip: '10.0.0.77', port: 5000 }] } });
  // Delay the response of the log service, so that the chart can only show samples that are stored on the phone.
  let releaseLog = () => {};
  const logReleased = new Promise<void>(resolve => (releaseLog = resolve));
  await page.route('**/logstores/**', route => logReleased.then(() => route.continue()));
  logQueries.length = 0;
  await app.openScreen();
  await waitFor(async () => expect((await readChartTimes()).at(-1)).toBe(allTimes.at(-1)));
  releaseLog();
  await waitFor(() => expect(emptyPages).toBe(2));
  expect(Number(logQueries[0]!.get('to')) - Number(logQueries[0]!.get('from'))).toBeLessThan(300);

  // While datagrams arrive, a report over the broker changes everything except the reading. Publish it again if the
  // page doesn't show it within a second: the thermostat's next regular report may have replaced it already.
  const param = [0, 'A', 0, 55, 'C', 'H', 31, 1, 0, 0, 0, 60, 0, 2, 1, 0, 5, 1, 0, 0, 0, 0, 9600, 1, 0, 0];
  await waitFor(async () => {
    await app.changeDevice(floorHeating, { reading: 26 });
    await app.changeDevice(floorHeating, {
      publish: { topic: `PROWT${floorHeating}`, text: JSON.stringify({ ERR: 0, param }) },
    });
    await waitForTextIn(page.getByTestId('setPoint'), '31.0', 1000);
    expect(await page.getByTestId('reading').textContent()).toBe('26.0℃');
  });

  await app.clearLog();
  await app.stopBrokerFor(3600);
  await app.chooseOption('Manual');
  await closeLostCommandAlert(page);
  await app.restoreBroker();
  await waitFor(async () => expect(await app.getCommandParams('find')).not.toEqual([]));
  expect(await app.getCommandParams('oprate')).toEqual([]);
  await app.chooseOption('Manual');
  await page.getByTestId('relay').waitFor();
});

test.concurrent('each mode shows its number of delays and loops, even if the log service fails', async () => {
  const app = await prepareThermostat(frostGuard, { bus: { address: 1 } });
  const { page, tap, button, chooseOption } = app;
  await app.changeResponses({ path: '/logstores/wenshidu', body: { errorCode: 'ServerBusy' }, times: 100 });
  await app.openScreen();
  for (const [command, otherMode] of [
    ['Release', 'Manual'],
    ['Off', 'Auto'],
  ] as const) {
    await tap('Delay');
    await tap('Add');
    await chooseOption(command);
    await tap('Save');
    await page.getByTestId('entry').waitFor();
    await app.goBack();
    await button('Delay 1').waitFor();

    await tap('Circle');
    await chooseOption(command);
    await page.getByTestId('zhouQi-hours').click();
    await chooseOption('01');
    await tap('Save');
    await app.waitForToast(/./);
    await app.goBack();
    await button('Circle 1').waitFor();
    await chooseOption(otherMode);
    await app.waitForControl('radio', otherMode);
  }
  await waitForTextIn(page.getByTestId('line-chart'), /^--$/);
  expect(app.errors).toEqual([]);
});

test.concurrent('an offline thermostat shows its chart, and the screen of a silent thermostat closes', async () => {
  const app = await prepareThermostat(guestRoom);
  const { page } = app;
  await app.openScreen();
  await page.getByTestId('high').click();
  await app.button('Confirm').waitFor();
  await app.changeDevice(guestRoom, { online: false });
  await page.getByText('The device is offline').waitFor();
  await page.keyboard.press('Escape');
  await app.goBack();
  await page.getByTestId('line-chart').waitFor({ state: 'detached' });

  await app.openScreen();
  await page.getByText('The device is offline').waitFor();
  await page.getByTestId('line-chart').getByText(/^avg /).last().waitFor();
  await page.getByTestId('header-button').click();
  await app.button('Delete').waitFor();
  await app.goBack();
  await app.goBack();

  await app.changeDevice(guestRoom, { online: true });
  await app.changeDevice(guestRoom, { silent: true });
  await app.openScreen();
  await page.getByTestId('loading').waitFor();
  await page.getByText('Operation timeout').waitFor();
  await page.getByTestId('line-chart').waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});
