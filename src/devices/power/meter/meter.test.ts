import { beforeEach, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { addListener } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import {
  takeBrokerCalls,
  openDeviceScreen,
  mockBroker,
  mockFiles,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { mockLan } from '../../../testing/radios';
import { mac, replaceTime } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { DeviceParams } from '../../record';
import { AcMeter } from './AcMeter';
import { createMeterCells } from './createMeterCells';
import { liveReadings, totalReadings } from './meterRecord';

const takeCalls = () => takeBrokerCalls(mac).map(step => replaceTime(step).replace(/"PORT": 5\d{4}/, '"PORT": P'));
let broker: ReturnType<typeof mockBroker>;
let network: ReturnType<typeof mockLan>;
let meter: ReturnType<typeof openDeviceScreen<AcMeter, DeviceParams>>;

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2024, 4, 3, 9, 7, 5) });
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  setLanguage('en');
  alerts.clear();
  clearToasts();
  [broker, network] = [mockBroker(), mockLan()];
  meter = openDeviceScreen(AcMeter, { macAddress: mac, nickName: 'Mains' });
  await flushPromises();
});

const defaultValues = [23_015, 4150, 90_725, 85, 5000, 128_450, 77_070, 1500, 1, 0, 1, 0, 0];
const report = (values: object = {}) =>
  JSON.stringify({ MAC: mac, ERR: 3, param: Object.assign([...defaultValues], values) });
const deliverReport = (text: string) => broker.deliver(`PROWT${mac}`, text);
const findCell = (id: string) => createMeterCells(meter).find(cell => cell.id === id)!;
const getReadingTexts = () =>
  [...liveReadings, ...totalReadings]
    .map(reading => (reading.formatValue(meter.state.record) ?? '--') + reading.getUnit(meter.state.record))
    .join(' ');

test('subscribes when the screen opens and after a reconnect, and cleans up when it closes', async () => {
  expect(takeCalls()).toEqual([
    '+returnisonline 0',
    '+returnport 0',
    'findisonline 1 ',
    'APPWT 1 {"method":"find", "time":T}',
    `findport 1 {"method":"find", "mac": "${mac}", commandContent: ""}`,
    'appport 1 {"IP": [10,0,0,7], "PORT": P}',
  ]);
  broker.deliver(`returnisonline${mac}`, '{isOnLine:1,version:"V1.1.0"}');
  expect(meter.state.zaiXian).toBe(true);
  broker.deliver(`returnisonline${mac}`, '{isOnLine:1}');
  meter.gengDuoCaoZuo();
  expect(meter.navigation.openedRoutes[0]![1]).toMatchObject({ guJianVersion: 'V1.1.0' });

  broker.isConnected = false;
  mqttInit();
  await flushPromises();
  expect(takeCalls()).toContain('+PROWT 1');

  const reloaded = vi.fn();
  const listening = addListener('refSheBeiFenLei', reloaded);
  meter.unmount();
  listening.remove();
  expect([reloaded.mock.calls.length, network.sockets.size, vi.getTimerCount()]).toEqual([1, 0, 0]);
});

test('shows the reported readings, and dashes that do nothing before the first report', () => {
  expect(getReadingTexts()).toBe('--V --A --W -- --Hz --Ω --KWh --元 --小时');
  expect(createMeterCells(meter).map(({ text, onPress }) => onPress ?? text)).toEqual(Array(5).fill('--'));
  deliverReport(report());
  expect(getReadingTexts()).toBe('230.2V 4.150A 907.25W 0.85L 50.00Hz 55.46Ω 128.450KWh 77.070元 1.500小时');
  deliverReport(report({ 1: 0, 2: 'much', 3: -85 }));
  expect(getReadingTexts()).toMatch('230.2V 0.000A --W -0.85C 50.00Hz --Ω');
});

test.each([
  ['relay', 8, 0, 'OFF', '"open"'],
  ['relay', 8, 2, 'ON', '"close"'],
  ['alarm', 9, 0, 'checked', undefined],
  ['alarm', 9, 4, 'LVP', '0'],
  ['alarm', 9, 16, '16', '0'],
  ['beep', 10, 0, 'buzzerOff', '1'],
  ['beep', 10, 1, 'buzzer', '0'],
  ['beep', 10, 2, 'noBuzzer', undefined],
  ['charge', 11, 0, 'battery', '1'],
  ['charge', 11, 1, 'batteryDetecting', '0'],
  ['charge', 11, 4, undefined, '0'],
  ['lock', 12, 0, 'unlocked', '1'],
  ['lock', 12, 2, 'lock', '0'],
])('%s, position %i is %i: shows %s, and a tap sends %s', (id, position, raw, face, param) => {
  deliverReport(report({ [position]: raw }));
  discardBrokerCalls();
  const shown = findCell(id).text ?? findCell(id).icon;
  findCell(id).onPress?.();
  expect(alerts.length).toBe(Number(id === 'alarm' && raw !== 0));
  if (alerts[0]) answerAlert(alerts[0].buttons.find(({ text }) => text === 'Confirm'));
  const sent = param ? [`APPWT 1 {"method":"${id}","param":${param},"time":T}`] : [];
  expect([shown, takeCalls()]).toEqual([face, sent]);
});

