/** The series of samples that charts draw, and functions to slice, downsample and summarize them. */
export interface Series {
  readonly labels: readonly string[];
  /** One value for each label. NaN if a sample has no number. */
  readonly values: readonly number[];
  /** When each sample was measured, in Unix seconds. */
  readonly times?: readonly number[];
  readonly pieces?: readonly ChartColourPiece[];
  readonly gaps?: readonly Gap[];
}

/** A place in a series where samples are missing. Charts interrupt the line there. */
export interface Gap {
  /** The index of the first sample after the gap. */
  index: number;
  /** About how many samples are missing. */
  missingCount: number;
}

/** The color of all samples with an index greater than `gt`, up to and including `lte`. */
export interface ChartColourPiece {
  gt?: number;
  lte: number;
  color: string;
}

export const emptySeries: Series = { labels: [], values: [] };

/** The first and the last index of a range, both included. */
export type IndexRange = readonly [left: number, right: number];

/** Returns the samples of a range. Each sample keeps its color. */
export function sliceSeries({ labels, values, times, pieces, gaps }: Series, range: IndexRange): Series {
  const [left, right] = range;
  return {
    labels: labels.slice(left, right + 1),
    values: values.slice(left, right + 1),
    ...(times && { times: times.slice(left, right + 1) }),
    ...(pieces && { pieces: slicePieces(pieces, range) }),
    ...(gaps && { gaps: sliceGaps(gaps, range) }),
  };
}

/**
 * Returns the pieces that have samples in a range, with indexes that count from the start of the range. A piece
 * contains the samples after `gt`, up to and including `lte`.
 */
function slicePieces(pieces: readonly ChartColourPiece[], [left, right]: IndexRange): ChartColourPiece[] {
  const piecesInRange = pieces.filter(({ gt = -1, lte }) => lte >= left && gt < right);
  return piecesInRange.map(({ gt = -1, lte, color }) => ({ gt: Math.max(-1, gt - left), lte: lte - left, color }));
}

/** Returns the gaps between the samples of a range, with indexes that count from the start of the range. */
function sliceGaps(gaps: readonly Gap[], [left, right]: IndexRange): Gap[] {
  const gapsInRange = gaps.filter(({ index }) => index > left && index <= right);
  return gapsInRange.map(gap => ({ ...gap, index: gap.index - left }));
}

/** The shortest interruption of a line that users can see, in points. */
const minBreakWidth = 4;

/**
 * Splits a series at its gaps. Returns the ranges of samples that a chart connects with a line. `spacing` is the
 * distance between two samples, in points. If the samples are close together, those beside a gap are left out, so that
 * the line has a visible break. Gaps shorter than this break are ignored. Otherwise, the chart of a device whose
 * samples are often lost would have no line at all.
 */
export function findConnectedRanges(count: number, gaps: readonly Gap[] = [], spacing = Infinity): IndexRange[] {
  /** How many samples are left out on each side of a gap. */
  const hiddenBesideGap = Math.max(0, Math.ceil((minBreakWidth / spacing - 1) / 2));
  const visibleGaps = gaps.filter(gap => gap.missingCount * spacing >= minBreakWidth);
  const rangeStarts = [0, ...visibleGaps.map(({ index }) => index)];
  return rangeStarts.map((start, n): IndexRange => {
    const end = (rangeStarts[n + 1] ?? count) - 1;
    const isFirst = n === 0;
    const isLast = n === rangeStarts.length - 1;
    const left = isFirst ? start : start + hiddenBesideGap;
    const right = isLast ? end : end - hiddenBesideGap;
    if (left <= right) return [left, right];
    // The range is too short to leave out samples at both ends, so show only the one in the middle.
    const middle = Math.floor((start + end) / 2);
    return [middle, middle];
  });
}

export interface Extremes {
  min: number;
  max: number;
  /** The index of the first sample with the value `min`. */
  minIndex: number;
  /** The index of the first sample with the value `max`. */
  maxIndex: number;
  mean: number;
}

