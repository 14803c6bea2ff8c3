import { beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts } from '../../shell/alerts';
import { addListener, emit } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { TemperatureLogDb } from '../../shell/temperatureLog';
import {
  takeBrokerCalls,
  mockBackEnd,
  mockBroker,
  openDeviceScreen,
  clearToasts,
  discardBrokerCalls,
} from '../../testing/mocks';
import { mockLan } from '../../testing/radios';
import { advanceTime, flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import type { ValueName } from './controls/Values';
import { BaseThermostat, SecondThermostat, type Thermostat } from './Thermostat';

const mac = 'A4:C1:38:00:00:05';
const time = 1_700_000_000;
// prettier-ignore
const healthyStatus = [0, 'A', 2, 21.25, 'C', 'H', 25, 2, -0.5, 30, 0, 60, 1, 5, 1, 0, 5, 1, 0, 0, 7, 107, 9600, 1, 0, 0];
type Changes = Record<number, unknown>;
const formatStatus = (changes: Changes = {}, more = {}) =>
  JSON.stringify({ ERR: 0, param: Object.assign([...healthyStatus], changes), ...more });

let broker: ReturnType<typeof mockBroker>;
let lan: ReturnType<typeof mockLan>;
let backEnd: ReturnType<typeof mockBackEnd>;
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 + 250 });
  setLanguage('en');
  clearToasts();
  [broker, lan, backEnd] = [mockBroker(), mockLan(), mockBackEnd({ '/api/device/getAllDingShi': { result: [] } })];
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockResolvedValue(true);
});

const deliver = (verb: string, text: string) => broker.deliver(verb + mac, text);
const sendStatus = (changes?: Changes) => deliver('PROWT', formatStatus(changes));

const open = (Class = BaseThermostat, productClassifyBusinessId = 'class') =>
  openDeviceScreen(Class, { macAddress: mac, productBusinessId: 'p1', productClassifyBusinessId });

/** Opens a screen, reports the device's status, and discards the calls up to then. */
function openReporting(Class = BaseThermostat, changes?: Changes) {
  const screen = open(Class);
  deliver('returnisonline', '{"isOnLine":true,"version":"V1.3.3"}');
  sendStatus(changes);
  discardBrokerCalls();
  return screen;
}

const formatCommand = (method: string, param: string) =>
  `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;
const enterValue = (name: ValueName, text: string) => (screen: Thermostat) => {
  screen.values.openKeypad(name);
  screen.values.keypad.handleConfirm(text);
};
const toggleEmergencyStop = ({ switches }: Thermostat) => {
  switches.openEmergencyStopDialog();
  switches.confirmEmergencyStop();
};
const calibrate = (text: string) => (screen: Thermostat) => {
  screen.calibration.changeText(text);
  screen.calibration.confirm();
};

test('sends its queries in the required order, and stops everything when it closes', async () => {
  const screen = open();
  await flushPromises();
  expect(takeBrokerCalls(mac)).toEqual([
    ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`),
    formatCommand('find', '""'),
    `findport 1 {method:"find",mac:"${mac}",commandContent:""}`,
    expect.stringMatching(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4}\}$/),
  ]);
  expect(backEnd.requests.flatMap(({ text }) => text ?? [])).toEqual(
    [1, 3].flatMap(fenLu =>
      ['type:"3",', '', 'type:"2",'].map(type => `{userDeviceBusinessId:"b1",${type}fenLu:${fenLu}}`),
    ),
  );
  const reloadList = vi.fn();
  const listener = addListener('refSheBeiFenLei', reloadList);
  screen.unmount();
  listener.remove();
  expect([reloadList.mock.calls.length, lan.sockets.size, vi.getTimerCount()]).toEqual([1, 0, 0]);
});

