/** Browser tests for PWM generators with one and two channels, over the broker, Bluetooth and the LAN. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { drag, isOn, reads } from '../person.mts';
import { openSlow } from '../slowLine.mts';

async function openWorkshopCategory(macEnd: '17' | '18') {
  const desk = await openSlow();
  const { page } = desk;
  const mac = `A4:C1:38:00:00:${macEnd}`;
  const getElement = (id: string) => page.getByTestId(id).last();
  /** Returns the commands with this method that were sent to the generator over the broker. */
  const getBrokerCommands = async (method: string) =>
    (await desk.published(`APPWT${mac}`)).filter(text => text.includes(`"${method}"`));
  await page.getByRole('tab', { name: 'Workshop' }).click();
  return {
    ...desk,
    mac,
    getElement,
    getBrokerCommands,
    openGenerator: () => getElement(`tile-${mac}`).click(tileCorner),
    async enterNumber(id: string, ...keys: string[]) {
      await getElement(id).click();
      await desk.keyIn(keys);
    },
    async toggleControls(...ids: string[]) {
      for (const id of ids) {
        const wasOn = (await getElement(id).getAttribute('aria-checked')) === 'true';
        await getElement(id).click();
        await isOn(getElement(id), !wasOn);
      }
    },
    /** After a drag, a slider returns to its old value until the generator reports the new one. */
    waitForSliderValue: (id: string, value: string) =>
      soon(async () => expect(await getElement(id).getAttribute('aria-valuetext')).toBe(value)),
    async leavePage(id: string) {
      await desk.back();
      await page.getByTestId(id).waitFor({ state: 'detached' });
    },
    async waitUntilGeneratorIsClosed() {
      await page.getByTestId('generator').waitFor({ state: 'detached' });
      await soon(async () => expect(await desk.phoneHolds()).toMatchObject({ links: [], ports: [] }));
      expect(desk.faults()).toEqual([]);
    },
  };
}

