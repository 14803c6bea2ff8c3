/** Converts between the values of a slider and positions on its track. */
import { clamp } from '../../shell/clamp';

export interface SliderScale {
  minimumValue: number;
  maximumValue: number;
  /** Values between the minimum and the maximum are multiples of this number. With 0, every value can be selected. */
  step: number;
}

/** The default size of the thumb of a horizontal slider, in points. */
export const thumbSize = 26;

/** Returns the nearest value that can be selected. */
export function snapToStep(value: number, { minimumValue, maximumValue, step }: SliderScale): number {
  const hasSteps = step > 0;
  if (!hasSteps) return clamp(value, minimumValue, maximumValue);
  const multiple = Math.round(value / step) * step;
  // Removes floating-point errors: 3 * 0.1 is 0.30000000000000004.
  const decimals = String(step).split('.')[1]?.length ?? 0;
  return clamp(Number(multiple.toFixed(decimals)), minimumValue, maximumValue);
}

/** Returns the value of a horizontal slider when the left edge of its thumb is at `x`. */
export function valueAtPosition(x: number, width: number, scale: SliderScale, thumbWidth = thumbSize): number {
  const travel = width - thumbWidth;
  const fraction = travel > 0 ? clamp(x, 0, travel) / travel : 0;
  return snapToStep(scale.minimumValue + fraction * (scale.maximumValue - scale.minimumValue), scale);
}

/** Returns the position of a value between the minimum (0) and the maximum (1). */
export function fractionOfRange(value: number, { minimumValue, maximumValue }: SliderScale): number {
  const hasRange = maximumValue > minimumValue;
  if (!hasRange) return 0;
  const fraction = clamp((value - minimumValue) / (maximumValue - minimumValue), 0, 1);
  return Number.isNaN(fraction) ? 0 : fraction;
}
