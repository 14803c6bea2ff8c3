/** The home of the app: what a person sees of the devices and does to them from there, on good days and on bad ones. */
import { test } from 'vitest';

import { type Desk, openDesk, soon } from '../desk.mts';
import { heldDevices } from '../heldDevices.mts';

const lamp = 'A4:C1:38:00:00:01';
const meter = 'A4:C1:38:00:00:16';
const shown = (desk: Desk) => desk.page.getByTestId(/^tile-/);
const category = ({ page }: Desk, name: string) => page.getByRole('tab', { name, exact: true });

/** A call of another phone with the same or another account. */
async function elsewhere({ url }: Desk, token: string, path: string, params: string) {
  const { CryptoHelper } = await import('../../src/shell/backEnd/crypto.ts');
  const form = new FormData();
  form.append('params', CryptoHelper.encrypt(params));
  const answer = await fetch(`${url}${path}`, { method: 'POST', headers: { xAuthToken: token }, body: form });
  return ((await answer.json()) as { result: unknown }).result;
}

test.concurrent('every device has its tile and its way in; a tap switches; the menu filters; a search finds', async ({
  expect,
}) => {
  const desk = await openDesk();
  const { page, published, errors, picture } = desk;
  const all = await heldDevices(desk);
  const seen = new Set<string>();
  for (const name of ['Home', 'Workshop', 'Greenhouse', 'device witch share to me']) {
    await category(desk, name).click();
    await soon(async () => expect(await page.getByRole('switch').count()).toBeGreaterThan(0));
    await picture(`list-${name.slice(0, 6)}`);
    // A long category draws its further tiles only as they come near.
    const unseen = async () => {
      for (const id of await shown(desk).evaluateAll(tiles => tiles.map(tile => tile.dataset.testid!)))
        seen.add(id.slice(5));
      await shown(desk).last().scrollIntoViewIfNeeded();
      return all.filter(device => device.category === name && !seen.has(device.mac));
    };
    await soon(async () => expect(await unseen()).toEqual([]));
    await shown(desk).first().click();
    await page.getByTestId('back').last().click();
  }
  expect([...seen].toSorted()).toEqual(all.map(({ mac }) => mac).toSorted());
  await page.getByTestId(/^share-/).click();
  await page.getByText('The current device shared with [13800138001]').click();

  await category(desk, 'Home').click();
  const light = page.getByTestId(`toggle-${lamp}`);
  const before = await light.getAttribute('aria-checked');
  await light.click();
  await soon(async () => expect(await light.getAttribute('aria-checked')).toBe(before === 'true' ? 'false' : 'true'));
  const order = `{"method":"operate","MAC":"${lamp}","switch":"${before === 'true' ? 'close' : 'open'}"}`;
  await soon(async () => expect(await published(`ServerProducerToClient${lamp}`)).toContain(order));

  const count = await shown(desk).count();
  const choose = async (text: string) => {
    await page.getByTestId('menu').click();
    await page.getByText(text).first().click();
  };
  await choose('Hide Offline');
  await soon(async () => expect(await shown(desk).count()).toBe(count - 1));
  await choose('Show Error');
  await page.getByText('Garage frost guard').waitFor();
  expect(await shown(desk).count()).toBeLessThan(count - 1);
  await choose('Show All');
  await choose('Show All');
  await page.getByTestId('search').fill('room');
  await page.keyboard.press('Enter');
  await soon(async () => expect(await shown(desk).allInnerTexts()).toHaveLength(2));
  await page.getByTestId('clear-search').click();
  await soon(async () => expect(await shown(desk).count()).toBe(count));

  await category(desk, 'Workshop').click();
  for (let n = 0; n < 2; n++) await page.getByTestId(`refresh-${meter}`).click();
  await page.getByText('Refresh interval is more than 5 seconds').waitFor();
  expect(errors).toEqual([]);
});

