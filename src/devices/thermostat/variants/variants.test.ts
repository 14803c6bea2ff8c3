import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation, Screen } from '../../../navigation/Screen';
import { alerts } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { TemperatureLogDb } from '../../../shell/temperatureLog';
import { takeBrokerCalls, mockBackEnd, mockBroker, mockKeyboard, mockNavigation } from '../../../testing/mocks';
import { mockLan } from '../../../testing/radios';
import { toasts } from '../../../widgets/overlay/overlays';
import type { DeviceParams } from '../../record';
import type { Fields } from '../controls/Fields';
import type { ValueName } from '../controls/Values';
import { LevelController as Level } from '../Thermostat';
import { formatRuntime } from './durations';
import { HeatCoolThermostat as HeatCool } from './HeatCoolThermostat';
import { ProgramThermostat as Programmed } from './ProgramThermostat';
import { RelayThermostat as Relay } from './RelayThermostat';

const mac = 'A4:C1:38:00:00:1B';
const time = 1_700_000_000;
// prettier-ignore
const healthy = [0, 'A', 2, 21.25, 'C', 'H', 25, 2, -0.5, 30, 0, 60, 1, 5, 1, 0, 5, 1, 0, 0, 7, 0, 9600, 1, 9, 108, 40, 1, 135, 1, 0];
const program = '{"method":"rTempList","param":[[1,2,30,15],[0,0,0,0],[1,1,10,5]]}';
const [hot, startStop, fahrenheit] = [{ 24: 21505 }, { 24: 20481 }, { 4: 'F' }];
type Changes = Record<number, unknown>;
type Class<S> = new (navigation: ScreenNavigation<DeviceParams>) => S;
const statusText = (changes: Changes = {}) =>
  JSON.stringify({ MAC: mac, ERR: 0, param: Object.assign([...healthy], changes) });

let broker: ReturnType<typeof mockBroker>;
let network: ReturnType<typeof mockLan>;
let backEnd: ReturnType<typeof mockBackEnd>;
let hideKeyboard: () => void;
const opened: Pick<Screen, 'unmount'>[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 });
  setLanguage('en');
  toasts.top = undefined;
  alerts.clear();
  [broker, network, hideKeyboard] = [mockBroker(), mockLan(), mockKeyboard()];
  backEnd = mockBackEnd({ '/api/device/getAllDingShi': { result: [] } });
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockResolvedValue(true);
});
afterEach(() => opened.splice(0).forEach(screen => screen.unmount()));

const say = (verb: string, text: string) => broker.deliver(verb + mac, text);
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

function open<S extends Screen<DeviceParams>>(Class: Class<S>) {
  const shebeiValue = {
    businessId: 'b1',
    macAddress: mac,
    nickName: 'Shed',
    controllerURL: '',
    productBusinessId: 'p1',
    productClassifyBusinessId: 'class',
  };
  const navigation = mockNavigation<DeviceParams>({ shebeiValue, fname: '', title: 'Shed' });
  const screen = new Class(navigation);
  screen.mount();
  opened.push(screen);
  return Object.assign(screen, { at: navigation });
}

/** A screen whose device has reported, with nothing sent since. */
function running<S extends Screen<DeviceParams>>(Class: Class<S>, changes?: Changes) {
  const screen = open(Class);
  say('returnisonline', '{"isOnLine":true,"version":"V1.3.3"}');
  say('PROWT', statusText(changes));
  say('PROWT', program);
  takeBrokerCalls(mac);
  return screen;
}

const command = (method: string, param: string, blank = '') =>
  `APPWT 1 {"method":"${method}","param":${param},${blank}"time":${time}}`;
const compactFind = `findport 1 {method:"find",mac:"${mac}",commandContent:""}`;

