import { beforeEach, expect, test, vi } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { takeBrokerCalls, openScreen, mockBroker, takeToast, clearToasts } from '../../../testing/mocks';
import { advanceTime } from '../../../testing/time';
import { AlarmEditor } from './AlarmEditor';
import { AlarmList } from './AlarmList';
import { type ClockAlarmRecord, formatDayFlags, formatRepeat } from './alarms';

const mac = 'A4:C1:38:00:00:0B';
/** In the time zone of the tests, summer time begins on 29 March 2026 and ends on 25 October. */
const localDate = (local: string) => new Date(`2026-${local}`);
const localSeconds = (local: string) => localDate(local).getTime() / 1000;

let broker: ReturnType<typeof mockBroker>;
beforeEach(() => {
  vi.useFakeTimers({ now: localDate('06-10T10:00:30') });
  setLanguage('en');
  clearToasts();
  broker = mockBroker();
});

const sendAnswer = (text: string) => broker.deliver(`ReturnAlarm${mac}`, text);
const addCommand = (...record: number[]) => `Alarm 1 {"method":"add","alarm":[${record.join(',')}]}`;
const openEditor = (value: ClockAlarmRecord) =>
  openScreen(AlarmEditor, { value, macAddress: mac, xingQi: formatDayFlags(value[2]) });

test.each([
  // Stored time, present time, sent time.
  ['06-09T07:00:15', '06-10T10:00', '06-11T07:00:15'],
  ['06-09T18:00', '06-10T10:00', '06-10T18:00'],
  ['06-10T18:00', '06-10T10:00', '06-10T18:00'],
  ['06-13T07:00', '06-10T10:00', '06-13T07:00'],
  ['01-31T07:00', '06-30T10:00', '07-01T07:00'],
  ['03-28T07:00', '03-28T23:30', '03-29T07:00'],
  ['10-24T07:00', '10-25T00:30', '10-25T07:00'],
  ['10-24T07:00', '10-24T10:00', '10-25T07:00'],
])('an alarm that rings once and is stored for %s is sent at %s with the time %s', (stored, now, written) => {
  vi.setSystemTime(localDate(now));
  const alarm: ClockAlarmRecord = [1, localSeconds(stored), 0, 0];
  openScreen(AlarmList, { macAddress: mac }).toggleAlarm(alarm);
  openEditor(alarm).saveDingShi();
  const addCommands = takeBrokerCalls(mac).filter(call => call.includes('"add"'));
  expect(addCommands).toEqual(Array(2).fill(addCommand(1, localSeconds(written), 0, 1)));
});

test.each([
  // Stored time and weekday mask, chosen time, sent time.
  ['06-13T07:00', 0, '06-10T08:00', '06-11T08:00'],
  ['06-13T07:00', 0, '06-10T07:00', '06-13T07:00'],
  ['06-13T07:00', 2, '06-10T07:00', '06-11T07:00'],
])('an alarm that is stored for %s with the mask %d and then set to once at %s is sent with %s', (...row) => {
  const [stored, weekMask, chosen, written] = row;
  const editor = openEditor([1, localSeconds(stored), weekMask, 1]);
  editor.state.isRepeating = false;
  editor.onTimePicked(localDate(chosen));
  editor.saveDingShi();
  expect(takeBrokerCalls(mac).at(-1)).toBe(addCommand(1, localSeconds(written), 0, 1));
});

test.each([
  [0, 'Once', ''],
  [65, 'Every SUN SAT ', '1000001'],
  [6, 'Every MON TUE ', '0110000'],
  [127, 'Every Day', '1111111'],
])('the weekday mask %d is shown as "%s"', (mask, text, days) => {
  expect([formatRepeat(mask), formatDayFlags(mask)]).toEqual([text, days]);
});

test('the list queries the alarms, leaves out invalid ones, and switches the others', () => {
  const list = openScreen(AlarmList, { macAddress: mac });
  expect(takeBrokerCalls(mac)).toEqual(['+ReturnAlarm 0', `Alarm 1 {method: "find",MAC:"${mac}"}`]);
  sendAnswer('{method:"find"}');
  expect(list.state.alarms).toEqual([]);
  const past = localSeconds('06-09T07:00');
  sendAnswer(`{method:"find",alarm:[[1,${past},131,"1"],["2","${past}",0,0],[3,1],[4,{},0,1],[5,1e30,0,1],null,"x"]}`);
  sendAnswer('{method:"find"}');
  for (const alarm of list.state.alarms!) list.toggleAlarm(alarm);
  expect(takeBrokerCalls(mac)).toEqual([addCommand(1, past, 3, 0), addCommand(2, localSeconds('06-11T07:00'), 0, 1)]);
  sendAnswer('{method:"add",alarm:[]}');
  expect([list.state.alarms, list.busy.state.kaiGuanZheZhao]).toEqual([[], false]);
});

test('the editor keeps the chosen time after a tap on "Repeat", requires a weekday, and closes when the clock has replied', () => {
  const editor = openEditor([7, localSeconds('06-01T06:45:20'), 0, 0]);
  expect(takeBrokerCalls(mac)).toEqual(['+ReturnAlarm 0']);
  editor.openTimePicker();
  expect(editor.state.pickerDate).toEqual(localDate('06-10T06:45'));
  editor.onTimePicked(localDate('06-10T18:30'));
  editor.saveDingShi();
  editor.state.isRepeating = true;
  editor.saveDingShi();
  expect(takeToast()).toBe('Choose at least one day');
  for (const day of [6, 1, 2, 2]) editor.changeXingQi(day);
  editor.saveDingShi();
  const chosenTime = localSeconds('06-10T18:30');
  expect(takeBrokerCalls(mac)).toEqual([addCommand(7, chosenTime, 0, 1), addCommand(7, chosenTime, 66, 1)]);
  // The reply to the first save, or to another phone.
  sendAnswer(`{method:"add",alarm:[[7,${chosenTime},0,1]]}`);
  expect(takeToast()).toBeUndefined();
  sendAnswer(`{method:"add",alarm:[[8,${chosenTime},0,1],["7",${chosenTime},66,1]]}`);
  expect([takeToast(), editor.navigation.closeCount]).toEqual(['Modified Successfully', 0]);
  vi.advanceTimersByTime(1000);
  expect(editor.navigation.closeCount).toBe(1);
});

test('a reply to another phone does not count as success if the alarm was not sent or the timeout is over', async () => {
  const editor = openEditor([7, 0, 1, 1]);
  for (const isUp of [false, true]) {
    Object.assign(broker, { isConnected: isUp, isReachable: isUp });
    editor.saveDingShi();
    await advanceTime(10_000);
    expect(takeToast()).toBe(isUp ? 'Operation timeout' : undefined);
    sendAnswer('{method:"add",alarm:[[7,0,1,1]]}');
    vi.advanceTimersByTime(1000);
    expect([takeToast(), editor.navigation.closeCount]).toEqual([undefined, 0]);
  }
});
