// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

/**
 * The numbers passed to `getValues` are positions in the status array of the latest PROWT report.
 * `sendCommand` pastes its value into the JSON text as it is, so a string needs its own double
 * quotes, as in '"F"'.
 */
function openDevice(name: string) {
  const device = simulation.findDevice(name);
  const getLastReport = () => simulation.getReports(device, 'PROWT').at(-1)!;
  const getValues = (...wanted: number[]) => wanted.map(position => getLastReport().param[position]);
  const sendCommand = (method: string, value: string | number = '""') =>
    simulation.send(device, 'APPWT', `{"method":"${method}","param":${value},"time":1}`);
  return { device, getLastReport, getValues, sendCommand };
}
const advanceSeconds = (seconds: number) => simulation.clock.advance(seconds * 1000);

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
])('%s answers %s %s with an unchanged status', (name, method, value) => {
  const { getLastReport, sendCommand } = openDevice(name);
  sendCommand('find');
  const before = getLastReport();
  // With the old reports gone, the comparison passes only if the refused command itself is
  // answered with a status.
  simulation.published = [];
  sendCommand(method, value);
  expect(getLastReport()).toEqual(before);
});

// Temperatures and differences convert differently: a set value of 25 becomes 77, but a hysteresis
// of 1 becomes 1.8 and the offset of 1.5 becomes 2.7. Both thresholds of the wax melter are
// temperatures, so 63 and 67 become 145.4 and 152.6.
test.each([
  ['客厅地暖', [3, 4, 6, 7, 8, 11, 13], [78.6, 'F', 77, 1.8, 2.7, 140, 35.6]],
  ['Wax melter', [6, 7], [145.4, 152.6]],
  ['Germination chamber', [6, 26], [77, 113]],
])('%s converts its temperatures and differences to °F and back', (name, wanted, fahrenheit) => {
  const { getLastReport, getValues, sendCommand } = openDevice(name);
  sendCommand('fix', 1.5);
  const celsius = getLastReport();
  sendCommand('unit', '"F"');
  // The repeated command must change nothing. A second conversion would turn 77 into 170.6.
  sendCommand('unit', '"F"');
  expect(getValues(...wanted)).toEqual(fahrenheit);
  sendCommand('unit', '"C"');
  expect(getLastReport()).toEqual(celsius);
});

// The order of the readings matters, because between the thresholds the output keeps its last
// state. In the first row, 24.5 gives 1 after 24, but 0 after 25. For the orchid room, 2 means
// cooling and 1 means heating.
test.each([
  ['客厅地暖', [24, 24.5, 25, 24.5], [1, 1, 0, 0]],
  ['Bulb store', [5, 4.5, 4, 4.9], [1, 1, 0, 0]],
  ['Wax melter', [63, 66, 67, 64], [1, 1, 0, 0]],
  ['Orchid room', [22.5, 22, 21.5, 21, 22], [2, 0, 0, 1, 0]],
  ['恒温水浴', [35.5, 38, 38.5], [1, 1, 0]],
])('%s switches at its thresholds', (name, readings, outputs) => {
  const { device, getValues } = openDevice(name);
  device.reportStatus();
  const reportedOutputs = readings.map(reading => {
    device.applyControl('reading', reading);
    return getValues(0)[0];
  });
  expect(reportedOutputs).toEqual(outputs);
});

test('the switching delay postpones the start, and begins again if the output is not needed for a while', () => {
  const { device, getValues, sendCommand } = openDevice('客厅地暖');
  device.applyControl('reading', 26);
  sendCommand('delay', 60);
  sendCommand('sw_dly', 1);
  // The reading of 26 interrupts the request, so after the loop only the last 40 of the 60 seconds
  // count. If the delay added up both requests, 80 seconds would have passed and the relay would
  // already be on.
  for (const reading of [20, 26, 20]) {
    device.applyControl('reading', reading);
    advanceSeconds(40);
  }
  expect(getValues(0)).toEqual([0]);
  advanceSeconds(20);
  expect(getValues(0)).toEqual([1]);
});

test('inching turns the relay off after the set time', () => {
  const { device, getValues, sendCommand } = openDevice('Parts washer');
  simulation.send(device, 'ServerProducerToClient', '{"method":"rself","commandContent":"0"}');
  simulation.send(device, 'ServerProducerToClient', '{"method":"wself","param":[1,65]}');
  // The first report shows the defaults, inching off and 5 seconds, and the second shows the
  // values just written.
  expect(simulation.getReports(device, 'ClientProducerToServer')).toEqual([
    { method: 'rself', param: [0, 5] },
    { method: 'rself', param: [1, 65] },
  ]);
  // The release timer does nothing in automatic mode, so this test needs a device that is in
  // manual mode.
  sendCommand('relay', '"open"');
  advanceSeconds(64);
  expect(getValues(0)).toEqual([1]);
  advanceSeconds(1);
  expect(getValues(0)).toEqual([0]);
});

