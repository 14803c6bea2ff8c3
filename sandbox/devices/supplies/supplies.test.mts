import { expect, test, vi } from 'vitest';

import type { VirtualDevice, Way } from '../../types.mts';
import { testDevices } from '../testDevices.mts';

const desk = testDevices();
const { find, reports, tell } = desk;

/** A supply of either generation, spoken to in its own dialect. */
function open(name: string) {
  const device = find(name);
  const classic = device.role === 'power supply';
  const last = () => reports(device, classic ? 'PowerRead' : 'PROWT').findLast(report => 'ERR' in report)!;
  const send = (method: string, param: unknown) => {
    const value = JSON.stringify(param);
    if (classic) tell(device, 'PowerWrite', `{method: "${method}", param: ${value}, "time":1}`);
    else tell(device, 'APPWT', `{"method":"${method}","param":${value},"add":null,"time":1}`);
    return last()?.param;
  };
  return { device, classic, last, send };
}

function listen(device: VirtualDevice, way: Way) {
  const heard: Record<string, unknown>[] = [];
  device.direct[way] = text => heard.push(JSON.parse(text) as Record<string, unknown>);
  return heard;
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
  const { send, last } = open(name);
  const after = (ms: number) => {
    desk.clock.moveAhead(ms);
    vi.advanceTimersByTime(4500);
    return [0, 15, 16].map(place => last().param[place]);
  };
  if (minutes) send(limit, value);
  expect(after(Math.max(minutes - 2, 0) * 60_000).slice(1)).toEqual([0, 1]);
  send(limit, value);
  expect(after(4 * 60_000)).toEqual([0, code, 0]);
  send(limit, 0);
  expect(send('ONOFF', 1).slice(15, 17)).toEqual([0, 1]);
});

test.each(['Bench supply', 'Test rig supply', 'Anodising supply'])('%s stores groups and recalls them', name => {
  const { device, classic, send } = open(name);
  const write = (list: string) => {
    tell(device, classic ? 'PowerGDWrite' : 'APPWT', `{"ground": 2,"param":[${list}]}`);
    tell(device, classic ? 'PowerGDRead' : 'APPWT', '{"ground": 2}');
    return reports(device, classic ? 'PowerGDReturn' : 'PROWT')
      .filter(report => 'status' in report)
      .slice(-2);
  };
  const param = [600, 900, 1000, 1500, 1600, 1500, 2, 30, 7000, 8000, 70, 1, 60];
  expect(write(param.join())).toMatchObject([{ param, status: 1 }, { param }]);
  expect(write('1.5,NaN')).toMatchObject([{ param, status: 0 }, { param }]);
  const state = send('EXTRACT-M', 2);
  expect([...state.slice(12, 14), ...state.slice(21, 32)]).toEqual([600, 900, 2, ...param.slice(2, 12)]);
});

test('with a wrong rate or address the values stand still and commands are lost, until it is put right', () => {
  const classic = open('Battery charger');
  tell(classic.device, 'wifimodulewrite', '{method: "rd", BaudRate: 9600,SlaveAdd:0}');
  expect(reports(classic.device, 'wifimodulereturn')).toMatchObject([{ BaudRate: 19200, SlaveAdd: 1, UTC: 27 }]);
  const second = open('Bench supply');
  expect(second.send('SlaveAdd', 7)[39]).toBe(7);

  for (const { send, last } of [classic, second]) {
    const before = send('V-SET', 500);
    vi.advanceTimersByTime(9000);
    expect(send('V-SET', 500)).toEqual(before);
    expect([before[12], last()['ERR']]).toEqual([1200, 5]);
  }

  tell(classic.device, 'wifimodulewrite', '{method: "wr", BaudRate: 9600, SlaveAdd: 1}');
  second.send('SlaveAdd', 1);
  for (const { send, last } of [classic, second]) expect([send('V-SET', 500)[12], last()['ERR']]).toEqual([500, 0]);
});

