/** What a finger does to the range slider's two handles. A ratio is a place on the track, from 0 to 1. */
import { clamp } from '../../shell/clamp';
import type { Pair } from './series';

export type Handle = 'left' | 'right';

export interface RangeScale {
  min: number;
  max: number;
  /** 0 or less: any whole number. */
  step: number;
}

/** One value alone has a track too. */
const spanOf = ({ min, max }: RangeScale) => Math.max(max - min, 1);

export const ratioOf = (value: number, scale: RangeScale): number =>
  (clamp(value, scale.min, scale.max) - scale.min) / spanOf(scale);

/** The nearer one; of two that stand together, the one that can move towards the finger. */
export function handleAt(ratio: number, [left, right]: Pair, scale: RangeScale): Handle {
  const [a, b] = [ratioOf(left, scale), ratioOf(right, scale)];
  const lead = Math.abs(ratio - b) - Math.abs(ratio - a);
  if (Math.abs(lead) < 0.02) return ratio >= a ? 'right' : 'left';
  return lead > 0 ? 'left' : 'right';
}

function valueAt(ratio: number, scale: RangeScale): number {
  const { min, max, step } = scale;
  const way = ratio * spanOf(scale);
  return clamp(Math.round(min + (step > 0 ? Math.round(way / step) * step : way)), min, max);
}

/** The handles may meet but never cross. */
export function moved(handle: Handle, ratio: number, [left, right]: Pair, scale: RangeScale): Pair {
  const value = valueAt(ratio, scale);
  return handle === 'left' ? [Math.min(value, right), right] : [left, Math.max(value, left)];
}
