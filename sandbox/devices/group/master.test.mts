import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

function open(name = 'Burn-in rack') {
  const device = simulation.find(name);
  const getLastReport = (method: string) =>
    simulation.reports(device, 'PROWT').findLast(report => report['method'] === method)!;
  const send = (text: object) => simulation.send(device, 'APPWT', JSON.stringify(text));
  const order = (method: string, ...param: number[]) => send({ method, param });
  /** One place of every row, by address. */
  const column = (position: number) =>
    Object.fromEntries((getLastReport('devlist').param as number[][]).map(row => [row[0]!, row[position]]));
  order('devlist', 0);
  return { device, getLastReport, send, order, column };
}

test('a row tells of its slave in that slave’s own units', () => {
  const { getLastReport, column } = open();
  expect(column(2)).toEqual({ 1: 1, 2: 1, 3: 1, 5: 0, 7: 1, 12: 2 });
  const [, resolution, , volts, amperes, watts] = getLastReport('devlist').param[1] as number[];
  expect([resolution, Math.round(volts! / 100), Math.round(amperes! / 100)]).toEqual([1, 48, 4]);
  expect(watts).toBeCloseTo(191, -1);
  expect([column(10)[3], column(8)[7]]).toEqual([1, 1]);
  expect(simulation.published.at(-1)!.text).not.toContain('MAC');
});

test.each([
  ['listsw', [7, 0], 7, { 1: 1, 2: 1, 3: 1, 5: 0, 7: 0, 12: 1 }],
  ['listcv', [255, 435], 16, { 1: 435, 2: 435, 3: 435, 5: 0, 7: 435, 12: 435 }],
  ['listcall', [1, 2], 16, { 1: 500, 2: 4800 }],
  ['S-OVP', [255, 2000], 6, { 1: 0, 2: 1 }],
  ['mppt-sw', [3, 1], 8, { 1: 0, 3: 3 }],
])('%s %j reaches the right slaves, and the list follows unasked', (method, param, position, expected) => {
  const { order, column } = open();
  order(method, ...param);
  expect(column(position)).toMatchObject(expected);
});

test('addresses are added, changed, shown at home and deleted', () => {
  const { order, column, getLastReport } = open();
  for (const address of [0, 248, 9, 20]) order('listadd', address);
  order('listhome', 7);
  order('listmodify', 7, 4);
  order('listmodify', 1, 2);
  order('listdel', 3);
  expect(column(16)).toEqual({ 1: 1200, 2: 4800, 4: 2400, 5: 0, 9: 0, 12: 900, 20: 330 });
  expect(getLastReport('devlist')['home_addr']).toBe(4);
});

test('a data group is written to one slave or to all', () => {
  const { send, getLastReport } = open();
  const group = (volts: number) => [volts, 500, 1000, 3000, 1000, 5000, 10, 30, 2000, 100000, 80, 1, 90];
  send({ method: 'gp_write', ground: 2, add: 255, param: group(600) });
  send({ method: 'gp_write', ground: 2, add: 7, param: group(700) });
  const read = (add: number) => (send({ method: 'gp_find', add, ground: 2 }), getLastReport('gp_return').param);
  expect([read(3), read(7)]).toEqual([group(600), group(700)]);
});

test('a slave’s own screen hears only that slave; the tile has the one at home; the settings are the master’s', () => {
  const { send, getLastReport, column } = open();
  send({ method: 'find', add: 7 });
  send({ method: 'LOCK', param: 1, add: 7 });
  vi.advanceTimersByTime(9000);
  const reports = simulation
    .reports(simulation.find('Burn-in rack'), 'PROWT')
    .filter(one => one['method'] === 'pw_return');
  expect(new Set(reports.map(({ param }) => param[39]))).toEqual(new Set([7]));
  expect([reports.length > 3, getLastReport('pw_return').param[14]]).toEqual([true, 1]);

  send({ method: 'ONOFF', param: 0, add: null });
  expect([getLastReport('pw_return').param[39], column(7)[1], column(7)[7]]).toEqual([1, 0, 1]);
  for (const to of [2, 9]) send({ method: 'SlaveAdd', param: to, add: 7 });
  expect([getLastReport('pw_return').param[39], column(16)]).toEqual([
    9,
    expect.objectContaining({ 2: 4800, 9: 2400 }),
  ]);
  send({ method: 'utc', param: 12, add: null });
  expect(getLastReport('front').param[1]).toBe(12);
});

test('after "AutoRsp" a full bus is listed every second on the way that asked', () => {
  const { device } = open();
  const rows: number[] = [];
  device.applyControl('slaves', 247);
  device.transportSenders.lan = text => rows.push((JSON.parse(text) as { param: unknown[] }).param.length);
  device.receive(`APPWT${device.mac}`, '{"method":"AutoRsp","param":1,"add":255,"time":1}', 'lan');
  vi.advanceTimersByTime(2300);
  expect(rows).toEqual([247, 247, 247]);
});

test('its programs give every slave the same amperes, whatever its steps', () => {
  const { order, column } = open();
  order('AiStart', 0, 2);
  expect(column(17)).toMatchObject({ 1: 1500, 2: 150 });
});
