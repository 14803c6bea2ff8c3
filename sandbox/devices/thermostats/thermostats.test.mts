// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { testDevices } from '../testDevices.mts';

const desk = testDevices();

/** A device, what it last reported, and a way to send it a method with the text of its value. */
function at(name: string) {
  const device = desk.find(name);
  const last = () => desk.reports(device, 'PROWT').at(-1)!;
  const places = (...wanted: number[]) => wanted.map(place => last().param[place]);
  const set = (method: string, value: string | number = '""') =>
    desk.tell(device, 'APPWT', `{"method":"${method}","param":${value},"time":1}`);
  return { device, last, places, set };
}
const later = (seconds: number) => desk.clock.moveAhead(seconds * 1000);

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
  const { last, set } = at(name);
  set('find');
  const before = last();
  desk.said = [];
  set(method, value);
  expect(last()).toEqual(before);
});

test.each([
  ['客厅地暖', [3, 4, 6, 7, 8, 11, 13], [78.6, 'F', 77, 1.8, 2.7, 140, 35.6]],
  ['Wax melter', [6, 7], [145.4, 152.6]],
  ['Germination chamber', [6, 26], [77, 113]],
])('%s converts its temperatures and differences, there and back', (name, wanted, fahrenheit) => {
  const { last, places, set } = at(name);
  set('fix', 1.5);
  const celsius = last();
  set('unit', '"F"');
  set('unit', '"F"');
  expect(places(...wanted)).toEqual(fahrenheit);
  set('unit', '"C"');
  expect(last()).toEqual(celsius);
});

test.each([
  ['客厅地暖', [24, 24.5, 25, 24.5], [1, 1, 0, 0]],
  ['Bulb store', [5, 4.5, 4, 4.9], [1, 1, 0, 0]],
  ['Wax melter', [63, 66, 67, 64], [1, 1, 0, 0]],
  ['Orchid room', [22.5, 22, 21.5, 21, 22], [2, 0, 0, 1, 0]],
  ['恒温水浴', [35.5, 38, 38.5], [1, 1, 0]],
])('%s works between its thresholds', (name, readings, outputs) => {
  const { device, places } = at(name);
  device.report();
  const seen = readings.map(reading => {
    device.control('reading', reading);
    return places(0)[0];
  });
  expect(seen).toEqual(outputs);
});

test('the switching delay holds the start back, and begins again when the need has passed', () => {
  const { device, places, set } = at('客厅地暖');
  device.control('reading', 26);
  set('delay', 60);
  set('sw_dly', 1);
  for (const reading of [20, 26, 20]) {
    device.control('reading', reading);
    later(40);
  }
  expect(places(0)).toEqual([0]);
  later(20);
  expect(places(0)).toEqual([1]);
});

test('inching releases the relay after its time', () => {
  const { device, places, set } = at('Parts washer');
  desk.tell(device, 'ServerProducerToClient', '{"method":"rself","commandContent":"0"}');
  desk.tell(device, 'ServerProducerToClient', '{"method":"wself","param":[1,65]}');
  expect(desk.reports(device, 'ClientProducerToServer')).toEqual([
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
  const { last, places, set } = at('Garage frost guard');
  set('stemp', '"9"');
  vi.advanceTimersByTime(20_000);
  expect([last()['ERR'], ...places(3, 6)]).toEqual([5, 6.8, 5]);
  set('slaveadd', '"2"');
  set('stemp', '"9"');
  expect([last()['ERR'], ...places(6, 23)]).toEqual([0, 9, 2]);
  set('rate', '"19200"');
  expect([last()['ERR'], ...places(22)]).toEqual([5, 19200]);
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
  expect(desk.reports(device, 'PROWT')).toMatchObject([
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
  device.control('reading', 46);
  later(60);
  device.report();
  expect(places(5, 14, 15)).toEqual([540 + 60, 18_420 + 660, 2]);
  const codeurl = `${settings.backEnd}/firmware/KP-1106.bin`;
  desk.tell(device, 'ServerProducerToClient', `{"method":"download","codeurl":"${codeurl}","param":[1106,120]}`);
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
