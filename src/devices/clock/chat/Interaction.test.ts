import { beforeEach, expect, test, vi } from 'vitest';

import { keyValue } from '../../../platform/storage/keyValue';
import { pause } from '../../../platform/timers';
import { alerts } from '../../../shell/alerts';
import { globals } from '../../../shell/globals';
import { userMessageStorageDB } from '../../../shell/storage';
import {
  confirmAlert,
  queryTexts,
  isOverlayShown,
  mocks,
  createDevice,
  mac,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpeningCalls,
  timeField,
} from '../../../testing/clock';
import { mockBackEnd, takeToast, discardBrokerCalls } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { getChatHistory } from '../../kit/chat/ChatHistory';
import { Interaction } from './Interaction';

setUpClockTests();

const openInteraction = () => openClockScreen(Interaction, { shebeiValue: createDevice() });

testOpeningCalls([['the chat', openInteraction, ['+Interaction 0', '+PROWT 0', ...queryTexts('qrep_f')]]]);

const getPath = (name: string) => `/api/deviceRelevance/${name}`;
const queryPath = getPath('getReleUserPhoneList');
const createPairingAnswer = (more = {}) => ({
  result: { releStatus: '1', userDeviceMac: 'B', businessId: 'r1', ...more },
});
const receiveMessage = (text: string, retained = false) => mocks.broker.deliver(`Interaction${mac}`, text, retained);
const shownMessages = ({ chat }: Interaction) =>
  chat.history.state.messageList.map(({ type, message }) => `${type} ${message}`);
async function openPairedChat() {
  const backEnd = mockBackEnd({ [queryPath]: createPairingAnswer() });
  const screen = openInteraction();
  await flushPromises();
  discardBrokerCalls();
  return Object.assign(screen, { backEnd });
}
beforeEach(async () => {
  // This removes the histories of the previous test from the memory.
  globals.accountChangeCount++;
  for (const key of [`r1 ${mac}`, `r2 ${mac}`, 'r1 B']) await userMessageStorageDB.remove({ key });
});

test.each<[object | undefined, string, boolean?]>([
  [{ result: null }, 'apply'],
  [createPairingAnswer({ releStatus: '0', releType: '1' }), 'accept'],
  [createPairingAnswer({ releStatus: '0', releType: '0' }), 'wait'],
  [createPairingAnswer({ releStatus: '2', releType: '1' }), 'apply'],
  [createPairingAnswer({ releStatus: '2' }), 'reject'],
  [createPairingAnswer({ releStatus: '7' }), 'unknown'],
  [{ success: false, errorMsg: ['Please login again'] }, 'unknown'],
  [undefined, 'unknown', true],
])('after the response %j, shows the step "%s"', async (answer, step, isLost = false) => {
  mockBackEnd({ [queryPath]: () => answer });
  const screen = openInteraction();
  await advanceTime(20_000);
  expect([
    screen.state.step,
    screen.state.hasLoadingFailed,
    isOverlayShown(screen.chat),
    screen.mockedNavigation.openedRoutes,
  ]).toEqual([step, isLost, false, []]);
});

test('sends retained messages to the partner, and the end of the pairing to both clocks', async () => {
  const screen = await openPairedChat();
  screen.backEnd.answers[getPath('cancelDeviceRelevance')] = {};
  screen.chat.sendText('a"\\b');
  screen.chat.sendEmoji(3);
  screen.chat.sendEffect('roboot', 4);
  screen.cancel();
  confirmAlert();
  await flushPromises();
  expect(takeClockCalls()).toEqual([
    `InteractionB 1 retained {"method":"text","content":"a\\"\\\\b",${timeField}}`,
    `InteractionB 1 retained {"method":"emoji","content":3,${timeField}}`,
    `InteractionB 1 retained {"method":"roboot","content":4,${timeField}}`,
    `Interaction 1 retained {"method":"relieve","content":0,${timeField}}`,
    `InteractionB 1 retained {"method":"relieve","content":0,${timeField}}`,
  ]);
  expect(shownMessages(screen)).toEqual(['1 a"\\b', '1 3']);
});

