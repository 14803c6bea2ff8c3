import { expect, test } from 'vitest';

import { generateSegments } from './squareWave';

const segmentsOf = (dutyCycle: number, phase: number, width = 300) =>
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
  // Too short for a bar of its own, but both its edges are there.
  [0.4, 0, '0L 100L 200L', 5],
])('duty %d at %d° is %s', (duty, phase, bars, edges) => {
  const { horizontal, vertical } = segmentsOf(duty, phase);
  expect(horizontal.map(({ x, y }) => Math.round(x) + { 0: 'H', 78: 'L' }[y]!).join(' ')).toBe(bars);
  expect(horizontal.at(-1)!.x + horizontal.at(-1)!.w).toBeCloseTo(300);
  expect(vertical.map(({ y, h }) => [y, h])).toEqual(Array.from({ length: edges }, () => [0, 80]));
});

test('without a width there is no wave', () => {
  expect(segmentsOf(50, 0, 0)).toEqual({ horizontal: [], vertical: [] });
});
