import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { mockBackEnd, mockBroker, mockNavigation, takeToast, clearToasts } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { Schedules } from '../../kit/schedules/Schedules';
import { DelayEditor } from './DelayEditor';
import { formatDelayLines, formatTimerLines } from './recordLines';
import { parseLoopTimes, formatLoopTimes } from './loop';
import { LoopEditor } from './LoopEditor';
import { parseDingShiRecord } from './record';
import { recordKinds, RecordList } from './RecordList';
import { TimerEditor } from './TimerEditor';

const listPath = '/api/device/getAllDingShi';
const createPath = '/api/device/createDingShi';
const updatePath = '/api/device/updateDingShi';
const commandsPath = '/api/userDevice/getDeviceCommand';
const successAnswer = { successMsg: ['Done'], result: { businessId: 'new' } };

/** Failed changes without a reason from the back end, and what the app says. */
const failures = [
  [undefined, 'No answer has come. It is not known whether this was done.'],
  [{ success: false }, 'Operation failed'],
] as const;

let backEnd: ReturnType<typeof mockBackEnd>;
let broker: ReturnType<typeof mockBroker>;
let events: string[];
const openedScreens: { unmount(): void }[] = [];
beforeEach(() => {
  // 23:30:40 in the time zone of the tests, and already the next morning in Beijing.
  vi.useFakeTimers({ now: new Date('2024-01-31T22:30:40Z') });
  setLanguage('en');
  broker = mockBroker();
  backEnd = mockBackEnd({
    [createPath]: successAnswer,
    [updatePath]: successAnswer,
    [`${updatePath}State`]: successAnswer,
    '/api/device/deleteDingShi': successAnswer,
    [commandsPath]: { result: [] },
    [listPath]: { result: [] },
  });
  events = [];
  for (const name of [
    'refDingShiList',
    'refYanShiShiList',
    'refSheBeiXunHuan',
    'refDingShiGeShuList',
    'refYanShiGeShuList',
    'refSheBeiZaiXian',
  ] as const) {
    const subscription = addListener(name, () => void events.push(name));
    onTestFinished(() => subscription.remove());
  }
});
afterEach(() => openedScreens.splice(0).forEach(screen => screen.unmount()));

function openScreen<S extends Pick<Screen, 'mount' | 'unmount'>, Row extends unknown[]>(
  Class: new (navigation: never, ...args: Row) => S,
  params: object = {},
  ...args: Row
) {
  const navigation = mockNavigation({ deviceBusinessId: 'd1', zhiXingCommandBusinessid: 'c0', ...params });
  const screen = new Class(navigation as never, ...args);
  screen.mount();
  openedScreens.push(screen);
  return { screen, navigation };
}
const getRequestTexts = (path: string) =>
  backEnd.requests.filter(request => request.path === path).map(({ text }) => text);

describe('the lists of timers and delays', () => {
  const noon = Date.UTC(2024, 0, 1, 11);
  const timer = { businessId: 'r1', kaiShiTime: noon, zhiXingTime: noon + 90_000, zhiXingCommandName: 'On' };
  const weekly = 'Execution time:12:00 | Execution action:On';
  test.each([
    [formatTimerLines, { type: 0 }, 'Just the once | Execution time:2024-01-01 12:01 | Execution action:On'],
    [
      formatTimerLines,
      { type: '0', zhiXingWanCheng: 1, zhiXingTime: null },
      'Just the once | Execution time:-- | Execution action:OnCompleted',
    ],
    [formatTimerLines, { type: '1', xingQi: '01000100', zhiXingWanCheng: '1' }, `Every MON FRI  | ${weekly}`],
    [formatTimerLines, { type: '1', xingQi: '11111110' }, `Every Day | ${weekly}`],
    [formatTimerLines, { type: '1', xingQi: '11111111' }, `Every SUN MON TUE WED THU FRI SAT  | ${weekly}`],
    [formatTimerLines, { type: '7' }, `Every | ${weekly}`],
    [
      formatDelayLines,
      { type: 2, yanShiTian: 0, yanShiFenZhong: '05', zhiXingWanCheng: 0 },
      'From:2024-01-01 12:00 | Delay:0 Day 05 Minute | Execution time:2024-01-01 12:01 | Execution action:On',
    ],
    [formatDelayLines, { type: '0' }, ''],
  ])('a card describes its timer or delay: case %#', (formatLines, fields, text) => {
    const lines = formatLines(parseDingShiRecord({ ...timer, ...fields })!);
    expect(
      lines
        .map(
          ([labelledValue]) => `${labelledValue!.label ?? ''}${labelledValue!.value}${labelledValue!.badgeText ?? ''}`,
        )
        .join(' | '),
    ).toBe(text);
  });

  test.each([
    {
      kind: recordKinds.timer,
      fenLu: 1,
      load: '{userDeviceBusinessId:"d1",deviceLine:"",fenLu:"1"}',
      switched: '{businessId:"r1",state:"1",userDeviceBusinessId:"d1"}',
      after: 10_000,
      count: 'refDingShiGeShuList',
    },
    {
      kind: recordKinds.delay,
      load: '{userDeviceBusinessId:"d1",type:"2",fenLu:""}',
      switched: '{type:"2",zhiXingCommandBusinessid:"c1",businessId:"r1",state:"1",userDeviceBusinessId:"d1"}',
      after: 5000,
      count: 'refYanShiGeShuList',
    },
  ])(
    'loads, switches and deletes records, and reloads after one has run: $count',
    async ({ kind, fenLu, load, switched, after, count }) => {
      backEnd.answers[listPath] = {
        result: [null, 'x', { ...timer, type: 2, state: 0, zhiXingCommandBusinessid: 'c1' }],
      };
      const { screen } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M', fenLu }, kind);
      await flushPromises();
      expect(broker.subscribed).toEqual([['returntimerstateM', 0]]);
      expect(screen.state.dingShiList).toHaveLength(1);
      await screen.updateState(screen.state.dingShiList![0]!);
      screen.state.recordToDelete = screen.state.dingShiList![0]!;
      await screen.deleteDingShi();
      const deleted = '{businessId:"r1",userDeviceBusinessId:"d1"}';
      expect(backEnd.requests.splice(0).map(({ text }) => text)).toEqual([load, switched, load, deleted, load]);

      backEnd.answers[listPath] = { success: false, errorMsg: ['Please login again'] };
      for (const text of ['{state:1}', '{broken', '[1]']) broker.deliver('returntimerstateM', text);
      broker.deliver('returntimerstateOther', '{}');
      await advanceTime(after - 1);
      expect(backEnd.requests).toEqual([]);
      await advanceTime(1);
      expect(backEnd.requests).toHaveLength(2);
      expect([toasts.middle?.text, screen.state.dingShiList?.length]).toEqual(['Please login again', 1]);

      broker.deliver('returntimerstateM', '{}');
      screen.unmount();
      expect(events).toEqual([count, 'refSheBeiZaiXian']);
      emit(kind.reloadEvent);
      await advanceTime(after);
      expect(backEnd.requests).toHaveLength(2);
    },
  );
});

