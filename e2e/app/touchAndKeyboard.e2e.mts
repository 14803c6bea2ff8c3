/** Browser tests of double taps, swipes and key presses. Mistakes in the app could switch a real device. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { findTile, getAccountDevices } from '../accountDevices.mts';
import { tileCorner, waitFor } from '../openApp.mts';
import { openAppWithInput, tapDuration, waitForTextIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

/** MAC addresses of simulated devices. */
const lamp = 'A4:C1:38:00:00:01';
const heatingPad = 'A4:C1:38:00:00:0A';
const frostGuard = 'A4:C1:38:00:00:07';
const pianoController = 'A4:C1:38:00:00:09';
const motor = 'A4:C1:38:00:00:10';
const master = 'A4:C1:38:00:F5:A1';

test.concurrent.each(['finger', 'mouse'] as const)(
  'a double tap with a %s on a tile, a back arrow, a button or a switch counts as one tap',
  async pointer => {
    const app = await openAppWithInput();
    const { page } = app;
    const getOperateCommands = async () =>
      (await app.getPublishedTexts(`ServerProducerToClient${lamp}`)).filter(text => text.includes('operate'));
    const tile = page.getByTestId(`tile-${lamp}`);
    const relay = page.getByTestId('relay');
    // The device's screen slides in from the right, and the second tap must not hit its power button.
    await app.tapTwice(tile, { pointer, position: { x: 150, y: 15 } });
    await relay.waitFor();
    expect(await getOperateCommands()).toEqual([]);

    await app.tap('Delay 1');
    await app.tapTwice(app.button('Add'), { pointer });
    await page.getByRole('radio', { name: 'Off', exact: true }).click();
    // A delay of 0 minutes ends at the next full minute, so it could switch the lamp off during this test.
    await page.getByTestId('wheel-hour').getByText('01', { exact: true }).click();
    await app.tapTwice(app.button('Save'), { pointer });
    await page.getByTestId('entry').nth(1).waitFor();
    expect((await app.getLog()).filter(({ path }) => path?.endsWith('/createDingShi'))).toHaveLength(1);
    await app.button('Edit').first().click();
    const arrow = page.getByTestId('back').last();
    await arrow.click({ trial: true });
    // Simulates a slow phone, which handles the second tap only after the screen has closed.
    await page.evaluate(() => {
      const blockMainThread = () => {
        const end = performance.now() + 500;
        while (performance.now() < end);
      };
      window.addEventListener('click', () => setTimeout(blockMainThread, 30), { once: true, capture: true });
    });
    await app.tapTwice(arrow, { pointer });
    await app.button('Save').waitFor({ state: 'detached' });
    await app.button('Add').waitFor();
    // This time, the screen has already slid away when the second tap comes.
    await app.tapTwice(page.getByTestId('back').last(), { pointer, apart: 250 });
    await app.button('Add').waitFor({ state: 'detached' });
    await waitUntilOn(relay);
    await app.tapTwice(relay, { pointer });
    await waitUntilOff(relay);
    await waitFor(async () => expect(await getOperateCommands()).toHaveLength(1));
    expect(app.getUnexpectedErrors()).toEqual([]);
  },
);

test.concurrent('after a tap on "Confirm" or on a list entry closes a dialog, a second tap does not hit the panel below', async () => {
  const app = await openAppWithInput();
  const { page } = app;
  await app.changePhone({ lan: { devices: [] } });
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await app.openTile(master);
  await page.getByTestId('slave-1').waitFor();
  await app.tap('Batch Ctrl');
  const getClearCommands = async () =>
    (await app.getPublishedTexts(`APPWT${master}`)).filter(text => text.includes('listclear'));

  const checkboxBounds = (await page.getByRole('checkbox', { name: 'Wh' }).boundingBox())!;
  await page.getByTestId('setV').click();
  await app.button('5').click();
  const { x, y } = (await app.button('Confirm').boundingBox())!;
  // A slow double tap. The keypad has closed before the second tap.
  await app.tapTwice(app.button('Confirm'), {
    position: { x: checkboxBounds.x + 20 - x, y: checkboxBounds.y + 20 - y },
    apart: 400,
  });
  await page.getByTestId('setV').getByText('5').waitFor();
  expect(await getClearCommands()).toEqual([]);

  // In a window of this height, the panel's button for clearing an alarm is below the slave's entry in the picker.
  await page.setViewportSize({ width: 390, height: 2000 });
  await page.getByRole('radio', { name: 'More' }).click();
  await app.tapTwice(page.getByTestId('picker').getByText('Slave 002'));
  await page.getByTestId('picker').waitFor({ state: 'detached' });
  expect(await getClearCommands()).toEqual([]);
  await page.getByRole('checkbox', { name: 'Alarm' }).click();
  await waitFor(async () => expect(await getClearCommands()).toEqual(['{"method":"listclear","param":[2,1]}']));
});

