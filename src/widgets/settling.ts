/**
 * In a list that a filter has made short, a report can put a row where another has stood, and a finger may be on its way to
 * that one. So the row takes taps only a moment later. What the user has moved is where it is expected, and counts at once.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';

import { timer } from '../shell/waiting';

/** In ms. */
const settling = 300;
const none: ReadonlySet<string> = new Set();

export interface Placed {
  id: string;
  /** What lies higher has less; by what unit does not matter. */
  top: number;
  column?: number;
}

/**
 * Gives the ids of what takes no taps yet: draw it with `pointerEvents: 'none'`. `end` is where the list ended, and `own`
 * differs as soon as the user has changed what is shown.
 */
export function useSettling(placed: readonly Placed[], end: number, own: string): ReadonlySet<string> {
  const drawn = useRef({ spots: new Map<string, string>(), end: 0, own });
  const [moved, setMoved] = useState(none);
  useLayoutEffect(() => {
    const before = drawn.current;
    const spots = new Map(placed.map(({ id, top, column = 0 }) => [id, `${top} ${column}`]));
    drawn.current = { spots, end, own };
    if (own !== before.own) return setMoved(none);
    // Behind the old end nothing has stood that anybody could have aimed at.
    const brought = placed.filter(({ id, top }) => top < before.end && before.spots.get(id) !== spots.get(id));
    if (brought.length) setMoved(others => new Set([...others, ...brought.map(({ id }) => id)]));
  }, [placed, end, own]);
  useEffect(() => (moved === none ? undefined : timer(settling, () => setMoved(none))), [moved]);
  return moved;
}
