import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mockBroker, mockNavigation } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { slotKinds } from './kinds';
import { parseSlots, type ScheduleParams } from './slot';
import { type Input, SlotEditor, type SlotEditorParams } from './SlotEditor';
import { SlotList } from './SlotList';

type Kind = keyof typeof slotKinds;
type Device = Partial<ScheduleParams>;

/** Unix seconds of a local time in 2024. */
const at = (month: number, day: number, hour: number, minute = 0) =>
  +new Date(2024, month - 1, day, hour, minute) / 1000;
const now = at(4, 30, 12);
const stored = at(1, 31, 22);

let broker: ReturnType<typeof mockBroker>;
const opened: { unmount(): void }[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: now * 1000 });
  setLanguage('en');
  broker = mockBroker();
});
afterEach(() => opened.splice(0).forEach(screen => screen.unmount()));

const answer = (alarm: unknown) => broker.deliver('ClientProducerToServerM', JSON.stringify({ method: 'list', alarm }));
const sent = () => broker.sentMessages.splice(0).map(({ text }) => text);

function list(kind: Kind, device: Device = {}) {
  const screen = new SlotList(
    mockNavigation<ScheduleParams>({ macAddress: 'M', unit: 'C', ...device }),
    slotKinds[kind],
  );
  screen.mount();
  opened.push(screen);
  return screen;
}

function editor(kind: Kind, slot: number[], device: Device = {}) {
  const navigation = mockNavigation<SlotEditorParams>({
    macAddress: 'M',
    unit: 'C',
    ...device,
    value: parseSlots([slot])[0],
  });
  const screen = new SlotEditor(navigation, slotKinds[kind]);
  screen.mount();
  opened.push(screen);
  return {
    screen,
    navigation,
    type(input: Input, text: string) {
      screen.onInputFocus(input);
      screen.onInputChange(input, text);
    },
    /** The slot that goes out. */
    submit() {
      sent();
      screen.blurInput();
      vi.advanceTimersByTime(1500);
      return sent().map(text => (JSON.parse(text) as { alarm: number[] }).alarm)[0];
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
  ])('a row of %s, %o, %j', (kind, device, values, text) => {
    const screen = list(kind, device);
    answer([[3, stored, ...values, 1, stored + 8 * 3600]]);
    const phrases = screen.slotLines(screen.state.list![0]!).flat();
    expect(phrases.map(({ label = '', value }) => label + value).join('|')).toBe(text);
  });

  test('skips what it cannot read, and a switch writes its own slot as it was listed', async () => {
    const screen = list('temperature', { isCurrentVersion: false });
    const findtemp = `{"method":"findtemp", "time":${now}}`;
    expect(broker.sentMessages).toEqual([
      { topic: 'ServerProducerToClientM', text: findtemp, qos: 1, retained: false },
    ]);
    answer(undefined);
    expect(screen.state.list).toEqual([]);
    answer([null, 'x', [1, stored, 0, 250, 20, 1.5, 1], [], [2, stored, 1, 300, 250, 255, 1, 'more']]);
    answer(undefined);
    expect(screen.state.list).toHaveLength(1);

    sent();
    broker.isUp = false;
    screen.updateState(screen.state.list![0]!);
    await vi.advanceTimersByTimeAsync(0);
    const addtemp = `{"method":"addtemp","alarm":[2,${stored},1,300,250,255,0,"more"],"time":${now}}`;
    expect(sent()).toEqual([addtemp, findtemp]);
    expect([screen.state.list![0]!.enabled, screen.busy.state.kaiGuanZheZhao]).toEqual([true, true]);
    answer([]);
    expect([screen.state.list, screen.busy.state.kaiGuanZheZhao]).toEqual([[], false]);
    emit('mqttChongLian');
    expect(sent()).toEqual([findtemp]);
  });

  test('a device that comes online later is asked again', () => {
    const { wait } = list('temperature');
    vi.advanceTimersByTime(10_000);
    expect([wait.state.isLost, sent().length]).toEqual([true, 1]);
    broker.deliver('returnisonlineM', '{"isOnLine":true}');
    expect(sent()).toHaveLength(1);
    answer([]);
    expect(wait.state.isLost).toBe(false);
    broker.deliver('returnisonlineM', '{"isOnLine":true}');
    expect(sent()).toEqual([]);
  });
});

