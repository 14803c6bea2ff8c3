import { beforeEach, expect, test, vi } from 'vitest';

import { speak } from '../../shell/i18n';
import { brokerSteps, openDevicePage, testBackEnd, testBroker, toasted } from '../../testing/desk';
import { TimeClock } from './TimeClock';

const mac = 'A4:C1:38:00:00:0B';
let broker: ReturnType<typeof testBroker>;
let clock: TimeClock;
let opening: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  speak('en');
  toasted();
  broker = testBroker();
  testBackEnd();
  clock = openDevicePage(TimeClock, { macAddress: mac, guJianDownLoadUrl: 'http://x/1.bin' });
  opening = brokerSteps(mac);
});

const say = (verb: string, text: string) => broker.say(verb + mac, text);
function living() {
  say('returnisonline', '{isOnLine:true}');
  say('TimeReturn', '{UTC:8,Format:24,SLEEP:0,BL:5,"A-BL":[1,7,0,8,22,0,1],LIMIT:0}');
}
const setting = (text: string) => `TimeSet 1 {"method":${text},"time":1700000000}`;
const isCovered = () => clock.busy.state.kaiGuanZheZhao;

test('opening: it loads until the settings come, or the clock is known to be offline', () => {
  expect(opening).toEqual([
    `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
    '+returnisonline 0',
    '+returnversion 1',
    '+returnupdate 1',
    '+TimeReturn 1',
    'TimeSet 1 {method: "find",time:1700000000}',
    '+ReturnAlarm 1',
  ]);
  say('returnisonline', '{isOnLine:true}');
  vi.advanceTimersByTime(60_000);
  clock.autoBacklight.open();
  expect([clock.state.jiaZaiZhong, clock.autoBacklight.state.beiguangModalShow]).toEqual([true, false]);
  say('returnisonline', '{isOnLine:false}');
  expect(clock.state.jiaZaiZhong).toBe(false);
});

test.each<[step: string, covered: boolean, act: () => void]>([
  [setting('"UTC","param":"-5"'), true, () => clock.chooseZone(-5)],
  [setting('"UTC","param":"1"'), true, () => clock.syncZone()],
  [setting('"Format","param":"24"'), true, () => clock.setFormat(24)],
  [setting('"LIMIT","param":3'), true, () => clock.onPickerSelect(3)],
  ['Alarm 1 {"method":"close","param":""}', true, () => clock.closeAlarm()],
  [
    `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/1.bin"}`,
    false,
    () => clock.guJianShengJi(),
  ],
])('out: %s', (step, covered, act) => {
  living();
  act();
  expect([brokerSteps(mac), isCovered()]).toEqual([[step], covered]);
});

const zeros = [0, 0, 0, 0, 0, 0, 0];
test.each([
  ['{UTC:0,SLEEP:"1","A-BL":[1,"7",0,8,22,0,1]}', { zoneLabel: 'UTC', SLEEP: true, ABL: [1, 7, 0, 8, 22, 0, 1] }],
  ['{UTC:"0","A-BL":[1,7]}', { zoneLabel: 'UTC+0', ABL: zeros }],
  ['{UTC:-5,"A-BL":[1,7,0,8,22,0,{}]}', { zoneLabel: 'UTC-5', ABL: zeros }],
  ['{UTC:5.5}', { zoneLabel: 'UTC+5.5', ABL: zeros }],
  ['{UTC:{},BL:{}}', { zoneLabel: '' }],
])('in: %s', (text, settings) => {
  living();
  say('TimeReturn', text);
  expect(clock.state).toMatchObject({ caoZuoResult: settings, BL: 5 });
});

test('versions, which compare as texts, and the other answers', () => {
  say('returnversion', '{version:"V1.1.10"}');
  say('returnversion', '{version:"V1.2.0"}');
  say('returnisonline', '{isOnLine:true}');
  expect([clock.state.guJianVersion, clock.isRecent]).toEqual(['V1.1.10', false]);
  say('returnisonline', '{isOnLine:true,version:"V1.1.4"}');
  expect(clock.isRecent).toBe(true);
  clock.closeAlarm();
  say('ReturnAlarm', '{method:"close",status:0}');
  expect([toasted(), isCovered()]).toEqual([undefined, false]);
  say('ReturnAlarm', '{method:"close",status:1}');
  expect(toasted()).toBe('Operation Successful');
  say('returnupdate', '{update:4}');
  expect(toasted()).toBe('upgrade fails, error code: 4');
});

test('after a time-out the city stays as chosen, and the level is the reported one again', () => {
  living();
  clock.onPickerSelect(11);
  clock.state.BL = 8;
  clock.timeSet('BL', 8);
  vi.advanceTimersByTime(10_000);
  expect([toasted(), clock.state.caoZuoResult.LIMIT, clock.state.BL]).toEqual(['Operation timeout', 11, 5]);
});

test('in an outage the cover rises at once, and the command goes out once', async () => {
  living();
  broker.up = false;
  clock.timeSet('SLEEP', 1);
  expect(isCovered()).toBe(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(brokerSteps(mac).filter(step => step.includes('SLEEP'))).toEqual([setting('"SLEEP","param":"1"')]);
});

test.each([
  [1, '09', '1,9,0,8,22,0,1'],
  [4, '24', '1,7,0,8,22,0,1'],
  [5, '59', '1,7,0,8,22,59,1'],
  [2, '60', '1,7,0,8,22,0,1'],
  [1, '-1', '1,7,0,8,22,0,1'],
  [1, '-', '1,7,0,8,22,0,1'],
  [1, '5.9', '1,5,0,8,22,0,1'],
])('automatic backlight: place %d confirmed while it holds "%s"', (place, text, record) => {
  living();
  const dialog = clock.autoBacklight;
  dialog.open();
  dialog.set(0, 0);
  dialog.type(4, '3');
  dialog.close();
  dialog.open();
  dialog.type(place, text);
  dialog.confirm();
  expect(brokerSteps(mac)).toEqual([setting(`"A-BL","param":[${record}]`)]);
});
