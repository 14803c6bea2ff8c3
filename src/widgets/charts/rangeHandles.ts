/** Moves the handles of `ChartRangeSlider`. A ratio is a position on its track, from 0 to 1. */
import { clamp } from '../../shell/clamp';
import type { IndexRange } from './series';

export type Handle = 'left' | 'right';

export interface RangeScale {
  min: number;
  max: number;
  /** With 0 or less, every whole number can be selected. */
  step: number;
}

/** Returns at least 1, because other functions divide by the length, and a series can have a single sample. */
const rangeLength = ({ min, max }: RangeScale) => Math.max(max - min, 1);

export const valueToRatio = (value: number, scale: RangeScale): number =>
  (clamp(value, scale.min, scale.max) - scale.min) / rangeLength(scale);

/**
 * Returns the handle that is nearest to a touch. If both are about equally near, as when they are at the same position,
 * this is the one that can move to the touch.
 */
export function findNearestHandle(ratio: number, [left, right]: IndexRange, scale: RangeScale): Handle {
  const leftRatio = valueToRatio(left, scale);
  const distanceToLeft = Math.abs(ratio - leftRatio);
  const distanceToRight = Math.abs(ratio - valueToRatio(right, scale));
  const areEquallyNear = Math.abs(distanceToRight - distanceToLeft) < 0.02;
  if (areEquallyNear) return ratio >= leftRatio ? 'right' : 'left';
  return distanceToLeft < distanceToRight ? 'left' : 'right';
}

function ratioToValue(ratio: number, scale: RangeScale): number {
  const { min, max, step } = scale;
  const distance = ratio * rangeLength(scale);
  const steppedDistance = step > 0 ? Math.round(distance / step) * step : distance;
  return clamp(Math.round(min + steppedDistance), min, max);
}

/** Returns the new range. The handles may meet, but never cross. */
export function moveHandle(handle: Handle, ratio: number, [left, right]: IndexRange, scale: RangeScale): IndexRange {
  const value = ratioToValue(ratio, scale);
  return handle === 'left' ? [Math.min(value, right), right] : [left, Math.max(value, left)];
}
