import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts } from '../../shell/alerts';
import { addListener, emit } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { TemperatureLogDb } from '../../shell/temperatureLog';
import { takeBrokerCalls, mockBackEnd, mockBroker, mockNavigation } from '../../testing/mocks';
import { mockLan } from '../../testing/radios';
import { toasts } from '../../widgets/overlay/overlays';
import type { DeviceParams } from '../record';
import type { ValueName } from './controls/Values';
import { BaseThermostat, SecondThermostat, type Thermostat } from './Thermostat';

const mac = 'A4:C1:38:00:00:05';
const time = 1_700_000_000;
const healthy = [0, 'A', 2, 21.25, 'C', 'H', 25, 2, -0.5, 30, 0, 60, 1, 5, 1, 0, 5, 1, 0, 0, 7, 107, 9600, 1, 0, 0];
type Changes = Record<number, unknown>;
const statusText = (changes: Changes = {}, more = {}) =>
  JSON.stringify({ ERR: 0, param: Object.assign([...healthy], changes), ...more });

let broker: ReturnType<typeof mockBroker>;
let network: ReturnType<typeof mockLan>;
let backEnd: ReturnType<typeof mockBackEnd>;
const opened: Thermostat[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 + 250 });
  setLanguage('en');
  toasts.top = undefined;
  [broker, network, backEnd] = [mockBroker(), mockLan(), mockBackEnd({ '/api/device/getAllDingShi': { result: [] } })];
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockResolvedValue(true);
});
afterEach(() => opened.splice(0).forEach(screen => screen.unmount()));

const say = (verb: string, text: string) => broker.deliver(verb + mac, text);
const report = (changes?: Changes) => say('PROWT', statusText(changes));
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

function open(Class = BaseThermostat, productClassifyBusinessId = 'class') {
  const shebeiValue = {
    businessId: 'b1',
    macAddress: mac,
    nickName: 'Cellar',
    controllerURL: '',
    productBusinessId: 'p1',
    productClassifyBusinessId,
  };
  const navigation = mockNavigation<DeviceParams>({ shebeiValue, fname: '', title: 'Cellar' });
  const screen = new Class(navigation);
  screen.mount();
  opened.push(screen);
  return Object.assign(screen, { at: navigation });
}

/** A screen whose device has reported, with nothing sent since. */
function running(Class = BaseThermostat, changes?: Changes) {
  const screen = open(Class);
  say('returnisonline', '{"isOnLine":true,"version":"V1.3.3"}');
  report(changes);
  takeBrokerCalls(mac);
  return screen;
}

const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;
const enter = (name: ValueName, text: string) => (screen: Thermostat) => {
  screen.values.edit(name);
  screen.values.keypad.handleConfirm(text);
};
const stop = ({ switches }: Thermostat) => {
  switches.openStopDialog();
  switches.confirmStop();
};
const calibrate = (text: string) => (screen: Thermostat) => {
  screen.calibration.setText(text);
  screen.calibration.confirm();
};

