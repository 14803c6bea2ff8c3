/** Timers, delays and loops, which the back end runs, and the schedules that devices keep in themselves. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { DateUtils } from '../../src/shell/dates.ts';
import { soon } from '../desk.mts';
import { openPerson } from '../person.mts';

const lamp = 'A4:C1:38:00:00:01';
const frostGuard = 'A4:C1:38:00:00:07';
const modeThermostat = 'A4:C1:38:00:00:05';

const wheel = (page: Page, name: string) => page.getByTestId(`wheel-${name}`);

/** The number that is really drawn in the middle of a wheel, and how far it is off. */
const inBand = (page: Page, name: string) =>
  wheel(page, name).evaluate(column => {
    const { x, y, width, height } = column.getBoundingClientRect();
    const row = document.elementFromPoint(x + width / 2, y + height / 2)!;
    return [row.textContent, Math.abs(Math.round(row.getBoundingClientRect().y - y - height / 3))];
  });

/** Never by whole rows: the wheel must find its row by itself. */
async function turn(page: Page, name: string, to: number) {
  const from = Number(await wheel(page, name).getAttribute('aria-valuenow'));
  await wheel(page, name).evaluate((column, rows) => {
    const list = column.lastElementChild!.firstElementChild!;
    list.scrollTop += (rows * list.clientHeight) / 3 + 9;
  }, to - from);
  await soon(async () => {
    expect(await inBand(page, name)).toEqual([String(to).padStart(2, '0'), 0]);
    expect(await wheel(page, name).getAttribute('aria-valuenow')).toBe(String(to));
  });
}

