/** Between a slider's values and the places on its track. */
import { clamp } from '../../shell/clamp';

export interface SliderScale {
  minimumValue: number;
  maximumValue: number;
  /** Steps count from zero, not from the minimum. With 0 nothing is rounded. */
  step: number;
}

/** Across the round thumb of a lying slider. */
export const thumbSize = 26;

/** The nearest value that the slider can take. */
export function snapToStep(value: number, { minimumValue, maximumValue, step }: SliderScale): number {
  const decimals = String(step).split('.')[1]?.length ?? 0;
  const rounded = step > 0 ? Number((Math.round(value / step) * step).toFixed(decimals)) : value;
  return clamp(rounded, minimumValue, maximumValue);
}

/** The finger, `x` from the left edge, stands for the left edge of the thumb. */
export function valueAtPosition(x: number, width: number, scale: SliderScale, thumbWidth = thumbSize): number {
  const travel = width - thumbWidth;
  const fraction = travel > 0 ? clamp(x, 0, travel) / travel : 0;
  return snapToStep(scale.minimumValue + fraction * (scale.maximumValue - scale.minimumValue), scale);
}

/** How far along its range a value lies, from 0 to 1. */
export const fractionOfRange = (value: number, { minimumValue, maximumValue }: SliderScale): number =>
  maximumValue > minimumValue ? clamp((value - minimumValue) / (maximumValue - minimumValue), 0, 1) || 0 : 0;