test.concurrent('the list stays right: quick fingers, no broker, no back end, others at work, another sign-in', async ({
  expect,
}) => {
  const desk = await openDesk();
  const { page, log, device, answer, breakBroker, errors } = desk;
  await category(desk, 'Home').waitFor();
  for (let n = 0; n < 20; n++) await category(desk, ['Workshop', 'Greenhouse', 'Home'][n % 3]!).click({ delay: 0 });
  await category(desk, 'Home').click();
  const light = page.getByTestId(`toggle-${lamp}`);
  await light.waitFor();
  const atHome = (await heldDevices(desk)).filter(one => one.category === 'Home');
  expect(await shown(desk).count()).toBe(atHome.length);

  // Ten seconds without the broker, and a lamp that is switched by hand meanwhile.
  const before = await light.getAttribute('aria-checked');
  await breakBroker(10);
  await light.click();
  await page.getByText('Failed to send command, please check network connection').waitFor();
  // Whoever reads it takes longer than between the taps of a double tap.
  await page.waitForTimeout(400);
  await page.getByRole('button', { name: 'OK' }).click();
  await device(lamp, { online: false });
  await new Promise(resolve => setTimeout(resolve, 5000));
  expect(await light.getAttribute('aria-checked')).toBe(before);
  await soon(async () => expect(await light.count()).toBe(0));
  await device(lamp, { online: true });
  await soon(async () => expect(await light.getAttribute('aria-checked')).toBe(before));

  // Another phone deletes a device, and a friend shares one.
  const [token] = (await log()).flatMap(({ token: used }) => used || []);
  const { businessId } = atHome.find(({ mac }) => mac === lamp)!.record;
  await elsewhere(desk, token!, '/api/userDevice/deleteUserDevice', `{businessId:"${businessId}"}`);
  await light.click();
  const friend = (await elsewhere(
    desk,
    '',
    '/api/user/login?lang=en_US',
    '{dianHuaQuHao:"+86",phone:"13800138001",password:"123456",locale:"en_US"}',
  )) as { appLoginToken: string };
  const [theirs] = (await elsewhere(desk, friend.appLoginToken, '/api/userDevice/getAllUserDeviceClassify', '{}')) as {
    businessId: string;
  }[];
  const friends = (await elsewhere(
    desk,
    friend.appLoginToken,
    `/api/userDevice/getDevicesByClassifyId?classifyId=${theirs!.businessId}`,
    '{}',
  )) as { businessId: string; nickName: string }[];
  const summerHouse = friends.find(({ nickName }) => nickName === 'Summer house pump');
  const share = `{businessId:"${summerHouse!.businessId}"`;
  const [me] = (await elsewhere(desk, friend.appLoginToken, '/api/userDevice/getDeviceShareUsers', `${share}}`)) as {
    businessId: string;
  }[];
  await elsewhere(
    desk,
    friend.appLoginToken,
    '/api/userDevice/deleteDeviceShare',
    `${share},userBusinessId:"${me!.businessId}"}`,
  );
  await elsewhere(
    desk,
    friend.appLoginToken,
    '/api/userDevice/createDeviceShare',
    `${share},shareUserPhone:"+86-13800138000"}`,
  );
  await page.getByText('Received new sharing devices').click();
  await soon(async () => expect(await shown(desk).count()).toBe(atHome.length - 1));

  // The back end is away while a category is chosen, for longer than a few questions in a row; then it is back.
  await answer({ path: '/api/userDevice/getDevicesByClassifyId', times: 4, body: 'Bad gateway' });
  await category(desk, 'Workshop').click();
  await page.getByTestId('list-retry').waitFor();
  await page.getByTestId(`refresh-${meter}`).waitFor();

  await page.getByRole('tab', { name: 'Profile' }).click();
  await page.getByRole('button', { name: 'Logout' }).click();
  await page.getByRole('button', { name: 'YES' }).click();
  await page.getByRole('button', { name: 'agree', exact: true }).click();
  await page.getByRole('textbox', { name: 'password' }).fill('123456');
  await page.getByTestId('login').click();
  await category(desk, 'Home').click();
  const dimmer = page.getByTestId('toggle-A4:C1:38:00:00:02');
  const was = await dimmer.getAttribute('aria-checked');
  await dimmer.click();
  await soon(async () => expect(await dimmer.getAttribute('aria-checked')).not.toBe(was));
  expect(errors.filter(text => !/WebSocket|Failed to load|ERR_/.test(text))).toEqual([]);
});
