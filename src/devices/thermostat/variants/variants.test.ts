import { beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation, Screen } from '../../../navigation/Screen';
import { alerts } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { TemperatureLogDb } from '../../../shell/temperatureLog';
import {
  takeBrokerCalls,
  mockBackEnd,
  mockBroker,
  mockKeyboard,
  openDeviceScreen,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { mockLan } from '../../../testing/radios';
import { advanceTime, flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import type { DeviceParams } from '../../record';
import type { Fields } from '../controls/Fields';
import type { ValueName } from '../controls/Values';
import { LevelController as Level } from '../Thermostat';
import { formatRuntime } from './durations';
import { HeatCoolThermostat as HeatCool } from './HeatCoolThermostat';
import { ProgramThermostat as Programmed } from './ProgramThermostat';
import { RunLogThermostat as RunLog } from './RunLogThermostat';

const mac = 'A4:C1:38:00:00:1B';
const time = 1_700_000_000;
// prettier-ignore
const healthyStatus = [0, 'A', 2, 21.25, 'C', 'H', 25, 2, -0.5, 30, 0, 60, 1, 5, 1, 0, 5, 1, 0, 0, 7, 0, 9600, 1, 9, 108, 40, 1, 135, 1, 0];
const programReport = '{"method":"rTempList","param":[[1,2,30,15],[0,0,0,0],[1,1,10,5]]}';
const [hot, startStop, fahrenheit] = [{ 24: 21505 }, { 24: 20481 }, { 4: 'F' }];
type Changes = Record<number, unknown>;
type Class<S> = new (navigation: ScreenNavigation<DeviceParams>) => S;
const formatStatus = (changes: Changes = {}) =>
  JSON.stringify({ MAC: mac, ERR: 0, param: Object.assign([...healthyStatus], changes) });

let broker: ReturnType<typeof mockBroker>;
let lan: ReturnType<typeof mockLan>;
let backEnd: ReturnType<typeof mockBackEnd>;
let hideKeyboard: () => void;
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 });
  setLanguage('en');
  clearToasts();
  alerts.clear();
  [broker, lan, hideKeyboard] = [mockBroker(), mockLan(), mockKeyboard()];
  backEnd = mockBackEnd({ '/api/device/getAllDingShi': { result: [] } });
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockResolvedValue(true);
});

const deliver = (verb: string, text: string) => broker.deliver(verb + mac, text);

const open = <S extends Screen<DeviceParams>>(Class: Class<S>) =>
  openDeviceScreen(Class, { macAddress: mac, productBusinessId: 'p1', productClassifyBusinessId: 'class' });

/** Opens a screen, reports the device's status and program, and discards the calls up to then. */
function openReporting<S extends Screen<DeviceParams>>(Class: Class<S>, changes?: Changes) {
  const screen = open(Class);
  deliver('returnisonline', '{"isOnLine":true,"version":"V1.3.3"}');
  deliver('PROWT', formatStatus(changes));
  deliver('PROWT', programReport);
  discardBrokerCalls();
  return screen;
}

const formatCommand = (method: string, param: string, space = '') =>
  `APPWT 1 {"method":"${method}","param":${param},${space}"time":${time}}`;
const compactFindPortQuery = `findport 1 {method:"find",mac:"${mac}",commandContent:""}`;

