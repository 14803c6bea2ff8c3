import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import { mqttInit } from '../../shell/links/mqtt';
import { mockBroker, mockNavigation, takeToast, clearToasts } from '../../testing/mocks';
import { advanceTime } from '../../testing/time';
import { FirmwareUpgradeScreen } from './FirmwareUpgradeScreen';
import { DianYuanFirmwareUpgradeScreen } from './DianYuanFirmwareUpgradeScreen';
import type { UpgradeParams, UpgradeScreen } from './UpgradeScreen';
import { WIFIFirmwareUpgradeScreen } from './WIFIFirmwareUpgradeScreen';

const screenClasses = {
  wifi: WIFIFirmwareUpgradeScreen,
  supply: DianYuanFirmwareUpgradeScreen,
  pwm: FirmwareUpgradeScreen,
};
type UpgradeKind = keyof typeof screenClasses;

const mac = 'A4:C1:38:00:00:01';
const upgradeParams: UpgradeParams = {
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
const wifiCommand = `{"method":"update","MAC":"${mac}","codeurl":"http://x/w.bin"}`;
const productCommand = `{"method":"download","MAC":"${mac}","codeurl":"http://x/p.bin","param":[24577,109]}`;

let broker: ReturnType<typeof mockBroker>;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  clearToasts();
  alerts.clear();
  broker = mockBroker();
});
const openedScreens: UpgradeScreen[] = [];
afterEach(() => openedScreens.splice(0).forEach(screen => screen.unmount()));

function openUpgradeScreen(page: UpgradeKind, params: Partial<UpgradeParams> = {}) {
  const navigation = mockNavigation<UpgradeParams>({ ...upgradeParams, ...params });
  const screen: UpgradeScreen = new screenClasses[page](navigation);
  screen.mount();
  openedScreens.push(screen);
  return { screen, navigation, state: screen.run.state };
}
const confirmUpgrade = () => answerAlert(alerts[0]!.buttons.at(-1));
const sendReport = (report: object, topic = `ClientProducerToServer${mac}`) =>
  broker.deliver(topic, JSON.stringify(report));
const getSentCommands = () =>
  broker.sentMessages
    .filter(({ topic }) => topic === `ServerProducerToClient${mac}`)
    .map(({ text, qos }) => `${qos} ${text}`);

test.each<[UpgradeKind, string]>([
  ['wifi', wifiCommand],
  ['supply', productCommand],
  ['pwm', productCommand],
])('%s: sends its command once, after the user has confirmed the upgrade', (page, command) => {
  const { screen, state } = openUpgradeScreen(page);
  screen.handleMainPress();
  expect(getSentCommands()).toEqual([]);
  confirmUpgrade();
  expect(getSentCommands()).toEqual([`1 ${command}`]);
  expect(state.uiState).toBe('running');
  screen.handleMainPress();
  expect(alerts).toHaveLength(0);
  expect(getSentCommands()).toHaveLength(1);
});

test.each<[UpgradeKind, Partial<UpgradeParams>]>([
  ['wifi', { guJianDownLoadUrl: undefined }],
  ['wifi', { macAddress: undefined }],
  ['supply', { xiaZaiDiZhi: undefined }],
  ['supply', { chanPinXingHao: undefined }],
  ['supply', { macAddress: undefined }],
  ['pwm', { lastGuJianBanBen: '--' }],
  ['pwm', { xiaZaiDiZhi: '' }],
])('%s: sends no command if a value is missing: %o', (page, missingValue) => {
  const { screen, state } = openUpgradeScreen(page, missingValue);
  screen.handleMainPress();
  expect(takeToast()).toBe('upgrade fails, error code: --');
  expect(alerts).toHaveLength(0);
  state.uiState = 'fail';
  screen.handleMainPress();
  expect(getSentCommands()).toEqual([]);
});

test.each<[UpgradeKind, string | undefined, string | undefined, string]>([
  ['wifi', 'V1.0.9', 'V1.2.0', 'idle'],
  ['wifi', 'V1.2.0', 'V1.2.0', 'latest'],
  ['wifi', 'V1.9.0', 'V1.10.0', 'idle'],
  ['wifi', 'V1.2.0', undefined, 'latest'],
  ['wifi', undefined, 'V1.2.0', 'idle'],
  ['pwm', '1.2.0', 'V1.2.0', 'latest'],
  ['pwm', '1.3.0', '1.2.0', 'idle'],
])(
  '%s: with %s installed and %s as the latest version, the screen opens in the state "%s"',
  (page, current, latest, uiState) => {
    const versions = {
      guJianVersion: current,
      guJianBanBen: latest,
      chanPinGuJianVersion: current,
      lastGuJianBanBen: latest,
    };
    expect(openUpgradeScreen(page, versions).state.uiState).toBe(uiState);
  },
);

