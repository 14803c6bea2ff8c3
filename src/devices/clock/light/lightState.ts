/** What a clock reports of its night light. */
import { numbersAt } from '../listItems';
import type { Hsv } from '../../../widgets/color/colors';

export interface LightState {
  isOn: boolean;
  mode: number;
  color: Hsv;
}

/** Stands in a route for the report that has not come yet. */
export const unknownLight = [0, 0, 0, 0, 0, 0];

export function parseLight(param: unknown): LightState | undefined {
  const numbers = numbersAt(param, { on: 0, mode: 2, h: 3, s: 4, v: 5 });
  return numbers && { isOn: numbers.on === 1, mode: numbers.mode, color: { h: numbers.h, s: numbers.s, v: numbers.v } };
}
