import { beforeEach, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { addListener } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { brokerSteps, openDevicePage, testBroker, testFiles, toasted } from '../../../testing/desk';
import { testLan } from '../../../testing/radios';
import { mac, timeless } from '../../../testing/supply';
import type { DeviceParams } from '../../record';
import { AcMeter } from './AcMeter';
import { meterCells } from './meterCells';
import { liveReadings, totals } from './meterRecord';

const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const steps = () => brokerSteps(mac).map(step => timeless(step).replace(/"PORT": 5\d{4}/, '"PORT": P'));
let broker: ReturnType<typeof testBroker>;
let network: ReturnType<typeof testLan>;
let meter: ReturnType<typeof openDevicePage<AcMeter, DeviceParams>>;

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2024, 4, 3, 9, 7, 5) });
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  speak('en');
  alerts.clear();
  toasted();
  [broker, network] = [testBroker(), testLan()];
  meter = openDevicePage(AcMeter, { macAddress: mac, nickName: 'Mains' });
  await pass();
});

const usual = [23_015, 4150, 90_725, 85, 5000, 128_450, 77_070, 1500, 1, 0, 1, 0, 0];
const report = (values: object = {}) => JSON.stringify({ MAC: mac, ERR: 3, param: Object.assign([...usual], values) });
const says = (text: string) => broker.say(`PROWT${mac}`, text);
const cell = (id: string) => meterCells(meter).find(one => one.id === id)!;
const readings = () =>
  [...liveReadings, ...totals]
    .map(one => (one.value(meter.state.record) ?? '--') + one.unit(meter.state.record))
    .join(' ');

test('opening, an outage, closing', async () => {
  expect(steps()).toEqual([
    '+returnisonline 0',
    '+returnport 0',
    'findisonline 1 ',
    'APPWT 1 {"method":"find", "time":T}',
    `findport 1 {"method":"find", "mac": "${mac}", commandContent: ""}`,
    'appport 1 {"IP": [10,0,0,7], "PORT": P}',
  ]);
  broker.say(`returnisonline${mac}`, '{isOnLine:1,version:"V1.1.0"}');
  expect(meter.state.zaiXian).toBe(true);

  broker.up = false;
  mqttInit();
  await pass();
  expect(steps()).toContain('+PROWT 1');

  const reloaded = vi.fn();
  const listening = addListener('refSheBeiFenLei', reloaded);
  meter.end();
  listening.remove();
  expect([reloaded.mock.calls.length, network.sockets.size, vi.getTimerCount()]).toEqual([1, 0, 0]);
});

test('its readings; nothing is known or sent before the first record', () => {
  expect(readings()).toBe('--V --A --W -- --Hz --Ω --KWh --元 --小时');
  expect(meterCells(meter).map(({ text, tap }) => tap ?? text)).toEqual(Array(5).fill('--'));
  says(report());
  expect(readings()).toBe('230.2V 4.150A 907.25W 0.85L 50.00Hz 55.46Ω 128.450KWh 77.070元 1.500小时');
  says(report({ 1: 0, 2: 'much', 3: -85 }));
  expect(readings()).toMatch('230.2V 0.000A --W -0.85C 50.00Hz --Ω');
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
])('%s at %i is %i: it shows %s and sends %s', (id, position, raw, face, param) => {
  says(report({ [position]: raw }));
  steps();
  const shown = cell(id).text ?? cell(id).picture;
  cell(id).tap?.();
  expect(alerts.length).toBe(Number(id === 'alarm' && raw !== 0));
  if (alerts[0]) answerAlert(alerts[0].buttons.find(({ text }) => text === 'Confirm'));
  const sent = param ? [`APPWT 1 {"method":"${id}","param":${param},"time":T}`] : [];
  expect([shown, steps()]).toEqual([face, sent]);
});

test('a quick second tap means the opposite of the first, whatever older reports say; a lost one goes back', async () => {
  says(report());
  steps();
  const relay = () => {
    cell('relay').tap?.();
    says(report());
    return [cell('relay').text, ...steps().flatMap(step => /"(close|open)"/.exec(step)?.[1] ?? [])];
  };
  expect([relay(), relay(), relay()]).toEqual([
    ['OFF', 'close'],
    ['ON', 'open'],
    ['OFF', 'close'],
  ]);
  says(report({ 8: 0 }));
  Object.assign(broker, { up: false, reachable: false });
  cell('relay').tap?.();
  await pass();
  expect(cell('relay').text).toBe('OFF');
});

test('what is counted, and what ends a wait', async () => {
  const foreign = report().replace(mac, 'other');
  for (const [hear, counted, toast] of [
    [() => says(report()), 1, undefined],
    [() => network.say(report()), 1, 'Operation timeout'],
    [() => says(foreign), 0, undefined],
    [() => says(`{"MAC":"${mac}","param":[1,2,3]}`), 0, undefined],
    [() => says('{"unreadable'), 0, undefined],
  ] as const) {
    const before = meter.state.shangChuanTiaoShu;
    meter.onOFF('open');
    hear();
    await pass(10_000);
    expect([meter.state.shangChuanTiaoShu - before, toasted()]).toEqual([counted, toast]);
  }
});

test('the chart keeps 21 reports, the export all', async () => {
  const folder = testFiles();
  for (let n = 0; n < 22; n++) says(report({ 0: 23_000 + n, 3: -85 }));
  const { series } = meter.state.chartOption as { series: { data: { value: string[] }[] }[] };
  expect(series.map(({ data }) => [data.length, ...data[0]!.value])).toEqual([
    [21, '2024/5/3 09:07:05', '230.01'],
    [21, '2024/5/3 09:07:05', '4.150'],
  ]);
  await meter.daoChuShuJu();
  const lines = folder.saved.get('Mains20240503090705.csv')!.split('\r\n');
  expect([lines.length, lines[1], lines[2]]).toEqual([25, 'Day,Time,Voltage(V)', '5-3,09:07:05,230.00']);

  meter.gengDuoCaoZuo();
  says(report({ 3: -85 }));
  const { daoChuData } = meter.place.opened[0]![1] as { daoChuData: string[][] };
  expect(daoChuData[22]!.join()).toBe('5-3,09:07:05,230.15,4.150,907.25,-0.85');
});

test('the time axis spans one second while all points lie in it, and then follows them', async () => {
  const end = () => (meter.state.chartOption!.xAxis as { max: unknown }).max;
  for (const ms of [0, 600]) {
    await pass(ms);
    says(report());
    expect(end()).toBe(new Date(2024, 4, 3, 9, 7, 6).getTime());
  }
  await pass(600);
  says(report());
  expect(end()).toBe('dataMax');
});

test('a first value lies between whole numbers, which the axes can label', () => {
  says(report());
  const axes = meter.state.chartOption!.yAxis as { min: number; max: number }[];
  expect(axes.map(({ min, max }) => [min, max])).toEqual([
    [229, 231],
    [3, 5],
  ]);
});
