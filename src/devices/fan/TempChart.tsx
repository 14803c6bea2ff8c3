/** A line chart of the last temperatures. The newest one is highlighted. */
import { Circle, Line, Polyline } from 'react-native-svg';

import { clamp } from '../../shell/clamp';
import { DateUtils } from '../../shell/dates';
import { colors } from '../../widgets/theme';
import { roundDecimal } from '../kit/readings/decimals';
import { Axes, ChartSvg, ChartLabel, lineColor } from './chartParts';
import { minTemp, historyLength, maxTemp, type Sample } from './Fan';

/**
 * The edges of the plot in the drawing's units. The space below 130 holds the time labels, and the
 * space beside 315 holds half of the newest label, which is centred on its point.
 */
const [left, right, top, bottom] = [30, 315, 20, 130];
/**
 * These heights are rounded results of `tempToY` for limits of -50 and 120. For 70, it gives 130 -
 * 120 / 170 * 110 = 52.4. New limits need new heights and labels here.
 */
const levels = [
  [20, '120'],
  [52, '70'],
  [78, '30'],
  [104, '-10'],
  [130, '-50'],
] as const;
const highlightColor = '#ef4444';
/** The time between two labels of the time axis, in ms. */
const labelInterval = 12_000;

/**
 * The first sample is at the left edge, and the last of a full history is exactly at the right
 * edge. A shorter history keeps the same spacing and ends further left.
 */
const indexToX = (n: number) => left + (n * (right - left)) / (historyLength - 1);
/**
 * SVG coordinates grow downwards, so a higher temperature is subtracted from `bottom`. The clamp
 * keeps values outside the limits on the edge of the plot.
 */
const tempToY = (temp: number) => bottom - clamp((temp - minTemp) / (maxTemp - minTemp), 0, 1) * (bottom - top);
const formatClockTime = (time: number) => DateUtils.formatDate(new Date(time), 'hh:mm:ss');

/**
 * `samples` runs from oldest to newest and must not be empty.
 */
export function TempChart({ samples }: { samples: readonly Sample[] }) {
  const newest = samples.at(-1)!;
  const [x, y] = [indexToX(samples.length - 1), tempToY(newest.t)];
  return (
    <ChartSvg height={150} testID="temperatures">
      <Axes left={left} right={right} levels={levels} labelOffset={[4, 3]} />
      {[0, 1, 2, 3, 4].map(n => {
        const labelX = left + (n * (right - left)) / 4;
        // The time labels are 71.25 units apart, and the highlighted time moves among them. With a
        // full history it is at 315, so the last label gives way to it.
        const overlapsNewestTime = Math.abs(labelX - x) < 46;
        if (overlapsNewestTime) return null;
        return (
          <ChartLabel key={n} x={labelX} y={146}>
            {formatClockTime(newest.time - (4 - n) * labelInterval)}
          </ChartLabel>
        );
      })}
      <Polyline
        points={samples.map(({ t }, n) => `${indexToX(n)},${tempToY(t)}`).join(' ')}
        fill="none"
        stroke={lineColor}
        strokeWidth={2}
        strokeLinejoin="round"
      />
      <Line x1={x} x2={x} y1={Math.min(y + 8, 128)} y2={128} stroke={highlightColor} strokeDasharray="2 2" />
      <Circle cx={x} cy={y} r={6} fill={highlightColor} stroke={colors.card} strokeWidth={2} />
      <ChartLabel
        x={x}
        y={y - 12}
        fill={highlightColor}
        fontWeight="bold"
      >{`${roundDecimal(newest.t, 1)}℃`}</ChartLabel>
      <ChartLabel x={x} y={146} fill={highlightColor}>
        {formatClockTime(newest.time)}
      </ChartLabel>
    </ChartSvg>
  );
}
