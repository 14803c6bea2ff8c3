/** A square wave as the straight bars that draw it. */
import { clamp } from '../../../shell/clamp';

export interface Wave {
  /** In percent. */
  dutyCycle: number;
  /** In degrees. */
  phase: number;
  periodCount: number;
  height: number;
  lineWidth: number;
}

/** A bar's `y` is its upper edge. */
export interface Segments {
  horizontal: { x: number; y: number; w: number }[];
  vertical: { x: number; y: number; h: number }[];
}

/** The level holds from `x` to the next point. */
interface Point {
  x: number;
  high: boolean;
}

const hair = 0.001;

function edgesOf(width: number, { dutyCycle, phase, periodCount }: Wave): Point[] {
  if (dutyCycle <= 0 || dutyCycle >= 100) return [{ x: 0, high: dutyCycle >= 100 }];
  const period = width / periodCount;
  const highFor = (dutyCycle / 100) * period;
  const offset = (((clamp(phase, -360, 720) + 360) % 360) / 360) * period;
  let high = offset < highFor;
  let x = (high ? highFor : period) - offset;
  const points = x > hair ? [{ x: 0, high }] : [];
  if (x <= hair) x = 0;
  for (; x < width - hair; x += high ? highFor : period - highFor) points.push({ x, high: (high = !high) });
  return points;
}

export function generateSegments(width: number, wave: Wave): Segments {
  const segments: Segments = { horizontal: [], vertical: [] };
  if (width <= 0) return segments;
  const points = edgesOf(width, wave);
  points.forEach(({ x, high }, n) => {
    const next = points[n + 1];
    const w = (next?.x ?? width) - x;
    if (w > 0.5) segments.horizontal.push({ x, y: high ? 0 : wave.height - wave.lineWidth, w });
    if (next) segments.vertical.push({ x: next.x, y: 0, h: wave.height });
  });
  return segments;
}
