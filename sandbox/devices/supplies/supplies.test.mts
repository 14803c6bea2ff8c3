import { expect, test, vi } from 'vitest';

import type { VirtualDevice, Transport } from '../../types.mts';
import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const { find, reports, send } = simulation;

/** A supply of either generation, spoken to in its own dialect. */
function open(name: string) {
  const device = find(name);
  const classic = device.role === 'power supply';
  const getLastReport = () => reports(device, classic ? 'PowerRead' : 'PROWT').findLast(report => 'ERR' in report)!;
  const sendCommand = (method: string, param: unknown) => {
    const value = JSON.stringify(param);
    if (classic) send(device, 'PowerWrite', `{method: "${method}", param: ${value}, "time":1}`);
    else send(device, 'APPWT', `{"method":"${method}","param":${value},"add":null,"time":1}`);
    return getLastReport()?.param;
  };
  return { device, classic, getLastReport, sendCommand };
}

function listen(device: VirtualDevice, way: Transport) {
  const message: Record<string, unknown>[] = [];
  device.transportSenders[way] = text => message.push(JSON.parse(text) as Record<string, unknown>);
  return message;
}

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
  const { sendCommand, getLastReport } = open(name);
  const after = (ms: number) => {
    simulation.clock.advance(ms);
    vi.advanceTimersByTime(4500);
    return [0, 15, 16].map(position => getLastReport().param[position]);
  };
  if (minutes) sendCommand(limit, value);
  expect(after(Math.max(minutes - 2, 0) * 60_000).slice(1)).toEqual([0, 1]);
  sendCommand(limit, value);
  expect(after(4 * 60_000)).toEqual([0, code, 0]);
  sendCommand(limit, 0);
  expect(sendCommand('ONOFF', 1).slice(15, 17)).toEqual([0, 1]);
});

test.each(['Bench supply', 'Test rig supply', 'Anodising supply'])('%s stores groups and recalls them', name => {
  const { device, classic, sendCommand } = open(name);
  const write = (list: string) => {
    send(device, classic ? 'PowerGDWrite' : 'APPWT', `{"ground": 2,"param":[${list}]}`);
    send(device, classic ? 'PowerGDRead' : 'APPWT', '{"ground": 2}');
    return reports(device, classic ? 'PowerGDReturn' : 'PROWT')
      .filter(report => 'status' in report)
      .slice(-2);
  };
  const param = [600, 900, 1000, 1500, 1600, 1500, 2, 30, 7000, 8000, 70, 1, 60];
  expect(write(param.join())).toMatchObject([{ param, status: 1 }, { param }]);
  expect(write('1.5,NaN')).toMatchObject([{ param, status: 0 }, { param }]);
  const state = sendCommand('EXTRACT-M', 2);
  expect([...state.slice(12, 14), ...state.slice(21, 32)]).toEqual([600, 900, 2, ...param.slice(2, 12)]);
});

test('with a wrong rate or address the values stand still and commands are lost, until it is put right', () => {
  const classic = open('Battery charger');
  send(classic.device, 'wifimodulewrite', '{method: "rd", BaudRate: 9600,SlaveAdd:0}');
  expect(reports(classic.device, 'wifimodulereturn')).toMatchObject([{ BaudRate: 19200, SlaveAdd: 1, UTC: 27 }]);
  const second = open('Bench supply');
  expect(second.sendCommand('SlaveAdd', 7)[39]).toBe(7);

  for (const { sendCommand, getLastReport } of [classic, second]) {
    const before = sendCommand('V-SET', 500);
    vi.advanceTimersByTime(9000);
    expect(sendCommand('V-SET', 500)).toEqual(before);
    expect([before[12], getLastReport()['ERR']]).toEqual([1200, 5]);
  }

  send(classic.device, 'wifimodulewrite', '{method: "wr", BaudRate: 9600, SlaveAdd: 1}');
  second.sendCommand('SlaveAdd', 1);
  for (const { sendCommand, getLastReport } of [classic, second])
    expect([sendCommand('V-SET', 500)[12], getLastReport()['ERR']]).toEqual([500, 0]);
});

