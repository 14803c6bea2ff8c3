/** Browser tests for PWM generators with one and two channels, over the broker, Bluetooth and the LAN. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';
import { drag, waitForSwitch, waitForTextIn, waitUntilOn } from '../openAppWithInput.mts';

async function openWorkshopCategory(macEnd: '17' | '18') {
  const app = await openAppWithBadConnection();
  const { page } = app;
  const mac = `A4:C1:38:00:00:${macEnd}`;
  const getElement = (id: string) => page.getByTestId(id).last();
  /** Returns the commands with this method that were sent to the generator over the broker. */
  const getBrokerCommands = async (method: string) =>
    (await app.getPublishedTexts(`APPWT${mac}`)).filter(text => text.includes(`"${method}"`));
  await page.getByRole('tab', { name: 'Workshop' }).click();
  return {
    ...app,
    mac,
    getElement,
    getBrokerCommands,
    openGenerator: () => app.openTile(mac),
    async enterNumber(id: string, ...keys: string[]) {
      await getElement(id).click();
      await app.enterOnKeypad(keys);
    },
    async toggleControls(...ids: string[]) {
      for (const id of ids) {
        const wasOn = (await getElement(id).getAttribute('aria-checked')) === 'true';
        await getElement(id).click();
        await waitForSwitch(getElement(id), !wasOn);
      }
    },
    /** After a drag, a slider returns to its old value until the generator reports the new one. */
    waitForSliderValue: (id: string, value: string) =>
      waitFor(async () => expect(await getElement(id).getAttribute('aria-valuetext')).toBe(value)),
    async leavePage(id: string) {
      await app.goBack();
      await page.getByTestId(id).waitFor({ state: 'detached' });
    },
    async waitUntilGeneratorIsClosed() {
      await page.getByTestId('generator').waitFor({ state: 'detached' });
      await waitFor(async () => expect(await app.getPhoneUsage()).toMatchObject({ links: [], ports: [] }));
      expect(app.getUnexpectedErrors()).toEqual([]);
    },
  };
}