test('a quick second tap switches back even if older reports arrive meanwhile, and a lost command is rolled back', async () => {
  deliverReport(report());
  discardBrokerCalls();
  const tapRelay = () => {
    findCell('relay').onPress?.();
    deliverReport(report());
    return [findCell('relay').text, ...takeCalls().flatMap(step => /"(close|open)"/.exec(step)?.[1] ?? [])];
  };
  expect([tapRelay(), tapRelay(), tapRelay()]).toEqual([
    ['OFF', 'close'],
    ['ON', 'open'],
    ['OFF', 'close'],
  ]);
  deliverReport(report({ 8: 0 }));
  Object.assign(broker, { isConnected: false, isReachable: false });
  findCell('relay').onPress?.();
  await flushPromises();
  expect(findCell('relay').text).toBe('OFF');
});

test("counts only valid reports of this meter, and stops waiting for a reply after any message on the meter's topic", async () => {
  const otherReport = report().replace(mac, 'other');
  for (const [deliver, counted, toast] of [
    [() => deliverReport(report()), 1, undefined],
    [() => network.deliver(report({ 0: 23_016 })), 1, 'Operation timeout'],
    [() => deliverReport(otherReport), 0, undefined],
    [() => deliverReport(`{"MAC":"${mac}","param":[1,2,3]}`), 0, undefined],
    [() => deliverReport('{"unreadable'), 0, undefined],
  ] as const) {
    const before = meter.state.shangChuanTiaoShu;
    meter.onOFF('open');
    deliver();
    await advanceTime(10_000);
    expect([meter.state.shangChuanTiaoShu - before, takeToast()]).toEqual([counted, toast]);
  }
});

test('a measurement that the meter reports several times is recorded once, also with a slow connection', async () => {
  const viaBroker = deliverReport;
  const viaLan = (text: string) => network.deliver(text);
  const [first, second] = [report(), report({ 0: 22_900 })];
  for (const [deliver, text, count] of [
    [viaLan, first, 1],
    [viaLan, second, 2],
    [viaBroker, first, 2],
    [viaLan, second, 2],
    [viaBroker, second, 2],
    // Ten seconds after the first measurement, the meter has measured the same again.
    [viaLan, first, 3],
  ] as const) {
    deliver(text);
    expect(meter.state.shangChuanTiaoShu).toBe(count);
    await advanceTime(2000);
  }
  meter.gengDuoCaoZuo();
  expect(meter.navigation.openedRoutes[0]![1]).toMatchObject({ daoChuData: { length: 3 } });
});

test('the chart keeps the last 21 reports, and the data export keeps all', async () => {
  const folder = mockFiles();
  for (let n = 0; n < 22; n++) deliverReport(report({ 0: 23_000 + n, 3: -85 }));
  const { series } = meter.state.chartOption as { series: { data: { value: string[] }[] }[] };
  expect(series.map(({ data }) => [data.length, ...data[0]!.value])).toEqual([
    [21, '2024/5/3 09:07:05', '230.01'],
    [21, '2024/5/3 09:07:05', '4.150'],
  ]);
  await meter.daoChuShuJu();
  const lines = folder.saved.get('Mains20240503090705.csv')!.split('\r\n');
  expect([lines.length, lines[1], lines[2]]).toEqual([25, 'Day,Time,Voltage(V)', '5-3,09:07:05,230.00']);

  meter.gengDuoCaoZuo();
  deliverReport(report({ 0: 23_100, 3: -85 }));
  const { daoChuData } = meter.navigation.openedRoutes[0]![1] as { daoChuData: string[][] };
  expect(daoChuData[22]!.join()).toBe('5-3,09:07:05,231.00,4.150,907.25,-0.85');
});

test('the time axis shows one second while all points are in it, and then ends at the last point', async () => {
  const timeAxisEnd = () => (meter.state.chartOption!.xAxis as { max: unknown }).max;
  for (const ms of [0, 600]) {
    await advanceTime(ms);
    deliverReport(report({ 0: 23_000 + ms }));
    expect(timeAxisEnd()).toBe(new Date(2024, 4, 3, 9, 7, 6).getTime());
  }
  await advanceTime(600);
  deliverReport(report());
  expect(timeAxisEnd()).toBe('dataMax');
});

test('a single value is between whole numbers on its axis', () => {
  deliverReport(report());
  const axes = meter.state.chartOption!.yAxis as { min: number; max: number }[];
  expect(axes.map(({ min, max }) => [min, max])).toEqual([
    [229, 231],
    [3, 5],
  ]);
});
