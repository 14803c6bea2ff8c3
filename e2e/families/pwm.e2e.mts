/** Both PWM generators, from their tiles through every mode to their limits and settings, over each of their ways. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { drag, isOn, reads } from '../person.mts';
import { openSlow } from '../slowLine.mts';

async function atGenerator(end: '17' | '18') {
  const desk = await openSlow();
  const { page } = desk;
  const mac = `A4:C1:38:00:00:${end}`;
  const cell = (id: string) => page.getByTestId(id).last();
  /** The generator's commands of one method that came over the broker. */
  const overBroker = async (method: string) =>
    (await desk.published(`APPWT${mac}`)).filter(text => text.includes(`"${method}"`));
  await page.getByRole('tab', { name: 'Workshop' }).click();
  return {
    ...desk,
    mac,
    cell,
    overBroker,
    enter: () => cell(`tile-${mac}`).click(tileCorner),
    async type(id: string, ...keys: string[]) {
      await cell(id).click();
      await desk.keyIn(keys);
    },
    async flip(...ids: string[]) {
      for (const id of ids) {
        const was = (await cell(id).getAttribute('aria-checked')) === 'true';
        await cell(id).click();
        await isOn(cell(id), !was);
      }
    },
    /** The thumb falls back at the release, so only a report can put it there. */
    thumbAt: (id: string, value: string) =>
      soon(async () => expect(await cell(id).getAttribute('aria-valuetext')).toBe(value)),
    async backFrom(id: string) {
      await desk.back();
      await page.getByTestId(id).waitFor({ state: 'detached' });
    },
    async leftNothing() {
      await page.getByTestId('generator').waitFor({ state: 'detached' });
      await soon(async () => expect(await desk.phoneHolds()).toMatchObject({ links: [], ports: [] }));
      expect(desk.faults()).toEqual([]);
    },
  };
}

test.concurrent('two channels: every control of the three modes, and a limit that bounds slider and keypad', async () => {
  const desk = await atGenerator('17');
  const { page, cell, type, flip, thumbAt } = desk;
  await desk.enter();
  await reads(cell('CH1-FREQ'), '20.0KHz');
  await desk.picture('pwm-dual');
  await desk.device(desk.mac, { lamps: [0, 1] });
  await page.getByRole('img', { name: 'K2 ON' }).waitFor();

  await flip('PON', 'PON', 'O1', 'O2', 'stop', 'start', 'DEVICE');
  await cell('start').click();
  await desk.toast('Cannot operate while powered off. Please turn on.');
  await flip('DEVICE', 'CH1-EN', 'CH2-EN', 'CH1-EN', 'CH1-FSW', 'CH2-FSW');
  await reads(cell('CH1-EN'), 'Preparing');
  await type('CH1-FREQ', '1', '.', '1', '3', '9');
  await reads(cell('CH1-FREQ'), '1.13KHz');
  await type('CH2-FREQ', 'Hz', '5');
  await desk.toast('只能在10Hz与50KHz之间');
  await type('CH2-FNUM', '4', '2');
  await reads(cell('CH2-FNUM'), /^42$/);
  await drag(cell('CH2-DUTY-slider'), 1.05);
  await thumbAt('CH2-DUTY-slider', '95');

  // No report has told yet of what was ordered a moment ago: a finger that scrolls must not undo it, and a STOP counts.
  await desk.clearLog();
  desk.line.each = 250;
  await desk.swipe(cell('CH1-DUTY-slider'), -60, 0);
  await desk.swipe(cell('CH1-DUTY-slider'), 4, -120);
  for (const id of ['stop', 'start', 'stop']) await cell(id).click();
  await soon(async () => expect(await desk.overBroker('ONOFF')).toHaveLength(3));
  expect(await desk.overBroker('CH1-DUTY')).toHaveLength(1);
  desk.line.each = 0;

  await cell('limits-2').click();
  await type('freqUpperValue', '8');
  await reads(cell('freqUpperValue'), '8KHz');
  await page.getByRole('switch', { name: 'Analog control' }).click();
  await page.getByRole('radio', { name: 'Control duty' }).click();
  await page.getByRole('radio', { name: 'Control duty', checked: true }).waitFor();
  await drag(cell('analogMax-slider'), 1.05);
  await reads(cell('analogMax'), '10.0V');
  expect((await desk.overBroker('CH2-SETTING')).at(-1)).toContain('[0,10,1,800,50,950,2,100], "time"');
  await desk.backFrom('limits');
  await drag(cell('CH2-FREQ-slider'), 1.05);
  await thumbAt('CH2-FREQ-slider', '1778');
  await type('CH2-FREQ', '9');
  await desk.toast('只能在10Hz与8KHz之间');

  await flip('mode-1', 'SWOFFSET');
  await type('PHASEOFFSET', '9', '0');
  await reads(cell('PHASEOFFSET'), '90°');
  await drag(cell('CH2-PHASE-slider'), 1.05);
  await thumbAt('CH2-PHASE-slider', '360');
  await type('CH1-DUTY', '1', '2', '.', '3');
  await reads(cell('CH1-DUTY'), '12.3%');
  await flip('mode-2');
  await type('DEADTIME', '5', '0', '0');
  await reads(cell('DEADTIME'), '500ns');

  await desk.device(desk.mac, { silent: true });
  await drag(cell('DEADTIME-slider'), -0.05);
  await desk.clearLog();
  await desk.tapTwice(cell('mode-1'));
  await cell('O1').click();
  await soon(async () => expect(await desk.overBroker('O1')).toHaveLength(1));
  expect(await desk.overBroker('MODE')).toHaveLength(1);
  await Promise.all([reads(cell('DEADTIME'), '500ns'), isOn(cell('O1'), true)]);
  await desk.device(desk.mac, { silent: false });
  await desk.back();
  await desk.leftNothing();
});

