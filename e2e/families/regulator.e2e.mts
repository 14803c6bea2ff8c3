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
  const within = (part: Locator) => {
    const control = (role: 'switch' | 'checkbox' | 'radio', name: string, checked?: boolean) =>
      part.getByRole(role, { name, exact: true, checked });
    return {
      part,
      control,
      press: (name: string | RegExp) => part.getByRole('button', { name }).click(),
      /** Taps a control, and waits until the device has said that it stands so. */
      async turn(role: 'switch' | 'checkbox' | 'radio', name: string, checked = true) {
        await control(role, name, !checked).click();
        await control(role, name, checked).waitFor();
      },
      async key(testID: string, text: string, shown: string) {
        await part.getByTestId(testID).click();
        await desk.keyIn(text);
        await reads(part.getByTestId(testID), shown);
      },
      async countsDown() {
        const time = part.getByRole('timer').filter({ hasText: /\d/ });
        const first = (await time.textContent())!;
        await soon(async () => expect((await time.textContent())! < first).toBe(true));
      },
    };
  };
  return {
    ...desk,
    tile,
    within,
    /** Until the page is there, and not only its header, the gear does nothing: a person sees that. */
    async enter() {
      await tile.click({ position: { x: 30, y: 20 } });
      await page.getByTestId(/^(regulator|multi-channel)$/).waitFor();
    },
    single: within(page.getByTestId('regulator')),
    card: (number: number) => within(page.getByTestId(`channel-${number}`)),
  };
}

test.concurrent('every control changes a regulator, and its last 72 hours have their chips', async () => {
  const desk = await openRegulator(seedFridge);
  const { page, tap } = desk;
  const { part, control, press, turn, key } = desk.single;
  await desk.enter();
  await reads(part.getByTestId('work-state'), /refrigeration|cooling/);
  await key('first', '-2.5', '-2.5℃');
  await key('second', '3', '3.0℃');
  await key('delay', '1200', '1200s');
  await turn('switch', 'Delay');
  await turn('radio', 'Heat');
  await key('low', '-9', '-9.0');
  await key('high', '0', '0.0');
  await turn('checkbox', 'Low');
  await turn('checkbox', 'High');
  await reads(part.getByTestId('fault'), 'High temp');

  await turn('radio', 'Manual');
  await turn('switch', 'alarm shutdown');
  await isOn(control('switch', 'alarm shutdown'));
  await part.getByTestId('relay').click();
  await desk.toast('In alarm or emergency stop state, the relay cannot be operated');
  await turn('switch', 'alarm shutdown', false);
  await turn('radio', 'OFF');
  await part.getByTestId('relay').click();
  await desk.toast('Cannot operate when powered off');
  await turn('radio', 'ON');
  await part.getByTestId('relay').click();
  await control('switch', 'Open', true).waitFor();
  await press(/^Select power on state/);
  await tap('Open');
  await part.getByText('POE').waitFor();

  await press(/Latch$/);
  await page.getByRole('dialog').getByRole('switch').click();
  await part.getByText('Inch', { exact: true }).waitFor();
  await desk.field('Keep time: s').focus();
  await desk.fill('Keep time: s', '72.55');
  await tap('Confirm');
  await press(/Inch$/);
  await soon(async () => expect(await desk.field('Keep time: s').inputValue()).toBe('72.5'));
  await tap('Confirm');
  await press(/Temp offset$/);
  await desk.fill('Offset', '-1.5');
  await tap('Confirm');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await press(/Temp offset$/);
  expect(await desk.field('Offset').inputValue()).toBe('-1.5');
  await desk.tap('Cancel');

  await control('radio', '24h', true).waitFor();
  const day = await part.getByTestId('line-chart').textContent();
  await turn('radio', '72h');
  expect(await part.getByTestId('line-chart').textContent()).not.toBe(day);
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
  const { part, press, countsDown } = desk.single;
  await desk.phone({ lan: { devices: [{ mac: germinator, ip: '10.0.0.78', port: 5000 }] } });
  await desk.enter();
  await countsDown();
  await press('Pause');
  await press('continue');
  await part.getByRole('button', { name: 'Pause' }).waitFor();
  await countsDown();
  await press('Stop');
  await reads(part.getByTestId('program'), 'Not run--:--:--');

  await press('List Temp 2/');
  await desk.page.getByText('Day and night').waitFor();
  await desk.back();

  await desk.breakBroker(60);
  await desk.device(germinator, { reading: 77 });
  await reads(part.getByTestId('reading'), /^7[67]\./);
  expect(desk.faults()).toEqual([]);
});