test.concurrent('all controls of a two-channel generator work, and limits apply to slider and keypad', async () => {
  const desk = await openWorkshopCategory('17');
  const { page, getElement, enterNumber, toggleControls, waitForSliderValue } = desk;
  await desk.openGenerator();
  await reads(getElement('CH1-FREQ'), '20.0KHz');
  await desk.picture('pwm-dual');
  await desk.device(desk.mac, { lamps: [0, 1] });
  await page.getByRole('img', { name: 'K2 ON' }).waitFor();

  await toggleControls('PON', 'PON', 'O1', 'O2', 'stop', 'start', 'DEVICE');
  await getElement('start').click();
  await desk.toast('Cannot operate while powered off. Please turn on.');
  await toggleControls('DEVICE', 'CH1-EN', 'CH2-EN', 'CH1-EN', 'CH1-FSW', 'CH2-FSW');
  await reads(getElement('CH1-EN'), 'Preparing');
  await enterNumber('CH1-FREQ', '1', '.', '1', '3', '9');
  await reads(getElement('CH1-FREQ'), '1.13KHz');
  await enterNumber('CH2-FREQ', 'Hz', '5');
  await desk.toast('只能在10Hz与50KHz之间');
  await enterNumber('CH2-FNUM', '4', '2');
  await reads(getElement('CH2-FNUM'), /^42$/);
  await drag(getElement('CH2-DUTY-slider'), 1.05);
  await waitForSliderValue('CH2-DUTY-slider', '95');

  // Over a slow connection, the reports about the last commands haven't arrived yet. Scrolling with the finger on a
  // slider must not send the old value again, and every tap on STOP must send a command.
  await desk.clearLog();
  desk.line.each = 250;
  await desk.swipe(getElement('CH1-DUTY-slider'), -60, 0);
  await desk.swipe(getElement('CH1-DUTY-slider'), 4, -120);
  for (const id of ['stop', 'start', 'stop']) await getElement(id).click();
  await soon(async () => expect(await desk.getBrokerCommands('ONOFF')).toHaveLength(3));
  expect(await desk.getBrokerCommands('CH1-DUTY')).toHaveLength(1);
  desk.line.each = 0;

  await getElement('limits-2').click();
  await enterNumber('freqUpperValue', '8');
  await reads(getElement('freqUpperValue'), '8KHz');
  await page.getByRole('switch', { name: 'Analog control' }).click();
  await page.getByRole('radio', { name: 'Control duty' }).click();
  await page.getByRole('radio', { name: 'Control duty', checked: true }).waitFor();
  await drag(getElement('analogMax-slider'), 1.05);
  await reads(getElement('analogMax'), '10.0V');
  expect((await desk.getBrokerCommands('CH2-SETTING')).at(-1)).toContain('[0,10,1,800,50,950,2,100], "time"');
  await desk.leavePage('limits');
  await drag(getElement('CH2-FREQ-slider'), 1.05);
  await waitForSliderValue('CH2-FREQ-slider', '1778');
  await enterNumber('CH2-FREQ', '9');
  await desk.toast('只能在10Hz与8KHz之间');

  await toggleControls('mode-1', 'SWOFFSET');
  await enterNumber('PHASEOFFSET', '9', '0');
  await reads(getElement('PHASEOFFSET'), '90°');
  await drag(getElement('CH2-PHASE-slider'), 1.05);
  await waitForSliderValue('CH2-PHASE-slider', '360');
  await enterNumber('CH1-DUTY', '1', '2', '.', '3');
  await reads(getElement('CH1-DUTY'), '12.3%');
  await toggleControls('mode-2');
  await enterNumber('DEADTIME', '5', '0', '0');
  await reads(getElement('DEADTIME'), '500ns');

  await desk.device(desk.mac, { silent: true });
  await drag(getElement('DEADTIME-slider'), -0.05);
  await desk.clearLog();
  await desk.tapTwice(getElement('mode-1'));
  await getElement('O1').click();
  await soon(async () => expect(await desk.getBrokerCommands('O1')).toHaveLength(1));
  expect(await desk.getBrokerCommands('MODE')).toHaveLength(1);
  await Promise.all([reads(getElement('DEADTIME'), '500ns'), isOn(getElement('O1'), true)]);
  await desk.device(desk.mac, { silent: false });
  await desk.back();
  await desk.waitUntilGeneratorIsClosed();
});

test.concurrent("a generator's screen reconnects over Bluetooth after a visit to its subpages", async () => {
  const desk = await openWorkshopCategory('18');
  const { getElement, enterNumber, toggleControls, waitForSliderValue, getBrokerCommands } = desk;
  /**
   * Waits until the generator's main screen gets reports over a new connection. "heard" only counts after "connect",
   * because a subpage may get its first report just before it closes.
   */
  const waitForNewBluetoothConnection = () =>
    soon(async () => expect((await desk.log()).map(({ op }) => op).join()).toMatch(/\bconnect,.*heard/));
  await desk.phone({ scan: ['velmorax-18'] });
  await desk.openGenerator();
  await reads(getElement('CH1-FREQ'), '500Hz');
  await waitForNewBluetoothConnection();
  await enterNumber('CH1-DUTY', '2', '5');
  await reads(getElement('CH1-DUTY'), '25.0%');
  await toggleControls('start', 'mode-1');
  await drag(getElement('CH1-FREQ-slider'), 1.05);
  await waitForSliderValue('CH1-FREQ-slider', '4000');
  await toggleControls('mode-2');
  await enterNumber('N_PULSE', '1', '.', '0', '0', '1');
  await reads(getElement('N_PULSE'), '01.001秒');

  await getElement('limits-1').click();
  await reads(getElement('positivePulseMax'), '60');
  await desk.breakBroker(3600);
  await enterNumber('positivePulseMax', '2');
  await reads(getElement('positivePulseMax'), /^2$/);
  expect([await getBrokerCommands('MODE'), await getBrokerCommands('N_PULSE')]).toEqual([[], []]);
  await desk.clearLog();
  await desk.leavePage('limits');
  await waitForNewBluetoothConnection();
  await drag(getElement('P_PULSE-slider'), 1.05);
  await waitForSliderValue('P_PULSE-slider', '2');

  await desk.breakBroker(0);
  await desk.phone({ scan: [], drop: true });
  await desk.device(desk.mac, { lamps: [1, 0] });
  await desk.page.getByRole('img', { name: 'K1 ON' }).waitFor();
  await toggleControls('stop');
  expect([(await getBrokerCommands('P_PULSE')).length, (await getBrokerCommands('ONOFF')).length]).toEqual([0, 1]);

  await getElement('header-button').click();
  await toggleControls('LOCK');
  await desk.phone({ scan: ['velmorax-18'] });
  await desk.page.getByText('connect success').waitFor();
  await desk.clearLog();
  await desk.leavePage('settings-page');
  await waitForNewBluetoothConnection();
  await toggleControls('O2');
  expect(await getBrokerCommands('O2')).toEqual([]);
  await desk.back();
  await desk.waitUntilGeneratorIsClosed();
});

