import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mockBroker, mockNavigation, takeToast, clearToasts } from '../../../testing/mocks';
import { flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { slotKinds } from './slotKinds';
import { parseSlots, type ScheduleParams } from './slot';
import { type InputIndex, SlotEditor, type SlotEditorParams, type TimeField } from './SlotEditor';
import { SlotList } from './SlotList';

type Kind = keyof typeof slotKinds;
type Device = Partial<ScheduleParams>;

/** Converts a local time in 2024 to Unix seconds. */
const localSeconds = (month: number, day: number, hour: number, minute = 0) =>
  +new Date(2024, month - 1, day, hour, minute) / 1000;
const now = localSeconds(4, 30, 12);
const storedTime = localSeconds(1, 31, 22);
const tonight = localSeconds(4, 30, 22);

let broker: ReturnType<typeof mockBroker>;
const openedScreens: { unmount(): void }[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: now * 1000 });
  setLanguage('en');
  broker = mockBroker();
});
afterEach(() => openedScreens.splice(0).forEach(screen => screen.unmount()));

const deliverSlots = (alarm: unknown) =>
  broker.deliver('ClientProducerToServerM', JSON.stringify({ method: 'list', alarm }));
const takeSentTexts = () => broker.sentMessages.splice(0).map(({ text }) => text);

function openList(kind: Kind, device: Device = {}) {
  const screen = new SlotList(
    mockNavigation<ScheduleParams>({ macAddress: 'M', unit: 'C', ...device }),
    slotKinds[kind],
  );
  screen.mount();
  openedScreens.push(screen);
  return screen;
}

function openEditor(kind: Kind, slot: number[], device: Device = {}) {
  const navigation = mockNavigation<SlotEditorParams>({
    macAddress: 'M',
    unit: 'C',
    ...device,
    value: parseSlots([slot])[0],
  });
  const screen = new SlotEditor(navigation, slotKinds[kind]);
  screen.mount();
  openedScreens.push(screen);
  return {
    screen,
    navigation,
    type(input: InputIndex, text: string) {
      screen.onInputFocus(input);
      screen.onInputChange(input, text);
    },
    /** Taps Submit, and returns the slot that was sent. */
    submit() {
      takeSentTexts();
      screen.blurInput();
      vi.advanceTimersByTime(1500);
      return takeSentTexts().map(text => (JSON.parse(text) as { alarm: number[] }).alarm)[0];
    },
  };
}

