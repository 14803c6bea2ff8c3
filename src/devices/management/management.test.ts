import { beforeEach, expect, test, vi } from 'vitest';

import type { Screen } from '../../navigation/Screen';
import { alerts } from '../../shell/alerts';
import { addListener, type EventName } from '../../shell/events';
import { speak, t } from '../../shell/i18n';
import { type Asked, testBackEnd, testPlace } from '../../testing/desk';
import { toasts } from '../../widgets/overlay/overlays';
import { AddCategory } from './categories/AddCategory';
import { AddShare } from './sharing/AddShare';
import { CategoryList } from './categories/CategoryList';
import { EditCategory } from './categories/EditCategory';
import { ManageDevices } from './sorting/ManageDevices';
import { MoveDevices } from './sorting/MoveDevices';
import { ShareList } from './sharing/ShareList';

const path = (name: string) => `/api/userDevice/${name}`;
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const signInAgain = { success: false, errorMsg: ['Please login again'] };
const refusal = { success: false, errorMsg: ['No'] };

const home = { businessId: 'c1', name: 'Home' };
const shed = { businessId: 'c2', name: 'Shed' };
const received = { businessId: 'c3', name: '接收到的分享设备' };
const inside: Record<string, object[]> = {
  c1: [
    { businessId: '20', nickName: 'Lamp' },
    { businessId: '3', nickName: 'Fan' },
  ],
  c2: [{ businessId: '1', nickName: 'Pump' }],
};

/** A back end with two categories and one for received devices, and a record of the events. */
function desk(answers: Parameters<typeof testBackEnd>[0] = {}) {
  const told: string[] = [];
  const names: EventName[] = [
    'refGetSheBeiFenLei',
    'refFenLeiGuanLi',
    'refSheBeiFenLei',
    'refSheBeiFenLeiShanChuFenLei',
    'refSheBeiFenXiangToRen',
    'refSheBeiZaiXian',
    'getSheBeiFenXiangToRen',
  ];
  for (const name of names) addListener(name, () => void told.push(name));
  const backEnd = testBackEnd({
    [path('getAllUserDeviceClassify')]: { result: [home, shed, received] },
    [path('getDevicesByClassifyId')]: ({ query }: Asked) => ({ result: inside[query.classifyId!] ?? [] }),
    ...answers,
  });
  const sent = (name: string) => backEnd.asked.filter(one => one.path === path(name)).map(one => one.text);
  return { ...backEnd, told, sent };
}

/** The next answer of one path comes this much later. */
function late(name: string, ms: number) {
  const fast = fetch;
  let waits = true;
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    const answer = await fast(address, init);
    if (waits && address.includes(path(name))) {
      waits = false;
      await new Promise(resolve => setTimeout(resolve, ms));
    }
    return answer;
  });
}

beforeEach(() => {
  vi.useFakeTimers();
  speak('en');
  toasts.middle = undefined;
  alerts.clear();
});

test('ticked devices are moved and deleted in the order of ticking', async () => {
  const { sent, answers, told } = desk({
    [path('updateUserDeviceClassifyIdBatch')]: refusal,
    [path('deleteUserDeviceBatch')]: { successMsg: ['Gone'] },
  });
  const screen = new ManageDevices(testPlace());
  const { groups } = screen;
  screen.begin();
  await pass();
  for (const { businessId } of [home, shed]) await groups.getSheBeiByClassiftId(businessId);
  groups.xuanZhongDevice('3', 'Fan');
  groups.xuanZhongDevice('20', 'Lamp');
  groups.xuanZhongDevice('1', 'Pump');
  groups.xuanZhongDevice('3', 'Fan');
  groups.xuanZhongDevice('3', 'Fan');
  await groups.getSheBeiByClassiftId('c1');
  expect(screen.deleteSheBeiName).toBe('Lamp;Pump;Fan');

  await screen.yiDongSheBei(shed);
  expect(toasts.middle?.text).toBe('No');
  expect(groups.state.xuanZhongDeviceList.size).toBe(3);
  answers[path('updateUserDeviceClassifyIdBatch')] = {};
  await screen.yiDongSheBei(shed);
  await pass();
  const moved = '{deviceBusinessIds:["20","1","3"],userClassifyBusinessId:"c2"}';
  expect(sent('updateUserDeviceClassifyIdBatch')).toEqual([moved, moved]);
  expect(groups.state.xuanZhongDeviceList.size).toBe(0);
  expect(groups.state.sheBeiFenLeiData).toEqual([home, shed, received]);

  groups.xuanZhongDevice('20', 'Lamp');
  await screen.shanChuSheBei();
  expect(sent('deleteUserDeviceBatch')).toEqual(['{deviceBusinessIds:["20"]}']);
  expect(toasts.middle?.text).toBe('Gone');
  screen.end();
  expect(told).toEqual(['refGetSheBeiFenLei']);
});

