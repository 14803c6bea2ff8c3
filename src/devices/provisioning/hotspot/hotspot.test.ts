import { expect, test, vi } from 'vitest';

import { http } from '../../../platform/network/http';
import { appUnfocused } from '../../../platform/appState';
import { HttpError } from '../../../platform/network/HttpError';
import * as networkSettings from '../../../platform/network/openNetworkSettings';
import { wifi } from '../../../platform/network/wifi';
import { coordinateWifiRequests } from '../../../platform/network/coordinateWifiRequests';
import { alerts, answerAlert } from '../../../shell/alerts';
import { setLanguage, t } from '../../../shell/i18n';
import { takeToast } from '../../../testing/mocks';
import {
  alertMessages,
  categories,
  signInExpired,
  registrationPath,
  setUpProvisioningTest,
} from '../../../testing/provisioning';
import { advanceTime } from '../../../testing/time';
import { FinishAdding } from './FinishAdding';
import { androidFlow, countdownSeconds, HotspotSetup, iphoneFlow } from './HotspotSetup';

const hotspot = 'RavidoriVuzered';
const accepted = '{"success":true,"result":{"mac":"A4:C1"}}';

/**
 * `module` and `probe` are the responses of the module and of the internet check, or `null` for no response. All other
 * fields describe the phone.
 */
type Conditions = { joins?: boolean; joinDuration?: number; module?: string | null; probe?: string | null } & Record<
  string,
  unknown
>;

async function openHotspot({ joins = true, joinDuration, module = accepted, probe = '', ...phone }: Conditions = {}) {
  const mocks = setUpProvisioningTest();
  Object.assign(mocks.phone, phone);
  const startedAt = Date.now();
  const steps: string[] = [];
  const recordStep = async (step: string) => void steps.push(`${(Date.now() - startedAt) / 1000} ${step}`);
  const system = coordinateWifiRequests({
    async join() {
      await recordStep('join');
      if (joinDuration) await new Promise(resolve => setTimeout(resolve, joinDuration));
      if (!joins) throw new Error('refused');
      mocks.phone.ssid = hotspot;
    },
    bindToWifi: () => recordStep('bind'),
    leave: () => recordStep('leave'),
  });
  for (const name of ['join', 'bindToWifi', 'leave', 'leaveUnlessBound', 'leaveUnlessRequested'] as const)
    vi.spyOn(wifi, name).mockImplementation(system[name]);
  const answers = { module, probe };
  vi.spyOn(http, 'request').mockImplementation(async ({ url }) => {
    const target = url.includes('/config?') ? 'module' : 'probe';
    await recordStep(target);
    const text = answers[target];
    if (text === null) throw new HttpError('network');
    return { status: 200, bytes: new Uint8Array(), text: () => text };
  });
  const returnToWifiForm = vi.fn<() => void>();
  const params = { nickName: 'n', fenLeiNumber: 'c1', fenLeiRowData: categories[0], returnToWifiForm };
  const opened = await mocks.open(HotspotSetup, params, mocks.phone.system === 'iphone' ? iphoneFlow : androidFlow);
  return {
    ...mocks,
    ...opened,
    returnToWifiForm,
    state: opened.screen.state,
    answers,
    steps: () => steps.join(', '),
  };
}

test.each([
  ['does not bind to a network that it has joined', {}, '0 leave, 1.5 join, 2 module, 2 leave, 9 probe', 12],
  [
    'does not join while it exchanges data with the module',
    { ssid: hotspot },
    '0 leave, 1 bind, 1 module, 1 leave, 9 probe',
    12,
  ],
  ['does not bind on an iPhone', { system: 'iphone' }, '0 join, 1 module, 9 probe', 10],
])('registers the module after the phone has left the hotspot; %s', async (_, phone, expected, registersAt) => {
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
  ['four failed attempts', { joins: false }, 15_000, 4],
  ['no attempt on an old Android', { system: 'oldAndroid' }, 0, 0],
  ['one failed attempt on an iPhone', { joins: false, system: 'iphone' }, 0, 1],
])('shows how to join manually after %s', async (_, phone, after, joins) => {
  const mocks = await openHotspot(phone);
  await advanceTime(Math.max(0, after - 1));
  expect(mocks.state.ziDongHuaLianJie).toBe(after > 0);
  await advanceTime(1);
  expect([mocks.state.ziDongHuaLianJie, mocks.steps().split('join').length - 1]).toEqual([false, joins]);
  mocks.phone.ssid = hotspot;
  await advanceTime(1000);
  expect(mocks.state.qingQiuWanChengZhong).toBe(true);
});

test.each(['en', 'zh'] as const)('the steps for joining manually name the button as it is; language: %s', language => {
  setLanguage(language);
  expect(t('TIANJIA兼容连接')).toContain(t('TIANJIA连接热点'));
});

