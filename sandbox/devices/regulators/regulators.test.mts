// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

/**
 * Finds a device by its name. To test one channel of a multi-channel controller, set `channel` to the ending of the
 * channel's topics, such as "_2".
 */
function openRegulator(name: string, channel = '') {
  const device = simulation.findDevice(name);
  const getReports = (suffix: string) =>
    simulation.published
      .filter(({ topic }) => topic === `PROWT${device.mac}${suffix}`)
      .map(({ text }) => JSON.parse(text));
  const getLastReport = (suffix = channel) => getReports(suffix).at(-1);
  const send = (method: string, param: string | number = '""') => {
    device.receive(`APPWT${device.mac}${channel}`, `{"method":"${method}","param":${param},"time":1}`);
    vi.advanceTimersByTime(200);
    return getLastReport();
  };
  return { device, send, getLastReport };
}

test.each([
  ['stemp', '25.0', { 5: 1, 6: 25, 7: 24 }],
  ['mode', 1, { 5: 1, 6: 24, 7: 20 }],
  ['fix', -1.5, { 3: 12.5, 8: -1.5 }],
  ['insh_time', 15, { 23: 15 }],
  ['oprate', 3, { 1: 1 }],
  ['delay', 10_000, { 10: 5 }],
  ['fix', '"-"', { 3: 14, 8: 0 }],
  ['otp', 'undefined', { 12: 60 }],
  ['stemp', '[0,25]', { 6: 20, 7: 24 }],
])('after %s with %s, the status contains %o', (method, param, expectedValues) => {
  expect({ ...openRegulator('Propagator').send(method, param).param }).toMatchObject(expectedValues);
});

test.each([
  ['Cactus house', [24, 20, 18], [0, 0, 1]],
  ['Seed fridge', [7, 6, 5], [3, 3, 2]],
  ['菇房加湿', [80, 85, 90], [5, 5, 4]],
])('%s switches at its thresholds', (name, readings, workStates) => {
  const { device, getLastReport } = openRegulator(name);
  const reportedWorkStates = readings.map(reading => {
    device.applyControl('reading', reading);
    return getLastReport().param[20];
  });
  expect(reportedWorkStates).toEqual(workStates);
});

test('the switching delay postpones the start, and an alarm switches the output off only if alarm shutdown is on', () => {
  const { device, send, getLastReport } = openRegulator('Cactus house');
  device.applyControl('reading', 30);
  send('sw_dly', 1);
  send('delay', 60);
  device.applyControl('reading', 1);
  simulation.clock.advance(59_000);
  expect(getLastReport().param[0]).toBe(0);
  simulation.clock.advance(1000);
  expect(getLastReport().param[0]).toBe(1);
  expect({ ...send('sw_ltp', 1).param }).toMatchObject({ 0: 1, 15: 3 });
  expect({ ...send('alaoff', 1).param }).toMatchObject({ 0: 0, 15: 3 });
});

test('inching switches the output off after the set tenths of a second, and its settings are reported without the MAC address', () => {
  const { send, getLastReport } = openRegulator('Propagator');
  send('insh_sw', 1);
  send('insh_time', 25);
  expect(send('rself', '"0"')).toEqual({ method: 'rself', param: [1, 25] });
  send('relay', 1);
  simulation.clock.advance(2200);
  expect(getLastReport().param[0]).toBe(1);
  simulation.clock.advance(300);
  expect(getLastReport().param[0]).toBe(0);
});

test('a channel can be changed on its own topic or on that of the controller, and both report the change', () => {
  const controller = openRegulator('育苗棚三路控制器');
  const secondChannel = openRegulator('育苗棚三路控制器', '_2');
  expect(secondChannel.send('btemp', 27.5).MAC).toBe(`${controller.device.mac}_2`);
  expect(controller.getLastReport().param[1][5]).toBe(27.5);
  expect(controller.send('relay', '[1,0]').param[1][2]).toBe(0);
  expect(secondChannel.getLastReport().param[0]).toBe(0);
  expect(controller.send('e_stop', 0).info[0]).toBe(0);
  expect(secondChannel.getLastReport().param[2]).toBe(0);
  controller.device.applyControl('channel', { number: 2, sensor: false });
  expect(controller.getLastReport().param.map((card: number[]) => card[8])).toEqual([0, 1, 0]);
});

test('the controller reports its settings and its sensors after each change', () => {
  const { send, getLastReport } = openRegulator('育苗棚三路控制器');
  send('light_lv', 8);
  send('sleep', 0);
  send('utc', 12);
  expect(send('city', '["上海","Shanghai"]')).toEqual({
    method: 'setting',
    param: [['上海', 'Shanghai'], 12, 0, 0, [], 8, 0],
  });
  expect(send('sensor_type', '[1,2]').param.map(({ X }: { X: number }) => X)).toEqual([0, 2, 0]);
  expect(send('sensor_type', '[2,1]').param[2].X).toBe(0);
  send('ch_sensor', '[2,0]');
  expect(getLastReport().param[2][8]).toBe(1);
  expect(send('pro_type', '[0,0,1]')).toMatchObject({ del: 0 });
  expect(send('pro_type', '[1,0,1]')).toEqual({
    method: 'ch_info',
    param: [
      [1, 0],
      [0, 1],
      [1, 0],
    ],
    del: 1,
  });
});
