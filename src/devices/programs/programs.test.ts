import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import type { Place, Screen } from '../../navigation/Screen';
import { alerts, answerAlert } from '../../shell/alerts';
import { globals } from '../../shell/globals';
import { speak } from '../../shell/i18n';
import { mqttInit } from '../../shell/links/mqtt';
import { brokerSteps, testBroker, testPlace, toasted } from '../../testing/desk';
import { linkedRadio, statusOf, timeless } from '../../testing/supply';
import { ActionTable, tables } from './actions/ActionTable';
import { ProgramEditor } from './editor/ProgramEditor';
import { AIScreen, tiles } from './home/AIScreen';
import { type KindName, kinds } from './kinds/kinds';
import type { NumberSlot } from './kinds/program';
import { ProgramList } from './list/ProgramList';
import type { Entry } from './numbers/Entry';
import { power, thermostat } from './sides';

const mac = 'AA:BB_2';
const seconds = (local: string) => new Date(local).getTime() / 1000;
/** The same times of day, in winter and on the summer day of the tests. */
const [old, today] = [seconds('2024-01-15T07:05:09'), seconds('2024-07-01T07:05:09')];
const [oldEnd, todayEnd] = [seconds('2024-01-15T06:30'), seconds('2024-07-01T06:30')];

let broker: ReturnType<typeof testBroker>;
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-07-01T12:00') });
  speak('en');
  globals.startedAt = old;
  broker = testBroker();
});

function open<S extends Screen, Row>(Class: new (place: Place<never>, row: Row) => S, row: Row, params?: object) {
  const place = testPlace({ macAddress: mac, fixNumber: 1000, unit: 'C', count: { current: 4, total: 20 }, ...params });
  const screen = new Class(place as never, row) as S & { place: typeof place };
  screen.begin();
  onTestFinished(() => screen.end());
  return screen;
}
const say = (said: unknown) => broker.say(`PROWT${mac}`, JSON.stringify(said));
const reply = (method: string, ...param: unknown[]) => say({ method, param });
const steps = () => brokerSteps(mac).map(timeless);
const subscribed = '+PROWT 0';
const member = (param?: unknown[]) => (param ? `,"param":${JSON.stringify(param)}` : '');
const command = (method: string, param?: unknown[]) => `APPWT 1 {"method":"${method}"${member(param)},"time":T}`;
const query = (method: string, param?: unknown[]) =>
  `APPWT 0 {"method":"${method}"${member(param)},"MAC":"${mac}","time":T}`;
const find = 'APPWT 1 {"method":"find","param":"","time":T}';
const ok = () => answerAlert(alerts[0]!.buttons.at(-1));
const pairs = (actions: number) => [
  [1, 10],
  [2, 10],
  [0, 20],
  [actions, 20],
];

function listOf(name: KindName, rows: unknown[], params?: object) {
  const list = open(ProgramList, kinds[name], params);
  const opening = steps();
  say([[kinds[name].type, rows.length, 'C'], ...rows]);
  return Object.assign(list, { opening, ids: () => list.list.map(({ id }) => id) });
}

/** The editor that the list has just opened. */
function editorAbove(list: ReturnType<typeof listOf>) {
  const [route, params] = list.place.opened.pop()!;
  expect(route).toBe(list.kind.editor);
  const editor = open(ProgramEditor, list.kind, params);
  expect(steps()).toEqual([subscribed]);
  return editor;
}

function editorOf(name: KindName, params?: object, row: unknown[] = samples[name].row) {
  const list = listOf(name, [row], params);
  list.edit(list.list[0]!);
  list.end();
  steps();
  return editorAbove(list);
}

function cardOf(list: ProgramList) {
  const { title, lines, foot = [] } = list.kind.card(list.list[0]!, list.measures);
  return [title, ...[...lines.flat(), foot].map(phrase => [phrase].flat().join(':'))].filter(Boolean).join('|');
}

const formOf = (editor: ProgramEditor) =>
  (Object.keys(editor.kind.fields(editor.state.program, editor.measures)) as NumberSlot[])
    .map(slot => `${editor.field(slot).label}:${editor.entry(slot).text}${editor.field(slot).unit ?? ''}`)
    .join('|');

/** The record that Save or the tick has just sent. */
const written = () => brokerSteps(mac).map(step => (JSON.parse(step.slice(8)) as { param: unknown[] }).param)[0];