describe('the list', () => {
  const gaoWen = { isGaoWen: true, unit: 'K' };
  test.each<[Kind, Device, number[], string]>([
    [
      'temperature',
      {},
      [0, 253, 20, 0],
      'Just the once|Execution time:2024-01-31 22:00|Mode：Heat|Set Temp：25.3℃|Back Temp：2.0℃',
    ],
    [
      'temperature',
      gaoWen,
      [1, 120.5, 5, 10],
      'Every WED MON |Execution time:22:00|Mode：Cool|Set Temp：120.5℉|Back Temp：5℉',
    ],
    [
      'level',
      { isNewVersion: true },
      [1, 555, -505, 255],
      'Every Day|Execution time:22:00|Mode：递减|Start：56%|STOP：-51%',
    ],
    ['level', {}, [0, 550, 10, 128], 'Every|Execution time:22:00|Mode：递增|Set Temp：55%|Back Temp：1%'],
    [
      'coldStore',
      { isNewVersion: true },
      [0, -185, 0, 127],
      '每 Day|开始时间:22:00|结束时间:06:00|Start：-18.5℃|STOP：0.0℃',
    ],
    [
      'coldStore',
      { isNewVersion: true },
      [0, 50, 20, 0],
      '单次执行|开始时间:2024-01-31 22:00|结束时间:2024-02-01 06:00|Start：5.0℃|STOP：2.0℃',
    ],
  ])('the card of a slot shows its values: %s, %o, %j', (kind, device, values, text) => {
    const screen = openList(kind, device);
    deliverSlots([[3, storedTime, ...values, 1, storedTime + 8 * 3600]]);
    const phrases = screen.formatSlotLines(screen.state.list![0]!).flat();
    expect(phrases.map(({ label = '', value }) => label + value).join('|')).toBe(text);
  });

  test('leaves out invalid slots, and a switch sends the slot as the device listed it', async () => {
    const screen = openList('temperature', { isCurrentVersion: false });
    const findtemp = `{"method":"findtemp", "time":${now}}`;
    expect(broker.sentMessages).toEqual([
      { topic: 'ServerProducerToClientM', text: findtemp, qos: 1, retained: false },
    ]);
    deliverSlots(undefined);
    expect(screen.state.list).toEqual([]);
    deliverSlots([null, 'x', [1, storedTime, 0, 250, 20, 1.5, 1], [], [2, storedTime, 1, 300, 250, 255, 1, 'more']]);
    deliverSlots(undefined);
    expect(screen.state.list).toHaveLength(1);

    takeSentTexts();
    broker.isConnected = false;
    screen.updateState(screen.state.list![0]!);
    await flushPromises();
    const addtemp = `{"method":"addtemp","alarm":[2,${storedTime},1,300,250,255,0,"more"],"time":${now}}`;
    expect(takeSentTexts()).toEqual([addtemp, findtemp]);
    expect([screen.state.list![0]!.enabled, screen.busy.state.kaiGuanZheZhao]).toEqual([true, true]);
    deliverSlots([]);
    expect([screen.state.list, screen.busy.state.kaiGuanZheZhao]).toEqual([[], false]);
    emit('mqttChongLian');
    expect(takeSentTexts()).toEqual([findtemp]);
  });

  test.each<[Kind, start: number, end: number, sentTimes: [start: number, end: number]]>([
    ['temperature', storedTime, 0, [tonight, 0]],
    ['coldStore', storedTime, storedTime + 8 * 3600, [tonight, tonight + 8 * 3600]],
    ['coldStore', now - 60, now + 60, [now - 60, now + 60]],
    ['temperature', 0, 0, [0, 0]],
    ['coldStore', 0, 0, [0, 0]],
    ['coldStore', now + 30 * 3600, now + 32 * 3600, [now + 30 * 3600, now + 32 * 3600]],
  ])('%s: a slot that is over runs again if it is switched on: %d, %d', (kind, start, end, [sentStart, sentEnd]) => {
    const screen = openList(kind);
    deliverSlots([[3, start, 0, 250, 20, 0, 0, end]]);
    takeSentTexts();
    screen.updateState(screen.state.list![0]!);
    expect(takeSentTexts()[0]).toContain(`[3,${sentStart},0,250,20,0,1,${sentEnd}]`);
    deliverSlots([[3, start, 0, 250, 20, 0, 1, end]]);
    screen.updateState(screen.state.list![0]!);
    expect(takeSentTexts()[0]).toContain(`[3,${start},0,250,20,0,0,${end}]`);
  });

  test('queries the slots again when the device comes online', () => {
    const { listRequest } = openList('temperature');
    vi.advanceTimersByTime(10_000);
    expect([listRequest.state.hasLoadingFailed, takeSentTexts().length]).toEqual([true, 1]);
    broker.deliver('returnisonlineM', '{"isOnLine":true}');
    expect(takeSentTexts()).toHaveLength(1);
    deliverSlots([]);
    expect(listRequest.state.hasLoadingFailed).toBe(false);
    broker.deliver('returnisonlineM', '{"isOnLine":true}');
    expect(takeSentTexts()).toEqual([]);
  });
});