test.concurrent('all controls of a two-channel generator work, and limits apply to slider and keypad', async () => {
  const app = await openWorkshopCategory('17');
  const { page, getElement, enterNumber, toggleControls, waitForSliderValue } = app;
  await app.openGenerator();
  await waitForTextIn(getElement('CH1-FREQ'), '20.0KHz');
  await app.saveScreenshot('pwm-dual');
  await app.changeDevice(app.mac, { lamps: [0, 1] });
  await page.getByRole('img', { name: 'K2 ON' }).waitFor();

  await toggleControls('PON', 'PON', 'O1', 'O2', 'stop', 'start', 'DEVICE');
  await getElement('start').click();
  await app.waitForToast('Cannot operate while powered off. Please turn on.');
  await toggleControls('DEVICE', 'CH1-EN', 'CH2-EN', 'CH1-EN', 'CH1-FSW', 'CH2-FSW');
  await waitForTextIn(getElement('CH1-EN'), 'Preparing');
  await enterNumber('CH1-FREQ', '1', '.', '1', '3', '9');
  await waitForTextIn(getElement('CH1-FREQ'), '1.13KHz');
  await enterNumber('CH2-FREQ', 'Hz', '5');
  await app.waitForToast('只能在10Hz与50KHz之间');
  await enterNumber('CH2-FNUM', '4', '2');
  await waitForTextIn(getElement('CH2-FNUM'), /^42$/);
  await drag(getElement('CH2-DUTY-slider'), 1.05);
  await waitForSliderValue('CH2-DUTY-slider', '95');

  // Over a slow connection, the reports about the last commands haven't arrived yet. Scrolling with the finger on a
  // slider must not send the old value again, and every tap on STOP must send a command.
  await app.clearLog();
  app.connection.messageDelay = 250;
  await app.swipe(getElement('CH1-DUTY-slider'), -60, 0);
  await app.swipe(getElement('CH1-DUTY-slider'), 4, -120);
  for (const id of ['stop', 'start', 'stop']) await getElement(id).click();
  await waitFor(async () => expect(await app.getBrokerCommands('ONOFF')).toHaveLength(3));
  expect(await app.getBrokerCommands('CH1-DUTY')).toHaveLength(1);
  app.connection.messageDelay = 0;

  await getElement('limits-2').click();
  await enterNumber('freqUpperValue', '8');
  await waitForTextIn(getElement('freqUpperValue'), '8KHz');
  await page.getByRole('switch', { name: 'Analog control' }).click();
  await page.getByRole('radio', { name: 'Control duty' }).click();
  await page.getByRole('radio', { name: 'Control duty', checked: true }).waitFor();
  await drag(getElement('analogMax-slider'), 1.05);
  await waitForTextIn(getElement('analogMax'), '10.0V');
  expect((await app.getBrokerCommands('CH2-SETTING')).at(-1)).toContain('[0,10,1,800,50,950,2,100], "time"');
  await app.leavePage('limits');
  await drag(getElement('CH2-FREQ-slider'), 1.05);
  await waitForSliderValue('CH2-FREQ-slider', '1778');
  await enterNumber('CH2-FREQ', '9');
  await app.waitForToast('只能在10Hz与8KHz之间');

  await toggleControls('mode-1', 'SWOFFSET');
  await enterNumber('PHASEOFFSET', '9', '0');
  await waitForTextIn(getElement('PHASEOFFSET'), '90°');
  await drag(getElement('CH2-PHASE-slider'), 1.05);
  await waitForSliderValue('CH2-PHASE-slider', '360');
  await enterNumber('CH1-DUTY', '1', '2', '.', '3');
  await waitForTextIn(getElement('CH1-DUTY'), '12.3%');
  await toggleControls('mode-2');
  await enterNumber('DEADTIME', '5', '0', '0');
  await waitForTextIn(getElement('DEADTIME'), '500ns');

  await app.changeDevice(app.mac, { silent: true });
  await drag(getElement('DEADTIME-slider'), -0.05);
  await app.clearLog();
  await app.tapTwice(getElement('mode-1'));
  await getElement('O1').click();
  await waitFor(async () => expect(await app.getBrokerCommands('O1')).toHaveLength(1));
  expect(await app.getBrokerCommands('MODE')).toHaveLength(1);
  await Promise.all([waitForTextIn(getElement('DEADTIME'), '500ns'), waitUntilOn(getElement('O1'))]);
  await app.changeDevice(app.mac, { silent: false });
  await app.goBack();
  await app.waitUntilGeneratorIsClosed();
});

test.concurrent("a generator's screen reconnects over Bluetooth after a visit to its subpages", async () => {
  const app = await openWorkshopCategory('18');
  const { getElement, enterNumber, toggleControls, waitForSliderValue, getBrokerCommands } = app;
  /**
   * Waits until the generator's main screen gets reports over a new connection. "heard" only counts after "connect",
   * because a subpage may get its first report just before it closes.
   */
  const waitForNewBluetoothConnection = () =>
    waitFor(async () => expect((await app.getLog()).map(({ op }) => op).join()).toMatch(/\bconnect,.*heard/));
  await app.changePhone({ scan: ['velmorax-18'] });
  await app.openGenerator();
  await waitForTextIn(getElement('CH1-FREQ'), '500Hz');
  await waitForNewBluetoothConnection();
  await enterNumber('CH1-DUTY', '2', '5');
  await waitForTextIn(getElement('CH1-DUTY'), '25.0%');
  await toggleControls('start', 'mode-1');
  await drag(getElement('CH1-FREQ-slider'), 1.05);
  await waitForSliderValue('CH1-FREQ-slider', '4000');
  await toggleControls('mode-2');
  await enterNumber('N_PULSE', '1', '.', '0', '0', '1');
  await waitForTextIn(getElement('N_PULSE'), '01.001秒');

  await getElement('limits-1').click();
  await waitForTextIn(getElement('positivePulseMax'), '60');
  await app.stopBrokerFor(3600);
  await enterNumber('positivePulseMax', '2');
  await waitForTextIn(getElement('positivePulseMax'), /^2$/);
  expect([await getBrokerCommands('MODE'), await getBrokerCommands('N_PULSE')]).toEqual([[], []]);
  await app.clearLog();
  await app.leavePage('limits');
  await waitForNewBluetoothConnection();
  await drag(getElement('P_PULSE-slider'), 1.05);
  await waitForSliderValue('P_PULSE-slider', '2');

  await app.restoreBroker();
  await app.changePhone({ scan: [], drop: true });
  await app.changeDevice(app.mac, { lamps: [1, 0] });
  await app.page.getByRole('img', { name: 'K1 ON' }).waitFor();
  await toggleControls('stop');
  expect([(await getBrokerCommands('P_PULSE')).length, (await getBrokerCommands('ONOFF')).length]).toEqual([0, 1]);

  await getElement('header-button').click();
  await toggleControls('LOCK');
  await app.changePhone({ scan: ['velmorax-18'] });
  await app.page.getByText('connect success').waitFor();
  await app.clearLog();
  await app.leavePage('settings-page');
  await waitForNewBluetoothConnection();
  await toggleControls('O2');
  expect(await getBrokerCommands('O2')).toEqual([]);
  await app.goBack();
  await app.waitUntilGeneratorIsClosed();
});

