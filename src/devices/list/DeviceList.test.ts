import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { localGroupId, type UserDeviceClassify } from '../../accounts/categories';
import { permissions } from '../../platform/permissions';
import { alerts } from '../../shell/alerts';
import { BleModuleDianYuan } from '../../shell/links/ble';
import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { speak } from '../../shell/i18n';
import { mqttClient } from '../../shell/links/mqtt';
import { settings } from '../../shell/settings';
import {
  forGood,
  storage,
  userBlueDevicesStorageDB,
  userLoginStorageDB,
  userXuanZhongFenLeiStorageDB,
} from '../../shell/storage';
import { testBackEnd, testBroker, testPlace, testSecrets } from '../../testing/desk';
import { toasts } from '../../widgets/overlay/overlays';
import type { DeviceRecord } from '../record';
import { DeviceList } from './DeviceList';
import { layRows } from './Grid';
import { live } from './live';

const { products } = settings;
const device = (name: string, more: Partial<DeviceRecord> = {}): DeviceRecord => ({
  businessId: `b-${name}`,
  macAddress: `M:${name}`,
  nickName: name,
  controllerURL: 'SheBeiCaoZuo',
  productClassifyBusinessId: products.relaySwitchClassId,
  productBusinessId: 'p',
  ...more,
});
const path = '/api/userDevice/';
let categories: UserDeviceClassify[];

let broker: ReturnType<typeof testBroker>;
let backEnd: ReturnType<typeof testBackEnd>;
/** What each category holds; a category without a row fails. */
let homes: Record<string, DeviceRecord[] | object>;
const opened: DeviceList[] = [];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  speak('en');
  toasts.middle = undefined;
  alerts.clear();
  testSecrets();
  live.forgetReports();
  categories = [
    { businessId: 'home', name: 'Home' },
    { businessId: 'shed', name: 'Shed' },
    { businessId: 'got', name: '接收到的分享设备' },
  ];
  globals.curUserPhone = '+86-13800138000';
  broker = testBroker();
  vi.spyOn(permissions, 'ask').mockResolvedValue(['denied']);
  homes = { home: [device('Lamp'), device('Fan')], shed: [device('Saw')], got: [] };
  backEnd = testBackEnd({
    [`${path}getAllUserDeviceClassify`]: () => ({ result: categories }),
    [`${path}getUserDeviceClassifyByClassifyId`]: ({ query }) => ({
      result: categories.find(({ businessId }) => businessId === query.classifyId) ?? null,
    }),
    [`${path}getDevicesByClassifyId`]: ({ query }) => {
      const held = homes[query.classifyId!];
      return Array.isArray(held) ? { result: held } : held;
    },
  });
});
afterEach(async () => {
  for (const screen of opened.splice(0)) screen.end();
  await userXuanZhongFenLeiStorageDB.remove({ key: 'localClassifyId' });
  await userBlueDevicesStorageDB.remove({ key: 'localBlueDevice' });
  await storage.remove({ key: 'lastLoginUser' });
});

const settled = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
async function open() {
  const place = testPlace<Record<string, unknown>>();
  const screen = new DeviceList(place);
  opened.push(screen);
  screen.begin();
  await settled(20);
  return { screen, place, devices: screen.devices.state, categories: screen.categories.state };
}
const names = ({ devices }: DeviceList) => devices.state.resultData.map(({ nickName }) => nickName).join(' ');
const asked = (call: string) => backEnd.asked.filter(one => one.path === path + call).length;
const onlineOf = (name: string, isOnLine: boolean | number) =>
  broker.say(`returnisonlineM:${name}`, `{"MAC":"M:${name}","isOnLine":${isOnLine},"version":"V1"}`);

