/** Browser tests for the motor controller, the remote receiver, the time clock and the fan controller. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import {
  drag,
  openAppWithInput,
  waitForTextIn,
  waitForValueIn,
  waitUntilOff,
  waitUntilOn,
} from '../openAppWithInput.mts';

const motor = 'A4:C1:38:00:00:10';
const receiver = 'A4:C1:38:00:07:01';
const timeClock = 'A4:C1:38:00:00:0B';
const fan = 'A4:C1:38:00:07:02';

/**
 * The height of the window, in pixels. Large enough to show all tiles of a category, because the list only renders
 * visible tiles.
 */
const height = 3200;

test.concurrent('a motor can be set with dialogs, sliders and fields, and reports over the LAN', async () => {
  const app = await openAppWithInput({ height });
  const { page, tap } = app;
  const getElement = (name: string) => page.getByTestId(name);
  const getRadio = (name: string) => page.getByRole('radio', { name, exact: true });
  const enterText = async (field: string, text: string) => {
    await getElement(field).fill(text);
    await getElement(field).press('Enter');
  };
  await page.getByText('Workshop').click();
  await getElement(`tile-${motor}`).click({ position: { x: 20, y: 20 } });
  await waitForTextIn(getElement('freq'), '20.0Khz');

  await getElement('edit-freqTopLimit').click();
  await page.getByRole('dialog').getByRole('textbox').fill('2,5');
  await tap('Confirm');
  await waitForTextIn(getElement('edit-freqTopLimit'), '2.50KHz');
  await waitForTextIn(getElement('freq'), '2.50Khz');
  await drag(getElement('freq-slider'), -0.05, {
    from: 0.9,
    async meanwhile() {
      await waitForTextIn(getElement('edit-freq'), /^1Hz$/);
      await waitForTextIn(getElement('freq'), '2.50Khz');
    },
  });
  await waitForTextIn(getElement('freq'), /^1Hz$/);

  await getRadio('Fine').click();
  await waitUntilOn(getRadio('Fine'));
  await waitForValueIn(getElement('edit-duty'), '45.0');
  await getElement('busy').waitFor({ state: 'detached' });
  await enterText('edit-dutyTop', '50.3');
  await waitForValueIn(getElement('edit-dutyTop'), '50.3');
  await drag(getElement('duty-slider'), 1.05);
  await waitForTextIn(getElement('duty'), '50.3%');
  await enterText('edit-dutyLower', '50.3');
  await waitForValueIn(getElement('edit-dutyLower'), '50.3');

  await getElement('edit-zuiDaTime').click();
  await page.getByRole('dialog').getByRole('textbox').fill('20');
  await getRadio('min').click();
  await tap('Confirm');
  await waitForTextIn(getElement('edit-zuiDaTime'), '20min');
  await page.getByRole('checkbox', { name: 'Max running time' }).click();
  await getElement('relay').click();
  await waitUntilOn(getElement('relay'));
  await getElement('level-brake').click();
  await getRadio('Low').click();
  await tap('Confirm');
  await waitForTextIn(getElement('level-brake'), 'Low');
  await getRadio('Combination').click();
  await getRadio('Hanging').click();
  await waitUntilOn(getRadio('Hanging'));
  await getElement('power-on').click();
  await tap('Confirm');
  await waitUntilOn(getElement('power-on'));
  await getElement('rate').click();
  await getRadio('19200').click();
  await page.getByText('Modbus error').waitFor();
  await app.saveScreenshot('motor');

  await getElement('upgrade').click();
  await page.getByText('Upgrade completed').waitFor();
  // The motor restarts after the upgrade, and only answers the queries for its address on the LAN when it is back.
  await tap('Delay');
  await tap('Add');
  await getRadio('On').last().click();
  await page.getByTestId('wheel-hour').getByText('01', { exact: true }).click();
  await tap('Save');
  await getElement('entry').waitFor();
  await app.goBack();
  await app.button('Delay 1').waitFor();

  await app.changePhone({ lan: { devices: [{ mac: motor, ip: '10.0.0.70', port: 5000 }] } });
  await app.clearLog();
  await tap('Timer');
  await page.getByText('Timer list').waitFor();
  await app.goBack();
  await waitFor(async () => expect((await app.getLog()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await app.stopBrokerFor(60);
  await app.moveClock({ minutes: 21 });
  await waitUntilOff(getElement('relay'));
  expect(app.errors.filter(error => !error.includes('/mqtt'))).toEqual([]);
});

test.concurrent('a receiver sends a tapped key and learns a held key, and it can be renamed and deleted', async () => {
  const app = await openAppWithInput({ height });
  const { page, tap } = app;
  const getKeyCommands = async () =>
    (await app.getPublishedTexts(`APPWT${receiver}`)).flatMap(
      text => /"(send|learn)","param":(\d)/.exec(text)?.slice(1).join('') ?? [],
    );
  const learnedKey = page.getByRole('checkbox', { name: 'OFF' });
  await page.getByTestId(`tile-${receiver}`).click();
  await waitForTextIn(page.getByTestId('freq'), '433.92M');
  await page.getByTestId('freq').click();
  await page.getByRole('dialog').getByRole('textbox').fill('315.5');
  await tap('Confirm');
  await waitForTextIn(page.getByTestId('freq'), '315.5M');

  await page.getByTestId('key-3').hover();
  await page.mouse.down();
  await page.getByText('Continue to press,').waitFor();
  await page.mouse.move(5, 300);
  await page.mouse.up();
  await page.getByTestId('key-2').tap();
  await waitFor(async () => expect(await getKeyCommands()).toEqual(['send2']));

  await waitUntilOff(learnedKey);
  await page.getByTestId('key-3').hover();
  await page.mouse.down();
  await page.getByRole('dialog', { name: 'Key Learning' }).waitFor();
  await page.mouse.up();
  await app.saveScreenshot('receiver-learning');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await waitUntilOn(learnedKey);
  expect(await getKeyCommands()).toEqual(['send2', 'learn3']);

  await page.getByTestId('upgrade').click();
  await page.getByText('Upgrade completed').waitFor();
  await tap('OP Log');
  await page.getByTestId('row').first().waitFor();
  await app.goBack();
  for (const [buttonName, elementOnPage] of [
    ['Share', app.button('Add')],
    ['Timer', page.getByText('Timer list')],
    ['Circle', page.getByTestId('time')],
  ] as const) {
    await tap(buttonName);
    await elementOnPage.waitFor();
    await app.goBack();
    await elementOnPage.waitFor({ state: 'detached' });
  }
  await page.getByTestId('key-lock').click();
  await waitUntilOn(page.getByTestId('key-lock'));

  await page.getByTestId('device-card').click();
  await page.getByRole('dialog').getByRole('textbox').fill('Gate');
  await tap('Confirm');
  await waitForTextIn(page.getByTestId('device-card'), 'Gate');
  await page.getByTestId('header-button').last().click();
  await tap('Confirm');
  await page.getByTestId(`tile-${receiver}`).waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});

test.concurrent('the settings and alarms of a time clock can be changed, with the app in Chinese', async () => {
  const app = await openAppWithInput({ language: 'zh', height });
  const { page, tap } = app;
  const getRadio = (name: string) => page.getByRole('radio', { name, exact: true });
  await page.getByTestId(`tile-${timeClock}`).click();
  await getRadio('12h').click();
  await waitUntilOn(getRadio('12h'));
  await page.getByTestId('zone').click();
  await getRadio('UTC-5').click();
  await waitForTextIn(page.getByTestId('zone'), 'UTC-5');
  await drag(page.getByTestId('level-slider'), 1.05);
  await tap('关闭闹钟');
  await app.waitForToast('操作成功');
  await waitForTextIn(page.getByTestId('level'), '背光等级: 8');

  await tap('自动背光');
  const times = page.getByRole('dialog').getByRole('textbox');
  await times.nth(0).fill('24');
  await times.nth(3).fill('30');
  await tap('确认');
  await app.waitForToast('参数错误');
  await times.nth(0).fill('7');
  await tap('确认');
  await waitFor(async () =>
    expect((await app.getPublishedTexts(`TimeSet${timeClock}`)).at(-1)).toContain('[1,7,0,8,22,30,1]'),
  );

  await tap('闹钟');
  const alarm = page.getByTestId('alarm-3');
  await waitUntilOff(alarm.getByRole('switch'));
  await alarm.getByRole('button').last().click();
  await page.getByTestId('weekday-0').click();
  await page.getByTestId('time').click();
  await page.getByTestId('wheel-minute').getByText('01', { exact: true }).click();
  await tap('确定');
  await waitForTextIn(page.getByTestId('time'), /:01$/);
  await tap('保存');
  await page.getByTestId('time').waitFor({ state: 'detached' });
  await waitForTextIn(alarm, /^每周六 ?\d\d:01$/);
  await waitUntilOn(alarm.getByRole('switch'));
  await alarm.getByRole('switch').click();
  await waitUntilOff(alarm.getByRole('switch'));
  await app.saveScreenshot('time-clock-alarms');
  await app.goBack();
  await alarm.waitFor({ state: 'detached' });
  await tap('分享');
  await app.button('添加').waitFor();
  await app.goBack();
  await page.getByTestId('sleep').click();
  await waitUntilOn(page.getByTestId('sleep'));
  expect(app.errors).toEqual([]);
});

test.concurrent("a fan's duty cycle and alarm limits can be set, and its edited curve is not saved", async () => {
  const app = await openAppWithInput({ height });
  const { page, field } = app;
  await page.getByText('Workshop').click();
  await page.getByTestId(`tile-${fan}`).click();
  await page.getByText(/^This page is a demo/).waitFor();
  await page.getByRole('radio', { name: '手动' }).click();
  await drag(page.getByRole('slider'), 1);
  await waitForTextIn(page.getByTestId('facts'), '100.0%');
  await waitForTextIn(page.getByTestId('fan-4'), /^(5[89]|6[01])\d\dRPM/);
  await field('高温').fill('');
  await field('高温').press('Enter');
  await waitForValueIn(field('高温'), '60');
  await field('高温').selectText();
  await field('高温').pressSequentially('-4.5');
  await waitForValueIn(field('高温'), '-4.5');
  await waitForTextIn(page.getByTestId('status'), '高温警报');

  await page.getByRole('radio', { name: '自动' }).click();
  await page.getByText('编辑 ›').click();
  await field('控制点 2 占空比').fill('150');
  await page.getByTestId('curve-editor').getByText('150%').waitFor();
  await app.saveScreenshot('fan-curve');
  await app.goBack();
  expect(await page.getByTestId('curve-preview').textContent()).not.toContain('150%');
  expect(app.errors).toEqual([]);
});
