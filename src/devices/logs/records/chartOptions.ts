/** Creates the options of the charts in the log screens, for `ChartWebView`. */
import type { LineSeriesOption } from 'echarts';

import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { createLinePoints, timeLabelOptions } from '../../../widgets/charts/trendOption';
import { colors, font } from '../../../widgets/theme';
import { findGaps } from '../../kit/history/samples';

export interface ChartPoint {
  /** The time, as the chart shows it. */
  label: string;
  /** The time in Unix seconds. */
  time: number | undefined;
  value: number | undefined;
}

/** Creates the options that both axes have in common. Without values, an axis has no labels. */
const createAxis = ({ hasValues }: { hasValues: boolean }) => ({
  axisLabel: { show: hasValues, color: colors.quiet, fontSize: font.axis },
  axisLine: { show: true, lineStyle: { color: colors.faint, width: 0.5 } },
  axisTick: { show: false },
});

const createLineChart = (points: readonly ChartPoint[], series: LineSeriesOption, unit = ''): ChartOption => {
  const axis = createAxis({ hasValues: points.some(({ value }) => value !== undefined) });
  const data = createLinePoints({
    values: points.map(({ value }) => value ?? NaN),
    gaps: findGaps(points.map(({ time }) => time ?? NaN)),
  });
  return {
    animation: false,
    backgroundColor: colors.card,
    grid: { left: 4, top: 10, right: 20, bottom: 8, containLabel: true },
    xAxis: {
      ...axis,
      type: 'category',
      axisLabel: { ...axis.axisLabel, ...timeLabelOptions(points.length) },
      boundaryGap: false,
      splitLine: { show: false },
      data: points.map(({ label }) => label),
    },
    yAxis: {
      ...axis,
      type: 'value',
      axisLabel: { ...axis.axisLabel, formatter: `{value}${unit}` },
      // Don't start at 0. Otherwise, the small changes of a room's temperature would look like a flat line.
      scale: true,
      boundaryGap: ['0', '0.3'],
      splitNumber: 3,
      splitLine: { show: true, lineStyle: { color: colors.line } },
    },
    series: [{ type: 'line', smooth: true, showAllSymbol: true, data, ...series }],
  };
};

/** A thin line that the user can zoom. The labels of its value axis end with `unit`. */
export const createPlainChart = (points: readonly ChartPoint[], unit: string): ChartOption => ({
  ...createLineChart(points, { symbol: 'none', lineStyle: { width: 1, color: colors.accent } }, unit),
  dataZoom: [{ type: 'inside', throttle: 50 }],
});

/** A line with sections in two colors. The color depends on the positions of the points, not on the temperature. */
export const createColoredChart = (points: readonly ChartPoint[]): ChartOption => ({
  ...createLineChart(points, { name: 'Series 1', symbol: 'rect', symbolSize: 0 }),
  visualMap: {
    type: 'piecewise',
    show: false,
    dimension: 0,
    pieces: [
      { lte: 10, color: colors.good },
      { gt: 10, lte: 30, color: colors.bad },
      { gt: 30, lte: 40, color: colors.good },
      { gt: 40, lte: 50, color: colors.bad },
      { gt: 50, color: colors.good },
    ],
  },
});
