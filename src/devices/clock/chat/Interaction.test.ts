import { beforeEach, expect, test, vi } from 'vitest';

import { keyValue } from '../../../platform/storage/keyValue';
import { alerts } from '../../../shell/alerts';
import { userMessageStorageDB } from '../../../shell/storage';
import {
  agree,
  asked,
  covered,
  desk,
  device,
  mac,
  open,
  pass,
  says,
  steps,
  testClock,
  testOpenings,
  time,
} from '../../../testing/clock';
import { testBackEnd, toasted } from '../../../testing/desk';
import { Interaction } from './Interaction';

testClock();

const pairing = () => open(Interaction, { shebeiValue: device() });

testOpenings([['pairing', pairing, ['+Interaction 0', '+PROWT 0', ...asked('qrep_f')]]]);

const path = (name: string) => `/api/deviceRelevance/${name}`;
const query = path('getReleUserPhoneList');
const relation = (more = {}) => ({ result: { releStatus: '1', userDeviceMac: 'B', businessId: 'r1', ...more } });
const comes = (text: string, retained = false) => desk.broker.say(`Interaction${mac}`, text, retained);
const said = ({ chat }: Interaction) => chat.history.state.messageList.map(({ type, message }) => `${type} ${message}`);
async function paired() {
  const backEnd = testBackEnd({ [query]: relation() });
  const screen = pairing();
  await pass();
  steps();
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
  testBackEnd({ [query]: () => answer });
  const screen = pairing();
  await pass(20_000);
  expect([screen.state.step, screen.state.isLost, covered(screen.chat), screen.seen.opened]).toEqual([
    step,
    isLost,
    false,
    [],
  ]);
});

test('messages go to the other clock, retained; the end of the relation goes to both', async () => {
  const screen = await paired();
  screen.backEnd.answers[path('cancelDeviceRelevance')] = {};
  screen.chat.sendText('a"\\b');
  screen.chat.sendEmoji(3);
  screen.chat.sendEffect('roboot', 4);
  screen.cancel();
  agree();
  await pass();
  expect(steps()).toEqual([
    `InteractionB 1 retained {"method":"text","content":"a\\"\\\\b",${time}}`,
    `InteractionB 1 retained {"method":"emoji","content":3,${time}}`,
    `InteractionB 1 retained {"method":"roboot","content":4,${time}}`,
    `Interaction 1 retained {"method":"relieve","content":0,${time}}`,
    `InteractionB 1 retained {"method":"relieve","content":0,${time}}`,
  ]);
  expect(said(screen)).toEqual(['1 a"\\b', '1 3']);
});

test('an empty text is sent, but not right behind another', async () => {
  const screen = await paired();
  const { chat } = screen;
  chat.state.input = 'hi';
  for (const after of [0, 200, 300, 700]) {
    await pass(after);
    chat.sendTyped();
  }
  expect(said(screen)).toEqual(['1 hi', '1 ']);
});

test('what never left is no success, and a text comes back to its field', async () => {
  const screen = await paired();
  Object.assign(desk.broker, { up: false, reachable: false });
  screen.chat.sendEffect('sound', 0);
  screen.chat.sendText('hi');
  expect(said(screen)).toEqual(['1 hi']);
  await pass();
  expect([toasted(), said(screen), screen.chat.state.input]).toEqual([undefined, [], 'hi']);
  expect(alerts).toHaveLength(1);
});

test('each message stands once, behind the stored ones, also when it comes before they are loaded', async () => {
  const first = await paired();
  first.chat.sendText('hi');
  comes('{"method":"reply","time":5}');
  first.chat.sendText('again');
  comes('{"method":"reply","time":5}', true);
  comes('{"method":"text","content":"yo","time":6}');
  first.end();
  const second = pairing();
  comes('{"method":"text","content":"yo","time":6}', true);
  comes('{"method":"text","content":"yo","time":6}');
  comes('{"method":"sound","content":1,"time":7}');
  comes('{"method":"emoji","content":2,"time":8}', true);
  await pass();
  const lines = said(second).map(line => line.replace(/\d{4}-\d\d-\d\d \d\d:\d\d:\d\d/, 'time'));
  expect(lines).toEqual(['1 hi', '3 time', '2 Read', '4 time', '1 again', '2 yo', '2 yo', '2 2']);
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toHaveLength(8);
});

test('a locked store costs no stored message', async () => {
  const first = await paired();
  first.chat.sendText('old');
  first.end();
  const key = `r1 ${mac}`;
  Reflect.get(userMessageStorageDB, 'cache').clear();
  const locked = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('database is locked'));
  const second = await paired();
  await pass(1000);
  expect(said(second)).toEqual([]);
  locked.mockRestore();
  comes('{"method":"text","content":"new","time":6}');
  second.chat.sendText('newer');
  await pass();
  const all = ['1 old', '2 new', '1 newer'];
  expect(said(second)).toEqual(all);
  expect(await userMessageStorageDB.load({ key })).toHaveLength(all.length);
});

test('both partners may use this phone: each has a record', async () => {
  const mine = await paired();
  mine.chat.sendText('mine');
  const theirs = open(Interaction, { shebeiValue: device({ macAddress: 'B' }) });
  await pass();
  theirs.chat.sendText('theirs');
  expect([said(mine), said(theirs)]).toEqual([['1 mine'], ['1 theirs']]);
});

test("a new partner gets an empty list, and the former one's stays stored", async () => {
  const screen = await paired();
  screen.chat.sendText('secret');
  Object.assign(screen.backEnd.answers, {
    [path('applyDeviceRelevance')]: {},
    [query]: relation({ businessId: 'r2' }),
  });
  screen.state.phonePad = '13 9 ';
  await screen.apply();
  await pass();
  screen.chat.sendText('hello');
  expect(screen.backEnd.asked[1]?.query).toEqual({
    userDeviceMac: mac,
    productTypeId: 'p1',
    releUserPhone: '+86-139',
  });
  expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toMatchObject([{ message: 'secret' }]);
  expect(await userMessageStorageDB.load({ key: `r2 ${mac}` })).toMatchObject([{ message: 'hello' }]);
});

test('a quick reply is written once when it is left, also with its panel, unless it is only our example', async () => {
  const { chat } = await paired();
  chat.enterQuick(0);
  chat.leaveQuick(0);
  chat.enterQuick(1);
  chat.typeQuick(1, 'o"k');
  chat.toggle('emoji');
  chat.leaveQuick(1);
  says('qrep', ['yes']);
  chat.enterQuick(0);
  chat.leaveQuick(0);
  expect(steps()).toEqual([
    `APPWT 1 {"method":"qrep_s","index":1,"param":"o\\"k",${time}}`,
    `APPWT 1 {"method":"qrep_s","index":0,"param":"yes",${time}}`,
  ]);
});

test('the clock is asked whether it has a quick reply, and its answer leaves alone what is being typed', async () => {
  const { chat } = await paired();
  for (const row of [0, 1]) {
    chat.enterQuick(row);
    chat.typeQuick(row, 'new');
    if (row === 0) chat.leaveQuick(row);
  }
  steps();
  await pass(10_000);
  expect(steps()).toEqual(asked('qrep_f'));
  says('qrep', ['hello', 'thank u']);
  expect(chat.state.quickList).toEqual(['hello', 'new']);
});
