/**
 * Browser tests of the cloud logs and their export, credits, the upload frequency, and the recipients of alarm notices.
 */
import { readFile } from 'node:fs/promises';

import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForTextIn } from '../openAppWithInput.mts';

const lamp = 'A4:C1:38:00:00:01';
const floorHeating = 'A4:C1:38:00:00:05';

type AppWithInput = Awaited<ReturnType<typeof openAppWithInput>>;

/** Finds an element on the topmost screen. The screens below are still part of the browser page, but hidden. */
const getVisibleElement = ({ page }: AppWithInput, id: string) => page.getByTestId(id).filter({ visible: true });

async function openThermostatSettings(app: AppWithInput) {
  await app.page.getByTestId(`tile-${floorHeating}`).click();
  await getVisibleElement(app, 'reading').getByText(/\d/).first().waitFor();
  await getVisibleElement(app, 'header-button').click();
}

async function openDeviceSettings(app: AppWithInput, category: string, macEnd: string) {
  const { page } = app;
  await page.getByRole('tab', { name: category }).click();
  await app.openTile(`A4:C1:38:00:${macEnd}`);
  await getVisibleElement(app, 'back').waitFor();
  // Some screens open their settings only after the device has reported, so this may have to click several times. If
  // the settings open late, they cover the button, and the click fails.
  await waitFor(async () => {
    if (!(await getVisibleElement(app, 'settings-page').count()))
      await getVisibleElement(app, 'header-button').last().click({ timeout: 5000 });
    await getVisibleElement(app, 'settings-page').waitFor({ timeout: 3000 });
  });
}

async function goBack(app: AppWithInput, testId: string) {
  await app.goBack();
  await app.page.getByTestId(testId).first().waitFor({ state: 'detached' });
}

test.concurrent('the log of a relay starts with its latest action, and an error of the log service is shown', async () => {
  const app = await openAppWithInput();
  const { page, tap } = app;
  await page.getByTestId(`tile-${lamp}`).click();
  await page.locator('[data-testid=relay][aria-checked=true]').click();
  await page.locator('[data-testid=relay][aria-checked=false]').waitFor();
  const switchedAt = Date.now();
  await tap('OP Log');
  const getFirstRow = () => getVisibleElement(app, 'row').first().textContent({ timeout: 3000 });
  /** Queries the log until it starts with this action. The app can show a switch's new state before it is logged. */
  const waitForLatestAction = (action: string) =>
    waitFor(async () => {
      await tap('Query');
      expect(await getFirstRow()).toContain(action);
    });
  await waitForLatestAction('Relay OFF');
  const [, time] = /^APP(.*)Relay OFF$/.exec((await getFirstRow())!)!;
  expect(Math.abs(new Date(time!).getTime() - switchedAt)).toBeLessThan(10_000);
  await app.saveScreenshot('action-log');

  // Another phone switches the relay while the log is open.
  await app.publishAsOtherPhone(
    `ServerProducerToClient${lamp}`,
    `{"method":"operate","MAC":"${lamp}","switch":"open"}`,
  );
  await waitForLatestAction('Relay ON');

  await app.changeResponses({ path: '/logstores/wenshidu', body: { errorCode: 'ServerBusy' } });
  await tap('Query');
  await page.getByText('{"errorCode":"ServerBusy"}').waitFor();
  await tap('OK');
  expect(await page.getByText('There is no data in this period').count()).toBe(0);
  expect(app.errors).toEqual([]);
});

