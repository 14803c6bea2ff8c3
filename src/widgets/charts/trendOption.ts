/** A history as the web chart's option: one smooth line, pins at its extremes, and its average. */
import { colors, font } from '../theme';
import type { ChartOption } from './ChartWebView';
import { type ChartColourPiece, findExtremes, type Series } from './series';

export interface TrendOptions {
  /** Where the series holds only some of the samples: the average of all. */
  mean?: number;
  pieces?: readonly ChartColourPiece[];
  /** The ends of the value axis. With these an empty history has none. */
  bounds?: (min: number, max: number) => readonly [min: number, max: number];
}

const paddedBounds = (min: number, max: number) => [min - 1, max + 2];
const themeColors: Record<string, string> = { green: colors.good, red: colors.bad };
const axisLabel = { color: colors.quiet, fontSize: font.axis };

/** Both ends, and the middle where it fits. Left to itself a narrow axis keeps one time, which tells no span. */
export const timeLabelOptions = (count: number) => ({
  interval: Math.max(0, Math.floor(count / 2) - 1),
  hideOverlap: true,
  textMargin: [0, 3],
  showMinLabel: true,
  showMaxLabel: true,
  alignMinLabel: 'left' as const,
  alignMaxLabel: 'right' as const,
});

/** Sums of binary fractions would stand at the axis with all their digits. */
const roundToHundredths = (value: number) => Math.round(value * 100) / 100;

export function trendOption({ labels, values }: Series, { mean, pieces, bounds }: TrendOptions = {}): ChartOption {
  const extremes = findExtremes(values);
  const [min, max] = extremes
    ? (bounds ?? paddedBounds)(extremes.min, extremes.max).map(roundToHundredths)
    : bounds
      ? []
      : paddedBounds(0, 10);
  // A white minus beside the pin would be lost on the white ground.
  const pinSize = extremes && Math.max(`${extremes.min}`.length, `${extremes.max}`.length) > 4 ? 56 : 40;
  // The average stands beside the plot, clear of the head of a pin on the last sample.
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
      // The ends are no round numbers, and would crowd the ones beside them.
      axisLabel: {
        ...axisLabel,
        hideOverlap: true,
        showMinLabel: false,
        showMaxLabel: false,
        show: extremes !== undefined,
      },
      splitLine: { lineStyle: { color: colors.line } },
    },
    ...(pieces && {
      visualMap: {
        type: 'piecewise',
        show: false,
        dimension: 0,
        // The library fails on a map in which no piece has both ends.
        pieces: (pieces.length ? pieces : [{ lte: 0, color: colors.accent }]).map(piece => ({
          gt: -1,
          ...piece,
          color: themeColors[piece.color] ?? piece.color,
        })),
        outOfRange: { color: colors.accent },
      },
    }),
    series: [
      {
        type: 'line',
        data: [...values],
        smooth: true,
        showSymbol: false,
        color: colors.accent,
        lineStyle: { width: 1.5 },
        markPoint: {
          silent: true,
          symbolSize: pinSize,
          label: { color: colors.card, fontSize: font.axis },
          data: extremes
            ? [
                { name: 'max', type: 'max', itemStyle: { color: colors.bad } },
                { name: 'min', type: 'min', itemStyle: { color: colors.cool } },
              ]
            : [],
        },
        markLine: {
          silent: true,
          symbol: 'none',
          precision: 1,
          label: { color: colors.text, fontSize: font.axis, distance: pinClearance },
          lineStyle: { type: 'solid', color: colors.text, width: 1 },
          data: extremes ? [mean === undefined ? { type: 'average' } : { yAxis: Math.round(mean * 10) / 10 }] : [],
        },
      },
    ],
  };
}
