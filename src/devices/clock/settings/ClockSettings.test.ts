import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import {
  requestTexts,
  command,
  isOverlayShown,
  mocks,
  device,
  mac,
  afterOpening,
  openClockScreen,
  advanceTime,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  testSentTexts,
} from '../../../testing/clock';
import { mockBackEnd, takeToast } from '../../../testing/mocks';
import { rowTester } from '../../../testing/rowTester';
import { ClockSettings } from './ClockSettings';

setUpClockTests();

const openSettings = (more = {}) => openClockScreen(ClockSettings, { shebeiValue: device(more) });
const tapSetting = (id: string, what?: string | number) =>
  afterOpening(openSettings, screen => rowTester(screen).tap(id, what));

testOpenings([
  [
    'settings',
    openSettings,
    ['+returnisonline 0', '+returnupdate 0', '+PROWT 1', '+ClientProducerToServer 0', ...requestTexts('sysinfo')],
  ],
]);

testSentTexts([
  ['language', tapSetting('langue', 'English'), command('langue', 1)],
  ['hours', tapSetting('sw_24h', '12H'), command('sw_24h', 0)],
  ['unit', tapSetting('tm_unit', '℉'), command('tm_unit', 1)],
  ['sound', tapSetting('sw_sound'), command('sw_sound', 1)],
  ['backlight', tapSetting('bl', 73), command('bl', 73)],
  ['first app', tapSetting('app', 'Clock'), command('app', 6)],
  ['rest', tapSetting('sw_sleep'), command('sw_sleep', 1)],
  ['rest from', tapSetting('start_sleep', '23:00'), command('start_sleep', 10)],
  ['rest until', tapSetting('stop_sleep', '05:00'), command('stop_sleep', 5)],
]);

test.each<[unknown, string]>([
  [undefined, '-- none none -- 0 -- -- -- --'],
  [[0, 1, 1, 1, 73, 6, [1, 10, 12]], '中文 24H ℉ on 73 Clock on 23:00 12:00'],
  [[7, 2, 0, 2, 'x', 9, [1]], '中文 -- ℃ off 0 -- on -- --'],
])('shows the sysinfo %j', (param, expected) => {
  const rows = rowTester(openSettings());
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
])('an upgrade of a %s device holds the cover until the result %s', async (family, result, toast) => {
  const controllerURL = `SheBeiCaoZuoIndex${family}Screen`;
  const screen = openSettings({ controllerURL, guJianBanBen: 'V1.9', guJianDownLoadUrl: 'http://f/w' });
  mocks.broker.deliver(`returnisonline${mac}`, '{isOnLine:true,version:"V1.10"}');
  takeClockCalls();
  const { tap, line } = rowTester(screen);
  expect(line('firmware')).toBe('firmware=V1.9*');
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
  // It restarts with the new firmware, and can't take another yet.
  expect(line('firmware')).toBe(toast === ' Upgrade completed' ? 'firmware=Upgrading...' : 'firmware=V1.9*');
});

test('the cover falls silently, or at any message of any device', async () => {
  const screen = openSettings();
  await advanceTime(10_000);
  expect([isOverlayShown(screen), takeToast()]).toEqual([false, undefined]);
  rowTester(screen).tap('sw_sound');
  mocks.broker.deliver('elsewhere', '{{');
  expect(isOverlayShown(screen)).toBe(false);
});

test('a new name shows in its row, and a lost request is told of', async () => {
  const { answers } = mockBackEnd();
  const screen = openSettings();
  screen.binding.state.updateNickName = 'Desk';
  await screen.binding.xiuGaiNickName();
  const { line } = rowTester(screen);
  expect([line('name'), alerts.length]).toEqual(['Name=Clock>', 1]);
  answers['/api/userDevice/updateUserDeviceName'] = {};
  await screen.binding.xiuGaiNickName();
  expect(line('name')).toBe('Name=Desk>');
});
