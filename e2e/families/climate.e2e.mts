/** Browser tests for the two climate controllers and the cold store. */
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { aTap, holds, isOn, openPerson } from '../person.mts';

const [twoRelayController, pianoController, coldStore] = [
  'A4:C1:38:00:00:08',
  'A4:C1:38:00:00:09',
  'A4:C1:38:00:00:21',
];

async function openDevice(mac: string, category = 'Home') {
  const desk = await openPerson({ height: 1300 });
  const { page } = desk;
  await page.getByRole('tab', { name: category }).click();
  await page.getByTestId(`tile-${mac}`).click();
  const waitForOverlayToClose = () => page.getByTestId('busy').waitFor({ state: 'detached' });
  return {
    ...desk,
    waitForOverlayToClose,
    cards: [page.getByTestId('temperature'), page.getByTestId('humidity')] as const,
    chooseOption: (name: string) => page.getByRole('radio', { name, exact: true }).last().click(),
    tapOutsideDialog: () => page.getByTestId('outside').click({ position: { x: 5, y: 5 } }),
    getSentParams: async (method: string) =>
      (await desk.published(`APPWT${mac}`)).flatMap(
        text => RegExp(`"${method}","param":(.*),"time"`).exec(text)?.[1] ?? [],
      ),
  };
}

test.concurrent('each relay of a two-relay controller has its own range, switch, delays and inching', async () => {
  const desk = await openDevice(twoRelayController);
  const { page, field, tap, chooseOption, cards, waitForOverlayToClose } = desk;
  const [temperature, humidity] = cards;
  await holds(field('Start Temp'), '22.0');
  await desk.fill('Stop Temp', '');
  await tap('Save');
  await desk.toast('Must be of numeric type');
  await holds(field('Stop Temp'), '26.0');
  await desk.typeInto(field('Start Temp'), '-0.5');
  await tap('Save');
  // Search by text: while the overlay is shown, `getByRole` doesn't find anything below it.
  await temperature.getByText('Save').waitFor({ state: 'detached' });
  expect(await desk.published(`${twoRelayController}/setstartendtemp`)).toEqual([
    expect.stringContaining('[-0.500000,26.000000]'),
  ]);
  await desk.device(twoRelayController, { temperature: -9 });
  await temperature.getByText('Heating').waitFor();
  await desk.fill('Stop Humi', '95');
  await tap('Save');
  await humidity.getByText('Humidifying').waitFor();
  await chooseOption('℉');
  await holds(field('Stop Temp'), '78.8');

  await tap('Humi offset');
  await desk.fill('Offset', '2');
  await tap('Confirm');
  await waitForOverlayToClose();
  await tap('Humi offset');
  await holds(field('Offset'), '2.0');
  await desk.tapOutsideDialog();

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
  await desk.fill('Keep time: min', '2');
  await tap('Confirm');
  await desk.toast('successfully');
  await getRelaySwitch(temperature, false).click();
  await getRelaySwitch(temperature, true).waitFor();

  await humidity.getByRole('button', { name: 'Delay' }).click();
  await tap('Add');
  await chooseOption('On');
  await tap('Save');
  await page.getByTestId('entry').waitFor();
  await desk.back();
  await humidity.getByRole('button', { name: 'Delay 1' }).waitFor();
  await temperature.getByRole('button', { name: 'Delay', exact: true }).waitFor();
  await desk.moveClock({ minutes: 3 });
  await getRelaySwitch(temperature, false).waitFor();
  await getRelaySwitch(humidity, true).waitFor();

  await page.getByTestId('upgrade').click();
  await page.getByTestId('upgrade').waitFor({ state: 'detached' });
  await desk.device(twoRelayController, { online: false });
  await page.getByText('The device is offline').waitFor();
  await page.getByTestId('device-card').click();
  await desk.fill('Device name:', 'Sauna');
  await tap('Confirm');
  await page.getByTestId('device-card').getByText('Sauna').waitFor();
  await page.getByRole('button', { name: /^Share/ }).click();
  await page.getByTestId('add').click();
  await desk.fill('Please enter account', '13800138001');
  await page.keyboard.press('Enter');
  await page.getByText('13800138001', { exact: true }).waitFor();
  await desk.back();
  await desk.button('Share 1').waitFor();
  expect(desk.errors).toEqual([]);
});