test('an array comes every second on the way that asked: on Bluetooth for the link, on the LAN while it is renewed', () => {
  const device = find('Bench supply');
  const [bluetooth, lan] = [listen(device, 'bluetooth'), listen(device, 'lan')];
  device.receive(`APPWT${device.mac}`, '{"method":"AutoRsp","param":1}', 'bluetooth');
  vi.advanceTimersByTime(20_500);
  expect([bluetooth.length, lan.length]).toEqual([21, 0]);
  expect(bluetooth.at(-1)).toMatchObject({ MAC: device.mac, method: 'pw_return', ERR: 0 });
  expect(reports(device, 'PROWT').length).toBeLessThan(7);
  device.resetTransport('bluetooth');

  const classic = find('Test rig supply');
  const datagrams = listen(classic, 'lan');
  // A greeting for each datagram, as the app sends to a device behind another address, must not speed it up.
  for (let i = 0; i < 50; i++) {
    classic.onLanHandshake();
    vi.advanceTimersByTime(100);
  }
  expect(datagrams).toHaveLength(6);
  vi.advanceTimersByTime(60_000);
  expect([datagrams.length, bluetooth.length]).toEqual([20, 21]);
});

test('display settings are told unasked and without a name, and what is out of range is not taken', () => {
  const { device, sendCommand } = open('Quiet supply');
  const settings = { power_bl: 2, power_sleep: 0, utc: 21, wechat: 1, city: ['上海', 'Shanghai'] };
  for (const [method, value] of Object.entries(settings)) sendCommand(method, value);
  sendCommand('utc', 37);
  const told = simulation.published.filter(({ topic, text }) => topic.endsWith(device.mac) && text.includes('front'));
  expect(told).toHaveLength(6);
  expect(told[5]!.text).toBe('{"method":"front","param":["上海",21,23.5,48,0,"Shanghai",1,0,0,2,0]}');
});

test('a charger keeps its records, stops below the cut-off current and starts below the threshold', () => {
  const { device, sendCommand, getLastReport } = open('Bench supply');
  const output = (bat: number[]) => {
    sendCommand('Wbat', bat);
    vi.advanceTimersByTime(9000);
    return getLastReport().param[16];
  };
  expect([output([2000, 0, 1100, 0]), output([1000, 1, 1100, 0])]).toEqual([1, 1]);
  expect([output([2000, 1, 1100, 0]), output([1000, 1, 1100, 1])]).toEqual([0, 1]);

  sendCommand('Wmppt', [85, 1]);
  const bluetooth = listen(device, 'bluetooth');
  for (const method of ['Rbat', 'Rmppt'])
    device.receive(`APPWT${device.mac}`, `{"method":"${method}","param":0,"time":1}`, 'bluetooth');
  vi.advanceTimersByTime(200);
  expect(bluetooth).toEqual([
    { method: 'bat', param: [1000, 1, 1100, 1] },
    { method: 'mppt', param: [85, 1] },
  ]);
});

test('a classic supply says nothing from "update" until it is back, or the upgrade has failed', () => {
  const { device } = open('Test rig supply');
  const upgrade = () => {
    send(device, 'ServerProducerToClient', `{"method":"update","codeurl":"${device.record.guJianDownLoadUrl}"}`);
    simulation.published = [];
    vi.advanceTimersByTime(15_000);
    const words = simulation.published.map(({ topic }) => topic.replace(device.mac, ''));
    return [...new Set(words.filter(topicName => ['PowerRead', 'returnupdate'].includes(topicName)))];
  };
  expect(upgrade()).toEqual(['returnupdate', 'PowerRead']);
  device.fail = { stage: 3, err: 5 };
  expect(upgrade()).toEqual(['returnupdate', 'PowerRead']);
});

test('a control holds a reading, which counts against the limits, until it lets go', () => {
  const { device, getLastReport } = open('Bench supply');
  device.applyControl('registers', { 9: 900, 19: 'x' });
  vi.advanceTimersByTime(9000);
  expect([9, 15, 19].map(position => getLastReport().param[position])).toEqual([900, 7, 'x']);
  device.applyControl('registers', { 9: null });
  expect(getLastReport().param[9]).toBeLessThan(400);
});

test("the meter's totals run while its relay is on, and a charge goes through its stages", () => {
  const { device, sendCommand, getLastReport } = open('Mains meter');
  const hour = () => {
    const before = sendCommand('lock', 0).slice(5, 8) as number[];
    simulation.clock.advance(3_600_000);
    return (sendCommand('lock', 0).slice(5, 8) as number[]).map((total, i) => (total - before[i]!) / 1000);
  };
  expect(hour()).toEqual([expect.closeTo(0.93, 0.8), expect.closeTo(0.56, 1), expect.closeTo(1)]);
  sendCommand('relay', 'close');
  expect(hour()).toEqual([0, 0, 0]);

  sendCommand('charge', 1);
  vi.advanceTimersByTime(31_000);
  expect([...new Set(reports(device, 'PROWT').map(({ param }) => param[11]))]).toEqual([0, 1, 2, 3]);
  sendCommand('charge', 1);
  sendCommand('charge', 0);
  vi.advanceTimersByTime(31_000);
  expect(getLastReport().param[11]).toBe(0);
});
