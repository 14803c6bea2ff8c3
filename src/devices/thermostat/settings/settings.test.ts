import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { addListener } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { speak } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import {
  type Asked,
  brokerSteps,
  testBackEnd,
  testBroker,
  testKeyboard,
  testPlace,
  toasted,
} from '../../../testing/desk';
import { testRows } from '../../../testing/rows';
import { toasts } from '../../../widgets/overlay/overlays';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { pages } from './pages';
import { addressField, RegulatorSettings } from './RegulatorSettings';
import { ThermostatSettings } from './ThermostatSettings';

const mac = 'A4:C1:38:00:01:00';
const status = (places: Record<number, unknown>) => Object.assign(Array<unknown>(20).fill(9), places);
const handedOver = {
  macAddress: mac,
  sheBeiBusinessId: 'b1',
  productBusinessId: 'p1',
  nickName: 'Kiln',
  title: 'Kiln',
  zaiXian: true,
  guJianVersion: 'V1.3.3',
  guJianBanBen: 'V1.3.5',
  guJianDownLoadUrl: 'http://x/wifi.bin',
  chanPinXingHao: 20481,
  chanPinGuJianVersion: 109,
  wenDuParam: status({ 1: 'M', 4: 'F', 20: '1', 21: '0' }),
  remoteIP: '10.0.0.5',
  realIp: '10.0.0.7',
};
const record = '[["上海","Shanghai"],27,"1",2,[0,112,5,9600]]';

let broker: ReturnType<typeof testBroker>;
let backEnd: ReturnType<typeof testBackEnd>;
/** A key that stands here as `undefined` gets no answer. */
let config: Record<string, string | null | undefined>;
let events: string[];
let hideKeyboard: () => void;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  speak('en');
  globals.curUserPhone = '+86-13800138000';
  toasts.middle = undefined;
  broker = testBroker();
  hideKeyboard = testKeyboard();
  config = { GUJIANBANBEN20481: 'WT 01', 'GUJIANBANBENWT 01': '1.2.4', 'GJURLWT 01': 'http://x/chip.bin' };
  backEnd = testBackEnd({
    '/api/user/getSysConfig': ({ query: { configKey = '' } }: Asked) =>
      configKey in config && config[configKey] === undefined
        ? undefined
        : { success: false, result: config[configKey] },
    '/api/userDevice/getDeviceInfo': { result: { smsNotice: '1', phoneNotice: 0 } },
  });
  events = [];
  for (const event of ['refWenDuParam', 'refDianYuanParam', 'refDuoLuGaiLanParam', 'refSheBeiFenLei'] as const) {
    const listener = addListener(event, () => events.push(event));
    onTestFinished(() => listener.remove());
  }
});
afterEach(() => void alerts.clear());

const settle = () => vi.advanceTimersByTimeAsync(10);
type Name = keyof typeof pages | 'regulator';

async function open(name: Name, params: Partial<ThermostatSettingsParams> = {}) {
  const place = testPlace<ThermostatSettingsParams>({ ...handedOver, ...params });
  const screen = name === 'regulator' ? new RegulatorSettings(place) : new ThermostatSettings(place, pages[name]);
  screen.begin();
  onTestFinished(() => screen.end());
  await settle();
  return { screen, place, asked: sent(), ...testRows(screen) };
}

const say = (word: string, text: string) => broker.say(word + mac, text);
const push = (places: Record<number, unknown>) => say('PROWT', JSON.stringify({ param: status(places) }));
const tellRecord = (param = record) => say('PROWT', `{"method":"setting","param":${param}}`);
const sent = () => brokerSteps(mac);
const confirm = () => answerAlert(alerts[0]!.buttons.at(-1));
const told = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":1700000000}`;
/** What every page begins with. */
const linking = [
  '+PROWT 1',
  '+returnisonline 1',
  '+returnupdate 1',
  '+ClientProducerToServer 1',
  '+wifimodulereturn 0',
  'wifimodulewrite 1 {"method":"rd"}',
];
const find = told('find', '""');
const refresh = `PowerRefresh 1 {"method":"refresh", "MAC": "${mac}", "time":1700000000}`;