test.each([
  ['that has passed', '2024-01-30T09:15', 0, ['2024-02-01 09:15']],
  ['in this minute, when it has run,', '2024-01-31T23:30', 1, ['2024-02-01 23:30']],
  ['in the future', '2024-02-07T09:15', 0, []],
])('enabling a timer that runs once at a time %s saves its next run if needed', async (_, time, hasRun, savedRuns) => {
  const zhiXingTime = +new Date(time);
  const timer = { businessId: 'r1', type: '0', zhiXingCommandBusinessid: 'on', zhiXingTime, zhiXingWanCheng: hasRun };
  backEnd.answers[listPath] = { result: [{ ...timer, state: '1' }] };
  const { screen } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.timer);
  await flushPromises();
  // Another phone has changed the command meanwhile.
  backEnd.answers[listPath] = { result: [{ ...timer, state: '1', zhiXingCommandBusinessid: 'off' }] };
  void screen.updateState(screen.state.dingShiList![0]!);
  // The user leaves the list at once.
  screen.unmount();
  await flushPromises();
  expect(getRequestTexts(updatePath)).toEqual(
    savedRuns.map(
      run =>
        `{state:"1",businessId:"r1",type:"0",zhiXingCommandBusinessid:"off",xingQi:"00000000",kaiShiTime:"",zhiXingTime:"${DateUtils.formatBjTime(new Date(run))}",userDeviceBusinessId:"d1"}`,
    ),
  );
  expect(backEnd.requests.at(-1)?.text).toBe('{businessId:"r1",state:"0",userDeviceBusinessId:"d1"}');
});

test.each([
  ['that has run', { zhiXingTime: '2024-01-30T09:15', zhiXingWanCheng: 1 }, 'yanShiFenZhong:"5"', '06:35'],
  [
    'that has run in this minute',
    { zhiXingTime: '2024-01-31T23:30', zhiXingWanCheng: 1 },
    'yanShiFenZhong:"5"',
    '06:35',
  ],
  ['of 0 minutes', { zhiXingTime: '2024-01-30T09:15', yanShiFenZhong: '0' }, 'yanShiFenZhong:"0"', '06:31'],
  ['that is not over', { zhiXingTime: '2024-01-31T23:31' }, '', ''],
])('enabling a delay %s starts it again if necessary', async (_, fields, minutes, end) => {
  const zhiXingTime = +new Date(fields.zhiXingTime);
  const delay = { businessId: 'r1', type: '2', state: '1', zhiXingCommandBusinessid: 'on', yanShiFenZhong: '05' };
  backEnd.answers[listPath] = { result: [{ ...delay, ...fields, zhiXingTime }] };
  const { screen } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.delay);
  await flushPromises();
  await screen.updateState(screen.state.dingShiList![0]!);
  const update = `{businessId:"r1",type:"2",zhiXingCommandBusinessid:"on",yanShiTian:"0",yanShiXiaoShi:"0",${minutes},kaiShiTime:"2024-02-01 06:30",zhiXingTime:"2024-02-01 ${end}",userDeviceBusinessId:"d1"}`;
  expect(getRequestTexts(updatePath)).toEqual(end ? [update] : []);
  expect(getRequestTexts(`${updatePath}State`)).toEqual([expect.stringContaining('state:"0"')]);
});

