import { beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { speak } from '../../shell/i18n';
import { wenDuData01Storage } from '../../shell/storage';
import {
  brokerSteps,
  openDevicePage,
  openScreen,
  testBackEnd,
  testBroker,
  testKeyboard,
  toasted,
} from '../../testing/desk';
import { testRows } from '../../testing/rows';
import { IndexLengKu } from './ColdStore';
import { ColdStoreSettings } from './ColdStoreSettings';
import { curveAxis, IndexLengKuTuBiao, pageAxis } from './history';
import { type Dialog, dialogs, type SetPoint, setPoints } from './values';

const status = [1, 2, 0, -17.25, 0, 1, -16, -20, 4, 2, -26, 8, 20, 0, 0, 0, 1.5, -2, 1, 125, 65, 6, 25, 31, 109, '-22'];
const record = {
  macAddress: 'M1',
  productBusinessId: 'p1',
  guJianVersion: 'V1.0.9',
  guJianBanBen: 'V1.1.0',
  guJianDownLoadUrl: 'http://f/w.bin',
};
let broker: ReturnType<typeof testBroker>;
let keyboardGoes: () => void;

const steps = () => brokerSteps('M1');
const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":77}`;
const say = (param: unknown, method?: string | null) => broker.say('PROWTM1', JSON.stringify({ method, param }));
const report = (changes: object = {}) => say(Object.assign([...status], changes));

beforeEach(async () => {
  await wenDuData01Storage.save({ key: 'wenDuData01b1', data: [] });
  vi.useFakeTimers({ now: 77_000 });
  speak('en');
  broker = testBroker();
  testBackEnd();
  keyboardGoes = testKeyboard();
  toasted();
});

function open(reported = true) {
  const screen = openDevicePage(IndexLengKu, record);
  if (reported) {
    report();
    say([120, 35.5, -5, 1, 0, 135], 'col_set');
    say([3, 5, 1, 125], 'def_set');
  }
  steps();
  return screen;
}
function setPoint({ entries: { pending }, line }: IndexLengKu, field: SetPoint, text?: string) {
  pending.focus(field, line.textAt(setPoints[field]));
  if (text !== undefined) pending.type(field, text);
}
function confirm({ entries }: IndexLengKu, dialog: Dialog) {
  entries.open(dialog);
  entries.confirm();
}

test.each<[method: string, params: string[], cover: boolean, act: (screen: IndexLengKu) => void]>([
  ['poweron', ['1'], true, s => s.setPower(1)],
  ['c_mode', ['2'], true, s => s.setMode('cooling', 2)],
  ['d_mode', ['0'], true, s => s.setMode('defrost', 0)],
  ['def_sw', ['0'], true, s => (s.askToSwitchDefrost(), report({ 18: 0 }), s.confirmDefrost())],
  ['def_sw', ['1'], true, s => (report({ 18: 2 }), s.askToSwitchDefrost(), s.confirmDefrost())],
  ['c_start', ['-16.0'], true, s => (setPoint(s, 'c_start', '-16.0'), keyboardGoes())],
  ['c_stop', ['-40'], true, s => (setPoint(s, 'c_start'), setPoint(s, 'c_stop', '-45'), keyboardGoes())],
  ['d_start', ['-0.5'], true, s => (setPoint(s, 'd_start', '-.5'), report(), keyboardGoes())],
  ['d_stop', [], false, s => (setPoint(s, 'd_stop'), keyboardGoes())],
  ['c_man_t', ['4'], true, s => (setPoint(s, 'c_start', '3'), confirm(s, dialogs.coolingRun), keyboardGoes())],
  ['d_man_t', ['20'], true, s => confirm(s, dialogs.defrostRun)],
  ['c_fix', ['1.5'], true, s => confirm(s, dialogs.storeCorrection)],
  ['d_fix', ['-2.0'], true, s => confirm(s, dialogs.defrostCorrection)],
  ['cy_modify', ['[6,25]'], true, s => confirm(s, dialogs.cycle)],
  ['col_set', ['0', '[120,35.5,-5.0]'], true, s => confirm(s, dialogs.cooling)],
  ['def_set', ['0', '[3,5.0,1.0]'], true, s => confirm(s, dialogs.defrost)],
  ['def_set', ['0'], false, s => s.entries.open(dialogs.defrost)],
  ['col_otpsw', ['0'], false, s => s.entries.flip(dialogs.cooling.rows[1]!)],
  ['col_ltpsw', ['1'], false, s => s.entries.flip(dialogs.cooling.rows[2]!)],
  ['def_otpsw', ['0'], false, s => s.entries.flip(dialogs.defrost.rows[1]!)],
])('%s %j', (method, params, cover, act) => {
  const screen = open();
  act(screen);
  expect([steps(), screen.line.busy.state.kaiGuanZheZhao]).toEqual([params.map(one => command(method, one)), cover]);
});

test('a command waits for the broker once, with the time of its tap; any message ends the cover', async () => {
  const screen = openDevicePage(IndexLengKu, record);
  expect(steps()).toEqual(['+returnisonline 0', '+PROWT 0', command('find', '""')]);
  Object.assign(broker, { up: false, reachable: false });
  screen.setPower(1);
  await vi.advanceTimersByTimeAsync(1);
  broker.reachable = true;
  screen.setPower(0);
  vi.setSystemTime(80_000);
  await vi.advanceTimersByTimeAsync(1);
  expect(steps().filter(step => step.includes('poweron'))).toEqual([command('poweron', '0')]);
  say(status, 'c_mode');
  expect([screen.line.busy.state.kaiGuanZheZhao, screen.line.state.status.runText]).toEqual([false, '--']);
});

test.each<[changes: object, seen: object]>([
  [{}, { runText: '制冷', storeTemperature: '-17.25', defrostTemperature: '-22', alarm: undefined }],
  [
    { 1: 1, 2: 75, 14: '2' },
    { runText: '制冷延时1分15秒', alarm: '高温', cooling: { running: false } },
  ],
  [
    { 1: 4, 2: 5, 14: 3 },
    { runText: '滴水0分05秒', alarm: '低温' },
  ],
  [
    { 1: '3', 14: 4, 23: 0 },
    { runText: '除霜', alarm: undefined, defrost: { running: true }, chanPinXingHao: null },
  ],
  [
    { 1: 1, 2: 'x', 3: 'cold', 18: null },
    { runText: '制冷延时--', storeTemperature: undefined, defrostEnabled: undefined },
  ],
])('a status with %j', (changes, seen) => {
  const screen = open(false);
  say(Object.assign([...status], changes), null);
  say('no list');
  expect(screen.line.state.status).toMatchObject(seen);
});

const [degrees, correction] = ['温度限制-40.0℃到110.0℃', '温度限制-10.0℃到10.0℃'];
test.each<[dialog: keyof typeof dialogs, row: number, least: string, most: string, warning: string, empty: string]>([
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
])('the field of %s in row %d', (name, place, least, most, warning, empty) => {
  const { entries } = open();
  const row = dialogs[name].rows[place]!;
  entries.open(dialogs[name]);
  steps();
  const typed = (text: string) => (entries.type(row, text), entries.textOf(row));
  expect(['-999', '999', '2.57'].map(typed)).toEqual([least, most, '2.5']);
  expect([entries.state.jingGao, toasted()]).toEqual([warning, undefined]);
  expect([typed('abc'), toasted(), typed('-')]).toEqual(['', 'Cannot be empty', '-']);
  entries.confirm();
  expect([entries.state.jingGao, steps()]).toEqual([empty, []]);
  typed('7.');
  entries.confirm();
  expect([steps(), entries.state.jingGao]).toEqual([[expect.stringMatching(/[:[,]7[,\]]/)], '']);
});

test('nothing goes out that was neither reported nor typed', () => {
  const screen = open(false);
  const { entries } = screen;
  setPoint(screen, 'c_start');
  keyboardGoes();
  screen.askToSwitchDefrost();
  screen.confirmDefrost();
  say([120, 35], 'col_set');
  for (const dialog of Object.values<Dialog>(dialogs)) {
    entries.open(dialog);
    for (const row of dialog.rows) {
      entries.type(row, '5');
      entries.flip(row);
    }
    entries.confirm();
    expect(entries.state.dialog).toBeUndefined();
  }
  expect(steps()).toEqual([command('col_set', '0'), command('def_set', '0')]);
  entries.open(dialogs.storeCorrection);
  report();
  entries.confirm();
  expect(steps()).toEqual([command('c_fix', '1.5')]);
});

test('what was typed stands against reports until it is sent or given up, and the switch beside it too', () => {
  const { entries } = open();
  const [drip, stop] = dialogs.defrost.rows;
  entries.open(dialogs.defrost);
  entries.type(stop!, '7');
  entries.flip(stop!);
  say([4, 5, 1, 126], 'def_set');
  expect([entries.textOf(drip!), entries.textOf(stop!), entries.isOn(stop!)]).toEqual(['4', '7', false]);
  steps();
  for (const _ of [1, 2]) entries.flip(stop!);
  expect(steps()).toEqual([command('def_otpsw', '1'), command('def_otpsw', '0')]);
  entries.confirm();
  expect([steps(), entries.textOf(stop!)]).toEqual([[command('def_set', '[4,7,0.0]')], '5.0']);

  entries.open(dialogs.cycle);
  entries.type(dialogs.cycle.rows[0]!, '9');
  report();
  expect(entries.textOf(dialogs.cycle.rows[0]!)).toBe('9');
  entries.close();
  entries.open(dialogs.cycle);
  expect(entries.textOf(dialogs.cycle.rows[0]!)).toBe('6');
});

test('the question of an open dialog is asked again when the line is back, and when the device is', () => {
  const { entries } = open();
  entries.open(dialogs.cooling);
  steps();
  emit('mqttChongLian');
  const asked = () => steps().filter(step => step.includes('col_set'));
  expect(asked()).toEqual([command('col_set', '0')]);
  vi.advanceTimersByTime(1000);
  broker.say('returnisonlineM1', '{isOnLine:true}');
  expect(asked()).toHaveLength(1);
  entries.close();
  vi.advanceTimersByTime(10_000);
  broker.say('returnisonlineM1', '{isOnLine:true}');
  expect(steps()).toEqual([]);
});

test.each([
  [undefined, '....', '....'],
  [{ 5: 0, 9: 0, 20: 0 }, 'xxxx', 'x.x.'],
  [{ 19: 0 }, '....', '....'],
])('with %j the manual buttons show %s and %s', (changes, ...lit) => {
  const { shouDongYanSe } = open(false);
  if (changes) report(changes);
  const seconds = [1, 2, 3, 4].map(() => (vi.advanceTimersByTime(1000), { ...shouDongYanSe }));
  const stages = ['cooling', 'defrost'] as const;
  expect(stages.map(stage => seconds.map(second => (second[stage] ? 'x' : '.')).join(''))).toEqual(lit);
});

test('the curve screen goes on from what the page has cached', async () => {
  vi.useRealTimers();
  const now = Math.floor(Date.now() / 1000);
  const pages = [[1, 2, 3].map(age => ({ __time__: now - 60 * age, wd: `${-17 - age}` }))];
  const from: number[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    from.push(Number(new URL(address, 'http://desk').searchParams.get('from')));
    return new Response(JSON.stringify(pages.shift() ?? []));
  });
  const loaded = ({ history: { window } }: IndexLengKu | IndexLengKuTuBiao) =>
    vi.waitFor(() => (expect(window.state.chart.values).toEqual([-20, -19, -18]), window));
  await loaded(open());
  const window = await loaded(openDevicePage(IndexLengKuTuBiao, record));
  const today = new Date();
  const start = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 3).getTime() / 1000;
  expect(from).toEqual([start, start, now - 59]);
  window.slide([0, 2]);
  expect(window.state.chart.values).toEqual([-20, -19]);
  expect([pageAxis(-20, 0), pageAxis(2, 5), curveAxis(-20, -18)].join(' ')).toBe('-20,2 2,6 -21,-16');
});