test('sends nothing without a text', async () => {
  const screen = await openPairedChat();
  for (const text of ['', ' ']) screen.chat.sendText(text);
  expect([takeClockCalls(), shownMessages(screen)]).toEqual([[], []]);
});

test('removes lost messages, and puts a lost text back into the input field', async () => {
  const screen = await openPairedChat();
  Object.assign(mocks.broker, { isConnected: false, isReachable: false });
  screen.chat.sendEffect('sound', 0);
  screen.chat.sendText('hi');
  expect(shownMessages(screen)).toEqual(['1 hi']);
  await flushPromises();
  expect([takeToast(), shownMessages(screen), screen.chat.state.input]).toEqual([undefined, [], 'hi']);
  expect(alerts).toHaveLength(1);
});

test('shows each message once and after the stored ones, even if it arrives before they are loaded', async () => {
  const first = await openPairedChat();
  first.chat.sendText('hi');
  receiveMessage('{"method":"reply","time":5}');
  first.chat.sendText('again');
  receiveMessage('{"method":"reply","time":5}', true);
  receiveMessage('{"method":"text","content":"yo","time":6}');
  first.unmount();
  const second = openInteraction();
  receiveMessage('{"method":"text","content":"yo","time":6}', true);
  receiveMessage('{"method":"text","content":"yo","time":6}');
  receiveMessage('{"method":"sound","content":1,"time":7}');
  receiveMessage('{"method":"emoji","content":2,"time":8}', true);
  await flushPromises();
  const lines = shownMessages(second).map(line => line.replace(/\d{4}-\d\d-\d\d \d\d:\d\d:\d\d/, 'time'));
  expect(lines).toEqual(['1 hi', '3 time', '2 Read', '4 time', '1 again', '2 yo', '2 yo', '2 2']);
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toHaveLength(8);
});

test('collects the messages that arrive while the chat is closed, until the user signs out', async () => {
  const first = await openPairedChat();
  first.unmount();
  for (const content of ['One', 'Two', 'Three']) receiveMessage(`{"method":"text","content":"${content}","time":6}`);
  receiveMessage('{"method":"text","content":"Three","time":6}', true);
  const second = await openPairedChat();
  expect(shownMessages(second)).toEqual(['2 One', '2 Two', '2 Three']);
  second.unmount();
  globals.accountChangeCount++;
  receiveMessage('{"method":"text","content":"Four","time":7}');
  expect(shownMessages(await openPairedChat())).toEqual(['2 One', '2 Two', '2 Three']);
});

test('saves the messages that arrive before the chat is first opened, so that a restart keeps them', async () => {
  mockBackEnd({ [queryPath]: createPairingAnswer() });
  getChatHistory(mac);
  for (const content of ['One', 'Two']) receiveMessage(`{"method":"text","content":"${content}","time":6}`);
  await flushPromises();
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toMatchObject([{ message: 'One' }, { message: 'Two' }]);
});

test('messages after the end of a pairing belong to the next one', async () => {
  const first = await openPairedChat();
  first.unmount();
  receiveMessage('{"method":"text","content":"Old","time":6}');
  mockBackEnd({ [queryPath]: createPairingAnswer({ businessId: 'r2' }) });
  receiveMessage('{"method":"relieve","content":0,"time":7}');
  receiveMessage('{"method":"text","content":"New","time":8}');
  const second = openInteraction();
  await flushPromises();
  expect(shownMessages(second)).toEqual(['2 New']);
});

test('follows what the other user does with the pairing, without showing errors', async () => {
  const backEnd = mockBackEnd({ [queryPath]: createPairingAnswer({ releStatus: '0' }) });
  const screen = openInteraction();
  await flushPromises();
  expect(screen.state.step).toBe('wait');
  backEnd.answers[queryPath] = { success: false, errorMsg: ['busy'] };
  await advanceTime(5000);
  expect([screen.state.step, takeToast()]).toEqual(['wait', undefined]);
  backEnd.answers[queryPath] = createPairingAnswer();
  await advanceTime(5000);
  expect(screen.state.step).toBe('chat');
  // This message is still from the pairing before.
  receiveMessage('{"method":"relieve","content":0,"time":6}', true);
  await flushPromises();
  expect(screen.state.step).toBe('chat');
  backEnd.answers[queryPath] = { result: null };
  receiveMessage('{"method":"relieve","content":0,"time":7}');
  await flushPromises();
  expect(screen.state.step).toBe('apply');
});

