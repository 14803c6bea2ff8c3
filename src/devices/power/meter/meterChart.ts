/** The meter's last reports as the web chart's option: the voltage in black, the current in orange. */
import { DateUtils } from '../../../shell/dates';
import { t, type TextKey } from '../../../shell/i18n';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { colors, font } from '../../../widgets/theme';

export interface ChartPoint {
  name: string;
  value: [time: string, value: string];
}

const maxPoints = 21;
const black = colors.text;

/** A value that the meter did not give adds no point. */
export const appendPoint = (
  points: readonly ChartPoint[],
  time: Date,
  value: string | undefined,
): readonly ChartPoint[] =>
  value === undefined
    ? points
    : [
        ...points.slice(1 - maxPoints),
        { name: time.toString(), value: [DateUtils.formatDate(time, 'yyyy/M/d hh:mm:ss'), value] },
      ];

/** Without a value there is nothing to label. */
const commonAxisOptions = (color: string, points: readonly ChartPoint[]) => ({
  axisLabel: { show: points.length > 0, color, fontSize: font.axis, hideOverlap: true },
  axisLine: { show: true, lineStyle: { color: colors.faint, width: 0.5 } },
  axisTick: { show: false },
  splitLine: { show: false },
});

/**
 * One value has no span: it stands near the middle, where the axis would begin with it. The bounds are labelled, so they
 * are whole. Merged options need a `null`.
 */
function singleValueBounds(points: readonly ChartPoint[]) {
  const [firstValue, secondValue] = new Set(points.map(({ value }) => Number(value[1])));
  const middle = firstValue !== undefined && secondValue === undefined ? Math.round(firstValue) : undefined;
  const bounds = middle === undefined ? { min: null, max: null } : { min: middle - 1, max: middle + 1 };
  return bounds as { min?: number; max?: number };
}

const valueAxis = (name: TextKey, color: string, points: readonly ChartPoint[]) => ({
  ...commonAxisOptions(color, points),
  ...singleValueBounds(points),
  type: 'value' as const,
  name: t(name),
  nameGap: 10,
  nameTextStyle: { color, fontSize: font.tiny },
  boundaryGap: [0, 0.3] as [number, number],
  // Without it the axis would begin at 0, and the mains voltage be a flat line.
  scale: true,
  // The chart would write up to eight labels, each upon the next.
  splitNumber: 3,
});

const lineSeries = (points: readonly ChartPoint[], yAxisIndex: number, color: string) => ({
  type: 'line' as const,
  data: [...points],
  yAxisIndex,
  smooth: true,
  showSymbol: false,
  lineStyle: { color, width: 1 },
});

/** Points of one second get that second: the chart would widen a span of nothing to two days. */
function timeAxisMax(points: readonly ChartPoint[]): number | 'dataMax' {
  const [firstTime, secondTime] = new Set(points.map(({ name }) => name));
  // Each option is merged into the last, so the bound has to be taken back by name.
  return firstTime && !secondTime ? Date.parse(firstTime) + 1000 : 'dataMax';
}

export const createChartOption = (
  dianYaData: readonly ChartPoint[],
  dianLiuData: readonly ChartPoint[],
): ChartOption => ({
  animation: false,
  backgroundColor: colors.card,
  grid: { left: 30, right: 30, top: 30, bottom: 30 },
  xAxis: {
    ...commonAxisOptions(colors.quiet, [...dianYaData, ...dianLiuData]),
    type: 'time',
    boundaryGap: [0, 0],
    minInterval: 1000,
    max: timeAxisMax([...dianYaData, ...dianLiuData]),
  },
  yAxis: [
    {
      ...valueAxis('SC1000313', black, dianYaData),
      splitLine: { show: true, lineStyle: { color: colors.line } },
    },
    valueAxis('SC1000314', colors.accentDeep, dianLiuData),
  ],
  series: [lineSeries(dianYaData, 0, black), lineSeries(dianLiuData, 1, colors.accent)],
});