test.concurrent('a loop counts down and stops, and offline only the tabs of the modes stay', async () => {
  const desk = await openRegulator(airing);
  const { part, control, press, countsDown } = desk.single;
  await desk.enter();
  await countsDown();
  await press('Stop');
  await part.getByTestId('loop').waitFor({ state: 'detached' });
  await desk.device(airing, { online: false });
  await part.getByTestId('relay').waitFor({ state: 'detached' });
  await control('radio', 'Manual', true).waitFor();
  await desk.device(airing, { online: true });
  await part.getByTestId('relay').waitFor();
  expect(desk.errors).toEqual([]);
});

test.concurrent('a controller’s settings lead to its shares and its city, and delete it', async () => {
  const desk = await openRegulator(cabinets);
  const { page, tap } = desk;
  const { part } = desk.within(page.getByTestId('settings-page'));
  await desk.enter();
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
  const { page, tap, card, single } = desk;
  const all = desk.within(page.getByTestId('multi-channel'));
  await desk.enter();
  await card(1).countsDown();
  await card(1).press('Pause');
  await card(1).press('continue');
  await card(1).press('Stop');
  await reads(card(1).part.getByTestId('program'), 'Not run');
  await card(2).countsDown();
  await desk.picture('multi-channel');
  await card(2).press('Stop');
  await card(2).part.getByTestId('loop').waitFor({ state: 'detached' });

  await card(2).press(/^Select power on state/);
  await tap('Close');
  await card(2).part.getByText('POD').waitFor();
  await card(2).press(/Latch$/);
  await page.getByRole('dialog').getByRole('switch').click();
  await desk.fill('Keep time: s', '2.5');
  await tap('Confirm');
  await card(2).part.getByText('Inch', { exact: true }).waitFor();
  await soon(async () =>
    expect(await desk.published(`APPWT${cabinets}`)).toContain('{"method":"insh_time","param":[1,25]}'),
  );
  for (const [number, list] of [
    [1, /^Curve Temp/],
    [1, /^Interval Control/],
    [2, /^Timing/],
    [2, /^Cycle/],
  ] as const) {
    await card(number).press(list);
    const programs = page.getByTestId('programs');
    await programs.getByTestId('program').first().waitFor();
    await desk.back();
    await programs.waitFor({ state: 'detached' });
  }

  await card(3).turn('radio', 'Automatic');
  await card(3).key('first', '55', '55.0%');
  await card(3).turn('radio', 'Dehum');
  await card(3).press('Cuttings');
  await single.key('second', '44', '44.0%');
  await page.getByTestId('header-button').last().click();
  await page.getByTestId('settings-page').getByTestId('name').click();
  await desk.fill('Name:', 'Ferns');
  await tap('Confirm');
  await desk.back();
  await page.getByTestId('settings-page').waitFor({ state: 'detached' });
  await desk.back();
  await reads(card(3).part.getByTestId('second'), '44.0%');
  await card(3).part.getByRole('heading', { name: 'Ferns' }).waitFor();
  await desk.device(cabinets, { channel: { number: 3, sensor: false } });
  await reads(all.part.getByTestId('overview-3'), 'Sensor err');

  await all.turn('switch', 'Alert Tone');
  await all.turn('switch', 'Key Lock');
  await all.turn('radio', '关机');
  await card(2).part.getByTestId('relay').click();
  await desk.toast('Cannot operate when powered off');
  expect(desk.errors).toEqual([]);
});

test.concurrent('a controller’s settings, down to the new pairing that other channel types need', async () => {
  const desk = await openRegulator(cabinets);
  const { page, tap } = desk;
  const { part } = desk.within(page.getByTestId('settings-page'));
  const toSettings = () => page.getByTestId('header-button').last().click();
  await desk.enter();
  await toSettings();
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
  await desk.card(2).part.getByRole('heading', { name: 'Airing' }).waitFor();

  await toSettings();
  await part.getByTestId('channels').click();
  const first = desk.within(page.getByTestId('setup-1'));
  await first.turn('radio', '探头2 (NTC 10K)');
  await desk.within(page.getByRole('radiogroup', { name: '探头2:' })).turn('radio', 'PT100');
  await first.control('radio', '探头2 (PT100)', true).waitFor();
  await first.control('radio', '湿度').click();
  await page.getByRole('dialog', { name: 'Confirm deletion?' }).waitFor();
  await tap('Confirm');
  await page.getByTestId('multi-channel').waitFor({ state: 'detached' });
  await desk.tile.waitFor({ state: 'detached' });
  await page.getByTestId(`tile-${germinator}`).waitFor();
  expect(desk.errors).toEqual([]);
});
