import { act, fireEvent, render, renderHook, screen as page } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { userInput } from '../platform/input/userInput';
import { ScrollOffset, useRecentlyMovedRows } from './useRecentlyMoved';
import { TapGuardedRows } from './TapGuardedRows';

test('when rows are added one by one, each moved row ignores taps only for a short time after its own move', () => {
  vi.useFakeTimers();
  const { result, rerender } = renderHook(ids => useRecentlyMovedRows(ids.split(''), 'home'), {
    initialProps: 'adef',
  });
  const blockedIds = (ids: string, ms = 200) => {
    act(() => void vi.advanceTimersByTime(ms));
    rerender(ids);
    return [...result.current.keys()].toSorted().join('');
  };
  expect(blockedIds('abdef')).toBe('bde');
  expect(blockedIds('abcdef')).toBe('bcde');
  expect(blockedIds('abcdef')).toBe('cde');
  expect(blockedIds('abcdef')).toBe('');
});

test('rows that a response has moved ignore taps, as do all rows after the page has scrolled back, but not rows that a tap has moved', () => {
  vi.useFakeTimers();
  const scrollOffset = { current: 0 };
  const list = (ids: string) => (
    <ScrollOffset value={scrollOffset}>
      <TapGuardedRows>
        {ids.split('').map(id => (
          <p key={id}>{id}</p>
        ))}
      </TapGuardedRows>
    </ScrollOffset>
  );
  const { rerender } = render(list('abcde'));
  const blockedTexts = (ids: string) => {
    act(() => void vi.advanceTimersByTime(400));
    rerender(list(ids));
    return page.queryAllByText(/./, { selector: 'p:not(:last-child)' }).map(({ textContent }) => textContent);
  };
  expect(blockedTexts('acde')).toEqual(['c', 'd', 'e']);
  const onClick = vi.fn();
  page.getByText('c').addEventListener('click', onClick);
  // The press begins on the view that blocks taps. That view disappears, and the press ends on the row.
  fireEvent.mouseDown(page.getByText('c').nextElementSibling!);
  fireEvent.click(page.getByText('c'));
  expect(onClick).not.toHaveBeenCalled();
  expect(blockedTexts('acdef')).toEqual([]);
  scrollOffset.current = 120;
  expect(blockedTexts('acef')).toEqual(['a', 'c', 'e', 'f']);
  expect(blockedTexts('acef')).toEqual([]);
  userInput.recordInput();
  rerender(list('fc'));
  expect(page.queryAllByText(/./, { selector: 'p:not(:last-child)' })).toEqual([]);
});
