/** Browser tests for a master with several power supplies as slaves, over the broker, Bluetooth and the LAN. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';
import { openAppWithInput, waitForTextIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

/**
 * The master. Its slaves have the bus addresses 1, 2 (current with two decimals), 3 (in ℉), 5 (offline), 7 and 12
 * (can't be chosen). Another supply with the address 20 is connected to the bus, but not in the master's list yet.
 */
const mac = 'A4:C1:38:00:F5:A1';
/** Removes the master from the LAN. At the start of a test, it is on the LAN and out of Bluetooth range. */
const noLan = { lan: { devices: [] } };

/** Opens the master's screen in a window that is high enough for the cards of all slaves. */
async function openMaster(phoneState: object) {
  const app = await openAppWithInput({ height: 2000 });
  const { page } = app;
  await app.changePhone(phoneState);
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await app.openTile(mac);
  const getSlaveCard = (id: number) => page.getByTestId(`slave-${id}`);
  await getSlaveCard(12).waitFor();
  const getBrokerCommands = async (method: string) =>
    (await app.getPublishedTexts(`APPWT${mac}`)).filter(text => text.includes(`"${method}"`));
  let volts = 10;
  return {
    ...app,
    getSlaveCard,
    getBrokerCommands,
    async enterNumber(id: string, keys: string) {
      await page.getByTestId(id).last().click();
      await app.enterOnKeypad(keys);
    },
    /** Checks that the first slave's card shows a new voltage, and that its switch turns the output off and on. */
    async testFirstSlave(timeout = 20_000) {
      volts++;
      const expectedVoltage = new RegExp(`^(${volts}\\.0|${volts - 1}\\.9)`);
      await app.changeDevice(mac, { slave: { address: 1, registers: { 12: 100 * volts, 13: 5000 } } });
      await waitForTextIn(getSlaveCard(1).getByTestId('V'), expectedVoltage, timeout);
      for (const checked of [true, false]) {
        // The app ignores a tap on a switch that a report has just changed.
        await pause(300);
        await getSlaveCard(1).getByRole('switch', { checked }).click();
        await getSlaveCard(1).getByRole('switch', { checked: !checked }).waitFor();
      }
      // The switch shows the tap before the slave gets the command. The voltage shows that it has switched.
      await waitForTextIn(getSlaveCard(1).getByTestId('V'), expectedVoltage, timeout);
    },
    /**
     * Opens the sheet and waits for the end of its animation. On a busy machine, the animation may pause, and
     * Playwright would then tap too early.
     */
    async openBatchPanel() {
      await app.tap('Batch Ctrl');
      const sheet = page.getByRole('dialog', { name: 'Batch Ctrl' });
      await waitFor(async () => expect(await sheet.getAttribute('style')).toContain('translateY(0px)'));
    },
    async visitSlave() {
      await app.tap('Details Slave 007');
      await page.getByText('Address 007').waitFor();
      await page.getByTestId('supply').getByTestId('V-SET').getByText('24.00').waitFor();
      await app.goBack();
      await page.getByTestId('supply').waitFor({ state: 'detached' });
    },
    async leaveMaster() {
      await app.goBack();
      await waitFor(async () => expect(await app.getPhoneUsage()).toMatchObject({ links: [], ports: [] }));
      expect(app.errors.filter(text => !text.startsWith('WebSocket'))).toEqual([]);
    },
  };
}