test('the devices of a group are asked for once, and a late one is asked for anew', async () => {
  const { groups } = new ManageDevices(testPlace());
  const { asked, answers } = desk();
  await groups.getSheBeiFenLei();
  for (const zhanKai of [true, false, true]) {
    await groups.getSheBeiByClassiftId('c1');
    expect(groups.state.sheBeiFenLeiData[0]).toMatchObject({ zhanKai, devices: inside.c1 });
  }
  expect(asked.filter(one => one.path === path('getDevicesByClassifyId'))).toHaveLength(1);

  for (const [after, expected] of [
    [
      [received, shed, home],
      [received, { ...shed, zhanKai: true, devices: [expect.objectContaining({ nickName: 'Drain' })] }, home],
    ],
    [
      [received, home],
      [received, home],
    ],
  ]) {
    answers[path('getAllUserDeviceClassify')] = { result: [home, shed] };
    await groups.getSheBeiFenLei();
    late('getDevicesByClassifyId', 500);
    void groups.getSheBeiByClassiftId('c2');
    await pass(100);
    answers[path('getAllUserDeviceClassify')] = { result: after };
    answers[path('getDevicesByClassifyId')] = { result: [{ businessId: '1', nickName: 'Drain' }] };
    await groups.getSheBeiFenLei();
    await pass(500);
    expect(groups.state.sheBeiFenLeiData).toEqual(expected);
  }
});

test('the order that was dragged is saved, also when the rows were loaded anew meanwhile', async () => {
  const { sent, told } = desk({ [path('batchUpdateSort')]: { successMsg: ['Saved'] } });
  const place = testPlace<{ navigateCaoZuoPress: () => void }>();
  const screen = new CategoryList(place);
  const { state } = screen;
  screen.begin();
  await pass();
  place.params.navigateCaoZuoPress?.();
  screen.save();
  expect([state.isCaoZuo, toasts.middle?.text]).toEqual([true, t('排序未发生变化')]);

  screen.step('c1', -1);
  expect(state.isShuJuBianGeng).toBe(false);
  screen.step('c1', 1);
  screen.moved(state.sheBeiFenLeiData.toReversed());
  await screen.getSheBeiFenLei();
  expect(state.sheBeiFenLeiData).toEqual([home, shed, received]);
  screen.save();
  await pass();
  expect(sent('batchUpdateSort')).toEqual([
    '[{"businessId":"c3","sort":0},{"businessId":"c1","sort":1},{"businessId":"c2","sort":2}]',
  ]);
  expect(state).toMatchObject({ isCaoZuo: false, isShuJuBianGeng: false });

  screen.edit(received);
  screen.edit(home);
  expect(place.opened).toEqual([['FenLeiGuanLiEditAndDeleteScreen', { fenLeiData: home }]]);
  screen.end();
  expect(told).toEqual(['refGetSheBeiFenLei']);
});

test('a dragged order outlives the header button and a refusal, but not "cancel"', async () => {
  const { sent } = desk({ [path('batchUpdateSort')]: refusal });
  const screen = new CategoryList(testPlace());
  screen.begin();
  await pass();
  const orders = () => [sent('batchUpdateSort').length, screen.state.sheBeiFenLeiData[0]?.name];
  screen.navigateCaoZuoPress();
  screen.moved([shed, home, received]);
  screen.navigateCaoZuoPress();
  screen.navigateCaoZuoPress();
  screen.save();
  await pass();
  expect([...orders(), toasts.middle?.text]).toEqual([1, 'Shed', 'No']);
  screen.navigateCaoZuoPress();
  screen.save();
  await pass();
  expect(orders()).toEqual([2, 'Shed']);
  screen.navigateCaoZuoPress();
  screen.cancel();
  await pass();
  screen.navigateCaoZuoPress();
  screen.save();
  expect(orders()).toEqual([2, 'Home']);
});

