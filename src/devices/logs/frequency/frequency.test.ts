import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { brokerSteps, testBackEnd, testBroker, testPlace, toasted } from '../../../testing/desk';
import { dialects } from './dialects';
import { type FrequencyParams, UploadFrequency } from './UploadFrequency';

const mac = 'A4:0B';
const count = '/api/userDevice/getCurUserLogSurplusCount';
let broker: ReturnType<typeof testBroker>;
let backEnd: ReturnType<typeof testBackEnd>;
let screen: UploadFrequency;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  speak('en');
  broker = testBroker();
  backEnd = testBackEnd({ [count]: { result: 7 } });
});
afterEach(() => screen.end());

const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
function open(family: keyof typeof dialects = 'secondGeneration') {
  const params = { macAddress: mac, sheBeiBusinessId: 'd', productBusinessId: 'p' };
  screen = new UploadFrequency(testPlace<FrequencyParams>(params), dialects[family]);
  screen.begin();
}
const shown = () => screen.form.shown.pinCiValue + screen.form.shown.pinCiDanWei;
const report = (pair: string) => broker.say(`PROWT${mac}`, `{"method":"alilog","param":[${pair}]}`);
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
  expect(brokerSteps(mac)).toEqual([`+${from} 0`, read]);
  for (const text of others) broker.say(from + mac, text);
  broker.say(`${from}A4:0C`, reply);
  expect(screen.form.told.pinCiDanWei).toBeUndefined();
  broker.say(from + mac, reply);
  expect([shown(), screen.most]).toEqual(['45S', 60]);
  screen.chooseUnit('S');
  screen.chooseUnit('M');
  expect([brokerSteps(mac), shown(), screen.most]).toEqual([[set], '45M', minutes]);
});

test("a moved slider keeps the user's value until the device answers, with whatever value", async () => {
  open();
  report('5,1');
  screen.slide(2);
  report('4,1');
  expect(shown()).toBe('2M');
  screen.wenDuSheBeiSet(2);
  expect([broker.sent.at(-1)?.text, screen.busy.state.kaiGuanZheZhao]).toEqual([
    '{"method":"walilog","param":[2,1]}',
    true,
  ]);
  await pass(10_000);
  expect([toasted(), screen.busy.state.kaiGuanZheZhao, shown()]).toEqual(['Operation timeout', false, '2M']);
  expect(broker.sent.at(-1)?.text).toContain('ralilog');
  report('5,1');
  expect(shown()).toBe('5M');

  screen.chooseUnit('S');
  expect(broker.sent.at(-1)?.text).toContain('[60,0]');
  report('60,0');
  screen.slide(9);
  report('3,1');
  expect([screen.busy.state.kaiGuanZheZhao, shown()]).toEqual([false, '9S']);
});

test('without the broker: credits and orders at once, one read when it is back, a change once or never', async () => {
  broker.up = broker.reachable = false;
  open();
  await pass();
  expect(backEnd.addresses).toEqual([
    `POST ${count}?type=1&deviceBusinessId=d&productBusinessId=p`,
    'POST /api/wxPay/searchWxpayUniOrders?currentPage=1&pageSize=20',
  ]);
  const back = async () => {
    broker.reachable = true;
    mqttInit();
    await pass();
    return brokerSteps(mac).map(step => /[rw]alilog|^\+/.exec(step)![0]);
  };
  expect(await back()).toEqual(['+', 'ralilog']);
  report('5,1');

  broker.up = false;
  screen.chooseUnit('S');
  expect(screen.busy.state.kaiGuanZheZhao).toBe(true);
  expect((await back()).filter(step => step !== '+')).toEqual(['walilog']);

  broker.up = broker.reachable = false;
  screen.chooseUnit('M');
  await pass();
  expect((await back()).filter(step => step !== '+')).toEqual([]);
});

test('the controls show only above 0 credits, and an answer without a number changes nothing', async () => {
  backEnd.answers[count] = { success: false, result: null };
  open();
  await pass();
  const seen = [[screen.state.dangQianShengYuCiShu, screen.hasCredits]];
  for (const result of [0, 7, null, -20]) {
    backEnd.answers[count] = { result };
    emit('refGouMaiPinCi');
    await pass();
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
  brokerSteps(mac);
  await pass(10_000);
  expect(brokerSteps(mac)).toEqual([expect.stringContaining('ralilog')]);
  report('5,1');
  await pass(20_000);
  expect(brokerSteps(mac)).toEqual([]);
});
