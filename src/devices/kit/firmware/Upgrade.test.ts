import { expect, onTestFinished, test, vi } from 'vitest';

import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mockBroker, mockNavigation } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { DeviceLink } from '../link/DeviceLink';
import { Upgrade } from './Upgrade';

class Page extends Screen {}

function startUpgrade(version: string) {
  vi.useFakeTimers();
  setLanguage('en');
  toasts.middle = undefined;
  const broker = mockBroker();
  const page = new Page(mockNavigation());
  page.mount();
  onTestFinished(() => page.unmount());
  const device = observableState({ version, asked: 0 });
  const firmware = { version: () => device.version, latest: () => 'V1.2.0', queryVersion: () => void device.asked++ };
  const upgrade = new Upgrade(page, firmware, 300_000);
  const link = new DeviceLink(page, { connectQjMqtt() {}, reportHandlers: {} });
  upgrade.request(link, { macAddress: 'M', guJianDownLoadUrl: 'http://f' }, { overlay: true });
  return { upgrade, device, broker, link };
}
const passSeconds = (count: number) => vi.advanceTimersByTime(count * 1000);

test('the cover shows the stages and ends with a failure, with the last stage, or after silence', () => {
  const { upgrade } = startUpgrade('V1.1.0');
  expect(upgrade.applyStage({ code: '1', err: 0 })).toBe(false);
  expect(upgrade.applyStage({ code: 3, err: '0' })).toBe(false);
  expect(upgrade.state).toMatchObject({ isShengJiVisable: true, shengJiTiShi: '\nDownload firmware\nStart upgrade' });
  passSeconds(299);
  expect(upgrade.applyStage({ code: 5, err: 0 })).toBe(false);
  passSeconds(299);
  expect(upgrade.state.isShengJiVisable).toBe(true);
  expect(upgrade.applyStage({ code: 7, err: 0 })).toBe(true);
  expect(upgrade.state.isShengJiVisable).toBe(false);
  upgrade.start(() => undefined, true);
  expect(upgrade.applyStage({ code: 7 })).toBe(false);
  expect(toasts.middle?.text).toBe('upgrade fails, error code: --');
  expect(upgrade.state.isShengJiVisable).toBe(false);
  upgrade.start(() => undefined, true);
  upgrade.applyStage({ code: 1, err: 0 });
  passSeconds(300);
  expect(upgrade.state.isShengJiVisable).toBe(false);
  expect(toasts.middle?.text).toBe('Operation timeout');
});

const success = ' Upgrade completed';
test.each<[what: string, before: string, reported: [second: number, version: string][], toast?: string]>([
  ['the newest', 'V1.1.0', [[20, 'V1.2.0']], success],
  ['one that has no V', '1.1.0', [[20, '1.2.0']], success],
  [
    'none while it restarts, then the newest',
    'V1.1.0',
    [
      [10, ''],
      [20, 'V1.2.0'],
    ],
    success,
  ],
  ['another old one', 'V1.1.0', [[20, 'V1.1.5']]],
  [
    'the newest, but before it can have loaded it',
    'V1.1.0',
    [
      [1, 'V1.2.0'],
      [20, ''],
      [21, 'V1.2.0'],
    ],
  ],
  ['the newest as its first word', '', [[20, 'V1.2.0']]],
  [
    'the newest, which it had',
    '1.2.0',
    [
      [10, '--'],
      [20, '1.2.0'],
    ],
  ],
  ['the newest, long after everybody gave up', 'V1.1.0', [[400, 'V1.2.0']], success],
])('without a word of its end the device tells %s', (_, initialVersion, reports, toast) => {
  const { upgrade, device } = startUpgrade(initialVersion);
  let now = 0;
  for (const [second, version] of reports) {
    passSeconds(second - now);
    now = second;
    device.version = version;
  }
  expect([upgrade.state.isUnderWay, toasts.middle?.text]).toEqual([!toast, toast]);
});

test('a failure that the device has told stays one', () => {
  const { upgrade, device } = startUpgrade('V1.1.0');
  passSeconds(10);
  upgrade.applyResult(7);
  device.version = 'V1.2.0';
  expect(toasts.middle?.text).toBe('upgrade fails, error code: 7');
});

test('after an outage the device is asked, and nobody waits for the whole time', () => {
  const { upgrade, device } = startUpgrade('V1.1.0');
  // This connect is the one that the command had waited for.
  emit('mqttChongLian');
  passSeconds(10);
  expect(device.asked).toBe(0);
  emit('mqttChongLian');
  expect(device.asked).toBe(1);
  passSeconds(59);
  expect(upgrade.state.isShengJiVisable).toBe(true);
  passSeconds(1);
  expect([upgrade.state.isShengJiVisable, toasts.middle?.text]).toEqual([false, 'Operation timeout']);
});

test('while the phone itself has no connection the cover can be taken away, and the upgrade goes on', () => {
  const { upgrade, broker } = startUpgrade('V1.1.0');
  passSeconds(2);
  expect(upgrade.state.dismissOverlay).toBeUndefined();
  broker.isUp = false;
  passSeconds(2);
  upgrade.state.dismissOverlay!();
  expect(upgrade.state).toMatchObject({ isShengJiVisable: false, isUnderWay: true });
  broker.isUp = true;
  passSeconds(2);
  expect(upgrade.state.dismissOverlay).toBeUndefined();
});

test('while one is under way no second command goes out, and one that is lost has begun nothing', () => {
  const { upgrade, broker, link } = startUpgrade('V1.1.0');
  const device = { macAddress: 'M', guJianDownLoadUrl: 'http://f' };
  upgrade.request(link, device);
  expect(broker.sentMessages).toHaveLength(1);
  upgrade.finish('done');
  vi.spyOn(broker, 'isUp', 'get').mockReturnValueOnce(true).mockReturnValue(false);
  upgrade.request(link, device, { overlay: true });
  expect([broker.sentMessages.length, upgrade.state.isUnderWay, upgrade.state.isShengJiVisable]).toEqual([
    1,
    false,
    false,
  ]);
});

test('a module restarts after a success, and an upgrade that begins meanwhile is under way to its end', () => {
  const { upgrade } = startUpgrade('V1.1.0');
  upgrade.applyResult(2);
  passSeconds(20);
  expect(upgrade.state.isUnderWay).toBe(true);
  upgrade.trackProgress();
  passSeconds(20);
  expect(upgrade.state.isUnderWay).toBe(true);
  upgrade.applyResult(2);
  passSeconds(30);
  expect(upgrade.state.isUnderWay).toBe(false);
});
