/** Browser tests for both generations of DC power supplies, over the broker, Bluetooth and the LAN. */
import { readFile } from 'node:fs/promises';

import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForTextIn } from '../openAppWithInput.mts';

const buildMac = (macEnd: string) => `A4:C1:38:00:${macEnd}`;

async function openWorkshopCategory(macEnd: string) {
  const app = await openAppWithInput();
  const { page } = app;
  const mac = buildMac(macEnd);
  const getElement = (id: string) => page.getByTestId('supply').getByTestId(id);
  async function enterNumber(id: string, ...keys: string[]) {
    await getElement(id).click();
    await app.enterOnKeypad(keys);
  }
  await page.getByRole('tab', { name: 'Workshop' }).click();
  return {
    ...app,
    mac,
    getElement,
    enterNumber,
    openSupply: () => app.openTile(mac),
    /** Returns the commands with this method that were sent to the supply over the broker. */
    getBrokerCommands: async (method: string) =>
      (await app.getPublishedTexts(`APPWT${mac}`)).filter(text => text.includes(method)),
    /** Closes the screen. Its connections must be closed then, and the tile in the list must show new reports. */
    async leaveSupply() {
      await app.goBack();
      await waitFor(async () => expect(await app.getPhoneUsage()).toMatchObject({ links: [], ports: [] }));
      await app.changeDevice(mac, { registers: { 0: 777 } });
      await page.getByTestId(`tile-${mac}`).getByText('07.77V').waitFor();
      expect(app.getUnexpectedErrors()).toEqual([]);
    },
  };
}
type SupplyApp = Awaited<ReturnType<typeof openWorkshopCategory>>;

/** Tests the controls that all supplies have. The readings show that the supply has applied the values. */
async function testControls(
  { page, getElement, enterNumber, tap, changeDevice, mac }: SupplyApp,
  expectedCurrent: RegExp,
) {
  await getElement('V-SET').click();
  await page.keyboard.type('12,5');
  await page.keyboard.press('Enter');
  await waitForTextIn(getElement('voltage'), /12\.[45]\dV$/);
  await enterNumber('I-SET', '.', '5');
  await waitForTextIn(getElement('current'), expectedCurrent);
  await enterNumber('voltage', '3');
  await waitForTextIn(getElement('alarm'), 'OVP');
  await waitForTextIn(getElement('output'), 'OFF');
  await enterNumber('S-OVP', '3', '0');
  await getElement('alarm').click();
  await tap('Confirm');
  await waitForTextIn(getElement('alarm'), /^$/);
  await getElement('output').click();
  await waitForTextIn(getElement('output'), 'ON');
  await enterNumber('S-OWH', 'KWh', '1', '2');
  await waitForTextIn(getElement('S-OWH'), /^12\.00?KWh$/);
  for (const id of ['lock', 'buzzer', 'S-INI']) {
    const before = await getElement(id).getAttribute('aria-checked');
    await getElement(id).click();
    await waitFor(async () => expect(await getElement(id).getAttribute('aria-checked')).not.toBe(before));
  }
  await getElement('temperature').click();
  await waitForTextIn(getElement('S-OTP'), 'ºF');
  await changeDevice(mac, { registers: { 21: 6 } });
  await waitForTextIn(getElement('EXTRACT-M'), 'M6');
  await getElement('EXTRACT-M').click();
  await tap('Confirm');
  await waitForTextIn(getElement('EXTRACT-M'), 'M0');
}

/**
 * Tests the other limits and the counters. The limits are only checked after further reports, so that the screen shows
 * the values that the supply has stored.
 */
async function testLimitsAndCounters({ getElement, enterNumber, tap, moveClock }: SupplyApp) {
  const limits = {
    'S-LVP': '7',
    'S-OCP': '9',
    'S-OPP': '400',
    'S-OHP_H': '8',
    'S-OHP_M': '5',
    'S-OAH': '6',
    'S-OTP': '190',
  };
  for (const [id, keys] of Object.entries(limits)) await enterNumber(id, ...keys.split(''));
  await moveClock({ minutes: 61 });
  for (const [id, cleared] of [
    ['hours', /Time0:0:\d+$/],
    ['capacity', /Ah0\.0\d+Ah$/],
    ['energy', /Wh0\.\d+Wh$/],
  ] as const) {
    await waitFor(async () => expect(await getElement(id).textContent()).not.toMatch(cleared));
    await getElement(id).click();
    await tap('ok');
    await waitForTextIn(getElement(id), cleared);
  }
  for (const [id, keys] of Object.entries(limits))
    await waitForTextIn(getElement(id), new RegExp(`^0?${keys}(\\.0+)?\\D*$`));
}

