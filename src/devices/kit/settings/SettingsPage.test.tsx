import { act, fireEvent, render, screen as page } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { expect, test, vi } from 'vitest';

import { createLinkRow, type SettingsRows } from './rows';
import { SettingsPage } from './SettingsPage';

test('a row that another row has pushed down ignores taps for a moment', () => {
  vi.useFakeTimers();
  const onPress = vi.fn();
  const rows = [createLinkRow('share', 'SC100084', onPress), createLinkRow('log', 'DIANYUAN操作日志', onPress)];
  const createPage = (allRows: SettingsRows) => (
    <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
      <SettingsPage rows={allRows} />
    </SafeAreaInsetsContext>
  );
  const { rerender } = render(createPage(rows));
  rerender(createPage([{ kind: 'warning', id: 'offline', label: 'Offline' }, ...rows]));
  const tapShareRow = () => {
    // The topmost element at this place receives the tap.
    const target = page.getByTestId('share').parentElement!.lastElementChild!;
    fireEvent.mouseDown(target);
    fireEvent.click(target);
  };
  tapShareRow();
  expect(onPress).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(1000));
  tapShareRow();
  expect(onPress).toHaveBeenCalledOnce();
});
