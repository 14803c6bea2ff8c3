import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts } from '../../shell/alerts';
import { addListener, emit } from '../../shell/events';
import { speak } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { TemperatureLogDb } from '../../shell/temperatureLog';
import { brokerSteps, testBackEnd, testBroker, testPlace } from '../../testing/desk';
import { testLan } from '../../testing/radios';
import { toasts } from '../../widgets/overlay/overlays';
import type { DeviceParams } from '../record';
import type { ValueName } from './controls/Values';
import { IndexWenDu01, IndexWenDu02, type Thermostat } from './Thermostat';

const mac = 'A4:C1:38:00:00:05';
const time = 1_700_000_000;
const healthy = [0, 'A', 2, 21.25, 'C', 'H', 25, 2, -0.5, 30, 0, 60, 1, 5, 1, 0, 5, 1, 0, 0, 7, 107, 9600, 1, 0, 0];
type Changes = Record<number, unknown>;
const statusText = (changes: Changes = {}, more = {}) =>
  JSON.stringify({ ERR: 0, param: Object.assign([...healthy], changes), ...more });

let broker: ReturnType<typeof testBroker>;
let network: ReturnType<typeof testLan>;
let backEnd: ReturnType<typeof testBackEnd>;
const opened: Thermostat[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 + 250 });
  speak('en');
  toasts.top = undefined;
  [broker, network, backEnd] = [testBroker(), testLan(), testBackEnd({ '/api/device/getAllDingShi': { result: [] } })];
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockResolvedValue(true);
});
afterEach(() => opened.splice(0).forEach(screen => screen.end()));

const say = (verb: string, text: string) => broker.say(verb + mac, text);
const report = (changes?: Changes) => say('PROWT', statusText(changes));
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

function open(Class = IndexWenDu01, productClassifyBusinessId = 'class') {
  const shebeiValue = {
    businessId: 'b1',
    macAddress: mac,
    nickName: 'Cellar',
    controllerURL: '',
    productBusinessId: 'p1',
    productClassifyBusinessId,
  };
  const place = testPlace<DeviceParams>({ shebeiValue, fname: '', title: 'Cellar' });
  const screen = new Class(place);
  screen.begin();
  opened.push(screen);
  return Object.assign(screen, { at: place });
}

/** A screen whose device has reported, with nothing sent since. */
function running(Class = IndexWenDu01, changes?: Changes) {
  const screen = open(Class);
  say('returnisonline', '{"isOnLine":true,"version":"V1.3.3"}');
  report(changes);
  brokerSteps(mac);
  return screen;
}

const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;
const enter = (name: ValueName, text: string) => (screen: Thermostat) => {
  screen.values.edit(name);
  screen.values.keypad.handleConfirm(text);
};
const stop = ({ switches }: Thermostat) => {
  switches.askToStop();
  switches.confirmStop();
};
const calibrate = (text: string) => (screen: Thermostat) => {
  screen.calibration.type(text);
  screen.calibration.confirm();
};

