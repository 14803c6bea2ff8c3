// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpDeviceTests } from './setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const getLastReport = () => simulation.getReports(simulation.findDevice('Band saw'), 'PROWT').at(-1)!;
/** Sends one or more commands, such as "duty 50; mode 1". Each command consists of a method and a value. */
const send = (commands: string) => {
  // Splits at spaces, so a value such as `[125,1]` must not contain any. Values are inserted
  // without quotes, so `open` and `NaN` produce text that isn't strict JSON.
  for (const [method, param] of commands.split('; ').map(command => command.split(' ')))
    simulation.send(simulation.findDevice('Band saw'), 'APPWT', `{"method":"${method}","param":${param},"time":1}`);
};

// The keys are positions in the flattened status, and the rows count on a device with default
// settings. After "mode 1; mode 1", the duty is 450 and not 4500, because repeating the present
// mode changes nothing. In "d-u 30; d-n 31", the duty drops to 30 and the lower limit is refused.
test.each([
  ['comp 0', { 25: 0, 26: 0 }],
  ['comp 1', { 25: 1, 26: 1 }],
  ['comp 2', { 25: 1, 26: 0 }],
  ['comp 0; comp 3', { 25: 0, 26: 1 }],
  ['brake 1; dir 0', { 25: 1, 26: 0 }],
  ['brake_t 0; dir_t 0; brake 1; dir 0', { 25: 0, 26: 1, 28: 0, 29: 0 }],
  ['d-n 10; d-u 80; mode 1; mode 1', { 0: 1, 1: 150, 2: 2, 3: 450, 5: 100, 6: 800, 9: 150, 10: 2 }],
  ['mode 1; duty 455; mode 0', { 3: 45, 6: 100 }],
  ['mode 1; f-u [100,3]', { 9: 150, 10: 2 }],
  ['f-n [200,1]; fre [800,0]', { 1: 200, 2: 1 }],
  ['f-u [500,0]; f-n [100,1]', { 1: 500, 2: 0, 7: 1, 8: 0 }],
  ['d-u 30; d-n 31', { 3: 30, 5: 0 }],
  ['duty 50.5; duty NaN; fre [100,4]; st_time 1000; pwm_sw 1', { 1: 200, 2: 2, 3: 45, 4: 0, 21: 3 }],
  ['dly [125,1]; opt [2,3]; opt_sw 1; wechat 1; sp_time 9', { 11: 125, 12: 1, 14: 2, 15: 3, 16: 1, 19: 1, 23: 9 }],
])('the status is correct after "%s"', (commands, expectedValues) => {
  send(commands);
  // A value added to or removed from an earlier group would shift all later positions.
  expect(getLastReport().param).toHaveLength(33);
  expect(Object.fromEntries(getLastReport().param.entries())).toMatchObject(expectedValues);
});

test('a motor starts after its delay unless it is stopped before, and stops after its maximum running time', () => {
  const getRunningAfter = (seconds: number) => {
    simulation.clock.advance(seconds * 1000);
    return getLastReport().param[4];
  };
  // The delay is 100 times 100 ms, so 10 seconds, and the running time is 2 minutes. Closing
  // during the delay cancels the pending start.
  send('dly [100,2]; dly_sw 1; opt [2,3]; opt_sw 1; pwm_sw open; pwm_sw close');
  expect(getRunningAfter(11)).toBe(0);
  send('pwm_sw open');
  // The steps add up: off at 9 s, on at 10 s, still on at 129 s and off at 130 s.
  expect([9, 1, 119, 1].map(getRunningAfter)).toEqual([0, 1, 1, 0]);
});

test('the status contains an error while the baud rate or the address is wrong', () => {
  // The commands build on each other. Restoring the rate doesn't clear the error yet, because the
  // address is still 2.
  const errors = ['rate 56000', 'slaveadd 2', 'rate 9600', 'slaveadd 1'].map(command => {
    send(command);
    return getLastReport()['ERR'];
  });
  expect(errors).toEqual([1, 1, 1, 0]);
});
