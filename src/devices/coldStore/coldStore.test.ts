import { beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { setLanguage } from '../../shell/i18n';
import { wenDuData01Storage } from '../../shell/storage';
import {
  takeBrokerCalls,
  openDeviceScreen,
  openScreen,
  mockBackEnd,
  mockBroker,
  mockKeyboard,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../testing/mocks';
import { createRowTester } from '../../testing/createRowTester';
import { advanceTime } from '../../testing/time';
import { ColdStore } from './ColdStore';
import { ColdStoreSettings } from './ColdStoreSettings';
import { getCurveChartBounds, ColdStoreCurve, getMainChartBounds } from './history';
import { type Dialog, dialogs, type SetPoint, setPoints } from './settingFields';

const status = [1, 2, 0, -17.25, 0, 1, -16, -20, 4, 2, -26, 8, 20, 0, 0, 0, 1.5, -2, 1, 125, 65, 6, 25, 31, 109, '-22'];
const record = {
  macAddress: 'M1',
  productBusinessId: 'p1',
  guJianVersion: 'V1.0.9',
  guJianBanBen: 'V1.1.0',
  guJianDownLoadUrl: 'http://f/w.bin',
};
let broker: ReturnType<typeof mockBroker>;
let hideKeyboard: () => void;

const takeCommands = () => takeBrokerCalls('M1');
const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":77}`;
const sendReport = (param: unknown, method?: string | null) =>
  broker.deliver('PROWTM1', JSON.stringify({ method, param }));
const sendStatus = (changes: object = {}) => sendReport(Object.assign([...status], changes));

beforeEach(async () => {
  await wenDuData01Storage.save({ key: 'wenDuData01b1', data: [], expires: null });
  vi.useFakeTimers({ now: 77_000 });
  setLanguage('en');
  broker = mockBroker();
  mockBackEnd();
  hideKeyboard = mockKeyboard();
  clearToasts();
});

function open(hasReported = true) {
  const screen = openDeviceScreen(ColdStore, record);
  if (hasReported) {
    sendStatus();
    sendReport([120, 35.5, -5, 1, 0, 135], 'col_set');
    sendReport([3, 5, 1, 125], 'def_set');
  }
  discardBrokerCalls();
  return screen;
}
function editSetPoint({ editor: { pendingEdit }, link }: ColdStore, field: SetPoint, text?: string) {
  pendingEdit.startEditing(field, link.getReportedText(setPoints[field]));
  if (text !== undefined) pendingEdit.changeText(field, text);
}
function submitSetPoint(screen: ColdStore, field: SetPoint, text?: string) {
  editSetPoint(screen, field, text);
  hideKeyboard();
}
function openAndConfirm({ editor }: ColdStore, dialog: Dialog) {
  editor.openDialog(dialog);
  editor.confirmDialog();
}

test.each<[method: string, params: string[], showsOverlay: boolean, action: (screen: ColdStore) => void]>([
  ['poweron', ['1'], true, s => s.setPower(1)],
  ['c_mode', ['2'], true, s => s.setMode('cooling', 2)],
  ['d_mode', ['0'], true, s => s.setMode('defrost', 0)],
  [
    'def_sw',
    ['0'],
    true,
    s => {
      s.askToToggleDefrost();
      sendStatus({ 18: 0 });
      s.confirmDefrost();
    },
  ],
  [
    'def_sw',
    ['1'],
    true,
    s => {
      sendStatus({ 18: 2 });
      s.askToToggleDefrost();
      s.confirmDefrost();
    },
  ],
  ['c_start', ['-16.0'], true, s => submitSetPoint(s, 'c_start', '-16.0')],
  [
    'c_stop',
    ['-40'],
    true,
    s => {
      editSetPoint(s, 'c_start');
      submitSetPoint(s, 'c_stop', '-40');
    },
  ],
  ['c_stop', [], false, s => submitSetPoint(s, 'c_stop', '-45')],
  [
    'd_start',
    ['-0.5'],
    true,
    s => {
      editSetPoint(s, 'd_start', '-.5');
      sendStatus();
      hideKeyboard();
    },
  ],
  ['d_stop', [], false, s => submitSetPoint(s, 'd_stop')],
  [
    'c_man_t',
    ['4'],
    true,
    s => {
      editSetPoint(s, 'c_start', '3');
      openAndConfirm(s, dialogs.coolingRun);
      hideKeyboard();
    },
  ],
  ['d_man_t', ['20'], true, s => openAndConfirm(s, dialogs.defrostRun)],
  ['c_fix', ['1.5'], true, s => openAndConfirm(s, dialogs.storeCorrection)],
  ['d_fix', ['-2.0'], true, s => openAndConfirm(s, dialogs.defrostCorrection)],
  ['cy_modify', ['[6,25]'], true, s => openAndConfirm(s, dialogs.cycle)],
  ['col_set', ['0', '[120,35.5,-5.0]'], true, s => openAndConfirm(s, dialogs.cooling)],
  ['def_set', ['0', '[3,5.0,1.0]'], true, s => openAndConfirm(s, dialogs.defrost)],
  ['def_set', ['0'], false, s => s.editor.openDialog(dialogs.defrost)],
  ['col_otpsw', ['0'], false, s => s.editor.toggleSwitch(dialogs.cooling.rows[1]!)],
  ['col_ltpsw', ['1'], false, s => s.editor.toggleSwitch(dialogs.cooling.rows[2]!)],
  ['def_otpsw', ['0'], false, s => s.editor.toggleSwitch(dialogs.defrost.rows[1]!)],
])('sends the command %s with %j', (method, params, showsOverlay, action) => {
  const screen = open();
  action(screen);
  expect([takeCommands(), screen.link.busy.state.kaiGuanZheZhao]).toEqual([
    params.map(one => command(method, one)),
    showsOverlay,
  ]);
});

test.each<[name: string, position: number, before: number, change: (screen: ColdStore) => void, after: number]>([
  ['the mode of a stage', 5, 1, s => s.setMode('cooling', 2), 2],
  [
    'whether it defrosts',
    18,
    1,
    s => {
      s.askToToggleDefrost();
      s.confirmDefrost();
    },
    0,
  ],
])('says if the device misses %s, even if an unrelated report arrives', (_, position, before, change, after) => {
  const screen = open();
  const { state } = screen.link.busy;
  change(screen);
  sendStatus({ [position]: before });
  expect(state.kaiGuanZheZhao).toBe(true);
  vi.advanceTimersByTime(10_000);
  expect([state.kaiGuanZheZhao, takeToast()]).toEqual([false, 'Operation timeout']);
  change(screen);
  sendStatus({ [position]: after });
  expect(state.kaiGuanZheZhao).toBe(false);
});

test('sends a command after a reconnect with the time of the tap, and hides the overlay after any report', async () => {
  const screen = openDeviceScreen(ColdStore, record);
  expect(takeCommands()).toEqual(['+returnisonline 0', '+PROWT 0', command('find', '""')]);
  Object.assign(broker, { isConnected: false, isReachable: false });
  screen.setPower(1);
  await advanceTime(1);
  broker.isReachable = true;
  screen.setPower(0);
  vi.setSystemTime(80_000);
  await advanceTime(1);
  expect(takeCommands().filter(step => step.includes('poweron'))).toEqual([command('poweron', '0')]);
  sendReport(status, 'c_mode');
  expect([screen.link.busy.state.kaiGuanZheZhao, screen.link.state.status.runText]).toEqual([false, '--']);
});

test.each<[changes: object, seen: object]>([
  [{}, { runText: '制冷', storeTemperature: '-17.25', defrostTemperature: '-22', alarm: undefined }],
  [
    { 1: 1, 2: 75, 14: '2' },
    { runText: '制冷延时1分15秒', alarm: '高温', cooling: { isRunning: false } },
  ],
  [
    { 1: 4, 2: 5, 14: 3 },
    { runText: '滴水0分05秒', alarm: '低温' },
  ],
  [
    { 1: '3', 14: 4, 23: 0 },
    { runText: '除霜', alarm: undefined, defrost: { isRunning: true }, chanPinXingHao: null },
  ],
  [
    { 1: 1, 2: 'x', 3: 'cold', 18: null },
    { runText: '制冷延时--', storeTemperature: undefined, isDefrostEnabled: undefined },
  ],
])('parses a status with the values %j', (changes, seen) => {
  const screen = open(false);
  sendReport(Object.assign([...status], changes), null);
  sendReport('no list');
  expect(screen.link.state.status).toMatchObject(seen);
});

const [degrees, correction] = ['温度限制-40.0℃到110.0℃', '温度限制-10.0℃到10.0℃'];
test.each<[dialog: keyof typeof dialogs, row: number, min: string, max: string, warning: string, empty: string]>([
  ['coolingRun', 0, '1', '24', '', '不能为空'],
  ['defrostRun', 0, '1', '60', '', '不能为空'],
  ['storeCorrection', 0, '-10', '10', correction, '温度不能为空'],
  ['defrostCorrection', 0, '-10', '10', correction, '温度不能为空'],
  ['cooling', 0, '0', '300', '制冷延时间限制0-300秒', '延时时间不能为空'],
  ['cooling', 1, '-40', '110', degrees, '高温阈值不能为空'],
  ['cooling', 2, '-40', '110', degrees, '低温阈值不能为空'],
  ['defrost', 0, '1', '10', '滴水时间限制1-10分钟', '滴水时间不能为空'],
  ['defrost', 1, '-40', '110', degrees, '停止温度不能为空'],
  ['cycle', 0, '1', '24', '化霜周期限制1-24小时', '化霜周期不能为空'],
  ['cycle', 1, '1', '60', '化霜时间限制1-60分钟', '化霜时间不能为空'],
])(
  'limits the number in the dialog %s, row %d, and refuses a text without digits',
  (name, position, min, max, warning, emptyWarning) => {
    const { editor } = open();
    const row = dialogs[name].rows[position]!;
    editor.openDialog(dialogs[name]);
    discardBrokerCalls();
    const typeText = (text: string) => {
      editor.changeField(row, text);
      return editor.getFieldText(row);
    };
    expect(['-999', '999', '2.57'].map(typeText)).toEqual([min, max, '2.5']);
    expect([editor.state.jingGao, takeToast()]).toEqual([warning, undefined]);
    expect([typeText('abc'), takeToast(), typeText('-')]).toEqual(['', 'Cannot be empty', '-']);
    editor.confirmDialog();
    expect([editor.state.jingGao, takeCommands()]).toEqual([emptyWarning, []]);
    typeText('7.');
    editor.confirmDialog();
    expect([takeCommands(), editor.state.jingGao]).toEqual([[expect.stringMatching(/[:[,]7[,\]]/)], '']);
  },
);

test('sends no value that was neither reported nor typed', () => {
  const screen = open(false);
  const { editor } = screen;
  editSetPoint(screen, 'c_start');
  hideKeyboard();
  screen.askToToggleDefrost();
  screen.confirmDefrost();
  sendReport([120, 35], 'col_set');
  for (const dialog of Object.values<Dialog>(dialogs)) {
    editor.openDialog(dialog);
    for (const row of dialog.rows) {
      editor.changeField(row, '5');
      editor.toggleSwitch(row);
    }
    editor.confirmDialog();
    expect(editor.state.dialog).toBeUndefined();
  }
  expect(takeCommands()).toEqual([command('col_set', '0'), command('def_set', '0')]);
  editor.openDialog(dialogs.storeCorrection);
  sendStatus();
  editor.confirmDialog();
  expect(takeCommands()).toEqual([command('c_fix', '1.5')]);
});

test('keeps typed values and changed switches despite older reports, until the dialog closes', () => {
  const { editor } = open();
  const [drip, stop] = dialogs.defrost.rows;
  editor.openDialog(dialogs.defrost);
  editor.changeField(stop!, '7');
  editor.toggleSwitch(stop!);
  sendReport([4, 5, 1, 126], 'def_set');
  expect([editor.getFieldText(drip!), editor.getFieldText(stop!), editor.isToggleOn(stop!)]).toEqual(['4', '7', false]);
  discardBrokerCalls();
  for (const _ of [1, 2]) editor.toggleSwitch(stop!);
  expect(takeCommands()).toEqual([command('def_otpsw', '1'), command('def_otpsw', '0')]);
  editor.confirmDialog();
  expect([takeCommands(), editor.getFieldText(stop!)]).toEqual([[command('def_set', '[4,7,0.0]')], '5.0']);

  editor.openDialog(dialogs.cycle);
  editor.changeField(dialogs.cycle.rows[0]!, '9');
  sendStatus();
  expect(editor.getFieldText(dialogs.cycle.rows[0]!)).toBe('9');
  editor.closeDialog();
  editor.openDialog(dialogs.cycle);
  expect(editor.getFieldText(dialogs.cycle.rows[0]!)).toBe('6');
});

test('repeats the query of an open dialog after a reconnect and when the device comes online', () => {
  const { editor } = open();
  editor.openDialog(dialogs.cooling);
  discardBrokerCalls();
  emit('mqttChongLian');
  const takeQueries = () => takeCommands().filter(step => step.includes('col_set'));
  expect(takeQueries()).toEqual([command('col_set', '0')]);
  vi.advanceTimersByTime(1000);
  broker.deliver('returnisonlineM1', '{isOnLine:true}');
  expect(takeQueries()).toHaveLength(1);
  editor.closeDialog();
  vi.advanceTimersByTime(10_000);
  broker.deliver('returnisonlineM1', '{isOnLine:true}');
  expect(takeCommands()).toEqual([]);
});

test('counts as offline after a second without power, and queries its status when it is back', () => {
  const { state } = open().link;
  const onlineAfter = (isOnline: boolean, ms: number) => {
    broker.deliver('returnisonlineM1', `{isOnLine:${isOnline}}`);
    vi.advanceTimersByTime(ms);
    return state.zaiXian;
  };
  expect([state.zaiXian, onlineAfter(true, 2000), takeCommands()]).toEqual([undefined, true, []]);
  expect([onlineAfter(false, 900), onlineAfter(true, 4000), onlineAfter(false, 2000)]).toEqual([true, true, false]);
  discardBrokerCalls();
  expect([onlineAfter(true, 0), takeCommands().at(-1)]).toEqual([true, expect.stringContaining('"find"')]);
});

test.each([
  [undefined, '....', '....'],
  [{ 5: 0, 9: 0, 20: 0 }, 'xxxx', 'x.x.'],
  [{ 19: 0 }, '....', '....'],
])(
  'with the status %j, the manual buttons for cooling and defrosting are highlighted (x) as in %s and %s',
  (changes, ...expectedLights) => {
    const { shouDongYanSe } = open(false);
    if (changes) sendStatus(changes);
    const seconds = [1, 2, 3, 4].map(() => {
      vi.advanceTimersByTime(1000);
      return { ...shouDongYanSe };
    });
    const stages = ['cooling', 'defrost'] as const;
    expect(stages.map(stage => seconds.map(second => (second[stage] ? 'x' : '.')).join(''))).toEqual(expectedLights);
  },
);

test('the screen that shows only the chart loads only samples that the main screen has not cached', async () => {
  vi.useRealTimers();
  const now = Math.floor(Date.now() / 1000);
  const pages = [[1, 2, 3].map(age => ({ __time__: now - 60 * age, wd: `${-17 - age}` }))];
  const from: number[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    from.push(Number(new URL(address, 'http://desk').searchParams.get('from')));
    return new Response(JSON.stringify(pages.shift() ?? []));
  });
  const waitForChart = async ({ history: { window } }: ColdStore | ColdStoreCurve) => {
    await vi.waitFor(() => expect(window.state.chart.values).toEqual([-20, -19, -18]));
    return window;
  };
  await waitForChart(open());
  const window = await waitForChart(openDeviceScreen(ColdStoreCurve, record));
  const today = new Date();
  const start = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 3).getTime() / 1000;
  expect(from).toEqual([start, start, now - 59]);
  window.selectRange([0, 2]);
  expect(window.state.chart.values).toEqual([-20, -19]);
  expect([getMainChartBounds(-20, 0), getMainChartBounds(2, 5), getCurveChartBounds(-20, -18)].join(' ')).toBe(
    '-20,2 2,6 -21,-16',
  );
});

