/** Browser tests of the device list. */
import { setTimeout as pause } from 'node:timers/promises';

import { test } from 'vitest';

import { RECEIVED_CATEGORY } from '../../sandbox/cloud/store.mts';
import { type Desk, openDesk, soon } from '../desk.mts';
import { findTile, heldDevices } from '../heldDevices.mts';
import { openSlow } from '../slowLine.mts';

/** MAC addresses of simulated devices. */
const lamp = 'A4:C1:38:00:00:01';
const heater = 'A4:C1:38:00:00:06';
const meter = 'A4:C1:38:00:00:16';
const getTiles = (desk: Desk) => desk.page.getByTestId(/^tile-/);
const getCategoryTab = ({ page }: Desk, name: string) => page.getByRole('tab', { name, exact: true });

/** Sends a request to the back end as another phone would do it. `token` is the login token of the phone's account. */
async function requestFromOtherPhone<Result>(
  { url }: Desk,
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
  const desk = await openDesk();
  const { page, published, errors, picture } = desk;
  const devices = await heldDevices(desk);
  const seenMacs = new Set<string>();
  for (const category of ['Home', 'Workshop', 'Greenhouse', RECEIVED_CATEGORY]) {
    const firstDevice = devices.find(device => device.category === category)!;
    await findTile(desk, firstDevice);
    await soon(async () => expect(await page.getByRole('switch').count()).toBeGreaterThan(0));
    await picture(`list-${category.slice(0, 6)}`);
    // The list only draws tiles near the visible part.
    const findUnseenDevices = async () => {
      for (const id of await getTiles(desk).evaluateAll(tiles => tiles.map(tile => tile.dataset.testid!)))
        seenMacs.add(id.slice(5));
      await getTiles(desk).last().scrollIntoViewIfNeeded();
      return devices.filter(device => device.category === category && !seenMacs.has(device.mac));
    };
    await soon(async () => expect(await findUnseenDevices()).toEqual([]));
    await (await findTile(desk, firstDevice)).click();
    await page.getByTestId('back').last().click();
  }
  expect([...seenMacs].toSorted()).toEqual(devices.map(({ mac }) => mac).toSorted());
  await page.getByTestId(/^share-/).click();
  await page.getByText('The current device shared with [13800138001]').click();

  await getCategoryTab(desk, 'Home').click();
  const lampSwitch = page.getByTestId(`toggle-${lamp}`);
  const before = await lampSwitch.getAttribute('aria-checked');
  await lampSwitch.click();
  await soon(async () =>
    expect(await lampSwitch.getAttribute('aria-checked')).toBe(before === 'true' ? 'false' : 'true'),
  );
  const command = `{"method":"operate","MAC":"${lamp}","switch":"${before === 'true' ? 'close' : 'open'}"}`;
  await soon(async () => expect(await published(`ServerProducerToClient${lamp}`)).toContain(command));

  const count = await getTiles(desk).count();
  const chooseMenuItem = async (text: string) => {
    await page.getByTestId('menu').click();
    await page.getByText(text).first().click();
  };
  await chooseMenuItem('Hide Offline');
  await soon(async () => expect(await getTiles(desk).count()).toBe(count - 1));
  await chooseMenuItem('Show Error');
  await page.getByText('Garage frost guard').waitFor();
  expect(await getTiles(desk).count()).toBeLessThan(count - 1);
  // Each of the two filters has its own menu item "Show All" while it is active.
  await chooseMenuItem('Show All');
  await chooseMenuItem('Show All');
  for (const [text, tileCount] of [
    ['Kitchen', 1],
    ['room', 2],
  ] as const) {
    await page.getByTestId('search').fill(text);
    await page.keyboard.press('Enter');
    await soon(async () => expect(await getTiles(desk).allInnerTexts()).toHaveLength(tileCount));
  }
  await page.getByTestId('clear-search').click();
  await soon(async () => expect(await getTiles(desk).count()).toBe(count));

  await getCategoryTab(desk, 'Workshop').click();
  for (let n = 0; n < 2; n++) await page.getByTestId(`refresh-${meter}`).click();
  await page.getByText('Refresh interval is more than 5 seconds').waitFor();
  expect(errors).toEqual([]);
});

test.concurrent('a tile says that its device has missed a command, but nothing after an answered tap on a slow connection', async ({
  expect,
}) => {
  const desk = await openSlow();
  const { page, line, said, misses } = desk;
  const expectedToasts: string[] = [];
  for (const [mac, method] of [
    [lamp, 'operate'],
    [heater, 'relay'],
  ] as const) {
    const control = page.getByTestId(`toggle-${mac}`);
    await control.waitFor();
    const isOn = () => control.getAttribute('aria-checked');
    const before = await isOn();
    line.each = 2000;
    await control.click();
    await pause(10_000);
    expect(await isOn()).not.toBe(before);
    expect(said.toast).toEqual(expectedToasts);
    line.each = 0;
    await pause(2500);
    await misses(mac, [method]);
    await control.click();
    await desk.toast('Operation timeout');
    expectedToasts.push('Operation timeout');
    expect(await isOn()).not.toBe(before);
  }
});