test('opens with the first category; each device is subscribed, then asked in the words of every family', async () => {
  homes.home = [device('Lamp', { isHaveChild: 1 })];
  const { screen, devices, categories: shown } = await open();
  expect([shown.dangQianFenLeiId, devices.isLoadComplete]).toEqual(['home', true]);
  expect(shown.sheBeiFenLeiData.at(-1)).toEqual({ businessId: localGroupId, name: 'My Bluetooth devices' });
  expect(names(screen)).toBe('Lamp');
  expect(broker.subscribed).toEqual([
    ['newshare13800138000', 1],
    ['returnisonlineM:Lamp', 0],
    ['M:Lamp/returnisonline', 0],
    ['returnnowstatusM:Lamp', 1],
    ['M:Lamp/returnnowstatus', 1],
    ['PowerReadM:Lamp', 1],
    ['PROWTM:Lamp', 1],
    ['ClientProducerToServerM:Lamp', 1],
  ]);
  const texts = [
    ['findisonline', '{}'],
    ['findnowstatus', '{method: "getStatus", mac: "M:Lamp", commandContent: "","time":1700000000}'],
    ['ServerProducerToClient', '{"method":"find"}'],
    ['APPWT', '{"method":"find","time":1700000000}'],
    ['PowerRefresh', '{"method":"refresh", "MAC":"M:Lamp", "time":1700000000}'],
    ['APPWT', '{"method":"front","time":1700000000}'],
  ];
  expect(broker.sent).toEqual(
    texts.map(([topic, text]) => ({ topic: `${topic}M:Lamp`, text, qos: 1, retained: false })),
  );

  broker.sent.length = 0;
  emit('findnowstatus', 'M:Lamp');
  emit('refGetSheBeiFenLei');
  await settled(20);
  // Asked before, and nothing has happened since: only the channels are.
  expect(broker.sent.map(({ topic }) => topic)).toEqual(['findnowstatusM:Lamp', 'APPWTM:Lamp']);
  emit('refSheBeiFenLei');
  await settled(20);
  expect(broker.sent).toHaveLength(8);
});

test('a report is drawn at the next tick, or with whatever else is drawn; a kept one is cleared from the broker', async () => {
  const { screen } = await open();
  await settled(3500);
  const status = () => live.of('M:Lamp').status;
  expect(status()).toBeUndefined();
  broker.say('returnnowstatusM:Lamp', '{"MAC":"M:Lamp","switch":"open"}');
  expect(status()).toBeUndefined();
  await settled(2000);
  expect(status()).toBe('open');
  broker.sent.length = 0;
  broker.subscribed.length = 0;
  broker.say('returnnowstatusM:Lamp', '{"MAC":"M:Lamp","switch":"close"}', true);
  expect(status()).toBe('open');
  screen.menu.open();
  expect(status()).toBe('close');
  expect(broker.sent).toEqual(
    ['returnnowstatusM:Lamp', 'M:Lamp/returnnowstatus'].map(topic => ({ topic, text: '', qos: 1, retained: true })),
  );
  broker.say('M:Lamp/returnnowstatus', '');
  expect(broker.subscribed).toEqual([
    ['returnnowstatusM:Lamp', 1],
    ['M:Lamp/returnnowstatus', 1],
  ]);
  // A payload that would clear other topics.
  broker.sent.length = 0;
  for (const mac of ['"#"', '"a/+"', '""', '7', 'null'])
    broker.say('returnnowstatusM:Lamp', `{"MAC":${mac},"switch":"open"}`, true);
  expect(broker.sent).toEqual([]);
});

test('what devices say lands in its place, whoever says it', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  homes.home = [device('Heat', { productClassifyBusinessId: products.thermostatV2ClassId }), device('Power')];
  const { screen } = await open();
  const now = (name: string) => {
    live.draw();
    return live.of(`M:${name}`);
  };
  broker.say('ClientProducerToServerM:Power', '{"param":[1,0]}');
  expect(now('Power').status).toEqual([1, 0]);
  broker.say('PowerReadM:Power', '{"MAC":"M:Power","param":[500],"ERR":5}');
  expect(now('Power')).toMatchObject({ status: [500], comError: true });
  broker.say('PowerReadM:Power', '{"MAC":"M:Power","ERR":0}');
  expect(now('Power')).toMatchObject({ status: [500], comError: false });
  broker.say('M:Power/returnnowstatus', '{"MAC":"M:Power","type":"wenshidu","params":{"temp":20}}');
  expect(now('Power').status).toEqual({ temp: 20 });
  for (const name of ['Heat', 'Power'])
    broker.say(`PROWTM:${name}`, `{"MAC":"M:${name}","method":"find","param":[1,2],"ERR":3}`);
  expect((now('Heat').status as unknown[])[15]).toBe(1);
  expect(now('Power').status).toEqual([1, 2]);
  // Its fault is not forgotten while another category is shown.
  screen.categories.choose(categories[1]!);
  await settled(20);
  broker.say('PROWTM:Heat', '{"MAC":"M:Heat","param":[2],"ERR":3}');
  expect((now('Heat').status as unknown[])[15]).toBe(1);

  log.mockClear();
  for (const text of ['{a: open}', 'null', '']) broker.say('PROWTM:Heat', text);
  expect(log.mock.calls.map(([first]) => first as unknown)).toEqual(Array(3).fill('index error !!!!!!!!!'));
  broker.say('PROWT__proto__', '{"MAC":"__proto__","param":[9]}');
  expect(now('Heat').status).toHaveLength(16);
});

