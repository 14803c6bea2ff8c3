/** Mocks a master with any slaves, and opens the list of its slaves. */
import { beforeEach, vi } from 'vitest';

import { SlaveList } from '../devices/group/list/SlaveList';
import { alerts } from '../shell/alerts';
import { setLanguage } from '../shell/i18n';
import { toasts } from '../widgets/overlay/overlays';
import { takeBrokerCalls, openDeviceScreen, mockBroker, clearToasts, discardBrokerCalls } from './mocks';
import { mockBluetooth, mockLan } from './radios';
import { mac } from './supply';

const createMocks = () => ({ broker: mockBroker(), radio: mockBluetooth(), network: mockLan() });
export const mocks = {} as ReturnType<typeof createMocks>;

/** Call this once at the top of a test file. */
export function setUpMasterTests(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'warn').mockReturnValue();
    setLanguage('en');
    alerts.clear();
    clearToasts();
    Object.assign(mocks, createMocks());
  });
}

const sampleRow = [3, 0, 1, 1250, 1500, 18, 0, 1, 0, 2400, 0, 253, 8888, 150, 3000, 75, 1200, 2000];
/** What the master reports about one slave. `changes` replaces values of the report, by position. */
export const slaveRow = (id: number, changes: Record<number, unknown> = {}) =>
  Object.assign([...sampleRow], { 0: id }, changes);
/** Changes for `slaveRow`: a supply of the big model, and one that shows °F. */
export const [bigModel, inFahrenheit] = [{ 1: 1 }, { 10: 1 }];
export const slaveListText = (...rows: unknown[]) => JSON.stringify({ method: 'devlist', param: rows, home_addr: 3 });
export const sendSlaves = (...rows: unknown[]) => mocks.broker.deliver(`PROWT${mac}`, slaveListText(...rows));
export const listQuery = 'APPWT 1 {"method":"devlist","param":[0]}';

/**
 * Returns the group commands since the last call, as "METHOD param". Any other message is returned unchanged, so that a
 * wrong format makes the test fail.
 */
export const takeGroupCommands = () =>
  takeBrokerCalls(mac).map(step => step.replace(/^APPWT 1 \{"method":"([\w-]+)","param":(\[[\d,]+\])\}$/, '$1 $2'));

export function takeToastAtTop() {
  const text = toasts.top?.text;
  toasts.top = undefined;
  return text;
}

export function openMaster(...rows: unknown[]) {
  const screen = openDeviceScreen(SlaveList, { macAddress: mac });
  sendSlaves(...rows);
  discardBrokerCalls();
  return screen;
}
