/** Browser tests of timers, delays and loops, which the back end runs, and of the time slots that thermostats store. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { DateUtils } from '../../src/shell/dates.ts';
import { waitFor } from '../openApp.mts';
import { openAppWithInput } from '../openAppWithInput.mts';

/** MAC addresses of simulated devices. */
const lamp = 'A4:C1:38:00:00:01';
const frostGuard = 'A4:C1:38:00:00:07';
const modeThermostat = 'A4:C1:38:00:00:05';

const getWheel = (page: Page, name: string) => page.getByTestId(`wheel-${name}`);

/**
 * Returns the text that is visible in the middle of a wheel, and how many pixels its row is away from the exact middle.
 */
const readMiddleRow = (page: Page, name: string) =>
  getWheel(page, name).evaluate(column => {
    const { x, y, width, height } = column.getBoundingClientRect();
    const row = document.elementFromPoint(x + width / 2, y + height / 2)!;
    return [row.textContent, Math.abs(Math.round(row.getBoundingClientRect().y - y - height / 3))];
  });

/** Scrolls a wheel to a number. Doesn't scroll by whole rows, because the wheel itself must move to the nearest row. */
async function turnWheel(page: Page, name: string, to: number) {
  const from = Number(await getWheel(page, name).getAttribute('aria-valuenow'));
  await getWheel(page, name).evaluate((column, rows) => {
    const list = column.lastElementChild!.firstElementChild!;
    list.scrollTop += (rows * list.clientHeight) / 3 + 9;
  }, to - from);
  await waitFor(async () => {
    expect(await readMiddleRow(page, name)).toEqual([String(to).padStart(2, '0'), 0]);
    expect(await getWheel(page, name).getAttribute('aria-valuenow')).toBe(String(to));
  });
}

