/*
 * Drives simulated devices through the same JSON messages that an app sends and checks what they
 * publish in return. `openDevice` ties a device and, if given, one channel to helpers that send a
 * command and search the published reports. `send` moves the fake timers on a little so that the
 * reply can arrive, while `passSeconds` lets stored programs become due and run on. Many expected
 * numbers come from the programs that the devices have from the beginning, so a change to those
 * samples also changes results here.
 */
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const passSeconds = (seconds: number) => simulation.clock.advance(seconds * 1000);
/**
 * Start times are whole Unix seconds, so the result can lie up to a second before the exact
 * moment. Waiting the same number of seconds is therefore enough to reach it.
 */
const getTimeAfter = (seconds: number) => Math.floor(simulation.clock.now() / 1000) + seconds;

function openDevice(name: string, channel = '') {
  const device = simulation.findDevice(name);
  const getReports = () =>
    simulation.published
      .filter(({ topic }) => topic === `PROWT${device.mac}${channel}`)
      .map(({ text }) => JSON.parse(text) as { method?: string; param: unknown[]; ai?: unknown[]; lop?: unknown[] });
  // Without a method, this finds the last report that has none, such as a program list, which is a
  // bare array.
  const getLastReport = (method?: string) => getReports().findLast(report => report.method === method)!;
  // Returns the parameters of the latest report with the same method. If the command gets no such
  // reply, this is an older report or `undefined`.
  const send = (method: string, param?: unknown) => {
    device.receive(`APPWT${device.mac}${channel}`, JSON.stringify({ method, param, time: 1 }));
    vi.advanceTimersByTime(200);
    return getLastReport(method)?.param;
  };
  // Types 4 and 5 are timers and loop timers, which have a list command of their own. The first
  // row of the result is a header with type, count and unit, so programs begin at index 1.
  const getList = (type: number) => {
    send(type < 4 ? 'rAiList' : 'rTimeList', [type]);
    return getLastReport() as unknown as unknown[][];
  };
  /** Returns the voltage and current settings of a power supply, and whether its output is on. */
  const getOutput = () => [12, 13, 16].map(position => getLastReport('pw_return').param[position]);
  return { device, getLastReport, send, getList, getOutput };
}

test('a program replaces the one with the same number, and only the action table renumbers its rows after a deletion', () => {
  const { send, getList } = openDevice('LED tester');
  const createSequence = (id: number, name: string) => [id, 0, 0, 0, name, 1, 1, 0, 1, 2];
  expect(send('wListScan', createSequence(5, 'a "b" \\ 三'))).toEqual([0, 5, 0]);
  expect(send('wListScan', createSequence(2, 'new'))).toEqual([0, 2, 0]);
  expect(send('dAiList', [0, 1])).toEqual([0, 1, 0]);
  expect(getList(0)).toEqual([[0, 2, ''], createSequence(2, 'new'), createSequence(5, 'a "b" \\ 三')]);

  // The table starts with four rows of 330, 500, 900 and 1200. Without the second, the rows for
  // 900 and 1200 move up to numbers 2 and 3.
  send('dAiList', [3, 2]);
  expect(
    getList(3)
      .slice(1)
      .map(row => [row[0], row[2]]),
  ).toEqual([
    [1, 330],
    [2, 900],
    [3, 1200],
  ]);
  expect(send('rAiTotal')).toEqual([
    [2, 10],
    [1, 10],
    [1, 20],
    [3, 20],
  ]);
});

test('a refused command gets an error code and changes nothing', () => {
  const { device, send, getList } = openDevice('Propagator');
  // Fills the list to its maximum of 20. Ids that are already taken are replaced, so number 21 is
  // the first to be refused as one too many.
  for (let id = 1; id <= 20; id++) send('wTimeCtl', [id, 4, 0, 0, 1, 1]);
  const before = getList(4);
  expect(send('wTimeCtl', [21, 4, 0, 0, 1, 1])).toEqual([4, 21, 2]);
  expect(send('wTimeCtl', [1, 4, 1, 0, null, 1])).toEqual([4, 1, 3]);
  expect(send('dTimeList', [4, 21])).toEqual([4, 21, 1]);
  device.applyControl('refuseProgram', 7);
  expect(send('dTimeList', [4, 1])).toEqual([4, 1, 7]);
  expect(getList(4)).toEqual(before);
  // The requested error code applies to one command only, so the same deletion now succeeds.
  expect(send('dTimeList', [4, 1])).toEqual([4, 1, 0]);
});

