import { expect, test, vi } from 'vitest';

import {
  findCommand,
  routeParams,
  linkCalls,
  mac,
  type PageName,
  takeCalls,
  createThermostatStatus,
  commandText,
  setUpThermostatSettingsTests,
} from '../../../testing/thermostatSettings';

const { mocks, open, sendStatus, deliver, sendSettingRecord } = setUpThermostatSettingsTests();

const name = ['# Product info', 'Product name=Kiln>'];
const versions = ['WiFi firmware versionV1.3.3=Last V1.3.5>', 'Temp Model=WT 01'];
const info = [...name, ...versions, 'Temp Firmware Version1.0.9=Last 1.2.4>'];
const [ip, title, unit, led] = ['IP Address=10.0.0.7', '# Product settings', 'Temp Unit=℉', 'LED:    =on'];
const unknownFirmware = 'Temp Firmware Version--';
const notices = [
  'Notification=on*',
  'WeChat notification=off*',
  'Voice call notification=off*',
  'SMS notification=on*',
  'email notification=off*',
];
const logs = ['Operation log>', 'Upload frequency>', 'Cloud recording>'];
const links = [...logs, 'Share>'];
const createRoutes = (log: string, frequency: string, records: string, wenDuDanWei: string) => ({
  ...(log && { log: [`SheBeiCaoZuo${log}Screen`, { macAddress: mac, title: 'Kiln' }] }),
  frequency: [`SheBeiCaoZuo${frequency}Screen`, { macAddress: mac, sheBeiBusinessId: 'b1', productBusinessId: 'p1' }],
  records: [`SheBeiCaoZuo${records}Screen`, { macAddress: mac, wenDuDanWei, nickName: 'Kiln', title: 'Kiln' }],
  share: ['SheBeiFenXiangScreen', { businessId: 'b1', nickName: 'Kiln' }],
});
const usualRoutes = createRoutes('JiDianQiRiZhi', 'AliSlsPinCi', 'WenDu01RiZhi', 'F');
type Tap = [id: string, choice: string | undefined, method: string, param: string];
const noticeOff: Tap = ['notice', undefined, 'wechat', '"0"'];
const commonTaps: Tap[] = [
  ['led', undefined, 'led', '"1"'],
  ['mode', 'Auto', 'oprate', '"A"'],
  ['mode', 'Manual', 'oprate', '"M"'],
  noticeOff,
];
const tapsWithUnit: Tap[] = [['unit', '℃', 'unit', '"C"'], ['unit', '℉', 'unit', '"F"'], ...commonTaps];

const samples: {
  page: PageName;
  queries: string[];
  rows: string[];
  taps: Tap[];
  routes: object;
  closeEvents: string[];
}[] = [
  {
    page: 'thermostat',
    queries: [...linkCalls, findCommand],
    rows: [...info, ip, title, unit, led, 'Mode=Manual', ...links, ...notices],
    taps: tapsWithUnit,
    routes: usualRoutes,
    closeEvents: ['refWenDuParam'],
  },
  {
    page: 'level',
    queries: [...linkCalls, findCommand],
    rows: [...info, title, led, 'Mode=Manual', ...links, ...notices],
    taps: commonTaps,
    routes: createRoutes('JiDianQiRiZhiYeWeiDingZhi', 'AliSlsPinCi', 'WenDu01RiZhiYeWeiDingZhi', 'F'),
    closeEvents: ['refWenDuParam'],
  },
  {
    page: 'hygrostat',
    queries: [...linkCalls, findCommand],
    rows: [...name, title, 'Mode=none', ...links, ...notices],
    taps: [['mode', 'Auto', 'oprate', '"0"'], ['mode', 'Manual', 'oprate', '"1"'], noticeOff],
    routes: usualRoutes,
    closeEvents: ['refWenDuParam'],
  },
  {
    page: 'page03',
    queries: linkCalls,
    rows: [...info, title, unit, led, 'Mode=Manual', 'Wechat｜Email=on*>', ...links],
    taps: tapsWithUnit,
    routes: usualRoutes,
    closeEvents: ['refDianYuanParam'],
  },
  {
    page: 'page04',
    queries: linkCalls,
    rows: [...info, title, ...links.slice(1), ...notices],
    taps: [noticeOff],
    routes: createRoutes('', 'AliSlsPinCi', 'WenDu01RiZhi', 'C'),
    closeEvents: [],
  },
  {
    page: 'regulator',
    queries: [...linkCalls, findCommand, commandText('setting', '"0"')],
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
      ...logs,
      'Alert Tone=on',
      'Key Lock=off',
      'BaudRate:=9600',
      'Addr:',
      'Share>',
      ...notices,
    ],
    taps: [
      ['zone', 'UTC-11', 'utc', '1'],
      ['unit', '℃', 'unit', '0'],
      ['notice', undefined, 'wechat', '0'],
      ['beep', undefined, 'beep', '0'],
      ['lock', undefined, 'lock', '1'],
      ['rate', '115200', 'rate', '115200'],
    ],
    routes: {
      ...createRoutes('JiDianQiRiZhi', 'DianYuanAliSlsPinCi2', 'WenDu01RiZhi', 'F'),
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
    closeEvents: ['refWenDuParam', 'refDuoLuGaiLanParam'],
  },
];