// prettier-ignore
test.each([
  ['a module that does not respond', { module: null }, ['SC1000200', 'SC1000168']],
  ['a module that does not respond to an iPhone', { module: null, system: 'iphone' }, ['SC1000168']],
  ['a response without a result', { module: '{"success":true}' }, ['SC1000200', 'SC1000168']],
  ['a response without a MAC', { module: '{"success":true,"result":{}}' }, ['SC1000177']],
  ['a network without internet access', { probe: null }, ['SC1000168']],
])('registers nothing after %s', async (_, conditions, expectedKeys) => {
  const mocks = await openHotspot(conditions);
  await advanceTime(5000);
  mocks.phone.ssid = 'Home';
  await advanceTime(200_000);
  expect([alertMessages(), mocks.registrationTexts(), mocks.state.lianJieWanCheng]).toEqual([expectedKeys.map(key => t(key as never)), [], false]);
  // Not "Switching Wi-Fi".
  expect(mocks.state.ziDongHuaLianJie).toBe(false);
  mocks.screen.unmount();
  expect(vi.getTimerCount()).toBe(0);
});

test.each(['android', 'iphone'])(
  'after a wrong password on %s, an alert says so, and its button leads back to the Wi-Fi form',
  async system => {
    const mocks = await openHotspot({ system, module: '{"success":false,"result":{"mac":"A4"}}' });
    await advanceTime(200_000);
    expect([alertMessages(), mocks.registrationTexts()]).toEqual([[t('SC1000179')], []]);
    answerAlert(alerts[0]?.buttons[0]);
    expect([mocks.returnToWifiForm.mock.calls.length, mocks.navigation.closeCount]).toEqual([1, 1]);
  },
);

test('repeats the internet check and the registration until there is a response', async () => {
  const mocks = await openHotspot({ ssid: hotspot, probe: null });
  delete mocks.backEnd.answers[registrationPath];
  await advanceTime(5000);
  mocks.phone.ssid = 'Home';
  await advanceTime(10_000);
  mocks.answers.probe = '';
  await advanceTime(10_000);
  expect(mocks.registrationTexts().length).toBeGreaterThan(1);
  mocks.backEnd.answers[registrationPath] = {};
  await advanceTime(10_000);
  expect([mocks.state.lianJieWanCheng, alertMessages(), vi.getTimerCount()]).toEqual([true, [], 0]);
});

test('does not flood the back end with lost registrations while the app is in the background', async () => {
  const mocks = await openHotspot({ ssid: hotspot });
  delete mocks.backEnd.answers[registrationPath];
  vi.spyOn(http, 'request').mockImplementation(async () => {
    await new Promise(resolve => setTimeout(resolve, 50));
    return { status: 200, bytes: new Uint8Array(), text: () => accepted };
  });
  await advanceTime(2000);
  mocks.phone.ssid = 'Home';
  appUnfocused.set(true);
  await advanceTime(14_000);
  appUnfocused.set(false);
  expect(mocks.registrationTexts().length).toBeLessThan(12);
  expect(mocks.registrationTexts().length).toBeGreaterThan(1);
});

test('sends the registration after the timeout if the phone stays on the hotspot, or its network has no internet access', async () => {
  const mocks = await openHotspot({ system: 'iphone', probe: null });
  mocks.backEnd.answers[registrationPath] = signInExpired;
  await advanceTime(61_000);
  expect(takeToast()).toBe(t('TIANJIA提示断开'));
  await advanceTime(130_000);
  mocks.phone.ssid = 'Home';
  await advanceTime(5000);
  mocks.answers.probe = '';
  await advanceTime(2000);
  expect(mocks.steps()).toBe('0 join, 1 module, 195 probe, 196 probe, 197 probe');
  expect(alertMessages()).toEqual([t('SC1000168'), signInExpired.errorMsg[0]]);
  expect([mocks.state.lianJieWanCheng, mocks.returnData.mock.calls.length]).toEqual([false, 1]);
});

test('registers the module if the phone hides the name of its network for ten seconds, but not while it changes networks', async () => {
  const mocks = await openHotspot({ system: 'iphone' });
  await advanceTime(1000);
  for (const ssid of ['<unknown ssid>', hotspot, null]) {
    mocks.phone.ssid = ssid;
    await advanceTime(9000);
  }
  expect(mocks.steps()).toBe('0 join, 1 module');
  await advanceTime(5000);
  expect([mocks.steps(), mocks.state.lianJieWanCheng]).toEqual(['0 join, 1 module, 32 probe', true]);
});

test('while an iPhone asks whether the app may use the local network, sends the settings again, but only on the hotspot', async () => {
  const mocks = await openHotspot({ system: 'iphone', module: null });
  await advanceTime(1000);
  appUnfocused.set(true);
  await advanceTime(20_000);
  const countExchanges = () => mocks.steps().split('module').length - 1;
  expect([countExchanges(), mocks.state.ziDongHuaLianJie]).toEqual([11, true]);
  mocks.phone.ssid = 'Guests';
  await advanceTime(10_000);
  mocks.phone.ssid = hotspot;
  mocks.answers.module = accepted;
  appUnfocused.set(false);
  expect(countExchanges()).toBe(11);
  await advanceTime(2000);
  expect([countExchanges(), mocks.state.qingQiuWanChengZhong, mocks.state.time]).toEqual([12, true, 148]);
  expect(alertMessages()).toEqual([]);
});

