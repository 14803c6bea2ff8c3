import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { mockBackEnd, mockBroker, mockNavigation } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { Schedules } from '../../kit/schedules/Schedules';
import { DelayEditor } from './DelayEditor';
import { delayLines, timerLines } from './lines';
import { decodeLoop, encodeLoop } from './loop';
import { LoopEditor } from './LoopEditor';
import { parseDingShiRecord } from './record';
import { recordKinds, RecordList } from './RecordList';
import { TimerEditor } from './TimerEditor';

const all = '/api/device/getAllDingShi';
const create = '/api/device/createDingShi';
const update = '/api/device/updateDingShi';
const commands = '/api/userDevice/getDeviceCommand';
const done = { successMsg: ['Done'], result: { businessId: 'new' } };

let backEnd: ReturnType<typeof mockBackEnd>;
let broker: ReturnType<typeof mockBroker>;
let events: string[];
const opened: { unmount(): void }[] = [];
beforeEach(() => {
  // 23:30:40 in Berlin, and the next morning at UTC+8.
  vi.useFakeTimers({ now: new Date('2024-01-31T22:30:40Z') });
  setLanguage('en');
  broker = mockBroker();
  backEnd = mockBackEnd({
    [create]: done,
    [update]: done,
    [`${update}State`]: done,
    '/api/device/deleteDingShi': done,
    [commands]: { result: [] },
    [all]: { result: [] },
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
afterEach(() => opened.splice(0).forEach(screen => screen.unmount()));

function open<S extends Pick<Screen, 'mount' | 'unmount'>, Row extends unknown[]>(
  Class: new (place: never, ...row: Row) => S,
  params: object = {},
  ...row: Row
) {
  const navigation = mockNavigation({ deviceBusinessId: 'd1', ...params });
  const screen = new Class(navigation as never, ...row);
  screen.mount();
  opened.push(screen);
  return { screen, navigation };
}
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const textsTo = (path: string) => backEnd.requests.filter(asked => asked.path === path).map(({ text }) => text);

describe('the lists', () => {
  const noon = Date.UTC(2024, 0, 1, 11);
  const timer = { businessId: 'r1', kaiShiTime: noon, zhiXingTime: noon + 90_000, zhiXingCommandName: 'On' };
  const weekly = 'Execution time:12:00 | Execution action:On';
  test.each([
    [timerLines, { type: 0 }, 'Just the once | Execution time:2024-01-01 12:01 | Execution action:On'],
    [
      timerLines,
      { type: '0', zhiXingWanCheng: 1, zhiXingTime: null },
      'Just the once | Execution time:-- | Execution action:OnCompleted',
    ],
    [timerLines, { type: '1', xingQi: '01000100', zhiXingWanCheng: '1' }, `Every MON FRI  | ${weekly}`],
    [timerLines, { type: '1', xingQi: '11111110' }, `Every Day | ${weekly}`],
    [timerLines, { type: '1', xingQi: '11111111' }, `Every SUN MON TUE WED THU FRI SAT  | ${weekly}`],
    [timerLines, { type: '7' }, `Every | ${weekly}`],
    [
      delayLines,
      { type: 2, yanShiTian: 0, yanShiFenZhong: '05', zhiXingWanCheng: 0 },
      'From:2024-01-01 12:00 | Delay:0 Day 05 Minute | Execution time:2024-01-01 12:01 | Execution action:On',
    ],
    [delayLines, { type: '0' }, ''],
  ])('what a row says: %#', (linesOf, fields, text) => {
    const lines = linesOf(parseDingShiRecord({ ...timer, ...fields })!);
    expect(lines.map(([one]) => `${one!.label ?? ''}${one!.value}${one!.badgeText ?? ''}`).join(' | ')).toBe(text);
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
  ])('loads, switches, deletes and hears of runs: $count', async ({ kind, fenLu, load, switched, after, count }) => {
    backEnd.answers[all] = { result: [null, 'x', { ...timer, type: 2, state: 0, zhiXingCommandBusinessid: 'c1' }] };
    const { screen } = open(RecordList, { businessId: 'd1', macAddress: 'M', fenLu }, kind);
    await settle();
    expect(broker.subscribed).toEqual([['returntimerstateM', 0]]);
    expect(screen.state.dingShiList).toHaveLength(1);
    await screen.updateState(screen.state.dingShiList![0]!);
    screen.state.deleting = screen.state.dingShiList![0]!;
    await screen.deleteDingShi();
    const deleted = '{businessId:"r1",userDeviceBusinessId:"d1"}';
    expect(backEnd.requests.splice(0).map(({ text }) => text)).toEqual([load, switched, load, deleted, load]);

    backEnd.answers[all] = { success: false, errorMsg: ['Please login again'] };
    for (const text of ['{state:1}', '{broken', '[1]']) broker.deliver('returntimerstateM', text);
    broker.deliver('returntimerstateOther', '{}');
    await settle(after - 1);
    expect(backEnd.requests).toEqual([]);
    await settle(1);
    expect(backEnd.requests).toHaveLength(2);
    expect([toasts.middle?.text, screen.state.dingShiList?.length]).toEqual(['Please login again', 1]);

    broker.deliver('returntimerstateM', '{}');
    screen.unmount();
    expect(events).toEqual([count, 'refSheBeiZaiXian']);
    emit(kind.reloadOn);
    await settle(after);
    expect(backEnd.requests).toHaveLength(2);
  });
});

test('a timer that was switched off stays off when an older list comes late, and one that was deleted is gone though the list was lost', async () => {
  const list = (state: string) => ({ result: [{ businessId: 'r1', state }] });
  const { screen } = open(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.timer);
  const shown = () => screen.state.dingShiList?.map(({ state }) => state).join();
  const answers: (object | undefined)[] = [list('0'), new Promise(late => setTimeout(late, 500, list('0'))), list('1')];
  backEnd.answers[all] = () => answers.shift();
  await screen.getAllDingShi();
  emit('refDingShiList');
  await screen.updateState(screen.state.dingShiList![0]!);
  await settle(500);
  expect(shown()).toBe('1');

  answers.push(undefined, { result: [] });
  screen.state.deleting = screen.state.dingShiList![0]!;
  void screen.deleteDingShi();
  await settle(1000);
  expect([shown(), screen.state.isLost]).toEqual(['', false]);
  void screen.getAllDingShi();
  await settle(1000);
  expect(screen.state.isLost).toBe(true);
});

describe('every editor', () => {
  const { thermostatClassId, thermostatV2ClassId, relaySwitchClassId } = settings.products;
  test.each([
    [undefined, '3', '10'],
    [relaySwitchClassId, '3', '10'],
    [thermostatClassId, '1', '10'],
    [thermostatClassId, '3', '32'],
    [thermostatV2ClassId, 3, '32'],
  ])('class %s, channel %s is offered %s', async (productClassifyBusinessId, fenLu, codes) => {
    backEnd.answers[commands] = { result: [null, ...[1, '5', '3', 0, 2].map(code => ({ businessId: 'c', code }))] };
    const { screen } = open(TimerEditor, { productClassifyBusinessId, fenLu });
    await settle();
    expect(textsTo(commands)).toEqual(['{businessId:"d1"}']);
    expect(screen.commands.commandList?.map(({ code }) => code).join('')).toBe(codes);
  });

  test('a timer whose commands are still to come is not saved without one', async () => {
    Object.assign(backEnd.answers, { [commands]: undefined });
    const { screen } = open(TimerEditor);
    await settle();
    await screen.saveDingShi();
    expect([screen.commands.isLost, toasts.middle?.text, textsTo(create)]).toEqual([true, 'Network anomaly', []]);
    backEnd.answers[commands] = { result: [{ businessId: 'on', code: 1, name: 'On' }] };
    await settle(1000);
    expect([screen.commands.isLost, screen.commands.commandList]).toMatchObject([false, [{ businessId: 'on' }]]);
  });

  const loop = { xunHuanInfo: { businessId: 'l1', zhouQiShiChang: '1|0' } };
  test.each([
    ['refDingShiList refDingShiGeShuList', () => open(TimerEditor)],
    ['refYanShiShiList refYanShiGeShuList', () => open(DelayEditor)],
    ['refSheBeiXunHuan', () => open(LoopEditor, loop)],
  ])('only a success tells %s, also when the user has left', async (told, editor) => {
    const { screen, navigation } = editor();
    await settle();
    const save = () => ('saveXunHuan' in screen ? screen.saveXunHuan() : screen.saveDingShi());
    const answer = (body?: object) => Object.assign(backEnd.answers, { [create]: body, [update]: body });
    answer(undefined);
    await save();
    expect(toasts.middle).toBeUndefined();
    answer({ success: false, errorMsg: ['Please login again'], successMsg: ['Done'] });
    await save();
    expect([toasts.middle?.text, events, navigation.openedRoutes]).toEqual(['Please login again', [], []]);

    answer(done);
    void save();
    screen.unmount();
    events = [];
    await settle();
    expect([toasts.middle?.text, events.join(' '), navigation.closeCount]).toEqual(['Please login again', told, 0]);
  });
});

describe('a timer', () => {
  test('a new one: date, then time; weekly it needs a day', async () => {
    const { screen, navigation } = open(TimerEditor, { fenLu: 2 });
    await settle();
    screen.pickTime();
    screen.onPicked(new Date(2024, 3, 30, 9, 9));
    expect(screen.state.picker).toBe('time');
    screen.onPicked(new Date(2000, 0, 1, 23, 15));
    await screen.saveDingShi();
    expect([toasts.middle?.text, events, navigation.closeCount]).toEqual(['Done', ['refDingShiList'], 1]);

    // As if the page were still there: "waiting..." was taken away.
    backEnd.answers[all] = { result: [{ businessId: 'new', state: 0, zhiXingTime: +new Date(2024, 3, 30, 23, 15) }] };
    screen.changeType('1');
    screen.changeXingQi(0);
    await screen.saveDingShi();
    expect(toasts.middle?.text).toBe('Choose at least one day');
    screen.changeXingQi(1);
    screen.changeXingQi(5);
    screen.pickTime();
    screen.onPicked(new Date(2000, 0, 1, 20, 0));
    await screen.saveDingShi();
    const rest = 'zhiXingTime:"2024-05-01 05:15",userDeviceBusinessId:"d1"';
    expect([...textsTo(create), ...textsTo(update)]).toEqual([
      `{type:"0",zhiXingCommandBusinessid:"",xingQi:"10000000",kaiShiTime:"2024-02-01 06:30",${rest},fenLu:"2"}`,
      `{state:"0",businessId:"new",type:"1",zhiXingCommandBusinessid:"",xingQi:"01000100",kaiShiTime:"2024-02-01 03:00",${rest}}`,
    ]);
  });

  test('a stored one keeps its last character, a command that is not offered, and what another phone has changed since', async () => {
    const stored = { businessId: 'r1', type: 1, state: 0, fenLu: 1, xingQi: '00100001', kaiShiTime: 1_704_067_200_000 };
    const { screen } = open(TimerEditor, parseDingShiRecord({ ...stored, zhiXingCommandBusinessid: 'c5' }));
    const now = { ...stored, state: 1, kaiShiTime: 1_704_070_800_000, zhiXingCommandBusinessid: 'c5' };
    backEnd.answers[all] = { result: [{ ...stored, businessId: 'r0' }, now] };
    screen.changeXingQi(6);
    await screen.saveDingShi();
    backEnd.answers[all] = { result: [{ ...now, xingQi: '00100011', zhiXingTime: Date.now() }] };
    screen.changeXingQi(0);
    await screen.saveDingShi();
    const sent = (xingQi: string) =>
      `{state:"1",businessId:"r1",type:"1",zhiXingCommandBusinessid:"c5",xingQi:"${xingQi}",kaiShiTime:"2024-01-01 09:00",zhiXingTime:"2024-02-01 06:30",userDeviceBusinessId:"d1"}`;
    expect(textsTo(update)).toEqual([sent('00100011'), sent('10100011')]);
  });

  test('a stored one is saved as it stands by then, and not at all when nobody tells', async () => {
    const { screen, navigation } = open(TimerEditor, parseDingShiRecord({ businessId: 'r1', type: 1, state: 0 }));
    await settle();
    Object.assign(backEnd.answers, { [all]: undefined });
    screen.changeXingQi(1);
    await screen.saveDingShi();
    expect([toasts.middle?.text, textsTo(update), navigation.closeCount]).toEqual(['Network anomaly', [], 0]);

    const states = [0, 1];
    backEnd.answers[all] = async () => {
      const result = [{ businessId: 'r1', type: 1, state: states.shift() }];
      await new Promise(late => setTimeout(late, 500));
      return { result };
    };
    void screen.saveDingShi();
    screen.waitingOverlay.hide!();
    await settle(1000);
    expect(textsTo(update)).toEqual([expect.stringContaining('state:"1"')]);

    void screen.saveDingShi();
    screen.waitingOverlay.hide!();
    screen.changeXingQi(2);
    void screen.saveDingShi();
    await settle(2000);
    expect(textsTo(update).slice(1)).toEqual([expect.stringContaining('xingQi:"01100000"')]);
  });

  test('what is put right while its save is under way stays so, however often', async () => {
    const stored = { businessId: 'r1', type: 1, state: 0, xingQi: '01000000' };
    const { screen } = open(TimerEditor, parseDingShiRecord(stored));
    await settle();
    const saved = () => textsTo(update).map(sent => sent?.match(/[01]{8}/)?.[0]);
    const answersTake = [3000, 9000, 0];
    backEnd.answers[all] = () => ({ result: [{ ...stored, xingQi: saved().at(-1) ?? stored.xingQi }] });
    backEnd.answers[update] = () => new Promise(late => setTimeout(late, answersTake.shift(), done));
    for (const ms of [100, 3000, 100]) {
      screen.changeXingQi(2);
      void screen.saveDingShi();
      await settle(ms);
      screen.waitingOverlay.hide?.();
    }
    expect(saved()).toEqual(['01100000', '01000000', '01100000']);
  });

  test('its editor closes once the list shows it, and not over what was changed after "waiting..." was taken away', async () => {
    const { screen: list } = open(RecordList, { businessId: 'd1', macAddress: 'M' }, recordKinds.timer);
    await settle();
    backEnd.answers[all] = () => new Promise(late => setTimeout(late, 500, { result: [{ businessId: 'new' }] }));
    const [first, second] = [open(TimerEditor), open(TimerEditor)];
    void first.screen.saveDingShi();
    void second.screen.saveDingShi();
    second.screen.waitingOverlay.hide!();
    await settle(499);
    expect([first.navigation.closeCount, list.state.dingShiList]).toEqual([0, []]);
    await settle(500);
    expect([first.navigation.closeCount, second.navigation.closeCount, list.state.dingShiList?.length]).toEqual([
      1, 0, 1,
    ]);
  });
});

describe('a delay', () => {
  test.each([
    ['2024-01-31T22:30:40Z', 1, 0, 30, '2024-02-01T23:00:40Z'],
    ['2024-01-31T22:30:40Z', 365, 23, 59, '2025-01-31T22:29:40Z'],
    ['2024-10-27T01:30:00Z', 0, 0, 5, '2024-10-27T01:35:00Z'],
    ['2024-10-27T00:30:00Z', 0, 1, 0, '2024-10-27T01:30:00Z'],
    ['2024-10-26T10:00:00Z', 1, 0, 0, '2024-10-27T11:00:00Z'],
  ])('%s and %i days, %i:%i', (now, day, hour, minute, due) => {
    vi.setSystemTime(new Date(now));
    const stored = { businessId: 'r1', yanShiTian: day, yanShiXiaoShi: hour, yanShiFenZhong: minute };
    expect(open(DelayEditor, parseDingShiRecord(stored)).screen.state.zhiXingTime).toEqual(new Date(due));
  });

  test('untouched it runs in a minute; a wheel begins it anew, Save does not', async () => {
    const added = open(DelayEditor).screen;
    const changed = open(
      DelayEditor,
      parseDingShiRecord({ businessId: 'r1', yanShiTian: '03', yanShiXiaoShi: '' }),
    ).screen;
    await settle(60_000);
    changed.onWheelChange('minute', 5);
    await settle(60_000);
    await added.saveDingShi();
    await changed.saveDingShi();
    expect([...textsTo(create), ...textsTo(update)]).toEqual([
      '{type:"2",zhiXingCommandBusinessid:"",yanShiTian:"0",yanShiXiaoShi:"0",yanShiFenZhong:"0",kaiShiTime:"2024-02-01 06:30",zhiXingTime:"2024-02-01 06:31",userDeviceBusinessId:"d1",fenLu:""}',
      '{businessId:"r1",type:"2",zhiXingCommandBusinessid:"",yanShiTian:"3",yanShiXiaoShi:"0",yanShiFenZhong:"5",kaiShiTime:"2024-02-01 06:31",zhiXingTime:"2024-02-04 06:36",userDeviceBusinessId:"d1"}',
    ]);
  });

  test('its duration and its times go out together, also at a second Save after another phone', async () => {
    const stored = { businessId: 'r1', type: 2, yanShiFenZhong: '30' };
    const { screen } = open(DelayEditor, parseDingShiRecord(stored));
    await settle();
    backEnd.answers[all] = { result: [{ ...stored, kaiShiTime: 0, zhiXingTime: 0 }] };
    await screen.saveDingShi();
    await screen.saveDingShi();
    const own = 'yanShiFenZhong:"30",kaiShiTime:"2024-02-01 06:30",zhiXingTime:"2024-02-01 07:00"';
    expect(textsTo(update)).toEqual([expect.stringContaining(own), expect.stringContaining(own)]);
  });
});

describe('a loop', () => {
  test.each([
    ['1|75', '0030', 1, 45, '1|75 0030'],
    ['198|118', '9959', 99, 59, '198|118 9959'],
    ['2|0', undefined, 2, 0, '2|0 0000'],
    ['0|45', '0100', 0, 0, '1|0 0100'],
    ['soon', '30', 0, 0, '0|0 0000'],
  ])('%s with %s', (round, followUp, hours, minutes, again) => {
    const spans = decodeLoop(round, followUp);
    expect(spans.zhouQi).toEqual({ hours, minutes });
    expect(Object.values(encodeLoop(spans)).join(' ')).toBe(again);
  });

  test.each([
    ['is answered late', done, 0],
    ['is stored, but its answer is lost', undefined, 0],
    ['is answered, but the next reads are lost', done, 3],
  ])('a create that %s: the tile never offers a second loop', async (_, answer, lostReads) => {
    const loops: object[] = [];
    let lost = 0;
    backEnd.answers[all] = () => (lost-- > 0 ? undefined : { result: loops });
    const { screen: device, navigation } = open(class extends Screen {});
    const schedules = new Schedules(device, { businessId: 'd1', macAddress: 'M' });
    schedules.open();
    await settle();

    backEnd.answers[create] = async () => {
      await new Promise(resolve => setTimeout(resolve, 3000));
      loops.push({ businessId: 'new', state: '0' });
      lost = lostReads;
      return answer;
    };
    const { screen } = open(LoopEditor);
    await settle();
    screen.state.zhouQi = { hours: 1, minutes: 0 };
    void screen.saveXunHuan();
    screen.unmount();
    await settle(100);
    void schedules.openLoop();
    await settle(4000);
    expect(toasts.middle?.text).toBe(lostReads ? 'Failed to get circular information ' : undefined);
    lost = 0;
    if (lostReads) void schedules.openLoop();
    await settle();
    expect(navigation.openedRoutes).toEqual([
      ['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'd1', xunHuanInfo: loops[0] }],
    ]);
  });

  test('is not made anew when the back end refuses to say whether there is one', async () => {
    const { screen } = open(LoopEditor);
    await settle();
    screen.state.zhouQi = { hours: 1, minutes: 0 };
    backEnd.answers[all] = { success: false, errorMsg: ['Busy'] };
    await screen.saveXunHuan();
    expect([toasts.middle?.text, textsTo(create)]).toEqual(['Busy', []]);
  });

  test.each([
    ['its answer', 3000, 3000],
    ['half a minute, if that never comes', 1e9, 30_000],
  ])('a device screen that is opened anew during a create waits for %s', async (_, answerAfter, opensAfter) => {
    const loops: object[] = [];
    backEnd.answers[all] = () => ({ result: loops });
    backEnd.answers[create] = () => new Promise(resolve => setTimeout(resolve, answerAfter, done));
    const { screen } = open(LoopEditor);
    await settle();
    screen.state.zhouQi = { hours: 1, minutes: 0 };
    void screen.saveXunHuan();
    screen.unmount();

    const { screen: device, navigation } = open(class extends Screen {});
    const schedules = new Schedules(device, { businessId: 'd1', macAddress: 'M' });
    schedules.open();
    await settle(100);
    void schedules.openLoop();
    await settle(1000);
    loops.push({ businessId: 'new', state: '0' });
    await settle(opensAfter);
    expect(navigation.openedRoutes).toEqual([
      ['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'd1', xunHuanInfo: loops[0] }],
    ]);
  });

  test('is checked, created once however often Save is tapped, then updated and deleted', async () => {
    const loops: object[] = [];
    backEnd.answers[all] = { result: loops };
    const { screen, navigation } = open(LoopEditor, { fenLu: '1' });
    await settle();
    const { state } = screen;
    const choose = (span: 'zhouQi' | 'suiHou', number: number) => {
      state.openChoice = [span, 'minutes'];
      screen.onNumberChosen(number);
    };
    await screen.deleteXunHuan();
    expect(toasts.middle?.text).toBe('Unsaved loop settings do not need to be deleted');
    screen.switchSuiHou(true);
    await screen.saveXunHuan();
    expect(toasts.middle?.text).toBe('The execution time can not be 0');
    choose('suiHou', 30);
    await screen.saveXunHuan();
    expect(toasts.middle?.text).toBe('The execution cycle should not be 0');
    choose('zhouQi', 45);
    Object.assign(state, { kaiShiZhiXingCommandid: 'on', suiHouZhiXingCommandid: 'off' });

    // The answer is lost, but the loop is there.
    backEnd.answers[create] = () => void loops.push({ businessId: 'new' });
    await Promise.all([screen.saveXunHuan(), screen.saveXunHuan()]);
    screen.switchSuiHou(false);
    state.status = '1';
    await screen.saveXunHuan();
    expect([events, navigation.closeCount]).toEqual([[], 0]);
    await screen.deleteXunHuan();
    screen.unmount();
    expect([events, navigation.closeCount]).toEqual([['refSheBeiXunHuan', 'refSheBeiXunHuan'], 1]);
    expect([create, update, '/api/device/deleteDingShi'].flatMap(textsTo)).toEqual([
      '{type:"3",kaiShiZhiXingCommandid:"on",suiHouZhiXingCommandid:"off",kaiShiTime:"2024-02-01 06:30",userDeviceBusinessId:"d1",zhouQiShiChang:"0|75",suiHouShiJian:"0030",state:"0",fenLu:"1"}',
      '{type:"3",kaiShiZhiXingCommandid:"on",suiHouZhiXingCommandid:"",kaiShiTime:"2024-02-01 06:30",userDeviceBusinessId:"d1",zhouQiShiChang:"0|45",suiHouShiJian:"0000",state:"1",businessId:"new",fenLu:"1"}',
      '{businessId:"new",userDeviceBusinessId:"d1"}',
    ]);
  });
});
