import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { takeToast } from '../../../testing/mocks';
import {
  cardText,
  openEditorFromList,
  openList,
  mac,
  confirmAlert,
  winterTime,
  openProgramScreen,
  programCounts,
  query,
  sendReply,
  samples,
  save,
  sendReport,
  takeProgramCalls,
  setUpProgramTests,
  timer,
  summerTime,
  summerEnd,
  takeWrittenRecord,
} from '../../../testing/programs';
import { kinds } from '../kinds/kinds';
import { ProgramList } from './ProgramList';
import { thermostat } from '../deviceFamily';

setUpProgramTests();

describe('a list', () => {
  test('sorts by time of day, and keeps its order over replies and deletes', () => {
    const list = openList('timers', [timer(1, summerTime), timer(2, winterTime), timer(3, summerEnd)]);
    const sort = () => list.params.navigateSortPress!();
    sort();
    expect([list.ids(), list.params.sort, takeToast()]).toEqual([[3, 1, 2], 2, undefined]);
    sendReply('dTimeList', 5, 1, 0);
    sendReply('dTimeList', 4, 2, 0);
    sendReport([[5, 0, 'C']]);
    expect(list.ids()).toEqual([3, 1]);
    sort();
    expect(list.ids()).toEqual([1, 3]);
    expect(takeProgramCalls()).toEqual([]);
    openList('curves', []).params.navigateSortPress!();
    expect(takeToast()).toBe('Switch to sorting by time');
  });

  test('adds under no number that is in use, and not before the device has listed them', () => {
    const list = openProgramScreen(ProgramList, kinds.loopTimers);
    list.add();
    expect(list.navigation.openedRoutes).toEqual([]);
    const loop = (id: number) => [id, ...samples.loopTimers.row.slice(1)];
    sendReport([[5], loop(1), loop(3)]);
    list.add();
    sendReport([[5], [1, 5, 'short'], loop(2)]);
    list.add();
    sendReply('wTimeCircle', 5, 3, 0);
    list.add();
    expect(list.navigation.openedRoutes.map(([, params]) => params)).toMatchObject([
      { index: 2, item: { customName: 'Loop Timer2' } },
      { index: 3 },
      { index: 4 },
    ]);
  });

  test('reads itself once more after the answer to its own switch or delete, whatever the code', () => {
    const list = openList('timers', [timer(1)]);
    list.toggle(list.list[0]!);
    expect(list.isOn(list.list[0]!)).toBe(false);
    list.remove(list.list[0]!);
    expect(alerts[0]!.message).toBe('1.TIME\nAre you sure to delete it');
    confirmAlert();
    takeProgramCalls();
    for (const _ of ['its own', "somebody else's"]) {
      sendReply('wTimeCtl', 4, 1, 7);
      sendReply('dTimeList', 4, 1, 7);
    }
    expect(takeProgramCalls()).toEqual([samples.timers.read, samples.timers.read]);
  });

  test('a switch stands against the answer to the tap before it, and goes back when the device turns out to have missed it', () => {
    const list = openList('timers', [timer(1)]);
    const isOn = () => list.isOn(list.list[0]!);
    const answer = (status: number) => (sendReport([[4], timer(1).with(2, status)]), isOn());
    list.toggle(list.list[0]!);
    sendReply('wTimeCtl', 4, 1, 0);
    list.toggle(list.list[0]!);
    expect([answer(0), isOn()]).toEqual([true, true]);
    takeProgramCalls();
    vi.advanceTimersByTime(3000);
    expect([takeProgramCalls().at(-1), isOn()]).toEqual([samples.timers.read, false]);

    // Once every tap has its answer, a refused one too, the next list counts.
    list.toggle(list.list[0]!);
    for (const code of [0, 7]) sendReply('wTimeCtl', 4, 1, code);
    expect(answer(0)).toBe(false);
  });

  test('shows what its editor has stored before the device lists it, and takes no tap on what is being deleted', () => {
    const list = openList('timers', [timer(1), timer(2)]);
    const [first, second] = list.list;
    list.edit(first!);
    const editor = openEditorFromList(list);
    editor.change({ action: 0 });
    save(editor, timer(1), timer(2));
    sendReply('wTimeCtl', 4, 1, 0);
    vi.advanceTimersByTime(100);
    expect(editor.navigation.closeCount).toBe(1);
    editor.unmount();
    list.toggle(list.list[0]!);
    expect(takeWrittenRecord()).toEqual([1, 4, 0, 0, summerTime, 0]);

    list.remove(second!);
    confirmAlert();
    takeProgramCalls();
    list.toggle(second!);
    expect([takeProgramCalls(), list.isOn(second!)]).toEqual([[], undefined]);
    vi.advanceTimersByTime(3000);
    expect([takeProgramCalls().at(-1), list.isOn(second!)]).toEqual([samples.timers.read, true]);
  });

  test('a switch that is tapped right after an early "back" takes along what was just saved', () => {
    const list = openList('timers', [timer(1)]);
    list.edit(list.list[0]!);
    const editor = openEditorFromList(list);
    editor.change({ action: 0 });
    editor.save();
    editor.unmount();
    // The answer to the editor's question.
    sendReport([[4], timer(1)]);
    takeProgramCalls();
    list.toggle(list.list[0]!);
    expect(takeWrittenRecord()).toEqual([1, 4, 0, 0, summerTime, 0]);
    // The device has missed it all.
    vi.advanceTimersByTime(3000);
    takeProgramCalls();
    sendReport([[4], timer(1)]);
    expect([list.list[0]!.action, list.isOn(list.list[0]!)]).toEqual([1, true]);
  });

  test("a regulator's sequences are read once after any stored write, and correct the count that they were given", () => {
    const list = openList('thermostatSequences', [samples.thermostatSequences.row], {
      count: { current: 1, total: 10 },
    });
    list.toggle(list.list[0]!);
    takeProgramCalls();
    sendReply('wListScan', 0, 3, 0);
    expect(takeProgramCalls()).toEqual([query('rAiList', [0]), query('rAiTotal')]);
    sendReply('rAiTotal', ...programCounts(6));
    sendReply('rAiTotal', [1, 10]);
    list.openActions();
    expect(list.navigation.openedRoutes).toEqual([
      [thermostat.actionTableRoute, { macAddress: mac, fixNumber: 1000, unit: 'C', count: { current: 6, total: 20 } }],
    ]);
  });

  test('of curves times out only when the device is silent, and follows its unit', () => {
    const { row } = samples.curves;
    const list = openList('curves', [row]);
    list.execute(list.list[0]!);
    confirmAlert();
    sendReply('AiStatus', 1, 'Rise', 0, 2, 0);
    vi.advanceTimersByTime(10_000);
    expect(takeToast()).toBeUndefined();
    list.toggle(list.list[0]!);
    sendReport([[1, 2, 'F'], row, [...row.slice(0, 13), [[60, 'much', 60]]]]);
    vi.advanceTimersByTime(10_000);
    expect([takeToast(), list.units.unitSymbol]).toEqual(['Operation timeout', '℃']);
    sendReport([[1, 1, '%'], row]);
    expect(cardText(list)).toContain('Back Humi:2.0%');
  });

  test('starts no program of a regulator that is off, but a loop timer', () => {
    for (const name of ['thermostatSequences', 'curves', 'loopTimers'] as const) {
      const list = openList(name, [samples[name].row], { isOFF: true });
      list.execute(list.list[0]!);
      expect([takeToast(), alerts[0]?.message]).toEqual(
        name === 'loopTimers' ? [undefined, 'Execute?'] : ['Cannot execute when the product is off.', undefined],
      );
    }
  });

  test('shows what can be read of bad rows, and saves no gap', () => {
    const row = ['1', 0, '1', '2', 77, String(winterTime), null, '20', {}, 4];
    const list = openList('powerSequences', [null, 'text', [2, 0, 1], [3, 0, 1, 0, 'x', 1e99, 1, 1, 1, 1], row]);
    for (const said of [[], [null], { method: 'dAiList' }, { method: 'constructor', param: [] }]) sendReport(said);
    expect(list.ids()).toEqual([1]);
    expect(cardText(list)).toBe(
      '1.77|Execution time:07:05|Repeat:MON|Cycles:-- Times|Interval:20 second|Action:-- ~ 4',
    );
    list.edit(list.list[0]!);
    openEditorFromList(list).save();
    expect([takeProgramCalls(), takeToast()]).toEqual([[], 'Cannot be empty']);
  });
});
