// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

/** A device, what it last reported, and a way to send it a method with the text of its value. */
function at(name: string) {
  const device = simulation.find(name);
  const getLastReport = () => simulation.reports(device, 'PROWT').at(-1)!;
  const places = (...wanted: number[]) => wanted.map(position => getLastReport().param[position]);
  const set = (method: string, value: string | number = '""') =>
    simulation.send(device, 'APPWT', `{"method":"${method}","param":${value},"time":1}`);
  return { device, getLastReport, places, set };
}
const later = (seconds: number) => simulation.clock.advance(seconds * 1000);

test.each([
  ['Bulb store', 'stemp', '""'],
  ['Bulb store', 'delay', '"--"'],
  ['Bulb store', 'rate', '"28800"'],
  ['Bulb store', 'led', '"0"'],
  ['Rain tank', 'unit', '"F"'],
  ['客厅地暖', 'oprate', 0],
  ['客厅地暖', 'slaveadd', 248],
  ['Germination chamber', 'WListHour', '[4,1]'],
  ['妈妈的电热毯', 's_temp', 81],
])('%s answers %s %s, and stays as it was', (name, method, value) => {
  const { getLastReport, set } = at(name);
  set('find');
  const before = getLastReport();
  simulation.published = [];
  set(method, value);
  expect(getLastReport()).toEqual(before);
});

test.each([
  ['客厅地暖', [3, 4, 6, 7, 8, 11, 13], [78.6, 'F', 77, 1.8, 2.7, 140, 35.6]],
  ['Wax melter', [6, 7], [145.4, 152.6]],
  ['Germination chamber', [6, 26], [77, 113]],
])('%s converts its temperatures and differences, there and back', (name, wanted, fahrenheit) => {
  const { getLastReport, places, set } = at(name);
  set('fix', 1.5);
  const celsius = getLastReport();
  set('unit', '"F"');
  set('unit', '"F"');
  expect(places(...wanted)).toEqual(fahrenheit);
  set('unit', '"C"');
  expect(getLastReport()).toEqual(celsius);
});

test.each([
  ['客厅地暖', [24, 24.5, 25, 24.5], [1, 1, 0, 0]],
  ['Bulb store', [5, 4.5, 4, 4.9], [1, 1, 0, 0]],
  ['Wax melter', [63, 66, 67, 64], [1, 1, 0, 0]],
  ['Orchid room', [22.5, 22, 21.5, 21, 22], [2, 0, 0, 1, 0]],
  ['恒温水浴', [35.5, 38, 38.5], [1, 1, 0]],
])('%s works between its thresholds', (name, readings, outputs) => {
  const { device, places } = at(name);
  device.reportState();
  const seen = readings.map(reading => {
    device.applyControl('reading', reading);
    return places(0)[0];
  });
  expect(seen).toEqual(outputs);
});

test('the switching delay holds the start back, and begins again when the need has passed', () => {
  const { device, places, set } = at('客厅地暖');
  device.applyControl('reading', 26);
  set('delay', 60);
  set('sw_dly', 1);
  for (const reading of [20, 26, 20]) {
    device.applyControl('reading', reading);
    later(40);
  }
  expect(places(0)).toEqual([0]);
  later(20);
  expect(places(0)).toEqual([1]);
});

test('inching releases the relay after its time', () => {
  const { device, places, set } = at('Parts washer');
  simulation.send(device, 'ServerProducerToClient', '{"method":"rself","commandContent":"0"}');
  simulation.send(device, 'ServerProducerToClient', '{"method":"wself","param":[1,65]}');
  expect(simulation.reports(device, 'ClientProducerToServer')).toEqual([
    { method: 'rself', param: [0, 5] },
    { method: 'rself', param: [1, 65] },
  ]);
  set('relay', '"open"');
  later(64);
  expect(places(0)).toEqual([1]);
  later(1);
  expect(places(0)).toEqual([0]);
});

test('while rate or address is wrong nothing reaches the controller and its values stand still', () => {
  const { getLastReport, places, set } = at('Garage frost guard');
  set('stemp', '"9"');
  vi.advanceTimersByTime(20_000);
  expect([getLastReport()['ERR'], ...places(3, 6)]).toEqual([5, 6.8, 5]);
  set('slaveadd', '"2"');
  set('stemp', '"9"');
  expect([getLastReport()['ERR'], ...places(6, 23)]).toEqual([0, 9, 2]);
  set('rate', '"19200"');
  expect([getLastReport()['ERR'], ...places(22)]).toEqual([5, 19200]);
});

test('heating and cooling never work together', () => {
  const { places, set } = at('Orchid room');
  set('oprate', '"M"');
  set('hot_relay', '"open"');
  set('cold_relay', '"close"');
  expect(places(0, 29, 30)).toEqual([1, 1, 0]);
  set('cold_relay', '"open"');
  expect(places(0, 29, 30)).toEqual([2, 0, 1]);
  set('relay', '"close"');
  expect(places(0, 29, 30)).toEqual([0, 0, 0]);
});

test('a program runs through its enabled segments, and waits during an emergency stop', () => {
  const { device, places, set } = at('Germination chamber');
  set('WListTemp', '[3,10]');
  expect(simulation.reports(device, 'PROWT')).toMatchObject([
    {
      method: 'rTempList',
      param: [
        [1, 2, 30, 15],
        [0, 0, 0, 0],
        [1, 1, 10, 10],
      ],
    },
    { ERR: 0 },
  ]);
  later(45 * 60);
  expect(places(6, 27, 28)).toEqual([26.5, 1, 75]);
  set('stop', 1);
  later(3600);
  set('stop', 0);
  later(85 * 60);
  expect(places(6, 27, 28)).toEqual([32, 3, 50]);
  later(2 * 3600);
  expect(places(6, 27, 28)).toEqual([37, 0, 0]);
});

test('the panel thermostat counts its times, and tells new firmware in both places', () => {
  const { device, places } = at('恒温水浴');
  later(600);
  device.applyControl('reading', 46);
  later(60);
  device.reportState();
  expect(places(5, 14, 15)).toEqual([540 + 60, 18_420 + 660, 2]);
  const codeurl = `${settings.backEnd}/firmware/KP-1106.bin`;
  simulation.send(device, 'ServerProducerToClient', `{"method":"download","codeurl":"${codeurl}","param":[1106,120]}`);
  vi.advanceTimersByTime(4000);
  expect(places(11, 12, 33)).toEqual([120, 1106, 120]);
});

test("the pad's timer counts down and switches, unless it is called off", () => {
  const { places, set } = at('妈妈的电热毯');
  set('t_off', 2);
  later(53 * 60);
  expect(places(1, 7, 8, 9)).toEqual([1, 2, 1, 7]);
  later(67 * 60);
  expect(places(1, 7, 8, 9)).toEqual([0, 0, 0, 0]);
  set('t_on', 1);
  set('t_on', 0);
  later(3600);
  expect(places(1, 7)).toEqual([0, 0]);
});
