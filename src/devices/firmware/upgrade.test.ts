import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { speak } from '../../shell/i18n';
import { mqttInit } from '../../shell/links/mqtt';
import { testBroker, testPlace, toasted } from '../../testing/desk';
import { toasts } from '../../widgets/overlay/overlays';
import { FirmwareUpgradeScreen } from './PwmUpgrade';
import { DianYuanFirmwareUpgradeScreen } from './SupplyUpgrade';
import type { UpgradeParams, UpgradeScreen } from './UpgradeScreen';
import { WIFIFirmwareUpgradeScreen } from './WifiUpgrade';

const pages = {
  wifi: WIFIFirmwareUpgradeScreen,
  supply: DianYuanFirmwareUpgradeScreen,
  pwm: FirmwareUpgradeScreen,
};
type Page = keyof typeof pages;

const mac = 'A4:C1:38:00:00:01';
const known: UpgradeParams = {
  macAddress: mac,
  nickName: 'Bench',
  guJianVersion: 'V1.0.9',
  guJianBanBen: 'V1.2.0',
  guJianDownLoadUrl: 'http://x/w.bin',
  chanPinGuJianVersion: '1.0.8',
  lastGuJianBanBen: 'V1.0.9',
  xiaZaiDiZhi: 'http://x/p.bin',
  chanPinXingHao: 24577,
};
const update = `{"method":"update","MAC":"${mac}","codeurl":"http://x/w.bin"}`;
const download = `{"method":"download","MAC":"${mac}","codeurl":"http://x/p.bin","param":[24577,109]}`;

let broker: ReturnType<typeof testBroker>;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  speak('en');
  toasts.middle = undefined;
  alerts.clear();
  broker = testBroker();
});
const opened: UpgradeScreen[] = [];
afterEach(() => opened.splice(0).forEach(screen => screen.end()));

function open(page: Page, params: Partial<UpgradeParams> = {}) {
  const place = testPlace<UpgradeParams>({ ...known, ...params });
  const screen: UpgradeScreen = new pages[page](place);
  screen.begin();
  opened.push(screen);
  return { screen, place, state: screen.run.state };
}
const ok = () => answerAlert(alerts[0]!.buttons.at(-1));
const say = (report: object, topic = `ClientProducerToServer${mac}`) => broker.say(topic, JSON.stringify(report));
const commands = () =>
  broker.sent.filter(({ topic }) => topic === `ServerProducerToClient${mac}`).map(({ text, qos }) => `${qos} ${text}`);

test.each<[Page, string]>([
  ['wifi', update],
  ['supply', download],
  ['pwm', download],
])('%s: asks first, then sends its command once', (page, command) => {
  const { screen, state } = open(page);
  screen.handleMainPress();
  expect(commands()).toEqual([]);
  ok();
  expect(commands()).toEqual([`1 ${command}`]);
  expect(state.uiState).toBe('running');
  screen.handleMainPress();
  expect(alerts).toHaveLength(0);
  expect(commands()).toHaveLength(1);
});

test.each<[Page, Partial<UpgradeParams>]>([
  ['wifi', { guJianDownLoadUrl: undefined }],
  ['wifi', { macAddress: undefined }],
  ['supply', { xiaZaiDiZhi: undefined }],
  ['supply', { chanPinXingHao: undefined }],
  ['supply', { macAddress: undefined }],
  ['pwm', { lastGuJianBanBen: '--' }],
  ['pwm', { xiaZaiDiZhi: '' }],
])('%s: never sends a command with a hole: %o', (page, hole) => {
  const { screen, state } = open(page, hole);
  screen.handleMainPress();
  expect(toasted()).toBe('upgrade fails, error code: --');
  expect(alerts).toHaveLength(0);
  state.uiState = 'fail';
  screen.handleMainPress();
  expect(commands()).toEqual([]);
});

test.each<[Page, string | undefined, string | undefined, string]>([
  ['wifi', 'V1.0.9', 'V1.2.0', 'idle'],
  ['wifi', 'V1.2.0', 'V1.2.0', 'latest'],
  ['wifi', 'V1.9.0', 'V1.10.0', 'latest'],
  ['wifi', 'V1.2.0', undefined, 'latest'],
  ['wifi', undefined, 'V1.2.0', 'idle'],
  ['pwm', '1.2.0', '1.2.0', 'latest'],
  ['pwm', '1.3.0', '1.2.0', 'idle'],
])('%s: opened with %s and %s is %s', (page, current, latest, uiState) => {
  const versions = {
    guJianVersion: current,
    guJianBanBen: latest,
    chanPinGuJianVersion: current,
    lastGuJianBanBen: latest,
  };
  expect(open(page, versions).state.uiState).toBe(uiState);
});

