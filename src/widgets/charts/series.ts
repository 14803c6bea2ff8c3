/** Samples as charts take them, and what the charts work out of them. */
export interface Series {
  readonly labels: readonly string[];
  /** One for each label; NaN where a sample has no number. */
  readonly values: readonly number[];
  readonly pieces?: readonly ChartColourPiece[];
}

/** The samples after position `gt`, through position `lte`, take this colour. */
export interface ChartColourPiece {
  gt?: number;
  lte: number;
  color: string;
}

export const noSeries: Series = { labels: [], values: [] };

/** From one index through another, both included. */
export type Pair = readonly [left: number, right: number];

/** Each sample keeps its colour. */
export const partOf = ({ labels, values, pieces }: Series, [left, right]: Pair): Series => ({
  labels: labels.slice(left, right + 1),
  values: values.slice(left, right + 1),
  ...(pieces && {
    pieces: pieces
      .filter(({ gt = -1, lte }) => lte >= left && gt < right)
      .map(({ gt = -1, lte, color }) => ({ gt: Math.max(-1, gt - left), lte: lte - left, color })),
  }),
});

export interface Extremes {
  least: number;
  most: number;
  /** The first sample that holds it. */
  leastAt: number;
  mostAt: number;
  mean: number;
}

/** Nothing when no value is a number. A loop, because a series is too long to be spread into `Math.max`. */
export function extremesOf(values: readonly number[]): Extremes | undefined {
  let [least, most, leastAt, mostAt, sum, count] = [Infinity, -Infinity, 0, 0, 0, 0];
  for (let at = 0; at < values.length; at++) {
    const value = values[at]!;
    if (!Number.isFinite(value)) continue;
    if (value < least) [least, leastAt] = [value, at];
    if (value > most) [most, mostAt] = [value, at];
    sum += value;
    count++;
  }
  return count ? { least, most, leastAt, mostAt, mean: sum / count } : undefined;
}

/** For a chart of so many columns: both ends, and of each column its lowest and its highest sample, each in its own colour. */
export function thinned(series: Series, columns: number): Series {
  const { labels, values, pieces } = series;
  if (values.length <= 2 * columns) return series;
  const kept = [0];
  for (let column = 0; column < columns; column++) {
    const [from = 0, to] = [column, column + 1].map(edge => Math.floor((edge * values.length) / columns));
    const { leastAt = 0, mostAt = 0 } = extremesOf(values.slice(from, to)) ?? {};
    kept.push(from + Math.min(leastAt, mostAt), from + Math.max(leastAt, mostAt));
  }
  kept.push(values.length - 1);
  const keptPieces: ChartColourPiece[] = [];
  let next = 0;
  for (const { gt = -1, lte, color } of pieces ?? []) {
    while (next < kept.length && kept[next]! <= gt) next++;
    const first = next;
    while (next < kept.length && kept[next]! <= lte) next++;
    const before = keptPieces.at(-1);
    if (before?.color === color && before.lte === first - 1) before.lte = next - 1;
    else if (next > first) keptPieces.push({ gt: first - 1, lte: next - 1, color });
  }
  return {
    labels: kept.map(at => labels[at]!),
    values: kept.map(at => values[at]!),
    ...(pieces && { pieces: keptPieces }),
  };
}