test.each([
  ['switched off', '0', `${updatePath}State`],
  ['started again', '1', updatePath],
])('without a response, the list shows whether the back end has %s the delay', async (_, state, lostPath) => {
  const delay = { businessId: 'r1', type: '2', state, zhiXingTime: 1 };
  backEnd.answers[listPath] = { result: [delay] };
  const { screen } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.delay);
  await flushPromises();
  backEnd.answers[lostPath] = () => {
    backEnd.answers[listPath] = { result: [{ ...delay, state: 'new' }] };
    return undefined;
  };
  await screen.updateState(screen.state.dingShiList![0]!);
  await flushPromises();
  expect(screen.state.dingShiList?.[0]?.state).toBe('new');
});

test.each(failures)(
  'switching or deleting a record that fails with %j says "%s", and the list reloads',
  async (answer, message) => {
    const record = { businessId: 'r1', type: '0', state: '0', zhiXingTime: 1 };
    backEnd.answers[listPath] = { result: [record] };
    const { screen } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.timer);
    await flushPromises();
    const changeRecord = (state: string) => () => screen.updateState(parseDingShiRecord({ ...record, state })!);
    const deleteRecord = () => {
      screen.state.recordToDelete = screen.state.dingShiList![0]!;
      return screen.deleteDingShi();
    };
    for (const [path, change] of [
      [`${updatePath}State`, changeRecord('0')],
      // The timer has passed, so enabling it first saves its next run.
      [updatePath, changeRecord('1')],
      ['/api/device/deleteDingShi', deleteRecord],
    ] as const) {
      Object.assign(backEnd.answers, { [path]: answer });
      clearToasts();
      await change();
      await flushPromises();
      expect([toasts.middle, backEnd.requests.at(-1)?.path]).toMatchObject([{ text: message }, listPath]);
    }
    expect(getRequestTexts(`${updatePath}State`)).toHaveLength(1);
  },
);

test('a late response does not undo a change in the list, and a deleted timer disappears even if the first reload is lost', async () => {
  const list = (state: string) => ({ result: [{ businessId: 'r1', state }] });
  const { screen } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.timer);
  const getShownStates = () => screen.state.dingShiList?.map(({ state }) => state).join();
  const answers: (object | undefined)[] = [
    list('0'),
    new Promise(resolve => setTimeout(resolve, 500, list('0'))),
    list('1'),
  ];
  backEnd.answers[listPath] = () => answers.shift();
  await screen.getAllDingShi();
  emit('refDingShiList');
  await screen.updateState(screen.state.dingShiList![0]!);
  await advanceTime(500);
  expect(getShownStates()).toBe('1');

  answers.push(undefined, { result: [] });
  screen.state.recordToDelete = screen.state.dingShiList![0]!;
  void screen.deleteDingShi();
  await advanceTime(1000);
  expect([getShownStates(), screen.state.hasLoadingFailed]).toEqual(['', false]);
  void screen.getAllDingShi();
  await advanceTime(1000);
  expect(screen.state.hasLoadingFailed).toBe(true);
});

