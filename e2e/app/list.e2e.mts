/** Browser tests of the device list. */
import { setTimeout as pause } from 'node:timers/promises';

import { test } from 'vitest';

import { RECEIVED_CATEGORY } from '../../sandbox/cloud/store.mts';
import { findTile, getAccountDevices } from '../accountDevices.mts';
import { openApp, type OpenedApp, waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';

/** MAC addresses of simulated devices. */
const lamp = 'A4:C1:38:00:00:01';
const heater = 'A4:C1:38:00:00:06';
const meter = 'A4:C1:38:00:00:16';
const getTiles = (app: OpenedApp) => app.page.getByTestId(/^tile-/);
const getCategoryTab = ({ page }: OpenedApp, name: string) => page.getByRole('tab', { name, exact: true });

/** Sends a request to the back end as another phone would do it. `token` is the login token of the phone's account. */
async function requestFromOtherPhone<Result>(
  { url }: OpenedApp,
  token: string,
  path: string,
  params: string,
): Promise<Result> {
  const { CryptoHelper } = await import('../../src/shell/backEnd/CryptoHelper.ts');
  const form = new FormData();
  form.append('params', CryptoHelper.encrypt(params));
  const answer = await fetch(`${url}${path}`, { method: 'POST', headers: { xAuthToken: token }, body: form });
  return ((await answer.json()) as { result: Result }).result;
}

test.concurrent('every device has a tile that opens it, the list can be filtered and searched, and a lamp can be switched', async ({
  expect,
}) => {
  const app = await openApp();
  const { page, getPublishedTexts, errors, saveScreenshot } = app;
  const devices = await getAccountDevices(app);
  const seenMacs = new Set<string>();
  for (const category of ['Home', 'Workshop', 'Greenhouse', RECEIVED_CATEGORY]) {
    const firstDevice = devices.find(device => device.category === category)!;
    await findTile(app, firstDevice);
    await waitFor(async () => expect(await page.getByRole('switch').count()).toBeGreaterThan(0));
    await saveScreenshot(`list-${category.slice(0, 6)}`);
    // The list only draws tiles near the visible part.
    const findUnseenDevices = async () => {
      for (const id of await getTiles(app).evaluateAll(tiles => tiles.map(tile => tile.dataset.testid!)))
        seenMacs.add(id.slice(5));
      await getTiles(app).last().scrollIntoViewIfNeeded();
      return devices.filter(device => device.category === category && !seenMacs.has(device.mac));
    };
    await waitFor(async () => expect(await findUnseenDevices()).toEqual([]));
    await (await findTile(app, firstDevice)).click();
    await page.getByTestId('back').last().click();
  }
  expect([...seenMacs].toSorted()).toEqual(devices.map(({ mac }) => mac).toSorted());
  await page.getByTestId(/^share-/).click();
  await page.getByText('The current device shared with [13800138001]').click();

  await getCategoryTab(app, 'Home').click();
  const lampSwitch = page.getByTestId(`toggle-${lamp}`);
  const before = await lampSwitch.getAttribute('aria-checked');
  await lampSwitch.click();
  await waitFor(async () =>
    expect(await lampSwitch.getAttribute('aria-checked')).toBe(before === 'true' ? 'false' : 'true'),
  );
  const command = `{"method":"operate","MAC":"${lamp}","switch":"${before === 'true' ? 'close' : 'open'}"}`;
  await waitFor(async () => expect(await getPublishedTexts(`ServerProducerToClient${lamp}`)).toContain(command));

  const count = await getTiles(app).count();
  const chooseMenuItem = async (text: string) => {
    await page.getByTestId('menu').click();
    await page.getByText(text).first().click();
  };
  await chooseMenuItem('Hide Offline');
  await waitFor(async () => expect(await getTiles(app).count()).toBe(count - 1));
  await chooseMenuItem('Show Error');
  await page.getByText('Garage frost guard').waitFor();
  expect(await getTiles(app).count()).toBeLessThan(count - 1);
  // Each of the two filters has its own menu item "Show All" while it is active.
  await chooseMenuItem('Show All');
  await chooseMenuItem('Show All');
  for (const [text, tileCount] of [
    ['Kitchen', 1],
    ['room', 2],
  ] as const) {
    await page.getByTestId('search').fill(text);
    await page.keyboard.press('Enter');
    await waitFor(async () => expect(await getTiles(app).allInnerTexts()).toHaveLength(tileCount));
  }
  await page.getByTestId('clear-search').click();
  await waitFor(async () => expect(await getTiles(app).count()).toBe(count));

  await getCategoryTab(app, 'Workshop').click();
  for (let n = 0; n < 2; n++) await page.getByTestId(`refresh-${meter}`).click();
  await page.getByText('Refresh interval is more than 5 seconds').waitFor();
  expect(errors).toEqual([]);
});

test.concurrent('a tile says that its device has missed a command, but nothing after an answered tap on a slow connection', async ({
  expect,
}) => {
  const app = await openAppWithBadConnection();
  const { page, connection, shownMessages, loseNextCommands } = app;
  const expectedToasts: string[] = [];
  for (const [mac, method] of [
    [lamp, 'operate'],
    [heater, 'relay'],
  ] as const) {
    const control = page.getByTestId(`toggle-${mac}`);
    await control.waitFor();
    const isOn = () => control.getAttribute('aria-checked');
    const before = await isOn();
    connection.messageDelay = 2000;
    await control.click();
    await pause(10_000);
    expect(await isOn()).not.toBe(before);
    expect(shownMessages.toast).toEqual(expectedToasts);
    connection.messageDelay = 0;
    await pause(2500);
    await loseNextCommands(mac, [method]);
    await control.click();
    await app.waitForToast('Operation timeout');
    expectedToasts.push('Operation timeout');
    expect(await isOn()).not.toBe(before);
  }
});

test.concurrent('the list stays correct after quick taps, failures of broker and back end, changes by others, and a new login', async ({
  expect,
}) => {
  const app = await openApp();
  const { page, getLog, changeDevice, changeResponses, stopBrokerFor, errors } = app;
  await getCategoryTab(app, 'Home').waitFor();
  for (let n = 0; n < 20; n++)
    await getCategoryTab(app, ['Workshop', 'Greenhouse', 'Home'][n % 3]!).click({ delay: 0 });
  await getCategoryTab(app, 'Home').click();
  const lampSwitch = page.getByTestId(`toggle-${lamp}`);
  await lampSwitch.waitFor();
  const homeDevices = (await getAccountDevices(app)).filter(homeDevice => homeDevice.category === 'Home');
  expect(await getTiles(app).count()).toBe(homeDevices.length);

  // The broker is unavailable for ten seconds. Meanwhile, the user taps on a lamp's switch, and the lamp goes offline.
  const before = await lampSwitch.getAttribute('aria-checked');
  await stopBrokerFor(10);
  await lampSwitch.click();
  await page.getByText('Failed to send command, please check network connection').waitFor();
  // The app ignores taps right after an alert appears. Users need more time than that to read it.
  await page.waitForTimeout(400);
  await page.getByRole('button', { name: 'OK' }).click();
  await changeDevice(lamp, { online: false });
  await new Promise(resolve => setTimeout(resolve, 5000));
  expect(await lampSwitch.getAttribute('aria-checked')).toBe(before);
  await waitFor(async () => expect(await lampSwitch.count()).toBe(0));
  await changeDevice(lamp, { online: true });
  await waitFor(async () => expect(await lampSwitch.getAttribute('aria-checked')).toBe(before));

  // Another phone of this account deletes a device, and another account shares one.
  const [token] = (await getLog()).flatMap(({ token: used }) => used || []);
  const { businessId } = homeDevices.find(({ mac }) => mac === lamp)!.record;
  await requestFromOtherPhone(app, token!, '/api/userDevice/deleteUserDevice', `{businessId:"${businessId}"}`);
  await lampSwitch.click();
  const loginParams = '{dianHuaQuHao:"+86",phone:"13800138001",password:"123456",locale:"en_US"}';
  const loginPath = '/api/user/login?lang=en_US';
  const friend = await requestFromOtherPhone<{ appLoginToken: string }>(app, '', loginPath, loginParams);
  const requestAsFriend = <Result,>(endpoint: string, params = '{}') =>
    requestFromOtherPhone<Result>(app, friend.appLoginToken, `/api/userDevice/${endpoint}`, params);
  const [friendCategory] = await requestAsFriend<{ businessId: string }[]>('getAllUserDeviceClassify');
  const friendDevices = await requestAsFriend<{ businessId: string; nickName: string }[]>(
    `getDevicesByClassifyId?classifyId=${friendCategory!.businessId}`,
  );
  const summerHousePump = friendDevices.find(({ nickName }) => nickName === 'Summer house pump');
  const shareParams = `{businessId:"${summerHousePump!.businessId}"`;
  const [shareUser] = await requestAsFriend<{ businessId: string }[]>('getDeviceShareUsers', `${shareParams}}`);
  await requestAsFriend('deleteDeviceShare', `${shareParams},userBusinessId:"${shareUser!.businessId}"}`);
  await requestAsFriend('createDeviceShare', `${shareParams},shareUserPhone:"+86-13800138000"}`);
  await page.getByText('Received new sharing devices').click();
  await waitFor(async () => expect(await getTiles(app).count()).toBe(homeDevices.length - 1));

  // While the back end refuses to send a category, the user can open another one, with the tabs or the panel.
  const refusal = { success: false, errorMsg: ['Busy'] };
  await changeResponses({ path: '/api/userDevice/getDevicesByClassifyId', times: 2, body: refusal });
  await getCategoryTab(app, 'Workshop').click();
  await page.getByTestId('list-retry').waitFor();
  await page.getByTestId('category-panel').click();
  await page.getByRole('button', { name: 'Greenhouse' }).click();
  await getTiles(app).first().waitFor();

  // The back end fails when the user opens a category, also for the first retries. Then it works again.
  await changeResponses({ path: '/api/userDevice/getDevicesByClassifyId', times: 4, body: 'Bad gateway' });
  await getCategoryTab(app, 'Workshop').click();
  await page.getByTestId('list-retry').waitFor();
  await page.getByTestId(`refresh-${meter}`).waitFor();

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByRole('button', { name: 'Logout' }).click();
  await page.getByRole('button', { name: 'YES' }).click();
  await page.getByRole('button', { name: 'agree', exact: true }).click();
  await page.getByRole('textbox', { name: 'password' }).fill('123456');
  await page.getByTestId('login').click();
  await getCategoryTab(app, 'Home').click();
  const dimmer = page.getByTestId('toggle-A4:C1:38:00:00:02');
  const dimmerBefore = await dimmer.getAttribute('aria-checked');
  await dimmer.click();
  await waitFor(async () => expect(await dimmer.getAttribute('aria-checked')).not.toBe(dimmerBefore));
  expect(errors.filter(text => !/WebSocket|Failed to load|ERR_/.test(text))).toEqual([]);
});