async function openAt(mac: string, category = 'Home') {
  const person = await openPerson();
  const { page } = person;
  await page.getByRole('tab', { name: category, exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const entries = page.getByTestId('entry');
  return {
    ...person,
    entries,
    entry: (text: string) => entries.filter({ hasText: text }),
    choose: (name: string) => page.getByRole('radio', { name, exact: true }).last().click(),
    relayIs: (on: boolean) => page.locator(`[data-testid=relay][aria-checked=${on}]`).waitFor(),
  };
}

test.concurrent('timers of a relay: a once timer runs, a weekly one is changed, switched and deleted', async () => {
  const { page, tap, button, back, choose, entry, entries, relayIs, ...desk } = await openAt(lamp);
  await relayIs(true);
  await tap('Timer 1');
  await tap('Add');
  await page.getByTestId('time').click();
  const due = new Date(Date.now() + 3 * 3_600_000);
  await turn(page, 'year', due.getFullYear());
  await turn(page, 'month', due.getMonth() + 1);
  await turn(page, 'day', due.getDate());
  await desk.picture('timer-date');
  await tap('确定');
  await turn(page, 'hour', due.getHours());
  await turn(page, 'minute', due.getMinutes());
  await tap('确定');
  await choose('On');
  await tap('Save');
  await entry(DateUtils.formatDate(due, 'yyyy-MM-dd hh:mm')).getByRole('button', { name: 'Edit' }).click();
  await choose('Off');
  await tap('Submit');
  await entry('Just the once').getByText('Off').waitFor();

  await tap('Add');
  await choose('Repeat');
  await page.getByTestId('weekday-3').click();
  await desk.answer({ path: '/api/device/createDingShi', times: 1, body: { success: false, errorMsg: ['No room'] } });
  await tap('Save');
  await desk.toast('No room');
  await desk.picture('timer-weekly');
  await tap('Save');
  await entry('SUN WED').getByRole('switch').click();
  await entry('SUN WED').getByRole('switch', { checked: false }).waitFor();
  await entry('SUN WED').getByRole('button', { name: 'Edit' }).click();
  await page.getByTestId('weekday-6').click();
  await tap('Submit');
  await entry('SUN WED SAT').getByRole('switch', { checked: false }).waitFor();

  await desk.moveClock({ minutes: 181 });
  await entry('Just the once').getByText('Completed').waitFor();
  await desk.picture('timers');
  await entry('SUN WED SAT').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByText('SUN WED SAT').waitFor();
  await tap('Confirm');
  await soon(async () => expect(await entries.count()).toBe(2));
  await back();
  await button('Timer 2').waitFor();
  await relayIs(false);
  expect(desk.errors).toEqual([]);
});

test.concurrent('a delay and the loop of a relay', async () => {
  const { page, tap, button, back, choose, entry, relayIs, ...desk } = await openAt(lamp);
  await tap('Delay 1');
  await tap('Add');
  await choose('Off');
  // One press of the tab key leads from wheel to wheel.
  await wheel(page, 'day').focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowUp');
  await page.locator('[data-testid=wheel-hour][aria-valuenow="1"]').waitFor();
  await page.keyboard.press('ArrowDown');
  await turn(page, 'day', 200);
  await turn(page, 'minute', 30);
  await desk.picture('delay');
  await tap('Save');
  await entry('200 Day 0 Hour 30 Minute').getByRole('button', { name: 'Edit' }).click();
  await soon(async () =>
    expect([await inBand(page, 'day'), await inBand(page, 'minute')].flat()).toEqual(['200', 0, '30', 0]),
  );
  await turn(page, 'day', 0);
  await wheel(page, 'minute').getByText('31').click();
  await page.getByText('31 Minute').waitFor();
  await tap('Save');
  await entry('0 Day 0 Hour 31 Minute').waitFor();
  await desk.moveClock({ minutes: 32 });
  await entry('0 Day 0 Hour 31 Minute').getByText('Completed').waitFor();
  await desk.picture('delays');

  // Wheels that nobody touches report nothing: the run stays a minute after the start.
  await tap('Add');
  await choose('Off');
  await tap('Save');
  const [from = '', to] = (await entry('0 Day 0 Hour 0 Minute').innerText()).match(/\d\d:\d\d/g)!;
  expect(to).not.toBe(from);
  await entry('0 Day 0 Hour 0 Minute').getByRole('switch').click();
  await entry('0 Day 0 Hour 0 Minute').getByRole('switch', { checked: false }).waitFor();
  await entry('0 Day 0 Hour 0 Minute').getByRole('button', { name: 'Delete' }).click();
  await tap('Confirm');
  await entry('0 Day 0 Hour 0 Minute').waitFor({ state: 'detached' });
  await back();
  await button('Delay 2').waitFor();
  await relayIs(false);

  await tap('Circle 1');
  await page.getByTestId('time').waitFor();
  await button('Delete').last().click();
  await tap('Confirm');
  await tap('Circle');
  await choose('Off');
  await page.getByTestId('zhouQi-hours').click();
  await choose('01');
  await page.getByRole('switch', { name: 'Subsequent execution' }).click();
  await page.getByTestId('suiHou-minutes').click();
  await choose('45');
  await choose('On');
  await tap('Save');
  await back();
  await tap('Circle 1');
  await button('Minute 45').waitFor();
  await desk.picture('loop');
  await back();
  await desk.moveClock({ minutes: 20 });
  await relayIs(true);
  await tap('Circle 1');
  await page.getByRole('switch', { name: 'Disable/Enable' }).click();
  await tap('Save');
  await back();
  await button('Circle').waitFor();
  expect(desk.errors).toEqual([]);
});

test.concurrent('the two channels of a thermostat have their own commands and records', async () => {
  const { page, tap, button, back, choose, entries, ...desk } = await openAt(modeThermostat);
  const commands = page.getByRole('radiogroup', { name: 'Execution action' }).getByRole('radio');
  await tap('Timer');
  await tap('Add');
  await soon(async () => expect(await commands.allInnerTexts()).toEqual(['E-stop', 'Release']));
  await choose('Release');
  await tap('Save');
  await entries.getByText('Release').waitFor();
  await back();
  await button('Timer 1').waitFor();
  await choose('Manual');
  await tap('Timer');
  await tap('Add');
  await soon(async () => expect(await commands.allInnerTexts()).toEqual(['On', 'Off']));
  expect(await entries.count()).toBe(0);
  expect(desk.errors).toEqual([]);
});

test.concurrent('a thermostat takes the values of a slot when that is due', async () => {
  const { page, tap, back, choose, entry, ...desk } = await openAt(frostGuard);
  await page.getByTestId('setPoint').getByText('5.0').waitFor();
  await tap('Temp Reserve');
  await entry('FRI THU').getByRole('switch').click();
  await entry('FRI THU').getByRole('switch', { checked: false }).waitFor();
  await desk.picture('slots');

  await entry('Every Day').getByRole('button', { name: 'Edit' }).click();
  await choose('Cool');
  await page.getByTestId('value-0').fill('111');
  await tap('Submit');
  await desk.toast('Between  -40~110');
  await page.getByTestId('waiting').waitFor({ state: 'detached' });
  await page.getByTestId('value-0').fill('12.56');
  await desk.picture('slot');

  await desk.device(frostGuard, { silent: true });
  await desk.clearLog();
  await tap('Submit');
  await soon(async () => expect((await desk.published('ServerProducerToClient')).join()).toContain('addtemp'));
  await page.getByTestId('waiting-close').click();
  await desk.device(frostGuard, { silent: false });
  await tap('Submit');
  await desk.toast('The operation was successful');
  await page.getByTestId('value-0').waitFor({ state: 'detached' });
  await entry('Every Day').getByText('12.5℃').waitFor();
  await back();
  await desk.moveClock({ minutes: 17 * 60 });
  await page.getByTestId('setPoint').getByText('12.5').waitFor();
  expect(desk.errors).toEqual([]);
});

test.concurrent.each([
  ['Rain tank', '00:20', '液位预约', '50.5', '51%'],
  ['鲜切花冷库', '00:21', '定时', '-12.34', '-12.3℃'],
])('%s keeps a slot in its own kind of values', async (_, end, door, typed, listed) => {
  const { page, back, button, entry, ...desk } = await openAt(`A4:C1:38:00:${end}`, 'Greenhouse');
  await button(door).click();
  await entry('FRI THU').getByRole('button', { name: 'Edit' }).click();
  await page.getByTestId('value-0').fill(typed);
  await button('Submit').click();
  await page.getByTestId('value-0').waitFor({ state: 'detached' });
  await entry('FRI THU').getByText(listed).waitFor();
  await back();
  await entry('FRI THU').waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});
