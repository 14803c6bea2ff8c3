import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { BleModuleDianYuan } from '../../../shell/links/ble';
import { DateUtils } from '../../../shell/dates';
import { addListener, emit } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { brokerSteps, testBackEnd, testBroker, testFiles, testPlace, toasted } from '../../../testing/desk';
import { testBluetooth, testLan } from '../../../testing/radios';
import { testRows } from '../../../testing/rows';
import { mac, statusOf, supplyBeneath, timeless } from '../../../testing/supply';
import type { SettingsPageParams } from '../params';
import { pages } from './pages';
import { type Line, SupplySettings } from './SupplySettings';

type Name = keyof typeof pages;
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const steps = () => brokerSteps(mac).map(timeless);
const say = (topic: string, report: object) => broker.say(topic + mac, JSON.stringify(report));
const ok = () => alerts[0] && answerAlert(alerts[0].buttons.at(-1));
const front = (param: unknown[]) => ({ method: 'front', param });
const usualFront = ['深圳', 27, 23, 48, 0, 'Shenzhen', 0, 0, 0, 4, 3];
const refresh = `PowerRefresh 1 {"method":"refresh", "MAC": "${mac}", "time":T}`;
const config: Record<string, string> = { GUJIANBANBEN24577: 'KP', GUJIANBANBENKP: 'V1.2.0', GJURLKP: 'http://fw' };

let broker: ReturnType<typeof testBroker>;
let radio: ReturnType<typeof testBluetooth>;
let network: ReturnType<typeof testLan>;
let backEnd: ReturnType<typeof testBackEnd>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  speak('en');
  alerts.clear();
  toasted();
  [broker, radio, network] = [testBroker(), testBluetooth(), testLan()];
  backEnd = testBackEnd({
    '/api/user/getSysConfig': ({ query }) => ({ result: config[query['configKey']!] }),
    '/api/device/getAllDingShi': ({ text }) => ({ result: text!.includes('type') ? [] : [{}, {}] }),
    '/api/userDevice/deleteUserDevice': {},
  });
});

const handedOver = {
  macAddress: mac,
  sheBeiBusinessId: 'b1',
  productBusinessId: 'p1',
  nickName: 'PSU',
  title: 'PSU',
  guJianVersion: 'V1.1.0',
  guJianBanBen: 'V1.1.2',
  guJianDownLoadUrl: 'http://module',
};
const ownParams = { classic: { chanPinXingHao: 24_577, chanPinGuJianVersion: 109 }, meter: {} };
const asMaster = { chanPinLeiXing: 'ChuMoPing', addValue: 255, guJianVersion: undefined, remoteIP: '10.0.0.50' };

async function open(name: Name, params: object = name === 'meter' ? ownParams.meter : ownParams.classic) {
  const place = testPlace<SettingsPageParams>({ ...handedOver, ...params });
  const page = new SupplySettings<Line>(place, pages[name]);
  page.begin();
  onTestFinished(() => page.end());
  await pass(10);
  return { page, place, ...testRows(page) };
}

const guestTopics =
  '+PROWT 0,+returnisonline 0,+returnversion 1,+returnupdate 1,+ClientProducerToServer 1,+wifimodulereturn 0';
const moduleTopics = (online: string) =>
  `+PowerRead 1,+returnversion 1,${online}+returnupdate 1,+ClientProducerToServer 1,+wifimodulereturn 0,wifimodulewrite 1 {"method":"rd"}`;
const info = '# Product info|Product name=PSU>|WiFi firmware versionV1.1.0=Last V1.1.2>';
const model = 'Power model=KP|Power firmware version1.0.9=Last V1.2.0>';
const notice = 'Wechat or Email notification=off>';
const unknown = notice.replace('off', '--');
const display = `# Product settings|Time zone=--|City=-->|Data export>|${unknown}|BACK=1|Sleep=0|Operation log>`;
const cloud = 'Operation log>|Upload frequency>|Cloud recording>|Timer=2>|Delay>';

