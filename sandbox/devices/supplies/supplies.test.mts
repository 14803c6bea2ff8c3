/*
 * Sends simulated power supplies, and an AC meter, the messages that the app would send, and
 * checks what they publish in return. Both generations go through the same tests where they behave
 * alike: `openSupply` picks the topics and the message format, so a test only names a command and
 * reads positions of the status array. Time is simulated, so totals, alarms and repeated reports
 * appear only when a test moves the clock or the timers. The order of the steps within a test
 * matters, because a device keeps its registers from one command to the next.
 */
import { expect, test, vi } from 'vitest';

import type { SimulatedDevice, Transport } from '../../types.mts';
import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const { findDevice, getReports, send } = simulation;

/**
 * `sendCommand` sends a command in the message format of the supply's generation, and returns the last reported status.
 */
function openSupply(name: string) {
  const device = findDevice(name);
  const isClassic = device.role === 'power supply';
  // "PROWT" also carries replies such as "gp_return" and "front". Only status reports have `ERR`,
  // so the filter skips the replies, whose `param` has another layout.
  const getLastReport = () =>
    getReports(device, isClassic ? 'PowerRead' : 'PROWT').findLast(report => 'ERR' in report)!;
  const sendCommand = (method: string, param: unknown) => {
    const value = JSON.stringify(param);
    // `"add":null` matches a supply without an address on a master's bus. With another address,
    // the supply would ignore the command.
    if (isClassic) send(device, 'PowerWrite', `{method: "${method}", param: ${value}, "time":1}`);
    else send(device, 'APPWT', `{"method":"${method}","param":${value},"add":null,"time":1}`);
    return getLastReport()?.param;
  };
  return { device, isClassic, getLastReport, sendCommand };
}

function collectReports(device: SimulatedDevice, transport: Transport) {
  const collectedReports: Record<string, unknown>[] = [];
  // This replaces the device's sender for the transport. The returned array is live: it keeps
  // growing while the timers advance.
  device.transportSenders[transport] = text => collectedReports.push(JSON.parse(text) as Record<string, unknown>);
  return collectedReports;
}

// The columns are the supply, the limit, its value, the minutes until the limit is reached, and
// the alarm code. For example, 12 V at a load of 8 ohms gives about 1.5 A, which reaches 1000 mAh
// after 40 minutes.
test.each([
  ['Bench supply', 'S-OVP', 1100, 0, 1],
  ['Bench supply', 'S-OCP', 1400, 0, 2],
  ['Test rig supply', 'S-OPP', 170, 0, 3],
  ['Anodising supply', 'S-OPP', 150, 0, 3],
  ['Bench supply', 'S-LVP', 4000, 0, 4],
  ['Bench supply', 'S-OAH', 1000, 40, 5],
  ['Anodising supply', 'S-OAH', 100, 13, 5],
  ['Bench supply', 'S-OHP_M', 30, 30, 6],
  ['Bench supply', 'S-OTP', 25, 0, 7],
  ['Bench supply', 'S-OWH', 1800, 60, 9],
  ['Anodising supply', 'S-OWH', 1600, 60, 9],
  ['Lab supply', 'S-ETP', 26, 0, 12],
])('%s with %s %d switches off after %d minutes, with code %d', (name, limit, value, minutes, code) => {
  const { sendCommand, getLastReport } = openSupply(name);
  const getAlarmStateAfter = (ms: number) => {
    simulation.clock.advance(ms);
    vi.advanceTimersByTime(4500);
    return [0, 15, 16].map(position => getLastReport().param[position]);
  };
  // A limit on a total is set at the start, to show that it does not act too early. A limit with 0
  // minutes would act at once, so the output is first checked without it.
  if (minutes) sendCommand(limit, value);
  expect(getAlarmStateAfter(Math.max(minutes - 2, 0) * 60_000).slice(1)).toEqual([0, 1]);
  sendCommand(limit, value);
  // The first check came 2 minutes before the expected time, so 4 more minutes lead past it: 38
  // and 42 for a limit of 40. The voltage is 0 too, because the readings are calculated again
  // after an alarm.
  expect(getAlarmStateAfter(4 * 60_000)).toEqual([0, code, 0]);
  // 0 removes the limit. Otherwise "ONOFF" would clear the alarm, and the next calculation of the
  // readings would set it again.
  sendCommand(limit, 0);
  expect(sendCommand('ONOFF', 1).slice(15, 17)).toEqual([0, 1]);
});

