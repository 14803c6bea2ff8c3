import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { setLanguage } from '../../shell/i18n';
import { rssiLevel } from './BleIcons';
import { RadarScan, SignalStrength } from './RadarScan';
import { radarLayout, spotSize } from './radarLayout';

const createDevice = (id: string, rssi?: number | string) => ({ id, name: `Module ${id}`, rssi });

test('places devices by their signal strength and pushes them apart', () => {
  expect(radarLayout([createDevice('AB', -65)], 340)).toEqual({
    labelWidth: 104,
    spots: [{ left: '51.87%', top: '28.61%' }],
  });
  expect(radarLayout([createDevice('CD', -40), createDevice('AB', -40)], 340).spots).toEqual([
    { left: '42.97%', top: '82.18%' },
    { left: '55.53%', top: '17.53%' },
  ]);
  // A text or a missing value counts as -70 dBm here.
  const layouts = ['-65', undefined, Number.NaN, -70].map(rssi => radarLayout([createDevice('AB', rssi)], 340).spots);
  expect(new Set(layouts.map(layout => JSON.stringify(layout))).size).toBe(1);

  const devices = Array.from({ length: 12 }, (_, n) => createDevice(String(n), -60));
  const { labelWidth, spots } = radarLayout(devices, 340);
  expect(labelWidth).toBe(84);
  for (const { left, top } of spots)
    expect(Math.hypot(Number.parseFloat(left) - 50, Number.parseFloat(top) - 50)).toBeLessThan((112 / 340) * 100 + 0.1);
});

test("the circles of ten devices don't overlap on the smallest radar", () => {
  const devices = Array.from({ length: 10 }, (_, n) => createDevice(String(n), -45 - 5 * n));
  const positions = radarLayout(devices, 288).spots.map(({ left, top }) =>
    [left, top].map(percent => 2.88 * Number.parseFloat(percent)),
  );
  const gaps = positions.flatMap(([x, y], n) =>
    positions.slice(0, n).map(other => Math.hypot(x! - other[0]!, y! - other[1]!)),
  );
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(spotSize);
});

test.each([288, 340])("the names and circles of up to eight devices don't overlap on a radar of %i points", side => {
  for (let count = 2; count <= 8; count++) {
    const devices = Array.from({ length: count }, (_, n) => createDevice(String(n), -45 - 5 * n));
    const { labelWidth, spots } = radarLayout(devices, side);
    // Left, top, right and bottom. Positions are rounded, so an overlap of half a point is accepted.
    const boxes = spots.flatMap(({ left, top }) => {
      const [x, y] = [left, top].map(percent => (side / 100) * Number.parseFloat(percent)) as [number, number];
      return [
        [x - 23, y - 23, x + 22.5, y + 22.5] as const,
        [x - labelWidth / 2, y + 28, x + labelWidth / 2 - 0.5, y + 55.5] as const,
      ];
    });
    const overlapping = boxes.filter(a =>
      boxes.some(b => a !== b && a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]),
    );
    expect(overlapping, `${count} devices`).toEqual([]);
  }
});

test.each<[number | string | undefined, number, string]>([
  [-60, 4, '-60'],
  [-60.5, 3, '-60'],
  [-72.5, 2, '-72'],
  [-72.6, 2, '-73'],
  [-84, 2, '-84'],
  [-85, 1, '-85'],
  [' -65 dBm', 3, '-65'],
  ['weak', 1, '--'],
  [undefined, 1, '--'],
])('a signal of %s highlights %i bars and is shown as %s', (rssi, bars, text) => {
  expect(rssiLevel(rssi)).toBe(bars);
  render(<SignalStrength rssi={rssi} />);
  expect(screen.getByText(text)).toBeTruthy();
});

test('a tap on a device calls onPressDevice, but not while the app connects to a device', () => {
  setLanguage('en');
  const onPressDevice = vi.fn();
  const devices = [createDevice('AB', -50), createDevice('CD', -80)];
  const { rerender } = render(<RadarScan devices={devices} scanning onPressDevice={onPressDevice} />);
  expect(screen.getByText('Searching for devices...')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Module CD' }));
  expect(onPressDevice.mock.calls).toEqual([[devices[1]]]);

  rerender(<RadarScan devices={devices} connectingId="AB" emptyText="Nothing found" onPressDevice={onPressDevice} />);
  fireEvent.click(screen.getByRole('button', { name: 'Module CD' }));
  expect(onPressDevice).toHaveBeenCalledOnce();
  expect(screen.queryByText('Nothing found')).toBeNull();
  rerender(<RadarScan emptyText="Nothing found" />);
  expect(screen.getByText('Nothing found')).toBeTruthy();
});

test('after a new device has moved the others, taps are ignored for a moment', () => {
  vi.useFakeTimers();
  const onPressDevice = vi.fn();
  const devices = [createDevice('AB', -50), createDevice('CD', -80), createDevice('EF', -60)];
  const radar = (count: number) => <RadarScan devices={devices.slice(0, count)} onPressDevice={onPressDevice} />;
  const { container, rerender } = render(radar(2));
  const tapDevice = () => {
    fireEvent.mouseDown(container.firstElementChild!.lastElementChild!);
    fireEvent.click(screen.getByRole('button', { name: 'Module CD' }));
  };
  rerender(radar(3));
  tapDevice();
  expect(onPressDevice).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(400));
  tapDevice();
  expect(onPressDevice).toHaveBeenCalledOnce();
});
