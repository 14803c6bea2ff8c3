import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { takeToast, discardBrokerCalls } from '../../../testing/mocks';
import {
  cardText,
  openEditorFromList,
  openProgramList,
  mac,
  confirmAlert,
  winterTime,
  openProgramScreen,
  programCounts,
  queryAsCommand,
  queryText,
  sendReply,
  samples,
  saveProgram,
  sendReport,
  takeProgramCalls,
  setUpProgramTests,
  timerRow,
  summerTime,
  summerEnd,
  takeWrittenRecord,
} from '../../../testing/programs';
import { kinds } from '../kinds/kinds';
import { ProgramList } from './ProgramList';
import { regulatorFamily } from '../deviceFamily';

setUpProgramTests();

describe('a list', () => {
  test('sorts by time of day, and stays sorted when a program is deleted', () => {
    const list = openProgramList('timers', [timerRow(1, summerTime), timerRow(2, winterTime), timerRow(3, summerEnd)]);
    const toggleSorting = () => list.params.navigateSortPress!();
    toggleSorting();
    expect([list.ids(), list.params.sort, takeToast()]).toEqual([[3, 1, 2], 2, undefined]);
    sendReply('dTimeList', 5, 1, 0);
    sendReply('dTimeList', 4, 2, 0);
    sendReport([[5, 0, 'C']]);
    expect(list.ids()).toEqual([3, 1]);
    toggleSorting();
    expect(list.ids()).toEqual([1, 3]);
    expect(takeProgramCalls()).toEqual([]);
    openProgramList('curves', []).params.navigateSortPress!();
    expect(takeToast()).toBe('Switch to sorting by time');
  });

  test('gives a new program an unused id, and adds none before the device has sent its list', () => {
    const list = openProgramScreen(ProgramList, kinds.loopTimers);
    list.addProgram();
    expect(list.navigation.openedRoutes).toEqual([]);
    const loopRow = (id: number) => [id, ...samples.loopTimers.row.slice(1)];
    sendReport([[5], loopRow(1), loopRow(3)]);
    list.addProgram();
    sendReport([[5], [1, 5, 'short'], loopRow(2)]);
    list.addProgram();
    sendReply('wTimeCircle', 5, 3, 0);
    list.addProgram();
    expect(list.navigation.openedRoutes.map(([, params]) => params)).toMatchObject([
      { index: 2, item: { customName: 'Loop Timer2' } },
      { index: 3 },
      { index: 4 },
    ]);
  });

  test('reloads once after the reply to each of its own commands, even if the device refuses it', () => {
    const list = openProgramList('timers', [timerRow(1)]);
    list.toggleProgram(list.programs[0]!);
    expect(list.isOn(list.programs[0]!)).toBe(false);
    list.removeProgram(list.programs[0]!);
    expect(alerts[0]!.message).toBe('1.TIME\nAre you sure to delete it');
    confirmAlert();
    discardBrokerCalls();
    for (const _ of ['its own', "another phone's"]) {
      sendReply('wTimeCtl', 4, 1, 7);
      sendReply('dTimeList', 4, 1, 7);
    }
    expect(takeProgramCalls()).toEqual([samples.timers.read, samples.timers.read]);
  });

  test('a switch ignores the reply to an earlier tap, and is rolled back if the last command was lost', () => {
    const list = openProgramList('timers', [timerRow(1)]);
    const isOn = () => list.isOn(list.programs[0]!);
    const reportStatus = (status: number) => {
      sendReport([[4], timerRow(1).with(2, status)]);
      return isOn();
    };
    list.toggleProgram(list.programs[0]!);
    sendReply('wTimeCtl', 4, 1, 0);
    list.toggleProgram(list.programs[0]!);
    expect([reportStatus(0), isOn()]).toEqual([true, true]);
    discardBrokerCalls();
    vi.advanceTimersByTime(3000);
    expect([takeProgramCalls().at(-1), isOn()]).toEqual([samples.timers.read, false]);

    // When the device has replied to every tap, even with an error, the switch follows the next list.
    list.toggleProgram(list.programs[0]!);
    for (const code of [0, 7]) sendReply('wTimeCtl', 4, 1, code);
    expect(reportStatus(0)).toBe(false);
  });

  test('shows a saved program before the device lists it, and ignores taps on a program that is being deleted', () => {
    const list = openProgramList('timers', [timerRow(1), timerRow(2)]);
    const [first, second] = list.programs;
    list.openEditor(first!);
    const editor = openEditorFromList(list);
    editor.updateProgram({ action: 0 });
    saveProgram(editor, timerRow(1), timerRow(2));
    sendReply('wTimeCtl', 4, 1, 0);
    vi.advanceTimersByTime(100);
    expect(editor.navigation.closeCount).toBe(1);
    editor.unmount();
    list.toggleProgram(list.programs[0]!);
    expect(takeWrittenRecord()).toEqual([1, 4, 0, 0, summerTime, 0]);

    list.removeProgram(second!);
    confirmAlert();
    discardBrokerCalls();
    list.toggleProgram(second!);
    expect([takeProgramCalls(), list.isOn(second!)]).toEqual([[], undefined]);
    vi.advanceTimersByTime(3000);
    expect([takeProgramCalls().at(-1), list.isOn(second!)]).toEqual([samples.timers.read, true]);
  });

  test('a tap on the switch keeps what was just saved, even if the user left the editor before the device replied', () => {
    const list = openProgramList('timers', [timerRow(1)]);
    list.openEditor(list.programs[0]!);
    const editor = openEditorFromList(list);
    editor.updateProgram({ action: 0 });
    editor.save();
    editor.unmount();
    // The reply to the editor's query.
    sendReport([[4], timerRow(1)]);
    discardBrokerCalls();
    list.toggleProgram(list.programs[0]!);
    expect(takeWrittenRecord()).toEqual([1, 4, 0, 0, summerTime, 0]);
    // All commands were lost.
    vi.advanceTimersByTime(3000);
    discardBrokerCalls();
    sendReport([[4], timerRow(1)]);
    expect([list.programs[0]!.action, list.isOn(list.programs[0]!)]).toEqual([1, true]);
  });

  test.each(['scans', 'timers'] as const)(
    'of %s adds no other program after a save timed out, until the device has sent its list',
    name => {
      const { row, read, fresh } = samples[name];
      const list = openProgramList(name, [row.with(0, 1)]);
      list.addProgram();
      const editor = openEditorFromList(list);
      saveProgram(editor, row.with(0, 1));
      expect(takeWrittenRecord()).toEqual(fresh);
      vi.advanceTimersByTime(10_000);
      expect(takeToast()).toBe('Operation timeout');
      discardBrokerCalls();
      editor.unmount();
      expect(takeProgramCalls()).toContain(read);
      list.addProgram();
      vi.advanceTimersByTime(3000);
      expect([takeProgramCalls(), list.ids()]).toEqual([[queryAsCommand(read)], [1]]);
      expect(list.navigation.openedRoutes).toEqual([]);
      sendReport([[kinds[name].type], row.with(0, 1), fresh]);
      list.addProgram();
      expect([list.ids(), list.navigation.openedRoutes[0]![1]]).toMatchObject([[1, 2], { index: 3 }]);
    },
  );

  test('of sequences reloads once after each successful write, and replaces the number of actions that it was opened with', () => {
    const list = openProgramList('regulatorSequences', [samples.regulatorSequences.row], {
      count: { current: 1, total: 10 },
    });
    list.toggleProgram(list.programs[0]!);
    discardBrokerCalls();
    sendReply('wListScan', 0, 3, 0);
    expect(takeProgramCalls()).toEqual([queryText('rAiList', [0]), queryText('rAiTotal')]);
    sendReply('rAiTotal', ...programCounts(6));
    sendReply('rAiTotal', [1, 10]);
    list.openActionTable();
    expect(list.navigation.openedRoutes).toEqual([
      [
        regulatorFamily.actionTableRoute,
        { macAddress: mac, fixNumber: 1000, unit: 'C', count: { current: 6, total: 20 } },
      ],
    ]);
  });

  test('of curves shows a timeout only if the device does not reply, and uses the unit that the device reports', () => {
    const { row } = samples.curves;
    const list = openProgramList('curves', [row]);
    list.askToStartProgram(list.programs[0]!);
    confirmAlert();
    sendReply('AiStatus', 1, 'Rise', 0, 2, 0);
    vi.advanceTimersByTime(10_000);
    expect(takeToast()).toBeUndefined();
    list.toggleProgram(list.programs[0]!);
    sendReport([[1, 2, 'F'], row, [...row.slice(0, 13), [[60, 'much', 60]]]]);
    vi.advanceTimersByTime(10_000);
    expect([takeToast(), list.units.unitSymbol]).toEqual(['Operation timeout', '℃']);
    sendReport([[1, 1, '%'], row]);
    expect(cardText(list)).toContain('Back Humi:2.0%');
  });

  test('starts only loop timers while the regulator is switched off', () => {
    for (const name of ['regulatorSequences', 'curves', 'loopTimers'] as const) {
      const list = openProgramList(name, [samples[name].row], { isOFF: true });
      list.askToStartProgram(list.programs[0]!);
      expect([takeToast(), alerts[0]?.message]).toEqual(
        name === 'loopTimers' ? [undefined, 'Execute?'] : ['Cannot execute when the product is off.', undefined],
      );
    }
  });

  test('shows the valid parts of a damaged row, and refuses to save it while a value is missing', () => {
    const row = ['1', 0, '1', '2', 77, String(winterTime), null, '20', {}, 4];
    const list = openProgramList('supplySequences', [
      null,
      'text',
      [2, 0, 1],
      [3, 0, 1, 0, 'x', 1e99, 1, 1, 1, 1],
      row,
    ]);
    for (const report of [[], [null], { method: 'dAiList' }, { method: 'constructor', param: [] }]) sendReport(report);
    expect(list.ids()).toEqual([1]);
    expect(cardText(list)).toBe(
      '1.77|Execution time:07:05|Repeat:MON|Cycles:-- Times|Interval:20 second|Action:-- ~ 4',
    );
    list.openEditor(list.programs[0]!);
    openEditorFromList(list).save();
    expect([takeProgramCalls(), takeToast()]).toEqual([[], 'Cannot be empty']);
  });
});
