/**
 * Browser tests of the cloud logs and their export, credits, the upload frequency, and the recipients of alarm notices.
 */
import { readFile } from 'node:fs/promises';

import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { openPerson, reads } from '../person.mts';

const lamp = 'A4:C1:38:00:00:01';
const floorHeating = 'A4:C1:38:00:00:05';

type Person = Awaited<ReturnType<typeof openPerson>>;

/** Finds an element on the topmost screen. The screens below are still part of the browser page, but hidden. */
const getVisibleElement = ({ page }: Person, id: string) => page.getByTestId(id).filter({ visible: true });

async function openThermostatSettings(person: Person) {
  await person.page.getByTestId(`tile-${floorHeating}`).click();
  await getVisibleElement(person, 'reading').getByText(/\d/).first().waitFor();
  await getVisibleElement(person, 'header-button').click();
}

async function openDeviceSettings(person: Person, category: string, macEnd: string) {
  const { page } = person;
  await page.getByRole('tab', { name: category }).click();
  await page.getByTestId(`tile-A4:C1:38:00:${macEnd}`).click(tileCorner);
  await getVisibleElement(person, 'back').waitFor();
  // Some screens open their settings only after the device has reported, so this may have to click several times. If
  // the settings open late, they cover the button, and the click fails.
  await soon(async () => {
    if (!(await getVisibleElement(person, 'settings-page').count()))
      await getVisibleElement(person, 'header-button').last().click({ timeout: 5000 });
    await getVisibleElement(person, 'settings-page').waitFor({ timeout: 3000 });
  });
}

async function goBack(person: Person, testId: string) {
  await person.back();
  await person.page.getByTestId(testId).first().waitFor({ state: 'detached' });
}

test.concurrent('the log of a relay starts with its latest action, and an error of the log service is shown', async () => {
  const person = await openPerson();
  const { page, tap } = person;
  await page.getByTestId(`tile-${lamp}`).click();
  await page.locator('[data-testid=relay][aria-checked=true]').click();
  await page.locator('[data-testid=relay][aria-checked=false]').waitFor();
  const switchedAt = Date.now();
  await tap('OP Log');
  const [, time] = /^APP(.*)Relay OFF$/.exec((await getVisibleElement(person, 'row').first().textContent())!)!;
  expect(Math.abs(new Date(time!).getTime() - switchedAt)).toBeLessThan(10_000);
  await person.picture('action-log');

  // Another phone switches the relay while the log is open.
  await person.order(`ServerProducerToClient${lamp}`, `{"method":"operate","MAC":"${lamp}","switch":"open"}`);
  await soon(async () => {
    await tap('Query');
    expect(await getVisibleElement(person, 'row').first().textContent({ timeout: 3000 })).toContain('Relay ON');
  });

  await person.answer({ path: '/logstores/wenshidu', body: { errorCode: 'ServerBusy' } });
  await tap('Query');
  await page.getByText('{"errorCode":"ServerBusy"}').waitFor();
  await tap('OK');
  expect(await page.getByText('There is no data in this period').count()).toBe(0);
  expect(person.errors).toEqual([]);
});