describe('all editors', () => {
  const { thermostatClassId, thermostatV2ClassId, relaySwitchClassId } = settings.products;
  test.each([
    [undefined, '3', '10'],
    [relaySwitchClassId, '3', '10'],
    [thermostatClassId, '1', '10'],
    [thermostatClassId, '3', '32'],
    [thermostatV2ClassId, 3, '32'],
  ])(
    'for product class %s and channel %s, the user can choose the commands %s',
    async (productClassifyBusinessId, fenLu, codes) => {
      backEnd.answers[commandsPath] = {
        result: [null, ...[1, '5', '3', 0, 2].map(code => ({ businessId: 'c', code }))],
      };
      const { screen } = openScreen(TimerEditor, { productClassifyBusinessId, fenLu });
      await flushPromises();
      expect(getRequestTexts(commandsPath)).toEqual(['{businessId:"d1"}']);
      expect(screen.commands.commandList?.map(({ code }) => code).join('')).toBe(codes);
    },
  );

  const loopWithoutCommands = { xunHuanInfo: { businessId: 'l1', zhouQiShiChang: '1|30', suiHouShiJian: '0030' } };
  test.each([
    ['a timer', () => openScreen(TimerEditor, { zhiXingCommandBusinessid: '' }), ['zhiXingCommandBusinessid']],
    ['a delay', () => openScreen(DelayEditor, { zhiXingCommandBusinessid: '' }), ['zhiXingCommandBusinessid']],
    ['a loop', () => openScreen(LoopEditor, loopWithoutCommands), ['kaiShiZhiXingCommandid', 'suiHouZhiXingCommandid']],
  ])('asks for each command that the user has not chosen for %s', async (_, open, commandFields) => {
    const { screen, navigation } = open();
    const save = () => ('saveXunHuan' in screen ? screen.saveXunHuan() : screen.saveDingShi());
    await flushPromises();
    for (const field of commandFields) {
      clearToasts();
      await save();
      expect(toasts.middle).toMatchObject({ text: 'Please select the operation to perform' });
      Object.assign(screen.state, { [field]: 'on' });
    }
    expect([getRequestTexts(createPath), getRequestTexts(updatePath), navigation.closeCount]).toEqual([[], [], 0]);
    await save();
    expect(toasts.middle?.text).toBe('Done');
  });

  test('does not save a timer without a command while the commands could not be loaded', async () => {
    Object.assign(backEnd.answers, { [commandsPath]: undefined });
    const { screen } = openScreen(TimerEditor, { zhiXingCommandBusinessid: '' });
    await flushPromises();
    await screen.saveDingShi();
    expect([screen.commands.hasLoadingFailed, toasts.middle?.text, getRequestTexts(createPath)]).toEqual([
      true,
      'Network anomaly',
      [],
    ]);
    backEnd.answers[commandsPath] = { result: [{ businessId: 'on', code: 1, name: 'On' }] };
    await advanceTime(1000);
    expect([screen.commands.hasLoadingFailed, screen.commands.commandList]).toMatchObject([
      false,
      [{ businessId: 'on' }],
    ]);
  });

  const loop = { xunHuanInfo: { businessId: 'l1', zhouQiShiChang: '1|0', kaiShiZhiXingCommandid: 'c0' } };
  test.each([
    ['refDingShiList refDingShiGeShuList', () => openScreen(TimerEditor)],
    ['refYanShiShiList refYanShiGeShuList', () => openScreen(DelayEditor)],
    ['refSheBeiXunHuan', () => openScreen(LoopEditor, loop)],
  ])(
    'emits %s after a failed save too, which says why it failed, even if the editor has closed',
    async (names, open) => {
      const openEditor = async () => {
        const { screen, navigation } = open();
        await flushPromises();
        events = [];
        return {
          screen,
          navigation,
          save: () => ('saveXunHuan' in screen ? screen.saveXunHuan() : screen.saveDingShi()),
        };
      };
      const setAnswer = (body?: object) => Object.assign(backEnd.answers, { [createPath]: body, [updatePath]: body });
      const refusal = { success: false, errorMsg: ['Please login again'], successMsg: ['Done'] };
      for (const [body, message] of [...failures, [refusal, 'Please login again']] as const) {
        const { navigation, save } = await openEditor();
        setAnswer(body);
        await save();
        expect([takeToast(), events, navigation.openedRoutes]).toEqual([message, [names.split(' ')[0]], []]);
      }
      for (const body of [undefined, refusal, successAnswer]) {
        const { screen, navigation, save } = await openEditor();
        setAnswer(body);
        void save();
        screen.unmount();
        events = [];
        await flushPromises();
        expect([takeToast(), events.join(' '), navigation.closeCount]).toEqual([undefined, names, 0]);
      }
    },
  );
});