describe('the six pages', () => {
  const name = ['# Product info', 'Product name=Kiln>'];
  const versions = ['WiFi firmware versionV1.3.3=LastV1.3.5>', 'Temp Model=WT 01'];
  const info = [...name, ...versions, 'Temp Firmware Version1.0.9=Last1.2.4>'];
  const [ip, title, unit, led] = ['IP Address=10.0.0.7', '# Product settings', 'Temp Unit=℉', 'LED:    =on'];
  const notices = [
    'Notification=on*',
    'WeChat notification=off*',
    'Voice call notification=off*',
    'SMS notification=on*',
    'email notification=off*',
  ];
  const logs = ['Operation log>', 'Upload frequency>', 'Cloud recording>'];
  const links = [...logs, 'Share>'];
  const doors = (log: string, frequency: string, records: string, wenDuDanWei: string) => ({
    ...(log && { log: [`SheBeiCaoZuo${log}Screen`, { macAddress: mac, title: 'Kiln' }] }),
    frequency: [`SheBeiCaoZuo${frequency}Screen`, { macAddress: mac, sheBeiBusinessId: 'b1', productBusinessId: 'p1' }],
    records: [`SheBeiCaoZuo${records}Screen`, { macAddress: mac, wenDuDanWei, nickName: 'Kiln', title: 'Kiln' }],
    share: ['SheBeiFenXiangScreen', { businessId: 'b1', nickName: 'Kiln' }],
  });
  const usual = doors('JiDianQiRiZhi', 'AliSlsPinCi', 'WenDu01RiZhi', 'F');
  type Tap = [id: string, what: string | undefined, method: string, param: string];
  const noticeOff: Tap = ['notice', undefined, 'wechat', '"0"'];
  const common: Tap[] = [
    ['led', undefined, 'led', '"1"'],
    ['mode', 'Auto', 'oprate', '"A"'],
    ['mode', 'Manual', 'oprate', '"M"'],
    noticeOff,
  ];
  const withUnit: Tap[] = [['unit', '℃', 'unit', '"C"'], ['unit', '℉', 'unit', '"F"'], ...common];

  const samples: { page: Name; asks: string[]; rows: string[]; taps: Tap[]; leads: object; closing: string[] }[] = [
    {
      page: 'thermostat',
      asks: [...linking, find],
      rows: [...info, ip, title, unit, led, 'Mode=Manual', ...notices, ...links],
      taps: withUnit,
      leads: usual,
      closing: ['refWenDuParam'],
    },
    {
      page: 'level',
      asks: [...linking, find],
      rows: [...info, title, led, 'Mode=Manual', ...notices, ...links],
      taps: common,
      leads: doors('JiDianQiRiZhiYeWeiDingZhi', 'AliSlsPinCi', 'WenDu01RiZhiYeWeiDingZhi', 'F'),
      closing: ['refWenDuParam'],
    },
    {
      page: 'hygrostat',
      asks: [...linking, find],
      rows: [...name, title, 'Mode=none', ...notices, ...links],
      taps: [['mode', 'Auto', 'oprate', '"0"'], ['mode', 'Manual', 'oprate', '"1"'], noticeOff],
      leads: usual,
      closing: ['refWenDuParam'],
    },
    {
      page: 'page03',
      asks: linking,
      rows: [...info, title, unit, led, 'Mode=Manual', 'Wechat｜Email=on*>', ...links],
      taps: withUnit,
      leads: usual,
      closing: ['refDianYuanParam'],
    },
    {
      page: 'page04',
      asks: linking,
      rows: [...info, title, ...links.slice(1), ...notices],
      taps: [noticeOff],
      leads: doors('', 'AliSlsPinCi', 'WenDu01RiZhi', 'C'),
      closing: [],
    },
    {
      page: 'regulator',
      asks: [...linking, find, told('setting', '"0"')],
      rows: [
        ...name,
        ...versions,
        'Temp Firmware Version1.1.2=Last1.2.4>',
        ip,
        '# Weather and time zone',
        'Time zone=UTC+8',
        'City=Shanghai>',
        title,
        unit,
        ...notices,
        ...logs,
        'Alert Tone=on',
        'Key Lock=off',
        'BaudRate:=9600',
        'Addr:',
        'Share>',
      ],
      taps: [
        ['zone', 'UTC-11', 'utc', '1'],
        ['unit', '℃', 'unit', '0'],
        ['notice', undefined, 'wechat', '0'],
        ['beep', undefined, 'beep', '0'],
        ['lock', undefined, 'lock', '1'],
        ['rate', '115200', 'rate', '115200'],
      ],
      leads: {
        ...doors('JiDianQiRiZhi', 'DianYuanAliSlsPinCi2', 'WenDu01RiZhi', 'F'),
        city: ['SheBeiCaoZuoIndexWeatherLocationScreen', { params: { shebeiValue: handedOver } }],
        wifi: [
          'WIFIFirmwareUpgradeScreen',
          {
            macAddress: mac,
            nickName: 'Kiln',
            guJianVersion: 'V1.3.3',
            guJianBanBen: 'V1.3.5',
            guJianDownLoadUrl: 'http://x/wifi.bin',
          },
        ],
      },
      closing: ['refWenDuParam', 'refDuoLuGaiLanParam'],
    },
  ];

  test.each(samples)('$page', async ({ page, asks, rows, taps, leads, closing }) => {
    const { screen, place, asked, lines, tap } = await open(page);
    expect(asked).toEqual(asks);
    expect(backEnd.asked.some(({ path }) => path.endsWith('getDeviceInfo'))).toBe(page !== 'page03');
    if (page === 'regulator') {
      tellRecord();
      say('PROWT', JSON.stringify({ method: 'tm_return', param: status({ 16: 1, 17: 0 }) }));
    }
    expect(lines()).toEqual(rows);

    for (const [id, what] of taps) tap(id, what);
    expect(sent()).toEqual(taps.map(([, , method, param]) => told(method, param)));
    expect(lines(), 'no mark moves by a tap').toEqual(rows);

    for (const id of Object.keys(leads)) tap(id);
    expect(place.opened).toEqual(Object.values(leads));
    screen.end();
    expect(events).toEqual(closing);
  });

  const channels = ['wechatNotice', 'phoneNotice', 'smsNotice', 'emailNotice'];
  type Case = [
    what: string,
    page: Name,
    params: object,
    report: (() => void) | undefined,
    rows: Record<string, string | undefined>,
  ];
  test.each<Case>([
    [
      'no status yet',
      'thermostat',
      { wenDuParam: [] },
      undefined,
      { unit: 'Temp Unit=none', led: 'LED:    =off', notice: 'Notification=off*', smsNotice: undefined },
    ],
    [
      'a push',
      'thermostat',
      {},
      () => push({ 1: 'A', 4: 'C', 20: 20481, 21: '', 25: 1234 }),
      {
        mode: 'Mode=Auto',
        unit: 'Temp Unit=℃',
        led: 'LED:    =off',
        smsNotice: undefined,
        firmware: 'Temp Firmware Version1.2.3=Last1.2.4>',
      },
    ],
    ['no list', 'thermostat', {}, () => say('PROWT', '{"param":7}'), { unit, led }],
    ['a program', 'thermostat', {}, () => say('PROWT', '{"method":"rTempList","param":[1,2,3,4,5]}'), { unit, led }],
    [
      'offline at opening',
      'thermostat',
      { zaiXian: false },
      () => say('returnisonline', '{"isOnLine":true}'),
      { notice: undefined, smsNotice: undefined, wifi: 'WiFi firmware version=LastV1.3.5>' },
    ],
    ['shared', 'thermostat', { isShare: true }, undefined, { notice: undefined, share: undefined, unit }],
    ['shared', 'page03', { isShare: true }, undefined, { notice: undefined }],
    [
      'versions are texts',
      'thermostat',
      { guJianVersion: 'V1.0.9', guJianBanBen: 'V1.0.10' },
      undefined,
      { wifi: 'WiFi firmware versionV1.0.9=Is last', 'wifi-warning': expect.stringMatching(/^Tip:/) as string },
    ],
    ['no offer', 'thermostat', { guJianDownLoadUrl: undefined }, undefined, { wifi: 'WiFi firmware versionV1.3.3' }],
    ['no offer', 'regulator', { guJianBanBen: undefined }, undefined, { wifi: 'WiFi firmware versionV1.3.3=Last>' }],
    ['firmware 100', 'thermostat', { chanPinGuJianVersion: 100 }, undefined, { firmware: undefined }],
    ['firmware 1005', 'thermostat', { chanPinGuJianVersion: 1005 }, undefined, { firmware: undefined }],
    [
      'firmware 1',
      'page04',
      { chanPinGuJianVersion: 1 },
      () => push({ 21: 1 }),
      { firmware: 'Temp Firmware Version0.1.1=Last1.2.4>' },
    ],
    [
      'firmware 12',
      'page04',
      { chanPinGuJianVersion: 12 },
      () => push({ 33: 205 }),
      { firmware: 'Temp Firmware Version1.2=Last1.2.4>' },
    ],
    [
      'firmware pushed',
      'page03',
      {},
      () => push({ 21: 1, 25: 111, 33: 205 }),
      { firmware: 'Temp Firmware Version2.0.5=Is last' },
    ],
    [
      'firmware of a base thermostat',
      'thermostat',
      { firmwareAt: 21 },
      () => push({ 21: 205 }),
      { firmware: 'Temp Firmware Version2.0.5=Is last' },
    ],
    ['firmware withdrawn', 'page03', {}, () => push({ 21: 0, 33: 205 }), { firmware: undefined }],
    [
      'unknown model',
      'thermostat',
      { chanPinXingHao: 7 },
      undefined,
      { model: undefined, firmware: 'Temp Firmware Version1.0.9=Last>' },
    ],
    ['unknown model', 'page04', { chanPinXingHao: 7 }, undefined, { model: 'Temp Model' }],
    [
      'no model',
      'regulator',
      { chanPinXingHao: null },
      undefined,
      { model: undefined, firmware: 'Temp Firmware Version1.0.9' },
    ],
    ['modes by number', 'hygrostat', {}, () => push({ 1: 0 }), { mode: 'Mode=Auto' }],
    [
      'no record yet',
      'regulator',
      {},
      () => tellRecord('null'),
      {
        zone: 'Time zone=--',
        city: 'City=Beijing>',
        unit: 'Temp Unit=none',
        notice: 'Notification=off*',
        rate: undefined,
        beep: 'Alert Tone=off',
      },
    ],
    [
      "a hygrostat's thin record",
      'regulator',
      {},
      () => tellRecord('[null,37,2]'),
      { zone: 'Time zone=--', city: 'City=Beijing>', unit: undefined, notice: 'Notification=on*', address: undefined },
    ],
    [
      'a channel',
      'regulator',
      { isDuoLu: true },
      tellRecord,
      { 天气时区: undefined, zone: undefined, city: undefined },
    ],
  ])('%s on %s', async (_, page, params, report, rows) => {
    const { line } = await open(page, params);
    report?.();
    expect(Object.fromEntries(Object.keys(rows).map(id => [id, line(id)]))).toEqual(rows);
  });

  test('each channel has its two numbers, and its switch follows the back end', async () => {
    const { place, line, tap } = await open('thermostat');
    const { answers, asked } = backEnd;
    for (const id of ['notice', ...channels]) tap(id, 'icon');
    const about = { sheBeiBusinessId: 'b1', title: 'Kiln', productBusinessId: 'p1' };
    expect(place.opened).toEqual([
      ['SheBeiCaoZuoNoticeItemsIndexScreen', { ...about, type: '1' }],
      ...['4', '1', '2', '3'].map(type => ['SheBeiCaoZuoDianHuaGaoJingIndexScreen', { ...about, type }]),
    ]);

    asked.length = 0;
    answers['/api/userDevice/updateNoticSwitch'] = { success: false, errorMsg: ['Please login again'] };
    for (const id of channels) tap(id);
    await settle();
    expect(asked.map(({ query }) => String(new URLSearchParams(query)))).toEqual(
      ['1&value=1', '2&value=1', '3&value=0', '4&value=1'].map(part => `type=${part}&deviceBusinaessId=b1`),
    );
    expect([toasted(), line('smsNotice'), place.opened.length]).toEqual([
      'Please login again',
      'SMS notification=on*',
      5,
    ]);

    answers['/api/userDevice/updateNoticSwitch'] = { successMsg: ['done'] };
    answers['/api/userDevice/getDeviceInfo'] = { result: null };
    tap('smsNotice');
    await settle();
    expect([toasted(), line('smsNotice')]).toEqual(['done', 'SMS notification=off*']);

    globals.curUserPhone = '+1-owner@example.com';
    expect([line('notice'), line('smsNotice')]).toEqual(['Notification=on', undefined]);
  });

  test("beside its switch, page 03's notice row turns the Wi-Fi module's flag", async () => {
    const { tap } = await open('page03');
    const turn = () => {
      tap('notice', 'label');
      const question = alerts[0]!.message;
      confirm();
      return [question, ...sent()];
    };
    expect(turn()).toEqual([
      'Are you sure you want to Open Wechat or Email notification??',
      'wifimodulewrite 1 {"method":"wechat","param":1}',
    ]);
    say('wifimodulereturn', '{"wechat":"1"}');
    say('wifimodulereturn', '{"UTC":8}');
    expect(turn()).toEqual([
      'Are you sure you want to Close Wechat or Email notification??',
      'wifimodulewrite 1 {"method":"wechat","param":0}',
    ]);
  });
});

