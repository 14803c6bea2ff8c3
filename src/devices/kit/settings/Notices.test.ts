import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { globals } from '../../../shell/globals';
import { type BackEndRequest, takeToast } from '../../../testing/mocks';
import {
  confirmAlert,
  takeCalls,
  waitForAnswers,
  setUpThermostatSettingsTests,
} from '../../../testing/thermostatSettings';

const { mocks, open, deliver } = setUpThermostatSettingsTests();

const channels = ['wechatNotice', 'phoneNotice', 'smsNotice', 'emailNotice'];

test('each channel sends its own type numbers, and its switch shows the state in the back end', async () => {
  const { navigation, line, tap } = await open('thermostat');
  const { answers, requests } = mocks.backEnd;
  for (const id of ['notice', ...channels]) tap(id, 'icon');
  const commonParams = { sheBeiBusinessId: 'b1', title: 'Kiln', productBusinessId: 'p1' };
  expect(navigation.openedRoutes).toEqual([
    ['SheBeiCaoZuoNoticeItemsIndexScreen', { ...commonParams, type: '1' }],
    ...['4', '1', '2', '3'].map(type => ['SheBeiCaoZuoDianHuaGaoJingIndexScreen', { ...commonParams, type }]),
  ]);

  requests.length = 0;
  answers['/api/userDevice/updateNoticSwitch'] = { success: false, errorMsg: ['Please login again'] };
  for (const id of channels) {
    tap(id);
    // A second tap is ignored until the switch has changed.
    tap(id);
    await waitForAnswers();
  }
  expect(requests.map(({ query }) => String(new URLSearchParams(query)))).toEqual(
    ['1&value=1', '2&value=1', '3&value=0', '4&value=1'].map(part => `type=${part}&deviceBusinaessId=b1`),
  );
  expect([takeToast(), line('smsNotice'), navigation.openedRoutes.length]).toEqual([
    'Please login again',
    'SMS notification=on*',
    5,
  ]);

  answers['/api/userDevice/updateNoticSwitch'] = { successMsg: ['done'] };
  answers['/api/userDevice/getDeviceInfo'] = { result: null };
  tap('smsNotice');
  await waitForAnswers();
  expect([takeToast(), line('smsNotice')]).toEqual(['done', 'SMS notification=off*']);

  globals.curUserPhone = '+1-owner@example.com';
  expect([line('notice'), line('smsNotice')]).toEqual(['Notification=on', undefined]);
});

test('opens the receivers if a channel is switched on without any, but not for WeChat, which also notifies the owner', async () => {
  const { answers } = mocks.backEnd;
  answers['/api/userDevice/updateNoticSwitch'] = {};
  answers['/api/userDevice/queryPropertiesList'] = ({ query }: BackEndRequest) =>
    query.type === '1' ? [{ businessId: 'r1', propertiesValue: '13800138000' }] : [];
  const { navigation, tap } = await open('thermostat');
  const switchOn = async (channel: string) => {
    tap(channel);
    await waitForAnswers();
    return navigation.openedRoutes.splice(0).map(([, params]) => params);
  };
  expect(await switchOn('emailNotice')).toMatchObject([{ type: '3' }]);
  expect([await switchOn('phoneNotice'), await switchOn('wechatNotice'), await switchOn('smsNotice')]).toEqual([
    [],
    [],
    [],
  ]);
});

test("a tap on the notice row of page 03 changes the Wi-Fi module's notice flag", async () => {
  const { tap } = await open('page03');
  const switchNotice = () => {
    tap('notice', 'label');
    const question = alerts[0]!.message;
    confirmAlert();
    return [question, ...takeCalls()];
  };
  expect(switchNotice()).toEqual([
    'Are you sure you want to Open Wechat or Email notification?',
    'wifimodulewrite 1 {"method":"wechat","param":1}',
  ]);
  deliver('wifimodulereturn', '{"wechat":"1"}');
  deliver('wifimodulereturn', '{"UTC":8}');
  expect(switchNotice()).toEqual([
    'Are you sure you want to Close Wechat or Email notification?',
    'wifimodulewrite 1 {"method":"wechat","param":0}',
  ]);
});
