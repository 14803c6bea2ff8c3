// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

function openGenerator(name: string) {
  const device = simulation.findDevice(name);
  const send = (method: string, param: unknown) =>
    simulation.send(device, 'APPWT', `{"method":"${method}","param":${JSON.stringify(param)}, "time":1}`);
  const getLastReport = (method: string) =>
    simulation.getReports(device, 'PROWT').findLast(r => r['method'] === method)!.param;
  /** Returns the values at the given positions of the last status. */
  const getStatusValues = (...positions: number[]) => positions.map(position => getLastReport('pwm_return')[position]);
  return { device, send, getLastReport, getStatusValues };
}
const openDualGenerator = () => openGenerator('Signal generator');
const openSingleGenerator = () => openGenerator('单路信号源');

test('each channel has limits of its own, and new values stay within them', () => {
  const { send, getLastReport, getStatusValues } = openDualGenerator();
  send('CH-SETTING', 0);
  const [first, second] = getLastReport('CH-SETTING');
  expect(first).not.toEqual(second);

  send('CH2-SETTING', [1, 200, 2, 400, 600, 900, 2, 34]);
  expect(getLastReport('CH-SETTING')).toEqual([first, [1, 200, 2, 400, 600, 900, 2, 34]]);
  expect(getStatusValues(13, 14, 15)).toEqual([1, 200, 600]);
  send('CH2-FREQ', [3, 100]);
  send('CH2-DUTY', 999);
  send('CH1-FREQ', [3, 100]);
  expect(getStatusValues(4, 5, 13, 14, 15)).toEqual([3, 100, 2, 400, 900]);
  expect(getLastReport('pwm_return')).toHaveLength(30);
});

test.each([
  ['a duty above 100 %', { 5: 1001 }],
  ['crossed duties', { 4: 600, 5: 500 }],
  ['crossed frequencies', { 0: 2, 1: 100, 2: 1, 3: 999 }],
  ['a negative pulse time', { 8: -50 }],
  ['a pulse time beyond 16 bits', { 11: 70_000 }],
  ['crossed pulse times', { 10: 3000 }],
  ['a text', { 6: '1' }],
  ['a thirteenth value', { 12: 0 }],
])('limits with %s are refused, and the generator replies with the old ones', (_, change) => {
  const { send, getLastReport, getStatusValues } = openSingleGenerator();
  const limits = [0, 100, 3, 150, 1, 1000, 0, 33, 100, 2000, 100, 2000];
  send('CH-SETTING', limits);
  send('P_PULSE', 2001);
  expect(getStatusValues(7, 8)).toEqual([2000, 100]);
  simulation.published = [];
  send('CH-SETTING', Object.assign([...limits], change));
  expect(getLastReport('CH-SETTING')).toEqual(limits);
});

test('only enabled channels count pulses, and a channel stops at its fixed number of pulses', () => {
  const { send, getStatusValues } = openDualGenerator();
  send('CH2-EN', 0);
  send('CH1-FREQ', [0, 10]);
  send('CH1-FNUM', 75);
  send('CH1-FSW', 1);
  vi.advanceTimersByTime(4000);
  expect(getStatusValues(8, 9, 18)).toEqual([1, 40, 0]);
  expect(getStatusValues(12)[0]).toBeGreaterThan(0);
  vi.advanceTimersByTime(4000);
  expect(getStatusValues(1, 8, 9, 18)).toEqual([1, 0, 75, 0]);
});

test('the second channel follows the first in sync and complement mode, and has its own values again afterwards', () => {
  const { send, getStatusValues } = openDualGenerator();
  const second = [1, 2, 0].map(mode => {
    send('MODE', mode);
    return getStatusValues(13, 14, 15);
  });
  expect(second).toEqual([
    [3, 20, 500],
    [3, 20, 200],
    [1, 100, 500],
  ]);
});

test('the output needs power, can start when the power is switched on, and stops at its time limit', () => {
  const { send, getLastReport, getStatusValues } = openSingleGenerator();
  send('DEVICE', 0);
  send('ONOFF', 1);
  expect(getStatusValues(0, 1)).toEqual([0, 0]);
  send('OUTTIME', 120);
  send('OUTTIME', 60_001);
  send('TIMECTL', 1);
  send('SIGEMODE', 2);
  expect(getLastReport('SETTING')).toEqual([1202, 109, 2, 1, 0, 4, 1, 1, 120]);
  send('PON', 1);
  send('DEVICE', 1);
  expect(getStatusValues(0, 1)).toEqual([1, 1]);
  simulation.clock.advance(3_600_000);
  vi.advanceTimersByTime(1000);
  expect(getStatusValues(1, 9, 17, 18)).toEqual([0, 120 * 500, 120, 2]);
});

test('after "AutoRsp", a generator reports every second, and only over the same transport', () => {
  const { device } = openSingleGenerator();
  const messages: string[] = [];
  device.transportSenders.bluetooth = text => messages.push(text);
  device.receive(`APPWT${device.mac}`, '{"method":"AutoRsp","add":255,"param":1}', 'bluetooth');
  vi.advanceTimersByTime(3200);
  expect(messages.map(text => JSON.parse(text).method)).toEqual(Array(4).fill('pwm_return'));
  expect(simulation.getReports(device, 'PROWT')).toEqual([]);
});