test('opening asks in its order, and closing leaves nothing behind', async () => {
  const screen = open();
  await pass();
  expect(brokerSteps(mac)).toEqual([
    ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`),
    command('find', '""'),
    `findport 1 {method:"find",mac:"${mac}",commandContent:""}`,
    expect.stringMatching(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4}\}$/),
  ]);
  expect(backEnd.asked.flatMap(({ text }) => text ?? [])).toEqual(
    [1, 3].flatMap(fenLu =>
      ['type:"3",', '', 'type:"2",'].map(type => `{userDeviceBusinessId:"b1",${type}fenLu:${fenLu}}`),
    ),
  );
  const renewed = vi.fn();
  const listener = addListener('refSheBeiFenLei', renewed);
  screen.end();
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
      [IndexWenDu01, base],
      [IndexWenDu02, second],
    ] as const) {
      const screen = running(Class, changes);
      act(screen);
      expect(brokerSteps(mac)).toEqual([command(method, param)]);
      expect(screen.line.busy.state.kaiGuanZheZhao).toBe(method !== 'find');
    }
  });

  test.each<[typeof IndexWenDu01, Changes, ValueName, least: number, most: number, refusal: string]>([
    [IndexWenDu01, { 24: 21505, 20: 21505 }, 'setPoint', -40, 110, ' -40~110'],
    [IndexWenDu01, { 4: 'F' }, 'high', -40, 230, ' -40~230'],
    [IndexWenDu01, {}, 'hysteresis', 0.1, 30, ' 0.1~30'],
    [IndexWenDu01, { 4: '?' }, 'hysteresis', 0.1, 54, ' 1~54'],
    [IndexWenDu01, {}, 'delay', 0, 9999, '0~9999'],
    [IndexWenDu01, {}, 'address', 1, 247, '1~247'],
    [IndexWenDu02, {}, 'delay', 0, 999, '0~999'],
    [IndexWenDu02, { 24: 20480 }, 'hysteresis', 0.1, 30, ' 0.1~30'],
    [IndexWenDu02, { 24: 20481 }, 'hysteresis', -40, 110, ' -40~110'],
    [IndexWenDu02, { 24: 20633, 4: 'F' }, 'hysteresis', -40, 230, ' -40~230'],
    [IndexWenDu02, { 24: 21505 }, 'low', -100, 999, ' -100~999'],
    [IndexWenDu02, { 24: 21760, 4: 'F' }, 'setPoint', -148, 1800, ' -148~1800'],
    [IndexWenDu02, { 24: 21761 }, 'setPoint', -40, 110, ' -40~110'],
    [IndexWenDu02, { 24: 21505 }, 'hysteresis', 1, 50, ' 1~50'],
    [IndexWenDu02, { 24: 21505, 4: 'F' }, 'hysteresis', 1, 90, ' 1~90'],
  ])('range %#: %o %j takes %s from %d to %d', (Class, changes, name, least, most, refusal) => {
    const screen = running(Class, changes);
    const sent = [least - 0.1, least, most, most + 0.1].map(value => {
      enter(name, value.toFixed(1))(screen);
      return brokerSteps(mac).length;
    });
    expect([sent, toasts.top?.text]).toEqual([[0, 1, 1, 0], `Between ${refusal}`]);
  });

  test.each<Changes>([{ 0: 1, 10: 1, 3: 60 }, { 18: 2 }])('the relay is refused with %j', changes => {
    running(IndexWenDu01, changes).switches.switchRelay();
    expect([brokerSteps(mac), toasts.top?.text]).toEqual([[], expect.stringContaining('In alarm')]);
  });

  test('without a status only the bus can be set', () => {
    const screen = open();
    say('PROWT', '{"ERR":5}');
    brokerSteps(mac);
    screen.switches.askToStop();
    for (const toggle of ['sw_otp', 'beep', 'stop'] as const) screen.switches.flip(toggle);
    enter('high', '30')(screen);
    expect([brokerSteps(mac), screen.values.textOf('high'), screen.switches.isOn('stop')]).toEqual([
      [],
      undefined,
      undefined,
    ]);
    expect([screen.switches.state.askedToStop, screen.line.state.tongXunYiChang]).toEqual([undefined, true]);
    enter('address', '2')(screen);
    expect([brokerSteps(mac), screen.line.state.tongXunYiChang]).toEqual([[command('slaveadd', '"2"')], false]);
  });

  test('one that waits for the broker goes out once, or never; then each report counts once', async () => {
    const screen = running();
    Object.assign(broker, { up: false, reachable: false });
    screen.switches.setMode('A');
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(true);
    await pass(10_000);
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(false);
    broker.reachable = true;
    screen.switches.setMode('M');
    await pass();
    expect(brokerSteps(mac).filter(step => step.includes('oprate'))).toEqual([
      `APPWT 1 {"method":"oprate","param":"M","time":${time + 10}}`,
    ]);
    report();
    expect(screen.line.settingsParams().daoChuData).toHaveLength(2);
  });
});

describe('reports', () => {
  test('one without its list keeps the status, but its error counts and the covers fall', () => {
    const { line, values, switches } = running(IndexWenDu01, { 6: 25.04, 7: null });
    switches.setMode('M');
    say('PROWT', '{"param":"none"}');
    expect([line.state.tongXunYiChang, line.busy.state.kaiGuanZheZhao]).toEqual([true, false]);
    expect([values.textOf('setPoint'), values.textOf('hysteresis'), values.textOf('delay')]).toEqual([
      '25.0',
      '0',
      '30',
    ]);
    expect(line.settingsParams().daoChuData).toEqual([['11-14', '23:13:20', '21.25']]);
  });

  test('the families differ in what a sensor fault is', () => {
    expect([IndexWenDu01, IndexWenDu02].map(Class => running(Class, { 15: 2 }).line.hasSensorFault)).toEqual([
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
    network.say(statusText({}, { MAC: mac }));
    await pass(9999);
    expect(screen.at.closed).toBe(0);
    await pass(1);
    expect([screen.at.closed, alerts.length - before]).toEqual([closed, closed]);
  });

  test('the reading follows datagrams while they come, and the flags only the broker', async () => {
    const { line } = running(IndexWenDu02, { 24: 21505, 25: 1 });
    await pass();
    network.say(statusText({ 3: 30, 24: 20481 }, { MAC: mac }));
    network.say(statusText({ 3: 99 }, { MAC: 'another' }));
    report({ 3: 31, 6: 40 });
    expect([line.reading, line.state.status?.setPoint]).toEqual([30, 40]);
    expect(line.state.flags).toEqual({ isGaoWen: true, isShouDong: true });
    await pass(15_000);
    expect(line.reading).toBe(31);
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
  const { calibration } = running(IndexWenDu02);
  calibration.open();
  calibration.type('12');
  const warns = (changes: Changes) => (report(changes), `${calibration.unit} ${calibration.jiaoZhengWenDuError}`);
  expect([warns({ 8: 3 }), warns({ 4: 'F' }), warns({ 4: 'F', 24: 21505 })]).toEqual(['℃ true', '℃ true', '℃ false']);
  brokerSteps(mac);
  calibration.confirm();
  expect([brokerSteps(mac), calibration.jiaoZhengWenDu, calibration.unit]).toEqual([
    [command('fix', '21.6')],
    '-0.5',
    '°F',
  ]);
  calibration.type('5');
  calibration.close();
  expect(calibration.jiaoZhengWenDu).toBe('-0.5');
});

test('inching is written only once it is read, and as the user has set it, also after an outage', async () => {
  const { inching } = running();
  const told = (param: string) => say('ClientProducerToServer', `{"method":"rself","param":${param}}`);
  const toModule = () => brokerSteps(mac).filter(step => step.startsWith('Server'));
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
  inching.setFen('1');
  inching.setMiao('30');
  told('[0,600]');
  broker.up = false;
  inching.jiDianQiZiSuoUpdate();
  told('[0,5]');
  await pass();
  expect(toModule()).toEqual(['ServerProducerToClient 1 {"method":"wself","param":[1,90]}']);
});

test('whoever agrees to stop the work stops it, though somebody else has done so meanwhile', () => {
  const { switches } = running();
  switches.askToStop();
  report({ 18: 1 });
  switches.confirmStop();
  switches.confirmStop();
  expect(brokerSteps(mac)).toEqual([command('stop', '"1"')]);
});

describe('doors', () => {
  test('the settings page gets each family’s own model and firmware', () => {
    const [base, second] = [running(), running(IndexWenDu02, { 25: 3 })];
    for (const { params } of [base, second]) params.navigateCaoZuoPress!();
    expect([...base.at.opened, ...second.at.opened]).toMatchObject([
      ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', { chanPinXingHao: 7, chanPinGuJianVersion: 107, guJianVersion: 'V1.3.3' }],
      ['SheBeiCaoZuoIndexWenDuCaoZuoScreen', { chanPinXingHao: null, chanPinGuJianVersion: 3, sheBeiBusinessId: 'b1' }],
    ]);
  });

  test('the schedule waits for the relay’s loop list, and only the emergency stop names the class', async () => {
    const { timers, at } = running(IndexWenDu02, { 24: 20481, 4: 'F' });
    timers.openSchedule();
    expect(toasts.top?.text).toBe('Failed to get circular information ');
    await vi.waitUntil(() => timers.relay.state.xunHuanBusinessId);
    timers.openSchedule();
    timers.relay.openTimers();
    timers.stop.openDelays();
    expect(at.opened).toEqual([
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
    const screens = [open(), open(IndexWenDu01, settings.products.thermostatV2ClassId)];
    say('returnisonline', `{"isOnLine":true,"version":"${version}"}`);
    expect(screens.map(({ timers }) => timers.isFenDuanWenKongVersion())).toEqual(has);
  });
});
