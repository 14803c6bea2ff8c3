import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';

import { DialogButtons } from './dialogs';

test('two taps on a confirm button give one order, and none is given again before it was answered', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let answer = () => {};
  const order = vi.fn(() => new Promise<void>(resolve => (answer = resolve)));
  render(<DialogButtons confirm="Delete" onConfirm={order} />);
  const tapAfter = (ms: number) => {
    vi.advanceTimersByTime(ms);
    fireEvent.click(screen.getByText('Delete'));
    return order.mock.calls.length;
  };
  expect([tapAfter(0), tapAfter(120), tapAfter(5000)]).toEqual([1, 1, 1]);
  await act(async () => answer());
  expect([tapAfter(1000), tapAfter(400)]).toEqual([2, 2]);
});
