/** Where things lie on the ring. Angles are degrees, clockwise from twelve o'clock. */
import { numberOf } from '../../kit/line/wire';

export const lowEnd = 240;
export const highEnd = 480;

/** Bounds may come as texts. Equal, crossed or unknown ones put the knob at the lower end. */
export function angleOf(value: unknown, lowTemp: unknown, highTemp: unknown): number {
  const [low, high] = [numberOf(lowTemp), numberOf(highTemp)];
  const share = high > low ? (numberOf(value) - low) / (high - low) : 0;
  return lowEnd + (highEnd - lowEnd) * (Math.max(0, Math.min(1, share)) || 0);
}

export function pointAt(angle: number, radius: number, size: number): { cx: number; cy: number } {
  const turn = ((angle - 90) * Math.PI) / 180;
  return { cx: size / 2 + radius * Math.cos(turn), cy: size / 2 + radius * Math.sin(turn) };
}
