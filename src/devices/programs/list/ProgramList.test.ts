import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { toasted } from '../../../testing/desk';
import {
  cardOf,
  editorAbove,
  listOf,
  mac,
  ok,
  old,
  open,
  pairs,
  query,
  reply,
  samples,
  save,
  say,
  steps,
  testPrograms,
  timer,
  today,
  todayEnd,
  written,
} from '../../../testing/programs';
import { kinds } from '../kinds/kinds';
import { ProgramList } from './ProgramList';
import { thermostat } from '../sides';

testPrograms();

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
    expect(list.isOn(list.list[0]!)).toBe(false);
    list.remove(list.list[0]!);
    expect(alerts[0]!.message).toBe('1.TIME\nAre you sure to delete it');
    ok();
    steps();
    for (const _ of ['its own', "somebody else's"]) {
      reply('wTimeCtl', 4, 1, 7);
      reply('dTimeList', 4, 1, 7);
    }
    expect(steps()).toEqual([samples.timers.read, samples.timers.read]);
  });

  test('a switch stands against the answer to the tap before it, and goes back when the device turns out to have missed it', () => {
    const list = listOf('timers', [timer(1)]);
    const isOn = () => list.isOn(list.list[0]!);
    const answer = (status: number) => (say([[4], timer(1).with(2, status)]), isOn());
    list.toggle(list.list[0]!);
    reply('wTimeCtl', 4, 1, 0);
    list.toggle(list.list[0]!);
    expect([answer(0), isOn()]).toEqual([true, true]);
    steps();
    vi.advanceTimersByTime(3000);
    expect([steps().at(-1), isOn()]).toEqual([samples.timers.read, false]);

    // Once every tap has its answer, a refused one too, the next list counts.
    list.toggle(list.list[0]!);
    for (const code of [0, 7]) reply('wTimeCtl', 4, 1, code);
    expect(answer(0)).toBe(false);
  });

  test('shows what its editor has stored before the device lists it, and takes no tap on what is being deleted', () => {
    const list = listOf('timers', [timer(1), timer(2)]);
    const [first, second] = list.list;
    list.edit(first!);
    const editor = editorAbove(list);
    editor.change({ action: 0 });
    save(editor, timer(1), timer(2));
    reply('wTimeCtl', 4, 1, 0);
    vi.advanceTimersByTime(100);
    expect(editor.place.closed).toBe(1);
    editor.end();
    list.toggle(list.list[0]!);
    expect(written()).toEqual([1, 4, 0, 0, today, 0]);

    list.remove(second!);
    ok();
    steps();
    list.toggle(second!);
    expect([steps(), list.isOn(second!)]).toEqual([[], undefined]);
    vi.advanceTimersByTime(3000);
    expect([steps().at(-1), list.isOn(second!)]).toEqual([samples.timers.read, true]);
  });

  test('a switch that is tapped right after an early "back" takes along what was just saved', () => {
    const list = listOf('timers', [timer(1)]);
    list.edit(list.list[0]!);
    const editor = editorAbove(list);
    editor.change({ action: 0 });
    editor.save();
    editor.end();
    // The answer to the editor's question.
    say([[4], timer(1)]);
    steps();
    list.toggle(list.list[0]!);
    expect(written()).toEqual([1, 4, 0, 0, today, 0]);
    // The device has missed it all.
    vi.advanceTimersByTime(3000);
    steps();
    say([[4], timer(1)]);
    expect([list.list[0]!.action, list.isOn(list.list[0]!)]).toEqual([1, true]);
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
