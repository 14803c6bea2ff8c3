/** Browser tests for relays, offline controllers and PC power-on sticks. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { isOn, openPerson, reads, readsOfLoss } from '../person.mts';

const lamp = 'A4:C1:38:00:00:01';
const pcStick = 'A4:C1:38:00:00:04';
const extractor = 'A4:C1:38:00:00:0E';

test.concurrent('a relay can be switched, renamed and deleted, and no lost command is sent later', async () => {
  const desk = await openPerson();
  const { page, picture } = desk;
  await page.getByTestId(`tile-${lamp}`).click();
  const relay = page.getByTestId('relay');
  const getOperateCommands = async () =>
    (await desk.published(`ServerProducerToClient${lamp}`)).filter(text => text.includes('operate'));
  await relay.waitFor();
  await isOn(relay);
  await picture('relay');

  const publishSwitchReport = (state: string) =>
    desk.device(lamp, { publish: { topic: `returnnowstatus${lamp}`, text: `{"MAC":"${lamp}","switch":"${state}"}` } });
  await publishSwitchReport('close');
  await isOn(relay, false);
  await page.getByRole('button', { name: 'Timer 1' }).click();
  await page.getByText('Timer list').waitFor();
  await publishSwitchReport('open');
  await page.keyboard.press('Escape');
  await isOn(relay);

  await relay.click();
  await isOn(relay, false);
  await soon(async () =>
    expect(await getOperateCommands()).toEqual([`{"method":"operate","MAC":"${lamp}","switch":"close"}`]),
  );

  await desk.clearLog();
  await desk.breakBroker(3600);
  await relay.click();
  await readsOfLoss(page);
  await desk.breakBroker(0);
  await soon(async () => expect(await desk.published(`findnowstatus${lamp}`)).not.toEqual([]));
  expect(await getOperateCommands()).toEqual([]);
  await relay.click();
  await isOn(relay);
  await soon(async () => expect(await getOperateCommands()).not.toEqual([]));

  // The overlay appears after a delay, so that the user can switch back at once.
  await desk.device(lamp, { silent: true });
  await desk.clearLog();
  await desk.tapTwice(relay, { apart: 700 });
  await soon(async () =>
    expect((await getOperateCommands()).map(text => JSON.parse(text).switch)).toEqual(['close', 'open']),
  );
  await page.getByTestId('busy').waitFor();
  await picture('relay-busy');
  await page.keyboard.press('Escape');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await desk.device(lamp, { silent: false });

  await page.getByTestId('device-card').click();
  const longName = 'Wohnzimmerdeckenbeleuchtungssteuerung_1234567890';
  await page.getByRole('textbox').fill(longName);
  await page.getByRole('textbox').press('Enter');
  await reads(page.getByTestId('device-card'), longName);

  // The header shows the new name when the screen opens again. Even with a long name, the delete button stays visible.
  await page.keyboard.press('Escape');
  await page.getByTestId(`tile-${lamp}`).click(tileCorner);
  await page.getByRole('heading', { name: longName }).waitFor();
  await page.getByRole('button', { name: 'Delete' }).click();
  await picture('relay-delete');
  await page.getByRole('button', { name: 'Confirm' }).click();
  await relay.waitFor({ state: 'detached' });
  await page.getByTestId(`tile-${lamp}`).waitFor({ state: 'detached' });
  expect(desk.errors.filter(error => !error.includes('/mqtt'))).toEqual([]);
});

test.concurrent('the indicator lamp and the hold time of an offline controller can be set in Chinese', async () => {
  const desk = await openPerson({ language: 'zh' });
  const { page, picture } = desk;
  await page.getByText('Workshop').click();
  await page.getByTestId(`tile-${extractor}`).click();
  const led = page.getByTestId('led');
  await isOn(led);
  await picture('offline-controller');
  await led.click();
  await isOn(led, false);

  await page.getByRole('button', { name: '点动' }).click();
  await page.getByRole('dialog').getByRole('switch').click();
  await page.getByLabel('保持时间: 分').fill('2');
  await page.getByLabel('保持时间: 秒').fill('5');
  await picture('inching');
  await page.getByRole('button', { name: '确认' }).click();
  await page.getByText('保存成功').waitFor();
  expect((await desk.published(`ServerProducerToClient${extractor}`)).at(-1)).toMatch(
    /^\{"method":"wself","time":"\d+(\.\d{1,3})?","param":\["1","125"\]\}$/,
  );
  expect(desk.errors).toEqual([]);
});

test.concurrent('a power-on stick starts its computer after a confirmation, and can be upgraded', async () => {
  const desk = await openPerson();
  const { page, picture } = desk;
  await page.getByTestId(`tile-${pcStick}`).click();
  const state = page.getByTestId('pc-state');
  await reads(state, /^Power Off$/);
  await page.getByTestId('poweron').click();
  await page.getByText('Are you sure you want to power on?').waitFor();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await reads(state, /^Power Oning$/);
  await picture('pc-stick');
  await reads(state, /^Power On$/);

  await page.getByTestId('upgrade').click();
  await desk.cover(/Upgrading.../);
  await desk.toast('Upgrade completed');
  await page.getByTestId('upgrade').waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});
