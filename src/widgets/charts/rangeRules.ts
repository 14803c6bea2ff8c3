/** What a finger does to the range slider's two handles. A ratio is a place on the track, from 0 to 1. */
import { clamp } from '../../shell/clamp';
import type { Pair } from './series';

export type Handle = 'left' | 'right';

export const ratioOf = (index: number, max: number): number => clamp(index, 0, max) / Math.max(max, 1);

/** The nearer one; of two that stand together, the one that can move towards the finger. */
export function handleAt(ratio: number, [left, right]: Pair, max: number): Handle {
  const [a, b] = [ratioOf(left, max), ratioOf(right, max)];
  const lead = Math.abs(ratio - b) - Math.abs(ratio - a);
  if (Math.abs(lead) < 0.02) return ratio >= a ? 'right' : 'left';
  return lead > 0 ? 'left' : 'right';
}

/** The handles may meet but never cross. */
export function moved(handle: Handle, ratio: number, [left, right]: Pair, max: number): Pair {
  const index = Math.min(Math.round(ratio * Math.max(max, 1)), max);
  return handle === 'left' ? [Math.min(index, right), right] : [left, Math.max(index, left)];
}