describe('the timer editor', () => {
  test('creates a timer with a date and time, and requires a weekday for a weekly timer', async () => {
    const { screen, navigation } = openScreen(TimerEditor, { fenLu: 2 });
    await flushPromises();
    screen.openPicker();
    screen.onDateTimePicked(new Date(2024, 3, 30, 9, 9));
    expect(screen.state.picker).toBe('time');
    screen.onDateTimePicked(new Date(2000, 0, 1, 23, 15));
    await screen.saveDingShi();
    expect([toasts.middle?.text, events, navigation.closeCount]).toEqual(['Done', ['refDingShiList'], 1]);

    // Continue with the same editor, as if the user had closed the overlay before the response.
    backEnd.answers[listPath] = {
      result: [{ businessId: 'new', state: 0, zhiXingTime: +new Date(2024, 3, 30, 23, 15) }],
    };
    screen.changeType('1');
    screen.changeXingQi(0);
    await screen.saveDingShi();
    expect(toasts.middle?.text).toBe('Choose at least one day');
    screen.changeXingQi(1);
    screen.changeXingQi(5);
    screen.openPicker();
    screen.onDateTimePicked(new Date(2000, 0, 1, 20, 0));
    await screen.saveDingShi();
    const rest = 'zhiXingTime:"2024-05-01 05:15",userDeviceBusinessId:"d1"';
    expect([...getRequestTexts(createPath), ...getRequestTexts(updatePath)]).toEqual([
      `{type:"0",zhiXingCommandBusinessid:"c0",xingQi:"10000000",kaiShiTime:"2024-02-01 06:30",${rest},fenLu:"2"}`,
      `{state:"0",businessId:"new",type:"1",zhiXingCommandBusinessid:"",xingQi:"01000100",kaiShiTime:"2024-02-01 03:00",${rest}}`,
    ]);
  });

  test('changes only the edited fields, and keeps those that another phone has changed meanwhile', async () => {
    const stored = { businessId: 'r1', type: 1, state: 0, fenLu: 1, xingQi: '00100001', kaiShiTime: 1_704_067_200_000 };
    const { screen } = openScreen(TimerEditor, parseDingShiRecord({ ...stored, zhiXingCommandBusinessid: 'c5' }));
    const now = { ...stored, state: 1, kaiShiTime: 1_704_070_800_000, zhiXingCommandBusinessid: 'c5' };
    backEnd.answers[listPath] = { result: [{ ...stored, businessId: 'r0' }, now] };
    screen.changeXingQi(6);
    await screen.saveDingShi();
    backEnd.answers[listPath] = { result: [{ ...now, xingQi: '00100011', zhiXingTime: Date.now() }] };
    screen.changeXingQi(0);
    await screen.saveDingShi();
    const sent = (xingQi: string) =>
      `{state:"1",businessId:"r1",type:"1",zhiXingCommandBusinessid:"c5",xingQi:"${xingQi}",kaiShiTime:"2024-01-01 09:00",zhiXingTime:"2024-02-01 06:30",userDeviceBusinessId:"d1"}`;
    expect(getRequestTexts(updatePath)).toEqual([sent('00100011'), sent('10100011')]);
  });

  test.each([
    ['earlier today', '2024-01-31T09:15', '2024-02-01 09:15'],
    ['in the present minute', '2024-01-31T23:30', '2024-01-31 23:30'],
    ['next week', '2024-02-07T09:15', '2024-02-07 09:15'],
  ])(
    'a timer that runs once at a time %s is saved for the next moment at which this time comes',
    async (_, time, run) => {
      const { screen } = openScreen(TimerEditor);
      await flushPromises();
      const chosenTime = new Date(time);
      screen.openPicker();
      screen.onDateTimePicked(chosenTime);
      screen.onDateTimePicked(chosenTime);
      expect(DateUtils.formatDate(screen.nextRun, 'yyyy-MM-dd hh:mm')).toBe(run);
      await screen.saveDingShi();
      expect(getRequestTexts(createPath)[0]).toContain(`zhiXingTime:"${DateUtils.formatBjTime(new Date(run))}"`);
    },
  );

  test('the picker opens on the time that the page shows, and stays open for a day that is over', async () => {
    const zhiXingTime = +new Date(2024, 0, 30, 9, 15);
    const { screen } = openScreen(TimerEditor, { ...parseDingShiRecord({ businessId: 'r1', type: '0', zhiXingTime }) });
    await flushPromises();
    expect(screen.shownTime).toEqual(new Date(2024, 1, 1, 9, 15));
    screen.openPicker();
    screen.onDateTimePicked(new Date(2024, 0, 30, 23, 59));
    expect([toasts.middle?.text, screen.state.picker, screen.shownTime]).toEqual([
      'This day has passed',
      'date',
      new Date(2024, 1, 1, 9, 15),
    ]);
    screen.onDateTimePicked(new Date(2024, 0, 31, 0, 0));
    screen.onDateTimePicked(new Date(2000, 0, 1, 23, 45));
    expect(screen.shownTime).toEqual(new Date(2024, 0, 31, 23, 45));
    // The time of day stays the same if the user taps on "Repeat", and then on "Just the once" again.
    screen.changeType('1');
    expect(DateUtils.formatDate(screen.shownTime, 'HH:mm')).toBe('23:45');
    screen.openPicker();
    screen.onDateTimePicked(new Date(2000, 0, 1, 9, 30));
    screen.changeType('0');
    expect(screen.shownTime).toEqual(new Date(2024, 1, 1, 9, 30));
  });

  test.each([
    ['is lost', 0, undefined],
    ['comes after the user has closed the overlay', 3000, successAnswer],
  ])(
    'the next Save changes the new timer instead of creating a second one if the response %s',
    async (_, ms, answer) => {
      const { screen } = openScreen(TimerEditor);
      await flushPromises();
      const stored: object[] = [{ businessId: 'other', type: 0, xingQi: '10000000', zhiXingCommandBusinessid: 'c0' }];
      backEnd.answers[listPath] = { result: stored };
      backEnd.answers[createPath] = async () => {
        await new Promise(resolve => setTimeout(resolve, ms));
        const { kaiShiTime, zhiXingTime } = screen.state;
        stored.push({ ...stored[0], businessId: 'new', kaiShiTime: +kaiShiTime, zhiXingTime: +zhiXingTime });
        return answer;
      };
      void screen.saveDingShi();
      await advanceTime(100);
      screen.waitingOverlay.hide?.();
      screen.changeType('1');
      void screen.saveDingShi();
      await advanceTime(5000);
      expect([getRequestTexts(createPath).length, getRequestTexts(updatePath)]).toEqual([
        1,
        [expect.stringContaining('businessId:"new",type:"1"')],
      ]);
    },
  );

  test('merges the changes into the stored timer, and saves nothing if that can not be loaded', async () => {
    const stored = { businessId: 'r1', type: 1, state: 0, zhiXingCommandBusinessid: 'c0' };
    const { screen, navigation } = openScreen(TimerEditor, parseDingShiRecord(stored));
    await flushPromises();
    Object.assign(backEnd.answers, { [listPath]: undefined });
    screen.changeXingQi(1);
    await screen.saveDingShi();
    expect([toasts.middle?.text, getRequestTexts(updatePath), navigation.closeCount]).toEqual([
      'Network anomaly',
      [],
      0,
    ]);

    const states = [0, 1];
    backEnd.answers[listPath] = async () => {
      const result = [{ ...stored, state: states.shift() }];
      await new Promise(resolve => setTimeout(resolve, 500));
      return { result };
    };
    void screen.saveDingShi();
    screen.waitingOverlay.hide!();
    await advanceTime(1000);
    expect(getRequestTexts(updatePath)).toEqual([expect.stringContaining('state:"1"')]);

    void screen.saveDingShi();
    screen.waitingOverlay.hide!();
    screen.changeXingQi(2);
    void screen.saveDingShi();
    await advanceTime(2000);
    expect(getRequestTexts(updatePath).slice(1)).toEqual([expect.stringContaining('xingQi:"01100000"')]);
  });

  test('a correction during a slow save is not lost, even after several corrections', async () => {
    const stored = { businessId: 'r1', type: 1, state: 0, xingQi: '01000000', zhiXingCommandBusinessid: 'c0' };
    const { screen } = openScreen(TimerEditor, parseDingShiRecord(stored));
    await flushPromises();
    const getSavedWeekdays = () => getRequestTexts(updatePath).map(sent => sent?.match(/[01]{8}/)?.[0]);
    const answerDelays = [3000, 9000, 0];
    backEnd.answers[listPath] = () => ({ result: [{ ...stored, xingQi: getSavedWeekdays().at(-1) ?? stored.xingQi }] });
    backEnd.answers[updatePath] = () =>
      new Promise(resolve => setTimeout(resolve, answerDelays.shift(), successAnswer));
    for (const ms of [100, 3000, 100]) {
      screen.changeXingQi(2);
      void screen.saveDingShi();
      await advanceTime(ms);
      screen.waitingOverlay.hide?.();
    }
    expect(getSavedWeekdays()).toEqual(['01100000', '01000000', '01100000']);
  });

  test('closes when the list shows the new timer, but stays open if the user has closed the overlay', async () => {
    const { screen: list } = openScreen(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.timer);
    await flushPromises();
    backEnd.answers[listPath] = () =>
      new Promise(resolve => setTimeout(resolve, 500, { result: [{ businessId: 'new' }] }));
    const [first, second] = [openScreen(TimerEditor), openScreen(TimerEditor)];
    void first.screen.saveDingShi();
    void second.screen.saveDingShi();
    second.screen.waitingOverlay.hide!();
    await advanceTime(499);
    expect([first.navigation.closeCount, list.state.dingShiList]).toEqual([0, []]);
    await advanceTime(500);
    expect([first.navigation.closeCount, second.navigation.closeCount, list.state.dingShiList?.length]).toEqual([
      1, 0, 1,
    ]);
  });
});

