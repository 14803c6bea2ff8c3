import { act, render, screen as page } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { hand } from '../../platform/input/hand';
import { speak } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import type { DeviceRecord } from '../record';
import type { DeviceList } from './DeviceList';
import { Devices } from './Devices';
import { Grid } from './Grid';
import { live } from './live';
import { Menu } from './Menu';

const relay = (name: string): DeviceRecord => ({
  businessId: name,
  macAddress: name,
  nickName: name,
  controllerURL: 'SheBeiCaoZuo',
  productClassifyBusinessId: settings.products.relaySwitchClassId,
  productBusinessId: 'p',
});
const relays = (names: string) => names.split('').map(relay);
const report = (mac: string, isOnLine: boolean) => {
  const payloadString = JSON.stringify({ MAC: mac, isOnLine });
  live.hear({ destinationName: `returnisonline${mac}`, payloadString, retained: false });
};
/** Whose taps count, in the order of the list. */
const tapped = () =>
  page
    .getAllByTestId(/^tile-/)
    .filter(tile => tile.parentElement!.lastElementChild === tile)
    .map(tile => tile.dataset['testid']!.slice(5))
    .join('');

beforeEach(() => {
  vi.useFakeTimers();
  speak('en');
  live.forgetReports();
});

test('a tile that a report has put in another’s place counts a moment later, and one that the user has moved at once', () => {
  const [devices, menu] = [new Devices({} as never), new Menu()];
  devices.state.resultData = relays('ABCDE');
  for (const mac of 'ABCDE') report(mac, mac !== 'C');
  live.draw();
  menu.switchAll();
  render(<Grid screen={{ devices, menu } as unknown as DeviceList} />);
  expect(tapped()).toBe('ABDE');

  report('C', true);
  act(() => live.draw());
  // E now stands where nothing was.
  expect(tapped()).toBe('ABE');
  act(() => void vi.advanceTimersByTime(400));
  expect(tapped()).toBe('ABCDE');
  report('A', false);
  act(() => live.draw());
  expect(tapped()).toBe('');

  // Somebody has taken a device away, and the list closes up late.
  act(() => void vi.advanceTimersByTime(400));
  act(() => void (devices.state.resultData = relays('CDE')));
  expect(tapped()).toBe('');
  act(() => void vi.advanceTimersByTime(400));
  hand.acts();
  act(() => void (devices.state.resultData = relays('EDC')));
  expect(tapped()).toBe('EDC');
});
