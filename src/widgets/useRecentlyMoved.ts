/**
 * An answer or a report can put a row where another has stood, and a finger may be on its way to that one. So the row takes
 * taps only a moment later. What the user has moved is where it is expected, and counts at once.
 */
import { createContext, use, useLayoutEffect, useRef, useState } from 'react';

import { userInput } from '../platform/input/userInput';
import { runAfter } from '../platform/timers';
import { reactionTime } from './overlay/shield';

/** How far the page is scrolled. One that gets shorter may be drawn back by that, and all its rows with it. */
export const ScrollOffset = createContext({ current: 0 });

const noItems: ReadonlyMap<string, unknown> = new Map();

export interface ItemPosition {
  id: string;
  /** What lies higher has less; by what unit does not matter. */
  top: number;
  column?: number;
}

/**
 * Gives the ids of what takes no taps yet: it lies in a `SettlingRow`. `end` is where the list ended, and `own` differs as soon
 * as the user has changed what is shown; without it the user has done what comes of a tap at once.
 */
export function useRecentlyMoved(
  items: readonly ItemPosition[],
  listEnd: number,
  viewKey?: string,
): ReadonlyMap<string, unknown> {
  const scrollOffset = use(ScrollOffset);
  const lastLayout = useRef({ positions: new Map<string, string>(), listEnd: 0, viewKey });
  /** Each row with the move that has brought it there last. */
  const [recentlyMoved, setMoved] = useState(noItems);
  useLayoutEffect(() => {
    const previous = lastLayout.current;
    const positions = new Map(items.map(({ id, top, column = 0 }) => [id, `${top} ${column}`]));
    lastLayout.current = { positions, listEnd, viewKey };
    if (viewKey !== previous.viewKey) return setMoved(noItems);
    // Behind the old end nothing has stood that anybody could have aimed at.
    const hasScrolledBack = listEnd < previous.listEnd && scrollOffset.current > 0;
    const hasMoved = ({ id, top }: ItemPosition) =>
      top < previous.listEnd && previous.positions.get(id) !== positions.get(id);
    const newlyMoved = hasScrolledBack ? items : items.filter(hasMoved);
    if (!newlyMoved.length || (viewKey === undefined && userInput.isBeingHandled)) return;
    // A time for each move: at a start devices come one by one for seconds, and what stands still meanwhile counts.
    const moveId = {};
    setMoved(previouslyMoved => new Map([...previouslyMoved, ...newlyMoved.map(({ id }) => [id, moveId] as const)]));
    runAfter(reactionTime, () => setMoved(allMoved => withoutMove(allMoved, moveId)));
  }, [items, listEnd, viewKey, scrollOffset]);
  return recentlyMoved;
}

function withoutMove(recentlyMoved: typeof noItems, moveId: unknown): typeof noItems {
  const remaining = [...recentlyMoved].filter(([, lastMoveId]) => lastMoveId !== moveId);
  return remaining.length === recentlyMoved.size ? recentlyMoved : remaining.length ? new Map(remaining) : noItems;
}