test('while the baud rate or bus address is wrong, commands are ignored and the reading does not change', () => {
  const { getLastReport, getValues, sendCommand } = openDevice('Garage frost guard');
  // This command is ignored, so position 6 still holds 5 below. The same command takes effect once
  // the bus address is right.
  sendCommand('stemp', '"9"');
  vi.advanceTimersByTime(20_000);
  expect([getLastReport()['ERR'], ...getValues(3, 6)]).toEqual([5, 6.8, 5]);
  sendCommand('slaveadd', '"2"');
  sendCommand('stemp', '"9"');
  expect([getLastReport()['ERR'], ...getValues(6, 23)]).toEqual([0, 9, 2]);
  // The address and the rate are accepted even when they break the connection: 19200 is stored,
  // and the error returns.
  sendCommand('rate', '"19200"');
  expect([getLastReport()['ERR'], ...getValues(22)]).toEqual([5, 19200]);
});

test('heating and cooling are never on together', () => {
  const { getValues, sendCommand } = openDevice('Orchid room');
  // In manual mode, the commands decide about the outputs. Position 0 sums up positions 29 and 30:
  // 1 for heating, 2 for cooling, 0 for neither.
  sendCommand('oprate', '"M"');
  sendCommand('hot_relay', '"open"');
  sendCommand('cold_relay', '"close"');
  expect(getValues(0, 29, 30)).toEqual([1, 1, 0]);
  sendCommand('cold_relay', '"open"');
  expect(getValues(0, 29, 30)).toEqual([2, 0, 1]);
  sendCommand('relay', '"close"');
  expect(getValues(0, 29, 30)).toEqual([0, 0, 0]);
});

test('a program runs through its enabled segments, and waits during an emergency stop', () => {
  const { device, getValues, sendCommand } = openDevice('Germination chamber');
  // The reply contains the whole program, and the status follows as a separate report. `getValues`
  // relies on this order, because it reads the last report.
  sendCommand('WListTemp', '[3,10]');
  expect(simulation.getReports(device, 'PROWT')).toMatchObject([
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
  advanceSeconds(45 * 60);
  // One step of 1.5 degrees was due at minute 30, and 120 - 45 leaves 75 minutes.
  expect(getValues(6, 27, 28)).toEqual([26.5, 1, 75]);
  sendCommand('stop', 1);
  advanceSeconds(3600);
  sendCommand('stop', 0);
  advanceSeconds(85 * 60);
  // The hour of the stop doesn't count, so 45 + 85 = 130 minutes have run. Segment 1 ended at 31
  // degrees after four steps, segment 2 is disabled, and 10 minutes of segment 3 added 1 degree.
  expect(getValues(6, 27, 28)).toEqual([32, 3, 50]);
  advanceSeconds(2 * 3600);
  // The last 50 minutes add five steps of 1 degree. After that the program has ended, and the set
  // value stays at 37.
  expect(getValues(6, 27, 28)).toEqual([37, 0, 0]);
});

test('the panel thermostat counts its operating and alarm time, and reports new firmware at both positions', () => {
  const { device, getValues } = openDevice('恒温水浴');
  advanceSeconds(600);
  device.applyControl('reading', 46);
  advanceSeconds(60);
  device.reportStatus();
  // Elapsed time is added before the alarm state is updated, so the 600 seconds before the high
  // reading count as operating time only.
  expect(getValues(5, 14, 15)).toEqual([540 + 60, 18_420 + 660, 2]);
  const codeurl = `${settings.backEnd}/firmware/KP-1106.bin`;
  // The command gives the model first and then the version, but the status holds the version at 11
  // and 33 and the model at 12.
  simulation.send(device, 'ServerProducerToClient', `{"method":"download","codeurl":"${codeurl}","param":[1106,120]}`);
  vi.advanceTimersByTime(4000);
  expect(getValues(11, 12, 33)).toEqual([120, 1106, 120]);
});

test("the heating pad's timer counts down and switches the pad, unless it is cancelled", () => {
  const { getValues, sendCommand } = openDevice('妈妈的电热毯');
  sendCommand('t_off', 2);
  advanceSeconds(53 * 60);
  // Of the 120 minutes, 67 are left, which positions 8 and 9 show as 1 hour and 7 minutes.
  expect(getValues(1, 7, 8, 9)).toEqual([1, 2, 1, 7]);
  advanceSeconds(67 * 60);
  expect(getValues(1, 7, 8, 9)).toEqual([0, 0, 0, 0]);
  sendCommand('t_on', 1);
  // The value 0 cancels the timer, so the pad is still off an hour later.
  sendCommand('t_on', 0);
  advanceSeconds(3600);
  expect(getValues(1, 7)).toEqual([0, 0]);
});
