/** Splits a square wave into the horizontal and vertical lines that `WaveBar` draws. */
import { clamp } from '../../../shell/clamp';

export interface Wave {
  /** The part of each period during which the level is high, in percent. */
  dutyCycle: number;
  /** How far the wave is shifted to the left, in degrees. */
  phase: number;
  periodCount: number;
  height: number;
  lineWidth: number;
}

/** `x` and `y` are the upper left corner of a line, `w` its width and `h` its height. */
export interface WaveSegments {
  horizontal: { x: number; y: number; w: number }[];
  vertical: { x: number; y: number; h: number }[];
}

/** A position at which the wave changes its level. The new level lasts until the next change. */
interface LevelChange {
  x: number;
  isHigh: boolean;
}

/** Smaller distances are only rounding errors, in points. */
const epsilon = 0.001;

/** Returns the level at the left edge and all later changes, from left to right. */
function findLevelChanges(width: number, { dutyCycle, phase, periodCount }: Wave): LevelChange[] {
  if (dutyCycle <= 0 || dutyCycle >= 100) return [{ x: 0, isHigh: dutyCycle >= 100 }];
  const period = width / periodCount;
  // Each period begins with the high level.
  const highWidth = (dutyCycle / 100) * period;
  const phaseFromZero = (clamp(phase, -360, 720) + 360) % 360;
  /** The position in its period at which the wave starts at the left edge. */
  const offset = (phaseFromZero / 360) * period;
  let isHigh = offset < highWidth;
  let nextChange = (isHigh ? highWidth : period) - offset;
  // If the first change is at the left edge, the level before it can't be seen.
  const changes = nextChange > epsilon ? [{ x: 0, isHigh }] : [];
  if (nextChange <= epsilon) nextChange = 0;
  while (nextChange < width - epsilon) {
    isHigh = !isHigh;
    changes.push({ x: nextChange, isHigh });
    nextChange += isHigh ? highWidth : period - highWidth;
  }
  return changes;
}

/** Returns the lines of a wave that is `width` points wide. */
export function generateSegments(width: number, wave: Wave): WaveSegments {
  const segments: WaveSegments = { horizontal: [], vertical: [] };
  if (width <= 0) return segments;
  const changes = findLevelChanges(width, wave);
  changes.forEach(({ x, isHigh }, n) => {
    const nextChange = changes[n + 1];
    const w = (nextChange?.x ?? width) - x;
    if (w > 0.5) segments.horizontal.push({ x, y: isHigh ? 0 : wave.height - wave.lineWidth, w });
    if (nextChange) segments.vertical.push({ x: nextChange.x, y: 0, h: wave.height });
  });
  return segments;
}
