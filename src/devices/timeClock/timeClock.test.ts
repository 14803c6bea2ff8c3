import { beforeEach, expect, test, vi } from 'vitest';

import { setLanguage } from '../../shell/i18n';
import {
  takeBrokerCalls,
  openDeviceScreen,
  mockBackEnd,
  mockBroker,
  takeToast,
  clearToasts,
} from '../../testing/mocks';
import { flushPromises } from '../../testing/time';
import { TimeClock } from './TimeClock';

const mac = 'A4:C1:38:00:00:0B';
let broker: ReturnType<typeof mockBroker>;
let clock: TimeClock;
let openingCommands: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  clearToasts();
  broker = mockBroker();
  mockBackEnd();
  clock = openDeviceScreen(TimeClock, { macAddress: mac, guJianDownLoadUrl: 'http://x/1.bin' });
  openingCommands = takeBrokerCalls(mac);
});

const deliver = (topicPrefix: string, text: string) => broker.deliver(topicPrefix + mac, text);
function reportSettings() {
  deliver('returnisonline', '{isOnLine:true}');
  deliver('TimeReturn', '{UTC:8,Format:24,SLEEP:0,BL:5,"A-BL":[1,7,0,8,22,0,1],LIMIT:0}');
}
const settingCommand = (text: string) => `TimeSet 1 {"method":${text},"time":1700000000}`;
const isOverlayShown = () => clock.busy.state.kaiGuanZheZhao;

test('waits for the settings until the clock reports them or is offline', () => {
  expect(openingCommands).toEqual([
    `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
    '+returnisonline 0',
    '+returnversion 1',
    '+returnupdate 1',
    '+TimeReturn 1',
    'TimeSet 1 {method: "find",time:1700000000}',
    '+ReturnAlarm 1',
  ]);
  deliver('returnisonline', '{isOnLine:true}');
  vi.advanceTimersByTime(60_000);
  clock.autoBacklight.open();
  expect([clock.state.jiaZaiZhong, clock.autoBacklight.state.beiguangModalShow]).toEqual([true, false]);
  deliver('returnisonline', '{isOnLine:false}');
  vi.advanceTimersByTime(1000);
  expect(clock.state.jiaZaiZhong).toBe(false);
});

test.each<[step: string, showsOverlay: boolean, action: () => void]>([
  [settingCommand('"UTC","param":"-5"'), true, () => clock.setTimezone(-5)],
  [settingCommand('"UTC","param":"1"'), true, () => clock.syncTimezone()],
  [settingCommand('"Format","param":"24"'), true, () => clock.setHourFormat(24)],
  [settingCommand('"LIMIT","param":3'), true, () => clock.onPickerSelect(3)],
  ['Alarm 1 {"method":"close","param":""}', true, () => clock.closeAlarm()],
  [
    `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/1.bin"}`,
    false,
    () => clock.guJianShengJi(),
  ],
])('sends the right command: %s', (step, showsOverlay, action) => {
  reportSettings();
  action();
  expect([takeBrokerCalls(mac), isOverlayShown()]).toEqual([[step], showsOverlay]);
});

const noBacklightTimes = [0, 0, 0, 0, 0, 0, 0];
test.each([
  ['{UTC:0,SLEEP:"1","A-BL":[1,"7",0,8,22,0,1]}', { zoneLabel: 'UTC', SLEEP: true, ABL: [1, 7, 0, 8, 22, 0, 1] }],
  ['{UTC:"0","A-BL":[1,7]}', { zoneLabel: 'UTC+0', ABL: noBacklightTimes }],
  ['{UTC:-5,"A-BL":[1,7,0,8,22,0,{}]}', { zoneLabel: 'UTC-5', ABL: noBacklightTimes }],
  ['{UTC:5.5}', { zoneLabel: 'UTC+5.5', ABL: noBacklightTimes }],
  ['{UTC:{},BL:{}}', { zoneLabel: '' }],
])('reads the settings from a report: %s', (text, settings) => {
  reportSettings();
  deliver('TimeReturn', text);
  expect(clock.state).toMatchObject({ caoZuoResult: settings, BL: 5 });
});

test('knows which firmware is recent, and shows the results of commands', () => {
  deliver('returnversion', '{version:"V1.1.10"}');
  deliver('returnversion', '{version:"V1.2.0"}');
  deliver('returnisonline', '{isOnLine:true}');
  expect([clock.state.guJianVersion, clock.hasRecentFirmware]).toEqual(['V1.1.10', true]);
  deliver('returnisonline', '{isOnLine:true,version:"V1.1.3"}');
  expect(clock.hasRecentFirmware).toBe(false);
  clock.closeAlarm();
  deliver('ReturnAlarm', '{method:"close",status:0}');
  expect([takeToast(), isOverlayShown()]).toEqual([undefined, false]);
  deliver('ReturnAlarm', '{method:"close",status:1}');
  expect(takeToast()).toBe('Operation Successful');
  deliver('returnupdate', '{update:4}');
  expect(takeToast()).toBe('upgrade fails, error code: 4');
});

test('after a timeout, keeps the selected city but shows the reported backlight level again', () => {
  reportSettings();
  clock.onPickerSelect(11);
  clock.state.BL = 8;
  clock.timeSet('BL', 8);
  vi.advanceTimersByTime(10_000);
  expect([takeToast(), clock.state.caoZuoResult.LIMIT, clock.state.BL]).toEqual(['Operation timeout', 11, 5]);
});

test('while disconnected, shows the overlay at once and sends the command once after the reconnect', async () => {
  reportSettings();
  broker.isConnected = false;
  clock.timeSet('SLEEP', 1);
  expect(isOverlayShown()).toBe(true);
  await flushPromises();
  expect(takeBrokerCalls(mac).filter(step => step.includes('SLEEP'))).toEqual([settingCommand('"SLEEP","param":"1"')]);
});

test.each([
  [1, '09', '1,9,0,8,22,0,1'],
  [4, '24', undefined],
  [5, '59', '1,7,0,8,22,59,1'],
  [2, '60', undefined],
  [1, '-1', undefined],
  [1, '', undefined],
  [1, '5.9', undefined],
])('automatic backlight: position %d with the text "%s" is sent as %s, or refused', (position, text, record) => {
  reportSettings();
  const dialog = clock.autoBacklight;
  dialog.open();
  dialog.setValue(0, 0);
  dialog.editField(4, '3');
  dialog.close();
  dialog.open();
  dialog.editField(position, text);
  dialog.confirm();
  expect([takeBrokerCalls(mac), takeToast(), dialog.state.beiguangModalShow]).toEqual(
    record ? [[settingCommand(`"A-BL","param":[${record}]`)], undefined, false] : [[], 'Parameter error', true],
  );
});