describe('the delay editor', () => {
  test.each([
    ['2024-01-31T22:30:40Z', 1, 0, 30, '2024-02-01T23:00:40Z'],
    ['2024-01-31T22:30:40Z', 365, 23, 59, '2025-01-31T22:29:40Z'],
    ['2024-10-27T01:30:00Z', 0, 0, 5, '2024-10-27T01:35:00Z'],
    ['2024-10-27T00:30:00Z', 0, 1, 0, '2024-10-27T01:30:00Z'],
    ['2024-10-26T10:00:00Z', 1, 0, 0, '2024-10-27T11:00:00Z'],
  ])('a delay from %s for %i days and %i:%i hours ends at %s', (now, day, hour, minute, due) => {
    vi.setSystemTime(new Date(now));
    const stored = { businessId: 'r1', yanShiTian: day, yanShiXiaoShi: hour, yanShiFenZhong: minute };
    expect(openScreen(DelayEditor, parseDingShiRecord(stored)).screen.state.zhiXingTime).toEqual(new Date(due));
  });

  test('a delay starts when the user moves a wheel, or with Save if it would be over by then', async () => {
    const open = (yanShiTian: string) =>
      openScreen(
        DelayEditor,
        parseDingShiRecord({ businessId: 'r1', yanShiTian, yanShiXiaoShi: '', zhiXingCommandBusinessid: 'c0' }),
      ).screen;
    const added = openScreen(DelayEditor).screen;
    const [changed, short] = [open('03'), open('0')];
    await advanceTime(30_000);
    await added.saveDingShi();
    await advanceTime(30_000);
    changed.onWheelChange('minute', 5);
    short.onWheelChange('minute', 1);
    await advanceTime(60_000);
    await changed.saveDingShi();
    await short.saveDingShi();
    expect([...getRequestTexts(createPath), ...getRequestTexts(updatePath)]).toEqual([
      '{type:"2",zhiXingCommandBusinessid:"c0",yanShiTian:"0",yanShiXiaoShi:"0",yanShiFenZhong:"0",kaiShiTime:"2024-02-01 06:30",zhiXingTime:"2024-02-01 06:31",userDeviceBusinessId:"d1",fenLu:""}',
      '{businessId:"r1",type:"2",zhiXingCommandBusinessid:"c0",yanShiTian:"3",yanShiXiaoShi:"0",yanShiFenZhong:"5",kaiShiTime:"2024-02-01 06:31",zhiXingTime:"2024-02-04 06:36",userDeviceBusinessId:"d1"}',
      '{businessId:"r1",type:"2",zhiXingCommandBusinessid:"c0",yanShiTian:"0",yanShiXiaoShi:"0",yanShiFenZhong:"1",kaiShiTime:"2024-02-01 06:32",zhiXingTime:"2024-02-01 06:33",userDeviceBusinessId:"d1"}',
    ]);
  });

  test('always sends the duration together with the times, although another phone has changed the times', async () => {
    const stored = { businessId: 'r1', type: 2, yanShiFenZhong: '30', zhiXingCommandBusinessid: 'c0' };
    const { screen } = openScreen(DelayEditor, parseDingShiRecord(stored));
    await flushPromises();
    backEnd.answers[listPath] = { result: [{ ...stored, kaiShiTime: 0, zhiXingTime: 0 }] };
    await screen.saveDingShi();
    await screen.saveDingShi();
    const durationAndTimes = 'yanShiFenZhong:"30",kaiShiTime:"2024-02-01 06:30",zhiXingTime:"2024-02-01 07:00"';
    expect(getRequestTexts(updatePath)).toEqual([
      expect.stringContaining(durationAndTimes),
      expect.stringContaining(durationAndTimes),
    ]);
  });
});

