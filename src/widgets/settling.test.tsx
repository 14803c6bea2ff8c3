import { act, fireEvent, render, renderHook, screen as page } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { hand } from '../platform/input/hand';
import { ScrolledBy, useSettling } from './settling';
import { SettlingRows } from './SettlingRows';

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

test('of a plain list what an answer has moved rests, all of it where the page is drawn back, and nothing that a tap has moved', () => {
  vi.useFakeTimers();
  const scrolled = { current: 0 };
  const drawn = (ids: string) => (
    <ScrolledBy value={scrolled}>
      <SettlingRows>
        {ids.split('').map(id => (
          <p key={id}>{id}</p>
        ))}
      </SettlingRows>
    </ScrolledBy>
  );
  const { rerender } = render(drawn('abcde'));
  const resting = (ids: string) => {
    act(() => void vi.advanceTimersByTime(400));
    rerender(drawn(ids));
    return page.queryAllByText(/./, { selector: 'p:not(:last-child)' }).map(({ textContent }) => textContent);
  };
  expect(resting('acde')).toEqual(['c', 'd', 'e']);
  const tapped = vi.fn();
  page.getByText('c').addEventListener('click', tapped);
  // The finger is lifted when the cover has gone.
  fireEvent.mouseDown(page.getByText('c').nextElementSibling!);
  fireEvent.click(page.getByText('c'));
  expect(tapped).not.toHaveBeenCalled();
  expect(resting('acdef')).toEqual([]);
  scrolled.current = 120;
  expect(resting('acef')).toEqual(['a', 'c', 'e', 'f']);
  expect(resting('acef')).toEqual([]);
  hand.acts();
  rerender(drawn('fc'));
  expect(page.queryAllByText(/./, { selector: 'p:not(:last-child)' })).toEqual([]);
});