// prettier-ignore
test.each<[Name, object | undefined, string, string]>([
  ['second', undefined, `${guestTopics},APPWT 1 {"method":"front","add":null,"time":T}`,
    `${info}|${model}|IP Address=--|${display}|Upload frequency>|Cloud recording>|ble connect=Unconnected>`],
  ['second', asMaster, `${guestTopics},APPWT 1 {"method":"front","add":null,"time":T}`,
    `# Product info|Product name=PSU>|Master firmware version=Last V1.1.2>|IP Address=10.0.0.50|${display}|ble connect=Unconnected>`],
  ['slave', { ...ownParams.classic, addr: 12 }, `${guestTopics},APPWT 1 {"method":"front","add":12,"time":T}`,
    `# Product info|${model}|Operation log>`],
  ['classic', undefined, moduleTopics('+returnisonline 1,'),
    `${info}|${model}|# Product settings|Time zone=--|City=暂不支持>|Data export>|${unknown}|${cloud}`],
  ['meter', undefined, moduleTopics(''),
    `${info}|Power model=--|# Product settings|Data export>|${unknown}|Time zone=-->|${cloud}`],
])('%s %j, opened during an outage: first texts and rows', async (name, params, first, rows) => {
  Object.assign(broker, { up: false, reachable: false });
  const { lines } = await open(name, params);
  broker.reachable = true;
  mqttInit();
  await pass();
  expect([steps().join(), lines().join('|')]).toEqual([first, rows]);
});

// prettier-ignore
test.each<[Name, string, string | number | undefined, string | undefined]>([
  ['second', 'zone', 'UTC+8', 'APPWT 1 {"method":"utc","param":27,"add":null,"time":T}'],
  ['second', 'zone', 'UTC-12', undefined],
  ['second', 'notice', undefined, 'APPWT 1 {"method":"wechat","param":1,"add":null,"time":T}'],
  ['second', 'backlight', 4, 'APPWT 1 {"method":"power_bl","param":4,"add":null,"time":T}'],
  ['second', 'sleep', 0, 'APPWT 1 {"method":"power_sleep","param":0,"add":null,"time":T}'],
  ['classic', 'zone', 'UTC+5', 'wifimodulewrite 1 {"method":"UTC","param":21,"time":T}'],
  ['classic', 'notice', 'label', 'wifimodulewrite 1 {"method":"wechat","param":1}'],
  ['classic', 'wifi', undefined, `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://module"}`],
  ['classic', 'firmware', undefined, `ServerProducerToClient 1 {"method":"download","MAC":"${mac}","codeurl":"http://fw","param":[24577,120]}`],
  ['meter', 'zone', undefined, 'wifimodulewrite 1 {"method":"UTC","param":5.5}'],
])('%s: %s %s sends %s', async (name, id, what, text) => {
  vi.spyOn(DateUtils, 'getTimezone').mockReturnValue(5.5);
  const { tap } = await open(name);
  steps();
  tap(id, what);
  ok();
  expect(steps()).toEqual(text ? [text] : []);
});