test('a generator that is ahead of the latest version refuses after the question', () => {
  const { screen, state } = open('pwm', { chanPinGuJianVersion: 'W', lastGuJianBanBen: 'V1.0.9' });
  screen.handleMainPress();
  ok();
  expect(toasted()).toBe('It is the latest version');
  expect([state.uiState, commands()]).toEqual(['idle', []]);
});

test('the Wi-Fi module tells how far it is and how it ended', () => {
  const { state } = open('wifi');
  const after = (report: object, topic?: string) => {
    say({ method: 'update', ...report }, topic);
    const { uiState, percent, failTitle, failErr } = state;
    return uiState === 'fail' ? [failTitle, failErr] : [uiState, percent];
  };
  expect(after({ code: 2, err: 0, percent: 4 }, 'ClientProducerToServerB')).toEqual(['idle', 0]);
  expect(after({ code: 2, err: 0, percent: 4, method: 'iap' })).toEqual(['idle', 0]);
  expect(after({ code: '2', err: '0', percent: 4 })).toEqual(['running', 40]);
  expect(after({ code: 2, err: 0, percent: 12 })).toEqual(['running', 100]);
  expect(after({ code: 2, err: 5 })).toEqual(['Update Failed', '2-5']);
  expect(after({ code: 2, err: 0, percent: 'x' })).toEqual(['running', 0]);
  expect(after({ code: 3 })).toEqual(['Update Failed', '3---']);
  expect(after({ code: 4, err: 0 })).toEqual(['Download Failed', '']);
  expect(after({ code: 3, err: 0 })).toEqual(['done', 100]);
});

test('a power supply tells its stages, and is asked for its status at the end', () => {
  const { state, place } = open('supply');
  const after = (report: object) => {
    say({ method: 'iap', err: 0, ...report });
    return [state.uiState, state.stepCode, state.percent, state.writePct];
  };
  expect([0, 1, 2, 3].map(code => after({ code })[2])).toEqual([12, 24, 36, 48]);
  expect(after({ code: 4, percent: 5 })).toEqual(['running', 4, 70.5, 50]);
  expect(after({ code: 7 })).toEqual(['running', 4, 70.5, 50]);
  expect(after({ code: 3 })).toEqual(['running', 3, 48, 50]);
  expect(after({ code: 5 })).toEqual(['running', 5, 95, 50]);
  expect(after({ code: 5, err: 9 })[0]).toBe('fail');
  expect([toasted(), state.failErr]).toEqual(['upgrade fails, error code: 9', '9']);
  expect(after({ code: 10 }).slice(0, 3)).toEqual(['done', 5, 100]);
  expect(broker.sent).toEqual([
    {
      topic: `PowerRefresh${mac}`,
      text: `{"method":"refresh", "MAC": "${mac}", "time":1700000000}`,
      qos: 1,
      retained: false,
    },
  ]);
  vi.advanceTimersByTime(2000);
  expect(place.closed).toBe(1);
});

test('a PWM generator moves its steps on, and an error only has its say', () => {
  const { screen, state, place } = open('pwm');
  expect(broker.subscribed).toEqual(
    ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'].map(topic => [topic + mac, 1]),
  );
  expect(broker.sent.map(({ topic, text }) => topic + text)).toEqual([
    `APPWT${mac}{"method":"SETTING","param":0, "time":1700000000}`,
  ]);
  say({ method: 'iap', code: 4, err: 0, percent: 12 });
  say({ method: 'iap', code: 5, err: 3 });
  expect([toasted(), state.uiState, state.stepCode, state.writePct]).toEqual([
    'upgrade fails, error code: 3',
    'running',
    4,
    120,
  ]);
  vi.advanceTimersByTime(3_600_000);
  expect(state.uiState).toBe('running');
  say({ method: 'iap', code: 10, err: 0 });
  vi.advanceTimersByTime(60_000);
  expect([state.uiState, place.closed]).toEqual(['done', 0]);
  screen.handleMainPress();
  expect([state.uiState, place.closed]).toEqual(['latest', 0]);
});

