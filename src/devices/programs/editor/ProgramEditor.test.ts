import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { takeToast } from '../../../testing/mocks';
import { leaveAppFor } from '../../../testing/leaveApp';
import {
  command,
  mocks,
  openEditorFromList,
  openEditor,
  queryAsCommand,
  formText,
  openList,
  winterTime,
  winterEnd,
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
import { type KindName, kinds } from '../kinds/kinds';
import type { NumberSlot } from '../kinds/program';
import type { ProgramEditor } from './ProgramEditor';

setUpProgramTests();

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
    ['scans', 'scanValue', '2..567', '2.56', 256],
    ['scans', 'startScan', '1.9999', '1.999', 1999],
    ['scans', 'scanTime', '12.5', '12', 12],
    ['powerIntervals', 'voltage', 'a1b.2.34', '1.20', 120],
    ['powerIntervals', 'voltage', '', '12.00', 1200],
    ['thermostatIntervals', 'current', '25.57', '25.5', 25.5],
    ['thermostatIntervals', 'current', '', '0.0', 0],
    ['thermostatIntervals', 'voltage', 'abc', '25', 25],
    ['curves', 'startScan', '-5', '-5.0', -5],
    ['curves', 'startScan', '1.26x', '1.26x', 1.3],
    ['curves', 'startScan', '-2..5', '-2.5', -2.5],
    ['curves', 'endScan', '-2.09', '2.0', 2],
    ['curves', 'warningVal', 'abc', 'abc', undefined],
    ['loopTimers', 'loopCount', '0.5', '7', 7],
    ['loopTimers', 'startTime', '2.7s', '2.7s', 2],
    ['loopTimers', 'endTime', '', '300', 300],
  ])('of %s, saved while %s holds "%s", shows "%s" and sends %s', (name, slot, typed, left, sent) => {
    const editor = openEditor(name);
    editor.editing.type(editor.entry(slot), typed);
    save(editor);
    expect([editor.entry(slot).text, takeWrittenRecord()?.[4 + kinds[name].slots.indexOf(slot)]]).toEqual([left, sent]);
    expect(takeToast()).toBe(sent === undefined ? 'Cannot be empty' : undefined);
  });

  test('bounds the range by the action rows that it last heard of, and not while it knows of none', () => {
    const editor = openEditor('thermostatSequences', { count: undefined });
    const end = editor.entry('endIndex');
    const enter = (text: string) => {
      editor.editing.type(end, text);
      editor.editing.blur(end);
      return [end.text, takeToast()];
    };
    expect(enter('15')).toEqual(['15', undefined]);
    sendReply('rAiTotal', ...programCounts(6));
    expect(enter('7')).toEqual(['4', expect.stringContaining('cannot exceed')]);
    expect(enter('6')).toEqual(['6', undefined]);
  });

  test('waits for the reply to its own write, and stays after a refusal', () => {
    const editor = openEditor('timers');
    sendReply('wTimeCtl', 4, 1, 0);
    save(editor);
    save(editor);
    vi.advanceTimersByTime(60_000);
    sendReply('wTimeCtl', 4, 3, 7);
    vi.advanceTimersByTime(100);
    sendReply('wTimeCtl', 4, 3, 0);
    vi.advanceTimersByTime(1000);
    expect([alerts.map(({ message }) => message), editor.navigation.closeCount]).toEqual([['edit error, code : 7'], 0]);
    save(editor);
    editor.unmount();
    expect(vi.getTimerCount()).toBe(0);
  });

  test('changes only what was changed in it, and never a program that has taken the place of its own', () => {
    const sentOver = (...said: unknown[][][]) => {
      const editor = openEditor('thermostatSequences', {}, [3, 0, 1, 0, 'Night', winterTime, 2, 60, 1, 4]);
      editor.change({ customName: 'Day' });
      for (const rows of said.slice(1)) sendReport([[0], ...rows]);
      save(editor, ...said[0]!);
      return takeWrittenRecord();
    };
    const other = [3, 0, 0, 5, 'Noon', winterEnd, 2, 600, 1, 4];
    expect(sentOver([other])).toEqual([3, 0, 1, 5, 'Day', summerEnd, 2, 600, 1, 4]);
    expect(sentOver([other], [])).toEqual([2, 0, 1, 0, 'Day', summerTime, 2, 60, 1, 4]);
  });

  const typed = (slot: NumberSlot, text: string) => (editor: ProgramEditor) =>
    editor.editing.type(editor.entry(slot), text);
  // prettier-ignore
  test.each<[KindName, mine: (editor: ProgramEditor) => void, opened: unknown[], theirs: unknown[], sent: unknown[]]>([
    ['scans', typed('scanValue', '3'), [0, 500, 1200, 50, 5, 1500], [1, 100, 1500, 10, 7, 2400], [0, 500, 1200, 50, 5, 3000]],
    ['curves', typed('endScan', '1'), [0, 30, 2, 40, 1, [[60, 1, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]], [0, 30, 1, 50, 0, [[60, 1, 60]]]],
    ['curves', typed('warningVal', '45'), [0, 30, 2, 40, 1, [[60, 1, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]], [1, 10, 3, 45, 1, [[60, 2, 60]]]],
    ['curves', editor => editor.change({ customName: 'Dry' }), [0, 25.56, 2, 40, 1, [[60, 1, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]], [1, 10, 3, 50, 0, [[60, 2, 60]]]],
    ['thermostatSequences', typed('endIndex', '2'), [1, 4], [3, 4], [1, 2]],
    ['powerIntervals', editor => editor.change({ stopTime: winterTime }), [winterTime, winterEnd, 1, 500, 500], [winterEnd, winterEnd, 1, 900, 900], [winterTime, winterTime, 1, 900, 900]],
    ['powerIntervals', typed('voltage', '6'), [winterTime, winterEnd, 1, 500, 500], [winterTime, winterTime, 0, 900, 900], [winterTime, winterTime, 1, 600, 500]],
    ['timers', editor => editor.change({ action: 0 }), [summerTime, 1], [summerEnd, 1], [summerTime, 0]],
    ['loopTimers', typed('startTime', '5'), [1, 10, 0, 20], [0, 90, 1, 60], [1, 5, 0, 20]],
  ])('of %s never mixes its numbers with those that another phone has saved', (name, mine, opened, theirs, sent) => {
    const row = (end: unknown[]) => [...samples[name].row.slice(0, -end.length), ...end];
    const editor = openEditor(name, {}, row(opened));
    mine(editor);
    save(editor, row(theirs));
    expect(takeWrittenRecord()!.slice(-sent.length)).toEqual(sent);
  });

  test.each([
    ['was answered', 'Bulb'],
    ['got no answer', 'Lamp'],
  ])('saved again after a Save that %s, sends only what was changed since, or put back', (how, name) => {
    const row = (days: number, itsName: string, end: number) =>
      [3, 1, 1, days, itsName, winterTime, 2, 20, 0, 200, end, 50, 5, 1500] satisfies unknown[];
    const sent = (...values: Parameters<typeof row>) =>
      expect(takeProgramCalls()).toContainEqual(command('wVAScan', row(...values)));
    const stored = () => {
      sendReply('wVAScan', 1, 3, 0);
      vi.advanceTimersByTime(100);
    };
    const editor = openEditor('scans', {}, row(0, 'LED', 1200));
    editor.change({ customName: 'Lamp' });
    editor.toggleDay(1);
    save(editor, row(0, 'LED', 300));
    sent(2, 'Lamp', 300);

    editor.toggleDay(1);
    if (how === 'was answered') {
      stored();
      sendReport([[1], row(2, 'Lamp', 300)]);
    } else vi.advanceTimersByTime(10_000);
    save(editor, row(2, name, 300));
    sent(0, name, 300);

    // Who leaves at once has saved no more than that either.
    stored();
    editor.save();
    editor.unmount();
    sent(0, name, 300);
  });

  test('takes back no number of another phone that it could not read when it opened', async () => {
    const firstStatus = Promise.resolve([]);
    const editor = openEditor('scans', { firstStatus });
    await firstStatus;
    editor.change({ customName: 'Lamp' });
    const theirs = [0, 500, 1200, 50, 5, 1500];
    save(editor, [...samples.scans.row.slice(0, 8), ...theirs]);
    expect(takeWrittenRecord()!.slice(4)).toEqual(['Lamp', winterTime, 2, 20, ...theirs]);
  });

  test("keeps a scan's numbers as they read when its type changes", () => {
    const editor = openEditor('scans');
    editor.changeChoice('scanType', 0, ['scanValue', 'startScan', 'endScan', 'scanStep']);
    expect(formText(editor)).toContain('Current:19.990A|Start V:1.25V|End V:0.12V|Step V:0.05V');
    save(editor);
    expect(takeWrittenRecord()!.slice(8)).toEqual([0, 125, 12, 5, 5, 19_990]);
  });

  test("checks a curve's segments, five at most", () => {
    const editor = openEditor('curves');
    const curve = editor.curve!;
    const saved = () => (save(editor), takeWrittenRecord()?.[13] ?? takeToast());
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

describe('a new program', () => {
  const list = query('rTimeList', [4]);
  const write = (id: number) => command('wTimeCtl', [id, 4, 1, 0, summerTime, 0]);
  const holds = (...ids: number[]) => sendReport([[4, ids.length], ...ids.map(id => timer(id))]);
  const stored = (id: number) => sendReply('wTimeCtl', 4, id, 0);
  function begun() {
    const beneath = openList('timers', [timer(1)]);
    beneath.add();
    const editor = openEditorFromList(beneath);
    editor.save();
    editor.save();
    expect(takeProgramCalls()).toEqual([queryAsCommand(list)]);
    return editor;
  }

  test('takes a number that is free when it is saved, and another if a second phone saved it at the same moment', () => {
    const editor = begun();
    holds(1, 2);
    expect(takeProgramCalls()).toEqual([write(3)]);
    stored(3);
    stored(3);
    vi.advanceTimersByTime(100);
    holds(1, 2, 3);
    expect(takeProgramCalls()).toEqual([list, write(4)]);
    stored(4);
    vi.advanceTimersByTime(100);
    sendReport([[4], timer(1), timer(3), [4, 4, 1, 0, summerTime, 0]]);
    expect([takeProgramCalls(), editor.navigation.closeCount]).toEqual([[list], 1]);
  });

  test('stays when the device is silent, and is not added twice when only the answer was lost', () => {
    const editor = begun();
    vi.advanceTimersByTime(10_000);
    expect(takeToast()).toBe('Operation timeout');
    holds(1);
    takeProgramCalls();
    editor.save();
    holds(1);
    vi.advanceTimersByTime(10_000);
    takeProgramCalls();
    editor.save();
    sendReport([[4], timer(1), [2, 4, 0, 0, summerTime, 0]]);
    expect([takeProgramCalls(), editor.navigation.closeCount]).toEqual([[queryAsCommand(list), write(2)], 0]);
  });

  test('is stored all the same when the question before it, or its answer, is lost once', () => {
    const editor = begun();
    vi.advanceTimersByTime(3000);
    expect(takeProgramCalls()).toEqual([queryAsCommand(list)]);
    holds(1);
    expect([takeProgramCalls(), takeToast()]).toEqual([[write(2)], undefined]);
    editor.unmount();
  });

  test('whose order is lost behind the list stays, and its user hears of it', async () => {
    const editor = begun();
    Object.assign(mocks.broker, { isUp: false, isReachable: false });
    holds(1);
    await vi.advanceTimersByTimeAsync(1000);
    expect([alerts[0]?.message, editor.navigation.closeCount]).toEqual([expect.stringContaining('Failed to send'), 0]);
  });

  test('is not closed by its late answer with what was typed since, and the next Save writes over it', () => {
    const editor = begun();
    holds(1);
    vi.advanceTimersByTime(10_000);
    editor.toggleDay(1);
    stored(2);
    vi.advanceTimersByTime(3000);
    takeProgramCalls();
    save(editor, timer(1), [2, 4, 0, 0, summerTime, 0]);
    expect([editor.navigation.closeCount, takeProgramCalls()]).toEqual([
      0,
      [queryAsCommand(list), command('wTimeCtl', [2, 4, 1, 2, summerTime, 0])],
    ]);
    stored(2);
    vi.advanceTimersByTime(100);
    expect(editor.navigation.closeCount).toBe(1);
  });

  test('that a device stores changed, and says so twice, goes to one more number at most', () => {
    const editor = begun();
    const answer = (...ids: number[]) => {
      const id = ids.at(-1)!;
      stored(id);
      stored(id);
      vi.advanceTimersByTime(100);
      sendReport([[4], ...ids.map(one => timer(one))]);
    };
    holds(1);
    answer(1, 2);
    answer(1, 2, 3);
    expect([takeProgramCalls(), editor.navigation.closeCount]).toEqual([[write(2), list, write(3), list], 1]);
  });

  test('is not added any more when the list comes after a night', () => {
    const editor = begun();
    leaveAppFor('Android', 8 * 3_600_000);
    holds(1);
    editor.unmount();
    expect(takeProgramCalls()).toEqual([list]);
  });

  test('is saved by who leaves before the device has told its list, but under no number that was heard of', () => {
    const editor = begun();
    stored(2);
    editor.unmount();
    expect(takeProgramCalls()).toEqual([write(3), list]);
  });
});
