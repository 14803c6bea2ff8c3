import { beforeEach, expect, test, vi } from 'vitest';

import { speak } from '../../../shell/i18n';
import { brokerSteps, openScreen, testBroker, toasted } from '../../../testing/desk';
import { AlarmEditor } from './AlarmEditor';
import { AlarmList } from './AlarmList';
import { type ClockAlarmRecord, dayText, onceAt, repeatText } from './alarms';

const mac = 'A4:C1:38:00:00:0B';
/** In the tests' zone summer time begins on 29 March 2026 and ends on 25 October. */
const at = (local: string) => new Date(`2026-${local}`);
const seconds = (local: string) => at(local).getTime() / 1000;

let broker: ReturnType<typeof testBroker>;
beforeEach(() => {
  vi.useFakeTimers({ now: at('06-10T10:00:30') });
  speak('en');
  toasted();
  broker = testBroker();
});

const answer = (text: string) => broker.say(`ReturnAlarm${mac}`, text);
const add = (...record: number[]) => `Alarm 1 {"method":"add","alarm":[${record.join(',')}]}`;
const edit = (value: ClockAlarmRecord) =>
  openScreen(AlarmEditor, { value, macAddress: mac, xingQi: dayText(value[2]) });

test.each([
  // stored, now, written
  ['06-09T07:00:15', '06-10T10:00', '06-11T07:00:15'],
  ['06-09T18:00', '06-10T10:00', '06-11T18:00'],
  ['06-10T18:00', '06-10T10:00', '06-10T18:00'],
  ['06-13T07:00', '06-10T10:00', '06-10T07:00'],
  ['01-31T07:00', '06-30T10:00', '07-01T07:00'],
  ['03-28T07:00', '03-28T23:30', '03-29T07:00'],
  ['10-24T07:00', '10-25T00:30', '10-26T07:00'],
  ['10-24T07:00', '10-24T10:00', '10-25T07:00'],
])('once: stored for %s, at %s it is written for %s', (stored, now, written) => {
  expect(onceAt(seconds(stored), at(now))).toBe(seconds(written));
});

test.each([
  [0, 'Once', ''],
  [65, 'Every SUN SAT ', '1000001'],
  [6, 'Every MON TUE ', '0110000'],
  [127, 'Every Day', '1111111'],
])('the mask %d reads "%s"', (mask, text, days) => {
  expect([repeatText(mask), dayText(mask)]).toEqual([text, days]);
});

test('the list asks, leaves out what is no alarm, and switches the others', () => {
  const list = openScreen(AlarmList, { macAddress: mac });
  expect(brokerSteps(mac)).toEqual(['+ReturnAlarm 0', `Alarm 1 {method: "find",MAC:"${mac}"}`]);
  answer('{method:"find"}');
  expect(list.state.alarms).toEqual([]);
  const past = seconds('06-09T07:00');
  answer(`{method:"find",alarm:[[1,${past},131,"1"],["2","${past}",0,0],[3,1],[4,{},0,1],[5,1e30,0,1],null,"x"]}`);
  answer('{method:"find"}');
  for (const alarm of list.state.alarms!) list.toggle(alarm);
  expect(brokerSteps(mac)).toEqual([add(1, past, 3, 0), add(2, seconds('06-11T07:00'), 0, 1)]);
  answer('{method:"add",alarm:[]}');
  expect([list.state.alarms, list.busy.state.kaiGuanZheZhao]).toEqual([[], false]);
});

test('the editor keeps a time for each mode, wants a day, and leaves after the clock’s answer', () => {
  const stored = seconds('06-01T06:45:20');
  const editor = edit([7, stored, 0, 0]);
  expect(brokerSteps(mac)).toEqual(['+ReturnAlarm 0']);
  editor.pickTime();
  expect(editor.state.picking).toEqual(at('06-10T06:45'));
  editor.picked(at('06-10T18:30'));
  editor.saveDingShi();
  editor.state.repeats = true;
  editor.saveDingShi();
  expect(toasted()).toBe('Choose at least one day');
  for (const day of [6, 1, 2, 2]) editor.changeXingQi(day);
  editor.saveDingShi();
  expect(brokerSteps(mac)).toEqual([add(7, seconds('06-10T18:30'), 0, 1), add(7, stored, 66, 1)]);
  // The first save's answer, or somebody else's.
  answer(`{method:"add",alarm:[[7,${seconds('06-10T18:30')},0,1]]}`);
  expect(toasted()).toBeUndefined();
  answer(`{method:"add",alarm:[[8,${stored},0,1],["7",${stored},66,1]]}`);
  expect([toasted(), editor.place.closed]).toEqual(['Modified Successfully', 0]);
  vi.advanceTimersByTime(1000);
  expect(editor.place.closed).toBe(1);
});

test('a save that never left, or was given up, is no success when somebody else’s is answered', async () => {
  const editor = edit([7, 0, 1, 1]);
  for (const up of [false, true]) {
    Object.assign(broker, { up, reachable: up });
    editor.saveDingShi();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(toasted()).toBe(up ? 'Operation timeout' : undefined);
    answer('{method:"add",alarm:[[7,0,1,1]]}');
    vi.advanceTimersByTime(1000);
    expect([toasted(), editor.place.closed]).toEqual([undefined, 0]);
  }
});