describe('commands', () => {
  test.each<[method: string, base: string, second: string, Changes, (screen: Thermostat) => void]>([
    ['oprate', '"A"', '"A"', {}, s => s.switches.setMode('A')],
    ['mode', '"C"', '"C"', {}, s => s.switches.setSwitch('mode', false)],
    ['mode', '"H"', '"H"', {}, s => s.switches.setSwitch('mode', true)],
    ['relay', '"open"', '"open"', { 3: 99, 15: 1 }, s => s.switches.toggleRelay()],
    ['relay', '"close"', '"close"', { 0: 1, 3: 5 }, s => s.switches.toggleRelay()],
    ['poweron', '"2"', '2', {}, s => s.switches.setPowerOnState('2')],
    ['sw_dly', '"1"', '1', {}, s => s.switches.toggleSwitch('sw_dly')],
    ['sw_otp', '"1"', '1', {}, s => s.switches.toggleSwitch('sw_otp')],
    ['sw_ltp', '"0"', '0', {}, s => s.switches.toggleSwitch('sw_ltp')],
    ['beep', '"0"', '0', {}, s => s.switches.toggleSwitch('beep')],
    ['stop', '"1"', '1', {}, toggleEmergencyStop],
    ['stop', '"0"', '0', { 18: 2 }, toggleEmergencyStop],
    ['rate', '"56000"', '56000', {}, s => s.switches.setBaudRate('56000')],
    ['stemp', '"25.0"', '25.0', {}, enterValue('setPoint', '25.0')],
    ['btemp', '"12."', '12', {}, enterValue('hysteresis', '12.')],
    ['otp', '"110"', '110', {}, enterValue('high', '110')],
    ['ltp', '"-40"', '-40', {}, enterValue('low', '-40')],
    ['delay', '"0"', '0', {}, enterValue('delay', '0')],
    ['slaveadd', '"247"', '247', {}, enterValue('address', '247')],
    ['find', '""', '""', {}, s => s.calibration.open()],
    ['fix', '"-0.5"', '-0.5', {}, s => s.calibration.confirm()],
    ['fix', '"-2.5"', '-2.5', {}, calibrate('-2.55')],
    ['fix', '".5"', '0.5', {}, calibrate('.5')],
    ['fix', '"9"', '9', {}, calibrate('09')],
    ['fix', '"0"', '0', {}, calibrate('0')],
  ])('sends the command %s with %s, or with %s in the second family', (method, base, second, changes, act) => {
    for (const [Class, param] of [
      [BaseThermostat, base],
      [SecondThermostat, second],
    ] as const) {
      const screen = openReporting(Class, changes);
      act(screen);
      expect(takeBrokerCalls(mac)).toEqual([formatCommand(method, param)]);
      expect(screen.link.busy.state.kaiGuanZheZhao).toBe(method !== 'find');
    }
  });

  test.each(['', '-', '.'])('sends no calibration offset or hold time for the text "%s"', text => {
    for (const Class of [BaseThermostat, SecondThermostat]) {
      const screen = openReporting(Class);
      const { calibration, inching } = screen;
      calibration.state.isShowJiaoZheng = true;
      calibrate(text)(screen);
      expect([toasts.top?.text, calibration.state.isShowJiaoZheng]).toEqual(['Cannot be empty', true]);
      deliver('ClientProducerToServer', '{"method":"rself","param":[1,65]}');
      inching.setMinutes(text);
      inching.setSeconds('');
      inching.jiDianQiZiSuoUpdate();
      expect([toasts.top?.text, inching.form.values.baoChiShiJianFen]).toEqual([
        'failed ,Hold time cannot be empty',
        text,
      ]);
      expect(takeBrokerCalls(mac)).toEqual([]);
    }
  });

  test.each<[typeof BaseThermostat, Changes, ValueName, min: number, max: number, expectedRange: string]>([
    [BaseThermostat, { 24: 21505, 20: 21505 }, 'setPoint', -40, 110, ' -40~110'],
    [BaseThermostat, { 4: 'F' }, 'high', -40, 230, ' -40~230'],
    [BaseThermostat, {}, 'hysteresis', 0.1, 30, ' 0.1~30'],
    [BaseThermostat, { 4: '?' }, 'hysteresis', 0.1, 54, ' 1~54'],
    [BaseThermostat, {}, 'delay', 0, 9999, '0~9999'],
    [BaseThermostat, {}, 'address', 1, 247, '1~247'],
    [SecondThermostat, {}, 'delay', 0, 999, '0~999'],
    [SecondThermostat, { 24: 20480 }, 'hysteresis', 0.1, 30, ' 0.1~30'],
    [SecondThermostat, { 24: 20481 }, 'hysteresis', -40, 110, ' -40~110'],
    [SecondThermostat, { 24: 20633, 4: 'F' }, 'hysteresis', -40, 230, ' -40~230'],
    [SecondThermostat, { 24: 21505 }, 'low', -100, 999, ' -100~999'],
    [SecondThermostat, { 24: 21760, 4: 'F' }, 'setPoint', -148, 1800, ' -148~1800'],
    [SecondThermostat, { 24: 21761 }, 'setPoint', -40, 110, ' -40~110'],
    [SecondThermostat, { 24: 21505 }, 'hysteresis', 1, 50, ' 1~50'],
    [SecondThermostat, { 24: 21505, 4: 'F' }, 'hysteresis', 1, 90, ' 1~90'],
  ])('range %#: %o with status %j accepts %s only from %d to %d', (Class, changes, name, min, max, expectedRange) => {
    const screen = openReporting(Class, changes);
    const sent = [min - 0.1, min, max, max + 0.1].map(value => {
      enterValue(name, value.toFixed(1))(screen);
      return takeBrokerCalls(mac).length;
    });
    expect([sent, toasts.top?.text]).toEqual([[0, 1, 1, 0], `Between ${expectedRange}`]);
    expect(screen.values.getValueConfig(name).maxIntegerDigits).toBeGreaterThanOrEqual(String(max).length);
  });

  const highAlarm = { 10: 1, 3: 60 };
  test.each<[Changes, sent?: string]>([
    [highAlarm],
    [{ ...highAlarm, 0: 1 }, '"close"'],
    [{ ...highAlarm, 5: 'C' }, '"open"'],
    [{ ...highAlarm, 5: 'C', 0: 1 }, '"close"'],
    [{ 18: 2 }],
    [{ 18: 2, 0: 1 }],
  ])('a high alarm only refuses to start heating, an emergency stop refuses everything: %j', (changes, sent) => {
    openReporting(BaseThermostat, changes).switches.toggleRelay();
    expect([takeBrokerCalls(mac), toasts.top?.text]).toEqual(
      sent
        ? [[formatCommand('relay', sent)], undefined]
        : [[], 'In alarm or emergency stop state, the relay cannot be operated'],
    );
  });

  test('only sends a new bus address while there is no status', () => {
    const screen = open();
    deliver('PROWT', '{"ERR":5}');
    discardBrokerCalls();
    screen.switches.openEmergencyStopDialog();
    for (const toggle of ['sw_otp', 'beep', 'stop'] as const) screen.switches.toggleSwitch(toggle);
    enterValue('high', '30')(screen);
    expect([takeBrokerCalls(mac), screen.values.getReportedText('high'), screen.switches.isOn('stop')]).toEqual([
      [],
      undefined,
      undefined,
    ]);
    expect([screen.switches.state.pendingStop, screen.link.state.tongXunYiChang]).toEqual([undefined, true]);
    enterValue('address', '2')(screen);
    expect([takeBrokerCalls(mac), screen.link.state.tongXunYiChang]).toEqual([
      [formatCommand('slaveadd', '"2"')],
      false,
    ]);
  });

  test('sends a command once after a reconnect, or never if that takes too long, and exports each report once', async () => {
    const screen = openReporting();
    Object.assign(broker, { isConnected: false, isReachable: false });
    screen.switches.setMode('A');
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(true);
    await advanceTime(10_000);
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(false);
    broker.isReachable = true;
    screen.switches.setMode('M');
    await flushPromises();
    expect(takeBrokerCalls(mac).filter(step => step.includes('oprate'))).toEqual([
      `APPWT 1 {"method":"oprate","param":"M","time":${time + 10}}`,
    ]);
    sendStatus();
    expect(screen.link.createSettingsParams().daoChuData).toHaveLength(2);
  });
});