test.each<[Page, number, object]>([
  ['wifi', 180_000, { method: 'update', code: 2, err: 0, percent: 4 }],
  ['supply', 300_000, { method: 'iap', code: 6, err: 0 }],
])('%s: gives up on a silent device, and waits on for one that has spoken', (page, limit, report) => {
  const { screen, state } = open(page);
  screen.handleMainPress();
  ok();
  vi.advanceTimersByTime(limit - 1);
  expect(state.uiState).toBe('running');
  vi.advanceTimersByTime(1);
  expect([state.uiState, state.failTitle, state.failErr]).toEqual(['fail', 'Operation timeout', '']);
  screen.handleMainPress();
  expect(alerts).toHaveLength(0);
  expect(commands()).toHaveLength(2);
  say(report);
  vi.advanceTimersByTime(limit);
  expect(state.uiState).toBe('running');
});

test.each<[Page, asks: string, report: object, version: [topic: string, report: object], after: object]>([
  [
    'wifi',
    `findisonline${mac} ServerProducerToClient${mac}`,
    { method: 'update', code: 2, err: 0, percent: 1 },
    ['returnisonline', { isOnLine: true, version: 'V1.2.0' }],
    { uiState: 'fail', failTitle: 'Operation timeout' },
  ],
  [
    'supply',
    `PowerRefresh${mac}`,
    { method: 'iap', code: 0, err: 0 },
    ['PROWT', { method: 'pw_return', param: Object.assign([], { 33: 109 }) }],
    { uiState: 'fail', failTitle: 'Operation timeout' },
  ],
  [
    'pwm',
    `APPWT${mac}`,
    { method: 'iap', code: 4, err: 0, percent: 1 },
    ['PROWT', { method: 'SETTING', param: [1201, 109] }],
    { uiState: 'running' },
  ],
])('%s: when an outage has swallowed the end, the version tells of it', (page, asks, report, [topic, told], after) => {
  for (const renewed of [true, false]) {
    const { state } = open(page);
    say(report);
    vi.advanceTimersByTime(10_000);
    broker.sent.length = 0;
    emit('mqttChongLian');
    expect(broker.sent.map(text => text.topic).join(' ')).toContain(asks);
    if (renewed) say(told, topic + mac);
    else vi.advanceTimersByTime(60_000);
    expect(state).toMatchObject(renewed ? { uiState: 'done', percent: 100 } : after);
    opened.pop()!.end();
  }
});

test('a finished upgrade goes back once, and not over what came after it', () => {
  const finished = { method: 'update', code: 3, err: 0 };
  const pressed = open('wifi');
  say(finished);
  pressed.screen.handleMainPress();
  say(finished);
  vi.advanceTimersByTime(5000);
  expect(pressed.place.closed).toBe(1);

  const failed = open('wifi');
  say(finished);
  say({ method: 'update', code: 3, err: 7 });
  vi.advanceTimersByTime(5000);
  expect([failed.state.uiState, failed.place.closed]).toEqual(['fail', 0]);
});

test('a closed page hears, sends and closes nothing', () => {
  const { screen, state, place } = open('wifi');
  screen.handleMainPress();
  say({ method: 'update', code: 3, err: 0 });
  screen.end();
  ok();
  say({ method: 'update', code: 4, err: 0 });
  vi.advanceTimersByTime(200_000);
  expect([state.uiState, place.closed, commands()]).toEqual(['done', 0, []]);
});

test('while the broker is away nothing is promised; once it is back the command goes out once', async () => {
  const { screen, state } = open('wifi');
  broker.up = broker.reachable = false;
  screen.handleMainPress();
  ok();
  await vi.advanceTimersByTimeAsync(10);
  expect([state.uiState, broker.up]).toEqual(['idle', false]);
  broker.reachable = true;
  for (let press = 0; press < 2; press++) {
    screen.handleMainPress();
    ok();
  }
  await vi.advanceTimersByTimeAsync(10);
  expect([state.uiState, commands()]).toEqual(['running', [`1 ${update}`]]);
});

test('a page that opened during an outage is linked when that is over', async () => {
  broker.up = broker.reachable = false;
  open('wifi');
  await vi.advanceTimersByTimeAsync(10);
  broker.reachable = true;
  mqttInit();
  await vi.advanceTimersByTimeAsync(10);
  expect(broker.subscribed).toEqual([[`ClientProducerToServer${mac}`, 1]]);
});

test('after an outage a generator is asked about once more, and still speaks once', async () => {
  const { screen } = open('pwm');
  broker.up = false;
  screen.handleMainPress();
  ok();
  await vi.advanceTimersByTimeAsync(10);
  expect(commands()).toEqual([]);
  ok();
  expect(commands()).toEqual([`1 ${download}`]);
  broker.up = false;
  mqttInit();
  await vi.advanceTimersByTimeAsync(10);
  const heard = vi.spyOn(screen, 'toast');
  say({ method: 'iap', code: 1, err: 3 });
  expect(heard).toHaveBeenCalledTimes(1);
});
