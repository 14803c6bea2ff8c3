import { act, render, screen as page } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { userInput } from '../../platform/input/userInput';
import { setLanguage } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import type { DeviceRecord } from '../record';
import type { DeviceList } from './DeviceList';
import { Devices } from './Devices';
import { Grid } from './Grid';
import { liveDevices } from './liveDevices';
import { Menu } from './Menu';

const createRelay = (name: string): DeviceRecord => ({
  businessId: name,
  macAddress: name,
  nickName: name,
  controllerURL: 'SheBeiCaoZuo',
  productClassifyBusinessId: settings.products.relaySwitchClassId,
  productBusinessId: 'p',
});
const createRelays = (names: string) => names.split('').map(createRelay);
const reportOnline = (mac: string, isOnLine: boolean) => {
  const payloadString = JSON.stringify({ MAC: mac, isOnLine });
  liveDevices.handleMessage({ destinationName: `returnisonline${mac}`, payloadString, retained: false });
};
/** The MAC addresses of the tiles that accept taps, in the order of the list. */
const tappableTiles = () =>
  page
    .getAllByTestId(/^tile-/)
    .filter(tile => tile.parentElement!.lastElementChild === tile)
    .map(tile => tile.dataset['testid']!.slice(5))
    .join('');

beforeEach(() => {
  vi.useFakeTimers();
  setLanguage('en');
  liveDevices.forgetReports();
});

test('a tile that has moved to the place of another tile ignores taps for a moment, unless the user caused the move', () => {
  const [devices, menu] = [new Devices({} as never), new Menu()];
  devices.state.resultData = createRelays('ABCDE');
  for (const mac of 'ABCDE') reportOnline(mac, mac !== 'C');
  liveDevices.redrawChanged();
  menu.toggleShowAll();
  render(<Grid screen={{ devices, menu } as unknown as DeviceList} />);
  expect(tappableTiles()).toBe('ABDE');

  reportOnline('C', true);
  act(() => liveDevices.redrawChanged());
  // E has moved to a place that was empty.
  expect(tappableTiles()).toBe('ABE');
  act(() => void vi.advanceTimersByTime(400));
  expect(tappableTiles()).toBe('ABCDE');
  reportOnline('A', false);
  vi.advanceTimersByTime(1000);
  act(() => liveDevices.redrawChanged());
  expect(tappableTiles()).toBe('');

  // Devices were removed on another phone, so tiles move without a tap by the user.
  act(() => void vi.advanceTimersByTime(400));
  act(() => {
    devices.state.resultData = createRelays('CDE');
  });
  expect(tappableTiles()).toBe('');
  act(() => void vi.advanceTimersByTime(400));
  userInput.recordInput();
  act(() => {
    devices.state.resultData = createRelays('EDC');
  });
  expect(tappableTiles()).toBe('EDC');
});
