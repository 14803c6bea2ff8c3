/** Calculates the positions of everything that `LineChartClass` draws. The origin is at the top left. */
import { clamp } from '../../shell/clamp';
import { type Point, createRangeCurves } from './smoothCurve';
import { findConnectedRanges, findExtremes, type Series } from './series';

export interface LineSizes {
  /** The height of the chart without the row of chips above the plot. */
  height: number;
  /**
   * The base font size of the chips, which are the small boxes around the marked values. The values are 4 points
   * larger, and their times 2 points smaller.
   */
  markerFontSize: number;
  averageFontSize: number;
}

/** The distance between the edge of a chip and its text, in points. */
export const chipPad = 4;
/** The space left of the plot for the labels of the value axis, in points. */
export const padLeft = 32;
const padRight = 12;
const textGap = 2;

const getValueFontSize = (markerFontSize: number) => markerFontSize + 4;
/** Returns the height of a chip, and of the row above the plot that contains the chips of both extremes. */
export const getChipHeight = (markerFontSize: number) => getValueFontSize(markerFontSize) + 10;

/** Rounds halves up, and returns 0 instead of −0. */
const roundToTenths = (value: number) => Math.round(value * 10) / 10 || 0;
const formatValue = (value: number) => (Number.isFinite(value) ? String(roundToTenths(value)) : '--');
const formatTenths = (value: number) => roundToTenths(value).toFixed(1);

/** The time and the value of a sample, written beside the vertical line at `x`. */
interface Label {
  x: number;
  time: string;
  value: string;
  valueWidth: number;
  /** The width of the time and the value together. */
  labelWidth: number;
  /** The left edge of the time. */
  timeX: number;
  /** The left edge of the value. */
  valX: number;
}
export interface Marker extends Label {
  /** The left edge of the value while the time is hidden. */
  valXOnly: number;
}

/** The rectangle in which the curve is drawn, without labels and margins. */
interface Plot {
  plotTop: number;
  plotHeight: number;
  baseline: number;
  plotRight: number;
}

/**
 * Places the average's text above or below the average line, which is at `y`: at the right, at the left or in
 * the middle. Chooses the first of these places that the curve doesn't cross.
 */
function placeAverageLabel(
  y: number,
  [width, height]: readonly [number, number],
  { plotTop, baseline, plotRight: right }: Plot,
  points: readonly Point[],
): { x: number; top: number } {
  const above = y - height - 2;
  const positions = [right - width, padLeft + 4, (padLeft + right - width) / 2].flatMap(x => [
    { x, top: above },
    { x, top: y + 2 },
  ]);
  const isFree = ({ x, top }: { x: number; top: number }) => {
    const bottom = top + height;
    const isInsidePlot = top >= plotTop && bottom <= baseline;
    if (!isInsidePlot) return false;
    return points.every((to, index) => {
      const from = points[index - 1] ?? to;
      const isBeside = to.x < x || from.x > x + width;
      const isAboveOrBelow = Math.max(from.y, to.y) < top || Math.min(from.y, to.y) > bottom;
      return isBeside || isAboveOrBelow;
    });
  };
  return positions.find(isFree) ?? positions[0]!;
}

/**
 * Returns the left edges of the texts in two chips. If they overlap, they are moved side by side, unless the plot is
 * too narrow.
 */
function separateChips(
  chipStarts: [number, number],
  chipWidths: [number, number],
  plotRight: number,
): [number, number] {
  const firstChipSpace = chipWidths[0] + 2 * chipPad + textGap;
  const areSeparate = chipStarts[0] + firstChipSpace <= chipStarts[1];
  const isPlotTooNarrow = firstChipSpace + chipWidths[1] > plotRight - padLeft;
  if (areSeparate || isPlotTooNarrow) return chipStarts;
  const start = Math.min(chipStarts[0], plotRight - firstChipSpace - chipWidths[1]);
  return [start, start + firstChipSpace];
}

/**
 * Moves the chips of two markers side by side if they overlap. The chips are narrower while the times are hidden, so
 * this calculates their positions for both cases.
 */
function separateMarkers(earlier: Marker, later: Marker, plotRight: number): void {
  [earlier.valXOnly, later.valXOnly] = separateChips(
    [earlier.valXOnly, later.valXOnly],
    [earlier.valueWidth, later.valueWidth],
    plotRight,
  );
  [earlier.timeX, later.timeX] = separateChips(
    [earlier.timeX, later.timeX],
    [earlier.labelWidth, later.labelWidth],
    plotRight,
  );
  for (const marker of [earlier, later]) marker.valX = marker.timeX + marker.labelWidth - marker.valueWidth;
}

export type LineLayout = NonNullable<ReturnType<typeof layoutLineChart>>;

