/** Sample programs of supplies and regulators, and functions that open their screens with a mocked broker. */
import { beforeEach, expect, onTestFinished, vi } from 'vitest';

import { ProgramEditor } from '../devices/programs/editor/ProgramEditor';
import { type KindName, kinds } from '../devices/programs/kinds/kinds';
import type { NumberFieldName } from '../devices/programs/kinds/program';
import { ProgramList } from '../devices/programs/list/ProgramList';
import type { ScreenNavigation, Screen } from '../navigation/Screen';
import { alerts, answerAlert } from '../shell/alerts';
import { setLanguage } from '../shell/i18n';
import { takeBrokerCalls, mockBroker, mockNavigation, discardBrokerCalls } from './mocks';
import { replaceTime } from './supply';

export const mac = 'AA:BB_2';
const toUnixSeconds = (local: string) => new Date(local).getTime() / 1000;
/**
 * The same time of day in winter and on the summer day of the tests, as Unix times. A program can contain a time from
 * any date: only its time of day counts.
 */
export const winterTime = toUnixSeconds('2024-01-15T07:05:09');
export const summerTime = toUnixSeconds('2024-07-01T07:05:09');
/** The end of an interval that starts at `winterTime` or `summerTime`. */
export const winterEnd = toUnixSeconds('2024-01-15T06:30');
export const summerEnd = toUnixSeconds('2024-07-01T06:30');

/** The time at which each test starts. */
export const presentTime = toUnixSeconds('2024-07-01T12:00');

export const mocks = {} as { broker: ReturnType<typeof mockBroker> };
/** Call this once at the top of a test file. */
export function setUpProgramTests(): void {
  beforeEach(() => {
    vi.useFakeTimers({ now: presentTime * 1000 });
    setLanguage('en');
    mocks.broker = mockBroker();
  });
}

/** Opens a screen for programs or their actions. It closes when the test ends. `kind` says which ones it shows. */
export function openProgramScreen<S extends Screen, Kind>(
  Class: new (navigation: ScreenNavigation<never>, kind: Kind) => S,
  kind: Kind,
  params?: object,
) {
  const navigation = mockNavigation({
    macAddress: mac,
    fixNumber: 1000,
    unit: 'C',
    count: { current: 4, total: 20 },
    ...params,
  });
  const screen = new Class(navigation as never, kind) as S & { navigation: typeof navigation };
  screen.mount();
  onTestFinished(() => screen.unmount());
  return screen;
}
export const sendReport = (report: unknown) => mocks.broker.deliver(`PROWT${mac}`, JSON.stringify(report));
export const sendReply = (method: string, ...param: unknown[]) => sendReport({ method, param });
export const takeProgramCalls = () => takeBrokerCalls(mac).map(replaceTime);
export const subscribeCall = '+PROWT 0';
const paramField = (param?: unknown[]) => (param ? `,"param":${JSON.stringify(param)}` : '');
export const commandText = (method: string, param?: unknown[]) =>
  `APPWT 1 {"method":"${method}"${paramField(param)},"time":T}`;
export const queryText = (method: string, param?: unknown[]) =>
  `APPWT 0 {"method":"${method}"${paramField(param)},"MAC":"${mac}","time":T}`;
/** Changes the text of a query to QoS 1, which screens use if the query is part of a command. */
export const queryAsCommand = (text: string) => text.replace('APPWT 0', 'APPWT 1');
const findCommand = 'APPWT 1 {"method":"find","param":"","time":T}';
export const confirmAlert = () => answerAlert(alerts[0]!.buttons.at(-1));
/**
 * For each list of the device: the number of its entries, and the maximum. `actions` is the number in the last list.
 */
export const programCounts = (actions: number) => [
  [1, 10],
  [2, 10],
  [0, 20],
  [actions, 20],
];

/** Opens the list of programs of one kind, and reports `rows` as the device's programs. */
export function openProgramList(name: KindName, rows: unknown[], params?: object) {
  const list = openProgramScreen(ProgramList, kinds[name], params);
  const openingCalls = takeProgramCalls();
  sendReport([[kinds[name].type, rows.length, 'C'], ...rows]);
  return Object.assign(list, { openingCalls, ids: () => list.programs.map(({ id }) => id) });
}

/** Opens the editor to which the list has just navigated. */
export function openEditorFromList(list: ReturnType<typeof openProgramList>) {
  const [route, params] = list.navigation.openedRoutes.pop()!;
  expect(route).toBe(list.kind.editorRoute);
  const editor = openProgramScreen(ProgramEditor, list.kind, params);
  expect(takeProgramCalls()).toEqual([subscribeCall]);
  return editor;
}

/** Opens the editor as a user does: with a tap on a program in the list. */
export function openProgramEditor(name: KindName, params?: object, row: unknown[] = samples[name].row) {
  const list = openProgramList(name, [row], params);
  list.openEditor(list.programs[0]!);
  list.unmount();
  discardBrokerCalls();
  return openEditorFromList(list);
}

