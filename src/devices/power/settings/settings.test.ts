import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { DateUtils } from '../../../shell/dates';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import {
  takeBrokerCalls,
  mockBackEnd,
  mockBroker,
  mockFiles,
  mockNavigation,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { mockBluetooth, mockLan } from '../../../testing/radios';
import { createRowTester } from '../../../testing/createRowTester';
import { mac, createSupplyStatus, openSupplyScreen, replaceTime } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { SettingsPageParams } from '../params';
import { pages } from './pages';
import { type SupplySettingsLink, SupplySettings } from './SupplySettings';

type Name = keyof typeof pages;
const takeCalls = () => takeBrokerCalls(mac).map(replaceTime);
const deliverReport = (topic: string, report: object) => broker.deliver(topic + mac, JSON.stringify(report));
const confirmAlert = () => {
  if (alerts[0]) answerAlert(alerts[0].buttons.at(-1));
};
const frontReport = (param: unknown[]) => ({ method: 'front', param });
const defaultFront = ['深圳', 27, 23, 48, 0, 'Shenzhen', 0, 0, 0, 4, 3];
const refreshCommand = `PowerRefresh 1 {"method":"refresh", "MAC": "${mac}", "time":T}`;
const sysConfig: Record<string, string> = { GUJIANBANBEN24577: 'KP', GUJIANBANBENKP: 'V1.2.0', GJURLKP: 'http://fw' };

let broker: ReturnType<typeof mockBroker>;
let radio: ReturnType<typeof mockBluetooth>;
let network: ReturnType<typeof mockLan>;
let backEnd: ReturnType<typeof mockBackEnd>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  setLanguage('en');
  alerts.clear();
  clearToasts();
  [broker, radio, network] = [mockBroker(), mockBluetooth(), mockLan()];
  backEnd = mockBackEnd({
    '/api/user/getSysConfig': ({ query }) => ({ result: sysConfig[query['configKey']!] }),
    '/api/device/getAllDingShi': ({ text }) => ({ result: text!.includes('type') ? [] : [{}, {}] }),
    '/api/userDevice/deleteUserDevice': {},
  });
});

const routeParams = {
  macAddress: mac,
  sheBeiBusinessId: 'b1',
  productBusinessId: 'p1',
  nickName: 'PSU',
  title: 'PSU',
  guJianVersion: 'V1.1.0',
  guJianBanBen: 'V1.1.2',
  guJianDownLoadUrl: 'http://module',
};
const pageParams = { classic: { chanPinXingHao: 24_577, chanPinGuJianVersion: 109 }, meter: {} };
const masterParams = { chanPinLeiXing: 'ChuMoPing', addValue: 255, guJianVersion: undefined, remoteIP: '10.0.0.50' };

async function openPage(name: Name, params: object = name === 'meter' ? pageParams.meter : pageParams.classic) {
  const navigation = mockNavigation<SettingsPageParams>({ ...routeParams, ...params });
  const page = new SupplySettings<SupplySettingsLink>(navigation, pages[name]);
  page.mount();
  onTestFinished(() => page.unmount());
  await advanceTime(10);
  return { page, navigation, ...createRowTester(page) };
}

const subpageTopics =
  '+PROWT 0,+returnisonline 0,+returnversion 1,+returnupdate 1,+ClientProducerToServer 1,+wifimodulereturn 0';
const moduleTopics =
  '+PowerRead 1,+returnversion 1,+returnisonline 1,+returnupdate 1,+ClientProducerToServer 1,+wifimodulereturn 0,wifimodulewrite 1 {"method":"rd"}';
const info = '# Product info|Product name=PSU>|WiFi firmware versionV1.1.0=Last V1.1.2>';
const model = 'Power model=KP|Power firmware version1.0.9=Last V1.2.0>';
const notice = 'Wechat or Email notification=off>';
const unknownNotice = notice.replace('off', '--');
const display = `# Product settings|Time zone=--|City=-->|Data export>|${unknownNotice}|BACK=1|Sleep=0|Operation log>`;
const cloud = 'Operation log>|Upload frequency>|Cloud recording>|Timer=2>|Delay>';

