// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

/**
 * Sends a command to a device, and returns the reports that the device sends in reply. To send the command to one
 * channel, set `suffix` to the ending of the channel's topics, such as "_2".
 */
function sendCommand(name: string, method: string, value: string, suffix = '') {
  const device = simulation.findDevice(name);
  simulation.published = [];
  device.receive(`APPWT${device.mac}${suffix}`, `{"method":"${method}","param":${value},"time":1}`);
  vi.advanceTimersByTime(200);
  return simulation.published
    .filter(({ topic }) => topic === `PROWT${device.mac}${suffix}`)
    .map(({ text }) => JSON.parse(text) as { method: string; param: unknown[] });
}

test.each([
  ['Propagator', ''],
  ['Growing racks', '_2'],
])('%s%s reports its settings and then its status after each write', (name, suffix) => {
  const writes = { utc: '21', city: '["上海","Shanghai"]', wechat: '"1"', rate: '115200', SlaveAdd: '7', unit: '1' };
  for (const [method, value] of Object.entries(writes))
    expect(sendCommand(name, method, value, suffix).map(report => report.method)).toEqual(['setting', 'tm_return']);
  sendCommand(name, 'SlaveAdd', '248', suffix);
  expect(sendCommand(name, 'setting', '"0"', suffix)).toEqual([
    { method: 'setting', param: [['上海', 'Shanghai'], 21, 1, 1, [1107, 109, 7, 115200]] },
  ]);
});

test.each([
  ['Propagator', 1, ['F', 68, 75.2]],
  ['Seed fridge', 1, ['F', 41, 3.6]],
  ['菇房加湿', 2, ['%', 80, 90]],
])('%s converts only temperatures, and a hysteresis as a difference', (name, unit, values) => {
  sendCommand(name, 'unit', '1');
  const [record, status] = sendCommand(name, 'unit', '1');
  expect(record!.param[2]).toBe(unit);
  expect([4, 6, 7].map(position => status!.param[position])).toEqual(values);
});
