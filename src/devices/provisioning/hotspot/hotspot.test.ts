import { expect, test, vi } from 'vitest';

import { http } from '../../../platform/network/http';
import { HttpError } from '../../../platform/network/HttpError';
import * as networkSettings from '../../../platform/network/openNetworkSettings';
import { wifi } from '../../../platform/network/wifi';
import { oneRequestAtATime } from '../../../platform/network/oneRequestAtATime';
import { t } from '../../../shell/i18n';
import { takeToast } from '../../../testing/mocks';
import {
  alertMessages,
  categories,
  advanceTime,
  signInExpired,
  registration,
  setUpAddingTest,
} from '../../../testing/adding';
import { FinishAdding } from './FinishAdding';
import { android, Hotspot, iphone } from './Hotspot';

const hotspot = 'RavidoriVuzered';
const accepted = '{"success":true,"result":{"mac":"A4:C1"}}';

/** `module` and `probe` are the texts of the answers, null for none; the rest is about the phone. */
type Conditions = { joins?: boolean; joinTakes?: number; module?: string | null; probe?: string | null } & Record<
  string,
  unknown
>;

async function openHotspot({ joins = true, joinTakes, module = accepted, probe = '', ...phone }: Conditions = {}) {
  const mocks = setUpAddingTest();
  Object.assign(mocks.phone, phone);
  const startedAt = Date.now();
  const steps: string[] = [];
  const recordStep = async (step: string) => void steps.push(`${(Date.now() - startedAt) / 1000} ${step}`);
  const system = oneRequestAtATime({
    async join() {
      await recordStep('join');
      if (joinTakes) await new Promise(resolve => setTimeout(resolve, joinTakes));
      if (!joins) throw new Error('refused');
      mocks.phone.ssid = hotspot;
    },
    bind: () => recordStep('bind'),
    leave: () => recordStep('leave'),
  });
  for (const name of ['join', 'bind', 'leave', 'forget'] as const)
    vi.spyOn(wifi, name).mockImplementation(system[name]);
  const answers = { module, probe };
  vi.spyOn(http, 'request').mockImplementation(async ({ url }) => {
    const target = url.includes('/config?') ? 'module' : 'probe';
    await recordStep(target);
    const text = answers[target];
    if (text === null) throw new HttpError('network');
    return { status: 200, bytes: new Uint8Array(), text: () => text };
  });
  const params = { nickName: 'n', fenLeiNumber: 'c1', fenLeiRowData: categories[0] };
  const { screen } = await mocks.open(Hotspot, params, mocks.phone.system === 'iphone' ? iphone : android);
  return { ...mocks, screen, state: screen.state, answers, steps: () => steps.join(', ') };
}

test.each([
  ['a join is not followed by a bind', {}, '0 leave, 1.5 join, 2 module, 9 leave, 9 probe', 12],
  ['a late join cuts no exchange', { ssid: hotspot }, '0 leave, 1 bind, 1 module, 9 leave, 9 probe', 12],
  ['an iPhone binds nothing', { system: 'iphone' }, '0 join, 1 module, 9 probe', 10],
])('from the hotspot to the registration: %s', async (_, phone, expected, registersAt) => {
  const mocks = await openHotspot(phone);
  await advanceTime(5000);
  mocks.phone.ssid = 'Home';
  await advanceTime(registersAt * 1000 - 5001);
  expect([mocks.steps(), mocks.registrationTexts()]).toEqual([expected, []]);
  await advanceTime(1);
  expect(mocks.registrationTexts()).toHaveLength(1);
  await advanceTime(5000);
  expect([mocks.state.chengGongMsg, mocks.returnData.mock.calls]).toEqual(['Added', [[categories[0]]]]);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['four failures', { joins: false }, 15_000, 4],
  ['no attempt on an old Android', { system: 'oldAndroid' }, 0, 0],
  ['one failure on an iPhone', { joins: false, system: 'iphone' }, 0, 1],
])('the user joins by hand after %s', async (_, phone, after, joins) => {
  const mocks = await openHotspot(phone);
  await advanceTime(Math.max(0, after - 1));
  expect(mocks.state.ziDongHuaLianJie).toBe(after > 0);
  await advanceTime(1);
  expect([mocks.state.ziDongHuaLianJie, mocks.steps().split('join').length - 1]).toEqual([false, joins]);
  mocks.phone.ssid = hotspot;
  await advanceTime(1000);
  expect(mocks.state.qingQiuWanChengZhong).toBe(true);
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
])('%s registers nothing', async (_, conditions, expectedKeys) => {
  const mocks = await openHotspot(conditions);
  await advanceTime(5000);
  mocks.phone.ssid = 'Home';
  await advanceTime(200_000);
  expect([alertMessages(), mocks.registrationTexts(), mocks.state.lianJieWanCheng]).toEqual([expectedKeys.map(key => t(key as never)), [], false]);
  expect(vi.getTimerCount()).toBe(0);
});