describe('reports', () => {
  test('keeps the status after a report without values, but shows its error and hides the overlay', () => {
    const { link, values, switches } = openReporting(BaseThermostat, { 6: 25.04, 7: null });
    switches.setMode('M');
    deliver('PROWT', '{"param":"none"}');
    expect([link.state.tongXunYiChang, link.busy.state.kaiGuanZheZhao]).toEqual([true, false]);
    expect([
      values.getReportedText('setPoint'),
      values.getReportedText('hysteresis'),
      values.getReportedText('delay'),
    ]).toEqual(['25.0', '0', '30']);
    expect(link.createSettingsParams().daoChuData).toEqual([['11-14', '23:13:20', '21.25']]);
  });

  test.each([
    ['class', 'INDEXWENDU01传感器异常'],
    [settings.products.thermostatV2ClassId, 'INDEXWENDU01通讯错误'],
  ])(
    'product class "%s": replaces the reading by %s, but only while reports say that the controller is unreachable',
    (productClass, fault) => {
      const { link } = open(BaseThermostat, productClass);
      const faultAfter = (text: string) => {
        deliver('PROWT', text);
        return link.readingFault;
      };
      const param = JSON.stringify(healthyStatus);
      expect([faultAfter(`{"ERR":5,"param":${param}}`), faultAfter(`{"param":${param}}`)]).toEqual([fault, undefined]);
      expect([faultAfter('{"ERR":"5"}'), faultAfter(formatStatus())]).toEqual([fault, undefined]);
    },
  );

  test('treats code 2 as a sensor fault only in the base family', () => {
    expect(
      [BaseThermostat, SecondThermostat].map(Class => openReporting(Class, { 15: 2 }).link.hasSensorFault),
    ).toEqual([true, false]);
  });

  test.each([
    ['2', ' Upgrade completed'],
    ['3', 'upgrade fails, error code: 3'],
  ])('shows the result of an upgrade that ended with code %s', (code, text) => {
    openReporting();
    deliver('ClientProducerToServer', `{"method":"upload","param":${code}}`);
    expect(toasts.top?.text).toBe(text);
  });

  test.each([
    ['stays open if the device is offline', '{"isOnLine":false}', 0],
    ['closes after ten seconds if the device only reports over the LAN', '{"isOnLine":true}', 1],
  ])('%s', async (_, online, closed) => {
    const screen = open();
    const before = alerts.length;
    await flushPromises();
    deliver('returnisonline', online);
    lan.deliver(formatStatus({}, { MAC: mac }));
    await advanceTime(9999);
    expect(screen.navigation.closeCount).toBe(0);
    await advanceTime(1);
    expect([screen.navigation.closeCount, alerts.length - before]).toEqual([closed, closed]);
  });

  test('shows the reading from the LAN while datagrams arrive, but the model only from the broker', async () => {
    const { link } = openReporting(SecondThermostat, { 24: 21505, 25: 1 });
    await flushPromises();
    lan.deliver(formatStatus({ 3: 30, 24: 20481 }, { MAC: mac }));
    lan.deliver(formatStatus({ 3: 99 }, { MAC: 'another' }));
    sendStatus({ 3: 31, 6: 40 });
    expect([link.reading, link.state.status?.setPoint]).toEqual([30, 40]);
    expect(link.state.flags).toEqual({ isGaoWen: true, isShouDong: true });
    await advanceTime(15_000);
    expect(link.reading).toBe(31);
  });

  test('reloads the chart when the settings page closes, but not after a report', async () => {
    const { history } = openReporting();
    await flushPromises();
    const { chart, riZhiData } = history.window.state;
    sendStatus({ 3: 30 });
    expect(history.window.state.chart).toBe(chart);
    expect(history.window.state.riZhiData).toBe(riZhiData);
    emit('refWenDuParam');
    expect(TemperatureLogDb.queryTemperatureByRange).toHaveBeenCalledTimes(2);
  });
});