test('online flags appear together: when nearly all have answered, or after a while', async () => {
  const many = Array.from({ length: 10 }, (_, n) => device(String(n)));
  // Whatever this process has counted before is no longer enough.
  const seen = (live as unknown as { onlineChangeCount: number }).onlineChangeCount;
  live.requestedDeviceCount = seen;
  homes.home = many;
  const { screen, devices } = await open();
  const online = () => {
    live.draw();
    return many.filter(({ macAddress }) => live.of(macAddress).online).length;
  };
  for (let n = 0; n < 7; n++) onlineOf(String(n), true);
  expect(online()).toBe(0);
  expect(live.of('M:0').unknown).toBe(true);
  onlineOf('7', 1);
  expect(online()).toBe(8);
  await settled(3000);
  expect(live.of('M:9')).toMatchObject({ online: false, unknown: false });

  const shown = () => devices.resultData.filter(one => screen.menu.isShown(one)).length;
  const counts = [shown()];
  for (const turn of [() => screen.menu.switchAll(), () => screen.menu.switchError(), () => screen.menu.switchAll()]) {
    turn();
    counts.push(shown());
  }
  expect(counts).toEqual([10, 8, 0, 2]);
});

test('late answers, failed ones included, never show under another category', async () => {
  const { screen, devices, categories: shown } = await open();
  const answers: [string, (answer: object | undefined) => void][] = [];
  const plain = fetch;
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    if (!address.includes('getDevicesByClassifyId')) return plain(address, init);
    const answer = await new Promise<object | undefined>(resolve => answers.push([address.split('=')[1]!, resolve]));
    if (!answer) throw new TypeError('no answer');
    return new Response(JSON.stringify(answer));
  });
  for (let n = 0; n < 20; n++) screen.categories.choose(categories[n % 2]!);
  screen.categories.choose(categories[0]!);
  await settled();
  expect(devices).toMatchObject({ isLoadComplete: false, resultData: [] });
  expect(shown.dangQianFenLeiName).toBe('Home');
  const [last, ...others] = answers.toReversed();
  last![1]({ success: true, result: [device('Lamp')] });
  await settled();
  for (const [id, answer] of others) answer(id === 'shed' ? undefined : { success: true, result: [device('Old')] });
  await settled();
  expect(names(screen)).toBe('Lamp');
  expect(devices).toMatchObject({ isLoadComplete: true, requestFail: false });
});

test('an empty category stays in sight when nobody tells whether it still exists', async () => {
  const { screen, devices } = await open();
  homes.shed = [];
  Object.assign(backEnd.answers, { [`${path}getAllUserDeviceClassify`]: undefined });
  screen.categories.choose(categories[1]!);
  await settled(30_000);
  expect(devices).toMatchObject({ isLoadComplete: true, requestFail: false });
});

