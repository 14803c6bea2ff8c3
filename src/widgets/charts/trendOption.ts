/** Creates the ECharts option for a history: a smooth line with pins at its extremes, and a line at its average. */
import { colors, font } from '../theme';
import type { ChartOption } from './ChartWebView';
import { type ChartColourPiece, type Extremes, findConnectedRanges, findExtremes, type Series } from './series';

export interface TrendOptions {
  /** The average of all samples, for a downsampled series. Without it, the average of the series is drawn. */
  mean?: number;
  pieces?: readonly ChartColourPiece[];
  /** The width of the chart, in points. Needed for a series with gaps. */
  width?: number;
  /**
   * Returns the ends of the value axis for a history with these extremes. Not called for an empty history. Without
   * it, the axis is a little longer than the range of the values.
   */
  bounds?: (min: number, max: number) => readonly [min: number, max: number];
}

const paddedBounds = (min: number, max: number) => [min - 1, max + 2];
const themeColors: Record<string, string> = { green: colors.good, red: colors.bad };
const axisLabel = { color: colors.quiet, fontSize: font.axis };

/**
 * Labels the first and the last sample, and the one in the middle if there is room. By default, ECharts shows only one
 * label on a narrow axis.
 */
export const timeLabelOptions = (count: number) => ({
  interval: Math.max(0, Math.floor(count / 2) - 1),
  hideOverlap: true,
  textMargin: [0, 3],
  showMinLabel: true,
  showMaxLabel: true,
  alignMinLabel: 'left' as const,
  alignMaxLabel: 'right' as const,
});

/** Removes floating-point errors, which would appear in the labels of the axis. */
const roundToHundredths = (value: number) => Math.round(value * 100) / 100;

/** Returns the ends of the value axis, or an empty array to let ECharts choose them. */
function findAxisBounds(extremes: Extremes | undefined, bounds: TrendOptions['bounds']): readonly number[] {
  const isEmpty = !extremes;
  // `bounds` can't be called without extremes, so let ECharts choose.
  if (isEmpty) return bounds ? [] : paddedBounds(0, 10);
  const getBounds = bounds ?? paddedBounds;
  return getBounds(extremes.min, extremes.max).map(roundToHundredths);
}

/**
 * Creates the points of the line. Each contains its position, so that the line can have breaks between neighboring
 * samples.
 */
export function createLinePoints({ values, gaps }: Pick<Series, 'values' | 'gaps'>, width?: number) {
  const ranges = findConnectedRanges(values.length, gaps, width && width / values.length);
  return ranges.flatMap(([left, right], n) => {
    // A sample between two gaps has no line, so it needs a dot.
    const isSingleSample = ranges.length > 1 && left === right;
    const dotStyle = isSingleSample ? { symbol: 'circle', symbolSize: 2 } : undefined;
    const points = values.slice(left, right + 1).map((value, index) => ({ value: [left + index, value], ...dotStyle }));
    const lineBreak = { value: [left, null] };
    const isFirstRange = n === 0;
    return isFirstRange ? points : [lineBreak, ...points];
  });
}

const createPin = (name: string, index: number, value: number, color: string) => ({
  name,
  coord: [index, value],
  value,
  itemStyle: { color },
});

/** Returns the part of the option that draws each piece of the line in its color. */
function createLineColors(pieces: readonly ChartColourPiece[]) {
  // ECharts throws an error if no piece has both `gt` and `lte`.
  const atLeastOnePiece = pieces.length ? pieces : [{ lte: 0, color: colors.accent }];
  return {
    type: 'piecewise' as const,
    show: false,
    dimension: 0,
    pieces: atLeastOnePiece.map(piece => ({ gt: -1, ...piece, color: themeColors[piece.color] ?? piece.color })),
    outOfRange: { color: colors.accent },
  };
}

export function trendOption(series: Series, { mean, pieces, bounds, width }: TrendOptions = {}): ChartOption {
  const { labels, values } = series;
  const extremes = findExtremes(values);
  const [min, max] = findAxisBounds(extremes, bounds);
  // Long numbers need a larger pin: their white text can't be read outside of the pin.
  const hasLongNumbers = extremes && Math.max(`${extremes.min}`.length, `${extremes.max}`.length) > 4;
  const pinSize = hasLongNumbers ? 56 : 40;
  // The average is written at the right of the plot. The distance keeps it clear of a pin at the last sample.
  const pinClearance = Math.ceil(0.3 * pinSize) + 1;
  return {
    animation: false,
    grid: { left: 2, right: pinClearance + 27, top: 30, bottom: 4, containLabel: true },
    xAxis: {
      type: 'category',
      data: [...labels],
      boundaryGap: false,
      axisLabel: { ...axisLabel, ...timeLabelOptions(labels.length), show: extremes !== undefined },
      axisLine: { onZero: false, lineStyle: { color: colors.faint, width: 0.5 } },
      axisTick: { show: true, length: 5 },
    },
    yAxis: {
      type: 'value',
      min,
      max,
      splitNumber: 4,
      // The ends of the axis aren't round numbers, and their labels would be too close to the next ones.
      axisLabel: {
        ...axisLabel,
        hideOverlap: true,
        showMinLabel: false,
        showMaxLabel: false,
        show: extremes !== undefined,
      },
      splitLine: { lineStyle: { color: colors.line } },
    },
    ...(pieces && { visualMap: createLineColors(pieces) }),
    series: [
      {
        type: 'line',
        data: createLinePoints(series, width),
        smooth: true,
        symbol: 'none',
        showAllSymbol: true,
        color: colors.accent,
        lineStyle: { width: 1.5 },
        markPoint: {
          silent: true,
          symbolSize: pinSize,
          label: { color: colors.card, fontSize: font.axis },
          data: extremes
            ? [
                createPin('max', extremes.maxIndex, extremes.max, colors.bad),
                createPin('min', extremes.minIndex, extremes.min, colors.cool),
              ]
            : [],
        },
        markLine: {
          silent: true,
          symbol: 'none',
          precision: 1,
          label: { color: colors.text, fontSize: font.axis, distance: pinClearance },
          lineStyle: { type: 'solid', color: colors.text, width: 1 },
          data: extremes ? [{ yAxis: Math.round((mean ?? extremes.mean) * 10) / 10 }] : [],
        },
      },
    ],
  };
}
