/** The smooth curve that `LineChartClass` and the sparkline of `ChartRangeSlider` draw through their samples. */
import type { IndexRange } from './series';

export interface Point {
  x: number;
  y: number;
}

/**
 * Returns only the first, the lowest, the highest and the last sample of each pixel column: the others can't be seen. A
 * path through all samples of several days would take too long to draw.
 */
export function selectVisiblePoints(
  count: number,
  getX: (index: number) => number,
  getY: (index: number) => number,
): Point[] {
  const points: Point[] = [];
  let first = 0;
  while (first < count) {
    const column = Math.floor(getX(first));
    let lowest = first;
    let highest = first;
    let next = first + 1;
    while (next < count && Math.floor(getX(next)) === column) {
      if (getY(next) < getY(lowest)) lowest = next;
      if (getY(next) > getY(highest)) highest = next;
      next++;
    }
    const last = next - 1;
    const visibleIndexes = new Set([first, Math.min(lowest, highest), Math.max(lowest, highest), last]);
    for (const index of visibleIndexes) points.push({ x: getX(index), y: getY(index) });
    first = next;
  }
  return points;
}

const formatPoint = (x: number, y: number) => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** Returns SVG paths of a Catmull-Rom spline, and of the area between it and `baseline`. Needs at least one point. */
export function smoothCurve(points: readonly Point[], baseline: number): { curve: string; area: string } {
  const first = points[0]!;
  const last = points.at(-1)!;
  const segments = points.slice(1).map((to, index) => {
    const from = points[index]!;
    const previous = points[index - 1] ?? first;
    const after = points[index + 2] ?? last;
    const firstControlPoint = formatPoint(from.x + (to.x - previous.x) / 6, from.y + (to.y - previous.y) / 6);
    const secondControlPoint = formatPoint(to.x - (after.x - from.x) / 6, to.y - (after.y - from.y) / 6);
    return ` C ${firstControlPoint} ${secondControlPoint} ${formatPoint(to.x, to.y)}`;
  });
  const curve = `M ${first.x} ${first.y}${segments.join('')}`;
  return { curve, area: `${curve} L ${formatPoint(last.x, baseline)} L ${formatPoint(first.x, baseline)} Z` };
}

/** The width of a sample that is drawn as a dot because it has no neighbors, in points. */
const dotWidth = 1.5;

/**
 * Returns SVG paths of a smooth curve through the samples of each range, and of the areas below. `points` are the
 * points of all curves.
 */
export function createRangeCurves(
  ranges: readonly IndexRange[],
  getX: (index: number) => number,
  getY: (index: number) => number,
  baseline: number,
): { curve: string; area: string; points: Point[] } {
  const parts = ranges.map(([left, right]) => {
    const points = selectVisiblePoints(
      right - left + 1,
      index => getX(left + index),
      index => getY(left + index),
    );
    const isSingleSample = points.length === 1 && ranges.length > 1;
    if (!isSingleSample) return points;
    // A curve with one point can't be seen, so draw a short line. The only sample of a whole chart stays a point.
    const { x, y } = points[0]!;
    return [
      { x: x - dotWidth / 2, y },
      { x: x + dotWidth / 2, y },
    ];
  });
  const curves = parts.map(points => smoothCurve(points, baseline));
  return {
    curve: curves.map(({ curve }) => curve).join(' '),
    area: curves.map(({ area }) => area).join(' '),
    points: parts.flat(),
  };
}