const segments = [
  [123, 0.5, 8130],
  [100, -1, 100],
];
const closing = [find, query('rAiTotal', [1])];
// prettier-ignore
const samples = {
  powerSequences: {
    write: 'wListScan', row: [3, 0, 0, 65, 'a "b" \\ 中', old, 2.7, 20, 1, 4],
    card: '3.a "b" \\ 中|Execution time:07:05|Repeat:SUN、SAT|Cycles:2.7 Times|Interval:20 second|Action:1 ~ 4',
    form: 'Cycles:2.7|Interval:20|Start:1|End :4',
    switched: [3, 0, 1, 65, 'a "b" \\ 中', today, 2, 20, 1, 4], saved: [3, 0, 1, 65, 'a "b" \\ 中', old, 2, 20, 1, 4],
    fresh: [2, 0, 1, 0, '自定义名字', old, 2, 20, 0, 0],
    read: command('rAiList', [0]), deleted: [command('dAiList', [0, 3]), command('rAiTotal')],
    executed: [command('AiStart', [0, 3]), command('AiStatus')], closing: [],
  },
  scans: {
    write: 'wVAScan', row: [3, 1, 0, 127, 'LED', old, 2, 20, 1, 1250, 115, 50, 5, 1999],
    card: '3.LED|Execution time:07:05|Repeat:每日|Cycles:2 Times|Interval:20 second|Action:Cur Scan|Start:1.250A|End :0.115A|Every 0005s,Current  reduce 0.050A',
    form: 'Cycles:2|Interval:20|Voltage:19.99V|Start A:1.250A|End A:0.115A|Step A:0.050A|Output Time:5s',
    switched: [3, 1, 1, 127, 'LED', today, 2, 20, 1, 1250, 115, 50, 5, 1999], saved: [3, 1, 1, 127, 'LED', old, 2, 20, 1, 1250, 115, 50, 5, 1999],
    fresh: [2, 1, 1, 0, '自定义名字', old, 2, 20, 0, 1, 1, 1, 1, 1],
    read: command('rAiList', [1]), deleted: [command('dAiList', [1, 3]), command('rAiTotal')],
    executed: [command('AiStart', [1, 3]), command('AiStatus')], closing: [],
  },
  powerIntervals: {
    write: 'wTRange', row: [3, 2, 0, 162, old, oldEnd, 1, 1200, 1500],
    card: 'Repeat:周一、周五|Start time:07:05|End  Time:06:30|Constant Voltage:12V|Constant Current:1.5A',
    form: 'Constant Voltage:12.00|Constant Current:1.500',
    switched: [3, 2, 1, 162, old, oldEnd, 1, 1200, 1500], saved: [3, 2, 1, 34, old, oldEnd, 1, 1200, 1500],
    fresh: [2, 2, 1, 0, old, old, 1, 1, 1],
    read: command('rAiList', [2]), deleted: [command('dAiList', [2, 3]), command('rAiTotal')], executed: [], closing: [],
  },
  thermostatSequences: {
    write: 'wListScan', row: [3, 0, 0, 255, 'Night', old, 2, 100, 1, 4],
    card: '3.Night|Execution time:07:05|Repeat:Everyday|Cycles:2 Times|Interval:1 min|Action:1 ~ 4',
    form: 'Cycles:2|Interval:1.666|Start:1|End :4',
    switched: [3, 0, 1, 127, 'Night', today, 2, 100, 1, 4], saved: [3, 0, 1, 127, 'Night', today, 2, 100, 1, 4],
    fresh: [2, 0, 1, 0, 'List Temp2', today, 2, 60, 0, 0],
    read: query('rAiList', [0]), deleted: [command('dAiList', [0, 3]), query('rAiTotal')],
    executed: [command('AiStart', [0, 3])], closing,
  },
  curves: {
    write: 'wCurveScan', row: [3, 1, 0, 0, 'Rise', old, 2, 90, 1, 25.56, 2, 30.56, 1, segments],
    card: '3.Rise|Execution time:07:05|Repeat:once|Cycles:2 Times|Interval:1.5 Minute|Action:COLD|Set Temp:25.6℃|Back Temp:2.0℃|Warn Val:30.6℃',
    form: 'Cycles:2|Interval:1.5|Set Temp:25.6℃|Back Temp:2.0℃|Warn Val:30.5℃',
    switched: [3, 1, 1, 0, 'Rise', today, 2, 90, 1, 25.56, 2, 30.56, 1, segments], saved: [3, 1, 1, 0, 'Rise', today, 2, 90, 1, 25.6, 2, 30.5, 1, segments],
    fresh: [2, 1, 1, 0, 'Curve Temp2', today, 2, 60, 0, 10, 10, 10, 1, [[60, 1, 60]]],
    read: query('rAiList', [1]), deleted: [command('dAiList', [1, 3]), query('rAiTotal', [1])],
    executed: [command('AiStart', [1, 3]), query('AiStatus')], closing,
  },
  thermostatIntervals: {
    write: 'wTRange', row: [3, 2, 0, 1, old, oldEnd, 1, 25, -3.05],
    card: 'Interval Control3|Repeat:周日|Start time:07:05|End  Time:06:30|start temp:25.0℃|End Temp:-3.1℃',
    form: 'start temp:25.0℃|End Temp:-3.1℃',
    switched: [3, 2, 1, 1, old, oldEnd, 1, 25, -3.05], saved: [3, 2, 1, 1, today, todayEnd, 1, 25, -3.1],
    fresh: [2, 2, 1, 0, today, today, 1, 1, 1],
    read: query('rAiList', [2]), deleted: [command('dAiList', [2, 3]), query('rAiTotal')], executed: [], closing,
  },
  timers: {
    write: 'wTimeCtl', row: [3, 4, 0, 34, old, 1],
    card: '3.TIME|Execution time:07:05:09|Repeat:周一、周五|Action:Open', form: '',
    switched: [3, 4, 1, 34, today, 1], saved: [3, 4, 1, 34, today, 1], fresh: [2, 4, 1, 0, today, 0],
    read: query('rTimeList', [4]), deleted: [command('dTimeList', [4, 3]), query('rTimeTotal', [1])],
    executed: [], closing: [find, query('rTimeTotal', [0])],
  },
  loopTimers: {
    write: 'wTimeCircle', row: [3, 5, 0, 0, 'Air', old, 7, 0, 120, 1, 300],
    card: '3.Air|Execution time:07:05:09|Cycles:7 Times|Repeat:once|Close120second,Open300second,Cycle7Times',
    form: 'Cycles:7|Execution at the beginning:120second|随后执行:300秒',
    switched: [3, 5, 1, 0, 'Air', today, 7, 0, 120, 1, 300], saved: [3, 5, 1, 0, 'Air', today, 7, 0, 120, 1, 300],
    fresh: [2, 5, 1, 0, 'Loop Timer2', today, 2, 1, 10, 0, 20],
    read: query('rTimeList', [5]), deleted: [command('dTimeList', [5, 3]), query('rTimeTotal', [0])],
    executed: [command('CircleStart', [3]), query('AiStatus')], closing: [find, query('rTimeTotal', [0])],
  },
} satisfies Record<KindName, object>;