/**
 * Finds the smallest and the largest value, and calculates the average. Returns `undefined` if no value is a number.
 * This is a loop because a series can be too long for `Math.max(...values)`.
 */
export function findExtremes(values: readonly number[]): Extremes | undefined {
  let min = Infinity;
  let max = -Infinity;
  let minIndex = 0;
  let maxIndex = 0;
  let sum = 0;
  let count = 0;
  for (let index = 0; index < values.length; index++) {
    const value = values[index]!;
    if (!Number.isFinite(value)) continue;
    if (value < min) {
      min = value;
      minIndex = index;
    }
    if (value > max) {
      max = value;
      maxIndex = index;
    }
    sum += value;
    count++;
  }
  return count ? { min, max, minIndex, maxIndex, mean: sum / count } : undefined;
}

/**
 * Reduces a series to what a chart with this many columns can show: the first and the last sample, and the lowest and
 * the highest one of each column. Each sample keeps its color.
 */
export function downsample(series: Series, columns: number): Series {
  const { labels, values, pieces, gaps } = series;
  if (values.length <= 2 * columns) return series;
  const keptIndexes = selectIndexes(values, columns);
  return {
    labels: keptIndexes.map(index => labels[index]!),
    values: keptIndexes.map(index => values[index]!),
    ...(pieces && { pieces: renumberPieces(pieces, keptIndexes) }),
    ...(gaps && { gaps: renumberGaps(gaps, keptIndexes, keptIndexes.length / values.length) }),
  };
}

/** Returns the indexes of the samples that `downsample` keeps. */
function selectIndexes(values: readonly number[], columns: number): number[] {
  const columnStart = (column: number) => Math.floor((column * values.length) / columns);
  const keptIndexes = [0];
  for (let column = 0; column < columns; column++) {
    const start = columnStart(column);
    const columnValues = values.slice(start, columnStart(column + 1));
    // A column without numbers keeps only its first sample.
    const { minIndex = 0, maxIndex = 0 } = findExtremes(columnValues) ?? {};
    keptIndexes.push(start + Math.min(minIndex, maxIndex), start + Math.max(minIndex, maxIndex));
  }
  keptIndexes.push(values.length - 1);
  return keptIndexes;
}

/**
 * Converts gaps of a whole series to gaps of a series that contains only the samples `keptIndexes`. `keptFraction` is
 * the part of the samples that is kept: `missingCount` shrinks by the same factor.
 */
function renumberGaps(gaps: readonly Gap[], keptIndexes: readonly number[], keptFraction: number): Gap[] {
  // Several gaps become one if no sample between them is kept.
  const missingCounts = new Map<number, number>();
  for (const { index, missingCount } of gaps) {
    // There always is such a sample, because the last one is kept.
    const newIndex = keptIndexes.findIndex(kept => kept >= index);
    const countBefore = missingCounts.get(newIndex) ?? 0;
    missingCounts.set(newIndex, countBefore + missingCount * keptFraction);
  }
  return Array.from(missingCounts, ([index, missingCount]) => ({ index, missingCount }));
}

/** Converts pieces of a whole series to pieces of a series that contains only the samples `keptIndexes`. */
function renumberPieces(pieces: readonly ChartColourPiece[], keptIndexes: readonly number[]): ChartColourPiece[] {
  const keptPieces: ChartColourPiece[] = [];
  /** All samples before this position in `keptIndexes` belong to earlier pieces. */
  let position = 0;
  const skipSamplesUpTo = (index: number) => {
    while (position < keptIndexes.length && keptIndexes[position]! <= index) position++;
  };
  for (const { gt = -1, lte, color } of pieces) {
    skipSamplesUpTo(gt);
    const start = position;
    skipSamplesUpTo(lte);
    const end = position;
    const lastPiece = keptPieces.at(-1);
    const continuesLastPiece = lastPiece?.color === color && lastPiece.lte === start - 1;
    if (continuesLastPiece) lastPiece.lte = end - 1;
    else if (end > start) keptPieces.push({ gt: start - 1, lte: end - 1, color });
  }
  return keptPieces;
}
