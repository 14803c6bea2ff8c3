/** What the live chart of voltage and current holds, and where that is drawn. */
import { clamp } from '../../../shell/clamp';

export interface Sample {
  /** In milliseconds. */
  timestamp: number;
  voltage: number;
  current: number;
}
export type Quantity = 'voltage' | 'current';
type Bounds = readonly [bottom: number, top: number];

export interface Trace {
  /** Oldest first. */
  dataList: readonly Sample[];
  /** From the second sample on. They only ever widen, so that the lines do not jump. */
  bounds?: Record<Quantity, Bounds>;
}

export const emptyTrace: Trace = { dataList: [] };

export interface TraceOptions {
  maxDataCount?: number;
  /** Of what the values span, left free above and below them. */
  voltagePaddingRatio?: number;
  currentPaddingRatio?: number;
}

export function pushData(
  trace: Trace,
  sample: Sample,
  { maxDataCount = 20, voltagePaddingRatio = 0.2, currentPaddingRatio = 0.05 }: TraceOptions = {},
): Trace {
  const dataList = [...trace.dataList, sample].slice(-maxDataCount);
  if (dataList.length < 2) return { dataList };
  const widenBounds = (quantity: Quantity, paddingRatio: number): Bounds => {
    const values = dataList.map(item => item[quantity]);
    const [lowest, highest] = [Math.min(...values), Math.max(...values)];
    const margin = (highest - lowest) * paddingRatio;
    const bottom = Math.max(0, lowest - Math.max(margin, 0.5));
    const top = highest + Math.max(margin, highest * 0.2);
    const [oldBottom, oldTop] = trace.bounds?.[quantity] ?? [Infinity, -Infinity];
    return [Math.min(bottom, oldBottom), Math.max(top > bottom ? top : bottom + 1, oldTop)];
  };
  const bounds = {
    voltage: widenBounds('voltage', voltagePaddingRatio),
    current: widenBounds('current', currentPaddingRatio),
  };
  return { dataList, bounds };
}

/** Around the plot, for what stands at its axes. */
export interface Padding {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export type Scales = NonNullable<ReturnType<typeof getScaleFunctions>>;

/** Nothing where the margins leave no room. A share runs from 0 at the left or lower edge to 1 at the other. */
export function getScaleFunctions({ dataList, bounds }: Trace, width: number, padding: Padding) {
  const height = 0.4 * width;
  const [innerWidth, innerHeight] = [width - padding.left - padding.right, height - padding.top - padding.bottom];
  if (innerWidth <= 0 || innerHeight <= 0) return undefined;
  const startTime = bounds ? dataList[0]!.timestamp : 0;
  const duration = (bounds && dataList.at(-1)!.timestamp - startTime) || 1;
  const xAt = (fraction: number) => padding.left + fraction * innerWidth;
  const yAt = (fraction: number) => padding.top + (1 - fraction) * innerHeight;
  const timeAt = (fraction: number) => startTime + fraction * duration;
  const boundsOf = (quantity: Quantity): Bounds => bounds?.[quantity] ?? [0, 1];
  return {
    height,
    /** There are values to stand at the axes. */
    hasValues: bounds !== undefined,
    xAt,
    yAt,
    timeAt,
    valueAt(quantity: Quantity, fraction: number) {
      const [bottom, top] = boundsOf(quantity);
      // A label is cut, and 1.2 must not come out as 1.1999.
      return Number((bottom + fraction * (top - bottom)).toPrecision(12));
    },
    /** A smooth curve's two handles stand halfway between its samples, so that it never overshoots them. */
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
          if (!previous || !smooth) return `${previous ? 'L' : 'M'} ${x.toFixed(2)} ${y}`;
          const middle = ((previous.x + x) / 2).toFixed(2);
          return `C ${middle} ${previous.y} ${middle} ${y} ${x.toFixed(2)} ${y}`;
        })
        .join(' ');
    },
    /** The sample under a finger, and where its tooltip begins. */
    probe(fingerX: number): { sample: Sample; left: number } | undefined {
      if (!dataList.length) return undefined;
      const x = clamp(fingerX, xAt(0), xAt(1));
      const time = timeAt((x - padding.left) / innerWidth);
      const distance = ({ timestamp }: Sample) => Math.abs(timestamp - time);
      const sample = dataList.reduce((nearest, otherSample) =>
        distance(otherSample) < distance(nearest) ? otherSample : nearest,
      );
      return { sample, left: x + 12 > width - 120 ? x - 120 : x + 12 };
    },
  };
}
