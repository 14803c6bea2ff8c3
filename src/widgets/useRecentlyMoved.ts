/**
 * A response or a report can move a row to where another row was, just when the user is about to tap there. So a row
 * that has moved ignores taps for a short time. If the user's own action has moved the row, it accepts taps at once.
 */
import { createContext, use, useLayoutEffect, useRef, useState } from 'react';

import { userInput } from '../platform/input/userInput';
import { runAfter } from '../platform/timers';
import { reactionTime } from './overlay/shield';

/**
 * The scroll position of the page, in points. If the content gets shorter, the page may scroll back, which moves all
 * rows.
 */
export const ScrollOffset = createContext({ current: 0 });

const noItems: ReadonlyMap<string, unknown> = new Map();

export interface ItemPosition {
  id: string;
  /** The vertical position, in any unit. */
  top: number;
  column?: number;
}

/**
 * Returns the items that have just moved, by id. Wrap each item in a `TapGuardedRow`, which ignores taps meanwhile.
 * `listEnd` is the position after the last item, in the unit of `top`. `viewKey` stands for what the user has chosen to
 * see, such as a filter: when it changes, the user has moved the items. Without a `viewKey`, items that move while a
 * tap is being handled count as moved by the user.
 */
export function useRecentlyMoved(
  items: readonly ItemPosition[],
  listEnd: number,
  viewKey?: string,
): ReadonlyMap<string, unknown> {
  const scrollOffset = use(ScrollOffset);
  const lastLayout = useRef({ positions: new Map<string, string>(), listEnd: 0, viewKey });
  /** For each moved row, by id: a reference that identifies its latest move. */
  const [recentlyMoved, setRecentlyMoved] = useState(noItems);
  useLayoutEffect(() => {
    const previous = lastLayout.current;
    const positions = new Map(items.map(({ id, top, column = 0 }) => [id, `${top} ${column}`]));
    lastLayout.current = { positions, listEnd, viewKey };
    if (viewKey !== previous.viewKey) return setRecentlyMoved(noItems);
    const hasScrolledBack = listEnd < previous.listEnd && scrollOffset.current > 0;
    // A row below the old end of the list has not replaced another row, so the user can't have aimed at something else.
    const hasMoved = ({ id, top }: ItemPosition) =>
      top < previous.listEnd && previous.positions.get(id) !== positions.get(id);
    const newlyMoved = hasScrolledBack ? items : items.filter(hasMoved);
    const isMovedByUser = viewKey === undefined && userInput.isBeingHandled;
    if (!newlyMoved.length || isMovedByUser) return;
    // Each move has its own timer: after the start of the app, devices are added one by one for some seconds, and rows
    // that no longer move must accept taps meanwhile.
    const moveId = {};
    setRecentlyMoved(
      previouslyMoved => new Map([...previouslyMoved, ...newlyMoved.map(({ id }) => [id, moveId] as const)]),
    );
    runAfter(reactionTime, () => setRecentlyMoved(allMoved => removeMove(allMoved, moveId)));
  }, [items, listEnd, viewKey, scrollOffset]);
  return recentlyMoved;
}

/** Like `useRecentlyMoved`, but for a simple list. `ids` are the ids of its rows, from top to bottom. */
export const useRecentlyMovedRows = (ids: readonly string[], viewKey?: string): ReadonlyMap<string, unknown> =>
  useRecentlyMoved(
    ids.map((id, top) => ({ id, top })),
    ids.length,
    viewKey,
  );

function removeMove(recentlyMoved: typeof noItems, moveId: unknown): typeof noItems {
  const remaining = [...recentlyMoved].filter(([, lastMoveId]) => lastMoveId !== moveId);
  if (remaining.length === recentlyMoved.size) return recentlyMoved;
  return remaining.length ? new Map(remaining) : noItems;
}