test.each(Object.keys(samples) as KindName[])('%s: record in, card and form shown, every text out', name => {
  const sample = samples[name];
  const isPower = kinds[name].side === power;
  const list = listOf(name, [sample.row]);
  const program = list.list[0]!;
  expect(list.opening).toEqual([
    subscribed,
    sample.read,
    ...(name === 'thermostatSequences' ? [query('rAiTotal')] : []),
  ]);
  expect(cardOf(list)).toBe(sample.card);

  list.add();
  const adding = editorAbove(list);
  adding.curve?.add();
  adding.save();
  expect(steps()).toEqual([command(sample.write, sample.fresh)]);
  adding.end();

  list.toggle(program);
  expect(steps()).toEqual([command(sample.write, sample.switched)]);
  list.remove(program);
  ok();
  expect(steps()).toEqual(sample.deleted);
  list.execute(program);
  if (alerts.length) ok();
  expect(steps()).toEqual(sample.executed);
  expect(list.place.closed).toBe(isPower && sample.executed.length ? 1 : 0);

  list.edit(program);
  const editor = editorAbove(list);
  list.end();
  expect(steps()).toEqual(sample.closing);
  expect(formOf(editor)).toBe(sample.form);
  editor.save();
  expect(steps()).toEqual([command(sample.write, sample.saved)]);
  reply(sample.write, kinds[name].type, 3, 0);
  vi.advanceTimersByTime(100);
  expect(steps()).toEqual([sample.read, ...(isPower ? [command('rAiTotal')] : [])]);
  expect(editor.place.closed).toBe(1);
});