test('opening asks in its order, and closing leaves nothing behind', async () => {
  const screen = open();
  await pass();
  expect(takeBrokerCalls(mac)).toEqual([
    ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`),
    command('find', '""'),
    `findport 1 {method:"find",mac:"${mac}",commandContent:""}`,
    expect.stringMatching(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4}\}$/),
  ]);
  expect(backEnd.requests.flatMap(({ text }) => text ?? [])).toEqual(
    [1, 3].flatMap(fenLu =>
      ['type:"3",', '', 'type:"2",'].map(type => `{userDeviceBusinessId:"b1",${type}fenLu:${fenLu}}`),
    ),
  );
  const renewed = vi.fn();
  const listener = addListener('refSheBeiFenLei', renewed);
  screen.unmount();
  listener.remove();
  expect([renewed.mock.calls.length, network.sockets.size, vi.getTimerCount()]).toEqual([1, 0, 0]);
});

describe('commands', () => {
  test.each<[method: string, base: string, second: string, Changes, (screen: Thermostat) => void]>([
    ['oprate', '"A"', '"A"', {}, s => s.switches.setMode('A')],
    ['mode', '"C"', '"C"', {}, s => s.switches.set('mode', false)],
    ['mode', '"H"', '"H"', {}, s => s.switches.set('mode', true)],
    ['relay', '"open"', '"open"', { 3: 99, 15: 1 }, s => s.switches.switchRelay()],
    ['relay', '"close"', '"close"', { 0: 1, 3: 5 }, s => s.switches.switchRelay()],
    ['poweron', '"2"', '2', {}, s => s.switches.setPowerOn('2')],
    ['sw_dly', '"1"', '1', {}, s => s.switches.flip('sw_dly')],
    ['sw_otp', '"1"', '1', {}, s => s.switches.flip('sw_otp')],
    ['sw_ltp', '"0"', '0', {}, s => s.switches.flip('sw_ltp')],
    ['beep', '"0"', '0', {}, s => s.switches.flip('beep')],
    ['stop', '"1"', '1', {}, stop],
    ['stop', '"0"', '0', { 18: 2 }, stop],
    ['rate', '"56000"', '56000', {}, s => s.switches.setBaudRate('56000')],
    ['stemp', '"25.0"', '25.0', {}, enter('setPoint', '25.0')],
    ['btemp', '"12."', '12', {}, enter('hysteresis', '12.')],
    ['otp', '"110"', '110', {}, enter('high', '110')],
    ['ltp', '"-40"', '-40', {}, enter('low', '-40')],
    ['delay', '"0"', '0', {}, enter('delay', '0')],
    ['slaveadd', '"247"', '247', {}, enter('address', '247')],
    ['find', '""', '""', {}, s => s.calibration.open()],
    ['fix', '"-0.5"', '-0.5', {}, s => s.calibration.confirm()],
    ['fix', '"-2.5"', '-2.5', {}, calibrate('-2.55')],
    ['fix', '".5"', '0.5', {}, calibrate('.5')],
    ['fix', '"99"', '99', {}, calibrate('099')],
    ['fix', '"-"', '""', {}, calibrate('-')],
    ['fix', '""', '""', {}, calibrate('')],
  ])('%s goes as %s, and as %s on the second screen', (method, base, second, changes, act) => {
    for (const [Class, param] of [
      [BaseThermostat, base],
      [SecondThermostat, second],
    ] as const) {
      const screen = running(Class, changes);
      act(screen);
      expect(takeBrokerCalls(mac)).toEqual([command(method, param)]);
      expect(screen.link.busy.state.kaiGuanZheZhao).toBe(method !== 'find');
    }
  });

  test.each<[typeof BaseThermostat, Changes, ValueName, least: number, most: number, refusal: string]>([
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
  ])('range %#: %o %j takes %s from %d to %d', (Class, changes, name, least, most, refusal) => {
    const screen = running(Class, changes);
    const sent = [least - 0.1, least, most, most + 0.1].map(value => {
      enter(name, value.toFixed(1))(screen);
      return takeBrokerCalls(mac).length;
    });
    expect([sent, toasts.top?.text]).toEqual([[0, 1, 1, 0], `Between ${refusal}`]);
  });

  test.each<Changes>([{ 0: 1, 10: 1, 3: 60 }, { 18: 2 }])('the relay is refused with %j', changes => {
    running(BaseThermostat, changes).switches.switchRelay();
    expect([takeBrokerCalls(mac), toasts.top?.text]).toEqual([[], expect.stringContaining('In alarm')]);
  });

  test('without a status only the bus can be set', () => {
    const screen = open();
    say('PROWT', '{"ERR":5}');
    takeBrokerCalls(mac);
    screen.switches.openStopDialog();
    for (const toggle of ['sw_otp', 'beep', 'stop'] as const) screen.switches.flip(toggle);
    enter('high', '30')(screen);
    expect([takeBrokerCalls(mac), screen.values.textOf('high'), screen.switches.isOn('stop')]).toEqual([
      [],
      undefined,
      undefined,
    ]);
    expect([screen.switches.state.pendingStop, screen.link.state.tongXunYiChang]).toEqual([undefined, true]);
    enter('address', '2')(screen);
    expect([takeBrokerCalls(mac), screen.link.state.tongXunYiChang]).toEqual([[command('slaveadd', '"2"')], false]);
  });

  test('one that waits for the broker goes out once, or never; then each report counts once', async () => {
    const screen = running();
    Object.assign(broker, { isUp: false, isReachable: false });
    screen.switches.setMode('A');
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(true);
    await pass(10_000);
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(false);
    broker.isReachable = true;
    screen.switches.setMode('M');
    await pass();
    expect(takeBrokerCalls(mac).filter(step => step.includes('oprate'))).toEqual([
      `APPWT 1 {"method":"oprate","param":"M","time":${time + 10}}`,
    ]);
    report();
    expect(screen.link.settingsParams().daoChuData).toHaveLength(2);
  });
});

describe('reports', () => {
  test('one without its list keeps the status, but its error counts and the covers fall', () => {
    const { link, values, switches } = running(BaseThermostat, { 6: 25.04, 7: null });
    switches.setMode('M');
    say('PROWT', '{"param":"none"}');
    expect([link.state.tongXunYiChang, link.busy.state.kaiGuanZheZhao]).toEqual([true, false]);
    expect([values.textOf('setPoint'), values.textOf('hysteresis'), values.textOf('delay')]).toEqual([
      '25.0',
      '0',
      '30',
    ]);
    expect(link.settingsParams().daoChuData).toEqual([['11-14', '23:13:20', '21.25']]);
  });

  test('the families differ in what a sensor fault is', () => {
    expect([BaseThermostat, SecondThermostat].map(Class => running(Class, { 15: 2 }).link.hasSensorFault)).toEqual([
      true,
      false,
    ]);
  });

  test.each([
    ['2', ' Upgrade completed'],
    ['3', 'upgrade fails, error code: 3'],
  ])('an upgrade that ended with %s is told', (code, text) => {
    running();
    say('ClientProducerToServer', `{"method":"upload","param":${code}}`);
    expect(toasts.top?.text).toBe(text);
  });

  test.each([
    ['offline', '{"isOnLine":false}', 0],
    ['online and heard only on the LAN', '{"isOnLine":true}', 1],
  ])('a device that is %s', async (_, online, closed) => {
    const screen = open();
    const before = alerts.length;
    await pass();
    say('returnisonline', online);
    network.deliver(statusText({}, { MAC: mac }));
    await pass(9999);
    expect(screen.at.closeCount).toBe(0);
    await pass(1);
    expect([screen.at.closeCount, alerts.length - before]).toEqual([closed, closed]);
  });

  test('the reading follows datagrams while they come, and the flags only the broker', async () => {
    const { link } = running(SecondThermostat, { 24: 21505, 25: 1 });
    await pass();
    network.deliver(statusText({ 3: 30, 24: 20481 }, { MAC: mac }));
    network.deliver(statusText({ 3: 99 }, { MAC: 'another' }));
    report({ 3: 31, 6: 40 });
    expect([link.reading, link.state.status?.setPoint]).toEqual([30, 40]);
    expect(link.state.flags).toEqual({ isGaoWen: true, isShouDong: true });
    await pass(15_000);
    expect(link.reading).toBe(31);
  });

  test('a status leaves the chart alone, and a closing settings page loads it again', async () => {
    const { history } = running();
    await pass();
    const { chart, riZhiData } = history.window.state;
    report({ 3: 30 });
    expect(history.window.state.chart).toBe(chart);
    expect(history.window.state.riZhiData).toBe(riZhiData);
    emit('refWenDuParam');
    expect(TemperatureLogDb.queryTemperatureByRange).toHaveBeenCalledTimes(2);
  });
});

test('a typed offset stands against reports until it is sent or given up, and means the unit that it was typed in', () => {
  const { calibration } = running(SecondThermostat);
  calibration.open();
  calibration.setText('12');
  const warns = (changes: Changes) => (report(changes), `${calibration.unit} ${calibration.jiaoZhengWenDuError}`);
  expect([warns({ 8: 3 }), warns({ 4: 'F' }), warns({ 4: 'F', 24: 21505 })]).toEqual(['℃ true', '℃ true', '℃ false']);
  takeBrokerCalls(mac);
  calibration.confirm();
  expect([takeBrokerCalls(mac), calibration.jiaoZhengWenDu, calibration.unit]).toEqual([
    [command('fix', '21.6')],
    '-0.5',
    '°F',
  ]);
  calibration.setText('5');
  calibration.close();
  expect(calibration.jiaoZhengWenDu).toBe('-0.5');
});

test('inching is written only once it is read, and as the user has set it, also after an outage', async () => {
  const { inching } = running();
  const told = (param: string) => say('ClientProducerToServer', `{"method":"rself","param":${param}}`);
  const toModule = () => takeBrokerCalls(mac).filter(step => step.startsWith('Server'));
  const question = 'ServerProducerToClient 1 {"method":"rself","commandContent":"0"}';
  inching.open();
  told('7');
  emit('mqttChongLian');
  inching.jiDianQiZiSuoUpdate();
  emit('mqttChongLian');
  expect(toModule()).toEqual([question, question]);
  told('[0,0]');
  inching.jiDianQiZiSuoUpdate();
  expect(toModule()).toEqual(['ServerProducerToClient 1 {"method":"wself","param":[0,0]}']);

  inching.form.change({ jiDianQiZiSuoZhuangTai: true });
  inching.setMinutes('1');
  inching.setSeconds('30');
  told('[0,600]');
  broker.isUp = false;
  inching.jiDianQiZiSuoUpdate();
  told('[0,5]');
  await pass();
  expect(toModule()).toEqual(['ServerProducerToClient 1 {"method":"wself","param":[1,90]}']);
});

test('whoever agrees to stop the work stops it, though somebody else has done so meanwhile', () => {
  const { switches } = running();
  switches.openStopDialog();
  report({ 18: 1 });
  switches.confirmStop();
  switches.confirmStop();
  expect(takeBrokerCalls(mac)).toEqual([command('stop', '"1"')]);
});

describe('doors', () => {
  test('the settings page gets each family’s own model and firmware', () => {
    const [base, second] = [running(), running(SecondThermostat, { 25: 3 })];
    for (const { params } of [base, second]) params.navigateCaoZuoPress!();
    expect([...base.at.openedRoutes, ...second.at.openedRoutes]).toMatchObject([
      ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', { chanPinXingHao: 7, chanPinGuJianVersion: 107, guJianVersion: 'V1.3.3' }],
      ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', { chanPinXingHao: null, chanPinGuJianVersion: 3, sheBeiBusinessId: 'b1' }],
    ]);
  });

  test('the schedule waits for the relay’s loop list, and only the emergency stop names the class', async () => {
    const { timers, at } = running(SecondThermostat, { 24: 20481, 4: 'F' });
    timers.openSchedule();
    expect(toasts.top?.text).toBe('Failed to get circular information ');
    await vi.waitUntil(() => timers.relay.state.xunHuanBusinessId);
    timers.openSchedule();
    timers.relay.openTimers();
    timers.stop.openDelays();
    expect(at.openedRoutes).toEqual([
      [
        'FenDuanWenKongScreen',
        { macAddress: mac, isNewVersion: true, isGaoWen: false, unit: 'F', isCurrentVersion: true },
      ],
      ['JiDianQiDingShiScreen', { businessId: 'b1', macAddress: mac, fenLu: '1' }],
      ['JiDianQiYanShiScreen', { businessId: 'b1', macAddress: mac, fenLu: '3', productClassifyBusinessId: 'class' }],
    ]);
  });

  test.each([
    ['V1.0.7', [false, true]],
    ['V1.0.10', [false, false]],
  ])('firmware %s has schedules by its class', (version, has) => {
    const screens = [open(), open(BaseThermostat, settings.products.thermostatV2ClassId)];
    say('returnisonline', `{"isOnLine":true,"version":"${version}"}`);
    expect(screens.map(({ timers }) => timers.isFenDuanWenKongVersion())).toEqual(has);
  });
});