describe.each([
  {
    Class: HeatCool,
    queries: [command('find', '""'), compactFind],
    shares: 'alert',
    page: ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', 9, 108, true],
    rows: 1,
  },
  {
    Class: Programmed,
    queries: [command('find', '""'), compactFind, 'APPWT 1 {"method":"rTempList","param":0,"time":121212121}'],
    shares: 'quiet',
    page: ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', 9, 108, false],
    rows: 2,
  },
  {
    Class: Relay,
    queries: [command('find', '""', ' '), `findport 1 {method: "find", mac: "${mac}", commandContent: ""}`],
    shares: 'none',
    page: ['SheBeiCaoZuoIndexWenDu04CaoZuoScreen', null, null, true],
    rows: 2,
  },
  {
    Class: Level,
    queries: [command('find', '""'), compactFind],
    shares: 'quiet',
    page: ['SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen', 7, null, false],
    rows: 2,
  },
])('$Class.name', ({ Class, queries, shares, page, rows }) => {
  const Any: Class<HeatCool | Programmed | Relay | Level> = Class;

  test('asks in its order, and again after an outage', async () => {
    backEnd.answers['/logstores/wenshidu'] = [];
    open(Any);
    const topics = ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`);
    expect(takeBrokerCalls(mac)).toEqual([...topics, ...queries]);
    emit('mqttChongLian');
    expect(takeBrokerCalls(mac)).toEqual([...topics, ...queries]);
    await pass();
    const asked = backEnd.requests.some(({ path }) => path.endsWith('ShareUsers'));
    expect(asked ? (alerts.length ? 'alert' : 'quiet') : 'none').toBe(shares);
  });

  test('asks for all that it lacks when its device comes, and after each absence', () => {
    open(Any);
    const comes = (isOnLine: boolean) => (
      vi.advanceTimersByTime(2000),
      say('returnisonline', `{"isOnLine":${isOnLine}}`),
      takeBrokerCalls(mac).filter(step => step.startsWith('APPWT')).length
    );
    const questions = Class === Programmed ? 2 : 1;
    comes(false);
    expect(comes(true)).toBe(questions);
    say('PROWT', statusText());
    expect(comes(true)).toBe(Class === Programmed ? 2 : 0);
    say('PROWT', program);
    expect([comes(true), comes(false), comes(true)]).toEqual([0, 0, questions]);
  });

  test('follows datagrams while they come, outlives bad reports, and hands over to its settings', async () => {
    const { link, at } = running(Any);
    await pass();
    network.deliver(statusText({ 3: 30 }));
    network.deliver(statusText({ 3: 99 }).replace(mac, 'A4:00'));
    for (const text of ['{', '[1]', '{"param":7}']) say('PROWT', text);
    expect(link.reading).toBe(30);
    at.params.navigateCaoZuoPress?.();
    const [route, params] = at.openedRoutes[0]!;
    const { chanPinXingHao, chanPinGuJianVersion, daoChuData } = link.settingsParams();
    expect([route, chanPinXingHao, chanPinGuJianVersion, 'remoteIP' in params!]).toEqual(page);
    expect(daoChuData).toHaveLength(rows);
    say('PROWT', '{"param":[0,"A",0,12]}');
    await pass(15_000);
    expect(link.reading).toBe(12);
  });
});

test.each([
  ['a model', { 11: 107, 12: 1106 }, [1106, 107]],
  ['the low alarm, on', { 11: 60, 12: 1 }, [null, null]],
  ['the low alarm, off', { 11: 60, 12: 0 }, [null, null]],
])('a relay thermostat tells its firmware behind %s', (_, changes, told) => {
  const { chanPinXingHao, chanPinGuJianVersion } = running(Relay, changes).link.settingsParams();
  expect([chanPinXingHao, chanPinGuJianVersion]).toEqual(told);
});

/** What goes out, without its time; or the toast. */
function outcome() {
  const sent = takeBrokerCalls(mac).map(step =>
    /"method":"(\w+)","param":(.*), ?"time"/.exec(step)?.slice(1).join(' '),
  );
  return [toasts.top?.text.replace(/ +/g, ' '), ...sent].filter(Boolean).join(' | ');
}

// prettier-ignore
test.each<[Class<HeatCool | Programmed | Relay>, Changes, string, string | undefined, string]>([
  [HeatCool, {}, 'setPoint', '25.55', 'stemp 25.5'],
  [HeatCool, {}, 'setPoint', undefined, ''],
  [HeatCool, {}, 'setPoint', '12.', 'stemp 12'],
  [HeatCool, {}, 'setPoint', '111', 'Between -40~110'],
  [HeatCool, {}, 'setPoint', '', 'Cannot be empty'],
  [HeatCool, {}, 'high', '-', 'Cannot be empty'],
  [HeatCool, fahrenheit, 'high', '230', 'otp 230'],
  [HeatCool, { ...hot, ...fahrenheit }, 'low', '-148', 'ltp -148'],
  [HeatCool, { ...hot, ...fahrenheit }, 'low', '-149', 'Between -148~1800'],
  [HeatCool, {}, 'hysteresis', '500', 'btemp 500'],
  [HeatCool, {}, 'hysteresis', '', 'Cannot be empty'],
  [HeatCool, {}, 'delay', '12.5', 'delay 12'],
  [HeatCool, {}, 'delay', '1000', 'Between 0~999'],
  [Programmed, {}, 'setPoint', '900', 'stemp 900'],
  [Programmed, {}, 'preAlarm', '.5', 'alarm_temp 0.5'],
  [Programmed, {}, 'hysteresis', '', 'Between 0.1~30'],
  [Programmed, {}, 'hysteresis', '-', 'Cannot be empty'],
  [Programmed, fahrenheit, 'hysteresis', '0.5', 'btemp 0.5'],
  [Programmed, hot, 'hysteresis', '60', 'Between 1~50'],
  [Programmed, startStop, 'hysteresis', '40', 'btemp 40'],
  [Programmed, startStop, 'hysteresis', '', 'Cannot be empty'],
  [Programmed, {}, 'minutes1', '45', 'WListMinu [1,45]'],
  [Programmed, {}, 'hours2', '5', 'WListHour [2,5]'],
  [Programmed, {}, 'step3', '1.1', 'WListTemp [3,11]'],
  [Programmed, {}, 'hours3', '-', 'Cannot be empty'],
  [Relay, hot, 'setPoint', '999', 'stemp 999'],
  [Relay, {}, 'hysteresis', '31', 'Between 0.1~30'],
  [Relay, startStop, 'hysteresis', '', 'Cannot be empty'],
])('typed, sample %#: %o %j, %s "%s" gives %s', (Class, changes, key, text, result) => {
  const fields = running(Class, changes).fields as Fields<string>;
  fields.edit.focus(key, fields.reportedText(key));
  if (text !== undefined) fields.edit.type(key, text);
  expect(takeBrokerCalls(mac)).toEqual([]);
  hideKeyboard();
  hideKeyboard();
  expect(outcome()).toBe(result);
});

test.each([
  [{}, '25.'],
  [hot, '25'],
])('a typed point stays only on an ordinary model: %j', (changes, shown) => {
  const { edit } = running(HeatCool, changes).fields;
  edit.type('setPoint', '25.');
  expect(edit.textFor('setPoint', undefined)).toBe(shown);
});

const refused = 'In alarm or emergency stop state, the relay cannot be operated';
test.each<[Changes, 'hot_relay' | 'cold_relay', string]>([
  [{}, 'hot_relay', 'hot_relay "close"'],
  [{ 30: 2, 3: 0 }, 'cold_relay', 'cold_relay "open"'],
  [{ 3: 60, 10: 1 }, 'cold_relay', refused],
  [{ 18: 2 }, 'hot_relay', refused],
])('heat and cool with %j: %s gives %s', (changes, relay, result) => {
  running(HeatCool, changes).switches.switchRelay(relay);
  expect(outcome()).toBe(result);
});

test('each dialect writes its commands to the byte, and no report that was under way turns a quick second tap round', () => {
  const twice = (tap: () => void) => [tap(), say('PROWT', statusText()), say('PROWT', program), tap()];
  const relays = running(HeatCool).switches;
  twice(() => relays.switchRelay('hot_relay'));
  expect(takeBrokerCalls(mac)).toEqual([command('hot_relay', '"close"'), command('hot_relay', '"open"')]);
  const segments = running(Programmed).program;
  twice(() => segments.flip(3));
  expect(takeBrokerCalls(mac)).toEqual([command('WListEnable', '[3,0]'), command('WListEnable', '[3,1]')]);
  const { switches } = running(Relay);
  switches.setPowerOn('1');
  switches.flip('mode');
  expect(takeBrokerCalls(mac)).toEqual([command('poweron', '1', ' '), command('mode', '"C"', ' ')]);
  running(Level).switches.setBaudRate('9600');
  expect(takeBrokerCalls(mac)).toEqual([command('rate', '"9600"')]);
});

test.each<[ValueName, string, string]>([
  ['setPoint', '-40', 'stemp "-40"'],
  ['high', '111', 'Between -40~110'],
  ['hysteresis', '31', 'Between 0.1~30'],
  ['delay', '9999', 'delay "9999"'],
  ['low', '-', 'Cannot be empty'],
])('a level knows no °F: %s "%s" gives %s', (name, text, result) => {
  const { values } = running(Level, { ...fahrenheit, ...hot });
  values.edit(name);
  values.keypad.handleConfirm(text);
  expect(outcome()).toBe(result);
});

test.each<[Class<HeatCool | Programmed | Relay | Level>, Changes, string]>([
  [HeatCool, hot, '20℃'],
  [Relay, fahrenheit, '18°F'],
  [Programmed, { ...hot, ...fahrenheit }, '90°F'],
  [Level, fahrenheit, '10%'],
])('%o with %j may be calibrated by %s', (Class, changes, limit) => {
  const { calibration } = running(Class, changes);
  expect(`${calibration.limit}${calibration.unit}`).toBe(limit);
});

test('a program is no status, and nothing of it acts before it has come', () => {
  const { link, program: segments, fields } = open(Programmed);
  takeBrokerCalls(mac);
  say('PROWT', '{"method":"rTempList","param":[[1,1,1,1],7,[]]}');
  segments.flip(1);
  fields.edit.type('hours1', '3');
  hideKeyboard();
  expect([fields.reportedText('hours1'), takeBrokerCalls(mac)]).toEqual([undefined, []]);
  link.busy.showWithoutTimeout();
  say('PROWT', program);
  expect([fields.reportedText('step1'), fields.reportedText('minutes3'), segments.enabled[2]]).toEqual([
    '1.5',
    '10',
    false,
  ]);
  expect([link.state.status, link.loading.state.jiaZaiZhong, link.busy.state.kaiGuanZheZhao]).toEqual([
    undefined,
    true,
    false,
  ]);
});

test.each([true, false])('a segment written during an outage goes out once or never: %s', async reachable => {
  const screen = running(Programmed);
  await pass();
  Object.assign(broker, { isUp: false, isReachable: reachable });
  screen.program.flip(2);
  await pass();
  broker.isUp = true;
  emit('mqttChongLian');
  expect(takeBrokerCalls(mac).filter(step => step.includes('WList'))).toHaveLength(Number(reachable));
});

test.each([
  [Relay, 'FenDuanWenKongScreen'],
  [Level, 'FenDuanWenKongYeWeDingZhiScreen'],
] as [Class<Relay | Level>, string][])('the tiles of %o lead to %s', async (Class, schedule) => {
  const { timers, at } = running(Class);
  await pass();
  timers.relay.openDelays();
  await timers.relay.openLoop();
  timers.stop.openTimers();
  timers.openSchedule();
  const device = { businessId: 'b1', macAddress: mac };
  expect(at.openedRoutes).toEqual([
    ['JiDianQiYanShiScreen', { ...device, fenLu: 1 }],
    ['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', fenLu: '1' }],
    ['JiDianQiDingShiScreen', { ...device, fenLu: '3', productClassifyBusinessId: 'class' }],
    [schedule, { macAddress: mac, isNewVersion: false, isGaoWen: false, unit: 'C', isCurrentVersion: true }],
  ]);
});

test('the record of runs is loaded behind a chart that broke off', async () => {
  const periods = [3, '1', 2].map(bt => ({ __time__: time - 60, bt, rl: '125' }));
  backEnd.answers['/logstores/wenshidu'] = ({ query }) =>
    query.topic === 'WSD' ? undefined : query.offset === '0' ? periods : [];
  const { state } = open(Relay);
  await vi.waitFor(() =>
    expect(state.ytlLog.map(one => `${one.state} ${one.minutes}`)).toEqual(['on 125', 'alarm 125']),
  );
  expect(alerts.map(({ message }) => message)).toEqual(['TypeError: no answer']);
});

test('runtimes are rounded to minutes', () => {
  expect([89, 90, 7230, NaN].map(formatRuntime)).toEqual(['0小时1分钟', '0小时2分钟', '2小时1分钟', '--']);
});