test('the last category comes back, unless it has gone or the user was quicker', async () => {
  const remember = (data: string) =>
    userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data, expires: forGood });
  await remember('shed');
  const { screen } = await open();
  expect(names(screen)).toBe('Saw');
  await remember('gone');
  emit('refSheBeiFenLeiShanChuFenLei');
  await settled(20);
  expect(names(screen)).toBe('Lamp Fan');

  await remember('shed');
  const find = backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] as (one: object) => object;
  backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] = (one: object) => {
    screen.categories.choose(categories[2]!);
    return find(one);
  };
  emit('refSheBeiFenLeiShanChuFenLei');
  await settled(20);
  expect(screen.categories.state).toMatchObject({
    dangQianFenLeiId: 'got',
    dangQianFenLeiName: 'device witch share to me',
  });

  // Nobody shares anything any more.
  backEnd.answers[`${path}getUserDeviceClassifyByClassifyId`] = find;
  categories.pop();
  emit('refGetSheBeiFenLei');
  await settled(20);
  expect(names(screen)).toBe('Lamp Fan');

  // Another phone has deleted one that the strip still shows.
  homes.shed = [];
  screen.categories.choose(categories.pop()!);
  await settled(20);
  expect(names(screen)).toBe('Lamp Fan');
});

test('without the back end: the retry page, which also tries by itself and listens once; tiles that are there stay', async () => {
  const all = backEnd.answers[`${path}getAllUserDeviceClassify`]!;
  delete backEnd.answers[`${path}getAllUserDeviceClassify`];
  const { screen, devices } = await open();
  // It asks three times more without a word.
  await settled(6900);
  expect([asked('getAllUserDeviceClassify'), devices.requestFail]).toEqual([3, false]);
  await settled(100);
  expect([asked('getAllUserDeviceClassify'), devices.requestFail]).toEqual([4, true]);
  screen.retry();
  await settled(20);
  expect([asked('getAllUserDeviceClassify'), devices.requestFail]).toEqual([5, true]);
  backEnd.answers[`${path}getAllUserDeviceClassify`] = all;
  await settled(1000);
  expect([names(screen), devices.requestFail]).toEqual(['Lamp Fan', false]);
  emit('refGetSheBeiFenLei');
  expect(asked('getAllUserDeviceClassify')).toBe(7);

  // A refusal leaves the tiles and says why; an expired sign-in leads to the sign-in screen.
  homes.home = { success: false, errorMsg: ['Busy'] };
  await settled(20);
  expect([toasts.middle?.text, devices.isLoadComplete, names(screen)]).toEqual(['Busy', false, 'Lamp Fan']);
  delete homes.home;
  emit('refGetSheBeiFenLei');
  await settled(20);
  expect([devices.requestFail, names(screen)]).toEqual([false, 'Lamp Fan']);
  homes.home = [device('Fan')];
  await settled(1000);
  expect(names(screen)).toBe('Fan');
  screen.categories.choose({ businessId: 'gone', name: 'Gone' });
  await settled(7020);
  expect([devices.requestFail, names(screen)]).toEqual([true, '']);
});

test('what is no record is left out, and a field of the wrong type costs only itself', async () => {
  categories = [null, categories[0], { businessId: 'odd', name: {} }] as never;
  const odd = { ...device('Odd'), macAddress: 7, nickName: {}, childDevices: [null, { nickName: [] }] };
  homes.home = [null, device('Lamp'), 'text', [], odd, device('Fan')];
  const { devices, categories: shown } = await open();
  expect(shown.sheBeiFenLeiData.map(({ name }) => name)).toEqual(['Home', '', 'My Bluetooth devices']);
  expect(devices.resultData).toMatchObject([
    { nickName: 'Lamp' },
    { macAddress: '7', nickName: '', childDevices: [{ nickName: '' }] },
    { nickName: 'Fan' },
  ]);
  expect(broker.subscribed).toContainEqual(['returnisonlineM:Fan', 0]);
});

test('a record without its product is asked for again three times, then shown to the user', async () => {
  const half = { ...device('Half', { productBusinessId: '' }), macAddress: undefined };
  homes.home = [device('Lamp'), half as unknown as DeviceRecord];
  const { screen, devices } = await open();
  expect(asked('getDevicesByClassifyId')).toBe(4);
  expect(names(screen)).toBe('Lamp Half');
  expect(alerts.map(({ message }) => (JSON.parse(message) as DeviceRecord).nickName)).toEqual(['Half']);
  screen.menu.switchError();
  expect(devices.resultData.map(one => screen.menu.isShown(one))).toEqual([true, true]);
  expect(broker.subscribed.filter(([topic]) => topic.includes('undefined'))).toEqual([]);
});