test('an array comes every second on the way that asked: on Bluetooth for the link, on the LAN while it is renewed', () => {
  const device = find('Bench supply');
  const [bluetooth, lan] = [listen(device, 'bluetooth'), listen(device, 'lan')];
  device.hear(`APPWT${device.mac}`, '{"method":"AutoRsp","param":1}', 'bluetooth');
  vi.advanceTimersByTime(20_500);
  expect([bluetooth.length, lan.length]).toEqual([21, 0]);
  expect(bluetooth.at(-1)).toMatchObject({ MAC: device.mac, method: 'pw_return', ERR: 0 });
  expect(reports(device, 'PROWT').length).toBeLessThan(7);
  device.forget('bluetooth');

  const classic = find('Test rig supply');
  const datagrams = listen(classic, 'lan');
  // A greeting for each datagram, as the app sends to a device behind another address, must not speed it up.
  for (let i = 0; i < 50; i++) {
    classic.greet();
    vi.advanceTimersByTime(100);
  }
  expect(datagrams).toHaveLength(6);
  vi.advanceTimersByTime(60_000);
  expect([datagrams.length, bluetooth.length]).toEqual([20, 21]);
});

test('display settings are told unasked and without a name, and what is out of range is not taken', () => {
  const { device, send } = open('Quiet supply');
  const settings = { power_bl: 2, power_sleep: 0, utc: 21, wechat: 1, city: ['上海', 'Shanghai'] };
  for (const [method, value] of Object.entries(settings)) send(method, value);
  send('utc', 37);
  const told = desk.said.filter(({ topic, text }) => topic.endsWith(device.mac) && text.includes('front'));
  expect(told).toHaveLength(6);
  expect(told[5]!.text).toBe('{"method":"front","param":["上海",21,23.5,48,0,"Shanghai",1,0,0,2,0]}');
});

test('a charger keeps its records, stops below the cut-off current and starts below the threshold', () => {
  const { device, send, last } = open('Bench supply');
  const output = (bat: number[]) => {
    send('Wbat', bat);
    vi.advanceTimersByTime(9000);
    return last().param[16];
  };
  expect([output([2000, 0, 1100, 0]), output([1000, 1, 1100, 0])]).toEqual([1, 1]);
  expect([output([2000, 1, 1100, 0]), output([1000, 1, 1100, 1])]).toEqual([0, 1]);

  send('Wmppt', [85, 1]);
  const bluetooth = listen(device, 'bluetooth');
  for (const method of ['Rbat', 'Rmppt'])
    device.hear(`APPWT${device.mac}`, `{"method":"${method}","param":0,"time":1}`, 'bluetooth');
  vi.advanceTimersByTime(200);
  expect(bluetooth).toEqual([
    { method: 'bat', param: [1000, 1, 1100, 1] },
    { method: 'mppt', param: [85, 1] },
  ]);
});

test('a classic supply says nothing from "update" until it is back, or the upgrade has failed', () => {
  const { device } = open('Test rig supply');
  const upgrade = () => {
    tell(device, 'ServerProducerToClient', `{"method":"update","codeurl":"${device.record.guJianDownLoadUrl}"}`);
    desk.said = [];
    vi.advanceTimersByTime(15_000);
    const words = desk.said.map(({ topic }) => topic.replace(device.mac, ''));
    return [...new Set(words.filter(word => ['PowerRead', 'returnupdate'].includes(word)))];
  };
  expect(upgrade()).toEqual(['returnupdate', 'PowerRead']);
  device.fail = { stage: 3, err: 5 };
  expect(upgrade()).toEqual(['returnupdate', 'PowerRead']);
});

test('a control holds a reading, which counts against the limits, until it lets go', () => {
  const { device, last } = open('Bench supply');
  device.control('registers', { 9: 900, 19: 'x' });
  vi.advanceTimersByTime(9000);
  expect([9, 15, 19].map(place => last().param[place])).toEqual([900, 7, 'x']);
  device.control('registers', { 9: null });
  expect(last().param[9]).toBeLessThan(400);
});

test("the meter's totals run while its relay is on, and a charge goes through its stages", () => {
  const { device, send, last } = open('Mains meter');
  const hour = () => {
    const before = send('lock', 0).slice(5, 8) as number[];
    desk.clock.moveAhead(3_600_000);
    return (send('lock', 0).slice(5, 8) as number[]).map((total, i) => (total - before[i]!) / 1000);
  };
  expect(hour()).toEqual([expect.closeTo(0.93, 0.8), expect.closeTo(0.56, 1), expect.closeTo(1)]);
  send('relay', 'close');
  expect(hour()).toEqual([0, 0, 0]);

  send('charge', 1);
  vi.advanceTimersByTime(31_000);
  expect([...new Set(reports(device, 'PROWT').map(({ param }) => param[11]))]).toEqual([0, 1, 2, 3]);
  send('charge', 1);
  send('charge', 0);
  vi.advanceTimersByTime(31_000);
  expect(last().param[11]).toBe(0);
});