// prettier-ignore
test.each<[Name, object | undefined, string, string]>([
  ['second', undefined, `${subpageTopics},APPWT 1 {"method":"front","add":null,"time":T}`,
    `${info}|${model}|IP Address=--|${display}|Upload frequency>|Cloud recording>|ble connect=Unconnected>`],
  ['second', masterParams, `${subpageTopics},APPWT 1 {"method":"front","add":null,"time":T}`,
    `# Product info|Product name=PSU>|Master firmware version--=Last V1.1.2>|IP Address=10.0.0.50|${display}|ble connect=Unconnected>`],
  ['slave', { ...pageParams.classic, addr: 12 }, `${subpageTopics},APPWT 1 {"method":"front","add":12,"time":T}`,
    `# Product info|${model}|Operation log>`],
  ['classic', undefined, moduleTopics,
    `${info}|${model}|# Product settings|Time zone=--|City=暂不支持>|Data export>|${unknownNotice}|${cloud}`],
  ['meter', undefined, moduleTopics,
    `${info}|Power model=--|# Product settings|Data export>|${unknownNotice}|Time zone=-->|${cloud}`],
])('%s %j: if it was opened while disconnected, sends its first queries after the reconnect and shows its rows', async (name, params, first, rows) => {
  Object.assign(broker, { isConnected: false, isReachable: false });
  const { lines } = await openPage(name, params);
  broker.isReachable = true;
  mqttInit();
  await flushPromises();
  expect([takeCalls().join(), lines().join('|')]).toEqual([first, rows]);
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
])('%s: a tap on %s %s sends %s', async (name, id, target, text) => {
  vi.spyOn(DateUtils, 'getTimezone').mockReturnValue(5.5);
  const { tap } = await openPage(name);
  discardBrokerCalls();
  tap(id, target);
  confirmAlert();
  expect(takeCalls()).toEqual(text ? [text] : []);
});

// prettier-ignore
test.each<[Name, string, object, string[], string?, string?]>([
  // page, topic, report, some rows after the report, toast, sent message
  ['second', 'PROWT', frontReport(defaultFront), ['Time zone=UTC+8', 'City=Shenzhen>', notice, 'BACK=4', 'Sleep=3']],
  ['second', 'PROWT', frontReport(['', '21', 0, 0, 0, '']), ['Time zone=UTC+5', 'City=Beijing>', 'Wechat or Email notification=on>', 'BACK=1']],
  ['second', 'PROWT', frontReport(['深圳', 37, 0, 0, 0, 'Shenzhen', 1]), ['City=-->', unknownNotice]],
  ['second', 'PROWT', { method: 'pw_return', param: Object.assign([], { 33: 110 }) }, ['Power firmware version1.1.0=Last V1.2.0>']],
  ['slave', 'PROWT', { method: 'pw_return', param: Object.assign([], { 33: 110 }) }, ['Power firmware version1.1.0=Last V1.2.0>']],
  ['second', 'wifimodulereturn', {}, ['Wechat or Email notification=on>']],
  ['second', 'returnisonline', { isOnLine: true, version: '1.1.2' }, ['WiFi firmware versionV1.1.2=Is last']],
  [
    'second',
    'returnisonline',
    { isOnLine: false, version: '1.1.2' },
    ['WiFi firmware versionV1.1.0=Last V1.1.2>'],
    undefined,
    'findisonline 1 {}',
  ],
  ['second', 'returnupdate', { update: 2 }, []],
  ['second', 'ClientProducerToServer', { method: 'iap', code: 10, err: 0 }, [], undefined, refreshCommand],
  ['slave', 'ClientProducerToServer', { method: 'iap', code: 2, err: 3 }, [], 'upgrade fails, error code: 3'],
  ['classic', 'wifimodulereturn', { UTC: 21, city: ['', ''] }, ['Time zone=UTC+5', 'City=Beijing>', 'Wechat or Email notification=on>']],
  ['classic', 'wifimodulereturn', { UTC: 21, wechat: 0 }, ['Time zone=--', 'City=暂不支持>', notice]],
  ['classic', 'wifimodulereturn', { UTC: 40, wechat: 2, city: ['深圳', 'Shenzhen'] }, ['City=暂不支持>', 'Wechat or Email notification=on>']],
  ['classic', 'PowerRead', { param: { 33: 1 } }, ['Power firmware version1.0.9=Last V1.2.0>']],
  ['classic', 'PowerRead', { param: Object.assign([], { 33: 1 }) }, ['Power firmware version0.1.1=Last V1.2.0>']],
  ['classic', 'returnupdate', { update: 2 }, [], ' Upgrade completed', refreshCommand],
  ['classic', 'ClientProducerToServer', { method: 'iap', code: 3 }, [], 'upgrade fails, error code: --'],
  ['classic', 'ClientProducerToServer', { method: 'upload', code: 7, err: 0 }, []],
  ['meter', 'ClientProducerToServer', { method: 'upload', code: 7 }, [], undefined, refreshCommand],
  ['meter', 'returnupdate', { update: 5 }, [], 'upgrade fails, error code: 5'],
  ['meter', 'returnisonline', { isOnLine: true, version: 'V1.1.2' }, ['WiFi firmware versionV1.1.2=Is last']],
  ['meter', 'wifimodulereturn', { UTC: 5.5, wechat: 0 }, ['Time zone=5.5>']],
  ['meter', 'PowerRead', { param: Object.assign([], { 33: 12 }) }, ['Power firmware version1.2']],
])('%s: handles the report %s %j', async (name, topic, report, rows, toast, text) => {
  const { lines } = await openPage(name);
  discardBrokerCalls();
  deliverReport(topic, report);
  expect([lines(), takeToast(), takeCalls()]).toEqual([expect.arrayContaining(rows), toast, text ? [text] : []]);
});