test('the broker goes and comes back: tiles stay, devices are asked again, a slow broker does not hold the list up', async () => {
  broker.up = false;
  broker.reachable = false;
  const { screen, devices } = await open();
  expect(names(screen)).toBe('Lamp Fan');
  broker.reachable = true;
  vi.mocked(mqttClient.connect).mockClear();
  emit('refSheBeiFenLei');
  await settled(20);
  expect(broker.subscribed.filter(([topic]) => topic === 'returnisonlineM:Fan')).toHaveLength(1);

  onlineOf('Lamp', true);
  await settled(5000);
  broker.up = false;
  screen.kaiGuan('M:Lamp', 1);
  broker.sent.length = 0;
  homes.home = [device('Lamp')];
  broker.up = true;
  emit('mqttChongLian');
  expect(names(screen)).toBe('Lamp Fan');
  await settled(20);
  expect(names(screen)).toBe('Lamp');
  expect(live.of('M:Lamp').online).toBe(true);
  expect(broker.sent.map(({ topic }) => topic)).toEqual(
    ['findisonline', 'findnowstatus', 'ServerProducerToClient', 'APPWT', 'PowerRefresh'].map(topic => `${topic}M:Lamp`),
  );
  expect(devices.requestFail).toBe(false);
});

test('commands: a relay now or never, a generator after the connect, a meter every five seconds', async () => {
  const { screen } = await open();
  broker.sent.length = 0;
  const texts = () => broker.sent.splice(0).map(({ topic, text }) => `${topic} ${text}`);
  screen.kaiGuan('M', 1);
  screen.kaiGuan('M', 0);
  expect(texts()).toEqual(
    ['close', 'open'].map(to => `ServerProducerToClientM {"method":"operate","MAC":"M","switch":"${to}"}`),
  );
  // The answer to a tap is not kept waiting.
  broker.say('returnnowstatusM', '{"MAC":"M","switch":"open"}');
  expect(live.of('M').status).toBe('open');
  broker.say('returnnowstatusM', '{"MAC":"M","switch":"close"}');
  expect(live.of('M').status).toBe('open');
  broker.up = false;
  const hurry = vi.spyOn(mqttClient, 'hurry');
  screen.kaiGuan('M', 1);
  screen.kaiGuan('M', 1);
  expect(hurry).toHaveBeenCalledTimes(2);
  expect(alerts.map(({ message }) => message)).toEqual(['Failed to send command, please check network connection']);
  screen.sheBeiSet('M', 'ONOFF', 1);
  expect(texts()).toEqual([]);
  await settled();
  expect(texts()[0]).toBe('APPWTM {"method":"ONOFF","param":1, "time":1700000000}');
  await settled(20);
  texts();
  screen.chaXunDianLiuDianYa('M');
  screen.chaXunDianLiuDianYa('M');
  expect(texts()).toEqual(['PowerRefreshM {"method":"refresh", "MAC": "M", "time":1700000000}']);
  expect(toasts.middle?.text).toBe('Refresh interval is more than 5 seconds');
  await settled(6000);
  screen.chaXunDianLiuDianYa('M');
  expect(texts()).toHaveLength(1);
});

test('search narrows what is shown, and clearing brings back what was there before the latest one', async () => {
  homes.home = ['Lamp', 'Lamp 2', 'Fan', 'lamp'].map(name => device(name));
  const { screen } = await open();
  const leaveField = () => {
    const field = document.body.appendChild(document.createElement('input'));
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
    field.remove();
  };
  const found: string[] = [];
  const search = (text: string) => {
    screen.devices.search.type(text);
    leaveField();
    found.push(names(screen));
  };
  const clear = () => {
    // A finger on its way to the button leaves the field.
    leaveField();
    screen.devices.search.clear();
    found.push(names(screen));
  };
  search('Lamp');
  clear();
  search('Lamp');
  search('2');
  clear();
  expect(found).toEqual(['Lamp Lamp 2', 'Lamp Lamp 2 Fan lamp', 'Lamp Lamp 2', 'Lamp 2', 'Lamp Lamp 2']);
  // What finds nothing is no list to go on from.
  found.length = 0;
  for (const text of ['Lmap', 'Lapm', 'Lamp 2', 'Fan']) search(text);
  expect(screen.devices.isEmpty).toBe(false);
  clear();
  expect(found).toEqual(['', '', 'Lamp 2', '', 'Lamp 2']);
  emit('refGetSheBeiFenLei');
  await settled(20);
  expect(names(screen)).toBe('Lamp Lamp 2 Fan lamp');
  screen.devices.search.clear();
  expect(names(screen)).toBe('Lamp Lamp 2 Fan lamp');
});

