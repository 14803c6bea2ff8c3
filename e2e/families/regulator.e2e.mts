/** The regulators of the model series and the multi-channel controller, against the sandbox's devices. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { isOn, openPerson, reads } from '../person.mts';

const seedFridge = 'A4:C1:38:00:04:01';
const germinator = 'A4:C1:38:00:05:05';
const airing = 'A4:C1:38:00:05:06';
const cabinets = 'A4:C1:38:00:05:07';

async function openRegulator(mac: string) {
  const desk = await openPerson({ height: 2400 });
  const { page } = desk;
  await page.getByText('Greenhouse', { exact: true }).click();
  const tile = page.getByTestId(`tile-${mac}`);
  const getControls = (part: Locator) => {
    const getControl = (role: 'switch' | 'checkbox' | 'radio', name: string, checked?: boolean) =>
      part.getByRole(role, { name, exact: true, checked });
    return {
      part,
      getControl,
      tapButton: (name: string | RegExp) => part.getByRole('button', { name }).click(),
      /** Taps a control, and waits until the device has said that it stands so. */
      async setControl(role: 'switch' | 'checkbox' | 'radio', name: string, checked = true) {
        await getControl(role, name, !checked).click();
        await getControl(role, name, checked).waitFor();
      },
      async enterNumber(testID: string, text: string, displayedValue: string) {
        await part.getByTestId(testID).click();
        await desk.keyIn(text);
        await reads(part.getByTestId(testID), displayedValue);
      },
      async waitForCountdown() {
        const time = part.getByRole('timer').filter({ hasText: /\d/ });
        const first = (await time.textContent())!;
        await soon(async () => expect((await time.textContent())! < first).toBe(true));
      },
    };
  };
  return {
    ...desk,
    tile,
    getControls,
    /** Until the page is there, and not only its header, the gear does nothing: a person sees that. */
    async openScreen() {
      await tile.click({ position: { x: 30, y: 20 } });
      await page.getByTestId(/^(regulator|multi-channel)$/).waitFor();
    },
    regulator: getControls(page.getByTestId('regulator')),
    getCard: (number: number) => getControls(page.getByTestId(`channel-${number}`)),
  };
}

test.concurrent('every control changes a regulator, and its last 72 hours have their chips', async () => {
  const desk = await openRegulator(seedFridge);
  const { page, tap } = desk;
  const { part, getControl, tapButton, setControl, enterNumber } = desk.regulator;
  await desk.openScreen();
  await reads(part.getByTestId('work-state'), /refrigeration|cooling/);
  await enterNumber('first', '-2.5', '-2.5℃');
  await enterNumber('second', '3', '3.0℃');
  await enterNumber('delay', '1200', '1200s');
  await setControl('switch', 'Delay');
  await setControl('radio', 'Heat');
  await enterNumber('low', '-9', '-9.0');
  await enterNumber('high', '0', '0.0');
  await setControl('checkbox', 'Low');
  await setControl('checkbox', 'High');
  await reads(part.getByTestId('fault'), 'High temp');

  await setControl('radio', 'Manual');
  await setControl('switch', 'alarm shutdown');
  await isOn(getControl('switch', 'alarm shutdown'));
  await part.getByTestId('relay').click();
  await desk.toast('In alarm or emergency stop state, the relay cannot be operated');
  await setControl('switch', 'alarm shutdown', false);
  await setControl('radio', 'OFF');
  await part.getByTestId('relay').click();
  await desk.toast('Cannot operate when powered off');
  await setControl('radio', 'ON');
  await part.getByTestId('relay').click();
  await getControl('switch', 'Open', true).waitFor();
  await tapButton(/^Select power on state/);
  await tap('Open');
  await part.getByText('POE').waitFor();

  await tapButton(/Latch$/);
  await page.getByRole('dialog').getByRole('switch').click();
  await part.getByText('Inch', { exact: true }).waitFor();
  await desk.field('Keep time: s').focus();
  await desk.fill('Keep time: s', '72.55');
  await tap('Confirm');
  await tapButton(/Inch$/);
  await soon(async () => expect(await desk.field('Keep time: s').inputValue()).toBe('72.5'));
  await tap('Confirm');
  await tapButton(/Temp offset$/);
  await desk.fill('Offset', '-1.5');
  await tap('Confirm');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await tapButton(/Temp offset$/);
  expect(await desk.field('Offset').inputValue()).toBe('-1.5');
  await desk.tap('Cancel');

  await getControl('radio', '24h', true).waitFor();
  const chartOfOneDay = await part.getByTestId('line-chart').textContent();
  await setControl('radio', '72h');
  expect(await part.getByTestId('line-chart').textContent()).not.toBe(chartOfOneDay);
  await desk.picture('regulator');

  await page.getByTestId('header-button').last().click();
  await page.getByTestId('unit-1').click();
  await page.locator('[data-testid=unit-1][aria-checked=true]').waitFor();
  await desk.back();
  await reads(part.getByTestId('high'), '32.0℉');
  expect(desk.errors).toEqual([]);
});

