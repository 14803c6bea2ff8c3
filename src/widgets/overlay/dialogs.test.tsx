import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';

import { DialogButtons } from './dialogs';

test('a double tap on a confirm button confirms once, and the button is disabled until the promise settles', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let resolveConfirm = () => {};
  const onConfirm = vi.fn(() => new Promise<void>(resolve => (resolveConfirm = resolve)));
  render(<DialogButtons confirm="Delete" onConfirm={onConfirm} />);
  const tapAndCountCalls = (ms: number) => {
    vi.advanceTimersByTime(ms);
    fireEvent.click(screen.getByText('Delete'));
    return onConfirm.mock.calls.length;
  };
  expect([tapAndCountCalls(0), tapAndCountCalls(120), tapAndCountCalls(5000)]).toEqual([1, 1, 1]);
  await act(async () => resolveConfirm());
  expect([tapAndCountCalls(1000), tapAndCountCalls(400)]).toEqual([2, 2]);
});
