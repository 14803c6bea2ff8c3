/** Between a slider's values and the places on its track. */
import { clamp } from '../../shell/clamp';

export interface Scale {
  minimumValue: number;
  maximumValue: number;
  /** Steps count from zero, not from the minimum. With 0 nothing is rounded. */
  step: number;
}

/** Across the round thumb of a lying slider. */
export const thumbSize = 26;

/** The nearest value that the slider can take. */
export function onScale(value: number, { minimumValue, maximumValue, step }: Scale): number {
  const decimals = String(step).split('.')[1]?.length ?? 0;
  const stepped = step > 0 ? Number((Math.round(value / step) * step).toFixed(decimals)) : value;
  return clamp(stepped, minimumValue, maximumValue);
}

/** The finger, `x` from the left edge, stands for the left edge of the thumb. */
export function valueAt(x: number, width: number, scale: Scale, thumbWidth = thumbSize): number {
  const usable = width - thumbWidth;
  const share = usable > 0 ? clamp(x, 0, usable) / usable : 0;
  return onScale(scale.minimumValue + share * (scale.maximumValue - scale.minimumValue), scale);
}

/** How far along its range a value lies, from 0 to 1. */
export const shareOf = (value: number, { minimumValue, maximumValue }: Scale): number =>
  maximumValue > minimumValue ? clamp((value - minimumValue) / (maximumValue - minimumValue), 0, 1) || 0 : 0;