test.concurrent('a program counts down, pauses and stops; without the broker the LAN is followed', async () => {
  const desk = await openRegulator(germinator);
  const { part, tapButton, waitForCountdown } = desk.regulator;
  await desk.phone({ lan: { devices: [{ mac: germinator, ip: '10.0.0.78', port: 5000 }] } });
  await desk.openScreen();
  await waitForCountdown();
  await tapButton('Pause');
  await tapButton('continue');
  await part.getByRole('button', { name: 'Pause' }).waitFor();
  await waitForCountdown();
  await tapButton('Stop');
  await reads(part.getByTestId('program'), 'Not run--:--:--');

  await tapButton('List Temp 2/');
  await desk.page.getByText('Day and night').waitFor();
  await desk.back();

  await desk.breakBroker(60);
  await desk.device(germinator, { reading: 77 });
  await reads(part.getByTestId('reading'), /^7[67]\./);
  expect(desk.faults()).toEqual([]);
});

test.concurrent('a loop counts down and stops, and offline only the tabs of the modes stay', async () => {
  const desk = await openRegulator(airing);
  const { part, getControl, tapButton, waitForCountdown } = desk.regulator;
  await desk.openScreen();
  await waitForCountdown();
  await tapButton('Stop');
  await part.getByTestId('loop').waitFor({ state: 'detached' });
  await desk.device(airing, { online: false });
  await part.getByTestId('relay').waitFor({ state: 'detached' });
  await getControl('radio', 'Manual', true).waitFor();
  await desk.device(airing, { online: true });
  await part.getByTestId('relay').waitFor();
  expect(desk.errors).toEqual([]);
});

test.concurrent('a controller’s settings lead to its shares and its city, and delete it', async () => {
  const desk = await openRegulator(cabinets);
  const { page, tap } = desk;
  const { part } = desk.getControls(page.getByTestId('settings-page'));
  await desk.openScreen();
  await page.getByTestId('header-button').last().click();
  await part.getByTestId('share').click();
  await page.getByText('The device is not shared to any user').waitFor();
  await desk.back();
  await part.getByTestId('city').click();
  await desk.fill('Search region', 'Shanghai');
  await page.getByTestId('city').filter({ hasText: 'Shanghai' }).first().click();
  await reads(part.getByTestId('city'), 'Shanghai');
  await part.getByTestId('delete').click();
  await tap('Confirm');
  await page.getByTestId('multi-channel').waitFor({ state: 'detached' });
  await desk.tile.waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});