test.concurrent.each(['finger', 'mouse'] as const)(
  'every tap with a %s on a keypad counts, from the first key on, and also twice on the same key',
  async pointer => {
    const app = await openAppWithInput();
    const { page } = app;
    await app.openTile(frostGuard);
    const keypad = page.getByTestId('keypad-value');
    const setPoint = page.getByTestId('setPoint');
    await setPoint.click();
    await keypad.waitFor();
    const keyPositions = new Map<string, { x: number; y: number }>();
    for (const key of ['-', '5', '1', '2', '.', 'Confirm'])
      keyPositions.set(key, await app.getTapPoint(app.button(key)));
    await page.keyboard.press('Escape');
    const numbers = ['-5', '12.5', '55'];
    for (const number of numbers) {
      await app.tapAt([await app.getTapPoint(setPoint)], pointer);
      await keypad.waitFor();
      await app.tapAt(
        [...number.split(''), 'Confirm'].map(key => keyPositions.get(key)!),
        pointer,
      );
    }
    const getSentValues = async () =>
      (await app.getPublishedTexts(`APPWT${frostGuard}`)).flatMap(
        text => /"stemp","param":"(.*?)"/.exec(text)?.[1] ?? [],
      );
    await waitFor(async () => expect(await getSentValues()).toEqual(numbers));
    expect(app.getUnexpectedErrors()).toEqual([]);
  },
);

test.concurrent('a double tap on "OK" does not also confirm the question that appears next', async () => {
  const app = await openAppWithInput({ account: 'abroad', language: 'zh' });
  const { page } = app;
  await app.openRoute('ZhuXiaoScreen', {});
  await app.fill('请输入您要注销的账号', 'owner@example.com');
  await page.getByRole('checkbox').click();
  await app.tap('确认');
  await app.tapTwice(app.button('确定'));
  await page.getByTestId('alert').getByText('确认删除账号信息吗').waitFor();
  await app.tap('取消');
  await page.getByTestId('alert').waitFor({ state: 'detached' });
  expect((await app.getLog()).filter(({ path }) => path?.includes('cancelUser'))).toEqual([]);
});

test.concurrent('a vertical swipe that starts on a slider scrolls the screen and sets nothing, and a horizontal one sets the value', async () => {
  const app = await openAppWithInput();
  const { page } = app;
  const sliders = [
    ['Home', '00:0A', 'temp', '"s_temp"'],
    ['Home', '00:02', 'duty', 'setpwmduty'],
    ['Home', '00:0B', 'level-slider', '"BL"'],
    ['Workshop', '00:10', 'freq-slider', '"fre"'],
    ['Workshop', '00:17', 'CH1-FREQ-slider', 'CH1-FREQ'],
  ] as const;
  for (const [category, mac, id, command] of sliders) {
    await page.setViewportSize({ width: 390, height: 3200 });
    await page.getByText(category, { exact: true }).click();
    await app.openTile(`A4:C1:38:00:${mac}`);
    const slider = page.getByTestId(id);
    await slider.waitFor();
    await page.setViewportSize({ width: 390, height: 420 });
    await slider.scrollIntoViewIfNeeded();
    const getValue = () => slider.getAttribute('aria-valuetext');
    const getTop = async () => (await slider.boundingBox())!.y;
    const getSentCommands = async () => (await app.getPublishedTexts('')).filter(text => text.includes(command));
    await app.clearLog();

    const [valueBefore, topBefore] = [await getValue(), await getTop()];
    const isAtTop = await slider.evaluate(node => {
      for (let ancestor: Element | null = node; ancestor; ancestor = ancestor.parentElement)
        if (ancestor.scrollTop) return false;
      return true;
    });
    await app.swipe(slider, 8, isAtTop ? -120 : 120);
    expect(await getTop()).not.toBe(topBefore);
    expect([await getValue(), await getSentCommands()]).toEqual([valueBefore, []]);

    await app.clearLog();
    await app.swipe(slider, -90, 12);
    await waitFor(async () => expect(await getValue()).not.toBe(valueBefore));
    await waitFor(async () => expect(await getSentCommands()).toHaveLength(1));
    await app.goBack();
  }
  expect(app.errors).toEqual([]);
});

test.concurrent('a double tap on "upgrade" starts only one upgrade of a heating pad', async () => {
  const app = await openAppWithInput();
  const { page } = app;
  await app.openTile(heatingPad);
  await app.tapTwice(page.getByTestId('upgrade'));
  const getUpgradeCommands = async () =>
    (await app.getPublishedTexts(`ServerProducerToClient${heatingPad}`)).filter(text => /upload/.test(text));
  await waitFor(async () => expect(await getUpgradeCommands()).not.toEqual([]));
  await page.waitForTimeout(500);
  expect(await getUpgradeCommands()).toHaveLength(1);
});