test.concurrent("a thermostat's temperature log is listed and exported, and each exported row costs one credit", async () => {
  const person = await openPerson();
  const { page, tap } = person;
  await person.setCredits(floorHeating, 10_000);
  await openThermostatSettings(person);
  await getVisibleElement(person, 'records').click();

  await getVisibleElement(person, 'startTime').click();
  const lastYear = String(new Date().getFullYear() - 1);
  await page.getByTestId('wheel-year').getByText(lastYear).click();
  await page.locator(`[data-testid=wheel-year][aria-valuenow="${lastYear}"]`).waitFor();
  await tap('Ok');
  await page.getByTestId('wheel-hour').waitFor();
  await tap('Ok');
  expect(await getVisibleElement(person, 'startTime').textContent()).toContain(lastYear);
  await tap('Query');
  await soon(async () => expect(await getVisibleElement(person, 'row').count()).toBe(20));
  // By default, reads the first row. Later the test finds this row by its time, because new rows may appear above it.
  const readRowCells = (hasText?: string) =>
    getVisibleElement(person, 'row').filter({ hasText }).first().locator('[dir=auto]').allTextContents();
  const [, time, celsius] = await readRowCells();
  await getVisibleElement(person, 'chart').frameLocator('iframe').getByText(time!.slice(11)).waitFor();
  await person.picture('sample-log');
  await tap('Click load more');
  await getVisibleElement(person, 'row').nth(20).waitFor();
  await tap('Temp℃');
  await soon(async () => expect(Number((await readRowCells(time))[2])).toBeCloseTo(Number(celsius) * 1.8 + 32, 0));

  const download = page.waitForEvent('download', { timeout: 60_000 });
  await tap('Data export');
  const file = await download;
  expect(file.suggestedFilename()).toMatch(/^客厅地暖\d{14}\.csv$/);
  const [company, columnTitles, ...rows] = (await readFile(await file.path(), 'utf8')).split('\r\n').slice(0, -1);
  expect([company, columnTitles]).toEqual(['\uFEFFCompany:velMorax,F=32+C*1.8', 'Date,Time,Temp(C)']);
  expect(rows.slice(0, 2).join()).toContain(`,${time!.slice(11)},${celsius}`);
  expect(rows.length).toBeGreaterThan(72 * 60 - 1);
  await goBack(person, 'value-head');
  await soon(async () => expect((await person.log()).some(({ path }) => path?.includes('aliRiZhiCount'))).toBe(true));
  await getVisibleElement(person, 'frequency').click();
  await reads(getVisibleElement(person, 'credits').first(), RegExp(`^${10_000 - rows.length}$`));
  expect(person.errors).toEqual([]);
});

test.concurrent('a user without credits can buy some, earn more with a video, and change the upload interval', async () => {
  const person = await openPerson();
  const { page, tap } = person;
  await person.setCredits(floorHeating, 0);
  await person.phone({ ads: true, video: 'rewarded' });
  await person.answer({ path: '/api/guanggao/guangGaoInfoV2', body: { isopen: true, andorid: true } });
  await page.reload();
  await openThermostatSettings(person);
  await getVisibleElement(person, 'frequency').click();
  await reads(getVisibleElement(person, 'credits').first(), /^0$/);
  await page.getByText("You don't have enough times left").waitFor();

  await tap('Buy now');
  await getVisibleElement(person, 'product').nth(1).click();
  // A slow double tap must pay only once.
  await person.tapTwice(person.button('Submit'), { apart: 400 });
  await person.button('Buy it again').waitFor();
  await goBack(person, 'product');
  await reads(getVisibleElement(person, 'credits').first(), /^120000$/);
  await reads(getVisibleElement(person, 'row').first(), /120000￥9.9Completed$/);

  await tap('Watch ads to earn turns');
  await tap('Watch ad video now');
  await person.button('Watch again for 1000 more').waitFor();
  await person.picture('rewarded-video');
  await goBack(person, 'watch');
  await reads(getVisibleElement(person, 'credits').first(), /^121000$/);

  const getIntervalCommands = async () =>
    (await person.published(`APPWT${floorHeating}`)).filter(text => text.includes('alilog'));
  await page.getByRole('radio', { name: 'sec' }).click();
  await reads(getVisibleElement(person, 'interval').first(), 'Every 60 sec');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await getVisibleElement(person, 'interval-slider').click();
  await soon(async () => expect(await getIntervalCommands()).toHaveLength(2));
  const [, seconds] = /^{"method":"alilog","param":\[(3[01]),0], "time":\d+}$/.exec((await getIntervalCommands())[1]!)!;
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await person.picture('upload-frequency');
  await goBack(person, 'interval');
  await getVisibleElement(person, 'frequency').click();
  await reads(getVisibleElement(person, 'interval').first(), `Every ${seconds} sec`);

  const videos = JSON.stringify((await person.log()).filter(({ kind }) => kind === 'video'));
  expect(videos).toContain('jilishipin');
  expect(videos).not.toContain((await person.log()).find(({ token }) => token)!.token);
  expect(person.errors).toEqual([]);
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
    const person = await openPerson();
    const { page } = person;
    await person.setCredits(`A4:C1:38:00:${macEnd}`, 5);
    await openDeviceSettings(person, category, macEnd);
    await getVisibleElement(person, 'settings-page').getByTestId('frequency').click();
    await page.getByText('Every 5 min').waitFor();
    await page.getByRole('radio', { name: 'sec' }).click();
    await page.getByText('Every 60 sec').waitFor();
    await page.getByTestId('busy').waitFor({ state: 'detached' });
    // Moves the slider by one step, like a screen reader.
    await getVisibleElement(person, 'interval-slider').press('ArrowLeft');
    await soon(async () => expect((await person.published('')).join()).toContain('"param":[59,0]'));
    await goBack(person, 'interval');
    await goBack(person, 'settings-page');
    expect(await page.locator('body').innerText()).not.toMatch(/NaN|undefined/);
    expect(person.errors).toEqual([]);
  },
);