test('the settings page shows its rows, switches the notices and opens other screens', () => {
  globals.curUserPhone = '+1555';
  const screen = open();
  broker.deliver('returnisonlineM1', '{isOnLine:true}');
  screen.gengDuoCaoZuo();
  const page = openScreen(ColdStoreSettings, screen.navigation.openedRoutes[0]![1]!);
  const rows = createRowTester(page);
  expect(takeCommands().slice(5)).toEqual([command('setting', '""')]);
  expect(rows.lines().slice(3)).toEqual([
    'WiFi firmware versionV1.0.9=Last V1.1.0>',
    'Temp Model=--',
    'Temp Firmware Version1.0.9',
    '# Product settings',
    'Upload frequency>',
    'Cloud recording>',
    'Share>',
    'Notification=--',
  ]);
  rows.tap('notice');
  sendReport([0, 0, 1]);
  expect([takeCommands(), rows.line('notice')]).toEqual([[command('wechat', '"1"')], 'Notification=--']);
  sendReport([0, 0, '1'], 'setting');
  rows.tap('notice');
  vi.advanceTimersByTime(10_000);
  expect([rows.line('notice'), page.link.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([
    'Notification=on',
    false,
    'Operation timeout',
  ]);
  sendReport(Object.assign([], { 24: 120 }));
  expect(rows.line('firmware')).toBe('Temp Firmware Version1.2.0');
  for (const id of ['frequency', 'records']) rows.tap(id);
  expect(page.navigation.openedRoutes).toEqual([
    ['SheBeiCaoZuoAliSlsLengKuPinCiScreen', { productBusinessId: 'p1', sheBeiBusinessId: 'b1', macAddress: 'M1' }],
    ['SheBeiCaoZuoWenDu01RiZhiScreen', { macAddress: 'M1', wenDuDanWei: 'C', nickName: 'Device', title: 'Device' }],
  ]);
});