test('a category is renamed as typed, filled from others, and deleted with one way back', async () => {
  const { sent, told, asked } = desk({
    [path('updateUserDeviceClassify')]: {},
    [path('deleteUserDevice')]: {},
    [path('deleteUserDeviceClassify')]: {},
    [path('updateUserDeviceClassifyIdBatch')]: {},
  });
  const place = testPlace({ fenLeiData: home });
  const screen = new EditCategory(place);
  screen.begin();
  await pass();
  screen.state.xiuGaiSheBeiFenLei = 'My "den"\\';
  await screen.xiuGaiFenLei();
  expect(sent('updateUserDeviceClassify')).toEqual([String.raw`{businessId:"c1",name:"My \"den\"\\"}`]);
  expect(screen.state.fenLeiData.name).toBe('My "den"\\');

  // What was moved here must show when the user comes back.
  screen.moveDevices();
  const above = new MoveDevices(testPlace(place.opened[0]?.[1]));
  above.begin();
  await pass();
  above.groups.xuanZhongDevice('1', 'Pump');
  inside.c1!.push({ businessId: '1', nickName: 'Pump' });
  await above.yiDongSheBei();
  await pass();
  inside.c1!.pop();
  expect(sent('updateUserDeviceClassifyIdBatch')).toEqual(['{deviceBusinessIds:["1"],userClassifyBusinessId:"c1"}']);
  expect(screen.state.devices).toHaveLength(3);

  screen.askToDelete(screen.state.devices![1]!);
  await screen.shanChuSheBei();
  expect(sent('deleteUserDevice')).toEqual(['{businessId:"3"}']);
  expect(asked.at(-1)?.path).toBe(path('getDevicesByClassifyId'));

  await screen.shanChuFenLei();
  await pass(999);
  expect(place.closed).toBe(0);
  await pass(1);
  expect(place.closed).toBe(1);
  await screen.shanChuFenLei();
  screen.end();
  await pass(5000);
  expect(place.closed).toBe(1);
  expect(told).toEqual(['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei']);
});

test('a new category takes any name but none', async () => {
  const { sent, told, answers } = desk();
  const place = testPlace<Record<string, unknown>>();
  const screen = new AddCategory(place);
  screen.begin();
  await screen.tianJiaXinFenLei();
  expect([toasts.middle?.text, sent('createUserDeviceClassify').length]).toEqual([t('SC1000119'), 0]);

  screen.state.xinJianSheBeiMingCheng = ' "a"\n';
  await screen.tianJiaXinFenLei();
  expect(alerts[0]?.message).toMatch(/^ERR00019TypeError/);
  answers[path('createUserDeviceClassify')] = signInAgain;
  await screen.tianJiaXinFenLei();
  expect(place.opened).toEqual([['SignedOut', undefined]]);
  answers[path('createUserDeviceClassify')] = {};
  await screen.tianJiaXinFenLei();
  expect(sent('createUserDeviceClassify').at(-1)).toBe(String.raw`{name:" \"a\"\n"}`);
  screen.end();
  await pass(5000);
  expect([place.closed, told]).toEqual([0, ['refFenLeiGuanLi', 'refSheBeiFenLei']]);
});

test('a device is shared with a number or an address', async () => {
  const { sent, told, answers } = desk();
  const place = testPlace({ nickName: 'Lamp', sheBeiBusinessId: 'd1' });
  const screen = new AddShare(place);
  const { state } = screen;
  screen.begin();
  expect([state.textQuHaoInputName, screen.isNumber]).toEqual(['China', true]);
  await screen.xinZengFenXiangRen();
  expect([toasts.middle?.text, sent('createDeviceShare').length]).toEqual([t('SC100034'), 0]);

  state.phonePad = ' 138 0013 8001';
  await screen.xinZengFenXiangRen();
  expect(alerts[0]?.message).toMatch(/^TypeError/);
  answers[path('createDeviceShare')] = signInAgain;
  await screen.xinZengFenXiangRen();
  expect([toasts.middle?.text, place.opened, place.closed]).toEqual(['Please login again', [], 0]);

  answers[path('createDeviceShare')] = {};
  Object.assign(state, { textQuHaoInputValue: '+1', phonePad: 'a"b@c.de' });
  late('createDeviceShare', 100);
  void screen.xinZengFenXiangRen();
  screen.end();
  await pass(100);
  expect(sent('createDeviceShare')).toEqual([
    '{businessId:"d1",shareUserPhone:"+86-13800138001"}',
    '{businessId:"d1",shareUserPhone:"+86-13800138001"}',
    String.raw`{businessId:"d1",shareUserPhone:"+1-a\"b@c.de"}`,
  ]);
  expect(told).toEqual(['getSheBeiFenXiangToRen', 'refSheBeiFenXiangToRen']);
});

