/** The smooth curve that the line chart and the slider's sparkline draw through their samples. */
export interface Point {
  x: number;
  y: number;
}

/**
 * Of the samples that fall on one column of pixels only the first, the lowest, the highest and the last can be seen.
 * A path through all samples of three days would take longer to draw than a finger waits.
 */
export function visiblePoints(count: number, xOf: (at: number) => number, yOf: (at: number) => number): Point[] {
  const points: Point[] = [];
  for (let first = 0, next = 1; first < count; first = next++) {
    const column = Math.floor(xOf(first));
    let [low, high] = [first, first];
    for (; next < count && Math.floor(xOf(next)) === column; next++) {
      if (yOf(next) < yOf(low)) low = next;
      if (yOf(next) > yOf(high)) high = next;
    }
    for (const at of new Set([first, Math.min(low, high), Math.max(low, high), next - 1]))
      points.push({ x: xOf(at), y: yOf(at) });
  }
  return points;
}

const pair = (x: number, y: number) => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** A uniform Catmull-Rom spline as a path, and the area between it and the line at `floor`. Needs one point at least. */
export function smoothCurve(points: readonly Point[], floor: number): { curve: string; area: string } {
  const [first, last] = [points[0]!, points.at(-1)!];
  const segments = points.slice(1).map((to, at) => {
    const [from, before, after] = [points[at]!, points[at - 1] ?? first, points[at + 2] ?? last];
    const leaving = pair(from.x + (to.x - before.x) / 6, from.y + (to.y - before.y) / 6);
    const arriving = pair(to.x - (after.x - from.x) / 6, to.y - (after.y - from.y) / 6);
    return ` C ${leaving} ${arriving} ${pair(to.x, to.y)}`;
  });
  const curve = `M ${first.x} ${first.y}${segments.join('')}`;
  return { curve, area: `${curve} L ${pair(last.x, floor)} L ${pair(first.x, floor)} Z` };
}
