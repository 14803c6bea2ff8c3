import { expect, test, vi } from 'vitest';

import { http } from '../../../platform/network/http';
import { HttpError } from '../../../platform/network/httpError';
import * as networkSettings from '../../../platform/network/networkSettings';
import { wifi } from '../../../platform/network/wifi';
import { oneRequestAtATime } from '../../../platform/network/wifiRequest';
import { t } from '../../../shell/i18n';
import { toasted } from '../../../testing/desk';
import { alerted, categories, pass, refusal, registration, testAdding } from '../../../testing/adding';
import { FinishAdding } from './FinishAdding';
import { android, Hotspot, iphone } from './Hotspot';

const hotspot = 'RavidoriVuzered';
const accepted = '{"success":true,"result":{"mac":"A4:C1"}}';

/** `module` and `probe` are the texts of the answers, null for none; the rest is about the phone. */
type Odd = { joins?: boolean; joinTakes?: number; module?: string | null; probe?: string | null } & Record<
  string,
  unknown
>;

async function opened({ joins = true, joinTakes, module = accepted, probe = '', ...phone }: Odd = {}) {
  const desk = testAdding();
  Object.assign(desk.phone, phone);
  const began = Date.now();
  const steps: string[] = [];
  const note = async (step: string) => void steps.push(`${(Date.now() - began) / 1000} ${step}`);
  const system = oneRequestAtATime({
    async join() {
      await note('join');
      if (joinTakes) await new Promise(resolve => setTimeout(resolve, joinTakes));
      if (!joins) throw new Error('refused');
      desk.phone.ssid = hotspot;
    },
    bind: () => note('bind'),
    leave: () => note('leave'),
  });
  for (const name of ['join', 'bind', 'leave', 'forget'] as const)
    vi.spyOn(wifi, name).mockImplementation(system[name]);
  const web = { module, probe };
  vi.spyOn(http, 'request').mockImplementation(async ({ url }) => {
    const to = url.includes('/config?') ? 'module' : 'probe';
    await note(to);
    const text = web[to];
    if (text === null) throw new HttpError('network');
    return { status: 200, bytes: new Uint8Array(), text: () => text };
  });
  const params = { nickName: 'n', fenLeiNumber: 'c1', fenLeiRowData: categories[0] };
  const { screen } = await desk.open(Hotspot, params, desk.phone.system === 'iphone' ? iphone : android);
  return { ...desk, screen, state: screen.state, web, steps: () => steps.join(', ') };
}

test.each([
  ['a join is not followed by a bind', {}, '0 leave, 1.5 join, 2 module, 9 leave, 9 probe', 12],
  ['a late join cuts no exchange', { ssid: hotspot }, '0 leave, 1 bind, 1 module, 9 leave, 9 probe', 12],
  ['an iPhone binds nothing', { system: 'iphone' }, '0 join, 1 module, 9 probe', 10],
])('from the hotspot to the registration: %s', async (_, phone, expected, registersAt) => {
  const desk = await opened(phone);
  await pass(5000);
  desk.phone.ssid = 'Home';
  await pass(registersAt * 1000 - 5001);
  expect([desk.steps(), desk.registered()]).toEqual([expected, []]);
  await pass(1);
  expect(desk.registered()).toHaveLength(1);
  await pass(5000);
  expect([desk.state.chengGongMsg, desk.returnData.mock.calls]).toEqual(['Added', [[categories[0]]]]);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['four failures', { joins: false }, 15_000, 4],
  ['no attempt on an old Android', { system: 'oldAndroid' }, 0, 0],
  ['one failure on an iPhone', { joins: false, system: 'iphone' }, 0, 1],
])('the user joins by hand after %s', async (_, phone, after, joins) => {
  const desk = await opened(phone);
  await pass(Math.max(0, after - 1));
  expect(desk.state.ziDongHuaLianJie).toBe(after > 0);
  await pass(1);
  expect([desk.state.ziDongHuaLianJie, desk.steps().split('join').length - 1]).toEqual([false, joins]);
  desk.phone.ssid = hotspot;
  await pass(1000);
  expect(desk.state.qingQiuWanChengZhong).toBe(true);
});