async function openDevice(mac: string, category = 'Home') {
  const app = await openAppWithInput();
  const { page } = app;
  await page.getByRole('tab', { name: category, exact: true }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const entries = page.getByTestId('entry');
  return {
    ...app,
    entries,
    findEntry: (text: string) => entries.filter({ hasText: text }),
    chooseOption: (name: string) => page.getByRole('radio', { name, exact: true }).last().click(),
    waitForRelay: (on: boolean) => page.locator(`[data-testid=relay][aria-checked=${on}]`).waitFor(),
  };
}

test.concurrent('a one-time timer switches a relay, and a weekly timer can be changed, disabled and deleted', async () => {
  const { page, tap, button, goBack, chooseOption, findEntry, entries, waitForRelay, ...app } = await openDevice(lamp);
  await waitForRelay(true);
  await tap('Timer 1');
  await tap('Add');
  await page.getByTestId('time').click();
  const dueDate = new Date(Date.now() + 3 * 3_600_000);
  await turnWheel(page, 'year', dueDate.getFullYear());
  await turnWheel(page, 'month', dueDate.getMonth() + 1);
  await turnWheel(page, 'day', dueDate.getDate());
  await app.saveScreenshot('timer-date');
  await tap('Ok');
  await turnWheel(page, 'hour', dueDate.getHours());
  await turnWheel(page, 'minute', dueDate.getMinutes());
  await tap('Ok');
  await chooseOption('On');
  await tap('Save');
  await findEntry(DateUtils.formatDate(dueDate, 'yyyy-MM-dd hh:mm')).getByRole('button', { name: 'Edit' }).click();
  // The wheels show the timer's time, not the present one.
  await page.getByTestId('time').click();
  await tap('Ok');
  await page.locator(`[data-testid=wheel-hour][aria-valuenow="${dueDate.getHours()}"]`).waitFor();
  await tap('Cancel');
  await chooseOption('Off');
  await tap('Submit');
  await findEntry('Just the once').getByText('Off').waitFor();

  await tap('Add');
  await chooseOption('Repeat');
  await page.getByTestId('weekday-3').click();
  await chooseOption('On');
  await app.changeResponses({
    path: '/api/device/createDingShi',
    times: 1,
    body: { success: false, errorMsg: ['No room'] },
  });
  await tap('Save');
  await app.waitForToast('No room');
  await app.saveScreenshot('timer-weekly');
  await tap('Save');
  await findEntry('SUN WED').getByRole('switch').click();
  await findEntry('SUN WED').getByRole('switch', { checked: false }).waitFor();
  await findEntry('SUN WED').getByRole('button', { name: 'Edit' }).click();
  await page.getByTestId('weekday-6').click();
  await tap('Submit');
  await findEntry('SUN WED SAT').getByRole('switch', { checked: false }).waitFor();

  await app.moveClock({ minutes: 181 });
  await findEntry('Just the once').getByText('Completed').waitFor();
  await app.saveScreenshot('timers');
  await findEntry('SUN WED SAT').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByText('SUN WED SAT').waitFor();
  await tap('Confirm');
  await waitFor(async () => expect(await entries.count()).toBe(2));
  await goBack();
  await button('Timer 2').waitFor();
  await waitForRelay(false);
  expect(app.errors).toEqual([]);
});

test.concurrent('a delay and a loop can be edited, and switch a relay', async () => {
  const { page, tap, button, goBack, chooseOption, findEntry, waitForRelay, ...app } = await openDevice(lamp);
  await tap('Delay 1');
  await tap('Add');
  await chooseOption('Off');
  // The Tab key moves the focus from one wheel to the next.
  await getWheel(page, 'day').focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowUp');
  // The wheel reports the new number before it moves, and Chromium ignores the next key press if it comes in between.
  await waitFor(async () => expect(await readMiddleRow(page, 'hour')).toEqual(['01', 0]));
  await page.keyboard.press('ArrowDown');
  await turnWheel(page, 'day', 200);
  await turnWheel(page, 'minute', 30);
  await app.saveScreenshot('delay');
  await tap('Save');
  await findEntry('200 Day 0 Hour 30 Minute').getByRole('button', { name: 'Edit' }).click();
  await waitFor(async () =>
    expect([await readMiddleRow(page, 'day'), await readMiddleRow(page, 'minute')].flat()).toEqual(['200', 0, '30', 0]),
  );
  await turnWheel(page, 'day', 0);
  await getWheel(page, 'minute').getByText('31').click();
  await page.getByText('31 Minute').waitFor();
  await tap('Save');
  await findEntry('0 Day 0 Hour 31 Minute').waitFor();
  await app.moveClock({ minutes: 32 });
  await findEntry('0 Day 0 Hour 31 Minute').getByText('Completed').waitFor();
  await app.saveScreenshot('delays');

  // If the user doesn't change the wheels, the delay lasts a minute, although the wheels show 0.
  await tap('Add');
  await chooseOption('Off');
  await tap('Save');
  const [startTime = '', endTime] = (await findEntry('0 Day 0 Hour 0 Minute').innerText()).match(/\d\d:\d\d/g)!;
  expect(endTime).not.toBe(startTime);
  await findEntry('0 Day 0 Hour 0 Minute').getByRole('switch').click();
  await findEntry('0 Day 0 Hour 0 Minute').getByRole('switch', { checked: false }).waitFor();
  await findEntry('0 Day 0 Hour 0 Minute').getByRole('button', { name: 'Delete' }).click();
  await tap('Confirm');
  await findEntry('0 Day 0 Hour 0 Minute').waitFor({ state: 'detached' });
  await goBack();
  await button('Delay 2').waitFor();
  await waitForRelay(false);

  await tap('Circle 1');
  const startDay = Number((await page.getByTestId('time').innerText()).slice(8, 10));
  await page.getByTestId('time').click();
  await page.locator(`[data-testid=wheel-day][aria-valuenow="${startDay}"]`).waitFor();
  await tap('Cancel');
  await button('Delete').last().click();
  await tap('Confirm');
  await tap('Circle');
  await chooseOption('Off');
  await page.getByTestId('zhouQi-hours').click();
  await chooseOption('01');
  await page.getByRole('switch', { name: 'Subsequent execution' }).click();
  await page.getByTestId('suiHou-minutes').click();
  await chooseOption('45');
  await chooseOption('On');
  await tap('Save');
  await goBack();
  await tap('Circle 1');
  await button('Minute 45').waitFor();
  await app.saveScreenshot('loop');
  await goBack();
  await app.moveClock({ minutes: 20 });
  await waitForRelay(true);
  await tap('Circle 1');
  await page.getByRole('switch', { name: 'Disable/Enable' }).click();
  await tap('Save');
  await goBack();
  await button('Circle').waitFor();
  expect(app.errors).toEqual([]);
});

test.concurrent('the timers for the emergency stop and for the relay of a thermostat have separate commands and lists', async () => {
  const { page, tap, button, goBack, chooseOption, entries, ...app } = await openDevice(modeThermostat);
  const commandOptions = page.getByRole('radiogroup', { name: 'Execution action' }).getByRole('radio');
  await tap('Timer');
  await tap('Add');
  await waitFor(async () => expect(await commandOptions.allInnerTexts()).toEqual(['E-stop', 'Release']));
  await chooseOption('Release');
  await tap('Save');
  await entries.getByText('Release').waitFor();
  await goBack();
  await button('Timer 1').waitFor();
  await chooseOption('Manual');
  await tap('Timer');
  await tap('Add');
  await waitFor(async () => expect(await commandOptions.allInnerTexts()).toEqual(['On', 'Off']));
  expect(await entries.count()).toBe(0);
  expect(app.errors).toEqual([]);
});

test.concurrent('a thermostat uses the values of a time slot when the slot begins', async () => {
  const { page, tap, goBack, chooseOption, findEntry, ...app } = await openDevice(frostGuard);
  await page.getByTestId('setPoint').getByText('5.0').waitFor();
  await tap('Temp Reserve');
  await findEntry('FRI THU').getByRole('switch').click();
  await findEntry('FRI THU').getByRole('switch', { checked: false }).waitFor();
  await app.saveScreenshot('slots');

  await findEntry('Every Day').getByRole('button', { name: 'Edit' }).click();
  await chooseOption('Cool');
  await page.getByTestId('value-0').fill('111');
  await tap('Submit');
  await app.waitForToast('Between  -40~110');
  await page.getByTestId('waiting').waitFor({ state: 'detached' });
  await page.getByTestId('value-0').fill('12.56');
  await app.saveScreenshot('slot');

  await app.changeDevice(frostGuard, { silent: true });
  await app.clearLog();
  await tap('Submit');
  await waitFor(async () =>
    expect((await app.getPublishedTexts('ServerProducerToClient')).join()).toContain('addtemp'),
  );
  await page.getByTestId('waiting-close').click();
  await app.changeDevice(frostGuard, { silent: false });
  await tap('Submit');
  await app.waitForToast('The operation was successful');
  await page.getByTestId('value-0').waitFor({ state: 'detached' });
  await findEntry('Every Day').getByText('12.5℃').waitFor();
  await goBack();
  await app.moveClock({ minutes: 17 * 60 });
  await page.getByTestId('setPoint').getByText('12.5').waitFor();
  expect(app.errors).toEqual([]);
});

test.concurrent.each([
  ['Rain tank', '00:20', '液位预约', '50.5', '51%'],
  ['鲜切花冷库', '00:21', '定时', '-12.34', '-12.3℃'],
])('%s stores the value of a time slot in its own unit', async (_, macEnd, buttonName, typed, displayedValue) => {
  const { page, goBack, button, findEntry, ...app } = await openDevice(`A4:C1:38:00:${macEnd}`, 'Greenhouse');
  await button(buttonName).click();
  await findEntry('FRI THU').getByRole('button', { name: 'Edit' }).click();
  await page.getByTestId('value-0').fill(typed);
  await button('Submit').click();
  await page.getByTestId('value-0').waitFor({ state: 'detached' });
  await findEntry('FRI THU').getByText(displayedValue).waitFor();
  await goBack();
  await findEntry('FRI THU').waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});