describe('the editor', () => {
  const slot = [3, storedTime, 0, 250, 20, 0, 0];
  const fahrenheit = { unit: 'F' };
  const newVersion = { isNewVersion: true };
  const gaoWen = { isGaoWen: true };

  test.each<[Kind, Device, InputIndex, string, string, number]>([
    ['temperature', {}, 0, '25.34', '25.3', 253],
    ['temperature', {}, 0, '-040', '-40.0', -400],
    ['temperature', {}, 0, '1x10-5', '110.0', 1100],
    ['temperature', {}, 1, '.55', '0.5', 5],
    ['temperature', fahrenheit, 1, '0.1', '0.1', 1],
    ['temperature', { ...fahrenheit, ...newVersion }, 1, '230', '230.0', 2300],
    ['temperature', gaoWen, 0, '-12.59', '-12.59', -12.5],
    ['level', {}, 1, '0.55', '1', 10],
    ['level', fahrenheit, 0, '-30.5', '-31', -310],
    ['coldStore', {}, 0, '1.2.3', '1.2.3', 12],
    ['coldStore', {}, 1, '-.55', '-.55', -5],
    ['coldStore', {}, 1, '999', '999', 9990],
  ])('%s %o: accepts in input %i "%s", and shows "%s"', (kind, device, input, text, shown, sentValue) => {
    const { screen, type, submit } = openEditor(kind, slot, device);
    type(input, text);
    expect(submit()?.[3 + input]).toBe(sentValue);
    expect(screen.state.copyValue[input]).toBe(shown);
  });

  test.each<[Kind, Device, InputIndex, string, string]>([
    ['temperature', {}, 0, '110.1', 'Between  -40~110'],
    ['temperature', {}, 0, '-', 'Cannot be empty'],
    ['temperature', {}, 1, '30.1', 'Between  0.1~30'],
    ['temperature', fahrenheit, 1, '0', 'Between  1~54'],
    ['temperature', gaoWen, 0, '1000', 'Between  -100~999'],
    ['temperature', gaoWen, 1, '0.5', 'Between  1~50'],
    ['temperature', { ...gaoWen, ...fahrenheit }, 1, '91', 'Between  1~90'],
    ['level', fahrenheit, 0, '110.5', 'Between  -40~110'],
    ['level', {}, 1, '.49', 'Between  0.1~30'],
    ['coldStore', fahrenheit, 1, '-148.1', 'Between  -148~1800'],
    ['coldStore', {}, 0, '-.', 'Cannot be empty'],
  ])(
    '%s %o: rejects in input %i "%s", and the next tap on Submit only says why',
    (kind, device, input, text, refusal) => {
      const { screen, type, submit } = openEditor(kind, slot, device);
      const before = screen.state.copyValue;
      type(input, text);
      screen.onInputBlur(input);
      expect([takeToast(), screen.state.copyValue]).toEqual([refusal, before]);
      expect([submit(), screen.state.waitModalShow, takeToast()]).toEqual([undefined, false, refusal]);
      expect(submit()?.slice(3, 5)).toEqual([250, 20]);
    },
  );

  test('an input that was rejected and then corrected no longer blocks Submit', () => {
    const { screen, type, submit } = openEditor('temperature', slot);
    type(0, '200');
    screen.onInputBlur(0);
    type(0, '20');
    screen.onInputBlur(0);
    expect(submit()?.slice(3, 5)).toEqual([200, 20]);
    type(1, '');
    type(0, '21');
    expect(submit()).toBeUndefined();
  });

  test.each<[string, Kind, Device, number[], number[]]>([
    [
      'runs once, in the past',
      'temperature',
      {},
      [3, storedTime, 1, 250, 20, 0, 0, 7],
      [3, tonight, 1, 250, 20, 0, 1, 7],
    ],
    ['has no time', 'temperature', {}, [3, 0, 0, 250, 20, 0, 1], [3, now, 0, 250, 20, 0, 1]],
    [
      'is repeated, and is stored with the 31st of a month',
      'temperature',
      {},
      [3, storedTime + 7, 0, -55, 20, 255, 1],
      [3, tonight + 7, 0, -55, 20, 127, 1],
    ],
    [
      'is repeated without weekdays',
      'temperature',
      {},
      [3, storedTime, 0, 250, 20, 128, 1],
      [3, tonight, 0, 250, 20, 0, 1],
    ],
    [
      'starts at 9 and stops at 10',
      'temperature',
      newVersion,
      [3, storedTime, 1, 90, 100, 0, 1],
      [3, tonight, 0, 90, 100, 0, 1],
    ],
    [
      'has a value that must be rounded',
      'level',
      newVersion,
      [3, storedTime, 0, 505, 250, 0, 1],
      [3, tonight, 1, 510, 250, 0, 1],
    ],
    [
      'ends on the next day',
      'coldStore',
      newVersion,
      [3, storedTime, 0, -50, -180, 0, 1, localSeconds(1, 31, 6)],
      [3, tonight, 1, -50, -180, 0, 1, localSeconds(5, 1, 6)],
    ],
    [
      'ends on the same day',
      'coldStore',
      newVersion,
      [3, storedTime, 1, 50, 50, 62, 1, storedTime + 1],
      [3, tonight, 0, 50, 50, 62, 1, tonight + 1],
    ],
    [
      'has neither start nor end',
      'coldStore',
      {},
      [3, 0, 1, 0, 50, 0, 1, 0],
      [3, now, 1, 0, 50, 0, 1, localSeconds(5, 1, 12)],
    ],
  ])('submits an unchanged slot correctly if it %s', (_, kind, device, listed, written) => {
    expect(openEditor(kind, listed, device).submit()).toEqual(written);
  });

  /** The present time is 30 April, 12:00. */
  const past = localSeconds(4, 29, 9);
  const nextWeek = localSeconds(5, 7, 9);
  test.each<[string, Kind, listed: [start: number, weekMask: number], pickedHour: number | undefined, sent: number]>([
    ['without a change, later today', 'coldStore', [localSeconds(4, 29, 18), 0], undefined, localSeconds(4, 30, 18)],
    ['without a change, tomorrow', 'coldStore', [past, 0], undefined, localSeconds(5, 1, 9)],
    ['without a change, on its later date', 'coldStore', [nextWeek, 0], undefined, nextWeek],
    ['without a change, while it runs', 'coldStore', [localSeconds(4, 30, 11), 0], undefined, localSeconds(4, 30, 11)],
    ['at a new time that has passed, tomorrow', 'coldStore', [nextWeek, 0], 6, localSeconds(5, 1, 6)],
    ['at a new time, today', 'coldStore', [nextWeek, 0], 13, localSeconds(4, 30, 13)],
    ['on its later date', 'temperature', [nextWeek, 0], undefined, nextWeek],
    ['at a new time that has passed, tomorrow', 'temperature', [nextWeek, 0], 6, localSeconds(5, 1, 6)],
    ['without its old weekdays, tomorrow', 'temperature', [nextWeek, 2], undefined, localSeconds(5, 1, 9)],
  ])('a slot without a date and weekdays runs %s: %s %j', (_, kind, [start, weekMask], pickedHour, sent) => {
    const { screen, submit } = openEditor(kind, [3, start, 0, 250, 20, weekMask, 1, start + 2 * 3600]);
    for (const day of screen.state.days) screen.changeXingQi(day);
    if (kind === 'temperature') screen.changeType(false);
    if (pickedHour !== undefined) {
      screen.state.picker = { field: 'kaiShiTime', mode: 'time' };
      screen.onDateTimePicked(new Date(2024, 0, 1, pickedHour));
    }
    expect(submit()?.[1]).toBe(sent);
  });

  test('a date that has passed becomes the next moment with its time of day, also on the screen', () => {
    const { screen, submit } = openEditor('temperature', [3, past, 0, 250, 20, 0, 0]);
    const getShownDate = () => +screen.getShownTime('zhiXingTime') / 1000;
    expect(getShownDate()).toBe(localSeconds(5, 1, 9));
    screen.state.picker = { field: 'zhiXingTime', mode: 'time' };
    screen.onDateTimePicked(new Date(2024, 0, 1, 13));
    expect([getShownDate(), submit()?.[1]]).toEqual([localSeconds(5, 1, 13), localSeconds(5, 1, 13)]);
  });

  test('rejects a day that is over, and the picker stays open', () => {
    const { screen } = openEditor('temperature', [3, nextWeek, 0, 250, 20, 0, 0]);
    screen.state.picker = { field: 'zhiXingTime', mode: 'date' };
    screen.onDateTimePicked(new Date(2024, 3, 29, 23));
    expect([takeToast(), screen.state.picker?.mode]).toEqual(['This day has passed', 'date']);
    expect(+screen.getShownTime('zhiXingTime') / 1000).toBe(nextWeek);
  });

  const [lastNight, tonight21] = [localSeconds(4, 29, 22), localSeconds(4, 30, 21)];
  test.each<[string, stored: number[], picked: number[], sent: number[]]>([
    ['now if its start has just passed', [0, 0], [11, 18], [localSeconds(4, 30, 11), localSeconds(4, 30, 18)]],
    ['tomorrow if its end has passed', [0, 0], [10, 12], [localSeconds(5, 1, 10), localSeconds(5, 1, 12)]],
    [
      'on if it is running',
      [lastNight, localSeconds(4, 30, 14)],
      [21, 14],
      [localSeconds(4, 29, 21), localSeconds(4, 30, 14)],
    ],
    ['tonight if it was over', [lastNight, localSeconds(4, 30, 12)], [21, 14], [tonight21, localSeconds(5, 1, 14)]],
    [
      'still tomorrow if it gets a start that has passed today',
      [localSeconds(5, 1, 8), localSeconds(5, 1, 18)],
      [9, 18],
      [localSeconds(5, 1, 9), localSeconds(5, 1, 18)],
    ],
  ])("a cold store's slot runs %s", (_, [start, end], pickedHours, sent) => {
    const { screen, submit } = openEditor('coldStore', [3, start!, 0, 250, 20, 0, 0, end!]);
    for (const [n, field] of (['kaiShiTime', 'endTime'] as const).entries()) {
      screen.state.picker = { field, mode: 'time' };
      screen.onDateTimePicked(new Date(2024, 0, 1, pickedHours[n]));
    }
    const written = submit();
    expect([written?.[1], written?.[7]]).toEqual(sent);
  });

  test.each([
    [0, 0],
    [localSeconds(5, 1, 8), localSeconds(5, 1, 18)],
  ])("a cold store's slot from now until 6 that is submitted after midnight starts at once: %d, %d", (start, end) => {
    const beforeMidnight = localSeconds(4, 30, 23, 59);
    vi.setSystemTime(beforeMidnight * 1000);
    const { screen, submit } = openEditor('coldStore', [3, start, 0, 250, 20, 0, 0, end]);
    for (const [field, time] of [
      ['kaiShiTime', new Date()],
      ['endTime', new Date(2024, 0, 1, 6)],
    ] as const) {
      screen.state.picker = { field, mode: 'time' };
      screen.onDateTimePicked(time);
    }
    vi.setSystemTime(localSeconds(5, 1, 0, 1) * 1000);
    const written = submit();
    expect([written?.[1], written?.[7]]).toEqual([beforeMidnight, localSeconds(5, 1, 6)]);
  });

  test('keeps the end time of a slot in the night in which summer time ends, so that it lasts an hour longer', () => {
    vi.setSystemTime(localSeconds(10, 26, 12) * 1000);
    const listed = [3, storedTime, 0, 0, 0, 0, 1, storedTime + 8 * 3600];
    const written = openEditor('coldStore', listed).submit()!;
    const [start, end] = [written[1]!, written[7]!];
    expect([start, end - start]).toEqual([localSeconds(10, 26, 22), 9 * 3600]);
  });

  test.each<[Kind, TimeField]>([
    ['temperature', 'zhiXingTime'],
    ['coldStore', 'kaiShiTime'],
  ])('%s: "Just the once" clears the weekdays, and "Repeat" keeps the time of day', (kind, field) => {
    const { screen, submit } = openEditor(kind, [3, storedTime, 0, 250, 20, 62, 1]);
    const pickTime = (timeField: TimeField, hour: number) => {
      screen.state.picker = { field: timeField, mode: 'time' };
      screen.onDateTimePicked(new Date(2024, 0, 1, hour));
    };
    pickTime('kaiShiTime', 20);
    screen.changeType(true);
    expect(submit()?.slice(0, 7)).toEqual([3, localSeconds(4, 30, 20), 0, 250, 20, 0, 1]);
    pickTime(field, 21);
    screen.changeType(false);
    for (const day of [0, 1, 6, 1]) screen.changeXingQi(day);
    expect(submit()?.slice(0, 7)).toEqual([3, localSeconds(4, 30, 21), 0, 250, 20, 65, 1]);
  });

  test('shows success only if the slot was sent and the device lists it in time', () => {
    const { screen, navigation, submit } = openEditor('temperature', slot);
    expect(takeSentTexts()).toEqual([`{"method": "findtemp", "time":${now}}`]);
    for (const isConnected of [false, true]) {
      broker.isConnected = isConnected;
      submit();
      expect(screen.state.waitModalShow).toBe(true);
      vi.advanceTimersByTime(isConnected ? 10_000 : 1);
      deliverSlots([]);
      expect([toasts.middle?.text, screen.state.waitModalShow]).toEqual(['Operation timeout', false]);
    }
    const written = submit();
    deliverSlots([written]);
    deliverSlots([written]);
    expect([toasts.middle?.text, screen.state.waitModalShow]).toEqual(['The operation was successful', false]);
    vi.advanceTimersByTime(1000);
    expect(navigation.closeCount).toBe(1);
  });

  const [id, , ...values] = [3, storedTime, 0, 250, 20, 127, 1];
  const other = [4, storedTime, 0, 250, 20, 127, 1];
  test.each<[reaction: string, slots: unknown[][], isSaved: boolean, device?: Device]>([
    [
      'has not received the change, and lists its slots for another phone',
      [[id!, storedTime, 0, 240, 20, 127, 1], other],
      false,
    ],
    ['has stored it', [other, [id!, tonight, ...values]], true],
    ['has stored it in a different format', [['3', storedTime + 7, 0, '250', 20, 255, 1]], true],
    ['has stored another time', [[id!, tonight + 60, ...values]], false],
    ['has stored it with another mode than its values imply', [[id!, tonight, ...values]], true, newVersion],
  ])('shows whether the slot was saved if the device %s: %j', (_, slots, isSaved, device) => {
    clearToasts();
    const { screen, navigation, submit } = openEditor('temperature', [3, storedTime, 0, 250, 20, 127, 0], device);
    submit();
    deliverSlots(slots);
    expect([toasts.middle !== undefined, screen.state.waitModalShow]).toEqual([isSaved, !isSaved]);
    vi.advanceTimersByTime(1000);
    expect(navigation.closeCount).toBe(Number(isSaved));
  });

  test('accepts that the device has already disabled a slot for the present minute, even if this minute ends', () => {
    vi.setSystemTime((now + 58) * 1000);
    const { navigation, submit } = openEditor('temperature', [3, now + 50, 0, 250, 20, 0, 1]);
    deliverSlots([submit()?.with(6, 0)]);
    vi.advanceTimersByTime(1000);
    expect([toasts.middle?.text, navigation.closeCount]).toEqual(['The operation was successful', 1]);
  });

  test('sends nothing if somebody else has changed the unit, and closes. The list shows the converted slots', () => {
    const list = openList('temperature');
    const { navigation, submit } = openEditor('temperature', slot);
    const formatValues = () =>
      list
        .formatSlotLines(list.state.list![0]!)
        .at(-1)!
        .map(({ value }) => value);
    deliverSlots([slot]);
    takeSentTexts();
    broker.deliver('PROWTM', '{"ERR":0,"param":[0,"A",2,77,"F"]}');
    expect([takeSentTexts(), formatValues()]).toEqual([
      [`{"method":"findtemp", "time":${now}}`],
      ['Heat', '25.0℃', '2.0℃'],
    ]);
    deliverSlots([slot.with(3, 770).with(4, 36)]);
    expect(formatValues()).toEqual(['Heat', '77.0℉', '3.6℉']);
    expect([submit(), toasts.middle?.text]).toEqual([undefined, 'Not sent. The unit is now ℉']);
    vi.advanceTimersByTime(2500);
    expect(navigation.closeCount).toBe(1);
  });

  test('stays open if the user has changed something after Submit', () => {
    const { screen, navigation, submit } = openEditor('temperature', slot);
    const written = submit();
    screen.state.waitModalShow = false;
    screen.changeType(false);
    deliverSlots([written]);
    expect(toasts.middle?.text).toBe('The operation was successful');
    vi.advanceTimersByTime(1000);
    expect(navigation.closeCount).toBe(0);
  });

  test('sends the slot even if the user closes the editor after Submit, and the list queries the slots again', () => {
    openList('temperature');
    const { screen } = openEditor('temperature', slot);
    takeSentTexts();
    screen.blurInput();
    screen.unmount();
    vi.advanceTimersByTime(5000);
    expect(takeSentTexts()).toEqual([
      `{"method":"findtemp", "time":${now}}`,
      `{"method":"addtemp","alarm":[3,${tonight},0,250,20,0,1],"time":${now + 1}}`,
    ]);
  });
});