test.concurrent('a controller is run from its cards and from a channel’s own screen', async () => {
  const desk = await openRegulator(cabinets);
  const { page, tap, getCard, regulator } = desk;
  const controller = desk.getControls(page.getByTestId('multi-channel'));
  await desk.openScreen();
  await getCard(1).waitForCountdown();
  await getCard(1).tapButton('Pause');
  await getCard(1).tapButton('continue');
  await getCard(1).tapButton('Stop');
  await reads(getCard(1).part.getByTestId('program'), 'Not run');
  await getCard(2).waitForCountdown();
  await desk.picture('multi-channel');
  await getCard(2).tapButton('Stop');
  await getCard(2).part.getByTestId('loop').waitFor({ state: 'detached' });

  await getCard(2).tapButton(/^Select power on state/);
  await tap('Close');
  await getCard(2).part.getByText('POD').waitFor();
  await getCard(2).tapButton(/Latch$/);
  await page.getByRole('dialog').getByRole('switch').click();
  await desk.fill('Keep time: s', '2.5');
  await tap('Confirm');
  await getCard(2).part.getByText('Inch', { exact: true }).waitFor();
  await soon(async () =>
    expect(await desk.published(`APPWT${cabinets}`)).toContain('{"method":"insh_time","param":[1,25]}'),
  );
  for (const [number, list] of [
    [1, /^Curve Temp/],
    [1, /^Interval Control/],
    [2, /^Timing/],
    [2, /^Cycle/],
  ] as const) {
    await getCard(number).tapButton(list);
    const programs = page.getByTestId('programs');
    await programs.getByTestId('program').first().waitFor();
    await desk.back();
    await programs.waitFor({ state: 'detached' });
  }

  await getCard(3).setControl('radio', 'Automatic');
  await getCard(3).enterNumber('first', '55', '55.0%');
  await getCard(3).setControl('radio', 'Dehum');
  await getCard(3).tapButton('Cuttings');
  await regulator.enterNumber('second', '44', '44.0%');
  await page.getByTestId('header-button').last().click();
  await page.getByTestId('settings-page').getByTestId('name').click();
  await desk.fill('Name:', 'Ferns');
  await tap('Confirm');
  await desk.back();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await desk.back();
  await reads(getCard(3).part.getByTestId('second'), '44.0%');
  await getCard(3).part.getByRole('heading', { name: 'Ferns' }).waitFor();
  await desk.device(cabinets, { channel: { number: 3, sensor: false } });
  await reads(controller.part.getByTestId('overview-3'), 'Sensor err');

  await controller.setControl('switch', 'Alert Tone');
  await controller.setControl('switch', 'Key Lock');
  await controller.setControl('radio', '关机');
  await getCard(2).part.getByTestId('relay').click();
  await desk.toast('Cannot operate when powered off');
  expect(desk.errors).toEqual([]);
});

test.concurrent('a controller’s settings, down to the new pairing that other channel types need', async () => {
  const desk = await openRegulator(cabinets);
  const { page, tap } = desk;
  const { part } = desk.getControls(page.getByTestId('settings-page'));
  const openSettings = () => page.getByTestId('header-button').last().click();
  await desk.openScreen();
  await openSettings();
  await reads(part.getByTestId('zone'), 'UTC+8');
  for (const [row, name] of [
    ['name', 'Cabinets'],
    ['name-2', 'Airing'],
  ] as const) {
    await part.getByTestId(row).click();
    await desk.fill('Name:', name);
    await tap('Confirm');
    await reads(part.getByTestId(row), name);
  }
  await part.getByTestId('zone').click();
  await page.getByRole('radio', { name: 'UTC+9', exact: true }).click();
  await reads(part.getByTestId('zone'), 'UTC+9');
  await part.getByTestId('city').click();
  await desk.fill('Search region', 'Hangzhou');
  await page.getByRole('button', { name: /^Hangzhou/ }).click();
  await reads(part.getByTestId('city'), 'Hangzhou');
  for (const slider of ['light_lv', 'sleep']) {
    const { width, height } = (await part.getByTestId(slider).boundingBox())!;
    await part.getByTestId(slider).click({ position: { x: width - 1, y: height / 2 } });
  }
  await part.getByText('8分钟').waitFor();
  expect(await desk.published(`APPWT${cabinets}`)).toContainEqual(expect.stringContaining('"light_lv","param":8,'));
  await part.getByTestId('wifi').click();
  await tap('Ok');
  await desk.toast('Upgrade completed');
  await reads(part.getByTestId('wifi'), 'Is last');
  await desk.back();
  await desk.getCard(2).part.getByRole('heading', { name: 'Airing' }).waitFor();

  await openSettings();
  await part.getByTestId('channels').click();
  const firstChannel = desk.getControls(page.getByTestId('setup-1'));
  await firstChannel.setControl('radio', '探头2 (NTC 10K)');
  await desk.getControls(page.getByRole('radiogroup', { name: '探头2:' })).setControl('radio', 'PT100');
  await firstChannel.getControl('radio', '探头2 (PT100)', true).waitFor();
  await firstChannel.getControl('radio', '湿度').click();
  await page.getByRole('dialog', { name: 'Confirm deletion?' }).waitFor();
  await tap('Confirm');
  await page.getByTestId('multi-channel').waitFor({ state: 'detached' });
  await desk.tile.waitFor({ state: 'detached' });
  await page.getByTestId(`tile-${germinator}`).waitFor();
  expect(desk.errors).toEqual([]);
});