describe('the loop editor', () => {
  test.each([
    ['1|75', '0030', 1, 45, '1|75 0030'],
    ['198|118', '9959', 99, 59, '198|118 9959'],
    ['2|0', undefined, 2, 0, '2|0 0000'],
    ['0|45', '0100', 0, 0, '1|0 0100'],
    ['soon', '30', 0, 0, '0|0 0000'],
  ])('reads the period %s with the follow-up time %s', (round, followUp, hours, minutes, again) => {
    const spans = parseLoopTimes(round, followUp);
    expect(spans.zhouQi).toEqual({ hours, minutes });
    expect(Object.values(formatLoopTimes(spans)).join(' ')).toBe(again);
  });

  test.each([
    ['is answered late', successAnswer, 0],
    ['creates a loop, but whose response is lost', undefined, 0],
    ['is answered, while the next requests for the loop are lost', successAnswer, 3],
  ])('the device screen never offers to create a second loop after a request that %s', async (_, answer, lostReads) => {
    const loops: object[] = [];
    let lost = 0;
    backEnd.answers[listPath] = () => (lost-- > 0 ? undefined : { result: loops });
    const { screen: device, navigation } = openScreen(class extends Screen {});
    const schedules = new Schedules(device, { businessId: 'd1', macAddress: 'M' });
    schedules.load();
    await flushPromises();

    backEnd.answers[createPath] = async () => {
      await new Promise(resolve => setTimeout(resolve, 3000));
      loops.push({ businessId: 'new', state: '0' });
      lost = lostReads;
      return answer;
    };
    const { screen } = openScreen(LoopEditor);
    await flushPromises();
    Object.assign(screen.state, { zhouQi: { hours: 1, minutes: 0 }, kaiShiZhiXingCommandid: 'on' });
    void screen.saveXunHuan();
    screen.unmount();
    await advanceTime(100);
    void schedules.openLoop();
    await advanceTime(4000);
    expect(toasts.middle?.text).toBe(lostReads ? 'Failed to get circular information ' : undefined);
    lost = 0;
    if (lostReads) void schedules.openLoop();
    await flushPromises();
    expect(navigation.openedRoutes).toEqual([
      ['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'd1', xunHuanInfo: loops[0] }],
    ]);
  });

  test.each([
    [{ success: false, errorMsg: ['Busy'] }, 'Busy'],
    [{ success: false }, 'Operation failed'],
    [undefined, 'Network anomaly'],
  ])(
    'does not save or delete a loop if loading the existing one fails with %j, and says why',
    async (answer, message) => {
      const { screen } = openScreen(LoopEditor);
      await flushPromises();
      Object.assign(screen.state, { zhouQi: { hours: 1, minutes: 0 }, kaiShiZhiXingCommandid: 'on' });
      Object.assign(backEnd.answers, { [listPath]: answer });
      for (const change of [() => screen.saveXunHuan(), () => screen.deleteXunHuan()]) {
        clearToasts();
        await change();
        expect([toasts.middle, getRequestTexts(createPath)]).toMatchObject([{ text: message }, []]);
      }
    },
  );

  test('a loop that another phone has switched off stays off, unless the user has touched the switch', async () => {
    const loop = { businessId: 'l1', state: '0', zhouQiShiChang: '1|0', kaiShiZhiXingCommandid: 'on' };
    const { screen } = openScreen(LoopEditor, { xunHuanInfo: loop });
    await flushPromises();
    backEnd.answers[listPath] = { result: [{ ...loop, state: '1' }] };
    const save = async () => {
      await screen.saveXunHuan();
      return [
        getRequestTexts(updatePath)
          .at(-1)
          ?.match(/state:"(.)"/)?.[1],
        screen.state.status,
      ];
    };
    expect(await save()).toEqual(['1', '1']);
    screen.setEnabled(true);
    Object.assign(backEnd.answers, { [updatePath]: undefined });
    expect(await save()).toEqual(['0', '0']);
    // The response was lost, so the loop may be on. The user has changed their mind, and this must be sent too.
    screen.setEnabled(false);
    backEnd.answers[listPath] = { result: [loop] };
    backEnd.answers[updatePath] = successAnswer;
    expect(await save()).toEqual(['1', '1']);
    expect(await save()).toEqual(['0', '0']);
  });

  test('rejects a day that is over, except for the day on which the loop has started', async () => {
    const start = new Date(2024, 0, 3, 9, 15);
    const { screen } = openScreen(LoopEditor, { xunHuanInfo: { businessId: 'l1', kaiShiTime: +start } });
    const pickDay = (day: number) => {
      screen.state.picker = 'date';
      screen.onDateTimePicked(new Date(2024, 0, day, 9, 15));
      return [takeToast(), screen.state.picker, screen.state.kaiShiTime.getDate()];
    };
    expect([pickDay(4), pickDay(31), pickDay(3)]).toEqual([
      ['This day has passed', 'date', 3],
      [undefined, 'time', 31],
      [undefined, 'time', 3],
    ]);
  });

  test.each([
    ['the response', 3000, 3000],
    ['half a minute, if there is no response', 1e9, 30_000],
  ])('a device screen that opens while a loop is created waits for %s', async (_, answerAfter, opensAfter) => {
    const loops: object[] = [];
    backEnd.answers[listPath] = () => ({ result: loops });
    backEnd.answers[createPath] = () => new Promise(resolve => setTimeout(resolve, answerAfter, successAnswer));
    const { screen } = openScreen(LoopEditor);
    await flushPromises();
    Object.assign(screen.state, { zhouQi: { hours: 1, minutes: 0 }, kaiShiZhiXingCommandid: 'on' });
    void screen.saveXunHuan();
    screen.unmount();

    const { screen: device, navigation } = openScreen(class extends Screen {});
    const schedules = new Schedules(device, { businessId: 'd1', macAddress: 'M' });
    schedules.load();
    await advanceTime(100);
    void schedules.openLoop();
    await advanceTime(1000);
    loops.push({ businessId: 'new', state: '0' });
    await advanceTime(opensAfter);
    expect(navigation.openedRoutes).toEqual([
      ['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'd1', xunHuanInfo: loops[0] }],
    ]);
  });

  test('checks the input, creates only one loop for two taps on Save, then updates and deletes it', async () => {
    const loops: object[] = [];
    backEnd.answers[listPath] = { result: loops };
    const { screen, navigation } = openScreen(LoopEditor, { fenLu: '1' });
    await flushPromises();
    const { state } = screen;
    const choose = (span: 'zhouQi' | 'suiHou', number: number) => {
      state.editedNumber = { span, part: 'minutes' };
      screen.onNumberChosen(number);
    };
    await screen.deleteXunHuan();
    expect(toasts.middle?.text).toBe('Unsaved loop settings do not need to be deleted');
    screen.setFollowUpEnabled(true);
    await screen.saveXunHuan();
    expect(toasts.middle?.text).toBe('The execution time can not be 0');
    choose('suiHou', 30);
    await screen.saveXunHuan();
    expect(toasts.middle?.text).toBe('The execution cycle should not be 0');
    choose('zhouQi', 45);
    Object.assign(state, { kaiShiZhiXingCommandid: 'on', suiHouZhiXingCommandid: 'off' });

    // The back end creates the loop, but the response is lost.
    backEnd.answers[createPath] = () => void loops.push({ businessId: 'new' });
    await Promise.all([screen.saveXunHuan(), screen.saveXunHuan()]);
    screen.setFollowUpEnabled(false);
    screen.setEnabled(false);
    await screen.saveXunHuan();
    // The device's screen reloads the loop, because the first save may have been successful.
    expect([events.splice(0), navigation.closeCount]).toEqual([['refSheBeiXunHuan'], 0]);
    await screen.deleteXunHuan();
    screen.unmount();
    expect([events, navigation.closeCount]).toEqual([['refSheBeiXunHuan', 'refSheBeiXunHuan'], 1]);
    expect([createPath, updatePath, '/api/device/deleteDingShi'].flatMap(getRequestTexts)).toEqual([
      '{type:"3",kaiShiZhiXingCommandid:"on",suiHouZhiXingCommandid:"off",kaiShiTime:"2024-02-01 06:30",userDeviceBusinessId:"d1",zhouQiShiChang:"0|75",suiHouShiJian:"0030",state:"0",fenLu:"1"}',
      '{type:"3",kaiShiZhiXingCommandid:"on",suiHouZhiXingCommandid:"",kaiShiTime:"2024-02-01 06:30",userDeviceBusinessId:"d1",zhouQiShiChang:"0|45",suiHouShiJian:"0000",state:"1",businessId:"new",fenLu:"1"}',
      '{businessId:"new",userDeviceBusinessId:"d1"}',
    ]);
  });
});
