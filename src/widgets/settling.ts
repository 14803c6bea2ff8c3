/**
 * An answer or a report can put a row where another has stood, and a finger may be on its way to that one. So the row takes
 * taps only a moment later. What the user has moved is where it is expected, and counts at once.
 */
import { createContext, use, useLayoutEffect, useRef, useState } from 'react';

import { hand } from '../platform/input/hand';
import { later } from '../platform/waiting';
import { unseen } from './overlay/shield';

/** How far the page is scrolled. One that gets shorter may be drawn back by that, and all its rows with it. */
export const ScrolledBy = createContext({ current: 0 });

const none: ReadonlyMap<string, unknown> = new Map();

export interface Placed {
  id: string;
  /** What lies higher has less; by what unit does not matter. */
  top: number;
  column?: number;
}

/**
 * Gives the ids of what takes no taps yet: it lies in a `SettlingRow`. `end` is where the list ended, and `own` differs as soon
 * as the user has changed what is shown; without it the user has done what comes of a tap at once.
 */
export function useSettling(placed: readonly Placed[], end: number, own?: string): ReadonlyMap<string, unknown> {
  const scrolledBy = use(ScrolledBy);
  const drawn = useRef({ spots: new Map<string, string>(), end: 0, own });
  /** Each row with the move that has brought it there last. */
  const [moved, setMoved] = useState(none);
  useLayoutEffect(() => {
    const before = drawn.current;
    const spots = new Map(placed.map(({ id, top, column = 0 }) => [id, `${top} ${column}`]));
    drawn.current = { spots, end, own };
    if (own !== before.own) return setMoved(none);
    // Behind the old end nothing has stood that anybody could have aimed at.
    const isDrawnBack = end < before.end && scrolledBy.current > 0;
    const isBrought = ({ id, top }: Placed) => top < before.end && before.spots.get(id) !== spots.get(id);
    const brought = isDrawnBack ? placed : placed.filter(isBrought);
    if (!brought.length || (own === undefined && hand.isActing)) return;
    // A time for each move: at a start devices come one by one for seconds, and what stands still meanwhile counts.
    const move = {};
    setMoved(others => new Map([...others, ...brought.map(({ id }) => [id, move] as const)]));
    later(unseen, () => setMoved(all => without(all, move)));
  }, [placed, end, own, scrolledBy]);
  return moved;
}

function without(moved: typeof none, move: unknown): typeof none {
  const rest = [...moved].filter(([, last]) => last !== move);
  return rest.length === moved.size ? moved : rest.length ? new Map(rest) : none;
}