test.concurrent("without credits, the export of a supply's log offers to buy some, and works after that", async () => {
  const person = await openPerson();
  const { page, tap } = person;
  await person.answer({
    path: '/api/userDevice/getCurUserLogSurplusCount',
    times: 1,
    body: { success: true, result: 0 },
  });
  await openDeviceSettings(person, 'Workshop', '02:54');
  await getVisibleElement(person, 'records').click();
  await tap('Data export');
  await tap('Buy now');
  await getVisibleElement(person, 'product').first().click();
  await tap('Submit');
  await person.button('Buy it again').waitFor();
  await goBack(person, 'product');
  const download = page.waitForEvent('download', { timeout: 60_000 });
  await tap('Data export');
  expect(await readFile(await (await download).path(), 'utf8')).toMatch(
    /^\uFEFFCompany:velMorax\r\nDate,Time,V,A\r\n(\d+\/\d+,[\d:]{8},[\d.]+,[\d.]+\r\n)*$/,
  );
  expect(person.errors).toEqual([]);
});

test.concurrent('the recipients and the selected kinds of alarms are still there when their screens are opened again', async () => {
  const person = await openPerson();
  const { page, tap } = person;
  await openThermostatSettings(person);
  if ((await getVisibleElement(person, 'notice').getAttribute('aria-checked')) !== 'true')
    await getVisibleElement(person, 'notice').click();

  await getVisibleElement(person, 'emailNotice-icon').click();
  for (const address of ['first@example.com', 'me+alarms@example.com']) {
    await getVisibleElement(person, 'add-receiver').click();
    await page.getByRole('textbox').fill(address.replace('.', ','));
    await tap('Ok');
    await person.toast('This is no e-mail address');
    await page.getByRole('textbox').fill(address);
    await tap('Ok');
    await getVisibleElement(person, 'receiver').getByText(address).waitFor();
  }
  await getVisibleElement(person, 'receiver').filter({ hasText: 'first@' }).getByRole('button').click();
  await page.getByText('Confirm to delete first@example.com?').waitFor();
  await tap('Confirm to delete');
  await page.getByText('first@example.com').waitFor({ state: 'detached' });
  await person.picture('receivers');
  await goBack(person, 'receiver');

  const checkedBox = page.getByRole('checkbox', { checked: true });
  await getVisibleElement(person, 'notice-icon').click();
  await page.getByRole('checkbox', { name: '低温报警 wechat' }).click();
  await checkedBox.waitFor();
  await goBack(person, 'mark');
  await getVisibleElement(person, 'notice-icon').click();
  expect(await checkedBox.getAttribute('aria-label')).toBe('低温报警 wechat');
  await goBack(person, 'mark');

  await getVisibleElement(person, 'emailNotice-icon').click();
  await reads(getVisibleElement(person, 'receiver').first(), 'me+alarms@example.com');
  await person.keepsSecret('alarms@example.com', 'alarms%40example.com');
  expect(person.errors).toEqual([]);
});