test.concurrent('a big classic supply can be controlled, goes offline and back, and exports its readings', async () => {
  const app = await openWorkshopCategory('02:56');
  const { page, getElement, mac } = app;
  await app.openSupply();
  await waitForTextIn(getElement('V-SET'), '36.00');
  await app.saveScreenshot('supply-classic');
  await testControls(app, /00\.(49|50|51)A$/);

  await getElement('B-LED').click();
  await page.getByTestId('slider').click({ position: { x: 2, y: 3 } });
  await app.saveScreenshot('supply-slider');
  await app.changeDevice(mac, { online: false });
  await page.getByText('The device is offline').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  await app.changeDevice(mac, { online: true });
  await app.tap('Confirm');
  await waitForTextIn(getElement('B-LED'), /^0/);
  await getElement('SLEEP').click();
  await page.getByRole('slider').press('ArrowRight');
  await app.tap('Confirm');
  await waitForTextIn(getElement('SLEEP'), /^4m/);

  await getElement('rate').click();
  await page.getByRole('radio', { name: '19200' }).click();
  await page.getByTestId('alert').getByText('Modbus communication is abnormal').waitFor();
  await app.tap('OK');
  await getElement('rate').click();
  await page.getByRole('radio', { name: '9600' }).click();
  await testLimitsAndCounters(app);

  const [download] = await Promise.all([page.waitForEvent('download'), app.tap('Export')]);
  expect(download.suggestedFilename()).toMatch(/^Anodising supply\d{14}\.csv$/);
  expect(await readFile(await download.path(), 'utf8')).toMatch(
    /^\uFEFFCompany: Velmorax\r\nDay,Time,Voltage\(V\),Current\(A\),Power\(W\),INPUT\(V\)\r\n(\d+-\d+,\d\d:\d\d:\d\d,\d+\.\d\d,\d+\.\d{3},\d+\.\d\d,\d+\.\d\d\r\n){10,}$/,
  );
  await app.tap('Share');
  await page.getByRole('heading', { name: 'Sharing device' }).waitFor();
  await app.goBack();
  await app.leaveSupply();
});

