/** The chart of the AC meter's last reports: the voltage in black, the current in orange. */
import { DateUtils } from '../../../shell/dates';
import { t, type TextKey } from '../../../shell/i18n';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { colors, font } from '../../../widgets/theme';

export interface ChartPoint {
  /** The time as text, without milliseconds. */
  name: string;
  value: [time: string, value: string];
}

const maxPoints = 21;
const black = colors.text;

/** Adds a point if the meter has reported the value. Drops the oldest point if there are too many. */
export function appendPoint(
  points: readonly ChartPoint[],
  time: Date,
  value: string | undefined,
): readonly ChartPoint[] {
  if (value === undefined) return points;
  const point: ChartPoint = {
    name: time.toString(),
    value: [DateUtils.formatDate(time, 'yyyy/M/d hh:mm:ss'), value],
  };
  const keptPoints = points.slice(-(maxPoints - 1));
  return [...keptPoints, point];
}

/** Hides the labels while there are no points. */
const createAxisOptions = (color: string, points: readonly ChartPoint[]) => ({
  axisLabel: { show: points.length > 0, color, fontSize: font.axis, hideOverlap: true },
  axisLine: { show: true, lineStyle: { color: colors.faint, width: 0.5 } },
  axisTick: { show: false },
  splitLine: { show: false },
});

/**
 * The ends of a value axis. While all points have the same value, that value is in the middle. The ends are whole
 * numbers, because the axis shows them as labels.
 *
 * Otherwise, the chart chooses the ends. It merges each option into the previous one, so `null` removes the ends that
 * were set before.
 */
function getValueAxisBounds(points: readonly ChartPoint[]) {
  const differentValues = [...new Set(points.map(({ value }) => Number(value[1])))];
  const middle = Math.round(differentValues[0] ?? 0);
  const bounds = differentValues.length === 1 ? { min: middle - 1, max: middle + 1 } : { min: null, max: null };
  return bounds as { min?: number; max?: number };
}

const createValueAxis = (name: TextKey, color: string, points: readonly ChartPoint[]) => ({
  ...createAxisOptions(color, points),
  ...getValueAxisBounds(points),
  type: 'value' as const,
  name: t(name),
  nameGap: 10,
  nameTextStyle: { color, fontSize: font.tiny },
  boundaryGap: [0, 0.3] as [number, number],
  // Without this, the axis would start at 0, and the mains voltage would be a flat line.
  scale: true,
  // Without this, there could be up to eight labels, which would overlap.
  splitNumber: 3,
});

const createLineSeries = (points: readonly ChartPoint[], yAxisIndex: number, color: string) => ({
  type: 'line' as const,
  data: [...points],
  yAxisIndex,
  smooth: true,
  showSymbol: false,
  lineStyle: { color, width: 1 },
});

/**
 * The end of the time axis. If all points are from the same second, the axis shows that second, because the chart would
 * otherwise widen it to two days.
 */
function getTimeAxisMax(points: readonly ChartPoint[]): number | 'dataMax' {
  const differentTimes = [...new Set(points.map(({ name }) => name))];
  // "dataMax" is the default. It must be set to remove the end that was set before.
  if (differentTimes.length !== 1) return 'dataMax';
  return Date.parse(differentTimes[0]!) + 1000;
}

export const createChartOption = (voltages: readonly ChartPoint[], currents: readonly ChartPoint[]): ChartOption => ({
  animation: false,
  backgroundColor: colors.card,
  grid: { left: 30, right: 30, top: 30, bottom: 30 },
  xAxis: {
    ...createAxisOptions(colors.quiet, [...voltages, ...currents]),
    type: 'time',
    boundaryGap: [0, 0],
    minInterval: 1000,
    max: getTimeAxisMax([...voltages, ...currents]),
  },
  yAxis: [
    {
      ...createValueAxis('SC1000313', black, voltages),
      splitLine: { show: true, lineStyle: { color: colors.line } },
    },
    createValueAxis('SC1000314', colors.accentDeep, currents),
  ],
  series: [createLineSeries(voltages, 0, black), createLineSeries(currents, 1, colors.accent)],
});