test.concurrent("a thermostat's temperature log is listed and exported, and each exported row costs one credit", async () => {
  const app = await openAppWithInput();
  const { page, tap } = app;
  await app.setCredits(floorHeating, 10_000);
  await openThermostatSettings(app);
  await getVisibleElement(app, 'records').click();

  await getVisibleElement(app, 'startTime').click();
  const lastYear = String(new Date().getFullYear() - 1);
  await page.getByTestId('wheel-year').getByText(lastYear).click();
  await page.locator(`[data-testid=wheel-year][aria-valuenow="${lastYear}"]`).waitFor();
  await tap('Ok');
  await page.getByTestId('wheel-hour').waitFor();
  await tap('Ok');
  expect(await getVisibleElement(app, 'startTime').textContent()).toContain(lastYear);
  await tap('Query');
  await waitFor(async () => expect(await getVisibleElement(app, 'row').count()).toBe(20));
  // By default, reads the first row. Later the test finds this row by its time, because new rows may appear above it.
  const readRowCells = (hasText?: string) =>
    getVisibleElement(app, 'row').filter({ hasText }).first().locator('[dir=auto]').allTextContents();
  const [, time, celsius] = await readRowCells();
  await getVisibleElement(app, 'chart').frameLocator('iframe').getByText(time!.slice(11)).waitFor();
  await app.saveScreenshot('sample-log');
  await tap('Click load more');
  await getVisibleElement(app, 'row').nth(20).waitFor();
  await tap('Temp℃');
  await waitFor(async () => expect(Number((await readRowCells(time))[2])).toBeCloseTo(Number(celsius) * 1.8 + 32, 0));

  const download = page.waitForEvent('download', { timeout: 60_000 });
  await tap('Data export');
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/^客厅地暖\d{14}\.csv$/);
  const [company, columnTitles, ...rows] = (await readFile(await file.path(), 'utf8')).split('\r\n').slice(0, -1);
  expect([company, columnTitles]).toEqual(['\uFEFFCompany:velMorax,F=32+C*1.8', 'Date,Time,Temp(C)']);
  expect(rows.slice(0, 2).join()).toContain(`,${time!.slice(11)},${celsius}`);
  expect(rows.length).toBeGreaterThan(72 * 60 - 1);
  await goBack(app, 'value-head');
  await waitFor(async () =>
    expect((await app.getLog()).some(({ path }) => path?.includes('aliRiZhiCount'))).toBe(true),
  );
  await getVisibleElement(app, 'frequency').click();
  await waitForTextIn(getVisibleElement(app, 'credits').first(), RegExp(`^${10_000 - rows.length}$`));
  expect(app.errors).toEqual([]);
});

test.concurrent('a user without credits can buy some, earn more with a video, and change the upload interval', async () => {
  const app = await openAppWithInput();
  const { page, tap } = app;
  await app.setCredits(floorHeating, 0);
  await app.changePhone({ ads: true, video: 'rewarded' });
  await app.changeResponses({ path: '/api/guanggao/guangGaoInfoV2', body: { isopen: true, andorid: true } });
  await page.reload();
  await openThermostatSettings(app);
  await getVisibleElement(app, 'frequency').click();
  await waitForTextIn(getVisibleElement(app, 'credits').first(), /^0$/);
  await page.getByText("You don't have enough times left").waitFor();

  await tap('Buy now');
  await getVisibleElement(app, 'product').nth(1).click();
  // A slow double tap must pay only once.
  await app.tapTwice(app.button('Submit'), { apart: 400 });
  await app.button('Buy it again').waitFor();
  await goBack(app, 'product');
  await waitForTextIn(getVisibleElement(app, 'credits').first(), /^120000$/);
  await waitForTextIn(getVisibleElement(app, 'row').first(), /120000￥9.9Completed$/);

  await tap('Watch ads to earn turns');
  await tap('Watch ad video now');
  await app.button('Watch again for 1000 more').waitFor();
  await app.saveScreenshot('rewarded-video');
  await goBack(app, 'watch');
  await waitForTextIn(getVisibleElement(app, 'credits').first(), /^121000$/);

  const getIntervalCommands = async () =>
    (await app.getPublishedTexts(`APPWT${floorHeating}`)).filter(text => text.includes('alilog'));
  await page.getByRole('radio', { name: 'sec' }).click();
  await waitForTextIn(getVisibleElement(app, 'interval').first(), 'Every 60 sec');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await getVisibleElement(app, 'interval-slider').click();
  await waitFor(async () => expect(await getIntervalCommands()).toHaveLength(2));
  const [, seconds] = /^{"method":"alilog","param":\[(3[01]),0], "time":\d+}$/.exec((await getIntervalCommands())[1]!)!;
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await app.saveScreenshot('upload-frequency');
  await goBack(app, 'interval');
  await getVisibleElement(app, 'frequency').click();
  await waitForTextIn(getVisibleElement(app, 'interval').first(), `Every ${seconds} sec`);

  const videos = JSON.stringify((await app.getLog()).filter(({ kind }) => kind === 'video'));
  expect(videos).toContain('jilishipin');
  expect(videos).not.toContain((await app.getLog()).find(({ token }) => token)!.token);
  expect(app.errors).toEqual([]);
});