test('a new share is announced, but never for an account that would subscribe to everything', async () => {
  const { screen } = await open();
  homes.home = [device('Gift')];
  broker.say('newshare13800138000', 'x');
  await settled(20);
  expect([screen.shares.state.newShareDeviceVisable, names(screen)]).toEqual([true, 'Gift']);
  for (const account of ['+1-a+b@example.com', '+1-#@example.com', '']) {
    broker.subscribed.length = 0;
    globals.curUserPhone = account;
    emit('refSheBeiFenLei');
    await settled(20);
    expect(broker.subscribed.filter(([topic]) => topic.startsWith('newshare'))).toEqual([]);
  }
});

test('many new shares at once make one reload, and one more for those that came meanwhile', async () => {
  await open();
  const before = asked('getAllUserDeviceClassify');
  for (let n = 0; n < 50; n++) broker.say('newshare13800138000', '{}');
  await settled(1000);
  expect(asked('getAllUserDeviceClassify') - before).toBe(2);
  broker.say('newshare13800138000', '{}');
  await settled(20);
  expect(asked('getAllUserDeviceClassify') - before).toBe(3);
});

test('a record whose MAC would stand for other topics gets none', async () => {
  homes.home = [device('Lamp'), ...['+', 'a#', '\0'].map(name => device(name))];
  const { devices } = await open();
  expect(devices.resultData).toHaveLength(4);
  const topics = [...broker.subscribed.map(([topic]) => topic), ...broker.sent.map(({ topic }) => topic)];
  expect(topics.filter(topic => !/Lamp|newshare/.test(topic))).toEqual([]);
});

test('moving a device, also to a category made on the way', async () => {
  const { screen, place } = await open();
  const { moving } = screen;
  const { state } = moving;
  const { answers } = backEnd;
  answers[`${path}updateUserDeviceClassifyId`] = { successMsg: ['Moved'] };
  answers[`${path}createUserDeviceClassify`] = {};
  screen.yiDongSheBei(device('Lamp'));
  await settled();
  expect(state.selectFenLeiVisable).toBe(true);
  homes.home = [device('Fan')];
  void moving.selectFenLei(categories[1]!);
  await settled(20);
  expect([state.selectFenLeiVisable, toasts.middle?.text, names(screen)]).toEqual([false, 'Moved', 'Fan']);
  const { newCategory } = moving;
  newCategory.ask();
  await newCategory.tianJiaXinFenLei();
  expect([newCategory.state.tianJiaXinFenLei, toasts.middle?.text]).toEqual([
    true,
    'Please fill in the category name!',
  ]);
  newCategory.state.xinJianSheBeiMingCheng = 'My "den"';
  void newCategory.tianJiaXinFenLei();
  await settled(20);
  expect(newCategory.state).toEqual({ tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });
  const texts = backEnd.asked.flatMap(({ text }) => text ?? []);
  expect(texts).toEqual(['{businessId:"b-Lamp",userClassifyBusinessId:"shed"}', '{name:"My \\"den\\""}']);
  delete answers[`${path}updateUserDeviceClassifyId`];
  await moving.selectFenLei(categories[1]!);
  expect(alerts[0]?.message).toMatch(/^ERR00020/);

  screen.tianJiaSheBei();
  expect([globals.dangQainFenZuId, globals.dangQainFenZuName]).toEqual(['home', 'Home']);
  const [route, params] = place.opened[0]!;
  expect(route).toBe('TianJiaSheBeiScreen');
  broker.sent.length = 0;
  (params as { returnData(category: object): void }).returnData(categories[1]!);
  await settled(20);
  expect(names(screen)).toBe('Saw');
  expect(broker.sent[0]?.topic).toBe('findisonlineM:Saw');
});