test.concurrent('a generator on the LAN can be set, upgraded, renamed and deleted', async () => {
  const app = await openWorkshopCategory('17');
  const { page, getElement, enterNumber, toggleControls, tap, getBrokerCommands } = app;
  /** Repeats a command until it isn't sent over the broker. The app uses the LAN from the first datagram on. */
  const waitUntilCommandsUseLan = () =>
    waitFor(async () => {
      await app.clearLog();
      await toggleControls('O1');
      expect(await getBrokerCommands('O1')).toEqual([]);
    });
  await app.changePhone({ lan: { devices: [{ mac: app.mac, ip: '10.0.0.71', port: 5000 }] } });
  await app.openGenerator();
  await waitUntilCommandsUseLan();
  await getElement('limits-1').click();
  await enterNumber('dutyUpper', '6', '0');
  await waitForTextIn(getElement('dutyUpper'), /^60$/);
  expect(await getBrokerCommands('CH1-SETTING')).toEqual([]);
  await app.leavePage('limits');
  await waitForTextIn(getElement('CH1-DUTY'), '60.0%');
  await waitUntilCommandsUseLan();

  await getElement('header-button').click();
  await toggleControls('OUTMODE', 'LOCK', 'BEEP', 'TIMECTL');
  await page.getByRole('radio', { name: 'Hold' }).click();
  await page.getByRole('radio', { name: 'Hold', checked: true }).waitFor();
  await drag(app.getElement('BACKLIGHT'), -0.05);
  await app.waitForSliderValue('BACKLIGHT', '1');
  await enterNumber('OUTTIME', '0');
  await app.waitForToast('只能在1到60000之间');
  await app.enterOnKeypad('900');
  await waitForTextIn(getElement('OUTTIME'), '900s');
  expect(await getBrokerCommands('OUTTIME')).toHaveLength(1);
  await app.saveScreenshot('pwm-settings');

  await getElement('wifi').click();
  await tap('Ok');
  await waitForTextIn(getElement('wifi'), 'V1.3.5Is last');
  await getElement('firmware').click();
  await tap('Upgrade now');
  await tap('Ok');
  await app.button('Complete').click();
  await page.getByText('Firmware version 1.2.0').waitFor();
  await app.goBack();

  await getElement('name').click();
  await app.fill('Name:', 'Bench clock');
  await tap('Confirm');
  await getElement(`tile-${app.mac}`).getByText('Bench clock').waitFor({ state: 'attached' });
  await getElement('delete').click();
  await tap('Confirm');
  await app.waitUntilGeneratorIsClosed();
  await page.getByTestId(`tile-${app.mac}`).waitFor({ state: 'detached' });
});
