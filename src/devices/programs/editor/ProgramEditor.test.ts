import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { takeToast, discardBrokerCalls } from '../../../testing/mocks';
import { leaveAppFor } from '../../../testing/leaveApp';
import {
  commandText,
  mocks,
  openEditorFromList,
  openProgramEditor,
  queryAsCommand,
  formText,
  openProgramList,
  winterTime,
  winterEnd,
  presentTime,
  programCounts,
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
import { createDeviceReport } from '../../../testing/regulator';
import { advanceTime } from '../../../testing/time';
import { type KindName, kinds } from '../kinds/kinds';
import type { NumberFieldName } from '../kinds/program';
import type { ProgramEditor } from './ProgramEditor';

setUpProgramTests();

describe('an editor', () => {
  // prettier-ignore
  test.each<[KindName, NumberFieldName, typed: string, shown: string, sent: number | undefined]>([
    ['supplySequences', 'loopInterval', '0', '0', 0],
    ['supplySequences', 'endIndex', '0', '0', 0],
    ['regulatorSequences', 'loopInterval', '2.05', '2.05', 123],
    ['regulatorSequences', 'loopInterval', '', '', undefined],
    ['scans', 'loopCount', '', '', undefined],
    ['scans', 'scanValue', '-0.579', '0.57', 57],
    ['scans', 'scanValue', '', '', undefined],
    ['scans', 'scanValue', '2..567', '2.56', 256],
    ['scans', 'startScan', '1.9999', '1.999', 1999],
    ['scans', 'scanTime', '12.5', '12', 12],
    ['supplyIntervals', 'voltage', 'a1b.2.34', '1.20', 120],
    ['regulatorIntervals', 'current', '25.57', '25.5', 25.5],
    ['curves', 'startScan', '-5', '-5.0', -5],
    ['curves', 'startScan', '-2..5', '-2.5', -2.5],
  ])('%s: when %s is saved with the text "%s", it shows "%s" and sends %s', (name, fieldName, typed, shown, sent) => {
    const editor = openProgramEditor(name);
    editor.editing.typeText(editor.getNumberDraft(fieldName), typed);
    saveProgram(editor);
    expect([editor.getNumberDraft(fieldName).text, takeWrittenRecord()?.[4 + kinds[name].fieldNames.indexOf(fieldName)]]).toEqual([
      shown,
      sent,
    ]);
    expect(takeToast()).toBe(sent === undefined ? 'Cannot be empty' : undefined);
  });

  // prettier-ignore
  test.each<[KindName, NumberFieldName, typed: string, reason: string, shown: string, sent: number]>([
    ['supplySequences', 'loopInterval', '-1', 'Must be at least 0', '20', 20],
    ['supplySequences', 'loopInterval', '3.7', 'Must be a whole number', '20', 20],
    ['supplySequences', 'loopInterval', '', 'Cannot be empty', '20', 20],
    ['supplySequences', 'loopInterval', '1x', 'Must be of numeric type', '20', 20],
    ['supplySequences', 'startIndex', '5', 'The number of executed actions cannot exceed the current existing action count', '1', 1],
    ['regulatorSequences', 'loopCount', '0', 'Must be at least 1', '2', 2],
    ['regulatorSequences', 'loopInterval', 'abc', 'Must be of numeric type', '1.666', 100],
    ['scans', 'scanValue', '1.2.3', 'Must be of numeric type', '19.99', 1999],
    ['scans', 'scanValue', '.', 'Must be of numeric type', '19.99', 1999],
    ['supplyIntervals', 'voltage', '', 'Cannot be empty', '12.00', 1200],
    ['regulatorIntervals', 'current', '', 'Cannot be empty', '-3.1', -3.1],
    ['curves', 'startScan', '1.26x', 'Must be of numeric type', '25.6', 25.6],
    ['curves', 'warningVal', 'abc', 'Must be of numeric type', '30.5', 30.5],
    ['curves', 'endScan', '-2.09', 'Must be at least 0', '2.0', 2],
    ['loopTimers', 'loopCount', '0', 'Must be at least 1', '7', 7],
    ['loopTimers', 'startTime', '-5', 'Must be at least 0', '120', 120],
    ['loopTimers', 'endTime', '', 'Cannot be empty', '300', 300],
  ])('%s: refuses %s with the text "%s". The first Save says "%s", the next one sends what is shown', (name, fieldName, typed, reason, shown, sent) => {
    const editor = openProgramEditor(name);
    const draft = editor.getNumberDraft(fieldName);
    const save = () => {
      saveProgram(editor);
      return [takeToast(), takeWrittenRecord()?.[4 + kinds[name].fieldNames.indexOf(fieldName)]];
    };
    editor.editing.typeText(draft, typed);
    // Also if the user has left the field long before.
    if (name.startsWith('supply')) editor.editing.blur(draft);
    expect([save(), draft.text, save()]).toEqual([[reason, undefined], shown, [undefined, sent]]);
  });

  test('saves at once if the user has corrected a refused number', () => {
    const editor = openProgramEditor('loopTimers');
    const draft = editor.getNumberDraft('loopCount');
    for (const text of ['0', '5']) {
      editor.editing.typeText(draft, text);
      editor.editing.blur(draft);
    }
    saveProgram(editor);
    expect(takeWrittenRecord()![6]).toBe(5);
  });

  test.each(['timers', 'loopTimers', 'regulatorSequences'] as const)(
    '%s: saves at once after a change of the unit, because it contains no temperatures',
    name => {
      const editor = openProgramEditor(name);
      sendReport(createDeviceReport({ unit: 'F' }));
      saveProgram(editor);
      expect(takeWrittenRecord()).toEqual(samples[name].saved);
    },
  );

  test('limits the range of a sequence to the reported number of actions, and allows any range until it is reported', () => {
    const editor = openProgramEditor('regulatorSequences', { count: undefined });
    const end = editor.getNumberDraft('endIndex');
    const enter = (text: string) => {
      editor.editing.typeText(end, text);
      editor.editing.blur(end);
      return [end.text, takeToast()];
    };
    expect(enter('15')).toEqual(['15', undefined]);
    sendReply('rAiTotal', ...programCounts(6));
    expect(enter('7')).toEqual(['4', expect.stringContaining('cannot exceed')]);
    expect(enter('6')).toEqual(['6', undefined]);
  });

  test.each([
    ['keeps a program off that repeats', [0, 34], 'Day', [0, 34]],
    ['switches a program on that runs once', [0, 0], 'Day', [1, 0]],
    ['switches a program on that ran once and now repeats', [0, 0], undefined, [1, 2]],
  ] as const)('%s', (_, stored, customName, saved) => {
    const row = [3, 0, ...stored, 'Night', winterTime, 2, 60, 1, 4];
    const editor = openProgramEditor('regulatorSequences', {}, row);
    if (customName) editor.updateProgram({ customName });
    else editor.toggleDay(1);
    saveProgram(editor);
    expect(takeWrittenRecord()!.slice(2, 4)).toEqual(saved);
  });

  test('keeps the status that another phone has changed since the editor opened', () => {
    const editor = openProgramEditor('timers', {}, timerRow(3).with(3, 34));
    editor.updateProgram({ action: 0 });
    saveProgram(editor, timerRow(3).with(3, 34).with(2, 0));
    expect(takeWrittenRecord()).toEqual([3, 4, 0, 34, summerTime, 0]);
  });

  test('waits for the reply to its own write, and stays open if the device refuses it', () => {
    const editor = openProgramEditor('timers');
    sendReply('wTimeCtl', 4, 1, 0);
    saveProgram(editor);
    saveProgram(editor);
    vi.advanceTimersByTime(60_000);
    sendReply('wTimeCtl', 4, 3, 7);
    vi.advanceTimersByTime(100);
    sendReply('wTimeCtl', 4, 3, 0);
    vi.advanceTimersByTime(1000);
    expect([alerts.map(({ message }) => message), editor.navigation.closeCount]).toEqual([['edit error, code : 7'], 0]);
    saveProgram(editor);
    editor.unmount();
    expect(vi.getTimerCount()).toBe(0);
  });

  test('saves only what the user has changed, and never overwrites a new program that has the same id', () => {
    const saveNameAfterLists = (...lists: unknown[][][]) => {
      const editor = openProgramEditor('regulatorSequences', {}, [3, 0, 1, 0, 'Night', winterTime, 2, 60, 1, 4]);
      editor.updateProgram({ customName: 'Day' });
      for (const rows of lists.slice(1)) sendReport([[0], ...rows]);
      saveProgram(editor, ...lists[0]!);
      return takeWrittenRecord();
    };
    const other = [3, 0, 0, 5, 'Noon', winterEnd, 2, 600, 1, 4];
    expect(saveNameAfterLists([other])).toEqual([3, 0, 0, 5, 'Day', summerEnd, 2, 600, 1, 4]);
    expect(saveNameAfterLists([other], [])).toEqual([2, 0, 1, 0, 'Day', summerTime, 2, 60, 1, 4]);
  });

  const typeInto = (fieldName: NumberFieldName, text: string) => (editor: ProgramEditor) =>
    editor.editing.typeText(editor.getNumberDraft(fieldName), text);
  // prettier-ignore
  test.each<[KindName, changeProgram: (editor: ProgramEditor) => void, opened: unknown[], theirValues: unknown[], sent: unknown[]]>([
    ['scans', typeInto('scanValue', '3'), [0, 500, 1200, 50, 5, 1500], [1, 100, 1500, 10, 7, 2400], [0, 500, 1200, 50, 5, 3000]],
    ['curves', typeInto('endScan', '1'), [0, 30, 2, 40, 1, [[60, 1, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]], [0, 30, 1, 50, 0, [[60, 1, 60]]]],
    ['curves', typeInto('warningVal', '45'), [0, 30, 2, 40, 1, [[60, 1, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]], [1, 10, 3, 45, 1, [[60, 2, 60]]]],
    ['curves', editor => editor.updateProgram({ customName: 'Dry' }), [0, 25.56, 2, 40, 1, [[60, 1, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]]],
    ['regulatorSequences', typeInto('endIndex', '2'), [1, 4], [3, 4], [1, 2]],
    ['supplyIntervals', editor => editor.updateProgram({ stopTime: winterTime }), [winterTime, winterEnd, 1, 500, 500], [winterEnd, winterEnd, 1, 900, 900], [winterTime, winterTime, 1, 900, 900]],
    ['supplyIntervals', typeInto('voltage', '6'), [winterTime, winterEnd, 1, 500, 500], [winterTime, winterTime, 0, 900, 900], [winterTime, winterTime, 1, 600, 500]],
    ['timers', editor => editor.updateProgram({ action: 0 }), [summerTime, 1], [summerEnd, 1], [summerTime, 0]],
    ['loopTimers', typeInto('startTime', '5'), [1, 10, 0, 20], [0, 90, 1, 60], [1, 5, 0, 20]],
  ])('%s: never mixes values that belong together with those from another phone', (name, changeProgram, opened, theirValues, sent) => {
    const row = (end: unknown[]) => [...samples[name].row.slice(0, -end.length), ...end];
    const editor = openProgramEditor(name, {}, row(opened));
    changeProgram(editor);
    saveProgram(editor, row(theirValues));
    expect(takeWrittenRecord()!.slice(-sent.length)).toEqual(sent);
  });

  test.each([
    ['was confirmed', 'Bulb'],
    ['got no reply', 'Lamp'],
  ])('after a save that %s, the next one sends only what was changed or undone since', (how, name) => {
    const row = (days: number, itsName: string, end: number) =>
      [3, 1, 1, days, itsName, winterTime, 2, 20, 0, 200, end, 50, 5, 1500] satisfies unknown[];
    const expectWritten = (...values: Parameters<typeof row>) =>
      expect(takeProgramCalls()).toContainEqual(commandText('wVAScan', row(...values)));
    const confirmWrite = () => {
      sendReply('wVAScan', 1, 3, 0);
      vi.advanceTimersByTime(100);
    };
    const editor = openProgramEditor('scans', {}, row(0, 'LED', 1200));
    editor.updateProgram({ customName: 'Lamp' });
    editor.toggleDay(1);
    saveProgram(editor, row(0, 'LED', 300));
    expectWritten(2, 'Lamp', 300);

    editor.toggleDay(1);
    if (how === 'was confirmed') {
      confirmWrite();
      sendReport([[1], row(2, 'Lamp', 300)]);
    } else vi.advanceTimersByTime(10_000);
    saveProgram(editor, row(2, name, 300));
    expectWritten(0, name, 300);

    // The same is sent if the user leaves the editor right after saving.
    confirmWrite();
    editor.save();
    editor.unmount();
    expectWritten(0, name, 300);
  });

  test('keeps the numbers from another phone if their decimals were unknown when the editor opened', async () => {
    const firstStatus = Promise.resolve([]);
    const editor = openProgramEditor('scans', { firstStatus });
    await firstStatus;
    editor.updateProgram({ customName: 'Lamp' });
    const theirValues = [0, 500, 1200, 50, 5, 1500];
    saveProgram(editor, [...samples.scans.row.slice(0, 8), ...theirValues]);
    expect(takeWrittenRecord()!.slice(4)).toEqual(['Lamp', winterTime, 2, 20, ...theirValues]);
  });

  test("keeps the numbers in a scan's fields when the user changes its type", () => {
    const editor = openProgramEditor('scans');
    editor.changeChoice('scanType', 0, ['scanValue', 'startScan', 'endScan', 'scanStep']);
    expect(formText(editor)).toContain('Current:19.990A|Start V:1.25V|End V:0.12V|Step V:0.05V');
    saveProgram(editor);
    expect(takeWrittenRecord()!.slice(8)).toEqual([0, 125, 12, 5, 5, 19_990]);
  });

  test("validates a curve's segments and allows at most five", () => {
    const editor = openProgramEditor('curves');
    const curve = editor.curve!;
    const saveAndTakeResult = () => {
      saveProgram(editor);
      return takeWrittenRecord()?.[13] ?? takeToast();
    };
    for (const segment of curve.state.segments) curve.removeSegment(segment);
    expect(saveAndTakeResult()).toBe('please add one curve at least');
    curve.addSegment();
    const segment = curve.state.segments[0]!;
    editor.editing.typeText(segment.period, '135');
    expect(saveAndTakeResult()).toBe('The step time must be less than the working duration');
    segment.setHours(1);
    segment.setMinutes(75);
    expect([segment.hours, segment.minutes]).toEqual([2, 15]);
    expect(saveAndTakeResult()).toEqual([[8100, 1, 8100]]);
    for (const field of [segment.change, segment.period]) {
      editor.editing.typeText(field, '');
      expect(saveAndTakeResult()).toBe('Cannot be empty');
      editor.editing.typeText(field, '1');
    }
    for (let n = 0; n < 6; n++) curve.addSegment();
    expect(curve.state.segments).toHaveLength(5);
  });
});

describe('a new program', () => {
  const listQuery = queryText('rTimeList', [4]);
  const writeCommand = (id: number) => commandText('wTimeCtl', [id, 4, 1, 0, presentTime, 0]);
  const reportTimers = (...ids: number[]) => sendReport([[4, ids.length], ...ids.map(id => timerRow(id))]);
  const confirmWrite = (id: number) => sendReply('wTimeCtl', 4, id, 0);
  function saveNewTimer() {
    const timerList = openProgramList('timers', [timerRow(1)]);
    timerList.addProgram();
    const editor = openEditorFromList(timerList);
    editor.save();
    editor.save();
    expect(takeProgramCalls()).toEqual([queryAsCommand(listQuery)]);
    return editor;
  }

  test('gets an id that is free when it is saved, and a new one if another phone has used the same id at the same moment', () => {
    const editor = saveNewTimer();
    reportTimers(1, 2);
    expect(takeProgramCalls()).toEqual([writeCommand(3)]);
    confirmWrite(3);
    confirmWrite(3);
    vi.advanceTimersByTime(100);
    reportTimers(1, 2, 3);
    expect(takeProgramCalls()).toEqual([listQuery, writeCommand(4)]);
    confirmWrite(4);
    vi.advanceTimersByTime(100);
    sendReport([[4], timerRow(1), timerRow(3), [4, 4, 1, 0, presentTime, 0]]);
    expect([takeProgramCalls(), editor.navigation.closeCount]).toEqual([[listQuery], 1]);
  });

  test('stays in the editor if the device does not reply, and is not added twice if only the reply was lost', () => {
    const editor = saveNewTimer();
    vi.advanceTimersByTime(10_000);
    expect(takeToast()).toBe('Operation timeout');
    reportTimers(1);
    discardBrokerCalls();
    editor.save();
    reportTimers(1);
    vi.advanceTimersByTime(10_000);
    discardBrokerCalls();
    editor.save();
    sendReport([[4], timerRow(1), [2, 4, 0, 0, presentTime, 0]]);
    expect([takeProgramCalls(), editor.navigation.closeCount]).toEqual([
      [queryAsCommand(listQuery), writeCommand(2)],
      0,
    ]);
  });

  test.each(['supplyIntervals', 'regulatorIntervals'] as const)(
    'of %s proposes the present time, and is only saved if the user selects another start or end',
    name => {
      const list = openProgramList(name, []);
      vi.advanceTimersByTime(3 * 3_600_000 + 20_000);
      list.addProgram();
      const editor = openEditorFromList(list);
      const { executionTime, stopTime } = editor.state.program;
      expect([executionTime, stopTime]).toEqual(Array(2).fill(presentTime + 3 * 3600));
      saveProgram(editor, []);
      expect([takeWrittenRecord(), takeToast()]).toEqual([undefined, 'Select Time']);
      editor.updateProgram({ executionTime: summerTime });
      saveProgram(editor, []);
      expect(takeWrittenRecord()!.slice(4, 6)).toEqual([summerTime, stopTime]);
    },
  );

  test('is saved even if the query before it, or the reply to that, is lost once', () => {
    const editor = saveNewTimer();
    vi.advanceTimersByTime(3000);
    expect(takeProgramCalls()).toEqual([queryAsCommand(listQuery)]);
    reportTimers(1);
    expect([takeProgramCalls(), takeToast()]).toEqual([[writeCommand(2)], undefined]);
    editor.unmount();
  });

  test('stays in the editor if the connection is lost before it is written, and an alert tells the user', async () => {
    const editor = saveNewTimer();
    Object.assign(mocks.broker, { isConnected: false, isReachable: false });
    reportTimers(1);
    await advanceTime(1000);
    expect([alerts[0]?.message, editor.navigation.closeCount]).toEqual([expect.stringContaining('Failed to send'), 0]);
  });

  test('stays in the editor after a late reply if the user has changed it since, and the next save updates it', () => {
    const editor = saveNewTimer();
    reportTimers(1);
    vi.advanceTimersByTime(10_000);
    editor.toggleDay(1);
    confirmWrite(2);
    vi.advanceTimersByTime(3000);
    discardBrokerCalls();
    saveProgram(editor, timerRow(1), [2, 4, 0, 0, presentTime, 0]);
    expect([editor.navigation.closeCount, takeProgramCalls()]).toEqual([
      0,
      [queryAsCommand(listQuery), commandText('wTimeCtl', [2, 4, 1, 2, presentTime, 0])],
    ]);
    confirmWrite(2);
    vi.advanceTimersByTime(100);
    expect(editor.navigation.closeCount).toBe(1);
  });

  test('is written under at most one more id if the device changes what it stores and replies twice', () => {
    const editor = saveNewTimer();
    const storeDifferentProgram = (...ids: number[]) => {
      const id = ids.at(-1)!;
      confirmWrite(id);
      confirmWrite(id);
      vi.advanceTimersByTime(100);
      sendReport([[4], ...ids.map(storedId => timerRow(storedId))]);
    };
    reportTimers(1);
    storeDifferentProgram(1, 2);
    storeDifferentProgram(1, 2, 3);
    expect([takeProgramCalls(), editor.navigation.closeCount]).toEqual([
      [writeCommand(2), listQuery, writeCommand(3), listQuery],
      1,
    ]);
  });

  test('is not added if the list arrives after the app was in the background for hours', () => {
    const editor = saveNewTimer();
    leaveAppFor('Android', 8 * 3_600_000);
    reportTimers(1);
    editor.unmount();
    expect(takeProgramCalls()).toEqual([listQuery]);
  });

  test('is saved if the user leaves before the list arrives, but not with an id that another phone has just used', () => {
    const editor = saveNewTimer();
    confirmWrite(2);
    editor.unmount();
    expect(takeProgramCalls()).toEqual([writeCommand(3), listQuery]);
  });
});
