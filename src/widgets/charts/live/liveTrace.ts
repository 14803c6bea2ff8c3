/** Stores the latest samples of `VoltAmpChart`, and calculates their positions in the chart. */
import { clamp } from '../../../shell/clamp';

export interface Sample {
  /** When the device reported the values, in ms since 1970. */
  timestamp: number;
  voltage: number;
  current: number;
}
export type Quantity = 'voltage' | 'current';
type Bounds = readonly [bottom: number, top: number];

export interface Trace {
  /** The samples, oldest first. */
  dataList: readonly Sample[];
  /** The ends of the value axes. They only widen, so that the lines don't jump. `undefined` until the second sample. */
  bounds?: Record<Quantity, Bounds>;
}

export const emptyTrace: Trace = { dataList: [] };

export interface TraceOptions {
  /** When there are more samples, the oldest ones are dropped. */
  maxDataCount?: number;
  /** The free space above and below the line, as a fraction of the range of its values. */
  voltagePaddingRatio?: number;
  currentPaddingRatio?: number;
}

/** Returns the trace with one more sample. */
export function pushData(
  trace: Trace,
  sample: Sample,
  { maxDataCount = 20, voltagePaddingRatio = 0.2, currentPaddingRatio = 0.05 }: TraceOptions = {},
): Trace {
  const dataList = [...trace.dataList, sample].slice(-maxDataCount);
  if (dataList.length < 2) return { dataList };
  /** Returns the ends of a value axis that has room for the present samples and for all earlier ones. */
  const widenBounds = (quantity: Quantity, paddingRatio: number): Bounds => {
    const values = dataList.map(item => item[quantity]);
    const lowest = Math.min(...values);
    const highest = Math.max(...values);
    const margin = (highest - lowest) * paddingRatio;
    const bottom = Math.max(0, lowest - Math.max(margin, 0.5));
    const preferredTop = highest + Math.max(margin, highest * 0.2);
    // If all values are 0, the axis needs a range nevertheless.
    const top = preferredTop > bottom ? preferredTop : bottom + 1;
    const [oldBottom, oldTop] = trace.bounds?.[quantity] ?? [Infinity, -Infinity];
    return [Math.min(bottom, oldBottom), Math.max(top, oldTop)];
  };
  const bounds = {
    voltage: widenBounds('voltage', voltagePaddingRatio),
    current: widenBounds('current', currentPaddingRatio),
  };
  return { dataList, bounds };
}

/** The space around the plot, for the labels of its axes. */
export interface Padding {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export type Scales = NonNullable<ReturnType<typeof getScaleFunctions>>;

/**
 * Returns functions that convert between values and positions in a chart of this width, or `undefined` if the padding
 * leaves no room for a plot. A `fraction` is a position in the plot: 0 is its left or lower edge, 1 the opposite one.
 */
export function getScaleFunctions({ dataList, bounds }: Trace, width: number, padding: Padding) {
  const height = 0.4 * width;
  const innerWidth = width - padding.left - padding.right;
  const innerHeight = height - padding.top - padding.bottom;
  if (innerWidth <= 0 || innerHeight <= 0) return undefined;
  const startTime = bounds ? dataList[0]!.timestamp : 0;
  const endTime = bounds ? dataList.at(-1)!.timestamp : 0;
  const duration = endTime - startTime || 1;
  const xAt = (fraction: number) => padding.left + fraction * innerWidth;
  const yAt = (fraction: number) => padding.top + (1 - fraction) * innerHeight;
  const timeAt = (fraction: number) => startTime + fraction * duration;
  const getBounds = (quantity: Quantity): Bounds => bounds?.[quantity] ?? [0, 1];
  return {
    height,
    /** Whether there are enough samples to label the axes. */
    hasValues: bounds !== undefined,
    xAt,
    yAt,
    timeAt,
    valueAt(quantity: Quantity, fraction: number) {
      const [bottom, top] = getBounds(quantity);
      // Remove floating-point errors: the labels cut off digits, which would turn 1.1999 into 1.1 instead of 1.2.
      return Number((bottom + fraction * (top - bottom)).toPrecision(12));
    },
    /**
     * Returns an SVG path. The control points of a smooth curve are halfway between samples, so it never overshoots.
     */
    buildLinePath(quantity: Quantity, smooth: boolean): string {
      if (!bounds) return '';
      const [bottom, top] = bounds[quantity];
      const points = dataList.map(sample => ({
        x: xAt((sample.timestamp - startTime) / duration),
        y: yAt((sample[quantity] - bottom) / (top - bottom || 1)).toFixed(2),
      }));
      return points
        .map(({ x, y }, index) => {
          const previous = points[index - 1];
          if (!previous) return `M ${x.toFixed(2)} ${y}`;
          if (!smooth) return `L ${x.toFixed(2)} ${y}`;
          const middle = ((previous.x + x) / 2).toFixed(2);
          return `C ${middle} ${previous.y} ${middle} ${y} ${x.toFixed(2)} ${y}`;
        })
        .join(' ');
    },
    /** Returns the sample nearest to a touch, and the left edge of its tooltip. */
    findNearestSample(fingerX: number): { sample: Sample; tooltipLeft: number } | undefined {
      if (!dataList.length) return undefined;
      const x = clamp(fingerX, xAt(0), xAt(1));
      const time = timeAt((x - padding.left) / innerWidth);
      const distance = ({ timestamp }: Sample) => Math.abs(timestamp - time);
      const sample = dataList.reduce((nearest, otherSample) =>
        distance(otherSample) < distance(nearest) ? otherSample : nearest,
      );
      // The tooltip is at the right of the finger, or at the left where it would reach beyond the chart.
      const fitsRight = x + 12 <= width - 120;
      return { sample, tooltipLeft: fitsRight ? x + 12 : x - 120 };
    },
  };
}