const timer = (id: number, time = old) => [id, 4, 1, 0, time, 1];

describe('a list', () => {
  test('sorts by time of day, and keeps its order over replies and deletes', () => {
    const list = listOf('timers', [timer(1, today), timer(2, old), timer(3, todayEnd)]);
    const sort = () => list.params.navigateSortPress!();
    sort();
    expect([list.ids(), list.params.sort, toasted()]).toEqual([[3, 1, 2], 2, undefined]);
    reply('dTimeList', 5, 1, 0);
    reply('dTimeList', 4, 2, 0);
    say([[5, 0, 'C']]);
    expect(list.ids()).toEqual([3, 1]);
    sort();
    expect(list.ids()).toEqual([1, 3]);
    expect(steps()).toEqual([]);
    listOf('curves', []).params.navigateSortPress!();
    expect(toasted()).toBe('Switch to sorting by time');
  });

  test('adds under no number that is in use, and not before the device has listed them', () => {
    const list = open(ProgramList, kinds.loopTimers);
    list.add();
    expect(list.place.opened).toEqual([]);
    const loop = (id: number) => [id, ...samples.loopTimers.row.slice(1)];
    say([[5], loop(1), loop(3)]);
    list.add();
    say([[5], [1, 5, 'short'], loop(2)]);
    list.add();
    reply('wTimeCircle', 5, 3, 0);
    list.add();
    expect(list.place.opened.map(([, params]) => params)).toMatchObject([
      { index: 2, item: { customName: 'Loop Timer2' } },
      { index: 3 },
      { index: 4 },
    ]);
  });

  test('reads itself once more after the answer to its own switch or delete, whatever the code', () => {
    const list = listOf('timers', [timer(1)]);
    list.toggle(list.list[0]!);
    expect(list.list[0]!.status).toBe(0);
    list.remove(list.list[0]!);
    ok();
    steps();
    for (const _ of ['its own', "somebody else's"]) {
      reply('wTimeCtl', 4, 1, 7);
      reply('dTimeList', 4, 1, 7);
    }
    expect(steps()).toEqual([samples.timers.read, samples.timers.read]);
  });

  test("a regulator's sequences are read once after any stored write, and correct the count that they were given", () => {
    const list = listOf('thermostatSequences', [samples.thermostatSequences.row], { count: { current: 1, total: 10 } });
    list.toggle(list.list[0]!);
    steps();
    reply('wListScan', 0, 3, 0);
    expect(steps()).toEqual([query('rAiList', [0]), query('rAiTotal')]);
    reply('rAiTotal', ...pairs(6));
    reply('rAiTotal', [1, 10]);
    list.openActions();
    expect(list.place.opened).toEqual([
      [thermostat.actionTable, { macAddress: mac, fixNumber: 1000, unit: 'C', count: { current: 6, total: 20 } }],
    ]);
  });

  test('of curves times out only when the device is silent, and follows its unit', () => {
    const { row } = samples.curves;
    const list = listOf('curves', [row]);
    list.execute(list.list[0]!);
    ok();
    reply('AiStatus', 1, 'Rise', 0, 2, 0);
    vi.advanceTimersByTime(10_000);
    expect(toasted()).toBeUndefined();
    list.toggle(list.list[0]!);
    say([[1, 2, 'F'], row, [...row.slice(0, 13), [[60, 'much', 60]]]]);
    vi.advanceTimersByTime(10_000);
    expect([toasted(), list.measures.mark]).toEqual(['Operation timeout', '℃']);
    say([[1, 1, '%'], row]);
    expect(cardOf(list)).toContain('Back Humi:2.0%');
  });

  test('starts no program of a regulator that is off, but a loop timer', () => {
    for (const name of ['thermostatSequences', 'curves', 'loopTimers'] as const) {
      const list = listOf(name, [samples[name].row], { isOFF: true });
      list.execute(list.list[0]!);
      expect([toasted(), alerts[0]?.message]).toEqual(
        name === 'loopTimers' ? [undefined, 'Execute?'] : ['Cannot execute when the product is off.', undefined],
      );
    }
  });

  test('shows what can be read of bad rows, and saves no gap', () => {
    const row = ['1', 0, '1', '2', 77, String(old), null, '20', {}, 4];
    const list = listOf('powerSequences', [null, 'text', [2, 0, 1], [3, 0, 1, 0, 'x', 1e99, 1, 1, 1, 1], row]);
    for (const said of [[], [null], { method: 'dAiList' }, { method: 'constructor', param: [] }]) say(said);
    expect(list.ids()).toEqual([1]);
    expect(cardOf(list)).toBe('1.77|Execution time:07:05|Repeat:MON|Cycles:-- Times|Interval:20 second|Action:-- ~ 4');
    list.edit(list.list[0]!);
    editorAbove(list).save();
    expect([steps(), toasted()]).toEqual([[], 'Cannot be empty']);
  });
});