test('a hidden name counts as the hotspot; after the time-out the flow goes on, to a refusal', async () => {
  const mocks = await openHotspot({ system: 'iphone', probe: null });
  mocks.backEnd.answers[registration] = signInExpired;
  await advanceTime(1000);
  mocks.phone.ssid = '<unknown ssid>';
  await advanceTime(60_000);
  expect(takeToast()).toBe(t('TIANJIA提示断开'));
  await advanceTime(130_000);
  mocks.phone.ssid = 'Home';
  await advanceTime(5000);
  mocks.answers.probe = '';
  await advanceTime(2000);
  expect(mocks.steps()).toBe('0 join, 1 module, 195 probe, 196 probe, 197 probe');
  expect([alertMessages(), takeToast()]).toEqual([[t('SC1000168')], signInExpired.errorMsg[0]]);
  expect([mocks.state.lianJieWanCheng, mocks.returnData.mock.calls.length]).toEqual([false, 1]);
});

test('the home network’s password goes to the module’s own hotspot alone, also at the next tap', async () => {
  const mocks = await openHotspot({ ssid: hotspot });
  mocks.backEnd.answers[registration] = signInExpired;
  await advanceTime(5000);
  mocks.phone.ssid = 'Guests';
  await advanceTime(200_000);
  const settings = vi.spyOn(networkSettings, 'openNetworkSettings').mockReturnValue();
  const countExchanges = () => mocks.steps().split('module').length - 1;
  mocks.screen.onButtonPress();
  await advanceTime(1000);
  expect([countExchanges(), mocks.state.isLianJie, settings.mock.calls.length]).toEqual([1, false, 1]);
  mocks.phone.ssid = hotspot;
  await advanceTime(1000);
  expect(countExchanges()).toBe(2);
});

test('a module that has taken the network is registered once the phone is home, whatever was tapped meanwhile', async () => {
  const mocks = await openHotspot({ ssid: hotspot });
  await advanceTime(5000);
  mocks.phone.ssid = null;
  await advanceTime(200_000);
  vi.spyOn(networkSettings, 'openNetworkSettings').mockReturnValue();
  mocks.screen.onButtonPress();
  await advanceTime(5000);
  mocks.phone.ssid = 'Home';
  await advanceTime(10_000);
  expect([mocks.registrationTexts().length, mocks.state.lianJieWanCheng, vi.getTimerCount()]).toEqual([1, true, 0]);
});

test.each([1000, 2500, 7000, 10_000])('leaving after %i ms leaves nothing behind', async ms => {
  const mocks = await openHotspot();
  setTimeout(() => (mocks.phone.ssid = 'Home'), Math.min(ms, 5000));
  await advanceTime(ms);
  mocks.screen.unmount();
  expect(vi.getTimerCount()).toBe(0);
  await advanceTime(10_000);
  expect([mocks.steps().split(', ').at(-1), mocks.registrationTexts()]).toEqual([`${ms / 1000} leave`, []]);
});

test.each([true, false])('an iPhone forgets the hotspot when its join ends after leaving; joined: %s', async joins => {
  const mocks = await openHotspot({ system: 'iphone', joins, joinTakes: 3000 });
  mocks.screen.unmount();
  await advanceTime(3000);
  expect(mocks.steps()).toBe('0 join, 0 leave, 3 leave');
});

test.each([
  ['', 'Home', 'Make sure you are paired'],
  ['A4', null, 'Failed to get current WIFI network name'],
  ['A4', 'home', 'wifi不匹配'],
])(
  'the last page registers only with a MAC and on the same network: %s %s',
  async (macAddress, ssid, expectedToast) => {
    const mocks = setUpAddingTest();
    mocks.phone.ssid = ssid;
    await (await mocks.open(FinishAdding, { macAddress })).screen.saveSheBei();
    expect([takeToast(), mocks.registrationTexts()]).toEqual([expectedToast, []]);
  },
);
