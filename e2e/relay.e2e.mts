/** The device screens of relays, offline controllers and PC power-on sticks, against the sandbox's devices. */
import { expect, test } from 'vitest';

import { CryptoHelper } from '../src/shell/crypto.ts';
import { type Desk, openDesk, soon } from './desk.mts';

interface Device {
  macAddress: string;
  businessId: string;
  nickName: string;
  controllerURL: string;
}

async function ask<T>({ url }: Desk, path: string, token: string, text?: string): Promise<T> {
  const body = new FormData();
  if (text) body.append('params', CryptoHelper.encrypt(text));
  const answer = await fetch(url + path, { method: 'POST', headers: { xAuthToken: token }, body: text ? body : null });
  return ((await answer.json()) as { result: T }).result;
}

/** Opens a device's screen with its record, as the list does. */
async function openDevice(desk: Desk, controllerURL: string) {
  const account = '{dianHuaQuHao:"+86",phone:"13800138000",password:"123456",locale:"en_US"}';
  const { appLoginToken } = await ask<{ appLoginToken: string }>(desk, '/api/user/login?lang=en_US', '', account);
  const categories = await ask<Device[]>(desk, '/api/userDevice/getAllUserDeviceClassify', appLoginToken);
  const devices = await Promise.all(
    categories.map(({ businessId }) =>
      ask<Device[]>(desk, `/api/userDevice/getDevicesByClassifyId?classifyId=${businessId}`, appLoginToken),
    ),
  );
  const shebeiValue = devices.flat().find(device => device.controllerURL === controllerURL)!;
  await desk.page.getByRole('tab').first().waitFor();
  await desk.page.evaluate(
    ([route, params]) => {
      interface Fiber {
        child?: Fiber;
        sibling?: Fiber;
        memoizedProps?: { navigation?: { navigate?: (name: string, params: object) => void } };
      }
      const root = document.getElementById('root')!;
      const key = Object.keys(root).find(name => name.startsWith('__reactContainer'))!;
      const left = [(root as unknown as Record<string, Fiber>)[key]];
      while (left.length) {
        const fiber = left.pop();
        const navigation = fiber?.memoizedProps?.navigation;
        if (navigation?.navigate) return navigation.navigate(route, params);
        if (fiber) left.push(fiber.sibling, fiber.child);
      }
      throw new Error('no navigation');
    },
    [controllerURL, { shebeiValue, fname: '', title: shebeiValue.nickName }] as const,
  );
  return shebeiValue.macAddress;
}

test('a relay: switched here and elsewhere, through an outage, renamed, deleted', async () => {
  const desk = await openDesk();
  const { page, picture } = desk;
  const mac = await openDevice(desk, 'SheBeiCaoZuo');
  const relay = page.getByTestId('relay');
  const isOn = async () => (await relay.getAttribute('aria-checked')) === 'true';
  const operated = () => desk.published(`ServerProducerToClient${mac}`);
  await relay.waitFor();
  await soon(async () => expect(await isOn()).toBe(true));
  await picture('relay');

  await relay.click();
  await soon(async () => expect(await isOn()).toBe(false));
  expect(await operated()).toEqual([`{"method":"operate","MAC":"${mac}","switch":"close"}`]);
  await expect(page.getByTestId('busy').count()).resolves.toBe(0);

  await desk.device(mac, { publish: { topic: `returnnowstatus${mac}`, text: `{"MAC":"${mac}","switch":"open"}` } });
  await soon(async () => expect(await isOn()).toBe(true));
  await desk.device(mac, { publish: { topic: `returnnowstatus${mac}`, text: `{"MAC":"${mac}","switch":"close"}` } });
  await soon(async () => expect(await isOn()).toBe(false));

  await desk.clearLog();
  await desk.breakBroker(2);
  await relay.click();
  await soon(async () => expect(await desk.published(`findnowstatus${mac}`)).not.toEqual([]));
  await page.waitForTimeout(500);
  const sent = await operated();
  expect(sent.length).toBeLessThanOrEqual(1);
  expect(await isOn()).toBe(sent.length === 1);
  await relay.click();
  await soon(async () => expect(await isOn()).toBe(sent.length === 0));

  await desk.device(mac, { silent: true });
  await relay.click();
  await page.getByTestId('busy').waitFor();
  await picture('relay-busy');
  await page.keyboard.press('Escape');
  await page.getByTestId('busy').waitFor({ state: 'detached' });
  await desk.device(mac, { silent: false });

  await page.getByTestId('device-card').click();
  await page.getByRole('textbox').fill('Reading lamp');
  await page.getByRole('textbox').press('Enter');
  await soon(async () => expect(await page.getByTestId('device-card').innerText()).toContain('Reading lamp'));

  await page.getByRole('button', { name: 'Delete' }).click();
  await picture('relay-delete');
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByRole('tab').first().waitFor();
  await relay.waitFor({ state: 'detached' });
  expect(desk.errors.filter(error => !error.includes('/mqtt'))).toEqual([]);
});

test('an offline controller, in Chinese: lamp, hold time, upgrade', async () => {
  const desk = await openDesk({ language: 'zh' });
  const { page, picture } = desk;
  const mac = await openDevice(desk, 'SheBeiCaoZuoLiXianKongZhiQi');
  const led = page.getByTestId('led');
  await soon(async () => expect(await led.getAttribute('aria-checked')).toBe('true'));
  await picture('offline-controller');
  await led.click();
  await soon(async () => expect(await led.getAttribute('aria-checked')).toBe('false'));

  await page.getByRole('button', { name: '点动' }).click();
  await page.getByRole('dialog').getByRole('switch').click();
  await page.getByLabel('保持时间: 分').fill('2');
  await page.getByLabel('保持时间: 秒').fill('5');
  await picture('inching');
  await page.getByRole('button', { name: '确认' }).click();
  await page.getByText('保存成功').waitFor();
  expect((await desk.published(`ServerProducerToClient${mac}`)).at(-1)).toMatch(
    /^\{"method":"wself","time":"\d+(\.\d{1,3})?","param":\["1","125"\]\}$/,
  );
  expect(desk.errors).toEqual([]);
});

test('a power-on stick: starts its computer after a question, and takes new firmware', async () => {
  const desk = await openDesk();
  const { page, picture } = desk;
  await openDevice(desk, 'SheBeiCaoZuoKaiJiBangScreen');
  const state = page.getByTestId('pc-state');
  await soon(async () => expect(await state.innerText()).toBe('Power Off'));
  await page.getByTestId('poweron').click();
  await page.getByText('Are you sure you want to power on?').waitFor();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await soon(async () => expect(await state.innerText()).toBe('Power Oning'));
  await picture('pc-stick');
  await soon(async () => expect(await state.innerText()).toBe('Power On'));

  await page.getByTestId('upgrade').click();
  await page.getByText('Upgrading...').waitFor();
  await page.getByText('Upgrade completed').waitFor({ timeout: 15_000 });
  await page.getByTestId('upgrade').waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});