describe('the cover', () => {
  test.each([
    ['PROWT', '{"method":"other"}'],
    ['wifimodulereturn', '{}'],
    ['ClientProducerToServer', '{"method":"upload","param":2}'],
  ])('falls with %s %s', async (word, text) => {
    const { screen, tap } = await open('thermostat');
    tap('led');
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(true);
    say(word, text);
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(false);
  });

  test('falls ten seconds after the last setting that stays unanswered', async () => {
    const { screen, tap } = await open('thermostat');
    const { busy } = screen.line;
    tap('led');
    vi.advanceTimersByTime(6000);
    busy.lower();
    tap('led');
    vi.advanceTimersByTime(9999);
    expect([busy.state.kaiGuanZheZhao, toasted()]).toEqual([true, undefined]);
    vi.advanceTimersByTime(1);
    expect([busy.state.kaiGuanZheZhao, toasted()]).toEqual([false, 'Operation timeout']);
  });
});

describe('while the broker is away', () => {
  test('a page links when it is back, and a linked one asks nothing again', async () => {
    Object.assign(broker, { up: false, reachable: false });
    const { tap } = await open('thermostat');
    tap('led');
    await settle();
    broker.reachable = true;
    for (const asks of [[...linking, find], []]) {
      broker.up = false;
      mqttInit();
      await settle();
      expect(sent()).toEqual(asks);
    }
  });

  test('a setting goes out once, and of a closed page nothing', async () => {
    const { screen, tap } = await open('regulator');
    broker.up = false;
    tap('zone', 'UTC+8');
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(false);
    await settle();
    expect(sent()).toEqual([told('utc', '27'), ...linking, find, told('setting', '"0"')]);

    broker.up = false;
    tap('beep');
    screen.end();
    await settle();
    expect(sent()).toEqual([]);
  });

  test('an upgrade asks its question again', async () => {
    const { screen, tap } = await open('thermostat');
    tap('wifi');
    broker.up = false;
    confirm();
    await settle();
    expect([sent(), screen.line.upgrades.wifi.state.isShengJiVisable]).toEqual([[...linking, find], false]);
    confirm();
    expect(sent()).toHaveLength(1);
  });
});