describe.each([
  {
    Class: HeatCool,
    queries: [formatCommand('find', '""'), compactFindPortQuery],
    shares: 'alert',
    page: ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', 9, 108, true],
    rows: 1,
  },
  {
    Class: Programmed,
    queries: [
      formatCommand('find', '""'),
      compactFindPortQuery,
      'APPWT 1 {"method":"rTempList","param":0,"time":121212121}',
    ],
    shares: 'quiet',
    page: ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', 9, 108, false],
    rows: 2,
  },
  {
    Class: RunLog,
    queries: [formatCommand('find', '""', ' '), `findport 1 {method: "find", mac: "${mac}", commandContent: ""}`],
    shares: 'none',
    page: ['SheBeiCaoZuoIndexWenDu04CaoZuoScreen', null, null, true],
    rows: 2,
  },
  {
    Class: Level,
    queries: [formatCommand('find', '""'), compactFindPortQuery],
    shares: 'quiet',
    page: ['SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen', 7, null, false],
    rows: 2,
  },
])('$Class.name', ({ Class, queries, shares, page, rows }) => {
  const Any: Class<HeatCool | Programmed | RunLog | Level> = Class;

  test('sends its queries in the required order, and again after a reconnect', async () => {
    backEnd.answers['/logstores/wenshidu'] = [];
    open(Any);
    const topics = ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`);
    expect(takeBrokerCalls(mac)).toEqual([...topics, ...queries]);
    emit('mqttChongLian');
    expect(takeBrokerCalls(mac)).toEqual([...topics, ...queries]);
    await flushPromises();
    const hasRequestedShares = backEnd.requests.some(({ path }) => path.endsWith('ShareUsers'));
    const outcomeOfRequest = alerts.length ? 'alert' : 'quiet';
    expect(hasRequestedShares ? outcomeOfRequest : 'none').toBe(shares);
  });

  test('queries missing data when the device comes online, and all data after it was offline', () => {
    open(Any);
    const countQueriesAfterReport = (isOnLine: boolean) => {
      vi.advanceTimersByTime(2000);
      deliver('returnisonline', `{"isOnLine":${isOnLine}}`);
      return takeBrokerCalls(mac).filter(step => step.startsWith('APPWT')).length;
    };
    const queryCount = Class === Programmed ? 2 : 1;
    countQueriesAfterReport(false);
    expect(countQueriesAfterReport(true)).toBe(queryCount);
    deliver('PROWT', formatStatus());
    expect(countQueriesAfterReport(true)).toBe(Class === Programmed ? 2 : 0);
    deliver('PROWT', programReport);
    expect([countQueriesAfterReport(true), countQueriesAfterReport(false), countQueriesAfterReport(true)]).toEqual([
      0,
      0,
      queryCount,
    ]);
  });

  test('prefers readings from the LAN, ignores invalid reports, and passes its data to the settings page', async () => {
    const { link, navigation } = openReporting(Any);
    await flushPromises();
    lan.deliver(formatStatus({ 3: 30 }));
    lan.deliver(formatStatus({ 3: 99 }).replace(mac, 'A4:00'));
    for (const text of ['{', '[1]', '{"param":7}']) deliver('PROWT', text);
    expect(link.reading).toBe(30);
    navigation.params.navigateCaoZuoPress?.();
    const [route, params] = navigation.openedRoutes[0]!;
    const { chanPinXingHao, chanPinGuJianVersion, daoChuData } = link.createSettingsParams();
    expect([route, chanPinXingHao, chanPinGuJianVersion, 'remoteIP' in params!]).toEqual(page);
    expect(daoChuData).toHaveLength(rows);
    deliver('PROWT', '{"param":[0,"A",0,12]}');
    await advanceTime(15_000);
    expect(link.reading).toBe(12);
  });
});

test.each([
  ['a model', { 11: 107, 12: 1106 }, [1106, 107]],
  ['no model, with the low alarm on', { 11: 60, 12: 1 }, [null, null]],
  ['no model, with the low alarm off', { 11: 60, 12: 0 }, [null, null]],
])('finds the model and the firmware in the status of a run log thermostat with %s', (_, changes, expectedCodes) => {
  const { chanPinXingHao, chanPinGuJianVersion } = openReporting(RunLog, changes).link.createSettingsParams();
  expect([chanPinXingHao, chanPinGuJianVersion]).toEqual(expectedCodes);
});

/** Returns the toast, and the method and value of each command that was sent. */
function takeOutcome() {
  const sent = takeBrokerCalls(mac).map(step =>
    /"method":"(\w+)","param":(.*), ?"time"/.exec(step)?.slice(1).join(' '),
  );
  return [toasts.top?.text.replace(/ +/g, ' '), ...sent].filter(Boolean).join(' | ');
}

// prettier-ignore
test.each<[Class<HeatCool | Programmed | RunLog>, Changes, string, string | undefined, string]>([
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
  [Programmed, {}, 'hysteresis', '', 'Cannot be empty'],
  [Programmed, {}, 'hysteresis', '-', 'Cannot be empty'],
  [Programmed, fahrenheit, 'hysteresis', '0.5', 'btemp 0.5'],
  [Programmed, hot, 'hysteresis', '60', 'Between 1~50'],
  [Programmed, startStop, 'hysteresis', '40', 'btemp 40'],
  [Programmed, startStop, 'hysteresis', '', 'Cannot be empty'],
  [Programmed, {}, 'minutes1', '45', 'WListMinu [1,45]'],
  [Programmed, {}, 'hours2', '5', 'WListHour [2,5]'],
  [Programmed, {}, 'step3', '1.1', 'WListTemp [3,11]'],
  [Programmed, {}, 'hours3', '-', 'Cannot be empty'],
  [RunLog, hot, 'setPoint', '999', 'stemp 999'],
  [RunLog, {}, 'hysteresis', '31', 'Between 0.1~30'],
  [RunLog, startStop, 'hysteresis', '', 'Cannot be empty'],
])('sample %#: %o with status %j, %s typed as "%s", results in %s', (Class, changes, key, text, result) => {
  const fields = openReporting(Class, changes).fields as Fields<string>;
  fields.pendingEdit.startEditing(key, fields.getReportedText(key));
  if (text !== undefined) fields.pendingEdit.changeText(key, text);
  expect(takeBrokerCalls(mac)).toEqual([]);
  hideKeyboard();
  hideKeyboard();
  expect(takeOutcome()).toBe(result);
});

test.each([
  [{}, '25.'],
  [hot, '25'],
])('accepts a decimal point, except for high-temperature models: %j', (changes, shownText) => {
  const { pendingEdit } = openReporting(HeatCool, changes).fields;
  pendingEdit.changeText('setPoint', '25.');
  expect(pendingEdit.getFieldText('setPoint', undefined)).toBe(shownText);
});

const refusalToast = 'In alarm or emergency stop state, the relay cannot be operated';
test.each<[Changes, 'hot_relay' | 'cold_relay', string]>([
  [{}, 'hot_relay', 'hot_relay "close"'],
  [{ 30: 2, 3: 0 }, 'cold_relay', 'cold_relay "open"'],
  [{ 3: 60, 10: 1 }, 'cold_relay', 'cold_relay "open"'],
  [{ 3: 60, 10: 1 }, 'hot_relay', 'hot_relay "close"'],
  [{ 3: 60, 10: 1, 29: 0 }, 'hot_relay', refusalToast],
  [{ 18: 2 }, 'hot_relay', refusalToast],
])('with two relays and status %j, a tap on %s results in %s', (changes, relay, result) => {
  openReporting(HeatCool, changes).switches.toggleRelay(relay);
  expect(takeOutcome()).toBe(result);
});

test('formats the commands of each family exactly, and a second tap switches back despite an older report', () => {
  const tapTwice = (tap: () => void) => {
    tap();
    deliver('PROWT', formatStatus());
    deliver('PROWT', programReport);
    tap();
  };
  const relays = openReporting(HeatCool).switches;
  tapTwice(() => relays.toggleRelay('hot_relay'));
  expect(takeBrokerCalls(mac)).toEqual([formatCommand('hot_relay', '"close"'), formatCommand('hot_relay', '"open"')]);
  const segments = openReporting(Programmed).program;
  tapTwice(() => segments.toggleSegment(3));
  expect(takeBrokerCalls(mac)).toEqual([formatCommand('WListEnable', '[3,0]'), formatCommand('WListEnable', '[3,1]')]);
  const { switches } = openReporting(RunLog);
  switches.setPowerOnState('1');
  switches.toggleSwitch('mode');
  expect(takeBrokerCalls(mac)).toEqual([formatCommand('poweron', '1', ' '), formatCommand('mode', '"C"', ' ')]);
  openReporting(Level).switches.setBaudRate('9600');
  expect(takeBrokerCalls(mac)).toEqual([formatCommand('rate', '"9600"')]);
});

test.each<[ValueName, string, string]>([
  ['setPoint', '-40', 'stemp "-40"'],
  ['high', '111', 'Between -40~110'],
  ['hysteresis', '31', 'Between 0.1~30'],
  ['delay', '9999', 'delay "9999"'],
  ['low', '-', 'Cannot be empty'],
])('a level controller has the ranges for °C even if it reports °F: %s "%s" results in %s', (name, text, result) => {
  const { values } = openReporting(Level, { ...fahrenheit, ...hot });
  values.openKeypad(name);
  values.keypad.handleConfirm(text);
  expect(takeOutcome()).toBe(result);
});

test.each<[Class<HeatCool | Programmed | RunLog>, Changes, string[]]>([
  [Programmed, {}, ['目标', '回差']],
  [Programmed, startStop, ['start temp', 'stop temp']],
  [RunLog, startStop, ['start temp', 'stop temp']],
  [HeatCool, startStop, ['Set temp', 'back temp']],
])('%o with status %j calls its two temperatures %j', (Class, changes, titles) => {
  const { fields } = openReporting(Class, changes);
  expect((['setPoint', 'hysteresis'] as const).map(name => fields.getFieldConfig(name).title)).toEqual(titles);
});

test.each<[Class<HeatCool | Programmed | RunLog | Level>, Changes, string]>([
  [HeatCool, hot, '20℃'],
  [RunLog, fahrenheit, '18°F'],
  [Programmed, { ...hot, ...fahrenheit }, '90°F'],
  [Level, fahrenheit, '10%'],
])('%o with status %j warns of calibration offsets above %s', (Class, changes, limit) => {
  const { calibration } = openReporting(Class, changes);
  expect(`${calibration.maxOffset}${calibration.unit}`).toBe(limit);
});

test("a program doesn't count as a status, and its segments can't be changed before it is reported", () => {
  const { link, program: segments, fields } = open(Programmed);
  discardBrokerCalls();
  deliver('PROWT', '{"method":"rTempList","param":[[1,1,1,1],7,[]]}');
  segments.toggleSegment(1);
  fields.pendingEdit.changeText('hours1', '3');
  hideKeyboard();
  expect([fields.getReportedText('hours1'), takeBrokerCalls(mac)]).toEqual([undefined, []]);
  link.busy.showWithoutTimeout();
  deliver('PROWT', programReport);
  expect([fields.getReportedText('step1'), fields.getReportedText('minutes3'), segments.enabledSegments[2]]).toEqual([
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

test.each([true, false])(
  'sends a segment that was changed during an outage only if the broker can be reached in time: %s',
  async reachable => {
    const screen = openReporting(Programmed);
    await flushPromises();
    Object.assign(broker, { isConnected: false, isReachable: reachable });
    screen.program.toggleSegment(2);
    await flushPromises();
    broker.isConnected = true;
    emit('mqttChongLian');
    expect(takeBrokerCalls(mac).filter(step => step.includes('WList'))).toHaveLength(Number(reachable));
  },
);

test.each([
  [RunLog, 'FenDuanWenKongScreen'],
  [Level, 'FenDuanWenKongYeWeDingZhiScreen'],
] as [Class<RunLog | Level>, string][])(
  'the tiles of %o open the timers, the delays, the loop and %s',
  async (Class, schedule) => {
    const { timers, navigation } = openReporting(Class);
    await flushPromises();
    timers.relaySchedules.openDelays();
    await timers.relaySchedules.openLoop();
    timers.emergencyStopSchedules.openTimers();
    timers.openTemperatureSchedule();
    const device = { businessId: 'b1', macAddress: mac };
    expect(navigation.openedRoutes).toEqual([
      ['JiDianQiYanShiScreen', { ...device, fenLu: 1 }],
      ['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', fenLu: '1' }],
      ['JiDianQiDingShiScreen', { ...device, fenLu: '3', productClassifyBusinessId: 'class' }],
      [schedule, { macAddress: mac, isNewVersion: false, isGaoWen: false, unit: 'C', isCurrentVersion: true }],
    ]);
  },
);

test('loads the periods even without the chart, keeps them during an outage, and shows only one alert', async () => {
  const periods = [3, '1', 2].map(bt => ({ __time__: time - 60, bt, rl: '125' }));
  backEnd.answers['/logstores/wenshidu'] = ({ query }) => {
    const isChartRequest = query.topic === 'WSD';
    if (isChartRequest) return undefined;
    return query.offset === '0' ? periods : [];
  };
  const { state, history } = open(RunLog);
  const expectPeriods = () =>
    expect(state.ytlLog.map(period => `${period.state} ${period.minutes}`)).toEqual(['on 125', 'alarm 125']);
  await vi.waitFor(expectPeriods);
  // Both logs are loaded again when the user returns to the screen.
  backEnd.answers['/logstores/wenshidu'] = () => undefined;
  await history.chaXunShuJu();
  await flushPromises();
  expectPeriods();
  expect(alerts.map(({ message }) => message)).toEqual(['Network error']);
});

test('rounds runtimes to minutes', () => {
  expect([89, 90, 7230, NaN].map(formatRuntime)).toEqual(['0小时1分钟', '0小时2分钟', '2小时1分钟', '--']);
});
