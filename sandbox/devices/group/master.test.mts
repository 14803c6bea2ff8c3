/*
 * Tests a simulated master that forwards commands to the power supplies on its bus, addressed by
 * number, and reports their readings as list rows. Most tests open the rack "Burn-in rack", send
 * messages on `APPWT` and read the newest matching report on `PROWT`. List columns are read by
 * position, so the numbers passed to `getColumn` follow the order of values in `createListRow`.
 * Periodic reports appear only when a test moves the fake timers ahead.
 */
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

function openMaster(name = 'Burn-in rack') {
  const device = simulation.findDevice(name);
  // Searches from the end, so a test sees the state after its latest command. The `!` hides a
  // missing report, so a method that was never reported fails at the first property access.
  const getLastReport = (method: string) =>
    simulation.getReports(device, 'PROWT').findLast(report => report['method'] === method)!;
  const send = (text: object) => simulation.send(device, 'APPWT', JSON.stringify(text));
  const sendCommand = (method: string, ...param: number[]) => send({ method, param });
  /** Returns the values at one position of all rows in the master's list. The keys are the addresses of the slaves. */
  const getColumn = (position: number) =>
    Object.fromEntries((getLastReport('devlist').param as number[][]).map(row => [row[0]!, row[position]]));
  // Requests the list once, so that `getColumn` has a report to read even before a test sends a
  // command.
  sendCommand('devlist', 0);
  return { device, getLastReport, send, sendCommand, getColumn };
}

test('a row of the list contains the readings in the units of the slave', () => {
  const { getLastReport, getColumn } = openMaster();
  // `toEqual` also rejects extra keys, so a supply that is connected but not listed must not
  // appear. Slave 5 is listed but offline, which makes its whole row 0 after the address.
  expect(getColumn(2)).toEqual({ 1: 1, 2: 1, 3: 1, 5: 0, 7: 1, 12: 2 });
  // Rows are sorted by address, so index 1 is slave 2.
  const [, resolution, , volts, amperes, watts] = getLastReport('devlist').param[1] as number[];
  expect([resolution, Math.round(volts! / 100), Math.round(amperes! / 100)]).toEqual([1, 48, 4]);
  // A precision of -1 accepts a difference below 5, so about 186 to 196 watts pass.
  expect(watts).toBeCloseTo(191, -1);
  expect([getColumn(10)[3], getColumn(8)[7]]).toEqual([1, 1]);
  expect(simulation.published.at(-1)!.text).not.toContain('MAC');
});

// `position` is the column to check. Address 255 reaches all listed slaves, but slave 5 still
// shows 0 because it is offline. The protection limit 2000 lies between the set voltages of slaves
// 1 (1200) and 2 (4800), so only slave 2 trips.
test.each([
  ['listsw', [7, 0], 7, { 1: 1, 2: 1, 3: 1, 5: 0, 7: 0, 12: 1 }],
  ['listcv', [255, 435], 16, { 1: 435, 2: 435, 3: 435, 5: 0, 7: 435, 12: 435 }],
  ['listcall', [1, 2], 16, { 1: 500, 2: 4800 }],
  ['S-OVP', [255, 2000], 6, { 1: 0, 2: 1 }],
  ['mppt-sw', [3, 1], 8, { 1: 0, 3: 3 }],
])('%s %j reaches the addressed slaves, and the master then reports the list', (method, param, position, expected) => {
  const { sendCommand, getColumn } = openMaster();
  sendCommand(method, ...param);
  expect(getColumn(position)).toMatchObject(expected);
});

test('addresses can be added, changed, chosen as home and deleted', () => {
  const { sendCommand, getColumn, getLastReport } = openMaster();
  // 0 and 248 lie outside the range 1 to 247 and are ignored. No supply responds at 9, so its row
  // holds zeros, whereas 20 belongs to a connected supply that wasn't listed yet.
  for (const address of [0, 248, 9, 20]) sendCommand('listadd', address);
  sendCommand('listhome', 7);
  // The home address follows the slave from 7 to 4. The next change, from 1 to 2, is refused
  // because 2 is already listed.
  sendCommand('listmodify', 7, 4);
  sendCommand('listmodify', 1, 2);
  sendCommand('listdel', 3);
  expect(getColumn(16)).toEqual({ 1: 1200, 2: 4800, 4: 2400, 5: 0, 9: 0, 12: 900, 20: 330 });
  expect(getLastReport('devlist')['home_addr']).toBe(4);
});