/** Returns the texts on the card of the first program in the list. */
export function cardText(list: ProgramList) {
  const { title, lines, footer = '' } = list.kind.formatCard(list.programs[0]!, list.units);
  const phrases = [...lines.flat(), footer].map(phrase => (typeof phrase === 'string' ? phrase : phrase.join(':')));
  return [title, ...phrases].filter(Boolean).join('|');
}

/** Returns the labels and texts of all number fields in the editor. */
export function formText(editor: ProgramEditor): string {
  const fieldNames = Object.keys(editor.kind.getNumberFields(editor.state.program, editor.units)) as NumberFieldName[];
  const fieldTexts = fieldNames.map(fieldName => {
    const { label, unit = '' } = editor.getNumberField(fieldName);
    return `${label}:${editor.getNumberDraft(fieldName).text}${unit}`;
  });
  return fieldTexts.join('|');
}

/** Taps Save, then reports `rows` as the device's programs. Without `rows`, it reports the edited program unchanged. */
export function saveProgram(editor: ProgramEditor, ...rows: unknown[]) {
  editor.save();
  sendReport([[editor.kind.type], ...(rows.length ? rows : [editor.params.item!.origin])]);
}

/** Returns the program that was last sent to the device. */
export const takeWrittenRecord = () =>
  takeBrokerCalls(mac)
    .map(call => (JSON.parse(call.slice('APPWT 1 '.length)) as { param: unknown[] }).param)
    .at(-1);

const segments = [
  [123, 0.5, 8130],
  [100, -1, 100],
];
const closing = [findCommand, queryText('rAiTotal', [1])];
/**
 * One program of each kind: the device's record of the program (`row`), the texts of its card in the list (`card`) and
 * of its editor (`form`), and what the app sends.
 *
 * - `write`: the method that writes a program
 * - `switched`, `saved`, `fresh`: the written record after the user has switched the program on, saved it without a
 *   change in the editor, or added a new program
 * - `read`: the query for the list
 * - `deleted`, `executed`, `closing`: the messages when the user deletes or runs the program, or closes the list
 */