test.each(['Bench supply', 'Test rig supply', 'Anodising supply'])('%s stores data groups and recalls them', name => {
  const { device, isClassic, sendCommand } = openSupply(name);
  const writeAndReadGroup = (list: string) => {
    send(device, isClassic ? 'PowerGDWrite' : 'APPWT', `{"ground": 2,"param":[${list}]}`);
    send(device, isClassic ? 'PowerGDRead' : 'APPWT', '{"ground": 2}');
    // The last two replies with a `status` belong to the write and to the read that follows it.
    return getReports(device, isClassic ? 'PowerGDReturn' : 'PROWT')
      .filter(report => 'status' in report)
      .slice(-2);
  };
  const param = [600, 900, 1000, 1500, 1600, 1500, 2, 30, 7000, 8000, 70, 1, 60];
  expect(writeAndReadGroup(param.join())).toMatchObject([{ param, status: 1 }, { param }]);
  // A rejected list leaves the group unchanged: the reply has status 0 but still contains the
  // earlier values.
  expect(writeAndReadGroup('1.5,NaN')).toMatchObject([{ param, status: 0 }, { param }]);
  const state = sendCommand('EXTRACT-M', 2);
  // Positions 12 and 13 take the first two values of the group, 21 its number, and 22 to 31 the
  // next ten. The last value, 60, is outside these ranges.
  expect([...state.slice(12, 14), ...state.slice(21, 32)]).toEqual([600, 900, 2, ...param.slice(2, 12)]);
});

test('while the baud rate or the address is wrong, readings do not change and commands have no effect', () => {
  const classic = openSupply('Battery charger');
  send(classic.device, 'wifimodulewrite', '{method: "rd", BaudRate: 9600,SlaveAdd:0}');
  expect(getReports(classic.device, 'wifimodulereturn')).toMatchObject([{ BaudRate: 19200, SlaveAdd: 1, UTC: 27 }]);
  const second = openSupply('Bench supply');
  expect(second.sendCommand('SlaveAdd', 7)[39]).toBe(7);

  // Equal status arrays mean that even the running time stands still. The voltage setting stays at
  // 1200 although 500 was sent.
  for (const { sendCommand, getLastReport } of [classic, second]) {
    const before = sendCommand('V-SET', 500);
    vi.advanceTimersByTime(9000);
    expect(sendCommand('V-SET', 500)).toEqual(before);
    expect([before[12], getLastReport()['ERR']]).toEqual([1200, 5]);
  }

  // The bus settings must be accepted while the bus fails, or the connection could never be
  // restored.
  send(classic.device, 'wifimodulewrite', '{method: "wr", BaudRate: 9600, SlaveAdd: 1}');
  second.sendCommand('SlaveAdd', 1);
  for (const { sendCommand, getLastReport } of [classic, second])
    expect([sendCommand('V-SET', 500)[12], getLastReport()['ERR']]).toEqual([500, 0]);
});

test('on request, a supply reports every second: over Bluetooth until it disconnects, over the LAN while the request is repeated', () => {
  const device = findDevice('Bench supply');
  const [bluetooth, lan] = [collectReports(device, 'bluetooth'), collectReports(device, 'lan')];
  device.receive(`APPWT${device.mac}`, '{"method":"AutoRsp","param":1}', 'bluetooth');
  vi.advanceTimersByTime(20_500);
  // 21 reports in 20.5 seconds fit one at once and one after each full second. They go only to the
  // transport that made the request.
  expect([bluetooth.length, lan.length]).toEqual([21, 0]);
  expect(bluetooth.at(-1)).toMatchObject({ MAC: device.mac, method: 'pw_return', ERR: 0 });
  expect(getReports(device, 'PROWT').length).toBeLessThan(7);
  device.stopRepeatingReports('bluetooth');

  const classic = findDevice('Test rig supply');
  const datagrams = collectReports(classic, 'lan');
  // The app sends a handshake after each datagram if the device has an unexpected address. These handshakes must not
  // cause more reports.
  for (let i = 0; i < 50; i++) {
    classic.onLanHandshake();
    vi.advanceTimersByTime(100);
  }
  expect(datagrams).toHaveLength(6);
  vi.advanceTimersByTime(60_000);
  // The LAN reports end at 20 because the request was not repeated. Bluetooth stays at 21 after
  // the disconnection.
  expect([datagrams.length, bluetooth.length]).toEqual([20, 21]);
});

test('a supply reports all display settings without a MAC after each command, and ignores values that are out of range', () => {
  const { device, sendCommand } = openSupply('Quiet supply');
  const settings = { power_bl: 2, power_sleep: 0, utc: 21, wechat: 1, city: ['上海', 'Shanghai'] };
  for (const [method, value] of Object.entries(settings)) sendCommand(method, value);
  sendCommand('utc', 37);
  const settingReports = simulation.published.filter(
    ({ topic, text }) => topic.endsWith(device.mac) && text.includes('front'),
  );
  // Five valid commands and the rejected 37 make six reports. The time zone stays at 21, as the
  // highest valid value is 36.
  expect(settingReports).toHaveLength(6);
  expect(settingReports[5]!.text).toBe('{"method":"front","param":["上海",21,23.5,48,0,"Shanghai",1,0,0,2,0]}');
});