test('keeps a typed offset when reports arrive, refuses it if it is too large, and converts it to the present unit', () => {
  const { calibration } = openReporting(SecondThermostat);
  calibration.open();
  calibration.changeText('12');
  discardBrokerCalls();
  calibration.confirm();
  expect([takeBrokerCalls(mac), calibration.state.isShowJiaoZheng]).toEqual([[], true]);
  const getWarning = (changes: Changes) => {
    sendStatus(changes);
    return `${calibration.unit} ${calibration.jiaoZhengWenDuError}`;
  };
  expect([getWarning({ 8: 3 }), getWarning({ 4: 'F' }), getWarning({ 4: 'F', 24: 21505 })]).toEqual([
    '℃ true',
    '℃ true',
    '℃ false',
  ]);
  discardBrokerCalls();
  calibration.confirm();
  expect([takeBrokerCalls(mac), calibration.jiaoZhengWenDu, calibration.unit]).toEqual([
    [formatCommand('fix', '21.6')],
    '-0.5',
    '°F',
  ]);
  calibration.changeText('5');
  calibration.close();
  expect(calibration.jiaoZhengWenDu).toBe('-0.5');
});

test('saves inching only after the device has reported it, and keeps what the user has typed', async () => {
  const { inching } = openReporting();
  const reportInching = (param: string) => deliver('ClientProducerToServer', `{"method":"rself","param":${param}}`);
  const takeModuleCommands = () => takeBrokerCalls(mac).filter(step => step.startsWith('Server'));
  const inchingQuery = 'ServerProducerToClient 1 {"method":"rself","commandContent":"0"}';
  inching.open();
  reportInching('7');
  emit('mqttChongLian');
  inching.jiDianQiZiSuoUpdate();
  emit('mqttChongLian');
  expect(takeModuleCommands()).toEqual([inchingQuery, inchingQuery]);
  reportInching('[0,0]');
  inching.jiDianQiZiSuoUpdate();
  expect(takeModuleCommands()).toEqual(['ServerProducerToClient 1 {"method":"wself","param":[0,0]}', inchingQuery]);

  inching.form.changeSettings({ jiDianQiZiSuoZhuangTai: true });
  inching.setMinutes('1');
  inching.setSeconds('30');
  reportInching('[0,600]');
  broker.isConnected = false;
  inching.jiDianQiZiSuoUpdate();
  reportInching('[0,5]');
  await flushPromises();
  expect(takeModuleCommands()).toEqual(['ServerProducerToClient 1 {"method":"wself","param":[1,90]}', inchingQuery]);
});

