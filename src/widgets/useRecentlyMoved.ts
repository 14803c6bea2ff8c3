/**
 * A response or a report can move a row to where another row was, just when the user is about to tap there. So a row
 * that has moved ignores taps for a short time. If the user's own action has moved the row, it accepts taps at once.
 */
import { createContext, use, useLayoutEffect, useRef, useState } from 'react';

import { userInput } from '../platform/input/userInput';
import { runAfter } from '../platform/timers';
import { reactionTime } from './overlay/shield';

/**
 * The scroll position of the page that a component belongs to, in points. `useRecentlyMoved` needs it: when the content
 * of a scrolled page gets shorter, the page may scroll back, and all rows move.
 */
export const ScrollOffset = createContext({ current: 0 });

/** For each item that has just moved, by id: an object that stands for its latest move. */
type RecentMoves = ReadonlyMap<string, unknown>;
const noMoves: RecentMoves = new Map();

export interface ItemPosition {
  id: string;
  /** The vertical position, in any unit. */
  top: number;
  column?: number;
}

/**
 * Returns a map whose keys are the ids of the items that have just moved. Wrap each item in a `TapGuardedRow`, which
 * ignores taps meanwhile. `listEnd` is the position after the last item, in the unit of `top`.
 *
 * Items that the user has moved aren't returned. With a `viewKey`, these are the items that move when it changes: pass
 * a text that stands for what the user has chosen to see, such as a filter. Without a `viewKey`, these are the items
 * that move while the app handles a tap.
 */
export function useRecentlyMoved(items: readonly ItemPosition[], listEnd: number, viewKey?: string): RecentMoves {
  const scrollOffset = use(ScrollOffset);
  const lastLayout = useRef({ positions: new Map<string, string>(), listEnd: 0, viewKey });
  const [recentMoves, setRecentMoves] = useState(noMoves);
  useLayoutEffect(() => {
    const previous = lastLayout.current;
    const positions = new Map(items.map(({ id, top, column = 0 }) => [id, `${top} ${column}`]));
    lastLayout.current = { positions, listEnd, viewKey };
    if (viewKey !== previous.viewKey) return setRecentMoves(noMoves);
    const hasScrolledBack = listEnd < previous.listEnd && scrollOffset.current > 0;
    const hasMoved = ({ id, top }: ItemPosition) => {
      // Below the old end of the list, there was nothing that the user could have aimed at.
      const isInOldList = top < previous.listEnd;
      // This is also true for a new item, which had no position before.
      const hasNewPosition = positions.get(id) !== previous.positions.get(id);
      return isInOldList && hasNewPosition;
    };
    const movedItems = hasScrolledBack ? items : items.filter(hasMoved);
    const isMovedByUser = viewKey === undefined && userInput.isBeingHandled;
    if (!movedItems.length || isMovedByUser) return;
    // Each move has its own timer: after the start of the app, devices are added one by one for some seconds, and rows
    // that no longer move must accept taps meanwhile.
    const move = {};
    setRecentMoves(moves => new Map([...moves, ...movedItems.map(({ id }) => [id, move] as const)]));
    runAfter(reactionTime, () => setRecentMoves(moves => removeMove(moves, move)));
  }, [items, listEnd, viewKey, scrollOffset]);
  return recentMoves;
}

/** Like `useRecentlyMoved`, but for a simple list. `ids` are the ids of its rows, from top to bottom. */
export const useRecentlyMovedRows = (ids: readonly string[], viewKey?: string): RecentMoves =>
  useRecentlyMoved(
    ids.map((id, top) => ({ id, top })),
    ids.length,
    viewKey,
  );

/**
 * Removes all items whose latest move is `move`. Returns the same map if there are none, so that nothing is rendered.
 */
function removeMove(moves: RecentMoves, move: unknown): RecentMoves {
  const remaining = [...moves].filter(([, latestMove]) => latestMove !== move);
  if (remaining.length === moves.size) return moves;
  return remaining.length ? new Map(remaining) : noMoves;
}
