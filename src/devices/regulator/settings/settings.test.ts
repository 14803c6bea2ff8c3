import { autorun } from 'mobx';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { addListener } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { brokerSteps, openDevicePage, openScreen, testBackEnd, testBroker, toasted } from '../../../testing/desk';
import { testRows } from '../../../testing/rows';
import type { SettingsParams } from '../../kit/settings/params';
import type { DeviceRecord } from '../../record';
import { MultiChannel } from '../multi/MultiChannel';
import { IndexDuoLu, type MultiChannelSettingsParams } from './IndexDuoLu';
import { IndexDuoLuTongDao } from './IndexDuoLuTongDao';

const mac = 'A4:C1:38:00:00:1A';
const time = 1_700_000_000;
const rename = '/api/userDevice/updateUserDeviceName';

let broker: ReturnType<typeof testBroker>;
let backEnd: ReturnType<typeof testBackEnd>;
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 });
  speak('en');
  toasted();
  [broker, backEnd] = [testBroker(), testBackEnd({ '/api/user/getSysConfig': { result: null } })];
});

const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const say = (report: object) => broker.say(`PROWT${mac}`, JSON.stringify(report));
const sent = () => brokerSteps(mac);
const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;

describe('the settings page', () => {
  /** With what the controller's screen hands over. */
  function open() {
    const childDevices = [{ businessId: 'c1', nickName: 'Bed' }] as DeviceRecord[];
    const versions = { guJianVersion: 'V1.0.9', guJianBanBen: 'V1.1.0', guJianDownLoadUrl: 'http://127.0.0.1/w' };
    const below = openDevicePage(MultiChannel, { macAddress: mac, childDevices, ...versions });
    below.params.navigateCaoZuoPress!();
    sent();
    const page = openScreen<IndexDuoLu, MultiChannelSettingsParams>(IndexDuoLu, below.place.opened[0]![1]!);
    return { below, page, ...testRows(page) };
  }
  const record = { method: 'setting', param: [['深圳', 'Shenzhen'], 27, 0, 0, 0, 5, 3] };

  test('asks, shows the record, and tells the screen below when it closes', () => {
    const { page, lines } = open();
    expect(sent().slice(5)).toEqual([
      'wifimodulewrite 1 {"method":"rd"}',
      command('find', '""'),
      command('setting', '""'),
    ]);
    expect(page.rows).toContainEqual(expect.objectContaining({ id: 'sleep', value: 0, text: '--' }));
    say(record);
    say({ param: Object.assign([], { 25: 123 }) });
    expect(page.rows).toContainEqual(expect.objectContaining({ id: 'sleep', text: '3分钟' }));
    expect(lines()).toEqual([
      '# Product info',
      'Product name=Device>',
      'Channel 1=Bed>',
      'Channel setup>',
      'Tip: the device will be offline after upgrade. Please re pair the device',
      'WiFi firmware versionV1.0.9=Last V1.1.0>',
      'Temp Firmware Version1.2.3',
      'Backlight=5',
      'Screen off time=3',
      'Share>',
      '# Weather and time zone',
      'Time zone=UTC+8',
      'City=Shenzhen>',
    ]);
    page.end();
    expect(sent()).toEqual(['+returnisonline 0', '+PROWT 0', command('find', '""')]);
  });

  test('a slider that the device missed goes back when that has been asked; the zone’s cover ends silently', async () => {
    const { page, line, tap } = open();
    say(record);
    sent();
    tap('light_lv', 8);
    tap('sleep', 0);
    tap('zone', 'UTC-12');
    expect([line('light_lv'), page.line.busy.state.kaiGuanZheZhao]).toEqual(['Backlight=8', false]);
    say({ ...record, param: [['深圳', 'Shenzhen'], 27, 0, 0, 0, 5, 0] });
    expect(line('light_lv')).toBe('Backlight=8');
    tap('zone', 'UTC+8');
    expect(sent()).toEqual([command('light_lv', '8'), command('sleep', '0'), command('utc', '27')]);
    await pass(10_000);
    expect([page.line.busy.state.kaiGuanZheZhao, toasted()]).toEqual([false, undefined]);
    expect(sent()).toContain(`APPWT 1 {"method":"setting","param":"","time":${time + 10}}`);
    say(record);
    expect(line('light_lv')).toBe('Backlight=5');
  });

  test('a channel’s new name reaches its card once the back end took it, also after the page has closed', async () => {
    const { below, page, tap } = open();
    const names: string[] = [];
    onTestFinished(autorun(() => void names.push(below.nameOf(0))));
    for (const [name, success] of [
      ['Refused', false],
      ['Tray', true],
      ['Late', true],
    ] as const) {
      backEnd.answers[rename] = { success };
      tap('name-1');
      page.state.nowUpdateSheBeiNickName = name;
      void page.xiuGaiTongDaoNickName();
      if (name === 'Late') page.end();
      await pass();
    }
    expect(names).toEqual(['Bed', 'Tray', 'Late']);
    expect(backEnd.asked.at(-1)?.text).toBe('{businessId:"c1",nickName:"Late"}');
  });
});

