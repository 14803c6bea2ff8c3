/** Browser tests of the programs that power supplies and regulators run by themselves. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForSwitch, waitForTextIn } from '../openAppWithInput.mts';

const waitForCount = (locator: Locator, count: number) =>
  waitFor(async () => expect(await locator.count()).toBe(count));

/**
 * Opens a category of the device list. The returned functions are for the device whose MAC address ends with `macEnd`.
 */
async function openCategory(category: string, macEnd: string) {
  const app = await openAppWithInput();
  const { page, tap, fill } = app;
  const mac = `A4:C1:38:00:${macEnd}`;
  const programCards = page.getByTestId('programs').getByTestId('program');
  const findListButton = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}.*\\d/\\d`) });
  const confirmAlert = () => page.getByTestId('alert').getByRole('button', { name: 'Ok' }).click();
  async function leaveScreen(screen: string, close: () => Promise<void> = app.goBack) {
    await close();
    await page.getByTestId(screen).waitFor({ state: 'detached' });
  }
  const saveProgram = () => leaveScreen('program-editor', () => tap('Save'));
  await page.getByRole('tab', { name: category }).click();
  return {
    ...app,
    mac,
    programCards,
    findListButton,
    confirmAlert,
    leaveScreen,
    saveProgram,
    openDevice: () => app.openTile(mac),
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
      // By default, a program runs at the present time of day. Selecting another weekday keeps it from running during
      // the test.
      await page.getByTestId(`weekday-${(new Date().getDay() + 3) % 7}`).click();
      await saveProgram();
      await card.getByRole('switch', { checked: true }).click();
      await card.getByRole('switch', { checked: false }).waitFor();
      await leaveScreen('programs');
      await waitForTextIn(listButton, /\D1\/[12]0/);

      await listButton.click();
      await card.getByRole('switch', { checked: false }).waitFor();
      await card.getByTestId('edit').click({ position: { x: 30, y: 20 } });
      if (value) await fill(label, value);
      else await page.getByRole('radio', { name: label }).click();
      await saveProgram();
      await waitForTextIn(card, displayedValue);
      await card.getByRole('switch', { checked: false }).waitFor();
      await card.getByRole('button', { name: 'Delete' }).click();
      await confirmAlert();
      await page.getByTestId('programs').getByText('No Data').waitFor();
      await leaveScreen('programs');
      await waitForTextIn(listButton, /\D0\/[12]0/);
    },
  };
}

test.concurrent("all three kinds of a supply's programs can be edited over Bluetooth while the broker is unavailable", async () => {
  const app = await openCategory('Workshop', 'F1:3F');
  const { page, findListButton, testProgramLifecycle } = app;
  await app.openDevice();
  await waitFor(async () => expect((await app.getLog()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await app.stopBrokerFor(3600);
  await page.getByTestId('supply').getByTestId('ai').click();
  await testProgramLifecycle(findListButton('AI Control'), ['Custom Name', '老化 "A" \\', '1.老化 "A" \\']);
  await testProgramLifecycle(findListButton('Voltage and Current'), ['End V', '12.5', '12.50V']);
  await testProgramLifecycle(
    findListButton('Interval Work'),
    ['Constant Voltage', '13.8', '13.8V'],
    app.chooseOtherEndHour,
  );
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('a sequence sets the voltage step by step, is shown as running, and can be paused and stopped', async () => {
  const app = await openCategory('Workshop', 'F1:3F');
  const { page, tap, fill, findListButton, programCards, leaveScreen } = app;
  const supply = page.getByTestId('supply');
  const running = page.getByTestId('running');
  await app.changePhone({ scan: [] });
  await app.openDevice();
  await supply.getByTestId('ai').click();
  await findListButton('AI Control').click();
  await tap('Add');
  await tap('Sequence Action (0/20)');
  await app.addAction(1, '3.3', '2', '600');
  await app.addAction(2, '7', '2', '600');
  await app.addAction(3, '9', '2', '600');
  await tap('Delete 2');
  await app.confirmAlert();
  await waitForCount(page.getByTestId('action'), 2);
  await leaveScreen('actions');
  await app.button('Sequence Action (2/20)').waitFor();
  await app.typeInto(app.field('Custom Name'), 'Two steps');
  await fill('Start', '1');
  await fill('End', '2');

  await app.changeDevice(app.mac, { refuseProgram: 7 });
  await tap('Save');
  await waitForTextIn(page.getByTestId('alert'), 'edit error, code : 7');
  await tap('OK');
  await app.saveProgram();
  await app.changeDevice(app.mac, { refuseProgram: 7 });
  await programCards.getByRole('switch').click();
  await programCards.getByRole('switch', { checked: true }).waitFor();

  await tap('Execute');
  await leaveScreen('programs', app.confirmAlert);
  await waitForTextIn(running, /：Two steps.*Sequence scanning.*2次/);
  await findListButton('AI Control').getByTestId('running-bar').waitFor();
  await waitForTextIn(supply.getByTestId('V-SET'), '3.30');
  await tap('Pause');
  await app.button('Start').waitFor();
  await app.moveClock({ minutes: 10 });
  await tap('Start');
  await app.button('Pause').waitFor();
  await waitForTextIn(supply.getByTestId('V-SET'), '3.30');
  await app.moveClock({ minutes: 10 });
  await waitForTextIn(supply.getByTestId('V-SET'), '9.00');
  await leaveScreen('running', () => tap('Stop'));
  await leaveScreen('program-home');
  await waitForTextIn(supply.getByTestId('output'), 'OFF');
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent("all five kinds of a regulator's programs can be edited, and a timer switches the output at its time", async () => {
  const app = await openCategory('Greenhouse', '00:1D');
  const { page, tap, findListButton, testProgramLifecycle, programCards } = app;
  const chooseMode = (name: string) => page.getByRole('radio', { name, exact: true }).click();
  await app.openDevice();
  await chooseMode('Intelligent');
  await testProgramLifecycle(findListButton('List Temp'), ['Interval', '5', '5 min']);
  await testProgramLifecycle(findListButton('Curve Temp'), ['Set Temp', '-4.55', '-4.5℃'], () =>
    tap('Add Curve (0/5)'),
  );
  await testProgramLifecycle(findListButton('Interval Control'), ['End Temp', '31', '31.0℃'], app.chooseOtherEndHour);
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
  await app.saveProgram();
  await waitForTextIn(programCards, `${hour}:${minute}:30`);
  await app.leaveScreen('programs');
  expect(await relay.getAttribute('aria-checked')).toBe(String(wasOn));
  await app.moveClock({ minutes: 62 });
  await waitForSwitch(relay, !wasOn);
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent("a channel's program list shows the new number of actions, and ignores reports for other channels", async () => {
  const app = await openCategory('Greenhouse', '05:07');
  const { page, tap, fill, programCards } = app;
  const publish = (topic: string, text: string) => app.changeDevice(app.mac, { publish: { topic, text } });
  await app.openDevice();
  await page
    .getByTestId('channel-3')
    .getByRole('button', { name: /^List Temp.*2\/10/ })
    .click();
  await tap('Sequence Action (3/20)');
  await app.addAction(4, '55', '60.5', '15');
  await app.field('4 Start Hum (%)').waitFor();
  await app.leaveScreen('actions');
  await app.button('Sequence Action (4/20)').waitFor();

  await programCards
    .last()
    .getByTestId('edit')
    .click({ position: { x: 30, y: 20 } });
  await fill('End', '4');
  await app.saveProgram();
  await waitForTextIn(programCards.last(), '2 ~ 4');
  for (const topic of [app.mac, `${app.mac}_1`]) await publish(`PROWT${topic}`, '[[0,0,"C"]]');
  await publish(`PROWT${app.mac}_3`, '{"method":"dAiList","param":[0,1,0]}');
  await waitForCount(programCards, 1);
  expect(await app.getPublishedTexts(`APPWT${app.mac}_1`)).toEqual([]);
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('if two phones save a new program at the same moment, both programs are stored', async () => {
  const firstPhone = await openAppWithInput();
  const secondPhone = await openAppWithInput({ sandboxOf: firstPhone });
  const phones = [firstPhone, secondPhone];
  const listParams = { macAddress: 'A4:C1:38:00:05:05', unit: 'C', fixNumber: 1 };
  const getProgramCards = ({ page }: typeof firstPhone) => page.getByTestId('programs').getByTestId('program');
  for (const phone of phones) {
    await phone.openRoute('SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen', listParams);
    await waitForCount(getProgramCards(phone), 2);
    await phone.tap('Add');
  }
  for (const [n, { page }] of phones.entries()) await page.getByTestId(`weekday-${n}`).click();
  await Promise.all(phones.map(({ tap }) => tap('Save')));
  for (const phone of phones) {
    await waitForCount(getProgramCards(phone), 4);
    await waitForTextIn(getProgramCards(phone), /日.*一|一.*日/);
    expect(phone.getUnexpectedErrors()).toEqual([]);
  }
});
