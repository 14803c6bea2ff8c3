import { beforeEach, expect, test, vi } from 'vitest';

import { speak } from '../../shell/i18n';
import { brokerSteps, openDevicePage, testBackEnd, testBroker, toasted } from '../../testing/desk';
import { phoneKinds, putAway } from '../../testing/putAway';
import { type Key, OFF, ON, STOP } from './KeyPress';
import { Receiver } from './Receiver';

const mac = 'A4:C1:38:00:07:01';
let broker: ReturnType<typeof testBroker>;
let receiver: Receiver;
let opening: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  speak('en');
  toasted();
  broker = testBroker();
  testBackEnd();
  receiver = openDevicePage(Receiver, { macAddress: mac, guJianDownLoadUrl: 'http://x/"1".bin' });
  opening = brokerSteps(mac);
});

const say = (verb: string, text: string) => broker.say(verb + mac, text);
const report = (list: string) => say('PROWT', `{param:[${list}]}`);
const learning = (key: number) => report(`0,0,433.92,0,1,${key}`);
const commands = () => brokerSteps(mac).map(step => step.replace(/^.*"method":"(\w+)"(?:,"param":(\d))?.*$/, '$1$2'));
const isCovered = () => receiver.busy.state.kaiGuanZheZhao;
function hold(key: Key, ms: number) {
  receiver.keys.openLongPressTip(key);
  vi.advanceTimersByTime(ms);
  receiver.keys.closeLongPressTip();
}
function press(key: Key, ms = 0) {
  hold(key, ms);
  receiver.keys.tap(key);
}
const enter = (text: string) => () => {
  receiver.editFreq();
  receiver.freqModal.type(text);
  receiver.freqModal.submit();
};