test('a data group can be written to one slave or to all', () => {
  const { send, getLastReport } = openMaster();
  const createGroup = (volts: number) => [volts, 500, 1000, 3000, 1000, 5000, 10, 30, 2000, 100000, 80, 1, 90];
  send({ method: 'gp_write', ground: 2, add: 255, param: createGroup(600) });
  // This must come after the write to all slaves, which would otherwise replace the group of slave
  // 7 as well.
  send({ method: 'gp_write', ground: 2, add: 7, param: createGroup(700) });
  const readGroup = (add: number) => {
    send({ method: 'gp_find', add, ground: 2 });
    return getLastReport('gp_return').param;
  };
  expect([readGroup(3), readGroup(7)]).toEqual([createGroup(600), createGroup(700)]);
});

test('only the slave with an open screen reports, the tile switches the home slave, and the display settings belong to the master', () => {
  const { send, getLastReport, getColumn } = openMaster();
  // Asking for slave 7 opens its screen. From then on, the periodic `pw_return` reports come from
  // this slave, whose address is at position 39.
  send({ method: 'find', add: 7 });
  send({ method: 'LOCK', param: 1, add: 7 });
  vi.advanceTimersByTime(9000);
  const reports = simulation
    .getReports(simulation.findDevice('Burn-in rack'), 'PROWT')
    .filter(report => report['method'] === 'pw_return');
  expect(new Set(reports.map(({ param }) => param[39]))).toEqual(new Set([7]));
  expect([reports.length > 3, getLastReport('pw_return').param[14]]).toEqual([true, 1]);

  // A null address means the home slave. Slave 1 is switched off and reports, although the screen
  // of slave 7 was open, and slave 7 stays on.
  send({ method: 'ONOFF', param: 0, add: null });
  expect([getLastReport('pw_return').param[39], getColumn(7)[1], getColumn(7)[7]]).toEqual([1, 0, 1]);
  // Address 2 is taken, so the first change is refused and the slave still answers at 7 for the
  // second one, which moves it to 9.
  for (const to of [2, 9]) send({ method: 'SlaveAdd', param: to, add: 7 });
  expect([getLastReport('pw_return').param[39], getColumn(16)]).toEqual([
    9,
    expect.objectContaining({ 2: 4800, 9: 2400 }),
  ]);
  send({ method: 'utc', param: 12, add: null });
  expect(getLastReport('front').param[1]).toBe(12);
});

test('a master that sends its list only on request reports its home slave, or the one with an open screen', () => {
  const { device, send, sendCommand } = openMaster();
  const takeReports = () => {
    vi.advanceTimersByTime(4000);
    const reports = simulation.getReports(device, 'PROWT').map(({ method, param }) => [method, param[39]]);
    // Emptying the log makes each call return only the reports of its own 4 seconds.
    simulation.published.length = 0;
    return reports;
  };
  device.applyControl('sendsListOnRequest', true);
  // Discards the reports from before the control took effect, including the list that `openMaster`
  // requested.
  takeReports();
  expect(takeReports()).toEqual([['pw_return', 1]]);
  sendCommand('listhome', 7);
  expect(takeReports()).toEqual([['pw_return', 7]]);
  send({ method: 'find', add: 2 });
  // Discards the reports from around the switch to slave 2, so that the next call sees only the
  // periodic ones.
  takeReports();
  expect(takeReports()).toEqual([['pw_return', 2]]);
  sendCommand('devlist', 0);
  // Requesting the list also returns the periodic reports to home slave 7. The list has only a few
  // rows, so its position 39 is `undefined`.
  expect(takeReports()).toEqual([
    ['devlist', undefined],
    ['pw_return', 7],
  ]);
});

test('after "AutoRsp", the master reports the list of a full bus every second over the same transport', () => {
  const { device } = openMaster();
  const rows: number[] = [];
  device.applyControl('slaves', 247);
  // Must be in place before `AutoRsp` arrives, because three reports fit into 2300 ms only if the
  // first comes almost at once. Any other message on this transport would add a different entry
  // and fail the test.
  device.transportSenders.lan = text => rows.push((JSON.parse(text) as { param: unknown[] }).param.length);
  device.receive(`APPWT${device.mac}`, '{"method":"AutoRsp","param":1,"add":255,"time":1}', 'lan');
  vi.advanceTimersByTime(2300);
  expect(rows).toEqual([247, 247, 247]);
});

test('a program of the master sets the same current on all slaves, although their units differ', () => {
  const { sendCommand, getColumn } = openMaster();
  sendCommand('AiStart', 0, 2);
  // Both values mean 1.5 A: slave 1 counts in thousandths of an ampere, slave 2 in hundredths.
  expect(getColumn(17)).toMatchObject({ 1: 1500, 2: 150 });
});
