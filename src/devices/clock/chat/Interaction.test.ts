import { beforeEach, expect, test, vi } from 'vitest';

import { keyValue } from '../../../platform/storage/keyValue';
import { alerts } from '../../../shell/alerts';
import { userMessageStorageDB } from '../../../shell/storage';
import {
  confirmAlert,
  requestTexts,
  isOverlayShown,
  mocks,
  device,
  mac,
  openClockScreen,
  advanceTime,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  time,
} from '../../../testing/clock';
import { mockBackEnd, takeToast } from '../../../testing/mocks';
import { Interaction } from './Interaction';

setUpClockTests();

const openPairing = () => openClockScreen(Interaction, { shebeiValue: device() });

testOpenings([['pairing', openPairing, ['+Interaction 0', '+PROWT 0', ...requestTexts('qrep_f')]]]);

const path = (name: string) => `/api/deviceRelevance/${name}`;
const query = path('getReleUserPhoneList');
const relation = (more = {}) => ({ result: { releStatus: '1', userDeviceMac: 'B', businessId: 'r1', ...more } });
const receiveMessage = (text: string, retained = false) => mocks.broker.deliver(`Interaction${mac}`, text, retained);
const shownMessages = ({ chat }: Interaction) =>
  chat.history.state.messageList.map(({ type, message }) => `${type} ${message}`);
async function openPairedChat() {
  const backEnd = mockBackEnd({ [query]: relation() });
  const screen = openPairing();
  await advanceTime();
  takeClockCalls();
  return Object.assign(screen, { backEnd });
}
beforeEach(async () => {
  for (const key of [`r1 ${mac}`, `r2 ${mac}`, 'r1 B']) await userMessageStorageDB.remove({ key });
});

test.each<[object | undefined, string, boolean?]>([
  [{ result: null }, 'apply'],
  [relation({ releStatus: '0', releType: '1' }), 'accept'],
  [relation({ releStatus: '0', releType: '0' }), 'wait'],
  [relation({ releStatus: '2', releType: '1' }), 'apply'],
  [relation({ releStatus: '2' }), 'reject'],
  [relation({ releStatus: '7' }), 'unknown'],
  [{ success: false, errorMsg: ['Please login again'] }, 'unknown'],
  [undefined, 'unknown', true],
])('the answer %j shows "%s"', async (answer, step, isLost = false) => {
  mockBackEnd({ [query]: () => answer });
  const screen = openPairing();
  await advanceTime(20_000);
  expect([
    screen.state.step,
    screen.state.isLost,
    isOverlayShown(screen.chat),
    screen.mockedNavigation.openedRoutes,
  ]).toEqual([step, isLost, false, []]);
});

test('messages go to the other clock, retained; the end of the relation goes to both', async () => {
  const screen = await openPairedChat();
  screen.backEnd.answers[path('cancelDeviceRelevance')] = {};
  screen.chat.sendText('a"\\b');
  screen.chat.sendEmoji(3);
  screen.chat.sendEffect('roboot', 4);
  screen.cancel();
  confirmAlert();
  await advanceTime();
  expect(takeClockCalls()).toEqual([
    `InteractionB 1 retained {"method":"text","content":"a\\"\\\\b",${time}}`,
    `InteractionB 1 retained {"method":"emoji","content":3,${time}}`,
    `InteractionB 1 retained {"method":"roboot","content":4,${time}}`,
    `Interaction 1 retained {"method":"relieve","content":0,${time}}`,
    `InteractionB 1 retained {"method":"relieve","content":0,${time}}`,
  ]);
  expect(shownMessages(screen)).toEqual(['1 a"\\b', '1 3']);
});

test('an empty text is sent, but not right behind another', async () => {
  const screen = await openPairedChat();
  const { chat } = screen;
  chat.state.input = 'hi';
  for (const after of [0, 200, 300, 700]) {
    await advanceTime(after);
    chat.sendInput();
  }
  expect(shownMessages(screen)).toEqual(['1 hi', '1 ']);
});

test('what never left is no success, and a text comes back to its field', async () => {
  const screen = await openPairedChat();
  Object.assign(mocks.broker, { isUp: false, isReachable: false });
  screen.chat.sendEffect('sound', 0);
  screen.chat.sendText('hi');
  expect(shownMessages(screen)).toEqual(['1 hi']);
  await advanceTime();
  expect([takeToast(), shownMessages(screen), screen.chat.state.input]).toEqual([undefined, [], 'hi']);
  expect(alerts).toHaveLength(1);
});