test.concurrent('a generator on the LAN can be set, upgraded, renamed and deleted', async () => {
  const desk = await openWorkshopCategory('17');
  const { page, getElement, enterNumber, toggleControls, tap, getBrokerCommands } = desk;
  /** Repeats a command until it isn't sent over the broker. The app uses the LAN from the first datagram on. */
  const waitUntilCommandsUseLan = () =>
    soon(async () => {
      await desk.clearLog();
      await toggleControls('O1');
      expect(await getBrokerCommands('O1')).toEqual([]);
    });
  await desk.phone({ lan: { devices: [{ mac: desk.mac, ip: '10.0.0.71', port: 5000 }] } });
  await desk.openGenerator();
  await waitUntilCommandsUseLan();
  await getElement('limits-1').click();
  await enterNumber('dutyUpper', '6', '0');
  await reads(getElement('dutyUpper'), /^60$/);
  expect(await getBrokerCommands('CH1-SETTING')).toEqual([]);
  await desk.leavePage('limits');
  await reads(getElement('CH1-DUTY'), '60.0%');
  await waitUntilCommandsUseLan();

  await getElement('header-button').click();
  await toggleControls('OUTMODE', 'LOCK', 'BEEP', 'TIMECTL');
  await page.getByRole('radio', { name: 'Hold' }).click();
  await page.getByRole('radio', { name: 'Hold', checked: true }).waitFor();
  await drag(desk.getElement('BACKLIGHT'), -0.05);
  await desk.waitForSliderValue('BACKLIGHT', '1');
  await enterNumber('OUTTIME', '0');
  await desk.toast('只能在1到60000之间');
  await desk.keyIn('900');
  await reads(getElement('OUTTIME'), '900s');
  expect(await getBrokerCommands('OUTTIME')).toHaveLength(1);
  await desk.picture('pwm-settings');

  await getElement('wifi').click();
  await tap('Ok');
  await reads(getElement('wifi'), 'V1.3.5Is last');
  await getElement('firmware').click();
  await tap('Upgrade now');
  await tap('Ok');
  await desk.button('Complete').click();
  await page.getByText('Firmware version 1.2.0').waitFor();
  await desk.back();

  await getElement('name').click();
  await desk.fill('Name:', 'Bench clock');
  await tap('Confirm');
  await getElement(`tile-${desk.mac}`).getByText('Bench clock').waitFor({ state: 'attached' });
  await getElement('delete').click();
  await tap('Confirm');
  await desk.waitUntilGeneratorIsClosed();
  await page.getByTestId(`tile-${desk.mac}`).waitFor({ state: 'detached' });
});