test.concurrent('the cards, dialogs, batch control and data groups of a master work over the broker', async () => {
  const app = await openMaster(noLan);
  const { page, getSlaveCard, tap, enterNumber } = app;
  await app.testFirstSlave();

  await app.changeDevice(mac, { slave: { address: 3, registers: { 15: 2 } } });
  await page.getByTestId('count-alarm').click();
  await getSlaveCard(1).waitFor({ state: 'detached' });
  await tap('OCP');
  await tap('Confirm');
  await getSlaveCard(3).waitFor({ state: 'detached' });
  await page.getByTestId('count-all').click();

  await tap('Add New Slave');
  await app.fill('Slave address (between 1-247)', '20');
  await tap('Confirm');
  await tap('Slave 020');
  await tap('Modify Slave');
  await app.fill('Slave address (between 1-247)', '21');
  await tap('Confirm Modify');
  await tap('Slave 021');
  await tap('Homepage Device');
  await getSlaveCard(21).getByTestId('home-slave').waitFor();
  await app.fill('Search Slaves', '02');
  await getSlaveCard(1).waitFor({ state: 'detached' });
  await tap('Slave 021');
  await tap('Delete Slave');
  await tap('Confirm Delete');
  await getSlaveCard(21).waitFor({ state: 'detached' });
  await app.fill('Search Slaves', '');

  for (const name of ['001', '002', '007']) await tap(`More Parameters Slave ${name}`);
  await app.openBatchPanel();
  await enterNumber('setI', '1.25');
  await app.waitForToast('Command has been sent');
  await waitForTextIn(getSlaveCard(1).getByTestId('setI'), '1.250A');
  await waitForTextIn(getSlaveCard(2).getByTestId('setI'), '01.25A');
  await page.getByRole('radio', { name: 'More' }).click();
  await page.getByTestId('picker').getByText('Slave 007').click();
  await page.getByRole('checkbox', { name: 'OFF' }).click();
  await waitForTextIn(getSlaveCard(7).getByTestId('V'), '00.00V');
  expect((await app.getBrokerCommands('listsw')).at(-1)).toBe('{"method":"listsw","param":[7,0]}');
  await waitUntilOn(page.getByRole('checkbox', { name: 'OFF' }));
  await page.getByRole('radio', { name: 'All' }).click();
  await waitUntilOff(page.getByRole('checkbox', { name: 'OFF' }));
  await page.getByTestId('sheet-close').click();
  await app.visitSlave();

  await tap('Data Group');
  const editor = page.getByTestId('data-group');
  await editor.getByTestId('I-SET').getByText(/\d/).waitFor();
  await enterNumber('I-SET', '0.75');
  await page.getByTestId('submit').click();
  await app.waitForToast('Operation success');
  await page.getByTestId('slave-chips').getByText('Slave 002').click();
  await editor.getByTestId('I-SET').getByText('00.75').waitFor();
  await app.goBack();
  await app.openBatchPanel();
  await page.getByTestId('dataGroup').click();
  await page.getByRole('radio', { name: 'M0' }).click();
  await waitForTextIn(getSlaveCard(2).getByTestId('setI'), '00.75A');
  await waitForTextIn(getSlaveCard(7).getByTestId('setI'), '0.750A');
  await tap('More Parameters');
  await enterNumber('overi', '0.5');
  await getSlaveCard(2).getByText('OCP').waitFor();
  await page.getByRole('checkbox', { name: 'Alarm' }).click();
  await getSlaveCard(2).getByText('OCP').waitFor({ state: 'detached' });
  await page.getByTestId('sheet-close').click();

  await app.leaveMaster();
});

test.concurrent.each([
  ['the broker', noLan, 'publish'],
  ['Bluetooth', { ...noLan, scan: ['velmorax-a1'] }, 'heard'],
  ['the LAN', {}, 'datagram'],
])("a master's programs, settings and weather screens work over %s", async (_, phoneState, logKind) => {
  const app = await openMaster(phoneState);
  const { page, getSlaveCard, tap } = app;
  async function leaveScreen(testId: string) {
    await app.goBack();
    await page.getByTestId(testId).waitFor({ state: 'detached' });
  }
  await waitFor(
    async () => expect((await app.getLog()).some(({ kind, op }) => [kind, op].includes(logKind))).toBe(true),
    30_000,
  );
  await app.testFirstSlave();

  await tap('AI Control');
  await page.getByRole('button', { name: /^AI Control.*\d\/10/ }).click();
  await app.button('Execute').first().click();
  await page.getByTestId('alert').getByRole('button', { name: 'Ok' }).click();
  await page.getByTestId('running').waitFor();
  await tap('Stop');
  await page.getByTestId('running').waitFor({ state: 'detached' });
  await leaveScreen('program-home');
  await waitForTextIn(getSlaveCard(2).getByTestId('V'), '00.00V');

  await page.getByTestId('header-button').last().click();
  const settings = page.getByTestId('settings-page');
  await settings.getByTestId('zone').getByText('UTC+8').waitFor();
  await settings.getByTestId('zone').click();
  await page.getByRole('dialog').getByText('UTC+7', { exact: true }).click();
  await settings.getByTestId('zone').getByText('UTC+7').waitFor();
  await leaveScreen('settings-page');

  await tap('Weather');
  await page.getByTestId('weather-zone').getByText('UTC+7').waitFor();
  await leaveScreen('weather-pages');

  await app.getSlaveCard(1).getByRole('switch', { checked: false }).click();
  await app.testFirstSlave();
  await app.leaveMaster();
});

