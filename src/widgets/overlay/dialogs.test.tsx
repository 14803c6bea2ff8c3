import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';

import { DialogButtons } from './dialogs';

test('two taps on a confirm button give one order, and none is given again before it was answered', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let resolveConfirm = () => {};
  const onConfirm = vi.fn(() => new Promise<void>(resolve => (resolveConfirm = resolve)));
  render(<DialogButtons confirm="Delete" onConfirm={onConfirm} />);
  const callsAfterTap = (ms: number) => {
    vi.advanceTimersByTime(ms);
    fireEvent.click(screen.getByText('Delete'));
    return onConfirm.mock.calls.length;
  };
  expect([callsAfterTap(0), callsAfterTap(120), callsAfterTap(5000)]).toEqual([1, 1, 1]);
  await act(async () => resolveConfirm());
  expect([callsAfterTap(1000), callsAfterTap(400)]).toEqual([2, 2]);
});