test.concurrent('a piano controller gets typed values, unless the field disappears while the user types', async () => {
  const desk = await openDevice(pianoController);
  const { page, field, tap, getSentParams, cards, waitForOverlayToClose } = desk;
  const [heater, dehumidifier] = cards;
  await holds(field('Stop Temp'), '24.0');
  await desk.typeInto(field('Stop Temp'), '-0.5');
  await page.keyboard.press('Enter');
  await soon(async () => expect(await getSentParams('otp')).toEqual(['-0.5']));
  await waitForOverlayToClose();
  await desk.typeInto(field('Stop Humi'), '55');
  await page.keyboard.press('Enter');
  await desk.toast(/The starting humidity/);
  await desk.typeInto(field('Start Humi'), '70');
  await page.keyboard.press('Enter');
  await holds(field('Start Humi'), '70.0');

  await desk.device(pianoController, { humidity: 80 });
  await dehumidifier.getByText('Dehumidification').waitFor();
  await tap('Humi offset');
  await desk.fill('Offset', '-3');
  await desk.device(pianoController, { silent: true });
  await tap('Confirm');
  await page.getByRole('button', { name: 'Confirm', disabled: true }).waitFor();
  await desk.device(pianoController, { silent: false, humidity: 81 });
  await page.getByRole('button', { name: 'Confirm', disabled: false }).waitFor();
  await holds(field('Offset'), '-3.0');
  await tap('Cancel');
  await tap('Temp offset');
  await holds(field('Offset'), '0.0');
  await desk.tapOutsideDialog();

  // The report switches to manual mode, which removes the field while the user is typing.
  await desk.typeInto(field('Stop Temp'), '30');
  const manualModeReport = JSON.stringify({ param: ['M', 'C', 0, 218, 240, 0, 0, 2, 1, 770, 700, 500, 0, 0, 2, 0, 0] });
  await desk.device(pianoController, { publish: { topic: `PROWT${pianoController}`, text: manualModeReport } });
  await heater.getByTestId('relay').waitFor();
  await desk.device(pianoController, { humidity: 80 });
  await dehumidifier.getByText('Dehumidification').waitFor();
  await page.getByTestId('mode').click();
  // The app ignores a tap on a switch that a report has just changed.
  await isOn(dehumidifier.getByRole('switch', { checked: true }));
  await dehumidifier.getByRole('switch', { checked: true }).click();
  await dehumidifier.getByRole('switch', { checked: false }).waitFor();
  expect(await getSentParams('otp')).toEqual(['-0.5']);
  await desk.chooseOption('℉');
  await holds(field('Stop Temp'), '31.1');
  await heater.getByTestId('power-on').click();
  await desk.chooseOption('Close');
  await heater.getByTestId('power-on').getByText('Close').waitFor();

  await dehumidifier.getByRole('button', { name: 'Timer' }).click();
  await tap('Add');
  await desk.chooseOption('Repeat');
  await page.getByTestId('weekday-3').click();
  await desk.chooseOption('On');
  await tap('Save');
  await page.getByTestId('entry').waitFor();
  await desk.back();
  await dehumidifier.getByRole('button', { name: 'Timer 1' }).waitFor();
  await heater.getByRole('button', { name: 'Circle' }).click();
  await desk.chooseOption('On');
  await page.getByTestId('zhouQi-hours').click();
  await desk.chooseOption('01');
  await tap('Save');
  await desk.back();
  await heater.getByRole('button', { name: 'Circle 1' }).waitFor();
  await heater.getByRole('button', { name: 'Timer', exact: true }).waitFor();
  await dehumidifier.getByRole('button', { name: 'Circle', exact: true }).waitFor();

  await desk.device(pianoController, { temperatureAlarm: true });
  await heater.getByRole('img', { name: 'Alarm' }).waitFor();
  await heater.getByTestId('relay').click();
  await desk.toast(/in alarm state/);
  await desk.device(pianoController, { sensor: false });
  await dehumidifier.getByText('----').waitFor();
  expect(await heater.getByRole('img', { name: 'Alarm' }).count()).toBe(0);
  await page.getByRole('switch', { name: 'Stop', checked: false }).click();
  await page.getByRole('switch', { name: 'Stop', checked: true }).waitFor();
  await page.getByTestId('upgrade').click();
  await page.getByTestId('firmware').getByText('Piano dehumi').waitFor();

  await desk.typeInto(field('Stop Temp'), '3');
  await desk.back();
  await page.getByTestId('climate').waitFor({ state: 'detached' });
  expect([await getSentParams('otp'), desk.errors]).toEqual([['-0.5', '3'], []]);
});

