/** Browser tests for the two climate controllers and the cold store. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, tapDuration, waitForValueIn, waitUntilOn } from '../openAppWithInput.mts';

const [twoRelayController, pianoController, coldStore] = [
  'A4:C1:38:00:00:08',
  'A4:C1:38:00:00:09',
  'A4:C1:38:00:00:21',
];

async function openDevice(mac: string, category = 'Home') {
  const app = await openAppWithInput({ height: 1300 });
  const { page } = app;
  await page.getByRole('tab', { name: category }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const waitForOverlayToClose = () => page.getByTestId('busy').waitFor({ state: 'detached' });
  return {
    ...app,
    waitForOverlayToClose,
    cards: [page.getByTestId('temperature'), page.getByTestId('humidity')] as const,
    chooseOption: (name: string) => page.getByRole('radio', { name, exact: true }).last().click(),
    tapOutsideDialog: () => page.getByTestId('outside').click({ position: { x: 5, y: 5 } }),
    getSentParams: async (method: string) =>
      (await app.getPublishedTexts(`APPWT${mac}`)).flatMap(
        text => RegExp(`"${method}","param":(.*),"time"`).exec(text)?.[1] ?? [],
      ),
  };
}

test.concurrent('each relay of a two-relay controller has its own range, switch, delays and inching', async () => {
  const app = await openDevice(twoRelayController);
  const { page, field, tap, chooseOption, cards, waitForOverlayToClose } = app;
  const [temperature, humidity] = cards;
  await waitForValueIn(field('Start Temp'), '22.0');
  await app.fill('Stop Temp', '');
  await tap('Save');
  await app.waitForToast('Must be of numeric type');
  await waitForValueIn(field('Stop Temp'), '26.0');
  await app.typeInto(field('Start Temp'), '-0.5');
  await tap('Save');
  // Search by text: while the overlay is shown, `getByRole` doesn't find anything below it.
  await temperature.getByText('Save').waitFor({ state: 'detached' });
  expect(await app.getPublishedTexts(`${twoRelayController}/setstartendtemp`)).toEqual([
    expect.stringContaining('[-0.500000,26.000000]'),
  ]);
  await app.changeDevice(twoRelayController, { temperature: -9 });
  await temperature.getByText('Heating').waitFor();
  await app.fill('Stop Humi', '95');
  await tap('Save');
  await humidity.getByText('Humidifying').waitFor();
  await chooseOption('℉');
  await waitForValueIn(field('Stop Temp'), '78.8');

  await tap('Humi offset');
  await app.fill('Offset', '2');
  await tap('Confirm');
  await waitForOverlayToClose();
  await tap('Humi offset');
  await waitForValueIn(field('Offset'), '2.0');
  await app.tapOutsideDialog();

  await page.getByTestId('mode').click();
  await humidity.getByTestId('power-on').click();
  await chooseOption('Open');
  await humidity.getByTestId('power-on').getByText('Open').waitFor();
  await temperature.getByTestId('power-on').getByText('Keep').waitFor();
  const getRelaySwitch = (card: typeof humidity, checked: boolean) => card.getByRole('switch', { checked });
  for (const card of cards) {
    await getRelaySwitch(card, true).click();
    await getRelaySwitch(card, false).waitFor();
  }
  await temperature.getByRole('button', { name: 'Inching' }).click();
  await page.getByRole('switch', { name: 'Close/Open:' }).click();
  await app.fill('Keep time: min', '2');
  await tap('Confirm');
  await app.waitForToast('successfully');
  await getRelaySwitch(temperature, false).click();
  await getRelaySwitch(temperature, true).waitFor();

  await humidity.getByRole('button', { name: 'Delay' }).click();
  await tap('Add');
  await chooseOption('On');
  await tap('Save');
  await page.getByTestId('entry').waitFor();
  await app.goBack();
  await humidity.getByRole('button', { name: 'Delay 1' }).waitFor();
  await temperature.getByRole('button', { name: 'Delay', exact: true }).waitFor();
  await app.moveClock({ minutes: 3 });
  await getRelaySwitch(temperature, false).waitFor();
  await getRelaySwitch(humidity, true).waitFor();

  await page.getByTestId('upgrade').click();
  await page.getByTestId('upgrade').waitFor({ state: 'detached' });
  await app.changeDevice(twoRelayController, { online: false });
  await page.getByText('The device is offline').waitFor();
  await page.getByTestId('device-card').click();
  await app.fill('Device name:', 'Sauna');
  await tap('Confirm');
  await page.getByTestId('device-card').getByText('Sauna').waitFor();
  await page.getByRole('button', { name: /^Share/ }).click();
  await page.getByTestId('add').click();
  await app.fill('Please enter account', '13800138001');
  await page.keyboard.press('Enter');
  await page.getByText('13800138001', { exact: true }).waitFor();
  await app.goBack();
  await app.button('Share 1').waitFor();
  expect(app.errors).toEqual([]);
});

test.concurrent('a piano controller gets typed values, unless the field disappears while the user types', async () => {
  const app = await openDevice(pianoController);
  const { page, field, tap, getSentParams, cards, waitForOverlayToClose } = app;
  const [heater, dehumidifier] = cards;
  await waitForValueIn(field('Stop Temp'), '24.0');
  await app.typeInto(field('Stop Temp'), '-0.5');
  await page.keyboard.press('Enter');
  await waitFor(async () => expect(await getSentParams('otp')).toEqual(['-0.5']));
  await waitForOverlayToClose();
  await app.typeInto(field('Stop Humi'), '55');
  await page.keyboard.press('Enter');
  await app.waitForToast(/The starting humidity/);
  await app.typeInto(field('Start Humi'), '70');
  await page.keyboard.press('Enter');
  await waitForValueIn(field('Start Humi'), '70.0');

  await app.changeDevice(pianoController, { humidity: 80 });
  await dehumidifier.getByText('Dehumidification').waitFor();
  await tap('Humi offset');
  await app.fill('Offset', '-3');
  await app.changeDevice(pianoController, { silent: true });
  await tap('Confirm');
  await page.getByRole('button', { name: 'Confirm', disabled: true }).waitFor();
  await app.changeDevice(pianoController, { silent: false, humidity: 81 });
  await page.getByRole('button', { name: 'Confirm', disabled: false }).waitFor();
  await waitForValueIn(field('Offset'), '-3.0');
  await tap('Cancel');
  await tap('Temp offset');
  await waitForValueIn(field('Offset'), '0.0');
  await app.tapOutsideDialog();

  // The report switches to manual mode, which removes the field while the user is typing.
  await app.typeInto(field('Stop Temp'), '30');
  const manualModeReport = JSON.stringify({ param: ['M', 'C', 0, 218, 240, 0, 0, 2, 1, 770, 700, 500, 0, 0, 2, 0, 0] });
  await app.changeDevice(pianoController, { publish: { topic: `PROWT${pianoController}`, text: manualModeReport } });
  await heater.getByTestId('relay').waitFor();
  await app.changeDevice(pianoController, { humidity: 80 });
  await dehumidifier.getByText('Dehumidification').waitFor();
  await page.getByTestId('mode').click();
  // The app ignores a tap on a switch that a report has just changed.
  await waitUntilOn(dehumidifier.getByRole('switch', { checked: true }));
  await dehumidifier.getByRole('switch', { checked: true }).click();
  await dehumidifier.getByRole('switch', { checked: false }).waitFor();
  expect(await getSentParams('otp')).toEqual(['-0.5']);
  await app.chooseOption('℉');
  await waitForValueIn(field('Stop Temp'), '31.1');
  await heater.getByTestId('power-on').click();
  await app.chooseOption('Close');
  await heater.getByTestId('power-on').getByText('Close').waitFor();

  await dehumidifier.getByRole('button', { name: 'Timer' }).click();
  await tap('Add');
  await app.chooseOption('Repeat');
  await page.getByTestId('weekday-3').click();
  await app.chooseOption('On');
  await tap('Save');
  await page.getByTestId('entry').waitFor();
  await app.goBack();
  await dehumidifier.getByRole('button', { name: 'Timer 1' }).waitFor();
  await heater.getByRole('button', { name: 'Circle' }).click();
  await app.chooseOption('On');
  await page.getByTestId('zhouQi-hours').click();
  await app.chooseOption('01');
  await tap('Save');
  await app.goBack();
  await heater.getByRole('button', { name: 'Circle 1' }).waitFor();
  await heater.getByRole('button', { name: 'Timer', exact: true }).waitFor();
  await dehumidifier.getByRole('button', { name: 'Circle', exact: true }).waitFor();

  await app.changeDevice(pianoController, { temperatureAlarm: true });
  await heater.getByRole('img', { name: 'Alarm' }).waitFor();
  await heater.getByTestId('relay').click();
  await app.waitForToast(/in alarm state/);
  await app.changeDevice(pianoController, { sensor: false });
  await dehumidifier.getByText('----').waitFor();
  expect(await heater.getByRole('img', { name: 'Alarm' }).count()).toBe(0);
  await page.getByRole('switch', { name: 'Stop', checked: false }).click();
  await page.getByRole('switch', { name: 'Stop', checked: true }).waitFor();
  await page.getByTestId('upgrade').click();
  await page.getByTestId('firmware').getByText('Piano dehumi').waitFor();

  await app.typeInto(field('Stop Temp'), '3');
  await app.goBack();
  await page.getByTestId('climate').waitFor({ state: 'detached' });
  expect([await getSentParams('otp'), app.errors]).toEqual([['-0.5', '3'], []]);
});

test.concurrent('a cold store shows its history and schedule, and its set points and modes can be changed', async () => {
  const app = await openDevice(coldStore, 'Greenhouse');
  const { page, field, tap, getSentParams, waitForOverlayToClose } = app;
  const [cooling, defrost] = [page.getByTestId('cooling'), page.getByTestId('defrost')];
  const waitForRunState = (text: RegExp) => page.getByTestId('run-state').filter({ hasText: text }).waitFor();
  await waitForRunState(/^(制冷|待机)$/);
  await page
    .frameLocator('iframe')
    .getByText(/^\d+\/\d+ /)
    .first()
    .waitFor();

  await app.typeInto(page.getByTestId('c_start'), '-0.5');
  await app.changeDevice(coldStore, { reading: -25 });
  await waitForRunState(/^待机$/);
  await page.keyboard.press('Enter');
  await waitFor(async () => expect(await getSentParams('c_start')).toEqual(['-0.5']));
  await waitForOverlayToClose();
  await app.clearLog();
  await app.typeInto(page.getByTestId('c_start'), '-1,5');
  await app.typeInto(page.getByTestId('c_stop'), '-6');
  await page.getByRole('radio', { name: 'OFF' }).click({ delay: tapDuration });
  await page.getByRole('radio', { name: 'OFF', checked: true }).waitFor();
  await waitFor(async () => {
    const sentCommands = (await app.getPublishedTexts(`APPWT${coldStore}`)).map(
      text => /"method":"(.*),"time"/.exec(text)?.[1],
    );
    expect(sentCommands).toEqual(['c_start","param":-1.5', 'c_stop","param":-6', 'poweron","param":0']);
  });
  await app.chooseOption('ON');
  await page.getByRole('radio', { name: 'ON', checked: true }).waitFor();

  await page.getByTestId('storeTemperature').click();
  await app.fill('修正温度', '15');
  await page.getByText('温度限制-10.0℃到10.0℃').waitFor();
  await tap('Confirm');
  await page
    .getByTestId('storeTemperature')
    .getByText(/^-1[45]/)
    .waitFor();

  await tap('制冷设置');
  await waitForValueIn(field('制冷延时'), '30');
  await page.getByRole('switch', { name: '低温报警', checked: false }).click();
  await page.getByRole('switch', { name: '低温报警', checked: true }).waitFor();
  await app.fill('低温报警', '-8');
  await tap('Confirm');
  await defrost.getByText('低温').waitFor();
  await tap('化霜设置');
  await waitForValueIn(field('滴水时间'), '3');
  await app.fill('滴水时间', '2');
  await tap('Confirm');
  // The parameter 0 only queries the settings. The screen repeats this query if a tap wasn't confirmed in time.
  await waitFor(async () =>
    expect((await getSentParams('def_set')).filter(param => param !== '0')).toEqual(['[2,12.0,1.0]']),
  );

  await cooling.getByRole('radio', { name: '手动运行' }).click();
  const runTimeButton = cooling.getByRole('button', { name: /^手动制冷 [34]时/ });
  await runTimeButton.waitFor();
  // Opening the dialog discards the typed value.
  await app.typeInto(page.getByTestId('c_start'), '7');
  await runTimeButton.click();
  await app.fill('制冷时间', '9');
  await tap('Confirm');
  await cooling.getByText(/^[89]时/).waitFor();
  await defrost.getByRole('radio', { name: '手动运行' }).click();
  await waitForRunState(/^除霜$/);
  await page.getByTestId('defrost-tag').click();
  await tap('Confirm');
  await defrost.getByText('已停用').waitFor();
  await tap('周期');
  await waitForValueIn(field('化霜周期'), '8');
  await page.getByRole('heading', { name: '周期设置' }).click();
  await app.chooseOption('OFF');
  await page.getByRole('radio', { name: 'OFF', checked: true }).waitFor();

  await tap('定时');
  await page.getByTestId('entry').first().waitFor();
  await app.goBack();
  await page.getByTestId('entry').first().waitFor({ state: 'detached' });
  await app.typeInto(page.getByTestId('c_start'), '7');
  await app.goBack();
  await page.getByTestId('cold-store').waitFor({ state: 'detached' });
  expect([await getSentParams('c_start'), await getSentParams('cy_modify'), app.errors]).toEqual([
    ['-1.5', '7'],
    [],
    [],
  ]);
});

test.concurrent("a cold store's settings page upgrades, renames and deletes it, and changes its notices", async () => {
  const app = await openDevice(coldStore, 'Greenhouse');
  const { page, tap } = app;
  const getRow = (id: string) => page.getByTestId('settings-page').getByTestId(id);
  await page
    .getByTestId('run-state')
    .getByText(/制冷|待机/)
    .waitFor();
  await page.getByTestId('header-button').click();
  await getRow('notice').click();
  await getRow('smsNotice').click();
  await page.getByTestId('add-receiver').waitFor();
  await app.goBack();
  await getRow('smsNotice').and(page.locator('[aria-checked=true]')).waitFor();
  for (const id of ['firmware', 'wifi']) {
    await getRow(id).getByText(/^Last/).click();
    await tap('Ok');
    await app.waitForOverlay(/./);
    await page.getByTestId('busy').waitFor({ state: 'detached' });
  }
  await waitFor(async () =>
    expect(
      (await app.getPublishedTexts(`PowerRefresh${coldStore}`)).filter(text => text.includes('"MAC": ')).length,
    ).toBeGreaterThanOrEqual(2),
  );
  await getRow('wifi').getByText('Is last').waitFor();

  for (const [id, elementOnPage] of [
    ['frequency', 'credits'],
    ['records', 'row'],
    ['share', 'add'],
  ] as const) {
    await getRow(id).click();
    await page.getByTestId(elementOnPage).first().waitFor();
    await app.goBack();
    await page.getByTestId(elementOnPage).first().waitFor({ state: 'detached' });
  }
  await getRow('name').click();
  await app.fill('Name:', 'Tulips');
  await tap('Confirm');
  const tile = page.getByTestId(`tile-${coldStore}`);
  await tile.getByText('Tulips').waitFor({ state: 'attached' });
  await getRow('delete').click();
  await tap('Confirm');
  await page.getByTestId('cold-store').waitFor({ state: 'detached' });
  await tile.waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});
