import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { useSettling } from './settling';

test('of rows that come one by one, as at a start, each rests only for its own moment', () => {
  vi.useFakeTimers();
  const placed = (ids: string) => ids.split('').map((id, top) => ({ id, top }));
  const { result, rerender } = renderHook(ids => useSettling(placed(ids), ids.length, 'home'), {
    initialProps: 'adef',
  });
  const resting = (ids: string, ms = 200) => {
    act(() => void vi.advanceTimersByTime(ms));
    rerender(ids);
    return [...result.current.keys()].toSorted().join('');
  };
  expect(resting('abdef')).toBe('bde');
  expect(resting('abcdef')).toBe('bcde');
  expect(resting('abcdef')).toBe('cde');
  expect(resting('abcdef')).toBe('');
});