test('the overlay waits until the thermostat has stored inching or the power-on state, and a toast says if it has not', async () => {
  const screen = openReporting();
  const { busy } = screen.link;
  const reportSettings = (inching: string, powerOn: number) => {
    deliver('ClientProducerToServer', `{"method":"rself","param":${inching}}`);
    sendStatus({ 2: powerOn });
  };
  reportSettings('[1,65]', 2);
  const saveInching = () => {
    screen.inching.form.changeSettings({ jiDianQiZiSuoZhuangTai: false });
    screen.inching.jiDianQiZiSuoUpdate();
  };
  for (const save of [saveInching, () => screen.switches.setPowerOnState('0')]) {
    save();
    reportSettings('[1,65]', 2);
    expect(busy.state.kaiGuanZheZhao).toBe(true);
    await advanceTime(10_000);
    expect([busy.state.kaiGuanZheZhao, toasts.top?.text]).toEqual([false, 'Operation timeout']);
    await advanceTime(10_000);
    expect(toasts.top).toBeUndefined();
    save();
    reportSettings('[0,65]', 0);
    expect(busy.state.kaiGuanZheZhao).toBe(false);
    reportSettings('[1,65]', 2);
  }
});

test('turns the emergency stop on after the confirmation, even if another phone has just done so', () => {
  const { switches } = openReporting();
  switches.openEmergencyStopDialog();
  sendStatus({ 18: 1 });
  switches.confirmEmergencyStop();
  switches.confirmEmergencyStop();
  expect(takeBrokerCalls(mac)).toEqual([formatCommand('stop', '"1"')]);
});

describe('subpages', () => {
  test('the settings page gets the model and the firmware from the positions of each family', () => {
    const [base, second] = [openReporting(), openReporting(SecondThermostat, { 25: 3 })];
    deliver('returnisonline', '{"isOnLine":true}');
    for (const { params } of [base, second]) params.navigateCaoZuoPress!();
    expect([...base.navigation.openedRoutes, ...second.navigation.openedRoutes]).toMatchObject([
      ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', { chanPinXingHao: 7, chanPinGuJianVersion: 107, guJianVersion: 'V1.3.3' }],
      ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', { chanPinXingHao: null, chanPinGuJianVersion: 3, sheBeiBusinessId: 'b1' }],
    ]);
  });

  test('the schedule opens only after the loop has been loaded, and only the emergency stop passes the product class', async () => {
    const { timers, navigation } = openReporting(SecondThermostat, { 24: 20481, 4: 'F' });
    timers.openTemperatureSchedule();
    expect(toasts.top?.text).toBe('Failed to get circular information ');
    await vi.waitUntil(() => timers.relaySchedules.state.xunHuanBusinessId);
    timers.openTemperatureSchedule();
    timers.relaySchedules.openTimers();
    timers.emergencyStopSchedules.openDelays();
    expect(navigation.openedRoutes).toEqual([
      [
        'FenDuanWenKongScreen',
        { macAddress: mac, isNewVersion: true, isGaoWen: false, unit: 'F', isCurrentVersion: true },
      ],
      ['JiDianQiDingShiScreen', { businessId: 'b1', macAddress: mac, fenLu: '1' }],
      ['JiDianQiYanShiScreen', { businessId: 'b1', macAddress: mac, fenLu: '3', productClassifyBusinessId: 'class' }],
    ]);
  });

  test.each([
    ['V1.0.6', [false, false]],
    ['V1.0.10', [false, true]],
    ['V1.3.3', [true, true]],
  ])('whether firmware %s supports schedules depends on the product class', (version, isSupported) => {
    const screens = [open(), open(BaseThermostat, settings.products.thermostatV2ClassId)];
    deliver('returnisonline', `{"isOnLine":true,"version":"${version}"}`);
    expect(screens.map(({ timers }) => timers.isFenDuanWenKongVersion())).toEqual(isSupported);
  });
});
