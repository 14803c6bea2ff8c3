/** What a clock reports of its night light. */
import { numbersAt } from '../lists';
import type { Hsv } from '../../../widgets/color/colors';

export interface LightState {
  on: boolean;
  mode: number;
  color: Hsv;
}

/** Stands in a route for the report that has not come yet. */
export const noLight = [0, 0, 0, 0, 0, 0];

export function lightOf(param: unknown): LightState | undefined {
  const read = numbersAt(param, { on: 0, mode: 2, h: 3, s: 4, v: 5 });
  return read && { on: read.on === 1, mode: read.mode, color: { h: read.h, s: read.s, v: read.v } };
}
