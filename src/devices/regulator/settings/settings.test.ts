import { autorun } from 'mobx';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { addListener } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import {
  takeBrokerCalls,
  openDeviceScreen,
  openScreen,
  mockBackEnd,
  mockBroker,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { createRowTester } from '../../../testing/createRowTester';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { SettingsParams } from '../../kit/settings/params';
import type { DeviceRecord } from '../../record';
import { MultiChannelController } from '../multi/MultiChannelController';
import { MultiChannelSettings, type MultiChannelSettingsParams } from './MultiChannelSettings';
import { ChannelSetup } from './ChannelSetup';

const mac = 'A4:C1:38:00:00:1A';
const time = 1_700_000_000;
const renamePath = '/api/userDevice/updateUserDeviceName';

let broker: ReturnType<typeof mockBroker>;
let backEnd: ReturnType<typeof mockBackEnd>;
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 });
  setLanguage('en');
  clearToasts();
  [broker, backEnd] = [mockBroker(), mockBackEnd({ '/api/user/getSysConfig': { result: null } })];
});

const sendReport = (report: object) => broker.deliver(`PROWT${mac}`, JSON.stringify(report));
const takeCommands = () => takeBrokerCalls(mac);
const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;

describe('the settings page', () => {
  /** Opens the settings page with the parameters that the controller's screen passes to it. */
  function open() {
    const childDevices = [{ businessId: 'c1', nickName: 'Bed' }] as DeviceRecord[];
    const versions = { guJianVersion: 'V1.0.9', guJianBanBen: 'V1.1.0', guJianDownLoadUrl: 'http://127.0.0.1/w' };
    const controllerPage = openDeviceScreen(MultiChannelController, { macAddress: mac, childDevices, ...versions });
    controllerPage.params.navigateCaoZuoPress!();
    discardBrokerCalls();
    const page = openScreen<MultiChannelSettings, MultiChannelSettingsParams>(
      MultiChannelSettings,
      controllerPage.navigation.openedRoutes[0]![1]!,
    );
    return { controllerPage, page, ...createRowTester(page) };
  }
  const settingsReport = { method: 'setting', param: [['深圳', 'Shenzhen'], 27, 0, 0, 0, 5, 3] };

  test('queries and shows the settings, and makes the screen below query again when it closes', () => {
    const { page, lines } = open();
    expect(takeCommands().slice(5)).toEqual([
      'wifimodulewrite 1 {"method":"rd"}',
      command('find', '""'),
      command('setting', '""'),
    ]);
    expect(page.rows).toContainEqual(expect.objectContaining({ id: 'sleep', value: 0, text: '--' }));
    sendReport(settingsReport);
    sendReport({ param: Object.assign([], { 25: 123 }) });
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
    page.unmount();
    expect(takeCommands()).toEqual(['+returnisonline 0', '+PROWT 0', command('find', '""')]);
  });

  test('rolls back a slider after a query if the device has missed the command, and then says so', async () => {
    const { page, line, tap } = open();
    sendReport(settingsReport);
    discardBrokerCalls();
    tap('light_lv', 8);
    tap('sleep', 0);
    tap('zone', 'UTC-12');
    expect([line('light_lv'), page.link.busy.state.kaiGuanZheZhao]).toEqual(['Backlight=8', false]);
    sendReport({ ...settingsReport, param: [['深圳', 'Shenzhen'], 27, 0, 0, 0, 5, 0] });
    expect(line('light_lv')).toBe('Backlight=8');
    tap('zone', 'UTC+8');
    expect(takeCommands()).toEqual([command('light_lv', '8'), command('sleep', '0'), command('utc', '27')]);
    await advanceTime(10_000);
    expect([page.link.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([false, 'Operation timeout']);
    expect(takeCommands()).toContain(`APPWT 1 {"method":"setting","param":"","time":${time + 10}}`);
    sendReport(settingsReport);
    expect(line('light_lv')).toBe('Backlight=5');
  });

  test('keeps a refused channel name in the dialog, and shows an accepted one on both screens, even after the page closed', async () => {
    const { controllerPage, page, tap } = open();
    const names: string[] = [];
    const namesInDialog: string[] = [];
    onTestFinished(autorun(() => void names.push(controllerPage.getChannelName(0))));
    for (const [name, success] of [
      ['Refused', false],
      ['Tray', true],
      ['Late', true],
    ] as const) {
      backEnd.answers[renamePath] = { success };
      tap('name-1');
      page.state.nowUpdateSheBeiNickName = name;
      void page.xiuGaiTongDaoNickName();
      if (name === 'Late') page.unmount();
      await flushPromises();
      if (page.isOpen && page.state.nowUpdateTongDao) namesInDialog.push(page.state.nowUpdateSheBeiNickName);
    }
    expect(namesInDialog).toEqual(['Refused']);
    expect(names).toEqual(['Bed', 'Tray', 'Late']);
    expect(backEnd.requests.at(-1)?.text).toBe('{businessId:"c1",nickName:"Late"}');
  });
});

describe('the channel setup', () => {
  const open = () =>
    openScreen<ChannelSetup, SettingsParams>(ChannelSetup, { macAddress: mac, sheBeiBusinessId: 'b1' });
  const sendTypes = (list: unknown[], del?: number) =>
    sendReport({ method: 'ch_info', param: list.map(type => [type, 0]), del });

  test('sends each change at once, and keeps the user’s types despite later reports, unless the command was lost', () => {
    const page = open();
    expect(takeCommands()).toEqual(['+PROWT 1', command('ch_info', '""'), command('sensor_opt', '""')]);
    sendTypes([0, '1']);
    page.setType(0, 1);
    sendTypes([0, 0, 0]);
    page.setType(2, 0);
    page.setSensor(1, 2);
    page.setOption(2, 1);
    expect(takeCommands()).toEqual([
      command('pro_type', '[1,1]'),
      command('pro_type', '[1,1,0]'),
      command('ch_sensor', '[1,2]'),
      command('sensor_type', '[2,1]'),
    ]);
    broker.isConnected = false;
    page.setType(1, 0);
    expect([takeCommands(), page.state.pro_type]).toEqual([[], [1, 1, 0]]);
  });

  test('returns to the reported types if the device has missed the change, but not if it asks to be paired again', async () => {
    const page = open();
    sendTypes([0, 0]);
    page.setType(0, 1);
    sendTypes([1, 0], 1);
    await advanceTime(10_000);
    sendTypes([0, 0]);
    expect(page.state.pro_type).toEqual([1, 0]);
    discardBrokerCalls();
    page.setType(1, 1);
    await advanceTime(10_000);
    expect(takeCommands().slice(1)).toEqual([`APPWT 1 {"method":"ch_info","param":"","time":${time + 20}}`]);
    sendTypes([0, 0]);
    expect(page.state.pro_type).toEqual([0, 0]);
  });

  test('sends no types while one is unknown, and parses incomplete sensors', () => {
    const page = open();
    discardBrokerCalls();
    sendTypes([0, 'x']);
    page.setType(0, 1);
    expect(takeCommands()).toEqual([]);
    sendReport({ method: 'sensor_opt', param: [{ type: 'T', V: ['NTC', {}], X: '1' }, null] });
    sendReport({ method: 'sensor_opt' });
    expect(page.state.chuanGanQiList).toEqual([
      { isProbe: true, options: ['NTC', '--'], selectedOption: 1 },
      { isProbe: false, options: [], selectedOption: NaN },
    ]);
  });

  test('offers to delete the device when the device requests it, until the deletion has succeeded', async () => {
    const page = open();
    const reloaded = vi.fn();
    const listener = addListener('refSheBeiFenLei', reloaded);
    sendTypes([0], 1);
    sendTypes([0], 0);
    await page.shanChuSheBei();
    expect([page.state.shanChuSheBei, page.navigation.closeCount, takeToast()]).toEqual([
      true,
      0,
      'No answer has come. It is not known whether this was done.',
    ]);
    backEnd.answers['/api/userDevice/deleteUserDevice'] = { successMsg: ['Gone'] };
    await page.shanChuSheBei();
    listener.remove();
    expect([page.navigation.closeCount, takeToast(), reloaded.mock.calls.length]).toEqual([1, 'Gone', 1]);
    expect(backEnd.requests.at(-1)?.text).toBe('{businessId:"b1"}');
  });
});
