import { encode } from 'jpeg-js';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';

import type { Place, Screen } from '../../navigation/Screen';
import { http, type HttpRequest } from '../../platform/network/http';
import { HttpError } from '../../platform/network/httpError';
import { permissions } from '../../platform/permissions';
import { phone } from '../../platform/phone';
import { keyValue } from '../../platform/storage/keyValue';
import { photos } from '../../platform/camera/photos';
import { alerts, answerAlert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { speak } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { userMessageStorageDB } from '../../shell/storage';
import { brokerSteps, testBackEnd, testBroker, testPlace, toasted } from '../../testing/desk';
import { testRows } from '../../testing/rows';
import { toasts } from '../../widgets/overlay/overlays';
import { AlarmEditor } from './alarms/AlarmEditor';
import { AlarmList } from './alarms/AlarmList';
import { Interaction } from './chat/Interaction';
import { statusOf } from './focus/plans';
import { Tomato } from './focus/Tomato';
import { TomatoClock } from './focus/TomatoClock';
import { NightLight } from './light/NightLight';
import { PhotoUpload } from './photos/PhotoUpload';
import { ClockSettings } from './settings/ClockSettings';
import { Theme } from './theme/Theme';
import { models, WeatherClock } from './weather/WeatherClock';

const mac = 'A4:C1:38:00:00:0C';
const time = '"time":1700000000';
const device = (more = {}) => ({
  macAddress: mac,
  businessId: 'b1',
  nickName: 'Clock',
  productBusinessId: 'p1',
  ...more,
});
const below = (more = {}) => ({ params: { shebeiValue: device(more) } });

let broker: ReturnType<typeof testBroker>;
const steps = () => brokerSteps(mac);
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const says = (method: string, param: unknown) => broker.say(`PROWT${mac}`, JSON.stringify({ method, param }));
const asked = (...methods: string[]) => methods.map(method => `APPWT 1 {"method":"${method}"}`);
const command = (method: string, param: string | number) => `APPWT 1 {"method":"${method}","param":${param},${time}}`;
const agree = () => answerAlert(alerts[0]!.buttons.at(-1));
const covered = ({ link }: { link: AlarmList['link'] }) => link.busy.state.kaiGuanZheZhao;

function open<S extends Screen, Row extends unknown[]>(
  Class: new (place: Place<never>, ...row: Row) => S,
  params: object,
  ...row: Row
) {
  const place = testPlace<Record<string, unknown>>({ ...params });
  const screen = new Class(place as never, ...row);
  screen.begin();
  onTestFinished(() => screen.end());
  return Object.assign(screen, { seen: place, header: (call: string) => (place.params[call] as () => void)() });
}

const main = () => open(WeatherClock, { shebeiValue: device() }, models.clock);
const light = (lightParams = [1, 0, 0, 33, 33, 33]) => open(NightLight, { ...below(), lightParams });
const editor = () => open(AlarmEditor, { macAddress: mac, index: 2, data: [' ', 7, 5, 62, 0, 1, 0, 'new'] });
const face = (state: number) => open(TomatoClock, { macAddress: mac, data: statusOf([state, 0, 0, 0, 0, 25, 1200]) });
const config = (more = {}) => open(ClockSettings, { shebeiValue: device(more) });
const pairing = () => open(Interaction, { shebeiValue: device() });
const plans = [
  ['Work', 25, 5, 1, 3],
  ['', 15, 0, 0, 0, 9],
];

/** The network: `serve` answers with a status and a body, or fails. */
type Served = [status: number, body: string] | undefined;
let serve: (request: HttpRequest) => Served | Promise<Served>;
let requests: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  speak('en');
  broker = testBroker();
  testBackEnd();
  toasted();
  requests = [];
  serve = () => undefined;
  vi.spyOn(http, 'request').mockImplementation(async request => {
    requests.push(request.url.replace(`${settings.makerSite}/morvilentafont`, ''));
    const [status, body] = (await serve(request)) ?? [];
    if (!status) throw new HttpError('network');
    return { status, bytes: new TextEncoder().encode(body), text: () => body! };
  });
});
afterEach(() => {
  alerts.clear();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test.each<[string, () => unknown, string[]]>([
  ['main', main, ['+returnisonline 0', '+returnversion 1', '+returnupdate 1', '+PROWT 1', ...asked('front', 'light')]],
  ['night light', light, ['+PROWT 1', ...asked('light')]],
  ['alarms', () => open(AlarmList, below()), ['+PROWT 1', ...asked('alarmlist')]],
  ['alarm editor', editor, []],
  ['plans', () => open(Tomato, below()), ['+PROWT 1', ...asked('tomatolist', 'tomato')]],
  ['idle timer', () => face(0), ['+PROWT 1', command('tomatoctl', 1), ...asked('tomatolist', 'tomato')]],
  ['running timer', () => face(2), ['+PROWT 1', ...asked('tomatolist', 'tomato')]],
  [
    'settings',
    config,
    ['+returnisonline 0', '+returnupdate 0', '+PROWT 1', '+ClientProducerToServer 0', ...asked('sysinfo')],
  ],
  ['pairing', pairing, ['+Interaction 0', '+PROWT 0', ...asked('qrep_f')]],
  [
    'theme',
    () => open(Theme, below()),
    ['+PROWT 1', '+returnport 1', ...asked('img', 'gif'), 'findport 1 {"method":"find"}'],
  ],
])('opening: %s', (_, opening, expected) => {
  opening();
  expect(steps()).toEqual(expected);
});

/** Opens a screen, and forgets what that has sent. */
function on<S>(opening: () => S, act: (screen: S) => unknown) {
  return () => {
    const screen = opening();
    steps();
    act(screen);
  };
}
const withReports =
  <S>(opening: () => S, reports: Record<string, unknown>) =>
  () => {
    const screen = opening();
    for (const [method, param] of Object.entries(reports)) says(method, param);
    return screen;
  };
const theme = (more = {}) => open(Theme, below(more));
const alarms = withReports(() => open(AlarmList, below()), { alarmlist: [null, ['a"b', 7, 5, 0, 2, 1, 0]] });
const focus = withReports(() => open(Tomato, below()), { tomatolist: plans, tomato: [0, 0, 0, 0, 0, 25, 1500] });
const speed = (typed: string) =>
  on(theme, screen => {
    screen.state.secInput = typed;
    screen.leaveSpeed();
  });
const setting = (id: string, what?: string | number) => on(config, screen => testRows(screen).tap(id, what));

test.each<[string, () => void, ...string[]]>([
  ['lamp on', on(withReports(main, { light: [0, 1, 0, 0, 0, 50] }), it => it.switchLight()), command('lightsw', 1)],
  ['a lamp that has not told how it stands', on(main, screen => screen.switchLight())],
  ['brightness', on(main, screen => screen.changeLight(50)), command('lightlv', 50)],
  ['a zone', on(main, screen => screen.chooseZone(27)), command('utc', 27)],
  ['the first zone', on(main, screen => screen.chooseZone(0))],
  ['an effect', on(light, screen => screen.chooseMode(2)), command('moonmode', 2)],
  ['lamp off', on(light, screen => screen.onKaiguanPress()), command('lightsw', 0)],
  [
    'a colour',
    on(light, screen => screen.completeColor({ h: -90.5, s: 49.9, v: 80 })),
    command('lightcolor', '[269,49,80]'),
  ],
  [
    'an alarm switched',
    on(alarms, screen => screen.switch(1, true)),
    command('alarmset', '["a\\"b",7,5,0,1,1,0],"index":1'),
  ],
  ['an alarm unchanged', on(editor, screen => screen.header('handleCustomButtonPress'))],
  [
    'an alarm changed in a picker',
    on(editor, screen => {
      emit('refAlarmChongFu', [' ', 7, 5, 65, 0, 1, 0, 'new']);
      screen.header('handleCustomButtonPress');
    }),
    command('alarmset', '[" ",7,5,65,1,1,0,"new"],"index":2'),
  ],
  [
    'a plan with an emptied field',
    on(focus, screen => {
      screen.edit(1);
      screen.change({ name: 'Read', focus: '' });
      screen.save();
    }),
    command('tomatoset', '["Read","",0,0,0,9],"index":1'),
  ],
  [
    'another plan',
    on(focus, screen => {
      screen.start(1);
      agree();
    }),
    command('tomatofocus', 1),
  ],
  ['the face closed', on(focus, () => emit('getTomatoInfo')), ...asked('tomatolist', 'tomato')],
  [
    'a pause',
    on(
      () => face(2),
      screen => screen.playOrPause(),
    ),
    command('tomatoctl', 0),
  ],
  [
    'a pause while at rest',
    on(
      withReports(() => face(2), { tomato: [2, 1, 0, 0, 0, 5, 300] }),
      screen => screen.playOrPause(),
    ),
  ],
  [
    'a plan cleared',
    on(
      () => face(2),
      screen => [screen.clear(), agree()],
    ),
    command('tomatoctl', 3),
    ...asked('tomatolist'),
  ],
  ['language', setting('langue', 'English'), command('langue', 1)],
  ['hours', setting('sw_24h', '12H'), command('sw_24h', 0)],
  ['unit', setting('tm_unit', '℉'), command('tm_unit', 1)],
  ['sound', setting('sw_sound'), command('sw_sound', 1)],
  ['backlight', setting('bl', 73), command('bl', 73)],
  ['first app', setting('app', 'Clock'), command('app', 6)],
  ['rest', setting('sw_sleep'), command('sw_sleep', 1)],
  ['rest from', setting('start_sleep', '23:00'), command('start_sleep', 10)],
  ['rest until', setting('stop_sleep', '05:00'), command('stop_sleep', 5)],
  ['auto play', on(theme, screen => screen.switchAutoPlay(true)), command('play_auto', 1)],
  ['speed 5.9', speed('5.9'), command('play_speed', 5)],
  ['speed 30', speed('30'), command('play_speed', 30)],
  ...['', '0', '31', '5x'].map((typed): [string, () => void] => [`speed "${typed}"`, speed(typed)]),
  ['change-over', on(theme, screen => screen.chooseEffect(3)), command('play_mode', 3)],
  ['animation', on(theme, screen => screen.chooseAnimation(2)), command('gif_switch', 2)],
  ['a photo stored', on(theme, () => broker.say(`PROWT${mac}`, '{method:"img_upload",err:0}')), ...asked('img')],
])('texts out: %s', (_, act, ...expected) => {
  act();
  expect(steps()).toEqual(expected);
});

describe('the main screen', () => {
  const weather = '/api/weather/getWeatherInfo3';
  const forecast = (temp: string) => ({ result: { '7dayList': [{}], now: { temp } } });

  test.each<[unknown, object]>([
    [['深圳', 27, 23, 55.5, 0, 'Shenzhen'], { cityName: 'Shenzhen', utc: 'UTC+8', nowTemp: 23, tempUnit: '℃' }],
    [['', 0, 'x', null, 2, ''], { cityName: 'Beijing', nowTemp: undefined, nowHumidity: undefined, tempUnit: '℉' }],
    [['深圳', 27], { utc: 'UTC+8', nowTemp: undefined, tempUnit: '℃' }],
    [['深圳', 37, 23, 55, 0, 'Shenzhen'], { utc: '--', nowTemp: undefined }],
    ['nothing', { utc: '--' }],
  ])('reads the front %j', (param, expected) => {
    const screen = main();
    says('front', param);
    expect(screen.state).toMatchObject({ ...expected, init: true });
  });

  test('leaves a clock that says nothing readable', async () => {
    const screen = main();
    broker.say(`PROWT${mac}`, '{method:');
    await pass(10_000);
    expect([toasted(), screen.seen.closed]).toEqual(['Connection timeout', 0]);
    await pass(500);
    expect(screen.seen.closed).toBe(1);
  });

  test('shows the weather of the latest city only, and keeps it when the service fails', async () => {
    speak('zh');
    const answers: ((answer?: object) => void)[] = [];
    const backEnd = testBackEnd({ [weather]: () => new Promise(resolve => answers.push(resolve)) });
    const screen = main();
    for (const city of ['北京', '北京', '深圳']) says('front', [city, 27, 20, 50, 0, 'x']);
    expect(backEnd.asked.map(({ query }) => query)).toEqual([
      { cityName: '北京', lang: 'zh' },
      { cityName: '深圳', lang: 'zh' },
    ]);
    for (const [n, temp] of [[1, '30'] as const, [0, '5'] as const]) {
      answers[n]!(forecast(temp));
      await pass();
    }
    says('front', ['上海', 27, 20, 50, 0, 'x']);
    answers[2]!(undefined);
    await pass();
    expect([screen.state.forecast.now?.temp, covered(screen)]).toEqual([30, false]);
    says('front', ['天津', 27, 20, 50, 0, 'x']);
    answers[3]!({ result: null });
    await pass();
    expect(screen.state.forecast.now).toMatchObject({ temp: 0, code: 100 });
  });

  test('a command during an outage goes out once, before the set-up, or never', async () => {
    const screen = main();
    steps();
    Object.assign(broker, { up: false, reachable: false });
    screen.changeLight(10);
    await pass();
    broker.reachable = true;
    screen.changeLight(20);
    expect(covered(screen)).toBe(false);
    await pass();
    const sent = steps().filter(step => step.startsWith('APPWT'));
    expect(sent).toEqual([command('lightlv', 20), ...asked('front', 'light')]);
  });
});

describe('the night light', () => {
  test('echoes a colour that differs from its own, but never the first report, nor inside the send window', async () => {
    const screen = light();
    steps();
    says('light', [1, 0, 2, 270, 33, 33]);
    says('light', [0, 0, 3, 270, 33, 33]);
    expect(steps()).toEqual([]);
    expect(screen.state).toEqual({ lightOpen: false, mode: 3, color: { h: 270, s: 33, v: 33 } });
    says('light', [1, 0, 3, 200, 50, 80]);
    await pass(400);
    screen.completeColor({ h: 10, s: 10, v: 10 });
    await pass(2000);
    expect(steps()).toEqual([command('lightcolor', '[200,50,80]')]);
  });

  test('sends no colour and no switch before the lamp is known', () => {
    const screen = light([0, 0, 0, 0, 0, 0]);
    steps();
    says('light', [1, 0]);
    screen.completeColor({ h: 120, s: 100, v: 100 });
    screen.onKaiguanPress();
    expect([steps(), screen.state.mode]).toEqual([[], undefined]);
  });
});

test.each([
  ['stays', [command('alarmset', '[" ",9,5,62,1,1,0,"new"],"index":2')]],
  ['cancels', []],
])('an alarm saved twice during an outage is written once at most: the user %s', async (then, expected) => {
  const screen = editor();
  for (const hour of [8, 9]) {
    broker.up = false;
    screen.change({ hour });
    screen.header('handleCustomButtonPress');
  }
  broker.up = true;
  if (then === 'cancels') screen.end();
  await pass();
  expect([steps(), screen.seen.closed]).toEqual([expected, expected.length]);
});

describe('the focus timer', () => {
  test('a running timer opens its face once, and only when the plans are known', () => {
    const screen = open(Tomato, below());
    const running = [2, 0, 0, 0, 1, 15, 600];
    says('tomato', running);
    says('tomatolist', plans);
    expect(screen.seen.opened).toEqual([]);
    says('tomato', running);
    says('tomato', running);
    expect(screen.seen.opened).toMatchObject([[expect.stringContaining('TomatoClock'), { index: 1 }]]);
  });

  test('another plan than the current one is asked about first', () => {
    const screen = focus();
    screen.start(1);
    expect([alerts[0]?.title, screen.seen.opened]).toEqual(['Focusing on"Work". Do you want to switch?', []]);
  });

  test('counts from the last report, also across a sleep of the phone', async () => {
    const { state } = face(2);
    expect([state.durationTime, state.progress]).toEqual([1200, expect.closeTo(0.2)]);
    vi.setSystemTime(Date.now() + 450_000);
    await pass(50);
    expect([state.durationTime, state.progress]).toEqual([750, expect.closeTo(0.5)]);
    says('tomato', [2, 0, 0, 0, 0, 0, 1]);
    expect([state.durationTime, state.progress]).toEqual([1, 0]);
    await pass(1000);
    expect([state.durationTime, state.progress, vi.getTimerCount()]).toEqual([0, 0, 0]);
  });

  test.each([
    ['stop', 2],
    ['clear', 3],
  ] as const)('a paused timer is not started again after a %s that waited for the broker', async (button, code) => {
    const screen = face(1);
    steps();
    broker.up = false;
    screen[button]();
    agree();
    if (screen.seen.closed) screen.end();
    await pass();
    expect(steps().filter(step => step.includes('tomatoctl'))).toEqual([command('tomatoctl', code)]);
  });
});

describe('the settings', () => {
  test.each<[unknown, string]>([
    [undefined, '-- none none off 0 -- off -- --'],
    [[0, 1, 1, 1, 73, 6, [1, 10, 12]], '中文 24H ℉ on 73 Clock on 23:00 12:00'],
    [[7, 2, 0, 2, 'x', 9, [1]], '中文 -- ℃ off 0 -- on -- --'],
  ])('shows the sysinfo %j', (param, expected) => {
    const rows = testRows(config());
    says('sysinfo', param);
    const values = rows.lines().flatMap(line => line.split('=').slice(1));
    expect(values.slice(3).join(' ')).toBe(expected);
  });

  test.each([
    ['Weather', '{update:"0"}', ' Upgrade completed'],
    ['Weather', '{update:2}', 'upgrade fails, error code:2'],
    ['Weather', '', 'Operation timeout'],
    ['DianYuan02', '{update:2}', ' Upgrade completed'],
    ['DianYuan02', '{update:5}', 'upgrade fails, error code:5'],
  ])('an upgrade of a %s device holds the cover until the result %s', async (family, result, toast) => {
    const controllerURL = `SheBeiCaoZuoIndex${family}Screen`;
    const screen = config({ controllerURL, guJianBanBen: 'V1.9', guJianDownLoadUrl: 'http://f/w' });
    broker.say(`returnisonline${mac}`, '{isOnLine:true,version:"V1.10"}');
    steps();
    const { tap, line } = testRows(screen);
    expect(line('firmware')).toBe('firmware=V1.9*');
    tap('firmware', 'icon');
    expect(steps()).toEqual([`ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://f/w"}`]);
    expect(line('firmware')).toBe('firmware=Upgrading...');
    await pass(179_000);
    expect(covered(screen)).toBe(true);
    if (result) broker.say(`returnupdate${mac}`, result);
    else await pass(1000);
    expect([toasted(), covered(screen)]).toEqual([toast, false]);
    // It restarts with the new firmware, and can't take another yet.
    expect(line('firmware')).toBe(toast === ' Upgrade completed' ? 'firmware=Upgrading...' : 'firmware=V1.9*');
  });

  test('opened while the clock restarts, the page asks again when that is back', async () => {
    const screen = config();
    const online = () => broker.say(`returnisonline${mac}`, '{isOnLine:true}');
    const asks = () => steps().filter(step => step.includes('sysinfo')).length;
    online();
    expect(asks()).toBe(1);
    await pass(3000);
    online();
    expect(asks()).toBe(1);
    says('sysinfo', [0, 1, 1, 1, 73, 6, [1, 10, 12]]);
    await pass(3000);
    online();
    expect([asks(), testRows(screen).line('sw_sound')]).toEqual([0, 'Bells=on']);
  });

  test('the cover falls silently, or at any message of any device', async () => {
    const screen = config();
    await pass(10_000);
    expect([covered(screen), toasted()]).toEqual([false, undefined]);
    testRows(screen).tap('sw_sound');
    broker.say('elsewhere', '{{');
    expect(covered(screen)).toBe(false);
  });

  test('a new name shows in its row, and a lost request is told of', async () => {
    const { answers } = testBackEnd();
    const screen = config();
    screen.binding.state.updateNickName = 'Desk';
    await screen.binding.xiuGaiNickName();
    const { line } = testRows(screen);
    expect([line('name'), alerts.length]).toEqual(['Name=Clock>', 1]);
    answers['/api/userDevice/updateUserDeviceName'] = {};
    await screen.binding.xiuGaiNickName();
    expect(line('name')).toBe('Name=Desk>');
  });
});

describe('pairing and chat', () => {
  const path = (name: string) => `/api/deviceRelevance/${name}`;
  const query = path('getReleUserPhoneList');
  const relation = (more = {}) => ({ result: { releStatus: '1', userDeviceMac: 'B', businessId: 'r1', ...more } });
  const comes = (text: string, retained = false) => broker.say(`Interaction${mac}`, text, retained);
  const said = ({ chat }: Interaction) =>
    chat.history.state.messageList.map(({ type, message }) => `${type} ${message}`);
  async function paired() {
    const backEnd = testBackEnd({ [query]: relation() });
    const screen = pairing();
    await pass();
    steps();
    return Object.assign(screen, { backEnd });
  }
  beforeEach(async () => {
    for (const key of [`r1 ${mac}`, `r2 ${mac}`, 'r1 B']) await userMessageStorageDB.remove({ key });
  });

  test.each<[object | undefined, string, boolean?]>([
    [{ result: null }, 'apply'],
    [relation({ releStatus: '0', releType: '1' }), 'accept'],
    [relation({ releStatus: '0', releType: '0' }), 'wait'],
    [relation({ releStatus: '2', releType: '1' }), 'apply'],
    [relation({ releStatus: '2' }), 'reject'],
    [relation({ releStatus: '7' }), 'unknown'],
    [{ success: false, errorMsg: ['Please login again'] }, 'unknown'],
    [undefined, 'unknown', true],
  ])('the answer %j shows "%s"', async (answer, step, cover = false) => {
    testBackEnd({ [query]: () => answer });
    const screen = pairing();
    await pass(20_000);
    expect([screen.state.step, covered(screen.chat), screen.seen.opened]).toEqual([step, cover, []]);
  });

  test('messages go to the other clock, retained; the end of the relation goes to both', async () => {
    const screen = await paired();
    screen.backEnd.answers[path('cancelDeviceRelevance')] = {};
    screen.chat.sendText('a"\\b');
    screen.chat.sendEmoji(3);
    screen.chat.sendEffect('roboot', 4);
    screen.cancel();
    agree();
    await pass();
    expect(steps()).toEqual([
      `InteractionB 1 retained {"method":"text","content":"a\\"\\\\b",${time}}`,
      `InteractionB 1 retained {"method":"emoji","content":3,${time}}`,
      `InteractionB 1 retained {"method":"roboot","content":4,${time}}`,
      `Interaction 1 retained {"method":"relieve","content":0,${time}}`,
      `InteractionB 1 retained {"method":"relieve","content":0,${time}}`,
    ]);
    expect(said(screen)).toEqual(['1 a"\\b', '1 3']);
  });

  test('an empty text is sent, but not right behind another', async () => {
    const screen = await paired();
    const { chat } = screen;
    chat.state.input = 'hi';
    for (const after of [0, 200, 300, 700]) {
      await pass(after);
      chat.sendTyped();
    }
    expect(said(screen)).toEqual(['1 hi', '1 ']);
  });

  test('an effect that never left is no success; a text stands in the history all the same', async () => {
    const screen = await paired();
    Object.assign(broker, { up: false, reachable: false });
    screen.chat.sendEffect('sound', 0);
    screen.chat.sendText('hi');
    await pass();
    expect([toasted(), said(screen)]).toEqual([undefined, ['1 hi']]);
  });

  test('each message stands once, behind the stored ones, also when it comes before they are loaded', async () => {
    const first = await paired();
    first.chat.sendText('hi');
    comes('{"method":"reply","time":5}');
    first.chat.sendText('again');
    comes('{"method":"reply","time":5}', true);
    comes('{"method":"text","content":"yo","time":6}');
    first.end();
    const second = pairing();
    comes('{"method":"text","content":"yo","time":6}', true);
    comes('{"method":"text","content":"yo","time":6}');
    comes('{"method":"sound","content":1,"time":7}');
    comes('{"method":"emoji","content":2,"time":8}', true);
    await pass();
    const lines = said(second).map(line => line.replace(/\d{4}-\d\d-\d\d \d\d:\d\d:\d\d/, 'time'));
    expect(lines).toEqual(['1 hi', '3 time', '2 Read', '4 time', '1 again', '2 yo', '2 yo', '2 2']);
    expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toHaveLength(8);
  });

  test('a locked store costs no stored message', async () => {
    const first = await paired();
    first.chat.sendText('old');
    first.end();
    const key = `r1 ${mac}`;
    Reflect.get(userMessageStorageDB, 'cache').clear();
    const locked = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('database is locked'));
    const second = await paired();
    await pass(1000);
    expect(said(second)).toEqual([]);
    locked.mockRestore();
    comes('{"method":"text","content":"new","time":6}');
    second.chat.sendText('newer');
    await pass();
    const all = ['1 old', '2 new', '1 newer'];
    expect(said(second)).toEqual(all);
    expect(await userMessageStorageDB.load({ key })).toHaveLength(all.length);
  });

  test('both partners may use this phone: each has a record', async () => {
    const mine = await paired();
    mine.chat.sendText('mine');
    const theirs = open(Interaction, { shebeiValue: device({ macAddress: 'B' }) });
    await pass();
    theirs.chat.sendText('theirs');
    expect([said(mine), said(theirs)]).toEqual([['1 mine'], ['1 theirs']]);
  });

  test("a new partner gets an empty list, and the former one's stays stored", async () => {
    const screen = await paired();
    screen.chat.sendText('secret');
    Object.assign(screen.backEnd.answers, {
      [path('applyDeviceRelevance')]: {},
      [query]: relation({ businessId: 'r2' }),
    });
    screen.state.phonePad = '13 9 ';
    await screen.apply();
    await pass();
    screen.chat.sendText('hello');
    expect(screen.backEnd.asked[1]?.query).toEqual({
      userDeviceMac: mac,
      productTypeId: 'p1',
      releUserPhone: '+86-139',
    });
    expect(await userMessageStorageDB.load({ key: `r1 ${mac}` })).toMatchObject([{ message: 'secret' }]);
    expect(await userMessageStorageDB.load({ key: `r2 ${mac}` })).toMatchObject([{ message: 'hello' }]);
  });

  test('a quick reply is written once when it is left, also with its panel, unless it is only our example', async () => {
    const { chat } = await paired();
    chat.enterQuick(0);
    chat.leaveQuick(0);
    chat.enterQuick(1);
    chat.typeQuick(1, 'o"k');
    chat.toggle('emoji');
    chat.leaveQuick(1);
    says('qrep', ['yes']);
    chat.enterQuick(0);
    chat.leaveQuick(0);
    expect(steps()).toEqual([
      `APPWT 1 {"method":"qrep_s","index":1,"param":"o\\"k",${time}}`,
      `APPWT 1 {"method":"qrep_s","index":0,"param":"yes",${time}}`,
    ]);
  });
});

describe('the theme', () => {
  test.each<[unknown, string | undefined, boolean?]>([
    [[5, 1, 0, 3, 2, 9], '101000000', true],
    [[5, 1, 0, 3, 2], '101000000000', false],
    [[48, 1, 0, 3, 2, 4], '0000', true],
    [[4096], '0000000000001', false],
    [['x', 1], undefined, undefined],
  ])('the album %j has the slots %s', (param, slots, selectable) => {
    const { state } = theme();
    says('img', param);
    expect([state.album?.slots.map(Number).join(''), state.album?.selectable]).toEqual([slots, selectable]);
  });

  test.each([
    ['10:0:0:60', '10.0.0.60'],
    ['10.0.0.060', '10.0.0.60'],
    ['10:0:0:256', ''],
    ['evil.example/x?', ''],
    ['1.2.3.4@evil', ''],
  ])('the answer "%s" gives the address "%s"', (IP, ip) => {
    const screen = theme({ productBusinessId: settings.products.jpegPhotoClockProductId });
    broker.say(`returnport${mac}`, JSON.stringify({ IP }));
    screen.openSlot(3);
    expect(screen.seen.opened[0]?.[1]).toEqual({ imgIndex: 3, ip, isBin: false });
  });

  test('a confirmed deletion goes out also when the page has closed', async () => {
    const screen = theme();
    screen.state.delIndex = 0;
    screen.deletePhoto();
    screen.end();
    steps();
    await pass(600);
    expect(steps()).toEqual(['APPWT 1 {"method":"img_del","param":0}']);
  });

  test('the picture editor can have web pages opened, and nothing else', () => {
    const opened = vi.spyOn(phone, 'open').mockResolvedValue();
    const screen = theme();
    for (const link of ['undefined', 'tel:110', 'intent://x', ' javascript:1', 'https://a/b'])
      screen.editorPosted(link);
    expect(opened.mock.calls).toEqual([['https://a/b']]);
  });
});

describe('a font pack', () => {
  const stored: Served = [200, '{"err":0}'];
  const reports = (state: number, index: number, err: unknown = 0) =>
    broker.say(`PROWT${mac}`, JSON.stringify({ method: 'font_upload', state, index, err }));
  async function start(screen = theme(), IP = '10:0:0:60') {
    broker.say(`returnport${mac}`, JSON.stringify({ IP }));
    steps();
    requests.length = 0;
    screen.fonts.choose(screen.fonts.state.fontList[1]!);
    agree();
    await pass();
    return screen;
  }

  test('goes over HTTP file by file, where the clock answers at all', async () => {
    serve = ({ url }) => (url.endsWith('60/') ? [404, ''] : stored);
    await start();
    const files = [16, 20, 24, 32, 45, 60, 80].flatMap((size, index) => [
      `/ding/font${size}.bin`,
      `http://10.0.0.60/upload?method=0&index=${index}&name=font`,
    ]);
    expect([requests, steps(), toasted()]).toEqual([['http://10.0.0.60/', ...files], [], 'Operation success']);
  });

  test.each<[string, Served]>([
    ['font20', [200, '']],
    ['font20', [404, 'x']],
    ['index=1', [201, '{"err":0}']],
    ['index=1', [200, '{"err":"0"}']],
    ['index=1', [200, 'ok']],
    ['index=1', undefined],
  ])('fails for good where %s is answered with %j', async (where, answer) => {
    serve = ({ url }) => (url.includes(where) ? answer : stored);
    await start();
    expect([requests.at(-1), steps(), toasted()]).toEqual([expect.stringContaining(where), [], 'Upgrade failed']);
  });

  test('never resumes once cancelled, also when the next run has begun', async () => {
    const downloads: ((served: Served) => void)[] = [];
    serve = ({ url }) => (url.includes('font16') ? new Promise(resolve => downloads.push(resolve)) : stored);
    const screen = await start();
    screen.fonts.end();
    await start(screen);
    downloads[0]!(stored);
    await pass(90_000);
    expect(requests.filter(url => url.includes('upload'))).toEqual([]);
    expect(screen.fonts.state).toMatchObject({ run: {}, fontIndex: 0, fontSecond: 1 });
  });

  test.each<[string, [state: number, index: number, err?: unknown][], number, string]>([
    ['seven files', [[3, 6]], 0, 'Operation success'],
    ['six files', [[3, 5]], 10_000, 'Operation success'],
    [
      'a seventh that hangs',
      [
        [3, 5],
        [2, 6],
      ],
      60_000,
      'Operation timeout',
    ],
    ['a first that hangs', [[2, 0]], 60_000, 'Operation timeout'],
    ['an error', [[2, 1, 5]], 0, 'Operation failed:state=2,err=5'],
    ['a failure', [[4, 1]], 0, 'Operation failed:state=4,err=0'],
  ])('is fetched by a clock out of reach: %s', async (_, all, after, toast) => {
    serve = () => [500, ''];
    const { fonts } = await start();
    const first = `"${settings.makerSite}/morvilentafont/ding/font16.bin"`;
    expect(steps()).toEqual([command('font_all', `${first},"index":0`)]);
    for (const report of all) reports(...report);
    await pass(Math.max(0, after - 1));
    expect(fonts.state.run !== undefined).toBe(after > 0);
    await pass(1);
    expect([fonts.state.run, toasted()]).toEqual([undefined, toast]);
  });
});

describe('a photo', () => {
  const hint = '[The mobile device and hardware device must be on the same local network]';

  test.each<[string, Served, string]>([
    ['10.0.0.60', [204, '{"err":"0"}'], 'Upload successful'],
    ['10.0.0.60', [200, '{"err":5}'], 'Upload failed, error code:5'],
    ['10.0.0.60', [200, '{}'], 'Upload failed, error code:--'],
    ['10.0.0.60', [500, 'full'], `HTTP 500: full${hint}`],
    ['', [200, '{"err":0}'], `Network error${hint}`],
  ])('posted to "%s" and answered with %j', async (ip, answer, expected) => {
    serve = () => answer;
    toasts.top = undefined;
    vi.spyOn(photos, 'read').mockResolvedValue(
      Uint8Array.from(encode({ width: 1, height: 1, data: [0, 0, 0, 0] }).data),
    );
    const screen = open(PhotoUpload, { ip });
    screen.state.cropped = 'file';
    screen.header('handleCustomButtonPress');
    await pass();
    const told = () => alerts[0]?.message ?? toasts.top?.text;
    expect([told(), screen.state.kaiGuanZheZhao]).toEqual([expected, false]);
  });

  test('is not picked without the permission, and the button works again', async () => {
    vi.spyOn(permissions, 'ask').mockResolvedValue(['denied']);
    const screen = open(PhotoUpload, {});
    await screen.pickImage();
    expect([alerts[0]?.title, screen.state.isPicking]).toEqual(['Cannot access album', false]);
  });
});