test('shows the result of a pairing request even if each response takes longer than the time between two requests', async () => {
  let pairing: object = createPairingAnswer({ releStatus: '0' });
  const respondLater = async () => {
    const response = pairing;
    await pause(7000);
    return response;
  };
  const cancelPath = getPath('cancelDeviceRelevance');
  mockBackEnd({ [queryPath]: respondLater, [cancelPath]: () => ((pairing = { result: null }), {}) });
  const screen = openInteraction();
  await advanceTime(7000);
  expect(screen.state.step).toBe('wait');
  pairing = createPairingAnswer();
  await advanceTime(12_000);
  expect(screen.state.step).toBe('chat');

  pairing = createPairingAnswer({ releStatus: '0' });
  void screen.queryDevice();
  await advanceTime(5000);
  screen.cancel();
  confirmAlert();
  await advanceTime(5000);
  expect(screen.state.step).toBe('apply');
});

test('keeps the stored messages if the storage is locked at first', async () => {
  const first = await openPairedChat();
  first.chat.sendText('old');
  first.unmount();
  globals.accountChangeCount++;
  const key = `r1 ${mac}`;
  Reflect.get(userMessageStorageDB, 'cache').clear();
  const locked = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('database is locked'));
  const second = await openPairedChat();
  await advanceTime(1000);
  expect(shownMessages(second)).toEqual([]);
  locked.mockRestore();
  receiveMessage('{"method":"text","content":"new","time":6}');
  second.chat.sendText('newer');
  await flushPromises();
  const expectedMessages = ['1 old', '2 new', '1 newer'];
  expect(shownMessages(second)).toEqual(expectedMessages);
  expect(await userMessageStorageDB.load({ key })).toHaveLength(expectedMessages.length);
});

test('has separate histories for two partners who use the same phone', async () => {
  const mine = await openPairedChat();
  mine.chat.sendText('mine');
  const theirs = openClockScreen(Interaction, { shebeiValue: createDevice({ macAddress: 'B' }) });
  await flushPromises();
  theirs.chat.sendText('theirs');
  expect([shownMessages(mine), shownMessages(theirs)]).toEqual([['1 mine'], ['1 theirs']]);
});

test('starts an empty history for a new partner, and keeps the old one in the storage', async () => {
  const screen = await openPairedChat();
  screen.chat.sendText('secret');
  Object.assign(screen.backEnd.answers, {
    [getPath('applyDeviceRelevance')]: {},
    [queryPath]: createPairingAnswer({ businessId: 'r2' }),
  });
  screen.state.phonePad = '13 9 ';
  await screen.apply();
  await flushPromises();
  screen.chat.sendText('hello');
  expect(screen.backEnd.requests[1]?.query).toEqual({
    userDeviceMac: mac,
    productTypeId: 'p1',
    releUserPhone: '+86-139',
  });
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toMatchObject([{ message: 'secret' }]);
  expect(await userMessageStorageDB.load({ key: `r2 ${mac}` })).toMatchObject([{ message: 'hello' }]);
});

test('saves a quick reply once when the user leaves its field or closes the panel, unless it is an unchanged example', async () => {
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
    `APPWT 1 {"method":"qrep_s","index":1,"param":"o\\"k",${timeField}}`,
    `APPWT 1 {"method":"qrep_s","index":0,"param":"yes",${timeField}}`,
  ]);
});

test('queries the quick replies after a change, and keeps the text that the user is typing', async () => {
  const { chat } = await openPairedChat();
  for (const row of [0, 1]) {
    chat.startEditingReply(row);
    chat.changeReply(row, 'new');
    if (row === 0) chat.finishEditingReply(row);
  }
  discardBrokerCalls();
  await advanceTime(10_000);
  expect(takeClockCalls()).toEqual(queryTexts('qrep_f'));
  sendReport('qrep', ['hello', 'thank u']);
  expect(chat.state.quickList).toEqual(['hello', 'new']);
});
