/** Browser tests of the programs that power supplies and regulators run by themselves. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { isOn, openPerson, reads } from '../person.mts';

const waitForCount = (locator: Locator, count: number) => soon(async () => expect(await locator.count()).toBe(count));

/**
 * Opens a category of the device list. The returned functions are for the device whose MAC address ends with `macEnd`.
 */
async function openCategory(category: string, macEnd: string) {
  const desk = await openPerson();
  const { page, tap, fill } = desk;
  const mac = `A4:C1:38:00:${macEnd}`;
  const programCards = page.getByTestId('programs').getByTestId('program');
  const findListButton = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}.*\\d/\\d`) });
  const confirmAlert = () => page.getByTestId('alert').getByRole('button', { name: 'Ok' }).click();
  async function leaveScreen(screen: string, close: () => Promise<void> = desk.back) {
    await close();
    await page.getByTestId(screen).waitFor({ state: 'detached' });
  }
  const saveProgram = () => leaveScreen('program-editor', () => tap('Save'));
  await page.getByRole('tab', { name: category }).click();
  return {
    ...desk,
    mac,
    programCards,
    findListButton,
    confirmAlert,
    leaveScreen,
    saveProgram,
    openDevice: () => page.getByTestId(`tile-${mac}`).click(tileCorner),
    async addAction(row: number, ...values: string[]) {
      await tap('+ Add Action');
      const fields = page
        .getByTestId('action')
        .nth(row - 1)
        .getByRole('textbox');
      for (const [n, value] of values.entries()) await fields.nth(n).fill(value);
      await tap(`Save ${row}`);
    },
    async chooseOtherEndHour() {
      await page.getByTestId('stopTime').click();
      await page.getByTestId('column-hour').getByRole('radio', { checked: false }).first().click();
      await tap('confirm');
    },
    /**
     * Creates, disables, changes and deletes a program in an empty list, and checks the count on the button that opens
     * the list. The change sets the field `label` to `value`, or selects the radio button `label` if `value` is empty.
     */
    async testProgramLifecycle(
      listButton: Locator,
      [label, value, displayedValue]: [string, string, string],
      beforeSave?: () => Promise<void>,
    ) {
      const card = programCards.first();
      await listButton.click();
      await tap('Add');
      await beforeSave?.();
      // By default, a program runs at the present time of day. Selecting another weekday keeps it from running during the
      // test.
      await page.getByTestId(`weekday-${(new Date().getDay() + 3) % 7}`).click();
      await saveProgram();
      await card.getByRole('switch', { checked: true }).click();
      await card.getByRole('switch', { checked: false }).waitFor();
      await leaveScreen('programs');
      await reads(listButton, /\D1\/[12]0/);

      await listButton.click();
      await card.getByRole('switch', { checked: false }).waitFor();
      await card.getByTestId('edit').click({ position: { x: 30, y: 20 } });
      if (value) await fill(label, value);
      else await page.getByRole('radio', { name: label }).click();
      await saveProgram();
      await reads(card, displayedValue);
      await card.getByRole('switch', { checked: false }).waitFor();
      await card.getByRole('button', { name: 'Delete' }).click();
      await confirmAlert();
      await page.getByTestId('programs').getByText('No Data').waitFor();
      await leaveScreen('programs');
      await reads(listButton, /\D0\/[12]0/);
    },
  };
}

test.concurrent("all three kinds of a supply's programs can be edited over Bluetooth while the broker is unavailable", async () => {
  const desk = await openCategory('Workshop', 'F1:3F');
  const { page, findListButton, testProgramLifecycle } = desk;
  await desk.openDevice();
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await desk.breakBroker(3600);
  await page.getByTestId('supply').getByTestId('ai').click();
  await testProgramLifecycle(findListButton('AI Control'), ['Custom Name', '老化 "A" \\', '1.老化 "A" \\']);
  await testProgramLifecycle(findListButton('Voltage and Current'), ['End V', '12.5', '12.50V']);
  await testProgramLifecycle(
    findListButton('Interval Work'),
    ['Constant Voltage', '13.8', '13.8V'],
    desk.chooseOtherEndHour,
  );
  expect(desk.faults()).toEqual([]);
});

test.concurrent('a sequence sets the voltage step by step, is shown as running, and can be paused and stopped', async () => {
  const desk = await openCategory('Workshop', 'F1:3F');
  const { page, tap, fill, findListButton, programCards, leaveScreen } = desk;
  const supply = page.getByTestId('supply');
  const running = page.getByTestId('running');
  await desk.phone({ scan: [] });
  await desk.openDevice();
  await supply.getByTestId('ai').click();
  await findListButton('AI Control').click();
  await tap('Add');
  await tap('Sequence Action (0/20)');
  await desk.addAction(1, '3.3', '2', '600');
  await desk.addAction(2, '7', '2', '600');
  await desk.addAction(3, '9', '2', '600');
  await tap('Delete 2');
  await desk.confirmAlert();
  await waitForCount(page.getByTestId('action'), 2);
  await leaveScreen('actions');
  await desk.button('Sequence Action (2/20)').waitFor();
  await desk.typeInto(desk.field('Custom Name'), 'Two steps');
  await fill('Start', '1');
  await fill('End', '2');

  await desk.device(desk.mac, { refuseProgram: 7 });
  await tap('Save');
  await reads(page.getByTestId('alert'), 'edit error, code : 7');
  await tap('OK');
  await desk.saveProgram();
  await desk.device(desk.mac, { refuseProgram: 7 });
  await programCards.getByRole('switch').click();
  await programCards.getByRole('switch', { checked: true }).waitFor();

  await tap('Execute');
  await leaveScreen('programs', desk.confirmAlert);
  await reads(running, /：Two steps.*Sequence scanning.*2次/);
  await findListButton('AI Control').getByTestId('running-bar').waitFor();
  await reads(supply.getByTestId('V-SET'), '3.30');
  await tap('Pause');
  await desk.button('Start').waitFor();
  await desk.moveClock({ minutes: 10 });
  await tap('Start');
  await desk.button('Pause').waitFor();
  await reads(supply.getByTestId('V-SET'), '3.30');
  await desk.moveClock({ minutes: 10 });
  await reads(supply.getByTestId('V-SET'), '9.00');
  await leaveScreen('running', () => tap('Stop'));
  await leaveScreen('program-home');
  await reads(supply.getByTestId('output'), 'OFF');
  expect(desk.faults()).toEqual([]);
});

test.concurrent("all five kinds of a regulator's programs can be edited, and a timer switches the output at its time", async () => {
  const desk = await openCategory('Greenhouse', '00:1D');
  const { page, tap, findListButton, testProgramLifecycle, programCards } = desk;
  const chooseMode = (name: string) => page.getByRole('radio', { name, exact: true }).click();
  await desk.openDevice();
  await chooseMode('Intelligent');
  await testProgramLifecycle(findListButton('List Temp'), ['Interval', '5', '5 min']);
  await testProgramLifecycle(findListButton('Curve Temp'), ['Set Temp', '-4.55', '-4.5℃'], () =>
    tap('Add Curve (0/5)'),
  );
  await testProgramLifecycle(findListButton('Interval Control'), ['End Temp', '31', '31.0℃'], desk.chooseOtherEndHour);
  await chooseMode('Manual');
  await testProgramLifecycle(findListButton('Cycle'), [
    'Cycles',
    '9',
    'Open 10 second, Close 20 second, Cycle 9 Times',
  ]);
  await testProgramLifecycle(findListButton('Timing'), ['Open', '', 'Open']);

  const relay = page.getByTestId('regulator').getByTestId('relay');
  const wasOn = (await relay.getAttribute('aria-checked')) === 'true';
  const [hour, minute] = new Date(Date.now() + 3_600_000).toTimeString().split(':') as [string, string];
  await findListButton('Timing').click();
  await tap('Add');
  await page.getByTestId('executionTime').click();
  await page.getByTestId('column-hour').getByRole('radio', { name: hour }).click();
  await tap('cancel');
  await page.getByTestId('executionTime').click();
  await page.getByTestId('column-hour').getByRole('radio', { name: hour, checked: false }).click();
  await page.getByTestId('column-minute').getByRole('radio', { name: minute }).click();
  await page.getByTestId('column-second').getByRole('radio', { name: '30' }).click();
  await tap('confirm');
  await chooseMode(wasOn ? 'Close' : 'Open');
  await desk.saveProgram();
  await reads(programCards, `${hour}:${minute}:30`);
  await desk.leaveScreen('programs');
  expect(await relay.getAttribute('aria-checked')).toBe(String(wasOn));
  await desk.moveClock({ minutes: 62 });
  await isOn(relay, !wasOn);
  expect(desk.faults()).toEqual([]);
});

test.concurrent("a channel's program list shows the new number of actions, and ignores reports for other channels", async () => {
  const desk = await openCategory('Greenhouse', '05:07');
  const { page, tap, fill, programCards } = desk;
  const publish = (topic: string, text: string) => desk.device(desk.mac, { publish: { topic, text } });
  await desk.openDevice();
  await page
    .getByTestId('channel-3')
    .getByRole('button', { name: /^List Temp.*2\/10/ })
    .click();
  await tap('Sequence Action (3/20)');
  await desk.addAction(4, '55', '60.5', '15');
  await desk.field('4 Start Hum (%)').waitFor();
  await desk.leaveScreen('actions');
  await desk.button('Sequence Action (4/20)').waitFor();

  await programCards
    .last()
    .getByTestId('edit')
    .click({ position: { x: 30, y: 20 } });
  await fill('End', '4');
  await desk.saveProgram();
  await reads(programCards.last(), '2 ~ 4');
  for (const topic of [desk.mac, `${desk.mac}_1`]) await publish(`PROWT${topic}`, '[[0,0,"C"]]');
  await publish(`PROWT${desk.mac}_3`, '{"method":"dAiList","param":[0,1,0]}');
  await waitForCount(programCards, 1);
  expect(await desk.published(`APPWT${desk.mac}_1`)).toEqual([]);
  expect(desk.faults()).toEqual([]);
});

test.concurrent('if two phones save a new program at the same moment, both programs are stored', async () => {
  const firstPhone = await openPerson();
  const secondPhone = await openPerson({ beside: firstPhone });
  const phones = [firstPhone, secondPhone];
  const listParams = { macAddress: 'A4:C1:38:00:05:05', unit: 'C', fixNumber: 1 };
  const getProgramCards = ({ page }: typeof firstPhone) => page.getByTestId('programs').getByTestId('program');
  for (const phone of phones) {
    await phone.open('SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen', listParams);
    await waitForCount(getProgramCards(phone), 2);
    await phone.tap('Add');
  }
  for (const [n, { page }] of phones.entries()) await page.getByTestId(`weekday-${n}`).click();
  await Promise.all(phones.map(({ tap }) => tap('Save')));
  for (const phone of phones) {
    await waitForCount(getProgramCards(phone), 4);
    await reads(getProgramCards(phone), /日.*一|一.*日/);
    expect(phone.faults()).toEqual([]);
  }
});