test.each([0, 1])(
  'ignores the failure of one of two requests to the module if request %i succeeds',
  async succeeding => {
    const mocks = await openHotspot({ system: 'oldAndroid' });
    let count = 0;
    vi.spyOn(http, 'request').mockImplementation(async () => {
      const succeeds = count++ === succeeding;
      await new Promise(resolve => setTimeout(resolve, succeeds ? 1000 : 3000));
      if (!succeeds) throw new HttpError('network');
      return { status: 200, bytes: new Uint8Array(), text: () => accepted };
    });
    mocks.phone.ssid = hotspot;
    await advanceTime(1000);
    mocks.screen.continueOrOpenSettings();
    await advanceTime(5000);
    expect([count, mocks.state.qingQiuWanChengZhong, alertMessages()]).toEqual([2, true, []]);
  },
);

test('sends the password only while the phone is on the module’s hotspot, also when the user taps the button again', async () => {
  const mocks = await openHotspot({ ssid: hotspot });
  mocks.backEnd.answers[registrationPath] = signInExpired;
  await advanceTime(5000);
  mocks.phone.ssid = 'Guests';
  await advanceTime(200_000);
  const settings = vi.spyOn(networkSettings, 'openNetworkSettings').mockReturnValue();
  const countExchanges = () => mocks.steps().split('module').length - 1;
  mocks.screen.continueOrOpenSettings();
  await advanceTime(1000);
  expect([countExchanges(), mocks.state.isLianJie, settings.mock.calls.length]).toEqual([1, false, 1]);
  mocks.phone.ssid = hotspot;
  await advanceTime(1000);
  expect([countExchanges(), mocks.state.time]).toEqual([2, countdownSeconds]);
});

test('registers a module that has accepted the settings, even if the user taps the button after the timeout', async () => {
  const mocks = await openHotspot({ ssid: hotspot, probe: null });
  await advanceTime(5000);
  mocks.phone.ssid = null;
  await advanceTime(200_000);
  vi.spyOn(networkSettings, 'openNetworkSettings').mockReturnValue();
  mocks.screen.continueOrOpenSettings();
  await advanceTime(5000);
  mocks.phone.ssid = 'Home';
  mocks.answers.probe = '';
  await advanceTime(10_000);
  expect([mocks.registrationTexts().length, mocks.state.lianJieWanCheng, vi.getTimerCount()]).toEqual([1, true, 0]);
});

test.each([1000, 2500, 7000, 10_000])(
  'closing the screen after %i ms leaves the hotspot and stops all timers',
  async ms => {
    const mocks = await openHotspot();
    setTimeout(() => (mocks.phone.ssid = 'Home'), Math.min(ms, 5000));
    await advanceTime(ms);
    mocks.screen.unmount();
    expect(vi.getTimerCount()).toBe(0);
    await advanceTime(10_000);
    expect([mocks.steps().split(', ').at(-1), mocks.registrationTexts()]).toEqual([`${ms / 1000} leave`, []]);
  },
);

test.each([true, false])(
  'removes the hotspot from an iPhone if its join ends after the screen has closed; success: %s',
  async joins => {
    const mocks = await openHotspot({ system: 'iphone', joins, joinDuration: 3000 });
    mocks.screen.unmount();
    await advanceTime(3000);
    expect(mocks.steps()).toBe('0 join, 0 leave, 3 leave');
  },
);

test('on an iPhone, stays on the hotspot if the user goes back and starts again during the join', async () => {
  const mocks = await openHotspot({ system: 'iphone', joinDuration: 3000, module: null });
  await advanceTime(1000);
  mocks.screen.unmount();
  await advanceTime(1000);
  await mocks.open(HotspotSetup, {}, iphoneFlow);
  await advanceTime(3000);
  expect(mocks.steps()).toBe('0 join, 1 leave, 2 join, 3 module, 5 module');
});

test.each([
  [{ success: false }, 'Operation failed'],
  [undefined, 'No answer has come. It is not known whether this was done.'],
])('FinishAdding says why the registration has failed: %j', async (answer, expectedToast) => {
  const mocks = setUpProvisioningTest();
  mocks.backEnd.answers[registrationPath] = () => answer;
  const { screen, navigation } = await mocks.open(FinishAdding, { macAddress: 'A4' });
  await screen.saveSheBei();
  expect([takeToast(), navigation.closeCount]).toEqual([expectedToast, 0]);
});

test.each([
  ['', 'Home', 'Make sure you are paired'],
  ['A4', null, 'Failed to get current WIFI network name'],
  ['A4', 'home', 'wifi不匹配'],
])(
  'FinishAdding needs a MAC and the same network, not MAC "%s" on network "%s"',
  async (macAddress, ssid, expectedToast) => {
    const mocks = setUpProvisioningTest();
    mocks.phone.ssid = ssid;
    await (await mocks.open(FinishAdding, { macAddress })).screen.saveSheBei();
    expect([takeToast(), mocks.registrationTexts()]).toEqual([expectedToast, []]);
  },
);
