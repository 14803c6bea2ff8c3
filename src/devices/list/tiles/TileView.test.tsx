import { act, fireEvent, render, screen as page } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { setLanguage } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { openScreen } from '../../../testing/mocks';
import type { DeviceRecord } from '../../record';
import type { DeviceList } from '../DeviceList';
import { getRollbackOfCurrentCommand } from '../../../shell/links/optimisticUpdates';
import { liveDevices } from '../liveDevices';
import { TileView } from './TileView';

const { products } = settings;
const classes = Object.entries(products).filter(([role]) => role.endsWith('ClassId'));
const productIds = Object.entries(products)
  .filter(([role]) => role.endsWith('ProductId'))
  .map(([, id]) => id);
const classesWithProducts = /^(relay|thSensor|thermostat|thermostatV2)(Switch)?ClassId$/;
/**
 * Every device class without a product. The classes whose tiles depend on the product are also combined with every
 * product.
 */
const devices = classes.flatMap(([role, id]) => {
  const combinedProducts = classesWithProducts.test(role) ? productIds : [];
  return ['', ...combinedProducts].map(product => [id, product] as const);
});

const createRecord = (n: number, kind: string, product = ''): DeviceRecord => ({
  businessId: `b${n}`,
  macAddress: `M${n}`,
  nickName: `Device ${n}`,
  controllerURL: 'SheBeiCaoZuo',
  productClassifyBusinessId: kind,
  productBusinessId: product,
  share: true,
  isHaveChild: 1,
  childDevices: [{ nickName: 'Bed' }, { nickName: 'Roof' }] as DeviceRecord[],
});
const hugeText = 'x'.repeat(10_000);
const statuses: [string, unknown][] = [
  ['a word', 'open'],
  ['a number', 7],
  ['a flag', true],
  ['an empty list', []],
  ['an empty record', {}],
  ['a sensor', { temp: 23.5, rh: 51, unit: 'C' }],
  ['a sensor that sends records', { temp: {}, rh: [], unit: {} }],
  ['a thermostat', [1, 'M', 1, 37.9, 'C', 'H', 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 1, 0, 3]],
  ['channels', [[22.5, 'C', 1, 1, 0, 0, 0, 0, 1, 0, 0, 3], [1]]],
  ['a supply', Array.from({ length: 40 }, (_, n) => n * 1000)],
  ['records in a list', Array.from({ length: 40 }, () => ({ a: 1 }))],
  ['nothing in a list', Array.from({ length: 40 }, () => null)],
  ['text in a list', Array.from({ length: 40 }, () => 'NaN')],
  ['huge texts', Array.from({ length: 40 }, () => hugeText)],
  ['huge numbers', Array.from({ length: 40 }, () => 1e300)],
  ['a huge list', Array.from({ length: 10_000 }, (_, n) => n)],
];

const reportStatus = (mac: string, param: unknown) =>
  liveDevices.handleMessage({
    destinationName: `PROWT${mac}`,
    payloadString: JSON.stringify({ MAC: mac, param }),
    retained: false,
  });
const reportOnline = (mac: string, isOnLine: boolean) =>
  liveDevices.handleMessage({
    destinationName: `returnisonline${mac}`,
    payloadString: JSON.stringify({ MAC: mac, isOnLine }),
    retained: false,
  });
const deviceList = { openDevice: vi.fn() } as unknown as DeviceList;

beforeEach(() => {
  setLanguage('en');
  liveDevices.forgetReports();
});

test.each(statuses)('all tiles can be rendered if the status is %s', (_, status) => {
  const consoleError = vi.spyOn(console, 'error').mockReturnValue();
  const records = devices.map(([kind, product], n) => createRecord(n, kind, product));
  for (const { macAddress } of records) reportOnline(macAddress, true);
  liveDevices.redrawChanged();
  render(records.map(record => <TileView key={record.businessId} record={record} screen={deviceList} />));
  act(() => {
    for (const { macAddress } of records) reportStatus(macAddress, status);
    liveDevices.redrawChanged();
  });
  expect(page.getAllByText(/^Device \d+$/)).toHaveLength(records.length);
  expect(document.body.textContent!.length).toBeLessThan(records.length * 200);
  expect(consoleError).not.toHaveBeenCalled();
});

