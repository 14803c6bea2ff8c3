import { expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { speak } from '../../../shell/i18n';
import { testPlace } from '../../../testing/desk';
import { toasts } from '../../../widgets/overlay/overlays';
import { Busy, type BusyOptions } from './Busy';
import { UpgradeWait } from '../firmware/firmware';

class Page extends Screen {}
const open = () => {
  vi.useFakeTimers();
  speak('en');
  toasts.middle = undefined;
  const page = new Page(testPlace());
  page.begin();
  return page;
};

/** At which second the cover of a second command, given at second 8, goes by itself. */
test.each<[string, BusyOptions, answered: boolean, until: number, toast?: string]>([
  ['the first time-out ends it too', {}, true, 10],
  ['a reply has cancelled the first time-out', { oneTimer: true }, true, 18],
  ['without a reply the first time-out ends it', { oneTimer: true, toast: true }, false, 10, 'Operation timeout'],
])('busy: %s', (_, options, answered, until, toast) => {
  const busy = new Busy(open(), options);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime(1000);
  if (answered) busy.answered();
  vi.advanceTimersByTime(7000);
  busy.caoZuoZhongEnable();
  vi.advanceTimersByTime((until - 8) * 1000 - 1);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  vi.advanceTimersByTime(1);
  expect(busy.state.kaiGuanZheZhao).toBe(false);
  expect(toasts.middle?.text).toBe(toast);
});

test('busy without a time-out: only an answer or the user ends it', () => {
  const busy = new Busy(open());
  busy.hold();
  vi.advanceTimersByTime(600_000);
  expect(busy.state.kaiGuanZheZhao).toBe(true);
  busy.lower();
  expect(busy.state.kaiGuanZheZhao).toBe(false);
});

test('the cover of an upgrade shows its stages and ends with a failure, with the last stage, or after silence', () => {
  const wait = new UpgradeWait(open(), 300_000);
  wait.raise('');
  expect(wait.stage({ code: '1', err: 0 })).toBe(false);
  expect(wait.stage({ code: 3, err: '0' })).toBe(false);
  expect(wait.state).toEqual({ isShengJiVisable: true, shengJiTiShi: '\nDownload firmware\nStart upgrade' });
  vi.advanceTimersByTime(299_999);
  expect(wait.stage({ code: 5, err: 0 })).toBe(false);
  vi.advanceTimersByTime(299_999);
  expect(wait.state.isShengJiVisable).toBe(true);
  expect(wait.stage({ code: 7, err: 0 })).toBe(true);
  expect(wait.state.isShengJiVisable).toBe(false);
  wait.raise('');
  expect(wait.stage({ code: 7 })).toBe(false);
  expect(toasts.middle?.text).toBe('upgrade fails, error code:--');
  expect(wait.state.isShengJiVisable).toBe(false);
  wait.raise();
  wait.stage({ code: 1, err: 0 });
  vi.advanceTimersByTime(300_000);
  expect(wait.state.isShengJiVisable).toBe(false);
  expect(toasts.middle?.text).toBe('Operation timeout');
});