// prettier-ignore
test.each<[Name, string, object, string[], string?, string?]>([
  // page, topic, report, rows then, toast, text that goes out
  ['second', 'PROWT', front(usualFront), ['Time zone=UTC+8', 'City=Shenzhen>', notice, 'BACK=4', 'Sleep=3']],
  ['second', 'PROWT', front(['', '21', 0, 0, 0, '']), ['Time zone=UTC+5', 'City=Beijing>', 'Wechat or Email notification=on>', 'BACK=1']],
  ['second', 'PROWT', front(['深圳', 37, 0, 0, 0, 'Shenzhen', 1]), ['City=-->', unknown]],
  ['second', 'PROWT', { method: 'pw_return', param: Object.assign([], { 33: 130 }) }, ['Power firmware version1.3.0=Last V1.2.0>']],
  ['slave', 'PROWT', { method: 'pw_return', param: Object.assign([], { 33: 130 }) }, ['Power firmware version1.3.0=Last V1.2.0>']],
  ['second', 'wifimodulereturn', {}, ['Wechat or Email notification=on>']],
  ['second', 'returnisonline', { isOnLine: true, version: '1.1.2' }, ['WiFi firmware versionV1.1.2=Is last']],
  ['second', 'returnisonline', { isOnLine: false, version: '1.1.2' }, ['WiFi firmware versionV1.1.0=Last V1.1.2>']],
  ['second', 'returnupdate', { update: 2 }, []],
  ['second', 'ClientProducerToServer', { method: 'iap', code: 10, err: 0 }, [], undefined, refresh],
  ['slave', 'ClientProducerToServer', { method: 'iap', code: 2, err: 3 }, [], 'upgrade fails, error code: 3'],
  ['classic', 'wifimodulereturn', { UTC: 21, city: ['', ''] }, ['Time zone=UTC+5', 'City=Beijing>', 'Wechat or Email notification=on>']],
  ['classic', 'wifimodulereturn', { UTC: 21, wechat: 0 }, ['Time zone=--', 'City=暂不支持>', notice]],
  ['classic', 'wifimodulereturn', { UTC: 40, wechat: 2, city: ['深圳', 'Shenzhen'] }, ['City=暂不支持>', 'Wechat or Email notification=on>']],
  ['classic', 'PowerRead', { param: { 33: 1 } }, ['Power firmware version1.0.9=Last V1.2.0>']],
  ['classic', 'PowerRead', { param: Object.assign([], { 33: 1 }) }, ['Power firmware version0.1.1=Last V1.2.0>']],
  ['classic', 'returnupdate', { update: 2 }, [], ' Upgrade completed', refresh],
  ['classic', 'ClientProducerToServer', { method: 'iap', code: 3 }, [], 'upgrade fails, error code: --'],
  ['classic', 'ClientProducerToServer', { method: 'upload', code: 7, err: 0 }, []],
  ['meter', 'ClientProducerToServer', { method: 'upload', code: 7 }, [], undefined, refresh],
  ['meter', 'returnupdate', { update: 5 }, [], 'upgrade fails, error code: 5'],
  ['meter', 'returnisonline', { isOnLine: true, version: 'V1.0.9' }, ['WiFi firmware versionV1.1.0=Last V1.1.2>']],
  ['meter', 'wifimodulereturn', { UTC: 5.5, wechat: 0 }, ['Time zone=5.5>']],
  ['meter', 'PowerRead', { param: Object.assign([], { 33: 12 }) }, ['Power firmware version1.2']],
])('%s hears %s %j', async (name, topic, report, rows, toast, text) => {
  const { lines } = await open(name);
  steps();
  say(topic, report);
  expect([lines(), toasted(), steps()]).toEqual([expect.arrayContaining(rows), toast, text ? [text] : []]);
});

test('a version without its "V" hides six rows, and one firmware has a warning', async () => {
  const { lines } = await open('classic');
  const all = lines().length;
  say('returnversion', { version: '1.1.0' });
  expect(lines()).toHaveLength(all - 6);
  say('returnisonline', { isOnLine: true, version: '1.1.0' });
  expect(lines()).toHaveLength(all);
  say('returnversion', { version: 'V1.0.9' });
  expect(lines()[2]).toMatch(/^Tip: /);
});

