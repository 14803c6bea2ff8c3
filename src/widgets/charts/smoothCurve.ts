/** The smooth curve that `LineChartClass` and the sparkline of `ChartRangeSlider` draw through their samples. */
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
  for (let first = 0, next = 1; first < count; first = next++) {
    const column = Math.floor(getX(first));
    let [low, high] = [first, first];
    for (; next < count && Math.floor(getX(next)) === column; next++) {
      if (getY(next) < getY(low)) low = next;
      if (getY(next) > getY(high)) high = next;
    }
    for (const index of new Set([first, Math.min(low, high), Math.max(low, high), next - 1]))
      points.push({ x: getX(index), y: getY(index) });
  }
  return points;
}

const formatPoint = (x: number, y: number) => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** Returns SVG paths of a Catmull-Rom spline, and of the area between it and `baseline`. Needs at least one point. */
export function smoothCurve(points: readonly Point[], baseline: number): { curve: string; area: string } {
  const [first, last] = [points[0]!, points.at(-1)!];
  const segments = points.slice(1).map((to, index) => {
    const [from, previous, after] = [points[index]!, points[index - 1] ?? first, points[index + 2] ?? last];
    const firstControlPoint = formatPoint(from.x + (to.x - previous.x) / 6, from.y + (to.y - previous.y) / 6);
    const secondControlPoint = formatPoint(to.x - (after.x - from.x) / 6, to.y - (after.y - from.y) / 6);
    return ` C ${firstControlPoint} ${secondControlPoint} ${formatPoint(to.x, to.y)}`;
  });
  const curve = `M ${first.x} ${first.y}${segments.join('')}`;
  return { curve, area: `${curve} L ${formatPoint(last.x, baseline)} L ${formatPoint(first.x, baseline)} Z` };
}