test.concurrent.each([
  ['Test rig supply', 'Workshop', '02:52'],
  ['Mains meter', 'Workshop', '00:16'],
  ['Quiet supply', 'Workshop', '02:54'],
  ['Propagator', 'Greenhouse', '00:1D'],
  ['鲜切花冷库', 'Greenhouse', '00:21'],
])(
  '%s accepts an upload interval, and its replies cause no invalid texts on the screens below',
  async (_, category, macEnd) => {
    const app = await openAppWithInput();
    const { page } = app;
    await app.setCredits(`A4:C1:38:00:${macEnd}`, 5);
    await openDeviceSettings(app, category, macEnd);
    await getVisibleElement(app, 'settings-page').getByTestId('frequency').click();
    await page.getByText('Every 5 min').waitFor();
    await page.getByRole('radio', { name: 'sec' }).click();
    await page.getByText('Every 60 sec').waitFor();
    await page.getByTestId('busy').waitFor({ state: 'detached' });
    // Moves the slider by one step, like a screen reader.
    await getVisibleElement(app, 'interval-slider').press('ArrowLeft');
    await waitFor(async () => expect((await app.getPublishedTexts('')).join()).toContain('"param":[59,0]'));
    await goBack(app, 'interval');
    await goBack(app, 'settings-page');
    expect(await page.locator('body').innerText()).not.toMatch(/NaN|undefined/);
    expect(app.errors).toEqual([]);
  },
);

test.concurrent("without credits, the export of a supply's log offers to buy some, and works after that", async () => {
  const app = await openAppWithInput();
  const { page, tap } = app;
  await app.changeResponses({
    path: '/api/userDevice/getCurUserLogSurplusCount',
    times: 1,
    body: { success: true, result: 0 },
  });
  await openDeviceSettings(app, 'Workshop', '02:54');
  await getVisibleElement(app, 'records').click();
  await tap('Data export');
  await tap('Buy now');
  await getVisibleElement(app, 'product').first().click();
  await tap('Submit');
  await app.button('Buy it again').waitFor();
  await goBack(app, 'product');
  const download = page.waitForEvent('download', { timeout: 60_000 });
  await tap('Data export');
  expect(await readFile(await (await download).path(), 'utf8')).toMatch(
    /^\uFEFFCompany:velMorax\r\nDate,Time,V,A\r\n(\d+\/\d+,[\d:]{8},[\d.]+,[\d.]+\r\n)*$/,
  );
  expect(app.errors).toEqual([]);
});

test.concurrent('the recipients and the selected kinds of alarms are still there when their screens are opened again', async () => {
  const app = await openAppWithInput();
  const { page, tap } = app;
  await openThermostatSettings(app);
  if ((await getVisibleElement(app, 'notice').getAttribute('aria-checked')) !== 'true')
    await getVisibleElement(app, 'notice').click();

  await getVisibleElement(app, 'emailNotice-icon').click();
  for (const address of ['first@example.com', 'me+alarms@example.com']) {
    await getVisibleElement(app, 'add-receiver').click();
    await page.getByRole('textbox').fill(address.replace('.', ','));
    await tap('Ok');
    await app.waitForToast('This is no e-mail address');
    await page.getByRole('textbox').fill(address);
    await tap('Ok');
    await getVisibleElement(app, 'receiver').getByText(address).waitFor();
  }
  await getVisibleElement(app, 'receiver').filter({ hasText: 'first@' }).getByRole('button').click();
  await page.getByText('Confirm to delete first@example.com?').waitFor();
  await tap('Confirm to delete');
  await page.getByText('first@example.com').waitFor({ state: 'detached' });
  await app.saveScreenshot('receivers');
  await goBack(app, 'receiver');

  const checkedBox = page.getByRole('checkbox', { checked: true });
  await getVisibleElement(app, 'notice-icon').click();
  await page.getByRole('checkbox', { name: '低温报警 wechat' }).click();
  await checkedBox.waitFor();
  await goBack(app, 'mark');
  await getVisibleElement(app, 'notice-icon').click();
  expect(await checkedBox.getAttribute('aria-label')).toBe('低温报警 wechat');
  await goBack(app, 'mark');

  await getVisibleElement(app, 'emailNotice-icon').click();
  await waitForTextIn(getVisibleElement(app, 'receiver').first(), 'me+alarms@example.com');
  await app.expectNotExposed('alarms@example.com', 'alarms%40example.com');
  expect(app.errors).toEqual([]);
});
