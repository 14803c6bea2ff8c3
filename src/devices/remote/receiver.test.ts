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
import { phoneKinds, leaveAppFor } from '../../testing/leaveApp';
import { flushPromises } from '../../testing/time';
import { type Key, OFF, ON, STOP } from './KeyPress';
import { Receiver } from './Receiver';

const mac = 'A4:C1:38:00:07:01';
let broker: ReturnType<typeof mockBroker>;
let receiver: Receiver;
let openingCommands: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  clearToasts();
  broker = mockBroker();
  mockBackEnd();
  receiver = openDeviceScreen(Receiver, { macAddress: mac, guJianDownLoadUrl: 'http://x/"1".bin' });
  openingCommands = takeBrokerCalls(mac);
});

const deliver = (topicPrefix: string, text: string) => broker.deliver(topicPrefix + mac, text);
const sendStatus = (list: string) => deliver('PROWT', `{param:[${list}]}`);
const reportLearningKey = (key: number) => sendStatus(`0,0,433.92,0,1,${key}`);
const takeCommands = () =>
  takeBrokerCalls(mac).map(step => step.replace(/^.*"method":"(\w+)"(?:,"param":(\d))?.*$/, '$1$2'));
const isOverlayShown = () => receiver.busy.state.kaiGuanZheZhao;
function holdKey(key: Key, ms: number) {
  receiver.keys.openLongPressTip(key);
  vi.advanceTimersByTime(ms);
  receiver.keys.closeLongPressTip();
}
function pressKey(key: Key, ms = 0) {
  holdKey(key, ms);
  receiver.keys.handleTap(key);
}
const enterFrequency = (text: string) => () => {
  receiver.openFrequencyDialog();
  receiver.freqModal.changeText(text);
  receiver.freqModal.submit();
};