test('hides six rows up to version V1.0.10, and warns about an upgrade of version V1.0.9', async () => {
  const { lines } = await openPage('classic');
  const all = lines().length;
  deliverReport('returnversion', { version: '1.0.10' });
  expect(lines()).toHaveLength(all - 6);
  deliverReport('returnisonline', { isOnLine: true, version: '1.1.0' });
  expect(lines()).toHaveLength(all);
  deliverReport('returnversion', { version: 'V1.0.9' });
  expect(lines()[2]).toMatch(/^Tip: /);
});

test('opens other screens with the parameters that they need', async () => {
  const [second, master, classic] = [
    await openPage('second'),
    await openPage('second', masterParams),
    await openPage('classic'),
  ];
  const ids = { productBusinessId: 'p1', sheBeiBusinessId: 'b1', macAddress: mac };
  const versions = { chanPinGuJianVersion: '1.0.9', lastGuJianBanBen: 'V1.2.0' };
  for (const [{ tap, navigation }, id, route, params] of [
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
    expect(navigation.openedRoutes.at(-1)).toMatchObject([route, params]);
  }

  discardBrokerCalls();
  second.tap('city');
  (second.navigation.openedRoutes.at(-1)![1] as { callback(): void }).callback();
  expect(takeCalls()).toEqual(['APPWT 1 {"method":"front","add":null,"time":T}']);

  backEnd.answers['/api/device/getAllDingShi'] = { result: [{}] };
  emit('refYanShiGeShuList');
  await advanceTime(10);
  expect([classic.line('timers'), classic.line('delays')]).toEqual(['Timer=2>', 'Delay=1>']);
});

test("sends a slider's value once after a reconnect, and queries the settings if the supply doesn't confirm it", async () => {
  const { line, tap } = await openPage('second');
  deliverReport('PROWT', frontReport(defaultFront));
  expect([line('sleep'), line('backlight')]).toEqual(['Sleep=3', 'BACK=4']);
  discardBrokerCalls();
  broker.isConnected = false;
  tap('sleep', 5);
  await flushPromises();
  const frontQuery = 'APPWT 1 {"method":"front","add":null,"time":T}';
  expect(takeCalls().join()).toBe(
    `${subpageTopics},${frontQuery},APPWT 1 {"method":"power_sleep","param":5,"add":null,"time":T}`,
  );
  deliverReport('PROWT', frontReport(defaultFront));
  expect(line('sleep')).toBe('Sleep=5');
  await advanceTime(3000);
  expect([takeCalls().at(-1), line('sleep')]).toEqual([frontQuery, 'Sleep=3']);
});

test.each([
  ['second', 2],
  ['classic', 1],
] as const)('%s: refreshes the screen below %i times after the device is deleted', async (name, times) => {
  const { page } = await openPage(name);
  const listener = vi.fn();
  const listening = addListener('refDianYuanParam', listener);
  void page.info.binding.shanChuSheBei();
  await advanceTime(10);
  page.unmount();
  listening.remove();
  expect(listener).toHaveBeenCalledTimes(times);
});

test.each<[Name, params: object, lastColumn: string]>([
  ['second', masterParams, 'INPUT(V)'],
  ['meter', pageParams.meter, 'Power factor'],
])(
  '%s: the export names its columns even without rows, and an alert appears if it fails',
  async (name, params, last) => {
    const folder = mockFiles();
    const { tap } = await openPage(name, params);
    tap('export');
    await flushPromises();
    expect([...folder.saved.values()]).toEqual([
      `\uFEFFCompany: Velmorax\r\nDay,Time,Voltage(V),Current(A),Power(W),${last}\r\n`,
    ]);
    folder.isWritable = false;
    tap('export');
    await flushPromises();
    expect(alerts[0]?.message).toBe('Export failed');
  },
);

describe('firmware upgrades that run on the page', () => {
  const reportNewestVersion = () => deliverReport('returnisonline', { isOnLine: true, version: 'V1.1.2' });
  const completedToast = ' Upgrade completed';
  test.each<[Name, version: string, status: number, then: (() => unknown) | undefined, toast: string, second: number]>([
    // Only the module of a classic supply sends no status during its upgrade.
    ['classic', 'V1.1.0', 10, reportNewestVersion, completedToast, 11],
    ['classic', 'V1.1.0', 1, undefined, 'Operation timeout', 180],
    ['classic', '', 10, undefined, completedToast, 10],
    ['meter', 'V1.1.0', 10, undefined, 'Operation timeout', 180],
  ])(
    '%s, version "%s": handles a status that arrives %i s after the start of a Wi-Fi upgrade',
    async (name, guJianVersion, at, afterStatus, toast, second) => {
      const { page, tap } = await openPage(name, { ...pageParams.classic, guJianVersion });
      const overlay = page.link.upgrades!.wifi.state;
      tap('wifi');
      confirmAlert();
      await advanceTime(at * 1000);
      deliverReport('PowerRead', { param: [] });
      expect(overlay.isShengJiVisable).toBe(second > 11);
      await advanceTime((second - at) * 1000);
      afterStatus?.();
      expect([overlay.isShengJiVisable, takeToast()]).toEqual([false, toast]);
    },
  );

  test("shows the overlay when the command is sent, and hides it if the supply doesn't reply", async () => {
    const { page, tap } = await openPage('classic');
    const overlay = page.link.upgrades!.product.state;
    for (const reachable of [false, true]) {
      Object.assign(broker, { isConnected: false, isReachable: reachable });
      tap('firmware');
      confirmAlert();
      await flushPromises();
      expect([overlay.isShengJiVisable, alerts.length]).toEqual([false, Number(reachable)]);
    }
    confirmAlert();
    deliverReport('ClientProducerToServer', { method: 'iap', code: 1, err: 0 });
    expect(overlay).toMatchObject({ isShengJiVisable: true, shengJiTiShi: '\nDownload firmware' });
    await advanceTime(300_000);
    expect([overlay.isShengJiVisable, takeToast()]).toEqual([false, 'Operation timeout']);
  });
});

describe("through the link of the supply's screen below", () => {
  const status = JSON.stringify({ MAC: mac, method: 'pw_return', ERR: 0, param: createSupplyStatus(24_577) });
  const countSleepCommands = (texts: string[]) => texts.filter(text => text.includes('power_sleep')).length;
  /** The number of "power_sleep" commands that were sent over the broker, Bluetooth and the LAN. */
  const countCommandsByTransport = () => [
    countSleepCommands(broker.sentMessages.map(({ text }) => text)),
    countSleepCommands(radio.writes.map(([, text]) => text)),
    countSleepCommands(network.sent.map(([, text]) => text)),
  ];

  async function openAboveSupply(transport: 'broker' | 'bluetooth' | 'lan', more?: object) {
    const supply = openSupplyScreen();
    await advanceTime(500);
    if (transport === 'bluetooth') radio.advertise('id', 'velmorax-7b');
    if (transport === 'lan') {
      deliverReport('returnport', { IP: '10.0.0.50', PORT: 5000 });
      network.deliver(status);
    }
    await advanceTime(1000);
    radio.sendNotification('id', status);
    supply.gengDuoCaoZuo();
    const countRows = () => supply.recording.daoChuData.length;
    return { supply, countRows, ...(await openPage('second', { ...supply.navigation.openedRoutes[0]![1], ...more })) };
  }

  test.each([
    ['bluetooth', (text: string) => radio.sendNotification('id', text), [0, 1, 0]],
    ['lan', (text: string) => network.deliver(text), [0, 0, 1]],
  ] as const)(
    '%s: both screens receive reports, and the one below still does after the page has closed',
    async (transport, deliver, sent) => {
      const { page, tap, line, countRows } = await openAboveSupply(transport);
      const before = countRows();
      tap('sleep', 5);
      deliver(JSON.stringify(frontReport(defaultFront)));
      deliver(status);
      page.unmount();
      await flushPromises();
      deliver(status);
      expect([countCommandsByTransport(), line('zone'), countRows() - before]).toEqual([sent, 'Time zone=UTC+8', 2]);
    },
  );

  test.each([
    ['bluetooth', 'connect success', () => radio.disconnect('id')],
    ['lan', 'Unconnected>', () => advanceTime(15_000)],
  ] as const)('continues over the broker if %s is disconnected', async (transport, before, disconnect) => {
    const { tap, line } = await openAboveSupply(transport);
    expect(line('bluetooth')).toBe(`ble connect=${before}`);
    await disconnect();
    tap('sleep', 5);
    expect([countCommandsByTransport(), line('bluetooth')]).toEqual([[1, 0, 0], 'ble connect=Unconnected>']);
  });

  test("a master's page can send over the LAN, but receives reports only over the broker", async () => {
    const { tap, line } = await openAboveSupply('lan', { ...masterParams, socket: undefined, connStat: undefined });
    tap('sleep', 5);
    network.deliver(JSON.stringify(frontReport(defaultFront)));
    expect([countCommandsByTransport(), line('zone')]).toEqual([[0, 0, 1], 'Time zone=--']);
    deliverReport('PROWT', frontReport(defaultFront));
    expect(line('zone')).toBe('Time zone=UTC+8');
  });

  test('shows "connected" only after a successful search, and leaves the connection to the screen below', async () => {
    const { supply, page, tap, line } = await openAboveSupply('broker');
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
      for (const ms of [0, 200]) states.push(await advanceTime(ms).then(() => line('bluetooth')!.slice(12)));
    }
    expect(states.join(' ')).toBe('Unconnected> Unconnected> Connection... Unconnected> Connection... connect success');
    radio.sendNotification('id', status);
    tap('sleep', 5);
    page.unmount();
    await flushPromises();
    expect([countCommandsByTransport(), radio.links.size]).toEqual([[0, 1, 0], 1]);
    supply.unmount();
    await flushPromises();
    expect(radio.links.size).toBe(0);
  });

  test('also shows "connected" if the screen below finds the module during the search', async () => {
    const { tap, line } = await openAboveSupply('broker');
    tap('bluetooth');
    await advanceTime(5000);
    radio.advertise('id', 'velmorax-7b');
    await advanceTime(1000);
    radio.sendNotification('id', status);
    tap('sleep', 5);
    expect([line('bluetooth'), countCommandsByTransport()]).toEqual(['ble connect=connect success', [0, 1, 0]]);
  });
});
