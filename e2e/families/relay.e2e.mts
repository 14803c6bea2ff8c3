/** Browser tests for relays, offline controllers and PC power-on sticks. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import {
  closeLostCommandAlert,
  openAppWithInput,
  waitForTextIn,
  waitUntilOff,
  waitUntilOn,
} from '../openAppWithInput.mts';

const lamp = 'A4:C1:38:00:00:01';
const pcStick = 'A4:C1:38:00:00:04';
const extractor = 'A4:C1:38:00:00:0E';

test.concurrent('a relay can be switched, renamed and deleted, and no lost command is sent later', async () => {
  const app = await openAppWithInput();
  const { page, saveScreenshot } = app;
  await page.getByTestId(`tile-${lamp}`).click();
  const relay = page.getByTestId('relay');
  const getOperateCommands = async () =>
    (await app.getPublishedTexts(`ServerProducerToClient${lamp}`)).filter(text => text.includes('operate'));
  await relay.waitFor();
  await waitUntilOn(relay);
  await saveScreenshot('relay');

  const publishSwitchReport = (state: string) =>
    app.changeDevice(lamp, {
      publish: { topic: `returnnowstatus${lamp}`, text: `{"MAC":"${lamp}","switch":"${state}"}` },
    });
  await publishSwitchReport('close');
  await waitUntilOff(relay);
  await page.getByRole('button', { name: 'Timer 1' }).click();
  await page.getByText('Timer list').waitFor();
  await publishSwitchReport('open');
  await page.keyboard.press('Escape');
  await waitUntilOn(relay);

  await relay.click();
  await waitUntilOff(relay);
  await waitFor(async () =>
    expect(await getOperateCommands()).toEqual([`{"method":"operate","MAC":"${lamp}","switch":"close"}`]),
  );

  await app.clearLog();
  await app.stopBrokerFor(3600);
  await relay.click();
  await closeLostCommandAlert(page);
  await app.restoreBroker();
  await waitFor(async () => expect(await app.getPublishedTexts(`findnowstatus${lamp}`)).not.toEqual([]));
  expect(await getOperateCommands()).toEqual([]);
  await relay.click();
  await waitUntilOn(relay);
  await waitFor(async () => expect(await getOperateCommands()).not.toEqual([]));

  // The overlay appears after a delay, so that the user can switch back at once.
  await app.changeDevice(lamp, { silent: true });
  await app.clearLog();
  await app.tapTwice(relay, { apart: 700 });
  await waitFor(async () =>
    expect((await getOperateCommands()).map(text => JSON.parse(text).switch)).toEqual(['close', 'open']),
  );
  await page.getByTestId('busy').waitFor();
  await saveScreenshot('relay-busy');
  await page.keyboard.press('Escape');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await app.changeDevice(lamp, { silent: false });

  await page.getByTestId('device-card').click();
  const longName = 'Wohnzimmerdeckenbeleuchtungssteuerung_1234567890';
  await page.getByRole('textbox').fill(longName);
  await page.getByRole('textbox').press('Enter');
  await waitForTextIn(page.getByTestId('device-card'), longName);

  // The header shows the new name when the screen opens again. Even with a long name, the delete button stays visible.
  await page.keyboard.press('Escape');
  await app.openTile(lamp);
  await page.getByRole('heading', { name: longName }).waitFor();
  await page.getByRole('button', { name: 'Delete' }).click();
  await saveScreenshot('relay-delete');
  await page.getByRole('button', { name: 'Confirm' }).click();
  await relay.waitFor({ state: 'detached' });
  await page.getByTestId(`tile-${lamp}`).waitFor({ state: 'detached' });
  expect(app.errors.filter(error => !error.includes('/mqtt'))).toEqual([]);
});

test.concurrent('the indicator lamp and the hold time of an offline controller can be set in Chinese', async () => {
  const app = await openAppWithInput({ language: 'zh' });
  const { page, saveScreenshot } = app;
  await page.getByText('Workshop').click();
  await page.getByTestId(`tile-${extractor}`).click();
  const led = page.getByTestId('led');
  await waitUntilOn(led);
  await saveScreenshot('offline-controller');
  await led.click();
  await waitUntilOff(led);

  await page.getByRole('button', { name: '点动' }).click();
  await page.getByRole('dialog').getByRole('switch').click();
  await page.getByLabel('保持时间: 分').fill('2');
  await page.getByLabel('保持时间: 秒').fill('5');
  await saveScreenshot('inching');
  await page.getByRole('button', { name: '确认' }).click();
  await page.getByText('保存成功').waitFor();
  expect((await app.getPublishedTexts(`ServerProducerToClient${extractor}`)).at(-1)).toMatch(
    /^\{"method":"wself","time":"\d+(\.\d{1,3})?","param":\["1","125"\]\}$/,
  );
  expect(app.errors).toEqual([]);
});

test.concurrent('a power-on stick starts its computer after a confirmation, and can be upgraded', async () => {
  const app = await openAppWithInput();
  const { page, saveScreenshot } = app;
  await page.getByTestId(`tile-${pcStick}`).click();
  const state = page.getByTestId('pc-state');
  await waitForTextIn(state, /^Power Off$/);
  await page.getByTestId('poweron').click();
  await page.getByText('Are you sure you want to power on?').waitFor();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await waitForTextIn(state, /^Power Oning$/);
  await saveScreenshot('pc-stick');
  await waitForTextIn(state, /^Power On$/);

  await page.getByTestId('upgrade').click();
  await app.waitForOverlay(/Upgrading.../);
  await app.waitForToast('Upgrade completed');
  await page.getByTestId('upgrade').waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});
