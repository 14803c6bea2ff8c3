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

/** What a slave reports, in the order in which the master's list contains these values. */
const sampleSlave = {
  address: 3,
  model: 0,
  onlineState: 1,
  voltage: 1250,
  current: 1500,
  power: 18,
  alarm: 0,
  output: 1,
  mode: 0,
  inputVoltage: 2400,
  fahrenheit: 0,
  temperature: 253,
  probeTemperature: 8888,
  capacity: 150,
  energy: 3000,
  runTime: 75,
  setVoltage: 1200,
  setCurrent: 2000,
};
type SlaveChanges = { [Name in keyof typeof sampleSlave]?: unknown };
/** Creates the row of a slave in the master's list. `changes` replaces values of `sampleSlave`. */
export const slaveRow = (address: number, changes: SlaveChanges = {}) =>
  Object.values({ ...sampleSlave, address, ...changes });
/** Changes for `slaveRow`: a supply of the big model. */
export const bigModel = { model: 1 };
/** Changes for `slaveRow`: a supply that shows its temperature in °F. */
export const inFahrenheit = { fahrenheit: 1 };
/** The report with which a master sends its list of slaves. */
export const slaveListText = (...rows: unknown[]) => JSON.stringify({ method: 'devlist', param: rows, home_addr: 3 });
export const sendSlaves = (...rows: unknown[]) => mocks.broker.deliver(`PROWT${mac}`, slaveListText(...rows));
export const listQuery = 'APPWT 1 {"method":"devlist","param":[0]}';

/**
 * Returns the group commands since the last call, as "METHOD param". Any other message is returned unchanged, so that a
 * wrong format makes the test fail.
 */
export const takeGroupCommands = () =>
  takeBrokerCalls(mac).map(step => step.replace(/^APPWT 1 \{"method":"([\w-]+)","param":(\[[\d,]+\])\}$/, '$1 $2'));

/** Returns the text of the toast at the top of the screen, and removes it. */
export function takeToastAtTop() {
  const text = toasts.top?.text;
  toasts.top = undefined;
  return text;
}

/** Opens the list of a master with these slaves, and discards the messages that were sent until then. */
export function openMaster(...rows: unknown[]) {
  const screen = openDeviceScreen(SlaveList, { macAddress: mac });
  sendSlaves(...rows);
  discardBrokerCalls();
  return screen;
}