test('a generator whose firmware is newer than the latest version is not upgraded, even if the user confirms it', () => {
  const { screen, state } = openUpgradeScreen('pwm', { chanPinGuJianVersion: 'W', lastGuJianBanBen: 'V1.0.9' });
  screen.handleMainPress();
  confirmUpgrade();
  expect(takeToast()).toBe('It is the latest version');
  expect([state.uiState, getSentCommands()]).toEqual(['idle', []]);
});

test('shows the progress and the result that a Wi-Fi module reports', () => {
  const { state } = openUpgradeScreen('wifi');
  const stateAfter = (report: object, topic?: string) => {
    sendReport({ method: 'update', ...report }, topic);
    const { uiState, percent, failTitle, failErr } = state;
    return uiState === 'fail' ? [failTitle, failErr] : [uiState, percent];
  };
  expect(stateAfter({ code: 2, err: 0, percent: 4 }, 'ClientProducerToServerB')).toEqual(['idle', 0]);
  expect(stateAfter({ code: 2, err: 0, percent: 4, method: 'iap' })).toEqual(['idle', 0]);
  expect(stateAfter({ code: '2', err: '0', percent: 4 })).toEqual(['running', 40]);
  expect(stateAfter({ code: 2, err: 0, percent: 12 })).toEqual(['running', 100]);
  expect(stateAfter({ code: 2, err: 5 })).toEqual(['Update Failed', '2-5']);
  expect(stateAfter({ code: 2, err: 0, percent: 'x' })).toEqual(['running', 0]);
  expect(stateAfter({ code: 3 })).toEqual(['Update Failed', '3---']);
  expect(stateAfter({ code: 4, err: 0 })).toEqual(['Download Failed', '']);
  expect(stateAfter({ code: 3, err: 0 })).toEqual(['done', 100]);
});

test('shows the stages that a power supply reports, and queries its status at the end', () => {
  const { state, navigation } = openUpgradeScreen('supply');
  const stateAfter = (report: object) => {
    sendReport({ method: 'iap', err: 0, ...report });
    return [state.uiState, state.stepCode, state.percent, state.writePct];
  };
  expect([0, 1, 2, 3].map(code => stateAfter({ code })[2])).toEqual([12, 24, 36, 48]);
  expect(stateAfter({ code: 4, percent: 5 })).toEqual(['running', 4, 70.5, 50]);
  expect(stateAfter({ code: 7 })).toEqual(['running', 4, 70.5, 50]);
  expect(stateAfter({ code: 3 })).toEqual(['running', 3, 48, 50]);
  expect(stateAfter({ code: 5 })).toEqual(['running', 5, 95, 50]);
  expect(stateAfter({ code: 5, err: 9 })[0]).toBe('fail');
  expect([takeToast(), state.failErr]).toEqual(['upgrade fails, error code: 9', '9']);
  expect(stateAfter({ code: 10 }).slice(0, 3)).toEqual(['done', 5, 100]);
  expect(broker.sentMessages).toEqual([
    {
      topic: `PowerRefresh${mac}`,
      text: `{"method":"refresh", "MAC": "${mac}", "time":1700000000}`,
      qos: 1,
      retained: false,
    },
  ]);
  vi.advanceTimersByTime(2000);
  expect(navigation.closeCount).toBe(1);
});

test('shows the steps that a PWM generator reports, also after an error', () => {
  const { screen, state, navigation } = openUpgradeScreen('pwm');
  expect(broker.subscribed).toEqual(
    ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'].map(topic => [topic + mac, 1]),
  );
  expect(broker.sentMessages.map(({ topic, text }) => topic + text)).toEqual([
    `APPWT${mac}{"method":"SETTING","param":0, "time":1700000000}`,
  ]);
  sendReport({ method: 'iap', code: 4, err: 0, percent: 12 });
  sendReport({ method: 'iap', code: 5, err: 3 });
  expect([takeToast(), state.uiState, state.stepCode, state.writePct]).toEqual([
    'upgrade fails, error code: 3',
    'fail',
    4,
    120,
  ]);
  sendReport({ method: 'iap', code: 5, err: 0 });
  vi.advanceTimersByTime(3_600_000);
  expect(state.uiState).toBe('running');
  sendReport({ method: 'iap', code: 10, err: 0 });
  vi.advanceTimersByTime(60_000);
  expect([state.uiState, navigation.closeCount]).toEqual(['done', 0]);
  screen.handleMainPress();
  expect([state.uiState, navigation.closeCount]).toEqual(['latest', 0]);
});