describe('upgrades', () => {
  const iap = (rest: string) => () => say('ClientProducerToServer', `{"method":"iap",${rest}}`);
  const online = () => say('returnisonline', '{"isOnLine":true,"version":"V1.3.5"}');
  const silence = (ms: number) => () => vi.advanceTimersByTime(ms);
  const failed = 'upgrade fails, error code:';
  const commands = {
    wifi: `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/wifi.bin"}`,
    firmware: `ServerProducerToClient 1 {"method":"download","MAC":"${mac}","codeurl":"http://x/chip.bin","param":[20481,124]}`,
  };

  type Case = [
    row: 'wifi' | 'firmware',
    what: string,
    page: Name,
    then: (() => unknown)[],
    cover: string | false,
    toast?: string,
    out?: string,
  ];
  test.each<Case>([
    [
      'wifi',
      'waits',
      'thermostat',
      [silence(179_000), () => say('returnisonline', '{"isOnLine":false}')],
      'In the request ...',
    ],
    [
      'wifi',
      'succeeds',
      'thermostat',
      [() => say('returnupdate', '{"update":"2"}')],
      false,
      ' Upgrade completed',
      refresh,
    ],
    ['wifi', 'fails', 'thermostat', [() => say('returnupdate', '{"update":5}')], false, `${failed}5`],
    ['wifi', 'ends with the module online', 'page04', [online], false],
    ['wifi', 'outlasts the module online', 'page03', [online], 'In the request ...'],
    ['wifi', 'times out', 'thermostat', [silence(180_000)], false, 'Operation timeout'],
    [
      'firmware',
      'goes on',
      'regulator',
      [iap('"code":1,"err":0'), silence(299_000), iap('"code":"3","err":0'), silence(299_000)],
      '\nDownload firmware\nStart upgrade',
    ],
    ['firmware', 'succeeds', 'thermostat', [iap('"code":7,"err":0')], false, undefined, refresh],
    ['firmware', 'fails without a code', 'thermostat', [iap('"code":7')], false, `${failed}--`],
    ['firmware', 'times out', 'thermostat', [silence(300_000)], false, 'Operation timeout'],
  ])('%s %s', async (row, _, page, then, cover, toast, out) => {
    const { screen, tap } = await open(page);
    const { state } = screen.line.upgrades[row === 'wifi' ? 'wifi' : 'product'];
    tap(row);
    expect(sent()).toEqual([]);
    confirm();
    expect(sent()).toEqual([commands[row]]);
    for (const step of then) step();
    expect([state.isShengJiVisable && state.shengJiTiShi, toasted(), sent()]).toEqual([cover, toast, out ? [out] : []]);
  });

  test('the version goes out with its leading zero, and not to a device that has it by then', async () => {
    config['GUJIANBANBENWT 01'] = 'V0.1.1';
    const { tap } = await open('thermostat');
    tap('firmware');
    confirm();
    expect(sent()[0]).toContain('"param":[20481,011]}');
    tap('wifi');
    online();
    confirm();
    expect([toasted(), sent()]).toEqual(['It is the latest version', []]);
  });

  test.each<[string, typeof config, object, string | undefined]>([
    ['a lost address', { 'GJURLWT 01': undefined }, {}, `${failed}--`],
    ['a version that is more than digits', { 'GUJIANBANBENWT 01': '2.0.0],"x":[1' }, {}, `${failed}--`],
    ['no model code', { 'GUJIANBANBEN--': 'WT 01' }, { chanPinXingHao: null }, `${failed}--`],
    ['no latest version', { 'GUJIANBANBENWT 01': null }, {}, undefined],
  ])('nothing is asked or sent with %s', async (_, keys, params, toast) => {
    Object.assign(config, keys);
    const { tap } = await open('thermostat', params);
    alerts.clear();
    tap('firmware');
    expect([alerts.length, toasted(), sent()]).toEqual([0, toast, []]);
  });
});