test('the doors', async () => {
  const [second, master, classic] = [await open('second'), await open('second', asMaster), await open('classic')];
  const ids = { productBusinessId: 'p1', sheBeiBusinessId: 'b1', macAddress: mac };
  const versions = { chanPinGuJianVersion: '1.0.9', lastGuJianBanBen: 'V1.2.0' };
  for (const [{ tap, place }, id, route, params] of [
    [second, 'wifi', 'WIFIFirmwareUpgradeScreen', { guJianVersion: 'V1.1.0', guJianDownLoadUrl: 'http://module' }],
    [
      second,
      'firmware',
      'DianYuanFirmwareUpgradeScreen',
      { ...versions, chanPinXingHao: 24_577, xiaZaiDiZhi: 'http://fw' },
    ],
    [second, 'log', 'SheBeiCaoZuoJiDianQiRiZhiScreen', { addValue: null, title: 'PSU' }],
    [master, 'log', 'SheBeiCaoZuoJiDianQiRiZhiScreen', { addValue: 255 }],
    [second, 'frequency', 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen', ids],
    [classic, 'frequency', 'SheBeiCaoZuoDianYuanAliSlsPinCiScreen', ids],
    [classic, 'records', 'SheBeiCaoZuoDianYuanRiZhiScreen', { ...ids, nickName: 'PSU' }],
    [classic, 'city', 'SheBeiCaoZuoIndexWeatherLocationScreen', { topic: 'wifimodulewrite' }],
    [classic, 'delays', 'JiDianQiYanShiScreen', { businessId: 'b1', macAddress: mac }],
  ] as const) {
    tap(id);
    expect(place.opened.at(-1)).toMatchObject([route, params]);
  }

  steps();
  second.tap('city');
  (second.place.opened.at(-1)![1] as { callback(): void }).callback();
  expect(steps()).toEqual(['APPWT 1 {"method":"front","add":null,"time":T}']);

  backEnd.answers['/api/device/getAllDingShi'] = { result: [{}] };
  emit('refYanShiGeShuList');
  await pass(10);
  expect([classic.line('timers'), classic.line('delays')]).toEqual(['Timer=2>', 'Delay=1>']);
});

test('what a slider has chosen goes out once after an outage, and is asked for if missed', async () => {
  const { line, tap } = await open('second');
  say('PROWT', front(usualFront));
  expect([line('sleep'), line('backlight')]).toEqual(['Sleep=3', 'BACK=4']);
  steps();
  broker.up = false;
  tap('sleep', 5);
  await pass();
  const asked = 'APPWT 1 {"method":"front","add":null,"time":T}';
  expect(steps().join()).toBe(`${guestTopics},${asked},APPWT 1 {"method":"power_sleep","param":5,"add":null,"time":T}`);
  const answer = () => (say('PROWT', front(usualFront)), line('sleep'));
  expect(answer()).toBe('Sleep=5');
  await pass(3000);
  expect([steps().at(-1), line('sleep')]).toEqual([asked, 'Sleep=3']);
});

test.each([
  ['second', 2],
  ['classic', 1],
] as const)('%s: a delete tells the screen beneath %i times', async (name, times) => {
  const { page } = await open(name);
  const told = vi.fn();
  const listening = addListener('refDianYuanParam', told);
  void page.info.binding.shanChuSheBei();
  await pass(10);
  page.end();
  listening.remove();
  expect(told).toHaveBeenCalledTimes(times);
});

test('an export without rows has its two lines; one that fails says so alone', async () => {
  const folder = testFiles();
  const { tap } = await open('second', asMaster);
  tap('export');
  await pass();
  expect([...folder.saved.values()]).toEqual([
    '\uFEFFCompany: Velmorax\r\nDay,Time,Voltage(V),Current(A),Power(W),INPUT(V)\r\n',
  ]);
  folder.writable = false;
  tap('export');
  await pass();
  expect(alerts[0]?.message).toBe('Export failed');
});

describe('upgrades on the page', () => {
  const newest = () => say('returnisonline', { isOnLine: true, version: 'V1.1.2' });
  const done = ' Upgrade completed';
  test.each<[Name, version: string, status: number, then: (() => unknown) | undefined, toast: string, second: number]>([
    // Only the classic module is silent while it loads.
    ['classic', 'V1.1.0', 10, newest, done, 11],
    ['classic', 'V1.1.0', 1, undefined, 'Operation timeout', 180],
    ['classic', '', 10, undefined, done, 10],
    ['meter', 'V1.1.0', 10, undefined, 'Operation timeout', 180],
  ])(
    '%s at "%s": a status %i s after the Wi-Fi upgrade began',
    async (name, guJianVersion, at, then, toast, second) => {
      const { page, tap } = await open(name, { ...ownParams.classic, guJianVersion });
      const cover = page.line.upgrades!.wifi.state;
      tap('wifi');
      ok();
      await pass(at * 1000);
      say('PowerRead', { param: [] });
      expect(cover.isShengJiVisable).toBe(second > 11);
      await pass((second - at) * 1000);
      then?.();
      expect([cover.isShengJiVisable, toasted()]).toEqual([false, toast]);
    },
  );

  test("the product's cover rises only with its command, and falls when the supply is silent", async () => {
    const { page, tap } = await open('classic');
    const cover = page.line.upgrades!.product.state;
    for (const reachable of [false, true]) {
      Object.assign(broker, { up: false, reachable });
      tap('firmware');
      ok();
      await pass();
      expect([cover.isShengJiVisable, alerts.length]).toEqual([false, Number(reachable)]);
    }
    ok();
    say('ClientProducerToServer', { method: 'iap', code: 1, err: 0 });
    expect(cover).toMatchObject({ isShengJiVisable: true, shengJiTiShi: '\nDownload firmware' });
    await pass(300_000);
    expect([cover.isShengJiVisable, toasted()]).toEqual([false, 'Operation timeout']);
  });
});

describe("a guest on the supply's way", () => {
  const status = JSON.stringify({ MAC: mac, method: 'pw_return', ERR: 0, param: statusOf(24_577) });
  const sleeps = (texts: string[]) => texts.filter(text => text.includes('power_sleep')).length;
  /** How many of the page's commands have gone over the broker, Bluetooth and the LAN. */
  const byWay = () => [
    sleeps(broker.sent.map(({ text }) => text)),
    sleeps(radio.written.map(([, text]) => text)),
    sleeps(network.sent.map(([, text]) => text)),
  ];

  async function above(way: 'broker' | 'bluetooth' | 'lan', more?: object) {
    const supply = supplyBeneath();
    await pass(500);
    if (way === 'bluetooth') radio.see('id', 'velmorax-7b');
    if (way === 'lan') {
      say('returnport', { IP: '10.0.0.50', PORT: 5000 });
      network.say(status);
    }
    await pass(1000);
    radio.say('id', status);
    supply.gengDuoCaoZuo();
    const rows = () => supply.recording.daoChuData.length;
    return { supply, rows, ...(await open('second', { ...supply.place.opened[0]![1], ...more })) };
  }

  test.each([
    ['bluetooth', (text: string) => radio.say('id', text), [0, 1, 0]],
    ['lan', (text: string) => network.say(text), [0, 0, 1]],
  ] as const)('%s: both hear the supply, also after the page has closed', async (way, tell, sent) => {
    const { page, tap, line, rows } = await above(way);
    const before = rows();
    tap('sleep', 5);
    tell(JSON.stringify(front(usualFront)));
    tell(status);
    page.end();
    await pass();
    tell(status);
    expect([byWay(), line('zone'), rows() - before]).toEqual([sent, 'Time zone=UTC+8', 2]);
  });

  test.each([
    ['bluetooth', 'connect success', () => radio.lose('id')],
    ['lan', 'Unconnected>', () => pass(15_000)],
  ] as const)('%s is lost: it goes on over the broker', async (way, before, lose) => {
    const { tap, line } = await above(way);
    expect(line('bluetooth')).toBe(`ble connect=${before}`);
    await lose();
    tap('sleep', 5);
    expect([byWay(), line('bluetooth')]).toEqual([[1, 0, 0], 'ble connect=Unconnected>']);
  });

  test("a master's page sends datagrams, and hears only the broker", async () => {
    const { tap, line } = await above('lan', { ...asMaster, socket: undefined, connStat: undefined });
    tap('sleep', 5);
    network.say(JSON.stringify(front(usualFront)));
    expect([byWay(), line('zone')]).toEqual([[0, 0, 1], 'Time zone=--']);
    say('PROWT', front(usualFront));
    expect(line('zone')).toBe('Time zone=UTC+8');
  });

  test('its own finder says "connected" only of a link, and leaves that to the screen beneath', async () => {
    const { supply, page, tap, line } = await above('broker');
    const states: unknown[] = [];
    BleModuleDianYuan.deviceMap.set('velmorax-7b', 'id');
    for (const [isConnecting, works] of [
      [true, true],
      [false, false],
      [false, true],
    ] as const) {
      Object.assign(BleModuleDianYuan, { isConnecting });
      radio.works.connect = works;
      tap('bluetooth');
      for (const ms of [0, 200]) states.push(await pass(ms).then(() => line('bluetooth')!.slice(12)));
    }
    expect(states.join(' ')).toBe('Unconnected> Unconnected> Connection... Unconnected> Connection... connect success');
    radio.say('id', status);
    tap('sleep', 5);
    page.end();
    await pass();
    expect([byWay(), radio.links.size]).toEqual([[0, 1, 0], 1]);
    supply.end();
    await pass();
    expect(radio.links.size).toBe(0);
  });

  test('its search also ends in "connected" when the screen beneath is the one that finds the module', async () => {
    const { tap, line } = await above('broker');
    tap('bluetooth');
    await pass(5000);
    radio.see('id', 'velmorax-7b');
    await pass(1000);
    radio.say('id', status);
    tap('sleep', 5);
    expect([line('bluetooth'), byWay()]).toEqual(['ble connect=connect success', [0, 1, 0]]);
  });
});
