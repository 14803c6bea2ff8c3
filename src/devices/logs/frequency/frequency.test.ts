import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { takeBrokerCalls, mockBackEnd, mockBroker, mockNavigation, takeToast } from '../../../testing/mocks';
import { dialects } from './dialects';
import { type FrequencyParams, UploadFrequency } from './UploadFrequency';

const mac = 'A4:0B';
const count = '/api/userDevice/getCurUserLogSurplusCount';
let broker: ReturnType<typeof mockBroker>;
let backEnd: ReturnType<typeof mockBackEnd>;
let screen: UploadFrequency;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  broker = mockBroker();
  backEnd = mockBackEnd({ [count]: { result: 7 } });
});
afterEach(() => screen.unmount());

const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
function open(family: keyof typeof dialects = 'secondGeneration') {
  const params = { macAddress: mac, sheBeiBusinessId: 'd', productBusinessId: 'p' };
  screen = new UploadFrequency(mockNavigation<FrequencyParams>(params), dialects[family]);
  screen.mount();
}
const shownInterval = () => screen.form.values.pinCiValue + screen.form.values.pinCiDanWei;
const report = (pair: string) => broker.deliver(`PROWT${mac}`, `{"method":"alilog","param":[${pair}]}`);
const zeros = (n: number) => '0,'.repeat(n);

test.each([
  {
    family: 'thermostat',
    from: 'PROWT',
    read: 'APPWT 1 {"method":"find","param":"", "time":1700000000}',
    others: [
      '{"param":[3,1]}',
      `{"param":[${zeros(16)}3,2]}`,
      `{"param":[${zeros(16)}3,""]}`,
      `{param:[${zeros(16)}3]}`,
    ],
    reply: `{param:[${zeros(16)}45,"0"]}`,
    set: 'APPWT 1 {"method":"alilog","param":[5,1], "time":1700000000}',
    minutes: 5,
  },
  {
    family: 'coldStore',
    from: 'PROWT',
    read: 'APPWT 1 {"method":"setting","param":"", "time":1700000000}',
    others: ['{"param":[0,0,0,3,1]}', '{"method":"tm_return","param":[0,0,0,3,1]}'],
    reply: '{"method":"setting","param":[1,1,1,45,0]}',
    set: 'APPWT 1 {"method":"alilog","param":[5,1], "time":1700000000}',
    minutes: 5,
  },
  {
    family: 'wifiModule',
    from: 'wifimodulereturn',
    read: 'wifimodulewrite 1 {"method":"rd"}',
    others: ['{"param":[3,1]}', '{"ali":"31"}', '{"ali":'],
    reply: '{"BaudRate":9600,"ali":[45,0]}',
    set: 'wifimodulewrite 1 {"method":"alilog","param":[5,1]}',
    minutes: 5,
  },
  {
    family: 'secondGeneration',
    from: 'PROWT',
    read: 'APPWT 0 {"method":"ralilog","param":0,"time":1700000000}',
    others: ['{"method":"Alilog","param":[3,1]}', '{"method":"alilog","param":[3,null]}'],
    reply: '{"method":"alilog","param":["45",0]}',
    set: 'APPWT 1 {"method":"walilog","param":[5,1]}',
    minutes: 60,
  },
] as const)('$family', ({ family, from, read, others, reply, set, minutes }) => {
  open(family);
  expect(takeBrokerCalls(mac)).toEqual([`+${from} 0`, read]);
  for (const text of others) broker.deliver(from + mac, text);
  broker.deliver(`${from}A4:0C`, reply);
  expect(screen.form.reported.pinCiDanWei).toBeUndefined();
  broker.deliver(from + mac, reply);
  expect([shownInterval(), screen.maxValue]).toEqual(['45S', 60]);
  screen.chooseUnit('S');
  screen.chooseUnit('M');
  expect([takeBrokerCalls(mac), shownInterval(), screen.maxValue]).toEqual([[set], '45M', minutes]);
});

test("a moved slider keeps the user's value until the device answers, with whatever value", async () => {
  open();
  report('5,1');
  screen.previewValue(2);
  report('4,1');
  expect(shownInterval()).toBe('2M');
  screen.wenDuSheBeiSet(2);
  expect([broker.sentMessages.at(-1)?.text, screen.busy.state.kaiGuanZheZhao]).toEqual([
    '{"method":"walilog","param":[2,1]}',
    true,
  ]);
  await advanceTime(10_000);
  expect([takeToast(), screen.busy.state.kaiGuanZheZhao, shownInterval()]).toEqual(['Operation timeout', false, '2M']);
  expect(broker.sentMessages.at(-1)?.text).toContain('ralilog');
  report('5,1');
  expect(shownInterval()).toBe('5M');

  screen.chooseUnit('S');
  expect(broker.sentMessages.at(-1)?.text).toContain('[60,0]');
  report('60,0');
  screen.previewValue(9);
  report('3,1');
  expect([screen.busy.state.kaiGuanZheZhao, shownInterval()]).toEqual([false, '9S']);
});

test('without the broker: credits and orders at once, one read when it is back, a change once or never', async () => {
  broker.isUp = broker.isReachable = false;
  open();
  await advanceTime();
  expect(backEnd.addresses).toEqual([
    `POST ${count}?type=1&deviceBusinessId=d&productBusinessId=p`,
    'POST /api/wxPay/searchWxpayUniOrders?currentPage=1&pageSize=20',
  ]);
  const reconnect = async () => {
    broker.isReachable = true;
    mqttInit();
    await advanceTime();
    return takeBrokerCalls(mac).map(step => /[rw]alilog|^\+/.exec(step)![0]);
  };
  expect(await reconnect()).toEqual(['+', 'ralilog']);
  report('5,1');

  broker.isUp = false;
  screen.chooseUnit('S');
  expect(screen.busy.state.kaiGuanZheZhao).toBe(true);
  expect((await reconnect()).filter(step => step !== '+')).toEqual(['walilog']);

  broker.isUp = broker.isReachable = false;
  screen.chooseUnit('M');
  await advanceTime();
  expect((await reconnect()).filter(step => step !== '+')).toEqual([]);
});

test('the controls show only above 0 credits, and an answer without a number changes nothing', async () => {
  backEnd.answers[count] = { success: false, result: null };
  open();
  await advanceTime();
  const seen = [[screen.state.dangQianShengYuCiShu, screen.hasCredits]];
  for (const result of [0, 7, null, -20]) {
    backEnd.answers[count] = { result };
    emit('refGouMaiPinCi');
    await advanceTime();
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

test('a question that the device has missed is put again', async () => {
  open();
  takeBrokerCalls(mac);
  await advanceTime(10_000);
  expect(takeBrokerCalls(mac)).toEqual([expect.stringContaining('ralilog')]);
  report('5,1');
  await advanceTime(20_000);
  expect(takeBrokerCalls(mac)).toEqual([]);
});