test.concurrent('when a number field refuses a key, the other keys do not form a wrong number', async () => {
  const app = await openAppWithInput({ height: 2600 });
  const { page } = app;
  await page.getByRole('tab', { name: 'Workshop' }).click();
  const getSentValues = async (method: string) =>
    (await app.getPublishedTexts('')).flatMap(
      text => new RegExp(`"method":"${method}","param":([^,]+)`).exec(text)?.[1] ?? [],
    );
  const fields = [
    ['01:05', page.getByTestId('setPoint'), '75.5', 'stemp', '75'],
    // The field refuses 300, because addresses end at 247, and the keys that follow at once. Later, the next key starts
    // a new number. On a busy machine, the app believes that the user types slowly, and waits longer for that.
    ['00:10', app.field('Addr'), '30055', 'slaveadd', '30'],
  ] as const;
  for (const [mac, field, keys, method, number] of fields) {
    await app.openTile(`A4:C1:38:00:${mac}`);
    await app.typeInto(field, keys);
    if (keys === '30055') {
      await page.waitForTimeout(3100);
      await page.keyboard.type('30', { delay: 40 });
    }
    await page.keyboard.press('Enter');
    await waitFor(async () => expect(await getSentValues(method)).toEqual([number]));
    await app.goBack();
  }
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent('a typed number replaces the old one, also when the field is edited again or gets the focus automatically', async () => {
  const app = await openAppWithInput({ height: 1300 });
  const { page } = app;
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await app.openTile(motor);
  for (const keys of ['', '30']) {
    await app.typeInto(app.field('Addr'), keys);
    await page.keyboard.press('Enter');
  }
  await waitFor(async () =>
    expect((await app.getPublishedTexts(`APPWT${motor}`)).at(-1)).toContain('"slaveadd","param":30'),
  );
  await page.getByTestId('edit-zuiDaTime').click();
  const dialogField = page.getByRole('dialog').getByRole('textbox');
  await app.typeInto(dialogField, '20');
  expect(await dialogField.inputValue()).toBe('20');
});

test.concurrent('a second tap on "Save" while the back end is slow does not create a second timer', async () => {
  const app = await openAppWithInput();
  const { page } = app;
  await app.openTile(lamp);
  await app.tap('Timer 1');
  await app.tap('Add');
  await page.getByRole('radio', { name: 'Off', exact: true }).click();
  await app.changeResponses({ path: '/api/device/createDingShi', delay: 1500 });
  await app.tapTwice(app.button('Save'), { apart: 500 });
  await app.button('Add').waitFor();
  expect((await app.getLog()).filter(({ path }) => path?.endsWith('createDingShi'))).toHaveLength(1);
});

test.concurrent('when a screen is closed as soon as it opens, the app does not ignore the next taps for long', async () => {
  const app = await openAppWithInput();
  const { page } = app;
  const tile = page.getByTestId(`tile-${lamp}`);
  const relay = page.getByTestId('relay');
  const shield = page.getByTestId('shield');
  // Opens the screen once before the measurement, because its code is loaded the first time.
  await tile.click(tileCorner);
  await relay.waitFor();
  await app.goBack();
  for (let time = 0; time < 6; time++) {
    for (const element of [relay, shield]) await element.waitFor({ state: 'detached' });
    // Presses Escape from a script in the browser page. A key press from this process would come too late.
    const leavePromise = page.evaluate(async () => {
      while (!document.querySelector('[data-testid=relay]')) await new Promise(requestAnimationFrame);
      window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    });
    await tile.click(tileCorner);
    await leavePromise;
    // The shield ignores taps while screens slide. It must be removed early, not by its timer after about 80 frames.
    // This counts frames instead of ms, because a busy machine draws fewer of them.
    const framesUntilShieldGone = await page.evaluate(async () => {
      const countFramesUntilGone = async (id: string) => {
        let frames = 0;
        while (document.querySelector(`[data-testid=${id}]`)) {
          await new Promise(requestAnimationFrame);
          frames++;
        }
        return frames;
      };
      await countFramesUntilGone('relay');
      return countFramesUntilGone('shield');
    });
    expect(framesUntilShieldGone).toBeLessThan(45);
  }
  expect(app.getUnexpectedErrors()).toEqual([]);
});

test.concurrent.each(['finger', 'mouse'] as const)(
  'when the user goes from one field directly to the next with a %s, both numbers are sent',
  async pointer => {
    const app = await openAppWithInput({ height: 1300 });
    const { page } = app;
    await app.openTile(pianoController);
    // Waits for the first report, because the screen is drawn again when it arrives.
    await waitFor(async () => expect(await app.field('Start Humi').inputValue()).toMatch(/\d/));
    for (const [field, number] of [
      ['Stop Temp', '21'],
      ['Start Humi', '77'],
    ] as const) {
      await app.tapAt([await app.getTapPoint(app.field(field))], pointer);
      await app.field(field).and(page.locator(':focus')).waitFor();
      // The browser needs a moment after the tap to select the old number. No user types sooner.
      await page.waitForTimeout(tapDuration);
      await page.keyboard.type(number, { delay: 40 });
    }
    await page.keyboard.press('Enter');
    const getSentCommands = async () => (await app.getPublishedTexts(`APPWT${pianoController}`)).join();
    await waitFor(async () => expect(await getSentCommands()).toMatch(/"otp","param":21,.*"shumi","param":\[77,/));
    expect(app.getUnexpectedErrors()).toEqual([]);
  },
);

test.concurrent('key presses affect only the topmost dialog', async () => {
  const app = await openAppWithInput({ height: 1300 });
  const { page } = app;
  const keypad = page.getByTestId('keypad-value');
  const alert = page.getByTestId('alert');
  const dialog = page.getByRole('dialog');
  await app.changePhone({ lan: { devices: [] } });
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await app.openTile(master);
  await page.getByTestId('slave-1').waitFor();
  await app.tap('Batch Ctrl');
  await page.getByTestId('setV').click();
  await keypad.waitFor();
  await page.keyboard.type('12');
  await page.keyboard.press('Enter');
  await page.getByTestId('setV').getByText('12').waitFor();
  await page.getByTestId('sheet-close').click();
  await app.goBack();

  await app.openTile(motor);
  await waitForTextIn(page.getByTestId('edit-freqLowerLimit'), /\d/);
  await page.getByTestId('edit-freqLowerLimit').click();
  await dialog.getByRole('textbox').fill('999');
  await page.getByRole('radio', { name: 'Khz' }).click();
  await app.button('Confirm').focus();
  await page.keyboard.press('Enter');
  await alert.waitFor();
  // These key presses must not reach the dialog's "Confirm" button, which would open more alerts.
  for (let presses = 0; presses < 2; presses++) {
    await page.waitForTimeout(350);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await alert.waitFor({ state: 'detached' });
  await waitFor(async () => expect(await page.locator(':focus-visible').textContent()).toBe('Confirm'));
});

test.concurrent('touches show no focus frame around buttons, and a swipe to the right does not close the screen', async () => {
  const app = await openAppWithInput();
  const { page } = app;
  await app.openTile(lamp);
  await page.getByTestId('relay').waitFor();
  const tap = async (target: Locator) => app.tapAt([await app.getTapPoint(target)]);
  const dialog = page.getByRole('dialog');
  await tap(app.button('Inching'));
  await tap(dialog.getByRole('switch', { checked: false }));
  await tap(dialog.getByRole('textbox').first());
  await page.keyboard.type('3');
  await tap(app.button('Confirm'));
  await dialog.waitFor({ state: 'detached' });
  await app.button('Inching').click({ trial: true });
  expect(await page.locator(':focus-visible').count()).toBe(0);
  await app.swipe(app.button('Share'), 290, 0);
  await page.waitForTimeout(500);
  expect(await page.getByTestId('relay').count()).toBe(1);
});

test.concurrent('a typed number is sent when the user leaves the screen by the back arrow or the Escape key', async () => {
  const app = await openAppWithInput();
  const devices = await getAccountDevices(app);
  const leaveActions = { arrow: () => app.goBack(), key: () => app.page.keyboard.press('Escape') };
  for (const [route, field, method] of [
    ['SheBeiCaoZuoDianji', 'Duty', 'duty'],
    ['SheBeiCaoZuoIndexLengKuScreen', 'ON', 'c_start'],
    ['SheBeiCaoZuoWenShiDu02', 'Stop Temp', 'otp'],
  ] as const) {
    const device = devices.find(({ record }) => record.controllerURL === route)!;
    for (const [leaveAction, number] of [
      ['arrow', '31'],
      ['key', '32'],
    ] as const) {
      const tile = await findTile(app, device);
      await tile.click();
      const input = app.field(field).first();
      await waitFor(async () => expect(await input.inputValue()).toMatch(/\d/));
      await app.typeInto(input, number);
      await app.clearLog();
      await leaveActions[leaveAction]();
      const command = `"method":"${method}","param":${number}`;
      await waitFor(async () => expect((await app.getPublishedTexts('APPWT')).join()).toContain(command));
      await app.page.getByRole('tab').first().click({ trial: true });
    }
  }
});