describe('the back end', () => {
  const rename = '/api/userDevice/updateUserDeviceName';
  const remove = '/api/userDevice/deleteUserDevice';

  test('a model without a name ends the look-ups; lost requests are told', async () => {
    await open('page03', { chanPinXingHao: null });
    expect(backEnd.asked).toMatchObject([{ query: { configKey: 'GUJIANBANBEN--' }, text: '{}' }]);
    testBackEnd();
    await open('thermostat');
    expect(alerts.map(({ message }) => message)).toEqual(['TypeError: no answer', 'ERR00077TypeError: no answer']);
  });

  test.each([
    [{ successMsg: ['renamed'] }, '(a"b)', 'renamed', ['refSheBeiFenLei'], []],
    [{ success: false, errorMsg: ['Please login again'] }, 'Kiln', 'Please login again', ['refSheBeiFenLei'], []],
    [() => undefined, 'Kiln', undefined, [], ['TypeError: no answer']],
  ])(
    'a typed name stands in its row and travels on, unless the back end refuses it: %j',
    async (answer, name, toast, emitted, alerted) => {
      backEnd.answers[rename] = answer;
      const { screen, place, tap, line } = await open('thermostat');
      tap('name');
      const { binding } = screen.info;
      binding.state.updateNickName = '(a"b)';
      expect([line('name'), screen.info.nickName]).toEqual(['Product nameNot saved=(a"b)>', '(a"b)']);
      void binding.xiuGaiNickName();
      expect(binding.state.isShowUpdateName).toBe(false);
      await settle();
      expect(backEnd.asked.at(-1)?.text).toBe('{businessId:"b1",nickName:"(a\\"b)"}');
      expect([toasted(), events, alerts.map(({ message }) => message)]).toEqual([toast, emitted, alerted]);
      expect(line('name')).toBe(`Product name${name === 'Kiln' ? 'Not saved' : ''}=(a"b)>`);
      tap('records');
      expect(place.opened).toMatchObject([[expect.any(String), { nickName: name, title: 'Kiln' }]]);
    },
  );

  test.each([
    [{ successMsg: ['gone'] }, 'gone', ['refWenDuParam', 'refSheBeiFenLei'], 1, []],
    [{ success: false, errorMsg: ['no'] }, 'no', ['refWenDuParam'], 0, []],
    [{ success: false, errorMsg: ['请重新登录'] }, undefined, ['refWenDuParam'], 0, ['SignedOut']],
    [() => undefined, undefined, ['refWenDuParam'], 0, []],
  ])('a delete answered with %j', async (answer, toast, emitted, closed, opened) => {
    backEnd.answers[remove] = answer;
    const { screen, place } = await open('thermostat');
    void screen.info.binding.shanChuSheBei();
    await settle();
    screen.end();
    expect([toasted(), events, place.closed, alerts.length]).toEqual([toast, emitted, closed, 0]);
    expect(place.opened.map(([route]) => route)).toEqual(opened);
  });

  test('the list hears of a delete whose page was left before the answer', async () => {
    backEnd.answers[remove] = {};
    const { screen, place } = await open('page04');
    void screen.info.binding.shanChuSheBei();
    screen.end();
    await settle();
    expect([events, place.closed]).toEqual([['refSheBeiFenLei'], 0]);
  });
});