test('its settings page, with what the header hands it', () => {
  globals.curUserPhone = '+1555';
  const screen = open();
  broker.say('returnisonlineM1', '{isOnLine:true}');
  screen.gengDuoCaoZuo();
  const page = openScreen(ColdStoreSettings, screen.place.opened[0]![1]!);
  const rows = testRows(page);
  expect(steps().slice(5)).toEqual([command('setting', '""')]);
  expect(rows.lines().slice(3)).toEqual([
    'WiFi firmware versionV1.0.9=Last V1.1.0>',
    'Temp Firmware Version1.0.9',
    '# Product settings',
    'Notification=--',
    'Upload frequency>',
    'Cloud recording>',
    'Share>',
  ]);
  rows.tap('notice');
  say([0, 0, 1]);
  expect([steps(), rows.line('notice')]).toEqual([[command('wechat', '"1"')], 'Notification=--']);
  say([0, 0, '1'], 'setting');
  rows.tap('notice');
  vi.advanceTimersByTime(10_000);
  expect([rows.line('notice'), page.line.busy.state.kaiGuanZheZhao, toasted()]).toEqual([
    'Notification=on',
    false,
    undefined,
  ]);
  say(Object.assign([], { 24: 120 }));
  expect(rows.line('firmware')).toBe('Temp Firmware Version1.2.0');
  for (const id of ['frequency', 'records']) rows.tap(id);
  expect(page.place.opened).toEqual([
    ['SheBeiCaoZuoAliSlsLengKuPinCiScreen', { productBusinessId: 'p1', sheBeiBusinessId: 'b1', macAddress: 'M1' }],
    ['SheBeiCaoZuoWenDu01RiZhiScreen', { macAddress: 'M1', wenDuDanWei: 'C', nickName: 'Device', title: 'Device' }],
  ]);
});