test.each<[UpgradeKind, number, object]>([
  ['wifi', 180_000, { method: 'update', code: 2, err: 0, percent: 4 }],
  ['supply', 300_000, { method: 'iap', code: 6, err: 0 }],
  ['pwm', 300_000, { method: 'iap', code: 5, err: 0 }],
])('%s: times out if the device is silent, but not after it has reported progress', (page, limit, report) => {
  const { screen, state } = openUpgradeScreen(page);
  screen.handleMainPress();
  confirmUpgrade();
  vi.advanceTimersByTime(limit - 1);
  expect(state.uiState).toBe('running');
  vi.advanceTimersByTime(1);
  expect([state.uiState, state.failTitle, state.failErr]).toEqual(['fail', 'Operation timeout', '']);
  screen.handleMainPress();
  expect(alerts).toHaveLength(0);
  expect(getSentCommands()).toHaveLength(2);
  sendReport(report);
  vi.advanceTimersByTime(limit);
  expect(state.uiState).toBe('running');
});

test.each<[UpgradeKind, asks: string, report: object, version: [topic: string, report: object], after: object]>([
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
    { uiState: 'fail', failTitle: 'Operation timeout' },
  ],
])(
  '%s: if the final report was lost during an outage, the reported version shows that the upgrade is done',
  (page, asks, report, [topic, versionReport], after) => {
    for (const reportsNewVersion of [true, false]) {
      const { state } = openUpgradeScreen(page);
      sendReport(report);
      vi.advanceTimersByTime(10_000);
      broker.sentMessages.length = 0;
      emit('mqttChongLian');
      expect(broker.sentMessages.map(text => text.topic).join(' ')).toContain(asks);
      if (reportsNewVersion) sendReport(versionReport, topic + mac);
      else vi.advanceTimersByTime(60_000);
      expect(state).toMatchObject(reportsNewVersion ? { uiState: 'done', percent: 100 } : after);
      openedScreens.pop()!.unmount();
    }
  },
);

test('closes the screen once after an upgrade, and not at all if the device then reports an error', () => {
  const finished = { method: 'update', code: 3, err: 0 };
  const pressed = openUpgradeScreen('wifi');
  sendReport(finished);
  pressed.screen.handleMainPress();
  sendReport(finished);
  vi.advanceTimersByTime(5000);
  expect(pressed.navigation.closeCount).toBe(1);

  const failed = openUpgradeScreen('wifi');
  sendReport(finished);
  sendReport({ method: 'update', code: 3, err: 7 });
  vi.advanceTimersByTime(5000);
  expect([failed.state.uiState, failed.navigation.closeCount]).toEqual(['fail', 0]);
});

test('a closed screen ignores reports, sends nothing and does not close another screen', () => {
  const { screen, state, navigation } = openUpgradeScreen('wifi');
  screen.handleMainPress();
  sendReport({ method: 'update', code: 3, err: 0 });
  screen.unmount();
  confirmUpgrade();
  sendReport({ method: 'update', code: 4, err: 0 });
  vi.advanceTimersByTime(200_000);
  expect([state.uiState, navigation.closeCount, getSentCommands()]).toEqual(['done', 0, []]);
});

test('an upgrade does not start while the broker is unreachable, and after the reconnect its command is sent once', async () => {
  const { screen, state } = openUpgradeScreen('wifi');
  broker.isReachable = false;
  broker.isConnected = false;
  screen.handleMainPress();
  confirmUpgrade();
  await advanceTime(10);
  expect([state.uiState, broker.isConnected]).toEqual(['idle', false]);
  broker.isReachable = true;
  for (let press = 0; press < 2; press++) {
    screen.handleMainPress();
    confirmUpgrade();
  }
  await advanceTime(10);
  expect([state.uiState, getSentCommands()]).toEqual(['running', [`1 ${wifiCommand}`]]);
});

test('a screen that was opened during an outage subscribes after the reconnect', async () => {
  broker.isReachable = false;
  broker.isConnected = false;
  openUpgradeScreen('wifi');
  await advanceTime(10);
  broker.isReachable = true;
  mqttInit();
  await advanceTime(10);
  expect(broker.subscribed).toEqual([[`ClientProducerToServer${mac}`, 1]]);
});

test('after a reconnect, the user has to confirm the upgrade of a generator again, and each report is handled once', async () => {
  const { screen } = openUpgradeScreen('pwm');
  broker.isConnected = false;
  screen.handleMainPress();
  confirmUpgrade();
  await advanceTime(10);
  expect(getSentCommands()).toEqual([]);
  confirmUpgrade();
  expect(getSentCommands()).toEqual([`1 ${productCommand}`]);
  broker.isConnected = false;
  mqttInit();
  await advanceTime(10);
  const toastSpy = vi.spyOn(screen, 'toast');
  sendReport({ method: 'iap', code: 1, err: 3 });
  expect(toastSpy).toHaveBeenCalledTimes(1);

  // The upgrade has failed, and can be repeated in the same way.
  broker.isConnected = false;
  screen.handleMainPress();
  await advanceTime(10);
  confirmUpgrade();
  expect(getSentCommands()).toHaveLength(2);
});