test.concurrent('a master works over Bluetooth alone, and over the broker after Bluetooth disconnects', async () => {
  const app = await openMaster({ ...noLan, scan: ['velmorax-a1'] });
  await waitFor(async () => expect((await app.getLog()).some(({ op }) => op === 'write')).toBe(true));
  await app.stopBrokerFor(3600);
  await app.testFirstSlave();
  await app.visitSlave();
  // The slave's screen closes the Bluetooth connection, and the master's screen connects again.
  await waitFor(
    async () => expect((await app.getLog()).filter(({ op }) => op === 'connect').length).toBeGreaterThan(1),
    30_000,
  );
  await app.testFirstSlave();
  await app.restoreBroker();
  expect(await app.getBrokerCommands('listsw')).toEqual([]);

  await app.changePhone({ scan: [], drop: true });
  await app.testFirstSlave();
  expect(await app.getBrokerCommands('listsw')).toHaveLength(2);
  await app.leaveMaster();
});

test.concurrent('a master works over the LAN alone, and over the broker when no more datagrams arrive', async () => {
  const app = await openMaster({});
  await waitFor(async () => expect((await app.getLog()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await app.changeDevice(mac, { online: false });
  await app.testFirstSlave();
  await app.changeDevice(mac, { online: true });
  await app.visitSlave();
  await app.changeDevice(mac, { online: false });
  await app.testFirstSlave();
  await app.changeDevice(mac, { online: true });
  expect(await app.getBrokerCommands('listsw')).toEqual([]);

  await app.changePhone(noLan);
  await app.testFirstSlave(40_000);
  expect(await app.getBrokerCommands('listsw')).toHaveLength(2);
  await app.leaveMaster();
});

test.concurrent('the tile of a master shows another supply after "Homepage Device", even if the master does not send its new list', async () => {
  const app = await openMaster({});
  const tile = app.page.getByTestId(`tile-${mac}`);
  await app.changeDevice(mac, { sendsListOnRequest: true });
  await app.tap('Slave 007');
  await app.tap('Homepage Device');
  await app.getSlaveCard(7).getByTestId('home-slave').waitFor();
  await app.leaveMaster();
  await waitForTextIn(tile, /1[45]\.\d\dV.*ON/);
  for (const expectedText of [/00\.00V.*OFF/, /1[45]\.\d\dV.*ON/]) {
    await app.page.getByTestId(`toggle-${mac}`).click();
    await waitForTextIn(tile, expectedText);
  }
  const commands = await app.getBrokerCommands('ONOFF');
  expect(commands.map(text => /"param":(\d)/.exec(text)?.[1])).toEqual(['0', '1']);
});

test.concurrent("saving a data group keeps another phone's changes and ignores replies to its queries", async () => {
  const app = await openAppWithBadConnection();
  const otherPhone = await openAppWithInput({ sandboxOf: app });
  const groupParams = { macAddress: mac, devices: [], firstOnLineDeviceId: 1 };
  for (const { openRoute } of [app, otherPhone])
    await openRoute('SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen', groupParams);
  const waitForVoltage = ({ page }: typeof otherPhone, text: string) =>
    page.getByTestId('V-SET').getByText(text).waitFor();
  const chooseDataGroup = ({ page }: typeof otherPhone, name: string) => page.getByRole('radio', { name }).click();
  await waitForVoltage(app, '12.00');
  // For three seconds after its own query, the editor can't tell which reply is for this phone. It would read the group
  // again if another reply arrived.
  await pause(3500);
  await app.page.getByTestId('V-SET').click();
  await app.enterOnKeypad('7.77');
  await otherPhone.page.getByTestId('S-OVP').click();
  await otherPhone.enterOnKeypad('8.5');
  await otherPhone.page.getByTestId('submit').click();
  await otherPhone.waitForToast('Operation success');
  await app.clearLog();
  await app.page.getByTestId('submit').click();
  await app.waitForToast('Operation failed');
  await app.page.getByTestId('S-OVP').getByText('8.50').waitFor();
  await app.disconnectFor(1500);
  await app.page.getByTestId('submit').click();
  await chooseDataGroup(app, 'M3');
  await app.waitForToast('Operation success');
  await waitForVoltage(app, '09.00');

  await pause(3500);
  await chooseDataGroup(otherPhone, 'M7');
  await waitForVoltage(otherPhone, '19.00');
  await chooseDataGroup(otherPhone, 'M0');
  await waitForVoltage(otherPhone, '07.77');
  await waitForVoltage(app, '09.00');
  const writeCommands = (await app.getPublishedTexts(`APPWT${mac}`)).filter(text => text.includes('gp_write'));
  expect(writeCommands.map(text => /"ground":0,"add":(\d+).*\[777,\d+,900,850,/.exec(text)?.[1])).toEqual([
    '1',
    '2',
    '3',
    '7',
    '12',
  ]);
});