test('opening', () => {
  expect(opening).toEqual([
    `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
    '+returnisonline 0',
    `APPWT 1 {"method":"find", "mac": "${mac}", "time":1700000000.25}`,
    '+PROWT 0',
    '+ClientProducerToServer 0',
  ]);
  enter('400')();
  expect(commands()).toEqual([]);
});

test.each<[text: string, covered: boolean, act: () => void]>([
  ['"send","param":3', true, () => press(OFF)],
  ['"learn","param":2', false, () => receiver.keys.onLongPress(STOP)],
  ['"quitlearn"', true, () => receiver.quitLearn()],
  ['"quitlearn"', false, () => receiver.quitLearn({ uncovered: true })],
  ['"key","param":1', true, () => receiver.setKeyDisable(true)],
  ['"wechat","param":0', true, () => receiver.setWeiXinNotice(false)],
  ['"fre","param":433.90', true, enter('433.9')],
  ['"fre","param":315.50', true, enter('315.5')],
  ['"fre","param":310.00', true, enter('')],
  ['"fre","param":580.00', true, enter('600')],
])('out: %s', (text, covered, act) => {
  learning(0);
  act();
  expect(brokerSteps(mac)).toEqual([`APPWT 1 {"method":${text},"time":1700000000.25}`]);
  expect(isCovered()).toBe(covered);
});

test.each<[list: string, state: object, learned: Key[]]>([
  ['1,1,433.90,0,5,0', { weixinNotice: true, keyDisable: true, freq: '433.9' }, [ON, OFF]],
  ['"1",0,"315.00",0,2,0', { weixinNotice: false, keyDisable: false, freq: '315' }, [STOP]],
  ['2,0,310,0,17,0', { weixinNotice: false }, []],
  ['{},{},310,{},{},{}', { freq: '310', runningOrder: 0, studyModalShow: false }, []],
])('in: %s', (list, state, learned) => {
  report(list);
  say('PROWT', '{}');
  say('PROWT', '{param:[1,1]}');
  say('PROWT', '{method:"other",param:[0,0,580,0,7,1]}');
  expect(receiver.state).toMatchObject(state);
  expect(([ON, STOP, OFF] as const).filter(key => receiver.isLearned(key))).toEqual(learned);
});

test('in an outage a key goes out once, and the cover waits for the broker', async () => {
  broker.up = false;
  press(ON);
  expect([isCovered(), commands()]).toEqual([false, []]);
  await vi.advanceTimersByTimeAsync(0);
  expect([isCovered(), commands().filter(command => command === 'send1')]).toEqual([true, ['send1']]);
});

test('a key runs for a second; a silent receiver times out', () => {
  report('0,0,310,2,0,0');
  expect(receiver.state.runningOrder).toBe(STOP);
  press(ON);
  learning(4);
  vi.advanceTimersByTime(10_000);
  expect([receiver.state.runningOrder, isCovered(), toasted()]).toEqual([0, false, 'Operation timeout']);
});

test.each([
  [1999, ['send1']],
  [2000, []],
  [5999, []],
  [6000, ['learn1']],
])('a key let go after %d ms', (ms, sent) => {
  press(ON, ms);
  vi.advanceTimersByTime(9000);
  expect(commands()).toEqual(sent);
});

test('a countdown that ends without a tap swallows no later one, whenever the press-out comes', () => {
  hold(ON, 3000);
  expect(receiver.keys.state).toEqual({ studyStat: false, studyTime: 2 });
  receiver.keys.openLongPressTip(STOP);
  receiver.keys.tap(STOP);
  receiver.keys.closeLongPressTip();
  vi.advanceTimersByTime(9000);
  expect(commands()).toEqual(['send2']);
});

test.each(phoneKinds)('%s: a key that was down when a call came teaches and sends nothing at the return', phone => {
  receiver.keys.openLongPressTip(STOP);
  vi.advanceTimersByTime(1000);
  putAway(phone, 20_000);
  vi.advanceTimersByTime(9000);
  receiver.keys.onLongPress(STOP);
  receiver.keys.tap(STOP);
  expect(commands()).toEqual([]);
  press(STOP);
  expect(commands()).toEqual(['send2']);
});

test('learning counts down from 60, gives up once, and ends only with the receiver’s word', async () => {
  learning(1);
  vi.advanceTimersByTime(10_500);
  learning(5);
  press(ON);
  vi.advanceTimersByTime(50_400);
  expect([receiver.state.remainTime, commands()]).toEqual([0, []]);
  vi.advanceTimersByTime(5000);
  expect([receiver.state.studyModalShow, commands()]).toEqual([true, ['quitlearn']]);
  learning(0);
  expect(receiver.state).toMatchObject({ studyModalShow: false, remainTime: 60 });
  learning(2);
  receiver.end();
  // The back end's answers to the page's questions are still under way.
  await vi.advanceTimersByTimeAsync(0);
  expect([vi.getTimerCount(), commands()]).toEqual([0, []]);
});

test('without a line the dialog can be left, and opens again if the receiver still learns', () => {
  learning(1);
  broker.up = false;
  receiver.quitLearn({ uncovered: true });
  expect([receiver.state.studyModalShow, isCovered()]).toEqual([false, false]);
  learning(1);
  expect(receiver.state.studyModalShow).toBe(true);
});

test('a receiver that goes offline while it learns gives the screen back', () => {
  learning(1);
  vi.advanceTimersByTime(5000);
  say('returnisonline', '{isOnLine:false}');
  vi.advanceTimersByTime(70_000);
  expect(receiver.state).toMatchObject({ studyModalShow: false, remainTime: 60 });
  expect(commands()).toEqual([]);
});

test.each([
  ['PROWT', '{method:"upload",param:2}', ' Upgrade completed'],
  ['ClientProducerToServer', '{method:"update",param:7}', 'upgrade fails, error code: 7'],
])('an upgrade ends on %s', (verb, text, toast) => {
  receiver.guJianShengJi();
  expect(brokerSteps(mac)).toEqual([
    `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","param":"http://x/\\"1\\".bin"}`,
  ]);
  say('ClientProducerToServer', '{method:"update",percent:3}');
  expect([receiver.upgrade.state.isShengJiVisable, toasted()]).toEqual([true, undefined]);
  say(verb, text);
  expect([receiver.upgrade.state.isShengJiVisable, toasted()]).toEqual([false, toast]);
});
