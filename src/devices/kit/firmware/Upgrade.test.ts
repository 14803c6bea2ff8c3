import { expect, onTestFinished, test, vi } from 'vitest';

import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mockBroker, mockNavigation, clearToasts } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { BrokerLink } from '../link/BrokerLink';
import { compareVersions, upgradeSuccessCode } from './firmware';
import { Upgrade } from './Upgrade';

class Page extends Screen {}

function startUpgrade(version: string) {
  vi.useFakeTimers();
  setLanguage('en');
  clearToasts();
  const broker = mockBroker();
  const page = new Page(mockNavigation());
  page.mount();
  onTestFinished(() => page.unmount());
  const device = observableState({ version, queryCount: 0 });
  const firmware = {
    getVersion: () => device.version,
    getLatestVersion: () => 'V1.2.0',
    queryVersion: () => void device.queryCount++,
  };
  const upgrade = new Upgrade(page, firmware, 300_000);
  const link = new BrokerLink(page, { connectQjMqtt() {}, reportHandlers: {} });
  upgrade.requestWifiUpgrade(link, { macAddress: 'M', guJianDownLoadUrl: 'http://f' }, { overlay: true });
  return { upgrade, device, broker, link };
}
const passSeconds = (count: number) => vi.advanceTimersByTime(count * 1000);

test('the overlay lists the stages, and closes after a failure, the last stage or a timeout', () => {
  const { upgrade } = startUpgrade('V1.1.0');
  expect(upgrade.applyStageReport({ code: '1', err: 0 })).toBe(false);
  expect(upgrade.applyStageReport({ code: 3, err: '0' })).toBe(false);
  expect(upgrade.state).toMatchObject({ isShengJiVisable: true, shengJiTiShi: '\nDownload firmware\nStart upgrade' });
  passSeconds(299);
  expect(upgrade.applyStageReport({ code: 5, err: 0 })).toBe(false);
  passSeconds(299);
  expect(upgrade.state.isShengJiVisable).toBe(true);
  expect(upgrade.applyStageReport({ code: 7, err: 0 })).toBe(true);
  expect(upgrade.state.isShengJiVisable).toBe(false);
  upgrade.start(() => undefined, true);
  expect(upgrade.applyStageReport({ code: 7 })).toBe(false);
  expect(toasts.middle?.text).toBe('upgrade fails, error code: --');
  expect(upgrade.state.isShengJiVisable).toBe(false);
  upgrade.start(() => undefined, true);
  upgrade.applyStageReport({ code: 1, err: 0 });
  passSeconds(300);
  expect(upgrade.state.isShengJiVisable).toBe(false);
  expect(toasts.middle?.text).toBe('Operation timeout');
});

const success = ' Upgrade completed';
test.each<
  [reportedVersions: string, initialVersion: string, reports: [second: number, version: string][], toast?: string]
>([
  ['the latest one', 'V1.1.0', [[20, 'V1.2.0']], success],
  ['the latest one, without a "V"', '1.1.0', [[20, '1.2.0']], success],
  [
    'none during the restart, then the latest one',
    'V1.1.0',
    [
      [10, ''],
      [20, 'V1.2.0'],
    ],
    success,
  ],
  ['another old one', 'V1.1.0', [[20, 'V1.1.5']]],
  [
    'the latest one, but too early for an upgrade',
    'V1.1.0',
    [
      [1, 'V1.2.0'],
      [20, ''],
      [21, 'V1.2.0'],
    ],
  ],
  ['the latest one, but none before the upgrade', '', [[20, 'V1.2.0']]],
  [
    'the latest one, which was installed before',
    '1.2.0',
    [
      [10, '--'],
      [20, '1.2.0'],
    ],
  ],
  ['the latest one, long after the timeout', 'V1.1.0', [[400, 'V1.2.0']], success],
])(
  'finds out whether the upgrade is done if the device reports no result, but this version: %s',
  (_, initialVersion, reports, toast) => {
    const { upgrade, device } = startUpgrade(initialVersion);
    let now = 0;
    for (const [second, version] of reports) {
      passSeconds(second - now);
      now = second;
      device.version = version;
    }
    expect([upgrade.state.isInProgress, toasts.middle?.text]).toEqual([!toast, toast]);
  },
);

test('a new version does not change a reported failure into a success', () => {
  const { upgrade, device } = startUpgrade('V1.1.0');
  passSeconds(10);
  upgrade.applyResultCode(7);
  device.version = 'V1.2.0';
  expect(toasts.middle?.text).toBe('upgrade fails, error code: 7');
});

test('queries the version after a reconnect and shortens the timeout', () => {
  const { upgrade, device } = startUpgrade('V1.1.0');
  // The command was waiting for this connection.
  emit('mqttChongLian');
  passSeconds(10);
  expect(device.queryCount).toBe(0);
  emit('mqttChongLian');
  expect(device.queryCount).toBe(1);
  passSeconds(59);
  expect(upgrade.state.isShengJiVisable).toBe(true);
  passSeconds(1);
  expect([upgrade.state.isShengJiVisable, toasts.middle?.text]).toEqual([false, 'Operation timeout']);
});

test('the user can dismiss the overlay while the phone is disconnected, and the upgrade continues', () => {
  const { upgrade, broker } = startUpgrade('V1.1.0');
  passSeconds(2);
  expect(upgrade.state.dismissOverlay).toBeUndefined();
  broker.isConnected = false;
  passSeconds(2);
  upgrade.state.dismissOverlay!();
  expect(upgrade.state).toMatchObject({ isShengJiVisable: false, isInProgress: true });
  broker.isConnected = true;
  passSeconds(2);
  expect(upgrade.state.dismissOverlay).toBeUndefined();
});

test('sends no second command during an upgrade, and a lost command starts no upgrade', () => {
  const { upgrade, broker, link } = startUpgrade('V1.1.0');
  const device = { macAddress: 'M', guJianDownLoadUrl: 'http://f' };
  upgrade.requestWifiUpgrade(link, device);
  expect(broker.sentMessages).toHaveLength(1);
  upgrade.finish('done');
  vi.spyOn(broker, 'isConnected', 'get').mockReturnValueOnce(true).mockReturnValue(false);
  upgrade.requestWifiUpgrade(link, device, { overlay: true });
  expect([broker.sentMessages.length, upgrade.state.isInProgress, upgrade.state.isShengJiVisable]).toEqual([
    1,
    false,
    false,
  ]);
});

test('stays in progress while the module restarts, and the end of the restart does not end a new upgrade', () => {
  const { upgrade } = startUpgrade('V1.1.0');
  upgrade.applyResultCode(upgradeSuccessCode);
  passSeconds(20);
  expect(upgrade.state.isInProgress).toBe(true);
  upgrade.trackProgress();
  passSeconds(20);
  expect(upgrade.state.isInProgress).toBe(true);
  upgrade.applyResultCode(upgradeSuccessCode);
  passSeconds(30);
  expect(upgrade.state.isInProgress).toBe(false);
});

test.each([
  ['V1.0.10', 'V1.0.9', 1],
  ['V1.10.0', 'V2.1.0', -1],
  ['1.2.0', 'V1.2.0', 0],
  ['V1.2', 'V1.2.0', 0],
  ['', 'V1.0.0', -1],
  ['--', '--', 0],
  ['V1.2.0', '--', 1],
  ['V1.2.0b', 'V1.2.0a', 1],
])('compares the versions %j and %j', (first, second, expected) => {
  expect([compareVersions(first, second), compareVersions(second, first)].map(Math.sign)).toEqual([
    expected,
    -expected || 0,
  ]);
});