test.concurrent('a supply works over Bluetooth without the broker, and over the broker without Bluetooth', async () => {
  const app = await openWorkshopCategory('F1:3F');
  const { getElement } = app;
  await app.openSupply();
  await waitFor(async () => expect((await app.getLog()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await app.stopBrokerFor(3600);
  await testControls(app, /0\.(49|50)\dA$/);
  await app.restoreBroker();
  expect(await app.getBrokerCommands('ONOFF')).toEqual([]);

  await app.changePhone({ scan: [], drop: true });
  await app.changeDevice(app.mac, { registers: { 12: 700 } });
  await waitForTextIn(getElement('V-SET'), '7.00', 20_000);
  await getElement('lock').click();
  await waitFor(async () => expect(await app.getBrokerCommands('LOCK')).toHaveLength(1));

  await app.enterNumber('address', '2');
  await app.page.getByTestId('alert').getByText('Modbus communication is abnormal').waitFor();
  await app.tap('OK');
  await app.enterNumber('address', '1');
  await app.enterNumber('S-ETP', '7', '0');
  await testLimitsAndCounters(app);
  await waitForTextIn(getElement('S-ETP'), /^70/);
  await app.leaveSupply();
});

test.concurrent('a supply works over the LAN, and over the broker when no more datagrams arrive', async () => {
  const app = await openWorkshopCategory('02:53');
  const { page, getElement } = app;
  const countDatagrams = async () => (await app.getLog()).filter(({ kind }) => kind === 'datagram').length;
  await app.openSupply();
  await waitForTextIn(getElement('V-SET'), '9.00');
  await waitFor(async () => expect(await countDatagrams()).toBeGreaterThan(0));
  // The phone joins the same Wi-Fi again, so the app needs another socket.
  await app.changePhone({ ssid: 'Home' });
  const earlierCount = await countDatagrams();
  await waitFor(async () => expect(await countDatagrams()).toBeGreaterThan(earlierCount));
  await app.changeDevice(app.mac, { online: false });
  // The device isn't connected to the broker, so this report can only arrive over the LAN.
  await app.changeDevice(app.mac, { registers: { 21: 5 } });
  await waitForTextIn(getElement('EXTRACT-M'), 'M5');
  await app.enterNumber('V-SET', '6');
  await waitForTextIn(getElement('voltage'), /0(5\.9|6\.0)\dV$/);
  expect(await app.getBrokerCommands('V-SET')).toEqual([]);
  await app.changeDevice(app.mac, { online: true });

  await getElement('legend-current').click();
  await getElement('line-current').waitFor({ state: 'detached' });
  const chart = (await getElement('live-chart').boundingBox())!;
  await page.mouse.move(chart.x + 100, chart.y + 100);
  await page.mouse.down();
  await page.mouse.move(chart.x + chart.width - 5, chart.y + 100, { steps: 4 });
  await waitForTextIn(getElement('tip'), /^时间：\d\d:\d\d:\d\dVoltage：0[56]\.\d\d V$/);
  await app.saveScreenshot('supply-tooltip');
  await page.mouse.up();
  await getElement('tip').waitFor({ state: 'detached' });

  const clockButton = app.button('Weather');
  await clockButton.hover();
  await page.mouse.down();
  await page.mouse.move(2, 840, { steps: 8 });
  await page.mouse.up();
  await waitFor(async () => expect(await clockButton.boundingBox()).toMatchObject({ x: 10, y: 844 - 65 }));
  await clockButton.tap();
  await getElement('output').waitFor({ state: 'hidden' });
  await app.goBack();

  await app.changePhone({ lan: { devices: [] } });
  await app.changeDevice(app.mac, { registers: { 12: 700 } });
  await waitForTextIn(getElement('V-SET'), '7.00');
  await getElement('output').click();
  await waitForTextIn(getElement('output'), 'OFF');

  await app.changeDevice(app.mac, { silent: true });
  await getElement('output').click();
  await page.getByTestId('busy').waitFor();
  await page.keyboard.press('Escape');
  expect([await page.getByTestId('busy').count(), await page.getByTestId('busy-close').count()]).toEqual([1, 0]);
  await app.changeDevice(app.mac, { silent: false });
  await app.leaveSupply();
});

test.concurrent('a big supply in standby can be switched on, and a small classic supply can be controlled', async () => {
  const bigSupply = await openWorkshopCategory('F2:42');
  await bigSupply.openSupply();
  await waitForTextIn(bigSupply.getElement('output'), 'Power OFF');
  await bigSupply.getElement('output').click();
  await bigSupply.tap('Ok');
  await waitForTextIn(bigSupply.getElement('output'), /^OFF$/);
  await bigSupply.getElement('output').click();
  await testControls(bigSupply, /00\.(49|50|51)A$/);
  expect(bigSupply.errors).toEqual([]);

  const smallSupply = await openWorkshopCategory('02:52');
  await smallSupply.openSupply();
  await waitForTextIn(smallSupply.getElement('V-SET'), '12.00');
  await testControls(smallSupply, /0\.(49|50)\dA$/);
  await smallSupply.leaveSupply();
});

test.concurrent('two phones can show and control different slaves of the same master', async () => {
  const mac = buildMac('F5:A1');
  async function openSlave(app: Awaited<ReturnType<typeof openAppWithInput>>, name: string, expectedVoltage: string) {
    const { page } = app;
    const getElement = (id: string) => page.getByTestId('supply').getByTestId(id);
    await page.getByRole('tab', { name: 'Workshop' }).click();
    await app.openTile(mac);
    await app.tap(`Details Slave ${name}`);
    await waitForTextIn(getElement('V-SET'), expectedVoltage);
    return getElement;
  }
  const firstPhone = await openAppWithInput();
  // Take the master off the LAN, because only the broker sends each report to both phones.
  await firstPhone.changePhone({ lan: { devices: [] } });
  const getElementOnFirstPhone = await openSlave(firstPhone, '002', '48.00');
  const getElementOnSecondPhone = await openSlave(await openAppWithInput({ sandboxOf: firstPhone }), '007', '24.00');
  await getElementOnSecondPhone('lock').click();
  await getElementOnFirstPhone('I-SET').click();
  await firstPhone.enterOnKeypad('1.5');
  await firstPhone.changeDevice(mac, { slave: { address: 2, registers: { 21: 4 } } });
  await firstPhone.changeDevice(mac, { slave: { address: 7, registers: { 21: 5 } } });
  await Promise.all([
    waitForTextIn(getElementOnFirstPhone('EXTRACT-M'), 'M4'),
    waitForTextIn(getElementOnSecondPhone('EXTRACT-M'), 'M5'),
  ]);
  await Promise.all([
    waitForTextIn(getElementOnFirstPhone('I-SET'), '1.50'),
    waitForTextIn(getElementOnSecondPhone('I-SET'), '1.500'),
  ]);
  expect((await firstPhone.getPublishedTexts(`APPWT${mac}`)).filter(text => text.includes('I-SET'))).toHaveLength(1);
  expect((await firstPhone.getPublishedTexts(`APPWT${mac}`)).join()).toContain('"method":"I-SET","param":150,"add":2');
});
