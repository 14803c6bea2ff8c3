/** Parses a clock's report about its night light. */
import { parseNumberFields } from '../listItems';
import type { Hsv } from '../../../widgets/color/colors';

export interface LightState {
  isOn: boolean;
  /** Code of the light effect. */
  mode: number;
  color: Hsv;
}

/** A placeholder for the light report in route params, if the clock hasn't sent one yet. */
export const unknownLight = [0, 0, 0, 0, 0, 0];

export function parseLight(param: unknown): LightState | undefined {
  const numbers = parseNumberFields(param, { on: 0, mode: 2, h: 3, s: 4, v: 5 });
  if (!numbers) return undefined;
  const { on, mode, h, s, v } = numbers;
  return { isOn: on === 1, mode, color: { h, s, v } };
}
