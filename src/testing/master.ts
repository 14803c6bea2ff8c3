/** A master that tells of whatever slaves it is given, and their list opened as the app does it. */
import { beforeEach, vi } from 'vitest';

import { SlaveList } from '../devices/group/list/SlaveList';
import { alerts } from '../shell/alerts';
import { speak } from '../shell/i18n';
import { toasts } from '../widgets/overlay/overlays';
import { brokerSteps, openDevicePage, testBroker } from './desk';
import { testBluetooth, testLan } from './radios';
import { mac } from './supply';

const surroundings = () => ({ broker: testBroker(), radio: testBluetooth(), network: testLan() });
export const desk = {} as ReturnType<typeof surroundings>;

/** Called once at the top of a test file. */
export function testMaster(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'warn').mockReturnValue();
    speak('en');
    alerts.clear();
    toasts.top = toasts.middle = undefined;
    Object.assign(desk, surroundings());
  });
}

export const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const sample = [3, 0, 1, 1250, 1500, 18, 0, 1, 0, 2400, 0, 253, 8888, 150, 3000, 75, 1200, 2000];
/** What the master tells of one slave. */
export const row = (id: number, changes: Record<number, unknown> = {}) =>
  Object.assign([...sample], { 0: id }, changes);
export const [big, fahrenheit] = [{ 1: 1 }, { 10: 1 }];
export const list = (...rows: unknown[]) => JSON.stringify({ method: 'devlist', param: rows, home_addr: 3 });
export const say = (...rows: unknown[]) => desk.broker.say(`PROWT${mac}`, list(...rows));
export const request = 'APPWT 1 {"method":"devlist","param":[0]}';

/** Group commands since the last look, which must be in their envelope to the byte. */
export const commands = () =>
  brokerSteps(mac).map(step => step.replace(/^APPWT 1 \{"method":"([\w-]+)","param":(\[[\d,]+\])\}$/, '$1 $2'));

export function toastAtTop() {
  const text = toasts.top?.text;
  toasts.top = undefined;
  return text;
}

export function master(...rows: unknown[]) {
  const screen = openDevicePage(SlaveList, { macAddress: mac });
  say(...rows);
  brokerSteps(mac);
  return screen;
}
