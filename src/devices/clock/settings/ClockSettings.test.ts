import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import {
  asked,
  command,
  covered,
  desk,
  device,
  mac,
  on,
  open,
  pass,
  says,
  steps,
  testClock,
  testOpenings,
  testTexts,
} from '../../../testing/clock';
import { testBackEnd, toasted } from '../../../testing/desk';
import { testRows } from '../../../testing/rows';
import { ClockSettings } from './ClockSettings';

testClock();

const config = (more = {}) => open(ClockSettings, { shebeiValue: device(more) });
const setting = (id: string, what?: string | number) => on(config, screen => testRows(screen).tap(id, what));

testOpenings([
  [
    'settings',
    config,
    ['+returnisonline 0', '+returnupdate 0', '+PROWT 1', '+ClientProducerToServer 0', ...asked('sysinfo')],
  ],
]);

testTexts([
  ['language', setting('langue', 'English'), command('langue', 1)],
  ['hours', setting('sw_24h', '12H'), command('sw_24h', 0)],
  ['unit', setting('tm_unit', '℉'), command('tm_unit', 1)],
  ['sound', setting('sw_sound'), command('sw_sound', 1)],
  ['backlight', setting('bl', 73), command('bl', 73)],
  ['first app', setting('app', 'Clock'), command('app', 6)],
  ['rest', setting('sw_sleep'), command('sw_sleep', 1)],
  ['rest from', setting('start_sleep', '23:00'), command('start_sleep', 10)],
  ['rest until', setting('stop_sleep', '05:00'), command('stop_sleep', 5)],
]);

test.each<[unknown, string]>([
  [undefined, '-- none none -- 0 -- -- -- --'],
  [[0, 1, 1, 1, 73, 6, [1, 10, 12]], '中文 24H ℉ on 73 Clock on 23:00 12:00'],
  [[7, 2, 0, 2, 'x', 9, [1]], '中文 -- ℃ off 0 -- on -- --'],
])('shows the sysinfo %j', (param, expected) => {
  const rows = testRows(config());
  says('sysinfo', param);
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
  const screen = config({ controllerURL, guJianBanBen: 'V1.9', guJianDownLoadUrl: 'http://f/w' });
  desk.broker.say(`returnisonline${mac}`, '{isOnLine:true,version:"V1.10"}');
  steps();
  const { tap, line } = testRows(screen);
  expect(line('firmware')).toBe('firmware=V1.9*');
  tap('firmware', 'icon');
  expect(steps()).toEqual([`ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://f/w"}`]);
  expect(line('firmware')).toBe('firmware=Upgrading...');
  await pass(179_000);
  expect(covered(screen)).toBe(true);
  if (result) desk.broker.say(`returnupdate${mac}`, result);
  else await pass(1000);
  expect([toasted(), covered(screen)]).toEqual([toast, false]);
  // It restarts with the new firmware, and can't take another yet.
  expect(line('firmware')).toBe(toast === ' Upgrade completed' ? 'firmware=Upgrading...' : 'firmware=V1.9*');
});

test('the cover falls silently, or at any message of any device', async () => {
  const screen = config();
  await pass(10_000);
  expect([covered(screen), toasted()]).toEqual([false, undefined]);
  testRows(screen).tap('sw_sound');
  desk.broker.say('elsewhere', '{{');
  expect(covered(screen)).toBe(false);
});

test('a new name shows in its row, and a lost request is told of', async () => {
  const { answers } = testBackEnd();
  const screen = config();
  screen.binding.state.updateNickName = 'Desk';
  await screen.binding.xiuGaiNickName();
  const { line } = testRows(screen);
  expect([line('name'), alerts.length]).toEqual(['Name=Clock>', 1]);
  answers['/api/userDevice/updateUserDeviceName'] = {};
  await screen.binding.xiuGaiNickName();
  expect(line('name')).toBe('Name=Desk>');
});