test('screens opened during an outage read their device when it is over; a switch that was dropped has not moved', async () => {
  const list = listOf('timers', [timer(1)]);
  Object.assign(broker, { up: false, reachable: false });
  list.toggle(list.list[0]!);
  open(AIScreen, power);
  open(ProgramList, kinds.thermostatSequences);
  open(ActionTable, tables.thermostat);
  await vi.advanceTimersByTimeAsync(1000);
  broker.reachable = true;
  mqttInit();
  await vi.advanceTimersByTimeAsync(0);
  // prettier-ignore
  expect(steps()).toEqual([
    subscribed, command('rAiTotal'), command('AiStatus'),
    subscribed, query('rAiList', [0]), query('rAiTotal'),
    query('rAiList', [3]), subscribed,
  ]);
  expect(list.list[0]!.status).toBe(1);
});

test("over Bluetooth a supply's home asks twice, and a list hears its bare reply", async () => {
  const radio = linkedRadio();
  const home = open(AIScreen, power, { connType: 2 });
  home.openList(tiles[2]!);
  const list = open(ProgramList, kinds.scans, home.place.opened[0]![1]);
  await vi.advanceTimersByTimeAsync(0);
  const asked = [command('rAiTotal'), command('AiStatus')];
  expect(radio.written.map(([, text]) => `APPWT 1 ${timeless(text)}`)).toEqual([
    ...asked,
    ...asked,
    samples.scans.read,
  ]);
  expect(steps()).toEqual([subscribed, subscribed]);
  radio.say('id', JSON.stringify([[1, 1, ''], samples.scans.row]));
  expect(list.list).toHaveLength(1);
});

test('the home follows counts and state, and pauses and stops', () => {
  const home = open(AIScreen, thermostat);
  expect(steps()).toEqual([subscribed, query('rAiTotal'), query('AiStatus')]);
  expect(home.state.counts).toEqual({});
  reply('rAiTotal', ...pairs(6));
  reply('rAiTotal', ['3', '10'], 'none');
  expect(Object.values(home.state.counts).map(({ current }) => current)).toEqual([3, 2, 0, 6]);
  reply('AiStatus', 2, 'A name of some length', 0, 5, 1);
  say({ method: 'AiStatus', param: 0 });
  expect(home.state.running).toEqual({ status: 2, name: 'A name of some length', loopsLeft: '5', paused: true });
  home.pause(false);
  home.pause(true);
  home.stop();
  expect(steps()).toEqual([command('AiPause', [0]), command('AiPause', [1]), command('AiStop', [1])]);
  reply('AiStatus', 0, 'Over', 0, 0, 0);
  expect(home.state.running).toBeUndefined();
});

test('above a supply that has not reported, currents are unknown and unsaved until it does', async () => {
  let report!: (status: unknown[]) => void;
  const firstStatus = new Promise(resolve => (report = resolve));
  const home = open(AIScreen, power, { firstStatus });
  home.openList(tiles[3]!);
  const list = listOf('powerIntervals', [samples.powerIntervals.row], home.place.opened[0]![1]);
  list.edit(list.list[0]!);
  const editor = editorAbove(list);
  editor.editing.type(editor.entry('current'), '1');
  editor.save();
  expect([steps(), toasted(), editor.entry('current').text]).toEqual([[], 'Operation failed', '--']);
  expect(cardOf(list)).toMatch(/:--A$/);

  report(statusOf(24_577));
  await vi.advanceTimersByTimeAsync(0);
  expect(cardOf(list)).toMatch(/:15A$/);
  editor.editing.type(editor.entry('current'), '1.5');
  editor.save();
  expect(written()!.at(-1)).toBe(150);
  home.openList(tiles[1]!);
  expect(home.place.opened[1]![1]).toMatchObject({ fixNumber: 100 });
});

