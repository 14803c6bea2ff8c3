import { expect, onTestFinished, test, vi } from 'vitest';

import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { testBroker, testPlace } from '../../../testing/desk';
import { toasts } from '../../../widgets/overlay/overlays';
import { DeviceLink } from '../line/DeviceLink';
import { Upgrade } from './Upgrade';

class Page extends Screen {}

function start(version: string) {
  vi.useFakeTimers();
  speak('en');
  toasts.middle = undefined;
  const broker = testBroker();
  const page = new Page(testPlace());
  page.begin();
  onTestFinished(() => page.end());
  const device = watched({ version, asked: 0 });
  const firmware = { version: () => device.version, latest: () => 'V1.2.0', ask: () => void device.asked++ };
  const wait = new Upgrade(page, firmware, 300_000);
  const link = new DeviceLink(page, { connectQjMqtt() {}, reports: {} });
  wait.request(link, { macAddress: 'M', guJianDownLoadUrl: 'http://f' }, { cover: true });
  return { wait, device, broker, link };
}
const seconds = (count: number) => vi.advanceTimersByTime(count * 1000);

test('the cover shows the stages and ends with a failure, with the last stage, or after silence', () => {
  const { wait } = start('V1.1.0');
  expect(wait.stage({ code: '1', err: 0 })).toBe(false);
  expect(wait.stage({ code: 3, err: '0' })).toBe(false);
  expect(wait.state).toMatchObject({ isShengJiVisable: true, shengJiTiShi: '\nDownload firmware\nStart upgrade' });
  seconds(299);
  expect(wait.stage({ code: 5, err: 0 })).toBe(false);
  seconds(299);
  expect(wait.state.isShengJiVisable).toBe(true);
  expect(wait.stage({ code: 7, err: 0 })).toBe(true);
  expect(wait.state.isShengJiVisable).toBe(false);
  wait.begin(() => undefined, true);
  expect(wait.stage({ code: 7 })).toBe(false);
  expect(toasts.middle?.text).toBe('upgrade fails, error code: --');
  expect(wait.state.isShengJiVisable).toBe(false);
  wait.begin(() => undefined, true);
  wait.stage({ code: 1, err: 0 });
  seconds(300);
  expect(wait.state.isShengJiVisable).toBe(false);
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
])('without a word of its end the device tells %s', (_, before, reported, toast) => {
  const { wait, device } = start(before);
  let now = 0;
  for (const [second, version] of reported) {
    seconds(second - now);
    now = second;
    device.version = version;
  }
  expect([wait.state.isUnderWay, toasts.middle?.text]).toEqual([!toast, toast]);
});

test('a failure that the device has told stays one', () => {
  const { wait, device } = start('V1.1.0');
  seconds(10);
  wait.result(7);
  device.version = 'V1.2.0';
  expect(toasts.middle?.text).toBe('upgrade fails, error code: 7');
});

test('after an outage the device is asked, and nobody waits for the whole time', () => {
  const { wait, device } = start('V1.1.0');
  // This connect is the one that the command had waited for.
  emit('mqttChongLian');
  seconds(10);
  expect(device.asked).toBe(0);
  emit('mqttChongLian');
  expect(device.asked).toBe(1);
  seconds(59);
  expect(wait.state.isShengJiVisable).toBe(true);
  seconds(1);
  expect([wait.state.isShengJiVisable, toasts.middle?.text]).toEqual([false, 'Operation timeout']);
});

test('while the phone itself has no connection the cover can be taken away, and the upgrade goes on', () => {
  const { wait, broker } = start('V1.1.0');
  seconds(2);
  expect(wait.state.lift).toBeUndefined();
  broker.up = false;
  seconds(2);
  wait.state.lift!();
  expect(wait.state).toMatchObject({ isShengJiVisable: false, isUnderWay: true });
  broker.up = true;
  seconds(2);
  expect(wait.state.lift).toBeUndefined();
});

test('while one is under way no second command goes out, and one that is lost has begun nothing', () => {
  const { wait, broker, link } = start('V1.1.0');
  const device = { macAddress: 'M', guJianDownLoadUrl: 'http://f' };
  wait.request(link, device);
  expect(broker.sent).toHaveLength(1);
  wait.end('done');
  vi.spyOn(broker, 'up', 'get').mockReturnValueOnce(true).mockReturnValue(false);
  wait.request(link, device, { cover: true });
  expect([broker.sent.length, wait.state.isUnderWay, wait.state.isShengJiVisable]).toEqual([1, false, false]);
});

test('a module restarts after a success, and an upgrade that begins meanwhile is under way to its end', () => {
  const { wait } = start('V1.1.0');
  wait.result(2);
  seconds(20);
  expect(wait.state.isUnderWay).toBe(true);
  wait.follow();
  seconds(20);
  expect(wait.state.isUnderWay).toBe(true);
  wait.result(2);
  seconds(30);
  expect(wait.state.isUnderWay).toBe(false);
});