test('each message stands once, behind the stored ones, also when it comes before they are loaded', async () => {
  const first = await openPairedChat();
  first.chat.sendText('hi');
  receiveMessage('{"method":"reply","time":5}');
  first.chat.sendText('again');
  receiveMessage('{"method":"reply","time":5}', true);
  receiveMessage('{"method":"text","content":"yo","time":6}');
  first.unmount();
  const second = openPairing();
  receiveMessage('{"method":"text","content":"yo","time":6}', true);
  receiveMessage('{"method":"text","content":"yo","time":6}');
  receiveMessage('{"method":"sound","content":1,"time":7}');
  receiveMessage('{"method":"emoji","content":2,"time":8}', true);
  await advanceTime();
  const lines = shownMessages(second).map(line => line.replace(/\d{4}-\d\d-\d\d \d\d:\d\d:\d\d/, 'time'));
  expect(lines).toEqual(['1 hi', '3 time', '2 Read', '4 time', '1 again', '2 yo', '2 yo', '2 2']);
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toHaveLength(8);
});

test('a locked store costs no stored message', async () => {
  const first = await openPairedChat();
  first.chat.sendText('old');
  first.unmount();
  const key = `r1 ${mac}`;
  Reflect.get(userMessageStorageDB, 'cache').clear();
  const locked = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('database is locked'));
  const second = await openPairedChat();
  await advanceTime(1000);
  expect(shownMessages(second)).toEqual([]);
  locked.mockRestore();
  receiveMessage('{"method":"text","content":"new","time":6}');
  second.chat.sendText('newer');
  await advanceTime();
  const expectedMessages = ['1 old', '2 new', '1 newer'];
  expect(shownMessages(second)).toEqual(expectedMessages);
  expect(await userMessageStorageDB.load({ key })).toHaveLength(expectedMessages.length);
});

test('both partners may use this phone: each has a record', async () => {
  const mine = await openPairedChat();
  mine.chat.sendText('mine');
  const theirs = openClockScreen(Interaction, { shebeiValue: device({ macAddress: 'B' }) });
  await advanceTime();
  theirs.chat.sendText('theirs');
  expect([shownMessages(mine), shownMessages(theirs)]).toEqual([['1 mine'], ['1 theirs']]);
});

test("a new partner gets an empty list, and the former one's stays stored", async () => {
  const screen = await openPairedChat();
  screen.chat.sendText('secret');
  Object.assign(screen.backEnd.answers, {
    [path('applyDeviceRelevance')]: {},
    [query]: relation({ businessId: 'r2' }),
  });
  screen.state.phonePad = '13 9 ';
  await screen.apply();
  await advanceTime();
  screen.chat.sendText('hello');
  expect(screen.backEnd.requests[1]?.query).toEqual({
    userDeviceMac: mac,
    productTypeId: 'p1',
    releUserPhone: '+86-139',
  });
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toMatchObject([{ message: 'secret' }]);
  expect(await userMessageStorageDB.load({ key: `r2 ${mac}` })).toMatchObject([{ message: 'hello' }]);
});

test('a quick reply is written once when it is left, also with its panel, unless it is only our example', async () => {
  const { chat } = await openPairedChat();
  chat.startEditingReply(0);
  chat.finishEditingReply(0);
  chat.startEditingReply(1);
  chat.changeReply(1, 'o"k');
  chat.togglePanel('emoji');
  chat.finishEditingReply(1);
  sendReport('qrep', ['yes']);
  chat.startEditingReply(0);
  chat.finishEditingReply(0);
  expect(takeClockCalls()).toEqual([
    `APPWT 1 {"method":"qrep_s","index":1,"param":"o\\"k",${time}}`,
    `APPWT 1 {"method":"qrep_s","index":0,"param":"yes",${time}}`,
  ]);
});

test('the clock is asked whether it has a quick reply, and its answer leaves alone what is being typed', async () => {
  const { chat } = await openPairedChat();
  for (const row of [0, 1]) {
    chat.startEditingReply(row);
    chat.changeReply(row, 'new');
    if (row === 0) chat.finishEditingReply(row);
  }
  takeClockCalls();
  await advanceTime(10_000);
  expect(takeClockCalls()).toEqual(requestTexts('qrep_f'));
  sendReport('qrep', ['hello', 'thank u']);
  expect(chat.state.quickList).toEqual(['hello', 'new']);
});
