/** Where everything of the line chart stands, worked out without drawing. The origin is at the top left. */
import { clamp } from '../../shell/clamp';
import { type Point, smoothCurve, visiblePoints } from './smoothCurve';
import { findExtremes, type Series } from './series';

/** What the caller can set. */
export interface LineSizes {
  /** Of all below the chips. */
  height: number;
  /** Of the times in chips; the values beside them are larger by four. */
  markerFontSize: number;
  averageFontSize: number;
}

export const chipPad = 4;
export const padLeft = 32;
const padRight = 12;
const textGap = 2;

const getValueFontSize = (markerFontSize: number) => markerFontSize + 4;
/** The band above the plot that holds the markers' chips. */
export const chipHeight = (markerFontSize: number) => getValueFontSize(markerFontSize) + 10;

/** A half goes up, and nothing is a negative zero. */
const roundToTenths = (value: number) => Math.round(value * 10) / 10 || 0;
const formatValue = (value: number) => (Number.isFinite(value) ? String(roundToTenths(value)) : '--');
const formatTenths = (value: number) => roundToTenths(value).toFixed(1);

/** A sample's texts beside its line, with the widths of the value and of both together. */
interface Label {
  x: number;
  time: string;
  value: string;
  valueWidth: number;
  labelWidth: number;
  timeX: number;
  valX: number;
}
export interface Marker extends Label {
  /** Where the value stands while the time is not shown. */
  valXOnly: number;
}

/** Where the curve has its room. */
interface Plot {
  plotTop: number;
  plotHeight: number;
  baseline: number;
  plotRight: number;
}

/** Where a text of this size stands on the average's line: at the right above it, or else where the curve leaves room. */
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
  const isFree = ({ x, top }: { x: number; top: number }) =>
    top >= plotTop &&
    top + height <= baseline &&
    points.every((to, index) => {
      const from = points[index - 1] ?? to;
      const isBeside = to.x < x || from.x > x + width;
      return isBeside || Math.max(from.y, to.y) < top || Math.min(from.y, to.y) > top + height;
    });
  return positions.find(isFree) ?? positions[0]!;
}

/** Where two chips begin that would hide each other: side by side, if there is room for that. */
function separateChips(chipStarts: [number, number], chipWidths: [number, number], right: number): [number, number] {
  const firstChipSpace = chipWidths[0] + 2 * chipPad + textGap;
  if (chipStarts[0] + firstChipSpace <= chipStarts[1] || firstChipSpace + chipWidths[1] > right - padLeft)
    return chipStarts;
  const start = Math.min(chipStarts[0], right - firstChipSpace - chipWidths[1]);
  return [start, start + firstChipSpace];
}

function separateMarkers(earlier: Marker, later: Marker, right: number): void {
  [earlier.valXOnly, later.valXOnly] = separateChips(
    [earlier.valXOnly, later.valXOnly],
    [earlier.valueWidth, later.valueWidth],
    right,
  );
  [earlier.timeX, later.timeX] = separateChips(
    [earlier.timeX, later.timeX],
    [earlier.labelWidth, later.labelWidth],
    right,
  );
  for (const marker of [earlier, later]) marker.valX = marker.timeX + marker.labelWidth - marker.valueWidth;
}

export type LineLayout = NonNullable<ReturnType<typeof lineLayout>>;

/** Nothing when there is nothing to draw. */
export function lineLayout({ labels, values }: Series, width: number, sizes: LineSizes) {
  const { height, markerFontSize, averageFontSize } = sizes;
  const count = labels.length;
  const extremes = findExtremes(values);
  if (!count || !extremes) return undefined;

  const flatMargin = extremes.min === extremes.max ? 1 : 0;
  const [min, max] = [extremes.min - flatMargin, extremes.max + flatMargin];
  const scaleMin = min - Math.max(0.1 * (max - min), 0.5);
  const scaleMax = max + Math.max(0.2 * (max - min), 1);
  const valueFontSize = getValueFontSize(markerFontSize);
  const plotTop = chipHeight(markerFontSize) + 6;
  const plotHeight = height - 24;
  const baseline = plotTop + plotHeight;
  const plotRight = width - padRight;
  const plot: Plot = { plotTop, plotHeight, baseline, plotRight };
  const plotW = plotRight - padLeft;
  const getX = (index: number) => padLeft + (count > 1 ? index / (count - 1) : 0.5) * plotW;
  const getY = (value: number) =>
    Number.isFinite(value) ? baseline - ((value - scaleMin) / (scaleMax - scaleMin)) * plotHeight : baseline;

  // Estimates: no platform measures a text before it is drawn.
  const timeWOf = (text: string) => text.length * markerFontSize * 0.55;
  const valWOf = (text: string) => text.length * valueFontSize * 0.62;

  function layoutLabel(index: number) {
    const [x, time, value] = [getX(index), labels[index] ?? '', formatValue(values[index] ?? NaN)];
    const valueWidth = valWOf(value);
    const labelWidth = timeWOf(time) + textGap + valueWidth;
    return { x, time, value, valueWidth, labelWidth, fitsRight: labelWidth <= plotRight - (x + 6) };
  }

  function layoutMarker(index: number): Marker {
    const { fitsRight, ...label } = layoutLabel(index);
    const { x, valueWidth, labelWidth } = label;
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
  const createXLabel = (index: number, anchor: 'start' | 'middle' | 'end') => ({
    x: getX(index),
    text: labels[index]!,
    anchor,
  });

  const points = visiblePoints(count, getX, index => getY(values[index] ?? NaN));
  const averageY = clamp(getY(extremes.mean), plotTop, baseline);
  const averageText = `avg ${formatTenths(extremes.mean)}`;

  return {
    ...plot,
    markerFontSize,
    valueFontSize,
    averageFontSize,
    markers,
    ...smoothCurve(points, baseline),
    ticks: [0, 1, 2, 3, 4]
      .map(k => scaleMin + ((scaleMax - scaleMin) * k) / 4)
      .map(tick => ({ y: getY(tick), text: formatTenths(tick) })),
    xLabels: [
      createXLabel(0, 'start'),
      ...(count > 2 ? [createXLabel(Math.floor(count / 2), 'middle')] : []),
      ...(count > 1 ? [createXLabel(count - 1, 'end')] : []),
    ],
    average: {
      y: averageY,
      text: averageText,
      ...placeAverageLabel(averageY, [(averageText.length * averageFontSize) / 2, averageFontSize + 2], plot, points),
    },

    /** The sample nearest to a finger; −1 where there are too few to choose from. */
    indexAt: (x: number) => (count < 2 ? -1 : Math.round(clamp((x - padLeft) / plotW, 0, 1) * (count - 1))),

    probe(index: number): Label {
      const { fitsRight, ...label } = layoutLabel(Math.min(index, count - 1));
      // On a narrow phone the label fits on neither side of the middle.
      const timeX = fitsRight ? label.x + 6 : Math.max(chipPad, label.x - 6 - label.labelWidth);
      return { ...label, timeX, valX: timeX + label.labelWidth - label.valueWidth };
    },

    /** Both places of a value count, whichever is shown. */
    isOnMarker: (x: number, y: number) =>
      y >= 0 &&
      y <= 2 * valueFontSize + 8 &&
      Object.values(markers).some(({ valX, valXOnly, valueWidth }) =>
        [valX, valXOnly].some(start => x >= start && x <= start + valueWidth),
      ),
  };
}
