/** Browser tests for the motor controller, the remote receiver, the time clock and the fan controller. */
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { drag, holds, isOn, openPerson, reads } from '../person.mts';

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
  const desk = await openPerson({ height });
  const { page, tap } = desk;
  const getElement = (name: string) => page.getByTestId(name);
  const getRadio = (name: string) => page.getByRole('radio', { name, exact: true });
  const enterText = async (field: string, text: string) => {
    await getElement(field).fill(text);
    await getElement(field).press('Enter');
  };
  await page.getByText('Workshop').click();
  await getElement(`tile-${motor}`).click({ position: { x: 20, y: 20 } });
  await reads(getElement('freq'), '20.0Khz');

  await getElement('edit-freqTopLimit').click();
  await page.getByRole('dialog').getByRole('textbox').fill('2,5');
  await tap('Confirm');
  await reads(getElement('edit-freqTopLimit'), '2.50KHz');
  await reads(getElement('freq'), '2.50Khz');
  await drag(getElement('freq-slider'), -0.05, {
    from: 0.9,
    async meanwhile() {
      await reads(getElement('edit-freq'), /^1Hz$/);
      await reads(getElement('freq'), '2.50Khz');
    },
  });
  await reads(getElement('freq'), /^1Hz$/);

  await getRadio('Fine').click();
  await isOn(getRadio('Fine'));
  await holds(getElement('edit-duty'), '45.0');
  await getElement('busy').waitFor({ state: 'detached' });
  await enterText('edit-dutyTop', '50.3');
  await holds(getElement('edit-dutyTop'), '50.3');
  await drag(getElement('duty-slider'), 1.05);
  await reads(getElement('duty'), '50.3%');
  await enterText('edit-dutyLower', '50.3');
  await holds(getElement('edit-dutyLower'), '50.3');

  await getElement('edit-zuiDaTime').click();
  await page.getByRole('dialog').getByRole('textbox').fill('20');
  await getRadio('min').click();
  await tap('Confirm');
  await reads(getElement('edit-zuiDaTime'), '20min');
  await page.getByRole('checkbox', { name: 'Max running time' }).click();
  await getElement('relay').click();
  await isOn(getElement('relay'));
  await getElement('level-brake').click();
  await getRadio('Low').click();
  await tap('Confirm');
  await reads(getElement('level-brake'), 'Low');
  await getRadio('Combination').click();
  await getRadio('Hanging').click();
  await isOn(getRadio('Hanging'));
  await getElement('power-on').click();
  await tap('Confirm');
  await isOn(getElement('power-on'));
  await getElement('rate').click();
  await getRadio('19200').click();
  await page.getByText('Modbus error').waitFor();
  await desk.picture('motor');

  await getElement('upgrade').click();
  await page.getByText('Upgrade completed').waitFor();
  // The motor restarts after the upgrade, and only answers the queries for its address on the LAN when it is back.
  await tap('Delay');
  await tap('Add');
  await getRadio('On').last().click();
  await page.getByTestId('wheel-hour').getByText('01', { exact: true }).click();
  await tap('Save');
  await getElement('entry').waitFor();
  await desk.back();
  await desk.button('Delay 1').waitFor();

  await desk.phone({ lan: { devices: [{ mac: motor, ip: '10.0.0.70', port: 5000 }] } });
  await desk.clearLog();
  await tap('Timer');
  await page.getByText('Timer list').waitFor();
  await desk.back();
  await soon(async () => expect((await desk.log()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await desk.breakBroker(60);
  await desk.moveClock({ minutes: 21 });
  await isOn(getElement('relay'), false);
  expect(desk.errors.filter(error => !error.includes('/mqtt'))).toEqual([]);
});

test.concurrent('a receiver sends a tapped key and learns a held key, and it can be renamed and deleted', async () => {
  const desk = await openPerson({ height });
  const { page, tap } = desk;
  const getKeyCommands = async () =>
    (await desk.published(`APPWT${receiver}`)).flatMap(
      text => /"(send|learn)","param":(\d)/.exec(text)?.slice(1).join('') ?? [],
    );
  const learnedKey = page.getByRole('checkbox', { name: 'OFF' });
  await page.getByTestId(`tile-${receiver}`).click();
  await reads(page.getByTestId('freq'), '433.92M');
  await page.getByTestId('freq').click();
  await page.getByRole('dialog').getByRole('textbox').fill('315.5');
  await tap('Confirm');
  await reads(page.getByTestId('freq'), '315.5M');

  await page.getByTestId('key-3').hover();
  await page.mouse.down();
  await page.getByText('Continue to press,').waitFor();
  await page.mouse.move(5, 300);
  await page.mouse.up();
  await page.getByTestId('key-2').tap();
  await soon(async () => expect(await getKeyCommands()).toEqual(['send2']));

  await isOn(learnedKey, false);
  await page.getByTestId('key-3').hover();
  await page.mouse.down();
  await page.getByRole('dialog', { name: 'Key Learning' }).waitFor();
  await page.mouse.up();
  await desk.picture('receiver-learning');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await isOn(learnedKey);
  expect(await getKeyCommands()).toEqual(['send2', 'learn3']);

  await page.getByTestId('upgrade').click();
  await page.getByText('Upgrade completed').waitFor();
  await tap('OP Log');
  await page.getByTestId('row').first().waitFor();
  await desk.back();
  for (const [buttonName, elementOnPage] of [
    ['Share', desk.button('Add')],
    ['Timer', page.getByText('Timer list')],
    ['Circle', page.getByTestId('time')],
  ] as const) {
    await tap(buttonName);
    await elementOnPage.waitFor();
    await desk.back();
    await elementOnPage.waitFor({ state: 'detached' });
  }
  await page.getByTestId('key-lock').click();
  await isOn(page.getByTestId('key-lock'));

  await page.getByTestId('device-card').click();
  await page.getByRole('dialog').getByRole('textbox').fill('Gate');
  await tap('Confirm');
  await reads(page.getByTestId('device-card'), 'Gate');
  await page.getByTestId('header-button').last().click();
  await tap('Confirm');
  await page.getByTestId(`tile-${receiver}`).waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});

test.concurrent('the settings and alarms of a time clock can be changed, with the app in Chinese', async () => {
  const desk = await openPerson({ language: 'zh', height });
  const { page, tap } = desk;
  const getRadio = (name: string) => page.getByRole('radio', { name, exact: true });
  await page.getByTestId(`tile-${timeClock}`).click();
  await getRadio('12h').click();
  await isOn(getRadio('12h'));
  await page.getByTestId('zone').click();
  await getRadio('UTC-5').click();
  await reads(page.getByTestId('zone'), 'UTC-5');
  await drag(page.getByTestId('level-slider'), 1.05);
  await tap('关闭闹钟');
  await desk.toast('操作成功');
  await reads(page.getByTestId('level'), '背光等级: 8');

  await tap('自动背光');
  const times = page.getByRole('dialog').getByRole('textbox');
  await times.nth(0).fill('24');
  await times.nth(3).fill('30');
  await tap('确认');
  await desk.toast('参数错误');
  await times.nth(0).fill('7');
  await tap('确认');
  await soon(async () => expect((await desk.published(`TimeSet${timeClock}`)).at(-1)).toContain('[1,7,0,8,22,30,1]'));

  await tap('闹钟');
  const alarm = page.getByTestId('alarm-3');
  await isOn(alarm.getByRole('switch'), false);
  await alarm.getByRole('button').last().click();
  await page.getByTestId('weekday-0').click();
  await page.getByTestId('time').click();
  await page.getByTestId('wheel-minute').getByText('01', { exact: true }).click();
  await tap('确定');
  await reads(page.getByTestId('time'), /:01$/);
  await tap('保存');
  await page.getByTestId('time').waitFor({ state: 'detached' });
  await reads(alarm, /^每周六 ?\d\d:01$/);
  await isOn(alarm.getByRole('switch'));
  await alarm.getByRole('switch').click();
  await isOn(alarm.getByRole('switch'), false);
  await desk.picture('time-clock-alarms');
  await desk.back();
  await alarm.waitFor({ state: 'detached' });
  await tap('分享');
  await desk.button('添加').waitFor();
  await desk.back();
  await page.getByTestId('sleep').click();
  await isOn(page.getByTestId('sleep'));
  expect(desk.errors).toEqual([]);
});

test.concurrent("a fan's duty cycle and alarm limits can be set, and its edited curve is not saved", async () => {
  const desk = await openPerson({ height });
  const { page, field } = desk;
  await page.getByText('Workshop').click();
  await page.getByTestId(`tile-${fan}`).click();
  await page.getByText(/^This page is a demo/).waitFor();
  await page.getByRole('radio', { name: '手动' }).click();
  await drag(page.getByRole('slider'), 1);
  await reads(page.getByTestId('facts'), '100.0%');
  await reads(page.getByTestId('fan-4'), /^(5[89]|6[01])\d\dRPM/);
  await field('高温').fill('');
  await field('高温').press('Enter');
  await holds(field('高温'), '60');
  await field('高温').selectText();
  await field('高温').pressSequentially('-4.5');
  await holds(field('高温'), '-4.5');
  await reads(page.getByTestId('status'), '高温警报');

  await page.getByRole('radio', { name: '自动' }).click();
  await page.getByText('编辑 ›').click();
  await field('控制点 2 占空比').fill('150');
  await page.getByTestId('curve-editor').getByText('150%').waitFor();
  await desk.picture('fan-curve');
  await desk.back();
  expect(await page.getByTestId('curve-preview').textContent()).not.toContain('150%');
  expect(desk.errors).toEqual([]);
});