test('the reply to a query over Bluetooth is only sent over Bluetooth, and contains no MAC', () => {
  const { device, getLastReport } = openDevice('LED tester');
  const texts: string[] = [];
  device.transportSenders.bluetooth = text => texts.push(text);
  device.receive(`APPWT${device.mac}`, '{"method":"AiStatus","time":1}', 'bluetooth');
  vi.advanceTimersByTime(200);
  expect(texts).toEqual(['{"method":"AiStatus","param":[0,"",0,0,0]}']);
  expect(getLastReport('AiStatus')).toBeUndefined();
});

test('a sequence runs row by row with pauses between its runs, and can be paused and stopped', () => {
  const { send, getLastReport, getOutput } = openDevice('LED tester');
  send('AiStart', [0, 2]);
  expect([getOutput(), getLastReport('AiStatus').param]).toEqual([
    [900, 1500, 1],
    [1, '上电冲击', 2, 3, 0],
  ]);
  passSeconds(30);
  expect(getOutput()).toEqual([1200, 2000, 1]);

  send('AiPause', [1]);
  passSeconds(600);
  expect([getOutput(), getLastReport('AiStatus').param[4]]).toEqual([[1200, 2000, 1], 1]);
  send('AiPause', [0]);
  // The pause kept the full 60 seconds of the second row. After 61 seconds the first run is over,
  // and the state is 2, the 5-second break before the next run, with two runs left.
  passSeconds(61);
  expect([getOutput()[2], getLastReport('AiStatus').param]).toEqual([0, [2, '上电冲击', 2, 2, 0]]);
  passSeconds(5);
  expect(getOutput()).toEqual([900, 1500, 1]);

  send('AiStop', [1]);
  passSeconds(600);
  expect([getOutput(), getLastReport('AiStatus').param[0]]).toEqual([[900, 1500, 0], 0]);
});

test('a scan with falling current starts at its time and ends with its last value, and a one-time program is then disabled', () => {
  const { send, getList, getOutput } = openDevice('Bench supply');
  send('wVAScan', [1, 1, 1, 0, 'down', getTimeAfter(100), 1, 0, 1, 1000, 250, 500, 10, 500]);
  // Stops 5 seconds before the start, so that each later sample falls in the middle of a 10-second
  // step. The current goes from 1000 to 500; another 500 less would pass the end value, so the
  // last step is 250.
  passSeconds(95);
  const seen = [1, 2, 3, 4].map(() => {
    passSeconds(10);
    return getOutput();
  });
  expect(seen).toEqual([
    [500, 1000, 1],
    [500, 500, 1],
    [500, 250, 1],
    [500, 250, 0],
  ]);
  expect(getList(1)[1]![2]).toBe(0);
});

test('an interval applies its values until after midnight, but only starts on its weekday', () => {
  // This is a Monday at noon. The interval lasts from 23:00 to 02:00, and the samples are taken on
  // Tuesday at 0:00, Wednesday at 0:00 and Wednesday at 3:00. The first shows that Monday's 23:00
  // was skipped.
  vi.setSystemTime(new Date(2026, 5, 1, 12));
  const { send, getOutput } = openDevice('Bench supply');
  const tuesdayBit = 4;
  send('ONOFF', 0);
  send('wTRange', [1, 2, 1, tuesdayBit, getTimeAfter(11 * 3600), getTimeAfter(14 * 3600), 1, 700, 900]);
  const seen = [12, 24, 3].map(hours => {
    passSeconds(hours * 3600);
    return getOutput();
  });
  expect(seen).toEqual([
    [1200, 2000, 0],
    [700, 900, 1],
    [700, 900, 0],
  ]);
});