describe('an editor', () => {
  // prettier-ignore
  test.each<[KindName, NumberSlot, typed: string, left: string, sent: number | undefined]>([
    ['powerSequences', 'loopInterval', '3.7', '3.7', 3],
    ['powerSequences', 'loopInterval', '0', '0', 0],
    ['powerSequences', 'loopInterval', '-1', '20', 20],
    ['powerSequences', 'loopInterval', '', '20', 20],
    ['powerSequences', 'loopInterval', '1x', '20', 20],
    ['powerSequences', 'startIndex', '5', '1', 1],
    ['powerSequences', 'endIndex', '0', '0', 0],
    ['thermostatSequences', 'loopCount', '0', '2', 2],
    ['thermostatSequences', 'loopInterval', '2.05', '2.05', 123],
    ['thermostatSequences', 'loopInterval', '', '', 0],
    ['thermostatSequences', 'loopInterval', 'abc', '1.666', 100],
    ['scans', 'loopCount', '', '', undefined],
    ['scans', 'scanValue', '-0.579', '0.57', 57],
    ['scans', 'scanValue', '', '0.00', 0],
    ['scans', 'scanValue', '1.2.3', '1.2.3', 120],
    ['scans', 'scanValue', '.', '.', undefined],
    ['scans', 'startScan', '1.9999', '1.999', 1999],
    ['scans', 'scanTime', '12.5', '12', 12],
    ['powerIntervals', 'voltage', 'a1b.2.34', '1.20', 120],
    ['powerIntervals', 'voltage', '', '12.00', 1200],
    ['thermostatIntervals', 'current', '25.57', '25.5', 25.5],
    ['thermostatIntervals', 'current', '', '0.0', 0],
    ['thermostatIntervals', 'voltage', 'abc', '25', 25],
    ['curves', 'startScan', '-5', '-5.0', -5],
    ['curves', 'startScan', '1.26x', '1.26x', 1.3],
    ['curves', 'endScan', '-2.09', '2.0', 2],
    ['curves', 'warningVal', 'abc', 'abc', undefined],
    ['loopTimers', 'loopCount', '0.5', '7', 7],
    ['loopTimers', 'startTime', '2.7s', '2.7s', 2],
    ['loopTimers', 'endTime', '', '300', 300],
  ])('of %s, saved while %s holds "%s", shows "%s" and sends %s', (name, slot, typed, left, sent) => {
    const editor = editorOf(name);
    editor.editing.type(editor.entry(slot), typed);
    editor.save();
    expect([editor.entry(slot).text, written()?.[4 + kinds[name].slots.indexOf(slot)]]).toEqual([left, sent]);
    expect(toasted()).toBe(sent === undefined ? 'Cannot be empty' : undefined);
  });

  test('bounds the range by the action rows that it last heard of, and not while it knows of none', () => {
    const editor = editorOf('thermostatSequences', { count: undefined });
    const end = editor.entry('endIndex');
    const enter = (text: string) => {
      editor.editing.type(end, text);
      editor.editing.leave(end);
      return [end.text, toasted()];
    };
    expect(enter('15')).toEqual(['15', undefined]);
    reply('rAiTotal', ...pairs(6));
    expect(enter('7')).toEqual(['4', expect.stringContaining('cannot exceed')]);
    expect(enter('6')).toEqual(['6', undefined]);
  });

  test('waits for the reply to its own write, and stays after a refusal', () => {
    const editor = editorOf('timers');
    reply('wTimeCtl', 4, 1, 0);
    editor.save();
    editor.save();
    vi.advanceTimersByTime(60_000);
    reply('wTimeCtl', 4, 3, 7);
    vi.advanceTimersByTime(100);
    reply('wTimeCtl', 4, 3, 0);
    vi.advanceTimersByTime(1000);
    expect([alerts.map(({ message }) => message), editor.place.closed]).toEqual([['edit error, code : 7'], 0]);
    editor.save();
    editor.end();
    expect(vi.getTimerCount()).toBe(0);
  });

  test("keeps a scan's numbers as they read when its type changes", () => {
    const editor = editorOf('scans');
    editor.choose('scanType', 0, ['scanValue', 'startScan', 'endScan', 'scanStep']);
    expect(formOf(editor)).toContain('Current:19.990A|Start V:1.25V|End V:0.12V|Step V:0.05V');
    editor.save();
    expect(written()!.slice(8)).toEqual([0, 125, 12, 5, 5, 19_990]);
  });

  test("checks a curve's segments, five at most", () => {
    const editor = editorOf('curves');
    const curve = editor.curve!;
    const saved = () => (editor.save(), written()?.[13] ?? toasted());
    for (const segment of curve.state.segments) curve.remove(segment);
    expect(saved()).toBe('please add one curve at least');
    curve.add();
    const segment = curve.state.segments[0]!;
    editor.editing.type(segment.period, '135');
    expect(saved()).toBe('The step time must be less than the working duration');
    segment.typeHours('1');
    segment.typeMinutes('75');
    expect([segment.hours, segment.minutes]).toEqual([2, '15']);
    editor.editing.type(segment.change, 'abc');
    expect(saved()).toEqual([[8100, 0, 8100]]);
    editor.editing.type(segment.period, 'abc');
    expect(saved()).toBe('Cannot be empty');
    for (let n = 0; n < 6; n++) curve.add();
    expect(curve.state.segments).toHaveLength(5);
  });
});