test.concurrent('one channel over Bluetooth: the limit page goes on with the link, and gives it back', async () => {
  const desk = await atGenerator('18');
  const { cell, type, flip, thumbAt, overBroker } = desk;
  /** The page above may begin to listen just before it closes: only what is heard behind a new link counts. */
  const linked = () =>
    soon(async () => expect((await desk.log()).map(({ op }) => op).join()).toMatch(/\bconnect,.*heard/));
  await desk.phone({ scan: ['velmorax-18'] });
  await desk.enter();
  await reads(cell('CH1-FREQ'), '500Hz');
  await linked();
  await type('CH1-DUTY', '2', '5');
  await reads(cell('CH1-DUTY'), '25.0%');
  await flip('start', 'mode-1');
  await drag(cell('CH1-FREQ-slider'), 1.05);
  await thumbAt('CH1-FREQ-slider', '4000');
  await flip('mode-2');
  await type('N_PULSE', '1', '.', '0', '0', '1');
  await reads(cell('N_PULSE'), '01.001秒');

  await cell('limits-1').click();
  await reads(cell('positivePulseMax'), '60');
  await desk.breakBroker(3600);
  await type('positivePulseMax', '2');
  await reads(cell('positivePulseMax'), /^2$/);
  expect([await overBroker('MODE'), await overBroker('N_PULSE')]).toEqual([[], []]);
  await desk.clearLog();
  await desk.backFrom('limits');
  await linked();
  await drag(cell('P_PULSE-slider'), 1.05);
  await thumbAt('P_PULSE-slider', '2');

  await desk.breakBroker(0);
  await desk.phone({ scan: [], drop: true });
  await desk.device(desk.mac, { lamps: [1, 0] });
  await desk.page.getByRole('img', { name: 'K1 ON' }).waitFor();
  await flip('stop');
  expect([(await overBroker('P_PULSE')).length, (await overBroker('ONOFF')).length]).toEqual([0, 1]);

  await cell('header-button').click();
  await flip('LOCK');
  await desk.phone({ scan: ['velmorax-18'] });
  await desk.page.getByText('connect success').waitFor();
  await desk.clearLog();
  await desk.backFrom('settings-page');
  await linked();
  await flip('O2');
  expect(await overBroker('O2')).toEqual([]);
  await desk.back();
  await desk.leftNothing();
});

test.concurrent('over the LAN: limits, every setting, both upgrades, a new name, and the end', async () => {
  const desk = await atGenerator('17');
  const { page, cell, type, flip, tap, overBroker } = desk;
  /** Tries until a command takes the LAN: the way changes with the first datagram. */
  const onLan = () =>
    soon(async () => {
      await desk.clearLog();
      await flip('O1');
      expect(await overBroker('O1')).toEqual([]);
    });
  await desk.phone({ lan: { devices: [{ mac: desk.mac, ip: '10.0.0.71', port: 5000 }] } });
  await desk.enter();
  await onLan();
  await cell('limits-1').click();
  await type('dutyUpper', '6', '0');
  await reads(cell('dutyUpper'), /^60$/);
  expect(await overBroker('CH1-SETTING')).toEqual([]);
  await desk.backFrom('limits');
  await reads(cell('CH1-DUTY'), '60.0%');
  await onLan();

  await cell('header-button').click();
  await flip('OUTMODE', 'LOCK', 'BEEP', 'TIMECTL');
  await page.getByRole('radio', { name: 'Hold' }).click();
  await page.getByRole('radio', { name: 'Hold', checked: true }).waitFor();
  await drag(desk.cell('BACKLIGHT'), -0.05);
  await desk.thumbAt('BACKLIGHT', '1');
  await type('OUTTIME', '0');
  await desk.toast('只能在1到60000之间');
  for (const key of ['9', '0', '0', 'Confirm']) await tap(key);
  await reads(cell('OUTTIME'), '900s');
  expect(await overBroker('OUTTIME')).toHaveLength(1);
  await desk.picture('pwm-settings');

  await cell('wifi').click();
  await tap('Ok');
  await reads(cell('wifi'), 'V1.3.5Is last');
  await cell('firmware').click();
  await tap('Upgrade now');
  await tap('Ok');
  await desk.button('Complete').click();
  await page.getByText('Firmware version 1.2.0').waitFor();
  await desk.back();

  await cell('name').click();
  await desk.fill('Name:', 'Bench clock');
  await tap('Confirm');
  await cell(`tile-${desk.mac}`).getByText('Bench clock').waitFor({ state: 'attached' });
  await cell('delete').click();
  await tap('Confirm');
  await desk.leftNothing();
  await page.getByTestId(`tile-${desk.mac}`).waitFor({ state: 'detached' });
});