test('a curve changes the thresholds of a regulator until the mode changes', () => {
  const { send, getLastReport } = openDevice('Propagator');
  send('wCurveScan', [
    1,
    1,
    0,
    0,
    'up',
    1,
    1,
    0,
    0,
    40,
    1.5,
    50,
    0,
    [
      [60, 0.1, 90],
      [30, -2, 60],
    ],
  ]);
  send('AiStart', [1, 1]);
  expect(getLastReport('tm_return').param.slice(0, 2)).toEqual([1, 2]);
  // The samples are taken 0, 60, 90 and 120 seconds after the start. Positions 4 and 5 hold the
  // start and stop thresholds, which stay 1.5 apart.
  const seen = [0, 60, 30, 30].map(seconds => {
    passSeconds(seconds);
    return getLastReport('tm_return').ai!.slice(4, 6);
  });
  expect(seen).toEqual([
    [38.5, 40],
    [38.6, 40.1],
    [38.7, 40.2],
    [36.7, 38.2],
  ]);
  // Leaving smart mode stops the player. The status is then `undefined`, which JSON leaves out of
  // the report.
  send('oprate', 0);
  expect(getLastReport('tm_return').ai).toBeUndefined();
});

test('a timer switches the relay, and a loop timer switches it on and off and reports the remaining time', () => {
  const { send, getLastReport } = openDevice('Propagator');
  send('wTimeCtl', [1, 4, 1, 127, getTimeAfter(60), 1]);
  passSeconds(60);
  expect(getLastReport('tm_return').param[0]).toBe(1);

  send('wTimeCircle', [1, 5, 0, 0, 'fan', 1, 2, 0, 10, 1, 20]);
  send('CircleStart', [1]);
  // One run is 10 seconds off and 20 seconds on. The samples fall at about 4, 14, 34, 44 and 64
  // seconds, and both runs are over after 60.
  const seen = [4, 10, 20, 10, 20].map(seconds => {
    passSeconds(seconds);
    send('find');
    return [getLastReport('tm_return').param[0], getLastReport('tm_return').lop];
  });
  // A precision of -0.5 accepts a difference below 10^0.5 / 2, about 1.6 seconds. This leaves room
  // for the 200 ms that each `send` adds.
  const expectAbout = (seconds: number) => expect.closeTo(seconds, -0.5) as number;
  expect(seen).toEqual([
    [0, ['fan', expectAbout(6), 2]],
    [1, ['fan', expectAbout(16), 2]],
    [0, ['fan', expectAbout(6), 1]],
    [1, ['fan', expectAbout(16), 1]],
    [0, undefined],
  ]);
});

test('each channel stores its own programs, and the overview shows how many there are and which ones run', () => {
  const controller = openDevice('Climate cabinets');
  const thirdChannel = openDevice('Climate cabinets', '_3');
  const getPrograms = () =>
    (controller.getLastReport('front').param as Record<'ai' | 'lop', unknown[][]>[][]).map(card => card[18]!);
  thirdChannel.send('dAiList', [0, 1]);
  expect(thirdChannel.getList(0)[0]).toEqual([0, 1, '%']);
  expect(getPrograms().map(({ ai }) => ai[0]![0])).toEqual([
    [2, 10],
    [2, 10],
    [1, 10],
  ]);
  expect(getPrograms().map(({ ai, lop }) => [ai[1]![1], lop[1]![0]])).toEqual([
    ['Day and night', undefined],
    [undefined, 'Airing'],
    [undefined, undefined],
  ]);

  // On the topic without a channel suffix, the first parameter selects the channel, counted from
  // 0, and the command's own value follows.
  controller.send('AiPause', [0, 1]);
  expect(getPrograms()[0]!.ai[1]![6]).toBe(1);
  controller.send('AiStop', [0, 1]);
  controller.send('CircleStop', [1, 1]);
  expect(getPrograms().flatMap(({ ai, lop }) => [...ai[1]!, ...lop[1]!])).toEqual([]);
});