describe('the action table', () => {
  const textsOf = ({ actions }: ActionTable) => actions.map(({ cells }) => cells.map(({ text }) => text).join(' '));
  const isCovered = ({ busy }: ActionTable) => busy.state.kaiGuanZheZhao;
  const fill = (table: ActionTable, cells: readonly Entry[], ...texts: string[]) =>
    texts.forEach((text, n) => table.editing.type(cells[n]!, text));

  test('of a supply stores the ticked row alone, adds one row at a time and closes up after a delete', () => {
    const table = open(ActionTable, tables.power, { fixNumber: 100 });
    expect(steps()).toEqual([subscribed, command('rAiList', [3])]);
    table.addNewAction();
    say([[0], samples.powerSequences.row]);
    expect([table.actions, isCovered(table)]).toEqual([[], true]);
    say([[3], [1, 3, 115, 150, 20], 'text', [3, 3, 1]]);
    table.addNewAction();
    table.addNewAction();
    expect(textsOf(table)).toEqual(['1.15 1.50 20', '  ']);

    const [first, added] = [table.actions[0]!, table.actions[1]!];
    fill(table, first.cells, '9');
    fill(table, added.cells, '12.345', '');
    table.store(added);
    expect([steps(), toasted(), table.state.ticked]).toEqual([[], 'Cannot be empty', added.key]);
    table.editing.type(added.cells[2]!, '12.');
    table.store(added);
    table.editing.leave(added.cells[2]!);
    expect([steps(), table.state.ticked, isCovered(table)]).toEqual([
      [command('wListAction', [2, 3, 1234, 0, 12])],
      undefined,
      true,
    ]);
    reply('wListAction', 3, 2, 7);
    expect([toasted(), table.canAdd, isCovered(table)]).toEqual(['error code:7', false, false]);
    reply('wListAction', 3, 2, 0);
    expect([steps(), table.canAdd, isCovered(table)]).toEqual([[command('rAiTotal')], true, false]);

    table.remove(first);
    ok();
    reply('dAiList', 0, 2, 0);
    expect(isCovered(table)).toBe(true);
    reply('dAiList', 3, 1, 0);
    table.end();
    expect([steps(), textsOf(table)]).toEqual([[command('dAiList', [3, 1]), command('rAiTotal')], ['12.34 0.00 12']]);
  });

  test('of a regulator works in tenths and whole minutes, holds twenty rows, and gives up after ten seconds', () => {
    const table = open(ActionTable, tables.thermostat, { unit: '%' });
    steps();
    say([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect([table.columns[0]!.label, textsOf(table)[0], table.showsAdd]).toEqual([
      'Start Hum(%)',
      '25.5 -3.0 2',
      false,
    ]);
    vi.advanceTimersByTime(9000);
    fill(table, table.actions[1]!.cells, '-5.55');
    table.store(table.actions[1]!);
    expect(steps()).toEqual([command('wListAction', [2, 3, -5.5, -3, 120])]);
    vi.advanceTimersByTime(9999);
    expect(isCovered(table)).toBe(true);
    vi.advanceTimersByTime(1);
    expect([isCovered(table), toasted()]).toEqual([false, 'Operation timeout']);
    // The row, or the answer, may have been lost on the way.
    expect(steps()).toEqual([query('rAiList', [3]), '+PROWT 0']);
    reply('wListAction', 3, 2, 0);
    table.end();
    expect(steps()).toEqual([query('rAiTotal')]);
  });
});