test.concurrent('a cold store shows its history and schedule, and its set points and modes can be changed', async () => {
  const desk = await openDevice(coldStore, 'Greenhouse');
  const { page, field, tap, getSentParams, waitForOverlayToClose } = desk;
  const [cooling, defrost] = [page.getByTestId('cooling'), page.getByTestId('defrost')];
  const waitForRunState = (text: RegExp) => page.getByTestId('run-state').filter({ hasText: text }).waitFor();
  await waitForRunState(/^(制冷|待机)$/);
  await page
    .frameLocator('iframe')
    .getByText(/^\d+\/\d+ /)
    .first()
    .waitFor();

  await desk.typeInto(page.getByTestId('c_start'), '-0.5');
  await desk.device(coldStore, { reading: -25 });
  await waitForRunState(/^待机$/);
  await page.keyboard.press('Enter');
  await soon(async () => expect(await getSentParams('c_start')).toEqual(['-0.5']));
  await waitForOverlayToClose();
  await desk.clearLog();
  await desk.typeInto(page.getByTestId('c_start'), '-1,5');
  await desk.typeInto(page.getByTestId('c_stop'), '-6');
  await page.getByRole('radio', { name: 'OFF' }).click({ delay: aTap });
  await page.getByRole('radio', { name: 'OFF', checked: true }).waitFor();
  await soon(async () => {
    const sentCommands = (await desk.published(`APPWT${coldStore}`)).map(
      text => /"method":"(.*),"time"/.exec(text)?.[1],
    );
    expect(sentCommands).toEqual(['c_start","param":-1.5', 'c_stop","param":-6', 'poweron","param":0']);
  });
  await desk.chooseOption('ON');
  await page.getByRole('radio', { name: 'ON', checked: true }).waitFor();

  await page.getByTestId('storeTemperature').click();
  await desk.fill('修正温度', '15');
  await page.getByText('温度限制-10.0℃到10.0℃').waitFor();
  await tap('Confirm');
  await page
    .getByTestId('storeTemperature')
    .getByText(/^-1[45]/)
    .waitFor();

  await tap('制冷设置');
  await holds(field('制冷延时'), '30');
  await page.getByRole('switch', { name: '低温报警', checked: false }).click();
  await page.getByRole('switch', { name: '低温报警', checked: true }).waitFor();
  await desk.fill('低温报警', '-8');
  await tap('Confirm');
  await defrost.getByText('低温').waitFor();
  await tap('化霜设置');
  await holds(field('滴水时间'), '3');
  await desk.fill('滴水时间', '2');
  await tap('Confirm');
  await soon(async () => expect(await getSentParams('def_set')).toEqual(['0', '[2,12.0,1.0]']));

  await cooling.getByRole('radio', { name: '手动运行' }).click();
  const runTimeButton = cooling.getByRole('button', { name: /^手动制冷 [34]时/ });
  await runTimeButton.waitFor();
  // Opening the dialog discards the typed value.
  await desk.typeInto(page.getByTestId('c_start'), '7');
  await runTimeButton.click();
  await desk.fill('制冷时间', '9');
  await tap('Confirm');
  await cooling.getByText(/^[89]时/).waitFor();
  await defrost.getByRole('radio', { name: '手动运行' }).click();
  await waitForRunState(/^除霜$/);
  await page.getByTestId('defrost-tag').click();
  await tap('Confirm');
  await defrost.getByText('已停用').waitFor();
  await tap('周期');
  await holds(field('化霜周期'), '8');
  await page.getByRole('heading', { name: '周期设置' }).click();
  await desk.chooseOption('OFF');
  await page.getByRole('radio', { name: 'OFF', checked: true }).waitFor();

  await tap('定时');
  await page.getByTestId('entry').first().waitFor();
  await desk.back();
  await page.getByTestId('entry').first().waitFor({ state: 'detached' });
  await desk.typeInto(page.getByTestId('c_start'), '7');
  await desk.back();
  await page.getByTestId('cold-store').waitFor({ state: 'detached' });
  expect([await getSentParams('c_start'), await getSentParams('cy_modify'), desk.errors]).toEqual([
    ['-1.5', '7'],
    [],
    [],
  ]);
});

test.concurrent("a cold store's settings page upgrades, renames and deletes it, and changes its notices", async () => {
  const desk = await openDevice(coldStore, 'Greenhouse');
  const { page, tap } = desk;
  const getRow = (id: string) => page.getByTestId('settings-page').getByTestId(id);
  await page
    .getByTestId('run-state')
    .getByText(/制冷|待机/)
    .waitFor();
  await page.getByTestId('header-button').click();
  await getRow('notice').click();
  await getRow('smsNotice').click();
  await page.getByTestId('add-receiver').waitFor();
  await desk.back();
  await getRow('smsNotice').and(page.locator('[aria-checked=true]')).waitFor();
  for (const id of ['firmware', 'wifi']) {
    await getRow(id).getByText(/^Last/).click();
    await tap('Ok');
    await desk.cover(/./);
    await page.getByTestId('busy').waitFor({ state: 'detached' });
  }
  await soon(async () =>
    expect(
      (await desk.published(`PowerRefresh${coldStore}`)).filter(text => text.includes('"MAC": ')).length,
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
    await desk.back();
    await page.getByTestId(elementOnPage).first().waitFor({ state: 'detached' });
  }
  await getRow('name').click();
  await desk.fill('Name:', 'Tulips');
  await tap('Confirm');
  const tile = page.getByTestId(`tile-${coldStore}`);
  await tile.getByText('Tulips').waitFor({ state: 'attached' });
  await getRow('delete').click();
  await tap('Confirm');
  await page.getByTestId('cold-store').waitFor({ state: 'detached' });
  await tile.waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});
