import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import {
  queryTexts,
  commandText,
  isOverlayShown,
  mocks,
  createDevice,
  mac,
  afterOpening,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpeningCalls,
  testSentTexts,
} from '../../../testing/clock';
import { mockBackEnd, takeToast, discardBrokerCalls } from '../../../testing/mocks';
import { createRowTester } from '../../../testing/createRowTester';
import { advanceTime } from '../../../testing/time';
import { ClockSettings } from './ClockSettings';

setUpClockTests();

const openSettings = (more = {}) => openClockScreen(ClockSettings, { shebeiValue: createDevice(more) });
const tapSetting = (id: string, what?: string | number) =>
  afterOpening(openSettings, screen => createRowTester(screen).tap(id, what));

testOpeningCalls([
  [
    'the settings',
    openSettings,
    ['+returnisonline 0', '+returnupdate 0', '+PROWT 1', '+ClientProducerToServer 0', ...queryTexts('sysinfo')],
  ],
]);

testSentTexts([
  ['selecting the language', tapSetting('langue', 'English'), commandText('langue', 1)],
  ['selecting the 12-hour clock', tapSetting('sw_24h', '12H'), commandText('sw_24h', 0)],
  ['selecting the unit', tapSetting('tm_unit', '℉'), commandText('tm_unit', 1)],
  ['turning on the sound', tapSetting('sw_sound'), commandText('sw_sound', 1)],
  ['changing the backlight', tapSetting('bl', 73), commandText('bl', 73)],
  ['selecting the startup app', tapSetting('app', 'Clock'), commandText('app', 6)],
  ['turning on the automatic screen-off', tapSetting('sw_sleep'), commandText('sw_sleep', 1)],
  ['selecting when the screen turns off', tapSetting('start_sleep', '23:00'), commandText('start_sleep', 10)],
  ['selecting when the screen turns on again', tapSetting('stop_sleep', '05:00'), commandText('stop_sleep', 5)],
]);

test.each<[unknown, string]>([
  [undefined, '-- none none -- 0 -- -- -- --'],
  [[0, 1, 1, 1, 73, 6, [1, 10, 12]], '中文 24H ℉ on 73 Clock on 23:00 12:00'],
  [[7, 2, 0, 2, 'x', 9, [1]], '中文 -- ℃ off 0 -- on -- --'],
])('shows the reported settings %j', (param, expected) => {
  const rows = createRowTester(openSettings());
  sendReport('sysinfo', param);
  const values = rows.lines().flatMap(line => line.split('=').slice(1));
  expect(values.slice(3).join(' ')).toBe(expected);
});

test.each([
  ['Weather', '{update:"0"}', ' Upgrade completed'],
  ['Weather', '{update:2}', 'upgrade fails, error code: 2'],
  ['Weather', '', 'Operation timeout'],
  ['DianYuan02', '{update:2}', ' Upgrade completed'],
  ['DianYuan02', '{update:5}', 'upgrade fails, error code: 5'],
])('shows the overlay during the upgrade of a %s device until it reports %s', async (family, result, toast) => {
  const controllerURL = `SheBeiCaoZuoIndex${family}Screen`;
  const screen = openSettings({ controllerURL, guJianBanBen: 'V1.10', guJianDownLoadUrl: 'http://f/w' });
  mocks.broker.deliver(`returnisonline${mac}`, '{isOnLine:true,version:"V1.9"}');
  discardBrokerCalls();
  const { tap, line } = createRowTester(screen);
  expect(line('firmware')).toBe('firmware=V1.10*');
  tap('firmware', 'icon');
  expect(takeClockCalls()).toEqual([
    `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://f/w"}`,
  ]);
  expect(line('firmware')).toBe('firmware=Upgrading...');
  await advanceTime(179_000);
  expect(isOverlayShown(screen)).toBe(true);
  if (result) mocks.broker.deliver(`returnupdate${mac}`, result);
  else await advanceTime(1000);
  expect([takeToast(), isOverlayShown(screen)]).toEqual([toast, false]);
  // After a success, the clock restarts, so the user can't start another upgrade yet.
  expect(line('firmware')).toBe(toast === ' Upgrade completed' ? 'firmware=Upgrading...' : 'firmware=V1.10*');
});

test('hides the overlay after a timeout without a toast, or at any message from any device', async () => {
  const screen = openSettings();
  await advanceTime(10_000);
  expect([isOverlayShown(screen), takeToast()]).toEqual([false, undefined]);
  createRowTester(screen).tap('sw_sound');
  mocks.broker.deliver('elsewhere', '{{');
  expect(isOverlayShown(screen)).toBe(false);
});

test('shows the new name, and an alert if the request is lost', async () => {
  const { answers } = mockBackEnd();
  const screen = openSettings();
  screen.binding.state.updateNickName = 'Desk';
  await screen.binding.xiuGaiNickName();
  const { line } = createRowTester(screen);
  expect([line('name'), alerts.length]).toEqual(['Name=Clock>', 1]);
  answers['/api/userDevice/updateUserDeviceName'] = {};
  await screen.binding.xiuGaiNickName();
  expect(line('name')).toBe('Name=Desk>');
});