describe("the regulator's own entries", () => {
  async function editing() {
    const page = await open('regulator');
    const { edit } = page.screen as RegulatorSettings;
    tellRecord();
    edit.focus(addressField, '5');
    return { ...page, edit, shown: () => edit.shown(addressField, '5') };
  }

  test.each([
    ['007', '7', undefined],
    ['1a2', '12', undefined],
    ['247', '247', undefined],
    ['248', '5', 'Between 1~247'],
    ['0', '5', 'Between 1~247'],
    ['-', '5', 'Between 1~247'],
  ])('the address %s goes out as %s when the keyboard goes', async (typed, address, toast) => {
    const { edit, shown } = await editing();
    edit.type(addressField, typed);
    expect([shown(), toasted()]).toEqual([address, toast]);
    hideKeyboard();
    hideKeyboard();
    expect([sent(), shown()]).toEqual([[told('SlaveAdd', address)], '5']);
  });

  test('an emptied address stays in edit, and an abandoned one is never sent', async () => {
    const { edit, shown, place, tap } = await editing();
    edit.type(addressField, '');
    hideKeyboard();
    expect([shown(), toasted()]).toEqual(['', 'Cannot be empty']);
    for (const leave of [() => tap('name'), () => place.cover(true)]) {
      edit.type(addressField, '9');
      leave();
      hideKeyboard();
    }
    expect(sent()).toEqual([]);
  });

  test('the first zone is not sent, and before the first record the cloud records get "%"', async () => {
    const { place, tap } = await open('regulator');
    tap('zone', 'UTC-12');
    tap('records');
    expect([sent(), place.opened[0]?.[1]]).toMatchObject([[], { wenDuDanWei: '%', isUnitGuessed: true }]);
  });
});