describe('the editor', () => {
  const slot = [3, stored, 0, 250, 20, 0, 0];
  const fahrenheit = { unit: 'F' };
  const newer = { isNewVersion: true };
  const gaoWen = { isGaoWen: true };

  test.each<[Kind, Device, Input, string, string, number]>([
    ['temperature', {}, 0, '25.34', '25.3', 253],
    ['temperature', {}, 0, '-040', '-40.0', -400],
    ['temperature', {}, 0, '1x10-5', '110.0', 1100],
    ['temperature', {}, 1, '.55', '0.5', 5],
    ['temperature', fahrenheit, 1, '0.1', '0.1', 1],
    ['temperature', { ...fahrenheit, ...newer }, 1, '230', '230.0', 2300],
    ['temperature', gaoWen, 0, '-12.59', '-12.59', -12.5],
    ['level', {}, 1, '0.55', '1', 10],
    ['level', fahrenheit, 0, '-30.5', '-31', -310],
    ['coldStore', {}, 0, '1.2.3', '1.2.3', 12],
    ['coldStore', {}, 1, '-.55', '-.55', -5],
    ['coldStore', {}, 1, '999', '999', 9990],
  ])('%s %o takes in field %i "%s"', (kind, device, input, text, shown, wire) => {
    const { screen, type, submit } = editor(kind, slot, device);
    type(input, text);
    expect(submit()?.[3 + input]).toBe(wire);
    expect(screen.state.copyValue[input]).toBe(shown);
  });

  test.each<[Kind, Device, Input, string, string]>([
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
  ])('%s %o refuses in field %i "%s", and swallows one Submit', (kind, device, input, text, refusal) => {
    const { screen, type, submit } = editor(kind, slot, device);
    const before = screen.state.copyValue;
    type(input, text);
    screen.onInputBlur(input);
    expect([toasts.middle?.text, screen.state.copyValue]).toEqual([refusal, before]);
    expect([submit(), screen.state.waitModalShow]).toEqual([undefined, false]);
    expect(submit()?.slice(3, 5)).toEqual([250, 20]);
  });

  const tonight = at(4, 30, 22);
  test.each<[string, Kind, Device, number[], number[]]>([
    ['once, in the past', 'temperature', {}, [3, stored, 1, 250, 20, 0, 0, 7], [3, stored, 1, 250, 20, 0, 1, 7]],
    ['no time', 'temperature', {}, [3, 0, 0, 250, 20, 0, 1], [3, now, 0, 250, 20, 0, 1]],
    ['from a 31st', 'temperature', {}, [3, stored + 7, 0, -55, 20, 255, 1], [3, tonight + 7, 0, -55, 20, 127, 1]],
    ['no day', 'temperature', {}, [3, stored, 0, 250, 20, 128, 1], [3, tonight, 0, 250, 20, 0, 1]],
    ['9 is below 10', 'temperature', newer, [3, stored, 1, 90, 100, 0, 1], [3, stored, 0, 90, 100, 0, 1]],
    ['rounded', 'level', newer, [3, stored, 0, 505, 250, 0, 1], [3, stored, 1, 510, 250, 0, 1]],
    [
      'over night',
      'coldStore',
      newer,
      [3, stored, 0, -50, -180, 0, 1, at(1, 31, 6)],
      [3, tonight, 1, -50, -180, 0, 1, at(5, 1, 6)],
    ],
    [
      'within the day',
      'coldStore',
      newer,
      [3, stored, 1, 50, 50, 62, 1, stored + 1],
      [3, tonight, 0, 50, 50, 62, 1, tonight + 1],
    ],
    ['no times', 'coldStore', {}, [3, 0, 1, 0, 50, 0, 1, 0], [3, now, 1, 0, 50, 0, 1, at(5, 1, 12)]],
  ])('untouched, %s', (_, kind, device, listed, written) => {
    expect(editor(kind, listed, device).submit()).toEqual(written);
  });

  test('the night in which summer time ends has an hour more', () => {
    vi.setSystemTime(at(10, 26, 12) * 1000);
    const [, start, , , , , , end] = editor('coldStore', [3, stored, 0, 0, 0, 0, 1, stored + 8 * 3600]).submit()!;
    expect([start, end! - start!]).toEqual([at(10, 26, 22), 9 * 3600]);
  });

  test('once and repeating keep their own time, and "once" forgets the days', () => {
    const { screen, submit } = editor('temperature', [3, stored, 0, 250, 20, 62, 1]);
    screen.changeType(true);
    screen.state.picker = { field: 'zhiXingTime', mode: 'date' };
    screen.onPicked(new Date(2024, 5, 30, 9));
    expect(submit()).toEqual([3, at(6, 30, 22), 0, 250, 20, 0, 1]);
    screen.changeType(false);
    for (const day of [0, 1, 6, 1]) screen.changeXingQi(day);
    expect(submit()).toEqual([3, tonight, 0, 250, 20, 65, 1]);
  });

  test('success is said only for a list that follows a write which left', () => {
    const { screen, navigation, submit } = editor('temperature', slot);
    expect(sent()).toEqual([`{"method": "findtemp", "time":${now}}`]);
    for (const isUp of [false, true]) {
      broker.isUp = isUp;
      submit();
      expect(screen.state.waitModalShow).toBe(true);
      vi.advanceTimersByTime(isUp ? 10_000 : 1);
      answer([]);
      expect([toasts.middle?.text, screen.state.waitModalShow]).toEqual(['Operation timeout', false]);
    }
    const written = submit();
    answer([written]);
    answer([written]);
    expect([toasts.middle?.text, screen.state.waitModalShow]).toEqual(['The operation was successful', false]);
    vi.advanceTimersByTime(1000);
    expect(navigation.closeCount).toBe(1);
  });

  const [id, , ...values] = [3, stored, 0, 250, 20, 127, 1];
  const other = [4, stored, 0, 250, 20, 127, 1];
  test.each<[holds: string, slots: unknown[][], isSaved: boolean]>([
    ['has missed the write, and tells another phone its slots', [[id!, stored, 0, 240, 20, 127, 1], other], false],
    ['has it', [other, [id!, tonight, ...values]], true],
    ['keeps it in its own way', [['3', stored + 7, 0, '250', 20, 255, 1]], true],
    ['keeps another time', [[id!, tonight + 60, ...values]], false],
  ])('a write is confirmed by a device that %s: %j', (_, slots, isSaved) => {
    toasts.middle = undefined;
    const { screen, navigation, submit } = editor('temperature', [3, stored, 0, 250, 20, 127, 0]);
    submit();
    answer(slots);
    expect([toasts.middle !== undefined, screen.state.waitModalShow]).toEqual([isSaved, !isSaved]);
    vi.advanceTimersByTime(1000);
    expect(navigation.closeCount).toBe(Number(isSaved));
  });

  test('a slot for the present minute is used up before the device lists it', () => {
    const { navigation, submit } = editor('temperature', [3, now + 50, 0, 250, 20, 0, 1]);
    answer([submit()?.with(6, 0)]);
    vi.advanceTimersByTime(1000);
    expect([toasts.middle?.text, navigation.closeCount]).toEqual(['The operation was successful', 1]);
  });

  test('what was changed since the Submit stays on the page', () => {
    const { screen, navigation, submit } = editor('temperature', slot);
    const written = submit();
    screen.state.waitModalShow = false;
    screen.changeType(false);
    answer([written]);
    expect(toasts.middle?.text).toBe('The operation was successful');
    vi.advanceTimersByTime(1000);
    expect(navigation.closeCount).toBe(0);
  });

  test('a user who leaves after Submit still gets the write, and the list asks again', () => {
    list('temperature');
    const { screen } = editor('temperature', slot);
    sent();
    screen.blurInput();
    screen.unmount();
    vi.advanceTimersByTime(5000);
    expect(sent()).toEqual([
      `{"method":"findtemp", "time":${now}}`,
      `{"method":"addtemp","alarm":[3,${stored},0,250,20,0,1],"time":${now + 1}}`,
    ]);
  });
});