describe('the channel setup', () => {
  const open = () =>
    openScreen<IndexDuoLuTongDao, SettingsParams>(IndexDuoLuTongDao, { macAddress: mac, sheBeiBusinessId: 'b1' });
  const types = (list: unknown[], del?: number) => say({ method: 'ch_info', param: list.map(type => [type, 0]), del });

  test('sends every tap at once, and keeps the user’s types against later replies, but none that never left', () => {
    const page = open();
    expect(sent()).toEqual(['+PROWT 1', command('ch_info', '""'), command('sensor_opt', '""')]);
    types([0, '1']);
    page.setType(0, 1);
    types([0, 0, 0]);
    page.setType(2, 0);
    page.setSensor(1, 2);
    page.setOption(2, 1);
    expect(sent()).toEqual([
      command('pro_type', '[1,1]'),
      command('pro_type', '[1,1,0]'),
      command('ch_sensor', '[1,2]'),
      command('sensor_type', '[2,1]'),
    ]);
    broker.up = false;
    page.setType(1, 0);
    expect([sent(), page.state.pro_type]).toEqual([[], [1, 1, 0]]);
  });

  test('takes the device’s word for types that it has missed, and not for those that it will have once it is paired', async () => {
    const page = open();
    types([0, 0]);
    page.setType(0, 1);
    types([1, 0], 1);
    await pass(10_000);
    types([0, 0]);
    expect(page.state.pro_type).toEqual([1, 0]);
    sent();
    page.setType(1, 1);
    await pass(10_000);
    expect(sent().slice(1)).toEqual([`APPWT 1 {"method":"ch_info","param":"","time":${time + 20}}`]);
    types([0, 0]);
    expect(page.state.pro_type).toEqual([0, 0]);
  });

  test('guesses no type, and takes what it can of odd sensors', () => {
    const page = open();
    sent();
    types([0, 'x']);
    page.setType(0, 1);
    expect(sent()).toEqual([]);
    say({ method: 'sensor_opt', param: [{ type: 'T', V: ['NTC', {}], X: '1' }, null] });
    say({ method: 'sensor_opt' });
    expect(page.state.chuanGanQiList).toEqual([
      { isProbe: true, options: ['NTC', '--'], chosen: 1 },
      { isProbe: false, options: [], chosen: NaN },
    ]);
  });

  test('the device’s request opens the question, which stays until the deletion has succeeded', async () => {
    const page = open();
    const reloaded = vi.fn();
    const listener = addListener('refSheBeiFenLei', reloaded);
    types([0], 1);
    types([0], 0);
    await page.shanChuSheBei();
    expect([page.state.shanChuSheBei, page.place.closed, toasted()]).toEqual([true, 0, undefined]);
    backEnd.answers['/api/userDevice/deleteUserDevice'] = { successMsg: ['Gone'] };
    await page.shanChuSheBei();
    listener.remove();
    expect([page.place.closed, toasted(), reloaded.mock.calls.length]).toEqual([1, 'Gone', 1]);
    expect(backEnd.asked.at(-1)?.text).toBe('{businessId:"b1"}');
  });
});