test('speakers: kept on this phone, opened by their Bluetooth id, and all that a visitor has', async () => {
  const speaker = (id: string) => ({ MAC: id, businessId: id, nickName: id, productBusinessId: 'blue-device-product' });
  const remember = (...ids: string[]) =>
    userBlueDevicesStorageDB.save({ key: 'localBlueDevice', data: ids.map(speaker), expires: forGood });
  await remember('S1', 'S2');
  const phone = `+86-${settings.visitorAccount}`;
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: { phone, loginToken: 't' }, expires: forGood });
  const { screen, place, devices, categories: shown } = await open();
  expect([shown.dangQianFenLeiId, devices.isLoadComplete]).toEqual([localGroupId, true]);
  expect(shown.sheBeiFenLeiData).toHaveLength(1);
  expect(names(screen)).toBe('S1 S2');
  expect(broker.sent).toEqual([]);
  screen.openDevice(devices.resultData[0]!);
  expect(place.opened).toEqual([['BlueYinXiangScreen', { lianJieMAC: 'S1' }]]);
  screen.removeBlueDeviceLocalStorage('S1');
  await settled(20);
  expect(names(screen)).toBe('S2');
  await remember('S2', 'S3');
  emit('refSheBeiFenLei');
  screen.yiDongSheBei(devices.resultData[0]!);
  await settled(20);
  expect(names(screen)).toBe('S2 S3');
  expect([asked('getAllUserDeviceClassify'), screen.moving.state.selectFenLeiVisable]).toEqual([1, false]);
});

test('power supplies nearby: one look, when there are devices and the user allows it', async () => {
  const { manager, deviceMap } = BleModuleDianYuan;
  deviceMap.set('velmorax-42', 'linked');
  vi.spyOn(manager, 'isConnected').mockResolvedValue(true);
  const stop = vi.fn();
  const scan = vi.spyOn(manager, 'scan').mockReturnValue({ remove: stop });
  homes.home = [];
  const { screen } = await open();
  await settled(4000);
  expect(permissions.ask).not.toHaveBeenCalled();
  homes.home = ['A1:3F', 'A1:42', 'A1:3f'].map(name => device(name));
  emit('refGetSheBeiFenLei');
  await settled(2000);
  expect([screen.question.state.requestLocationVissable, scan.mock.calls.length]).toEqual([true, 0]);
  expect(screen.question.state.scanTiShi).toMatch(/^The app needs to request Bluetooth permission/);

  vi.mocked(permissions.ask).mockResolvedValue(['granted']);
  screen.retry();
  await settled(2000);
  const [seen] = scan.mock.calls[0]!;
  for (const name of [null, 'Speaker-3F', 'velmorax', 'velmorax-3f', 'velmorax-3f'])
    seen({ id: `id of ${name}`, name, localName: name, rssi: -50 });
  live.draw();
  expect(['A1:3F', 'A1:42', 'A1:3f'].map(name => live.of(`M:${name}`).inRange)).toEqual([true, true, false]);
  expect(deviceMap.get('velmorax-3F')).toBe('id of velmorax-3f');
  await settled(10_000);
  expect([stop.mock.calls.length, scan.mock.calls.length]).toEqual([1, 1]);
  deviceMap.clear();
});

test('a list that has ended is silent, and the next one asks everything again', async () => {
  const { screen } = await open();
  screen.end();
  broker.sent.length = 0;
  const before = backEnd.asked.length;
  emit('refSheBeiFenLei');
  emit('tianJiaSheBei');
  broker.say('newshare13800138000', '');
  await settled(5000);
  expect([backEnd.asked.length, broker.sent.length]).toEqual([before, 0]);
  await open();
  expect(broker.sent).toHaveLength(10);
});

test('a device with many channels takes a row of its own', () => {
  const many = { productClassifyBusinessId: products.multiChannelClassId };
  const rows = layRows([device('1'), device('2', many), device('3'), device('4'), device('5')]);
  expect(rows.map(({ devices }) => devices.map(({ nickName }) => nickName).join(''))).toEqual(['1', '2', '34', '5']);
  expect(rows.map(({ top }) => top)).toEqual([12, 144, 306, 438]);
});