test('a supply stores its charging settings, stops below the cut-off current and starts below the threshold voltage', () => {
  const { device, sendCommand, getLastReport } = openSupply('Bench supply');
  const getOutputWithSettings = (bat: number[]) => {
    sendCommand('Wbat', bat);
    vi.advanceTimersByTime(9000);
    return getLastReport().param[16];
  };
  expect([getOutputWithSettings([2000, 0, 1100, 0]), getOutputWithSettings([1000, 1, 1100, 0])]).toEqual([1, 1]);
  // The order matters. About 1500 mA is below the cut-off of 2000, so the output stops. The last
  // call can then show that the enabled threshold voltage starts it again.
  expect([getOutputWithSettings([2000, 1, 1100, 0]), getOutputWithSettings([1000, 1, 1100, 1])]).toEqual([0, 1]);

  sendCommand('Wmppt', [85, 1]);
  const bluetooth = collectReports(device, 'bluetooth');
  for (const method of ['Rbat', 'Rmppt'])
    device.receive(`APPWT${device.mac}`, `{"method":"${method}","param":0,"time":1}`, 'bluetooth');
  vi.advanceTimersByTime(200);
  expect(bluetooth).toEqual([
    { method: 'bat', param: [1000, 1, 1100, 1] },
    { method: 'mppt', param: [85, 1] },
  ]);
});

test('a first-generation supply sends no status between "update" and the end of the upgrade', () => {
  const { device } = openSupply('Test rig supply');
  const upgradeAndGetTopics = () => {
    send(device, 'ServerProducerToClient', `{"method":"update","codeurl":"${device.record.guJianDownLoadUrl}"}`);
    simulation.published = [];
    vi.advanceTimersByTime(15_000);
    const topicNames = simulation.published.map(({ topic }) => topic.replace(device.mac, ''));
    // A set keeps the order of first appearance, so a status before the first upgrade message
    // would swap the two names.
    return [...new Set(topicNames.filter(topicName => ['PowerRead', 'returnupdate'].includes(topicName)))];
  };
  expect(upgradeAndGetTopics()).toEqual(['returnupdate', 'PowerRead']);
  device.fail = { stage: 3, err: 5 };
  expect(upgradeAndGetTopics()).toEqual(['returnupdate', 'PowerRead']);
});

test('a reading that a test has set stays the same and can cause an alarm, until the test resets it', () => {
  const { device, getLastReport } = openSupply('Bench supply');
  // Position 9 is a reading and is held at 90.0 degrees, which exceeds the limit and causes alarm
  // 7. Position 19 is a setting, so the text goes straight into the registers.
  device.applyControl('registers', { 9: 900, 19: 'x' });
  vi.advanceTimersByTime(9000);
  expect([9, 15, 19].map(position => getLastReport().param[position])).toEqual([900, 7, 'x']);
  device.applyControl('registers', { 9: null });
  expect(getLastReport().param[9]).toBeLessThan(400);
});

test('the totals of an AC meter increase while its relay is on, and a charge goes through its stages', () => {
  const { device, sendCommand, getLastReport } = openSupply('Mains meter');
  const getIncreaseInAnHour = () => {
    const before = sendCommand('lock', 0).slice(5, 8) as number[];
    simulation.clock.advance(3_600_000);
    return (sendCommand('lock', 0).slice(5, 8) as number[]).map((total, i) => (total - before[i]!) / 1000);
  };
  // The second argument of `closeTo` is a number of digits, not a tolerance: 0.8 allows a
  // difference of about 0.08, and 1 allows 0.05.
  expect(getIncreaseInAnHour()).toEqual([expect.closeTo(0.93, 0.8), expect.closeTo(0.56, 1), expect.closeTo(1)]);
  // Here "close" stops the totals, so it means that the relay is off.
  sendCommand('relay', 'close');
  expect(getIncreaseInAnHour()).toEqual([0, 0, 0]);

  sendCommand('charge', 1);
  vi.advanceTimersByTime(31_000);
  expect([...new Set(getReports(device, 'PROWT').map(({ param }) => param[11]))]).toEqual([0, 1, 2, 3]);
  sendCommand('charge', 1);
  // Cancelling must also end the stages that are still to come: 31 seconds were enough to reach
  // stage 3 before, but now the value stays 0.
  sendCommand('charge', 0);
  vi.advanceTimersByTime(31_000);
  expect(getLastReport().param[11]).toBe(0);
});