test('a share is taken back, and the screens below hear of the end', async () => {
  const shares = [{ businessId: 'u1', phone: '+86-138' }];
  const { sent, told, answers } = desk({
    [path('getDeviceShareUsers')]: () => ({ result: shares }),
    [path('deleteDeviceShare')]: refusal,
  });
  const screen = new ShareList(testPlace({ businessId: 'd1', nickName: 'Lamp' }));
  screen.begin();
  await pass();
  screen.askToRemove(shares[0]!);
  await screen.quXiaoFenXiang(screen.state.fenXiangRenBusinessId);
  expect([screen.state.fenXiangRen, toasts.middle?.text]).toEqual([shares, 'No']);
  answers[path('deleteDeviceShare')] = () => ({ result: shares.pop() });
  await screen.quXiaoFenXiang('u1');
  await pass();
  expect(sent('deleteDeviceShare').at(-1)).toBe('{businessId:"d1",userBusinessId:"u1"}');
  expect(screen.state.fenXiangRen).toEqual([]);
  screen.end();
  expect(told).toEqual(['refSheBeiFenXiangToRen', 'refSheBeiZaiXian']);
});

test('what the back end does after its page was left still reaches the pages below', async () => {
  const { told, answers } = desk();
  const names = [
    'createUserDeviceClassify',
    'updateUserDeviceClassify',
    'deleteUserDeviceClassify',
    'batchUpdateSort',
    'deleteUserDeviceBatch',
    'deleteDeviceShare',
  ];
  for (const name of names) answers[path(name)] = {};
  /** Begins the work, leaves, and gives the events that come with the late answer. */
  const afterLeaving = async <S extends Screen>(screen: S, act: (screen: S) => unknown) => {
    screen.begin();
    await pass();
    void act(screen);
    screen.end();
    told.length = 0;
    await pass();
    return told.splice(0);
  };
  const category = () => new EditCategory(testPlace({ fenLeiData: home }));
  const adding = new AddCategory(testPlace<Record<string, unknown>>());
  adding.state.xinJianSheBeiMingCheng = 'Den';
  expect([
    await afterLeaving(adding, screen => screen.tianJiaXinFenLei()),
    await afterLeaving(category(), screen => screen.xiuGaiFenLei()),
    await afterLeaving(category(), screen => screen.shanChuFenLei()),
    await afterLeaving(new CategoryList(testPlace()), screen => screen.batchUpdateSort([])),
    await afterLeaving(new ManageDevices(testPlace<Record<string, unknown>>()), screen => screen.shanChuSheBei()),
    await afterLeaving(new ShareList(testPlace({ businessId: 'd1' })), screen => screen.quXiaoFenXiang('u1')),
  ]).toEqual([
    ['refFenLeiGuanLi', 'refSheBeiFenLei'],
    ['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei'],
    ['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei'],
    ['refGetSheBeiFenLei'],
    ['refGetSheBeiFenLei'],
    ['refSheBeiFenXiangToRen'],
  ]);
});

test('a list that is lost on its way is not an empty one, and can be asked for again', async () => {
  const { answers } = desk();
  const screen = new ShareList(testPlace({ businessId: 'd1' }));
  screen.begin();
  expect(screen.state).toMatchObject({ fenXiangRen: undefined, isLost: false });
  await pass();
  expect(screen.state).toMatchObject({ fenXiangRen: undefined, isLost: true });
  answers[path('getDeviceShareUsers')] = { result: [null, { businessId: 'u1' }] };
  await screen.getSheBeiFenXiangToRen();
  expect(screen.state).toMatchObject({ fenXiangRen: [{ businessId: 'u1', phone: '' }], isLost: false });
});