test('a tile that cannot be rendered does not affect the others, and recovers with the next report', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const brokenRecord = createRecord(1, products.thermostatClassId);
  render(
    [brokenRecord, createRecord(2, products.relaySwitchClassId)].map(record => (
      <TileView key={record.businessId} record={record} screen={deviceList} />
    )),
  );
  reportOnline('M1', true);
  reportStatus('M1', [0, 'M', 0, 21.5]);
  // Make rendering fail.
  Object.defineProperty(brokenRecord, 'productBusinessId', {
    configurable: true,
    get() {
      throw new Error('bad');
    },
  });
  act(() => liveDevices.redrawChanged());
  expect(page.getByText('Device 1')).toBeTruthy();
  expect(page.getByText('Device 2')).toBeTruthy();
  Object.defineProperty(brokenRecord, 'productBusinessId', { value: '' });
  reportStatus('M1', [0, 'M', 0, 22.5]);
  act(() => liveDevices.redrawChanged());
  expect(page.getByTestId('tile-M1').textContent).toContain('22.');
});

test('a report only updates the tile of its device, and a tapped control shows its new state despite older reports', () => {
  vi.useFakeTimers();
  const sheBeiSet = vi.fn();
  const generator = createRecord(1, products.pwmGeneratorClassId);
  const onDraw = vi.fn();
  const otherRecord = { ...createRecord(2, products.relaySwitchClassId) };
  Object.defineProperty(otherRecord, 'nickName', {
    get() {
      onDraw();
      return 'Other';
    },
  });
  const screen = Object.assign(openScreen(class extends Screen {}, {}), {
    sheBeiSet: sheBeiSet,
  }) as unknown as DeviceList;
  render([generator, otherRecord].map(record => <TileView key={record.businessId} record={record} screen={screen} />));
  const report = (...status: number[]) => {
    reportOnline('M1', true);
    reportStatus('M1', status);
    act(() => liveDevices.redrawChanged());
  };
  report(0, 0);
  onDraw.mockClear();
  const button = () => page.getByTestId('toggle-M1').getAttribute('aria-label');
  expect(button()).toBe('Power on Device 1');
  fireEvent.click(page.getByTestId('toggle-M1'));
  expect(button()).toBe('START Device 1');
  fireEvent.click(page.getByTestId('toggle-M1'));
  expect(button()).toBe('STOP Device 1');
  expect(sheBeiSet.mock.calls).toEqual([
    ['M1', 'DEVICE', 1],
    ['M1', 'ONOFF', 1],
  ]);
  report(0, 0);
  report(1, 0);
  expect(button()).toBe('STOP Device 1');
  act(() => void vi.advanceTimersByTime(3000));
  expect(button()).toBe('START Device 1');
  sheBeiSet.mockImplementation(() => getRollbackOfCurrentCommand()?.());
  fireEvent.click(page.getByTestId('toggle-M1'));
  expect(button()).toBe('START Device 1');
  expect(onDraw).not.toHaveBeenCalled();
});

test('a button that does not change at once ignores further taps while its command waits for the connection', () => {
  let setWaiting: ((isWaiting: boolean) => void) | undefined;
  const sendCommand = vi.fn(() => {
    setWaiting = getRollbackOfCurrentCommand()?.onWaiting;
    setWaiting?.(true);
  });
  const screen = Object.assign(openScreen(class extends Screen {}, {}), { sendCommand }) as unknown as DeviceList;
  render(<TileView record={createRecord(1, products.powerSupplyClassId)} screen={screen} />);
  reportOnline('M1', true);
  reportStatus('M1', Array(41).fill(1));
  act(() => liveDevices.redrawChanged());
  const countCommandsAfterTap = () => {
    fireEvent.click(page.getByTestId('toggle-M1'));
    return sendCommand.mock.calls.length;
  };
  // Each tap sends the command on two topics.
  expect([countCommandsAfterTap(), countCommandsAfterTap()]).toEqual([2, 2]);
  setWaiting?.(false);
  expect(countCommandsAfterTap()).toBe(4);
});
