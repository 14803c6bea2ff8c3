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

export const emptySeries: Series = { labels: [], values: [] };

/** From one index through another, both included. */
export type IndexRange = readonly [left: number, right: number];

/** Each sample keeps its colour. */
export const sliceSeries = ({ labels, values, pieces }: Series, [left, right]: IndexRange): Series => ({
  labels: labels.slice(left, right + 1),
  values: values.slice(left, right + 1),
  ...(pieces && {
    pieces: pieces
      .filter(({ gt = -1, lte }) => lte >= left && gt < right)
      .map(({ gt = -1, lte, color }) => ({ gt: Math.max(-1, gt - left), lte: lte - left, color })),
  }),
});

export interface Extremes {
  min: number;
  max: number;
  /** The first sample that holds it. */
  minIndex: number;
  maxIndex: number;
  mean: number;
}

/** Nothing when no value is a number. A loop, because a series is too long to be spread into `Math.max`. */
export function findExtremes(values: readonly number[]): Extremes | undefined {
  let [min, max, minIndex, maxIndex, sum, count] = [Infinity, -Infinity, 0, 0, 0, 0];
  for (let index = 0; index < values.length; index++) {
    const value = values[index]!;
    if (!Number.isFinite(value)) continue;
    if (value < min) [min, minIndex] = [value, index];
    if (value > max) [max, maxIndex] = [value, index];
    sum += value;
    count++;
  }
  return count ? { min, max, minIndex, maxIndex, mean: sum / count } : undefined;
}

/** For a chart of so many columns: both ends, and of each column its lowest and its highest sample, each in its own colour. */
export function downsample(series: Series, columns: number): Series {
  const { labels, values, pieces } = series;
  if (values.length <= 2 * columns) return series;
  const keptIndexes = [0];
  for (let column = 0; column < columns; column++) {
    const [from = 0, to] = [column, column + 1].map(edge => Math.floor((edge * values.length) / columns));
    const { minIndex = 0, maxIndex = 0 } = findExtremes(values.slice(from, to)) ?? {};
    keptIndexes.push(from + Math.min(minIndex, maxIndex), from + Math.max(minIndex, maxIndex));
  }
  keptIndexes.push(values.length - 1);
  const keptPieces: ChartColourPiece[] = [];
  let nextKept = 0;
  for (const { gt = -1, lte, color } of pieces ?? []) {
    while (nextKept < keptIndexes.length && keptIndexes[nextKept]! <= gt) nextKept++;
    const firstKept = nextKept;
    while (nextKept < keptIndexes.length && keptIndexes[nextKept]! <= lte) nextKept++;
    const lastPiece = keptPieces.at(-1);
    if (lastPiece?.color === color && lastPiece.lte === firstKept - 1) lastPiece.lte = nextKept - 1;
    else if (nextKept > firstKept) keptPieces.push({ gt: firstKept - 1, lte: nextKept - 1, color });
  }
  return {
    labels: keptIndexes.map(index => labels[index]!),
    values: keptIndexes.map(index => values[index]!),
    ...(pieces && { pieces: keptPieces }),
  };
}