test.concurrent('the list stays correct after quick taps, failures of broker and back end, changes by others, and a new login', async ({
  expect,
}) => {
  const desk = await openDesk();
  const { page, log, device, answer, breakBroker, errors } = desk;
  await getCategoryTab(desk, 'Home').waitFor();
  for (let n = 0; n < 20; n++)
    await getCategoryTab(desk, ['Workshop', 'Greenhouse', 'Home'][n % 3]!).click({ delay: 0 });
  await getCategoryTab(desk, 'Home').click();
  const lampSwitch = page.getByTestId(`toggle-${lamp}`);
  await lampSwitch.waitFor();
  const homeDevices = (await heldDevices(desk)).filter(homeDevice => homeDevice.category === 'Home');
  expect(await getTiles(desk).count()).toBe(homeDevices.length);

  // The broker is unavailable for ten seconds. Meanwhile, the user taps on a lamp's switch, and the lamp goes offline.
  const before = await lampSwitch.getAttribute('aria-checked');
  await breakBroker(10);
  await lampSwitch.click();
  await page.getByText('Failed to send command, please check network connection').waitFor();
  // The app ignores taps right after an alert appears. Users need more time than that to read it.
  await page.waitForTimeout(400);
  await page.getByRole('button', { name: 'OK' }).click();
  await device(lamp, { online: false });
  await new Promise(resolve => setTimeout(resolve, 5000));
  expect(await lampSwitch.getAttribute('aria-checked')).toBe(before);
  await soon(async () => expect(await lampSwitch.count()).toBe(0));
  await device(lamp, { online: true });
  await soon(async () => expect(await lampSwitch.getAttribute('aria-checked')).toBe(before));

  // Another phone of this account deletes a device, and another account shares one.
  const [token] = (await log()).flatMap(({ token: used }) => used || []);
  const { businessId } = homeDevices.find(({ mac }) => mac === lamp)!.record;
  await requestFromOtherPhone(desk, token!, '/api/userDevice/deleteUserDevice', `{businessId:"${businessId}"}`);
  await lampSwitch.click();
  const loginParams = '{dianHuaQuHao:"+86",phone:"13800138001",password:"123456",locale:"en_US"}';
  const loginPath = '/api/user/login?lang=en_US';
  const friend = await requestFromOtherPhone<{ appLoginToken: string }>(desk, '', loginPath, loginParams);
  const requestAsFriend = <Result,>(endpoint: string, params = '{}') =>
    requestFromOtherPhone<Result>(desk, friend.appLoginToken, `/api/userDevice/${endpoint}`, params);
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
  await soon(async () => expect(await getTiles(desk).count()).toBe(homeDevices.length - 1));

  // While the back end refuses to send a category, the user can open another one, with the tabs or the panel.
  const refusal = { success: false, errorMsg: ['Busy'] };
  await answer({ path: '/api/userDevice/getDevicesByClassifyId', times: 2, body: refusal });
  await getCategoryTab(desk, 'Workshop').click();
  await page.getByTestId('list-retry').waitFor();
  await page.getByTestId('category-panel').click();
  await page.getByRole('button', { name: 'Greenhouse' }).click();
  await getTiles(desk).first().waitFor();

  // The back end fails when the user opens a category, also for the first retries. Then it works again.
  await answer({ path: '/api/userDevice/getDevicesByClassifyId', times: 4, body: 'Bad gateway' });
  await getCategoryTab(desk, 'Workshop').click();
  await page.getByTestId('list-retry').waitFor();
  await page.getByTestId(`refresh-${meter}`).waitFor();

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByRole('button', { name: 'Logout' }).click();
  await page.getByRole('button', { name: 'YES' }).click();
  await page.getByRole('button', { name: 'agree', exact: true }).click();
  await page.getByRole('textbox', { name: 'password' }).fill('123456');
  await page.getByTestId('login').click();
  await getCategoryTab(desk, 'Home').click();
  const dimmer = page.getByTestId('toggle-A4:C1:38:00:00:02');
  const dimmerBefore = await dimmer.getAttribute('aria-checked');
  await dimmer.click();
  await soon(async () => expect(await dimmer.getAttribute('aria-checked')).not.toBe(dimmerBefore));
  expect(errors.filter(text => !/WebSocket|Failed to load|ERR_/.test(text))).toEqual([]);
});
