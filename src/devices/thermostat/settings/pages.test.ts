import { expect, test } from 'vitest';

import {
  findCommand,
  routeParams,
  linkCalls,
  mac,
  type PageName,
  takeCalls,
  status,
  commandText,
  setUpThermostatSettingsTests,
} from '../../../testing/thermostatSettings';

const { mocks, open, sendStatus, deliver, sendSettingRecord } = setUpThermostatSettingsTests();

const name = ['# Product info', 'Product name=Kiln>'];
const versions = ['WiFi firmware versionV1.3.3=Last V1.3.5>', 'Temp Model=WT 01'];
const info = [...name, ...versions, 'Temp Firmware Version1.0.9=Last 1.2.4>'];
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

const samples: { page: PageName; asks: string[]; rows: string[]; taps: Tap[]; leads: object; closing: string[] }[] = [
  {
    page: 'thermostat',
    asks: [...linkCalls, findCommand],
    rows: [...info, ip, title, unit, led, 'Mode=Manual', ...notices, ...links],
    taps: withUnit,
    leads: usual,
    closing: ['refWenDuParam'],
  },
  {
    page: 'level',
    asks: [...linkCalls, findCommand],
    rows: [...info, title, led, 'Mode=Manual', ...notices, ...links],
    taps: common,
    leads: doors('JiDianQiRiZhiYeWeiDingZhi', 'AliSlsPinCi', 'WenDu01RiZhiYeWeiDingZhi', 'F'),
    closing: ['refWenDuParam'],
  },
  {
    page: 'hygrostat',
    asks: [...linkCalls, findCommand],
    rows: [...name, title, 'Mode=none', ...notices, ...links],
    taps: [['mode', 'Auto', 'oprate', '"0"'], ['mode', 'Manual', 'oprate', '"1"'], noticeOff],
    leads: usual,
    closing: ['refWenDuParam'],
  },
  {
    page: 'page03',
    asks: linkCalls,
    rows: [...info, title, unit, led, 'Mode=Manual', 'Wechat｜Email=on*>', ...links],
    taps: withUnit,
    leads: usual,
    closing: ['refDianYuanParam'],
  },
  {
    page: 'page04',
    asks: linkCalls,
    rows: [...info, title, ...links.slice(1), ...notices],
    taps: [noticeOff],
    leads: doors('', 'AliSlsPinCi', 'WenDu01RiZhi', 'C'),
    closing: [],
  },
  {
    page: 'regulator',
    asks: [...linkCalls, findCommand, commandText('setting', '"0"')],
    rows: [
      ...name,
      ...versions,
      'Temp Firmware Version1.1.2=Last 1.2.4>',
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
      city: ['SheBeiCaoZuoIndexWeatherLocationScreen', { params: { shebeiValue: routeParams } }],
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
  const { screen, navigation, openingCalls, lines, tap } = await open(page);
  expect(openingCalls).toEqual(asks);
  expect(mocks.backEnd.requests.some(({ path }) => path.endsWith('getDeviceInfo'))).toBe(page !== 'page03');
  if (page === 'regulator') {
    sendSettingRecord();
    deliver('PROWT', JSON.stringify({ method: 'tm_return', param: status({ 16: 1, 17: 0 }) }));
  }
  expect(lines()).toEqual(rows);

  for (const [id, what] of taps) tap(id, what);
  expect(takeCalls()).toEqual(taps.map(([, , method, param]) => commandText(method, param)));
  expect(lines(), 'no mark moves by a tap').toEqual(rows);

  for (const id of Object.keys(leads)) tap(id);
  expect(navigation.openedRoutes).toEqual(Object.values(leads));
  screen.unmount();
  expect(mocks.events).toEqual(closing);
});

type Case = [
  what: string,
  page: PageName,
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
    { unit: 'Temp Unit=none', led: 'LED:    =--', notice: 'Notification=--*', smsNotice: undefined },
  ],
  [
    'a push',
    'thermostat',
    {},
    () => sendStatus({ 1: 'A', 4: 'C', 20: 20481, 21: '', 25: 1234 }),
    {
      mode: 'Mode=Auto',
      unit: 'Temp Unit=℃',
      led: 'LED:    =off',
      smsNotice: undefined,
      firmware: 'Temp Firmware Version1.2.3=Last 1.2.4>',
    },
  ],
  ['no list', 'thermostat', {}, () => deliver('PROWT', '{"param":7}'), { unit, led }],
  ['a program', 'thermostat', {}, () => deliver('PROWT', '{"method":"rTempList","param":[1,2,3,4,5]}'), { unit, led }],
  [
    'offline at opening',
    'thermostat',
    { zaiXian: false },
    () => deliver('returnisonline', '{"isOnLine":true}'),
    { notice: undefined, smsNotice: undefined, wifi: 'WiFi firmware version=Last V1.3.5>' },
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
  ['no offer', 'regulator', { guJianBanBen: undefined }, undefined, { wifi: 'WiFi firmware versionV1.3.3' }],
  ['firmware 100', 'thermostat', { chanPinGuJianVersion: 100 }, undefined, { firmware: undefined }],
  ['firmware 1005', 'thermostat', { chanPinGuJianVersion: 1005 }, undefined, { firmware: undefined }],
  [
    'firmware 1',
    'page04',
    { chanPinGuJianVersion: 1 },
    () => sendStatus({ 21: 1 }),
    { firmware: 'Temp Firmware Version0.1.1=Last 1.2.4>' },
  ],
  [
    'firmware 12',
    'page04',
    { chanPinGuJianVersion: 12 },
    () => sendStatus({ 33: 205 }),
    { firmware: 'Temp Firmware Version1.2=Last 1.2.4>' },
  ],
  [
    'firmware pushed',
    'page03',
    {},
    () => sendStatus({ 21: 1, 25: 111, 33: 205 }),
    { firmware: 'Temp Firmware Version2.0.5=Is last' },
  ],
  [
    'firmware of a base thermostat',
    'thermostat',
    { firmwareAt: 21 },
    () => sendStatus({ 21: 205 }),
    { firmware: 'Temp Firmware Version2.0.5=Is last' },
  ],
  ['firmware withdrawn', 'page03', {}, () => sendStatus({ 21: 0, 33: 205 }), { firmware: undefined }],
  [
    'unknown model',
    'thermostat',
    { chanPinXingHao: 7 },
    undefined,
    { model: undefined, firmware: 'Temp Firmware Version1.0.9' },
  ],
  ['unknown model', 'page04', { chanPinXingHao: 7 }, undefined, { model: 'Temp Model=--' }],
  [
    'no model',
    'regulator',
    { chanPinXingHao: null },
    undefined,
    { model: undefined, firmware: 'Temp Firmware Version1.0.9' },
  ],
  ['modes by number', 'hygrostat', {}, () => sendStatus({ 1: 0 }), { mode: 'Mode=Auto' }],
  [
    'no record yet',
    'regulator',
    {},
    () => sendSettingRecord('null'),
    {
      zone: 'Time zone=--',
      city: 'City=-->',
      unit: 'Temp Unit=none',
      notice: 'Notification=--*',
      rate: undefined,
      beep: 'Alert Tone=--',
    },
  ],
  [
    "a hygrostat's thin record",
    'regulator',
    {},
    () => sendSettingRecord('[null,37,2]'),
    { zone: 'Time zone=--', city: 'City=-->', unit: undefined, notice: 'Notification=on*', address: undefined },
  ],
  [
    'a channel',
    'regulator',
    { isDuoLu: true },
    sendSettingRecord,
    { 天气时区: undefined, zone: undefined, city: undefined },
  ],
])('%s on %s', async (_, page, params, report, rows) => {
  const { line } = await open(page, params);
  report?.();
  expect(Object.fromEntries(Object.keys(rows).map(id => [id, line(id)]))).toEqual(rows);
});
