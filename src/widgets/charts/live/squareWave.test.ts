/*
 * Checks where a square wave changes its level for various duty cycles and phases, including
 * values outside their usual ranges, and that a width of 0 gives no lines.
 */
import { expect, test } from 'vitest';

import { generateSegments } from './squareWave';

/**
 * Three periods in 300 points make each 100 wide, so a phase of 90° shifts the wave 25 points to
 * the left.
 */
const createSegments = (dutyCycle: number, phase: number, width = 300) =>
  generateSegments(width, { dutyCycle, phase, periodCount: 3, height: 80, lineWidth: 2 });

test.each([
  [25, 0, '0H 25L 100H 125L 200H 225L', 5],
  [25, 90, '0L 75H 100L 175H 200L 275H', 5],
  [25, 450, '0L 75H 100L 175H 200L 275H', 5],
  [25, -90, '0L 25H 50L 125H 150L 225H 250L', 6],
  [25, 800, '0H 25L 100H 125L 200H 225L', 5],
  [50, 180, '0L 50H 100L 150H 200L 250H', 5],
  [0, 90, '0L', 0],
  [120, 90, '0H', 0],
  // The high level is too short for a horizontal line, but both of its edges are drawn.
  [0.4, 0, '0L 100L 200L', 5],
])('with a duty cycle of %d percent and a phase of %d°, the levels are %s', (duty, phase, bars, edges) => {
  const { horizontal, vertical } = createSegments(duty, phase);
  // A high line has its top at 0, a low one at 80 - 2 = 78.
  expect(horizontal.map(({ x, y }) => Math.round(x) + { 0: 'H', 78: 'L' }[y]!).join(' ')).toBe(bars);
  expect(horizontal.at(-1)!.x + horizontal.at(-1)!.w).toBeCloseTo(300);
  expect(vertical.map(({ y, h }) => [y, h])).toEqual(Array.from({ length: edges }, () => [0, 80]));
});

test('draws nothing if the width is 0', () => {
  expect(createSegments(50, 0, 0)).toEqual({ horizontal: [], vertical: [] });
});