// prettier-ignore
export const samples = {
  supplySequences: {
    write: 'wListScan', row: [3, 0, 0, 65, 'a "b" \\ 中', winterTime, 2.7, 20, 1, 4],
    card: '3.a "b" \\ 中|Execution time:07:05|Repeat:SUN、SAT|Cycles:2.7 Times|Interval:20 second|Action:1 ~ 4',
    form: 'Cycles:2.7|Interval:20|Start:1|End :4',
    switched: [3, 0, 1, 65, 'a "b" \\ 中', summerTime, 2, 20, 1, 4], saved: [3, 0, 0, 65, 'a "b" \\ 中', winterTime, 2, 20, 1, 4],
    fresh: [2, 0, 1, 0, '自定义名字', presentTime, 2, 20, 0, 0],
    read: commandText('rAiList', [0]), deleted: [commandText('dAiList', [0, 3]), commandText('rAiTotal')],
    executed: [commandText('AiStart', [0, 3]), commandText('AiStatus')], closing: [],
  },
  scans: {
    write: 'wVAScan', row: [3, 1, 0, 127, 'LED', winterTime, 2, 20, 1, 1250, 115, 50, 5, 1999],
    card: '3.LED|Execution time:07:05|Repeat:每日|Cycles:2 Times|Interval:20 second|Action:Cur Scan|Start:1.250A|End :0.115A|Every 0005s, Current reduce 0.050A',
    form: 'Cycles:2|Interval:20|Voltage:19.99V|Start A:1.250A|End A:0.115A|Step A:0.050A|Output Time:5s',
    switched: [3, 1, 1, 127, 'LED', summerTime, 2, 20, 1, 1250, 115, 50, 5, 1999], saved: [3, 1, 0, 127, 'LED', winterTime, 2, 20, 1, 1250, 115, 50, 5, 1999],
    fresh: [2, 1, 1, 0, '自定义名字', presentTime, 2, 20, 0, 1, 1, 1, 1, 1],
    read: commandText('rAiList', [1]), deleted: [commandText('dAiList', [1, 3]), commandText('rAiTotal')],
    executed: [commandText('AiStart', [1, 3]), commandText('AiStatus')], closing: [],
  },
  supplyIntervals: {
    write: 'wTRange', row: [3, 2, 0, 162, winterTime, winterEnd, 1, 1200, 1500],
    card: 'Repeat:周一、周五|Start time:07:05|End  Time:06:30|Constant Voltage:12V|Constant Current:1.5A',
    form: 'Constant Voltage:12.00|Constant Current:1.500',
    switched: [3, 2, 1, 162, winterTime, winterEnd, 1, 1200, 1500], saved: [3, 2, 0, 34, winterTime, winterEnd, 1, 1200, 1500],
    fresh: [2, 2, 1, 0, presentTime, summerEnd, 1, 1, 1],
    read: commandText('rAiList', [2]), deleted: [commandText('dAiList', [2, 3]), commandText('rAiTotal')], executed: [], closing: [],
  },
  regulatorSequences: {
    write: 'wListScan', row: [3, 0, 0, 255, 'Night', winterTime, 2, 100, 1, 4],
    card: '3.Night|Execution time:07:05|Repeat:Everyday|Cycles:2 Times|Interval:1 min|Action:1 ~ 4',
    form: 'Cycles:2|Interval:1.666|Start:1|End :4',
    switched: [3, 0, 1, 127, 'Night', summerTime, 2, 100, 1, 4], saved: [3, 0, 0, 127, 'Night', summerTime, 2, 100, 1, 4],
    fresh: [2, 0, 1, 0, 'List Temp2', presentTime, 2, 60, 0, 0],
    read: queryText('rAiList', [0]), deleted: [commandText('dAiList', [0, 3]), queryText('rAiTotal')],
    executed: [commandText('AiStart', [0, 3])], closing,
  },
  curves: {
    write: 'wCurveScan', row: [3, 1, 0, 0, 'Rise', winterTime, 2, 90, 1, 25.56, 2, 30.56, 1, segments],
    card: '3.Rise|Execution time:07:05|Repeat:once|Cycles:2 Times|Interval:1.5 Minute|Action:COLD|Set Temp:25.6℃|Back Temp:2.0℃|Warn Val:30.6℃',
    form: 'Cycles:2|Interval:1.5|Set Temp:25.6℃|Back Temp:2.0℃|Warn Val:30.5℃',
    switched: [3, 1, 1, 0, 'Rise', summerTime, 2, 90, 1, 25.56, 2, 30.56, 1, segments], saved: [3, 1, 1, 0, 'Rise', summerTime, 2, 90, 1, 25.6, 2, 30.5, 1, segments],
    fresh: [2, 1, 1, 0, 'Curve Temp2', presentTime, 2, 60, 0, 10, 10, 10, 1, [[60, 1, 60]]],
    read: queryText('rAiList', [1]), deleted: [commandText('dAiList', [1, 3]), queryText('rAiTotal', [1])],
    executed: [commandText('AiStart', [1, 3]), queryText('AiStatus')], closing,
  },
  regulatorIntervals: {
    write: 'wTRange', row: [3, 2, 0, 1, winterTime, winterEnd, 1, 25, -3.05],
    card: 'Interval Control 3|Repeat:周日|Start time:07:05|End  Time:06:30|start temp:25.0℃|End Temp:-3.1℃',
    form: 'start temp:25.0℃|End Temp:-3.1℃',
    switched: [3, 2, 1, 1, winterTime, winterEnd, 1, 25, -3.05], saved: [3, 2, 0, 1, summerTime, summerEnd, 1, 25, -3.1],
    fresh: [2, 2, 1, 0, presentTime, summerEnd, 1, 1, 1],
    read: queryText('rAiList', [2]), deleted: [commandText('dAiList', [2, 3]), queryText('rAiTotal')], executed: [], closing,
  },
  timers: {
    write: 'wTimeCtl', row: [3, 4, 0, 34, winterTime, 1],
    card: '3.TIME|Execution time:07:05:09|Repeat:周一、周五|Action:Open', form: '',
    switched: [3, 4, 1, 34, summerTime, 1], saved: [3, 4, 0, 34, summerTime, 1], fresh: [2, 4, 1, 0, presentTime, 0],
    read: queryText('rTimeList', [4]), deleted: [commandText('dTimeList', [4, 3]), queryText('rTimeTotal', [1])],
    executed: [], closing: [findCommand, queryText('rTimeTotal', [0])],
  },
  loopTimers: {
    write: 'wTimeCircle', row: [3, 5, 0, 0, 'Air', winterTime, 7, 0, 120, 1, 300],
    card: '3.Air|Execution time:07:05:09|Cycles:7 Times|Repeat:once|Close 120 second, Open 300 second, Cycle 7 Times',
    form: 'Cycles:7|Execution at the beginning:120second|随后执行:300秒',
    switched: [3, 5, 1, 0, 'Air', summerTime, 7, 0, 120, 1, 300], saved: [3, 5, 1, 0, 'Air', summerTime, 7, 0, 120, 1, 300],
    fresh: [2, 5, 1, 0, 'Loop Timer2', presentTime, 2, 1, 10, 0, 20],
    read: queryText('rTimeList', [5]), deleted: [commandText('dTimeList', [5, 3]), queryText('rTimeTotal', [0])],
    executed: [commandText('CircleStart', [3]), queryText('AiStatus')], closing: [findCommand, queryText('rTimeTotal', [0])],
  },
} satisfies Record<KindName, object>;

export const timerRow = (id: number, time = winterTime) => [id, 4, 1, 0, time, 1];