test('subscribes and queries when it opens, and sends no frequency before the first status', () => {
  expect(openingCommands).toEqual([
    `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
    '+returnisonline 0',
    `APPWT 1 {"method":"find", "mac": "${mac}", "time":1700000000.25}`,
    '+PROWT 0',
    '+ClientProducerToServer 0',
  ]);
  enterFrequency('400')();
  expect(takeCommands()).toEqual([]);
});

test.each<[text: string, showsOverlay: boolean, action: () => void]>([
  ['"send","param":3', true, () => pressKey(OFF)],
  ['"learn","param":2', false, () => receiver.keys.onLongPress(STOP)],
  ['"quitlearn"', true, () => receiver.quitLearning()],
  ['"quitlearn"', false, () => receiver.quitLearning({ withoutOverlay: true })],
  ['"key","param":1', true, () => receiver.setKeyDisable(true)],
  ['"wechat","param":0', true, () => receiver.setWeiXinNotice(false)],
  ['"fre","param":433.90', true, enterFrequency('433.9')],
  ['"fre","param":315.50', true, enterFrequency('315.5')],
  ['"fre","param":580.00', true, enterFrequency('580')],
])('sends the command %s', (text, showsOverlay, action) => {
  reportLearningKey(0);
  action();
  expect(takeBrokerCalls(mac)).toEqual([`APPWT 1 {"method":${text},"time":1700000000.25}`]);
  expect(isOverlayShown()).toBe(showsOverlay);
});

test.each([
  ['', 'Cannot be empty'],
  ['4339', 'Value Out Of Range!'],
  ['43.39', 'Value Out Of Range!'],
])('the frequency "%s" is not sent, and the dialog stays open', (text, toast) => {
  reportLearningKey(0);
  enterFrequency(text)();
  expect([takeBrokerCalls(mac), takeToast(), receiver.freqModal.state.request]).toMatchObject([[], toast, {}]);
});

test.each<[list: string, state: object, learned: Key[]]>([
  ['1,1,433.90,0,5,0', { weixinNotice: true, keyDisable: true, freq: '433.9' }, [ON, OFF]],
  ['"1",0,"315.00",0,2,0', { weixinNotice: false, keyDisable: false, freq: '315' }, [STOP]],
  ['2,0,310,0,17,0', { weixinNotice: false }, []],
  ['{},{},310,{},{},{}', { freq: '310', runningOrder: 0, studyModalShow: false }, []],
])('applies the status %s, and ignores other messages', (list, state, learned) => {
  sendStatus(list);
  deliver('PROWT', '{}');
  deliver('PROWT', '{param:[1,1]}');
  deliver('PROWT', '{method:"other",param:[0,0,580,0,7,1]}');
  expect(receiver.state).toMatchObject(state);
  expect(([ON, STOP, OFF] as const).filter(key => receiver.isLearned(key))).toEqual(learned);
});

test('while disconnected, a key waits for the reconnect, is sent once, and only then shows the overlay', async () => {
  broker.isConnected = false;
  pressKey(ON);
  expect([isOverlayShown(), takeCommands()]).toEqual([false, []]);
  await flushPromises();
  expect([isOverlayShown(), takeCommands().filter(command => command === 'send1')]).toEqual([true, ['send1']]);
});

test('shows a key as running for a second, and a toast if the receiver does not reply', () => {
  sendStatus('0,0,310,2,0,0');
  expect(receiver.state.runningOrder).toBe(STOP);
  pressKey(ON);
  reportLearningKey(4);
  vi.advanceTimersByTime(10_000);
  expect([receiver.state.runningOrder, isOverlayShown(), takeToast()]).toEqual([0, false, 'Operation timeout']);
});

test.each([
  [1999, ['send1']],
  [2000, []],
  [5999, []],
  [6000, ['learn1']],
])('a key that is released after %d ms sends %j', (ms, sent) => {
  pressKey(ON, ms);
  vi.advanceTimersByTime(9000);
  expect(takeCommands()).toEqual(sent);
});

test('after a long press without a tap, the next tap counts, even if it is reported before its release', () => {
  holdKey(ON, 3000);
  expect(receiver.keys.state).toEqual({ studyStat: false, studyTime: 2 });
  receiver.keys.openLongPressTip(STOP);
  receiver.keys.handleTap(STOP);
  receiver.keys.closeLongPressTip();
  vi.advanceTimersByTime(9000);
  expect(takeCommands()).toEqual(['send2']);
});

test.each(phoneKinds)('%s: a press that a phone call has interrupted sends nothing', phone => {
  receiver.keys.openLongPressTip(STOP);
  vi.advanceTimersByTime(1000);
  leaveAppFor(phone, 20_000);
  vi.advanceTimersByTime(9000);
  receiver.keys.onLongPress(STOP);
  receiver.keys.handleTap(STOP);
  expect(takeCommands()).toEqual([]);
  pressKey(STOP);
  expect(takeCommands()).toEqual(['send2']);
});

test('learning counts down from 60, is ended by one command, and shows until the receiver reports the end', async () => {
  reportLearningKey(1);
  vi.advanceTimersByTime(10_500);
  reportLearningKey(5);
  pressKey(ON);
  vi.advanceTimersByTime(50_400);
  expect([receiver.state.remainTime, takeCommands()]).toEqual([0, []]);
  vi.advanceTimersByTime(5000);
  expect([receiver.state.studyModalShow, takeCommands()]).toEqual([true, ['quitlearn']]);
  reportLearningKey(0);
  expect(receiver.state).toMatchObject({ studyModalShow: false, remainTime: 60 });
  reportLearningKey(2);
  receiver.unmount();
  // Wait for the responses to the screen's requests to the back end.
  await flushPromises();
  expect([vi.getTimerCount(), takeCommands()]).toEqual([0, []]);
});

test('the learning dialog can be closed while disconnected, and opens again if the receiver is still learning', () => {
  reportLearningKey(1);
  broker.isConnected = false;
  receiver.quitLearning({ withoutOverlay: true });
  expect([receiver.state.studyModalShow, isOverlayShown()]).toEqual([false, false]);
  reportLearningKey(1);
  expect(receiver.state.studyModalShow).toBe(true);
});

test('closes the learning dialog if the receiver goes offline', () => {
  deliver('returnisonline', '{isOnLine:true,version:"V1"}');
  reportLearningKey(1);
  vi.advanceTimersByTime(5000);
  deliver('returnisonline', '{isOnLine:false}');
  vi.advanceTimersByTime(70_000);
  expect(receiver.state).toMatchObject({ studyModalShow: false, remainTime: 60, guJianVersion: 'V1' });
  // The second one is in case that a back end hasn't noticed yet that the receiver is back.
  expect(takeCommands()).toEqual(['findisonline 1 {}', 'findisonline 1 {}']);
});

test.each([
  ['PROWT', '{method:"upload",param:2}', ' Upgrade completed'],
  ['ClientProducerToServer', '{method:"update",param:7}', 'upgrade fails, error code: 7'],
])('an upgrade ends with the result on the topic %s', (verb, text, toast) => {
  receiver.guJianShengJi();
  expect(takeBrokerCalls(mac)).toEqual([
    `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","param":"http://x/\\"1\\".bin"}`,
  ]);
  deliver('ClientProducerToServer', '{method:"update",percent:3}');
  expect([receiver.upgrade.state.isShengJiVisable, takeToast()]).toEqual([true, undefined]);
  deliver(verb, text);
  expect([receiver.upgrade.state.isShengJiVisable, takeToast()]).toEqual([false, toast]);
});