// prettier-ignore
test.each([
  ['a refused permission', { permission: 'denied' }, []],
  ['a silent module', { module: null }, ['SC1000200', 'SC1000168']],
  ['a silent module on an iPhone', { module: null, system: 'iphone' }, ['SC1000168']],
  ['an answer without a result', { module: '{"success":true}' }, ['SC1000200', 'SC1000168']],
  ['a wrong password', { module: '{"success":false,"result":{"mac":"A4"}}' }, ['SC1000168']],
  ['an answer without a MAC', { module: '{"success":true,"result":{}}' }, ['SC1000168']],
  ['no internet', { probe: null }, ['{"reason":"network"}', 'SC1000168']],
])('%s registers nothing', async (_, odd, told) => {
  const desk = await opened(odd);
  await pass(5000);
  desk.phone.ssid = 'Home';
  await pass(200_000);
  expect([alerted(), desk.registered(), desk.state.lianJieWanCheng]).toEqual([told.map(key => t(key as never)), [], false]);
  expect(vi.getTimerCount()).toBe(0);
});

test('a hidden name counts as the hotspot; after the time-out the flow goes on, to a refusal', async () => {
  const desk = await opened({ system: 'iphone', probe: null });
  desk.backEnd.answers[registration] = refusal;
  await pass(1000);
  desk.phone.ssid = '<unknown ssid>';
  await pass(60_000);
  expect(toasted()).toBe(t('TIANJIA提示断开'));
  await pass(130_000);
  desk.phone.ssid = 'Home';
  await pass(5000);
  desk.web.probe = '';
  await pass(2000);
  expect(desk.steps()).toBe('0 join, 1 module, 195 probe, 196 probe, 197 probe');
  expect([alerted(), toasted()]).toEqual([[t('SC1000168')], refusal.errorMsg[0]]);
  expect([desk.state.lianJieWanCheng, desk.returnData.mock.calls.length]).toEqual([false, 1]);
});

test('the home network’s password goes to the module’s own hotspot alone, also at the next tap', async () => {
  const desk = await opened({ ssid: hotspot });
  desk.backEnd.answers[registration] = refusal;
  await pass(5000);
  desk.phone.ssid = 'Guests';
  await pass(200_000);
  const settings = vi.spyOn(networkSettings, 'openNetworkSettings').mockReturnValue();
  const exchanges = () => desk.steps().split('module').length - 1;
  desk.screen.pressButton();
  await pass(1000);
  expect([exchanges(), desk.state.isLianJie, settings.mock.calls.length]).toEqual([1, false, 1]);
  desk.phone.ssid = hotspot;
  await pass(1000);
  expect(exchanges()).toBe(2);
});

test('a module that has taken the network is registered once the phone is home, whatever was tapped meanwhile', async () => {
  const desk = await opened({ ssid: hotspot });
  await pass(5000);
  desk.phone.ssid = null;
  await pass(200_000);
  vi.spyOn(networkSettings, 'openNetworkSettings').mockReturnValue();
  desk.screen.pressButton();
  await pass(5000);
  desk.phone.ssid = 'Home';
  await pass(10_000);
  expect([desk.registered().length, desk.state.lianJieWanCheng, vi.getTimerCount()]).toEqual([1, true, 0]);
});

test.each([1000, 2500, 7000, 10_000])('leaving after %i ms leaves nothing behind', async ms => {
  const desk = await opened();
  setTimeout(() => (desk.phone.ssid = 'Home'), Math.min(ms, 5000));
  await pass(ms);
  desk.screen.end();
  expect(vi.getTimerCount()).toBe(0);
  await pass(10_000);
  expect([desk.steps().split(', ').at(-1), desk.registered()]).toEqual([`${ms / 1000} leave`, []]);
});

test.each([true, false])('an iPhone forgets the hotspot when its join ends after leaving; joined: %s', async joins => {
  const desk = await opened({ system: 'iphone', joins, joinTakes: 3000 });
  desk.screen.end();
  await pass(3000);
  expect(desk.steps()).toBe('0 join, 0 leave, 3 leave');
});

test.each([
  ['', 'Home', 'Make sure you are paired'],
  ['A4', null, 'Failed to get current WIFI network name'],
  ['A4', 'home', 'wifi不匹配'],
])('the last page registers only with a MAC and on the same network: %s %s', async (macAddress, ssid, told) => {
  const desk = testAdding();
  desk.phone.ssid = ssid;
  await (await desk.open(FinishAdding, { macAddress })).screen.saveSheBei();
  expect([toasted(), desk.registered()]).toEqual([told, []]);
});