test.each(samples)(
  'the page "$page" shows its rows, sends its commands and opens its subpages',
  async ({ page, queries, rows, taps, routes, closeEvents }) => {
    const { screen, navigation, openingCalls, lines, tap } = await open(page);
    expect(openingCalls).toEqual(queries);
    expect(mocks.backEnd.requests.some(({ path }) => path.endsWith('getDeviceInfo'))).toBe(page !== 'page03');
    if (page === 'regulator') {
      sendSettingRecord();
      deliver('PROWT', JSON.stringify({ method: 'tm_return', param: createThermostatStatus({ 16: 1, 17: 0 }) }));
    }
    expect(lines()).toEqual(rows);

    for (const [id, choice] of taps) tap(id, choice);
    expect(takeCalls()).toEqual(taps.map(([, , method, param]) => commandText(method, param)));
    expect(lines(), 'rows only change when the device reports').toEqual(rows);

    for (const id of Object.keys(routes)) tap(id);
    expect(navigation.openedRoutes).toEqual(Object.values(routes));
    screen.unmount();
    expect(mocks.events).toEqual(closeEvents);
  },
);

type Case = [
  situation: string,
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
    { unit: 'Temp Unit=none', led: 'LED:    =--', notice: 'Notification=--*' },
  ],
  [
    'a reported status',
    'thermostat',
    {},
    () => sendStatus({ 1: 'A', 4: 'C', 20: 0, 21: 1, 25: 1234 }),
    {
      mode: 'Mode=Auto',
      unit: 'Temp Unit=℃',
      led: 'LED:    =off',
      notice: 'Notification=off*',
      smsNotice: undefined,
      firmware: 'Temp Firmware Version1.2.3=Last 1.2.4>',
    },
  ],
  [
    'a model and a firmware instead of the two flags',
    'thermostat',
    {},
    () => sendStatus({ 20: 20481, 21: 109 }),
    { led: 'LED:    =--', notice: 'Notification=--*', smsNotice: 'SMS notification=on*' },
  ],
  ['a report without values', 'thermostat', {}, () => deliver('PROWT', '{"param":7}'), { unit, led }],
  [
    'a reported program',
    'thermostat',
    {},
    () => deliver('PROWT', '{"method":"rTempList","param":[1,2,3,4,5]}'),
    { unit, led },
  ],
  [
    'offline at opening',
    'thermostat',
    { zaiXian: false },
    () => deliver('returnisonline', '{"isOnLine":true}'),
    { notice: undefined, smsNotice: undefined, wifi: 'WiFi firmware version--=Last V1.3.5>' },
  ],
  [
    'offline since opening',
    'thermostat',
    { guJianBanBen: 'V1.3.3' },
    () => {
      deliver('returnisonline', '{"isOnLine":false}');
      vi.advanceTimersByTime(2000);
    },
    { wifi: 'WiFi firmware versionV1.3.3=Is last' },
  ],
  ['shared', 'thermostat', { isShare: true }, undefined, { notice: undefined, share: undefined, unit }],
  ['shared', 'page03', { isShare: true }, undefined, { notice: undefined }],
  [
    'an upgrade from V1.0.9 to V1.0.10',
    'thermostat',
    { guJianVersion: 'V1.0.9', guJianBanBen: 'V1.0.10' },
    undefined,
    { wifi: 'WiFi firmware versionV1.0.9=Last V1.0.10>', 'wifi-warning': expect.stringMatching(/^Tip:/) as string },
  ],
  [
    'no download address',
    'thermostat',
    { guJianDownLoadUrl: undefined },
    undefined,
    { wifi: 'WiFi firmware versionV1.3.3' },
  ],
  ['no newer version', 'regulator', { guJianBanBen: undefined }, undefined, { wifi: 'WiFi firmware versionV1.3.3' }],
  ['firmware 100', 'thermostat', { chanPinGuJianVersion: 100 }, undefined, { firmware: unknownFirmware }],
  ['firmware 1005', 'thermostat', { chanPinGuJianVersion: 1005 }, undefined, { firmware: unknownFirmware }],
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
    'a reported firmware',
    'page03',
    {},
    () => sendStatus({ 21: 1, 25: 111, 33: 205 }),
    { firmware: 'Temp Firmware Version2.0.5=Is last' },
  ],
  [
    'firmware of a base thermostat',
    'thermostat',
    { firmwarePosition: 21 },
    () => sendStatus({ 21: 205 }),
    { firmware: 'Temp Firmware Version2.0.5=Is last' },
  ],
  [
    'a firmware that is no longer reported',
    'page03',
    {},
    () => sendStatus({ 21: 0, 33: 205 }),
    { firmware: unknownFirmware },
  ],
  [
    'unknown model',
    'thermostat',
    { chanPinXingHao: 7 },
    undefined,
    { model: 'Temp Model=--', firmware: 'Temp Firmware Version1.0.9' },
  ],
  [
    'no model',
    'regulator',
    { chanPinXingHao: null },
    undefined,
    { model: undefined, firmware: 'Temp Firmware Version1.0.9' },
  ],
  ['no firmware', 'page04', { chanPinGuJianVersion: null }, undefined, { firmware: undefined }],
  ['modes by number', 'hygrostat', {}, () => sendStatus({ 1: 0 }), { mode: 'Mode=Auto' }],
  [
    'no settings yet',
    'regulator',
    {},
    () => sendSettingRecord('null'),
    {
      zone: 'Time zone=--',
      city: 'City=-->',
      unit: 'Temp Unit=℉',
      notice: 'Notification=--*',
      rate: 'BaudRate:=--',
      beep: 'Alert Tone=--',
    },
  ],
  [
    'a hygrostat before its first report',
    'regulator',
    { wenDuParam: createThermostatStatus({ 4: '%' }) },
    undefined,
    { unit: undefined },
  ],
  [
    'a hygrostat without a Modbus port',
    'regulator',
    {},
    () => sendSettingRecord('[null,37,2]'),
    { zone: 'Time zone=--', city: 'City=-->', unit: undefined, notice: 'Notification=on*', address: undefined },
  ],
  [
    'a channel of a multi-channel controller',
    'regulator',
    { isDuoLu: true },
    sendSettingRecord,
    { 天气时区: undefined, zone: undefined, city: undefined, share: undefined },
  ],
])('%s: the page "%s" shows the right rows', async (_, page, params, report, rows) => {
  const { line } = await open(page, params);
  report?.();
  expect(Object.fromEntries(Object.keys(rows).map(id => [id, line(id)]))).toEqual(rows);
});