/** Returns `undefined` if the series has no numbers to draw. */
export function layoutLineChart({ labels, values, gaps }: Series, width: number, sizes: LineSizes) {
  const { height, markerFontSize, averageFontSize } = sizes;
  const count = labels.length;
  const extremes = findExtremes(values);
  if (!count || !extremes) return undefined;

  // If all values are equal, the scale still needs a range.
  const flatMargin = extremes.min === extremes.max ? 1 : 0;
  const min = extremes.min - flatMargin;
  const max = extremes.max + flatMargin;
  const scaleMin = min - Math.max(0.1 * (max - min), 0.5);
  const scaleMax = max + Math.max(0.2 * (max - min), 1);
  const valueFontSize = getValueFontSize(markerFontSize);
  const plotTop = getChipHeight(markerFontSize) + 6;
  const plotHeight = height - 24;
  const baseline = plotTop + plotHeight;
  const plotRight = width - padRight;
  const plot: Plot = { plotTop, plotHeight, baseline, plotRight };
  const plotWidth = plotRight - padLeft;
  const getX = (index: number) => padLeft + (count > 1 ? index / (count - 1) : 0.5) * plotWidth;
  const getY = (value: number) =>
    Number.isFinite(value) ? baseline - ((value - scaleMin) / (scaleMax - scaleMin)) * plotHeight : baseline;

  // Text widths are estimates, because a text can't be measured before it is drawn.
  const estimateTimeWidth = (text: string) => text.length * markerFontSize * 0.55;
  const estimateValueWidth = (text: string) => text.length * valueFontSize * 0.62;

  /** Returns the time and the value of a sample, their widths, and whether both fit at the right of the sample. */
  function layoutLabel(index: number) {
    const x = getX(index);
    const time = labels[index] ?? '';
    const value = formatValue(values[index] ?? NaN);
    const valueWidth = estimateValueWidth(value);
    const labelWidth = estimateTimeWidth(time) + textGap + valueWidth;
    return { x, time, value, valueWidth, labelWidth, fitsRight: labelWidth <= plotRight - (x + 6) };
  }

  /**
   * Places the time and the value of an extreme beside its sample: at the right if they fit there, or at the left. Both
   * are then moved into the plot, if necessary. While the time is hidden, only the value has to fit, so it has a
   * position of its own.
   */
  function layoutMarker(index: number): Marker {
    const { fitsRight, ...label } = layoutLabel(index);
    const { x, valueWidth, labelWidth } = label;
    // At the right of the line, this is the left edge of the whole label. At the left, it is the left edge of the
    // value.
    const preferredX = fitsRight ? x + 6 : x - 6 - valueWidth;
    const valX = fitsRight
      ? clamp(preferredX, padLeft, plotRight - labelWidth) + labelWidth - valueWidth
      : clamp(preferredX, padLeft + labelWidth, plotRight - valueWidth);
    return {
      ...label,
      valX,
      timeX: valX + valueWidth - labelWidth,
      valXOnly: clamp(preferredX, padLeft, plotRight - valueWidth),
    };
  }

  const markers = { max: layoutMarker(extremes.maxIndex), min: layoutMarker(extremes.minIndex) };
  if (extremes.maxIndex < extremes.minIndex) separateMarkers(markers.max, markers.min, plotRight);
  if (extremes.minIndex < extremes.maxIndex) separateMarkers(markers.min, markers.max, plotRight);
  const ticks = [0, 1, 2, 3, 4].map(tick => {
    const value = scaleMin + ((scaleMax - scaleMin) * tick) / 4;
    return { y: getY(value), text: formatTenths(value) };
  });
  const createXLabel = (index: number, anchor: 'start' | 'middle' | 'end') => ({
    x: getX(index),
    text: labels[index]!,
    anchor,
  });
  const xLabels = [createXLabel(0, 'start')];
  if (count > 2) xLabels.push(createXLabel(Math.floor(count / 2), 'middle'));
  if (count > 1) xLabels.push(createXLabel(count - 1, 'end'));

  const ranges = findConnectedRanges(count, gaps, plotWidth / count);
  const { curve, area, points } = createRangeCurves(ranges, getX, index => getY(values[index] ?? NaN), baseline);
  const averageY = clamp(getY(extremes.mean), plotTop, baseline);
  const averageText = `avg ${formatTenths(extremes.mean)}`;
  const averageTextSize = [(averageText.length * averageFontSize) / 2, averageFontSize + 2] as const;

  return {
    ...plot,
    markerFontSize,
    valueFontSize,
    averageFontSize,
    markers,
    curve,
    area,
    ticks,
    xLabels,
    average: { y: averageY, text: averageText, ...placeAverageLabel(averageY, averageTextSize, plot, points) },

    /** Returns the index of the sample nearest to a touch, or −1 if there are fewer than two samples. */
    findSampleIndex: (x: number) => (count < 2 ? -1 : Math.round(clamp((x - padLeft) / plotWidth, 0, 1) * (count - 1))),

    layoutProbeLabel(index: number): Label {
      const { fitsRight, ...label } = layoutLabel(Math.min(index, count - 1));
      // On a narrow phone, the label of a sample in the middle fits on neither side.
      const timeX = fitsRight ? label.x + 6 : Math.max(chipPad, label.x - 6 - label.labelWidth);
      return { ...label, timeX, valX: timeX + label.labelWidth - label.valueWidth };
    },

    /** Whether a touch hits the value of a marker, which is at `valX` or, while the times are hidden, at `valXOnly`. */
    isOnMarker(x: number, y: number): boolean {
      const isAtChips = y >= 0 && y <= 2 * valueFontSize + 8;
      if (!isAtChips) return false;
      return Object.values(markers).some(({ valX, valXOnly, valueWidth }) =>
        [valX, valXOnly].some(start => x >= start && x <= start + valueWidth),
      );
    },
  };
}
