import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import {
  takeBrokerCalls,
  mockBackEnd,
  mockBroker,
  mockNavigation,
  takeToast,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { dialects } from './dialects';
import { type FrequencyParams, UploadFrequency } from './UploadFrequency';

const mac = 'A4:0B';
const countPath = '/api/userDevice/getCurUserLogSurplusCount';
let broker: ReturnType<typeof mockBroker>;
let backEnd: ReturnType<typeof mockBackEnd>;
let screen: UploadFrequency;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  broker = mockBroker();
  backEnd = mockBackEnd({ [countPath]: { result: 7 } });
});
afterEach(() => screen.unmount());

function openScreen(family: keyof typeof dialects = 'secondGeneration') {
  const params = { macAddress: mac, sheBeiBusinessId: 'd', productBusinessId: 'p' };
  screen = new UploadFrequency(mockNavigation<FrequencyParams>(params), dialects[family]);
  screen.mount();
}
const getShownInterval = () => screen.form.values.pinCiValue + screen.form.values.pinCiDanWei;
const deliverInterval = (pair: string) => broker.deliver(`PROWT${mac}`, `{"method":"alilog","param":[${pair}]}`);
const zeros = (n: number) => '0,'.repeat(n);

test.each([
  {
    family: 'thermostat',
    reportTopic: 'PROWT',
    query: 'APPWT 1 {"method":"find","param":"", "time":1700000000}',
    ignoredReports: [
      '{"param":[3,1]}',
      `{"param":[${zeros(16)}3,2]}`,
      `{"param":[${zeros(16)}3,""]}`,
      `{param:[${zeros(16)}3]}`,
    ],
    reply: `{param:[${zeros(16)}45,"0"]}`,
    command: 'APPWT 1 {"method":"alilog","param":[5,1], "time":1700000000}',
    minutes: 5,
  },
  {
    family: 'coldStore',
    reportTopic: 'PROWT',
    query: 'APPWT 1 {"method":"setting","param":"", "time":1700000000}',
    ignoredReports: ['{"param":[0,0,0,3,1]}', '{"method":"tm_return","param":[0,0,0,3,1]}'],
    reply: '{"method":"setting","param":[1,1,1,45,0]}',
    command: 'APPWT 1 {"method":"alilog","param":[5,1], "time":1700000000}',
    minutes: 5,
  },
  {
    family: 'wifiModule',
    reportTopic: 'wifimodulereturn',
    query: 'wifimodulewrite 1 {"method":"rd"}',
    ignoredReports: ['{"param":[3,1]}', '{"ali":"31"}', '{"ali":'],
    reply: '{"BaudRate":9600,"ali":[45,0]}',
    command: 'wifimodulewrite 1 {"method":"alilog","param":[5,1]}',
    minutes: 5,
  },
  {
    family: 'secondGeneration',
    reportTopic: 'PROWT',
    query: 'APPWT 0 {"method":"ralilog","param":0,"time":1700000000}',
    ignoredReports: ['{"method":"Alilog","param":[3,1]}', '{"method":"alilog","param":[3,null]}'],
    reply: '{"method":"alilog","param":["45",0]}',
    command: 'APPWT 1 {"method":"walilog","param":[5,1]}',
    minutes: 60,
  },
] as const)(
  'queries, reads and changes the frequency of a device: $family',
  ({ family, reportTopic, query, ignoredReports, reply, command, minutes }) => {
    openScreen(family);
    expect(takeBrokerCalls(mac)).toEqual([`+${reportTopic} 0`, query]);
    for (const text of ignoredReports) broker.deliver(reportTopic + mac, text);
    broker.deliver(`${reportTopic}A4:0C`, reply);
    expect(screen.form.reported.pinCiDanWei).toBeUndefined();
    broker.deliver(reportTopic + mac, reply);
    expect([getShownInterval(), screen.maxValue]).toEqual(['45S', 60]);
    screen.chooseUnit('S');
    screen.chooseUnit('M');
    expect([takeBrokerCalls(mac), getShownInterval(), screen.maxValue]).toEqual([[command], '45M', minutes]);
  },
);

test('the slider keeps the value that the user has set until the device replies, even with another value', async () => {
  openScreen();
  deliverInterval('5,1');
  screen.previewValue(2);
  deliverInterval('4,1');
  expect(getShownInterval()).toBe('2M');
  screen.wenDuSheBeiSet(2);
  expect([broker.sentMessages.at(-1)?.text, screen.busy.state.kaiGuanZheZhao]).toEqual([
    '{"method":"walilog","param":[2,1]}',
    true,
  ]);
  await advanceTime(10_000);
  expect([takeToast(), screen.busy.state.kaiGuanZheZhao, getShownInterval()]).toEqual([
    'Operation timeout',
    false,
    '2M',
  ]);
  expect(broker.sentMessages.at(-1)?.text).toContain('ralilog');
  deliverInterval('5,1');
  expect(getShownInterval()).toBe('5M');

  screen.chooseUnit('S');
  expect(broker.sentMessages.at(-1)?.text).toContain('[60,0]');
  deliverInterval('60,0');
  screen.previewValue(9);
  deliverInterval('3,1');
  expect([screen.busy.state.kaiGuanZheZhao, getShownInterval()]).toEqual([false, '9S']);
});

test('without the broker, loads credits and orders; after a reconnect, sends one query, and a change at most once', async () => {
  Object.assign(broker, { isConnected: false, isReachable: false });
  openScreen();
  await flushPromises();
  expect(backEnd.requestLines).toEqual([
    `POST ${countPath}?type=1&deviceBusinessId=d&productBusinessId=p`,
    'POST /api/wxPay/searchWxpayUniOrders?currentPage=1&pageSize=20',
  ]);
  const reconnect = async () => {
    broker.isReachable = true;
    mqttInit();
    await flushPromises();
    return takeBrokerCalls(mac).map(step => /[rw]alilog|^\+/.exec(step)![0]);
  };
  expect(await reconnect()).toEqual(['+', 'ralilog']);
  deliverInterval('5,1');

  broker.isConnected = false;
  screen.chooseUnit('S');
  expect(screen.busy.state.kaiGuanZheZhao).toBe(true);
  expect((await reconnect()).filter(step => step !== '+')).toEqual(['walilog']);

  Object.assign(broker, { isConnected: false, isReachable: false });
  screen.chooseUnit('M');
  await flushPromises();
  expect((await reconnect()).filter(step => step !== '+')).toEqual([]);
});

test('shows the controls only with credits, and keeps the known number if a response has none', async () => {
  backEnd.answers[countPath] = { success: false, result: null };
  openScreen();
  await flushPromises();
  const seen = [[screen.state.dangQianShengYuCiShu, screen.hasCredits]];
  for (const result of [0, 7, null, -20]) {
    backEnd.answers[countPath] = { result };
    emit('refGouMaiPinCi');
    await flushPromises();
    seen.push([screen.state.dangQianShengYuCiShu, screen.hasCredits]);
  }
  expect(seen).toEqual([
    ['--', false],
    [0, false],
    [7, true],
    [7, true],
    [-20, false],
  ]);
});

test('repeats the query until the device has replied', async () => {
  openScreen();
  discardBrokerCalls();
  await advanceTime(10_000);
  expect(takeBrokerCalls(mac)).toEqual([expect.stringContaining('ralilog')]);
  deliverInterval('5,1');
  await advanceTime(20_000);
  expect(takeBrokerCalls(mac)).toEqual([]);
});
