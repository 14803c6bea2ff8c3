/** What a finger does to the range slider's two handles. A ratio is a place on the track, from 0 to 1. */
import { clamp } from '../../shell/clamp';
import type { IndexRange } from './series';

export type Handle = 'left' | 'right';

export interface RangeScale {
  min: number;
  max: number;
  /** 0 or less: any whole number. */
  step: number;
}

/** One value alone has a track too. */
const rangeLength = ({ min, max }: RangeScale) => Math.max(max - min, 1);

export const valueToRatio = (value: number, scale: RangeScale): number =>
  (clamp(value, scale.min, scale.max) - scale.min) / rangeLength(scale);

/** The nearer one; of two that stand together, the one that can move towards the finger. */
export function nearestHandle(ratio: number, [left, right]: IndexRange, scale: RangeScale): Handle {
  const [leftRatio, rightRatio] = [valueToRatio(left, scale), valueToRatio(right, scale)];
  const distanceDifference = Math.abs(ratio - rightRatio) - Math.abs(ratio - leftRatio);
  if (Math.abs(distanceDifference) < 0.02) return ratio >= leftRatio ? 'right' : 'left';
  return distanceDifference > 0 ? 'left' : 'right';
}

function ratioToValue(ratio: number, scale: RangeScale): number {
  const { min, max, step } = scale;
  const distance = ratio * rangeLength(scale);
  return clamp(Math.round(min + (step > 0 ? Math.round(distance / step) * step : distance)), min, max);
}

/** The handles may meet but never cross. */
export function moveHandle(handle: Handle, ratio: number, [left, right]: IndexRange, scale: RangeScale): IndexRange {
  const value = ratioToValue(ratio, scale);
  return handle === 'left' ? [Math.min(value, right), right] : [left, Math.max(value, left)];
}
