/** Where everything of the line chart stands, worked out without drawing. The origin is at the top left. */
import { clamp } from '../../shell/clamp';
import { type Point, smoothCurve, visiblePoints } from './curve';
import { extremesOf, type Series } from './series';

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
const gap = 2;

const valueFontOf = (markerFontSize: number) => markerFontSize + 4;
/** The band above the plot that holds the markers' chips. */
export const chipHeight = (markerFontSize: number) => valueFontOf(markerFontSize) + 10;

/** A half goes up, and nothing is a negative zero. */
const tenths = (value: number) => Math.round(value * 10) / 10 || 0;
const shortText = (value: number) => (Number.isFinite(value) ? String(tenths(value)) : '--');
const fullText = (value: number) => tenths(value).toFixed(1);

/** A sample's texts beside its line, with the widths of the value and of both together. */
interface Label {
  x: number;
  time: string;
  value: string;
  valueW: number;
  wholeW: number;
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
function besideLine(
  y: number,
  [width, height]: readonly [number, number],
  { plotTop, baseline, plotRight: right }: Plot,
  points: readonly Point[],
): { x: number; top: number } {
  const above = y - height - 2;
  const places = [right - width, padLeft + 4, (padLeft + right - width) / 2].flatMap(x => [
    { x, top: above },
    { x, top: y + 2 },
  ]);
  const isFree = ({ x, top }: { x: number; top: number }) =>
    top >= plotTop &&
    top + height <= baseline &&
    points.every((to, at) => {
      const from = points[at - 1] ?? to;
      const misses = to.x < x || from.x > x + width;
      return misses || Math.max(from.y, to.y) < top || Math.min(from.y, to.y) > top + height;
    });
  return places.find(isFree) ?? places[0]!;
}

/** Where two chips begin that would hide each other: side by side, if there is room for that. */
function apart(starts: [number, number], widths: [number, number], right: number): [number, number] {
  const first = widths[0] + 2 * chipPad + gap;
  if (starts[0] + first <= starts[1] || first + widths[1] > right - padLeft) return starts;
  const start = Math.min(starts[0], right - first - widths[1]);
  return [start, start + first];
}

function partChips(earlier: Marker, later: Marker, right: number): void {
  [earlier.valXOnly, later.valXOnly] = apart([earlier.valXOnly, later.valXOnly], [earlier.valueW, later.valueW], right);
  [earlier.timeX, later.timeX] = apart([earlier.timeX, later.timeX], [earlier.wholeW, later.wholeW], right);
  for (const marker of [earlier, later]) marker.valX = marker.timeX + marker.wholeW - marker.valueW;
}

export type LineLayout = NonNullable<ReturnType<typeof lineLayout>>;

/** Nothing when there is nothing to draw. */
export function lineLayout({ labels, values }: Series, width: number, sizes: LineSizes) {
  const { height, markerFontSize, averageFontSize } = sizes;
  const count = labels.length;
  const extremes = extremesOf(values);
  if (!count || !extremes) return undefined;

  const flat = extremes.least === extremes.most ? 1 : 0;
  const [min, max] = [extremes.least - flat, extremes.most + flat];
  const lower = min - Math.max(0.1 * (max - min), 0.5);
  const upper = max + Math.max(0.2 * (max - min), 1);
  const valueFont = valueFontOf(markerFontSize);
  const plotTop = chipHeight(markerFontSize) + 6;
  const plotHeight = height - 24;
  const baseline = plotTop + plotHeight;
  const plotRight = width - padRight;
  const plot: Plot = { plotTop, plotHeight, baseline, plotRight };
  const plotW = plotRight - padLeft;
  const xOf = (at: number) => padLeft + (count > 1 ? at / (count - 1) : 0.5) * plotW;
  const yOf = (value: number) =>
    Number.isFinite(value) ? baseline - ((value - lower) / (upper - lower)) * plotHeight : baseline;

  // Estimates: no platform measures a text before it is drawn.
  const timeWOf = (text: string) => text.length * markerFontSize * 0.55;
  const valWOf = (text: string) => text.length * valueFont * 0.62;

  function texts(at: number) {
    const [x, time, value] = [xOf(at), labels[at] ?? '', shortText(values[at] ?? NaN)];
    const valueW = valWOf(value);
    const wholeW = timeWOf(time) + gap + valueW;
    return { x, time, value, valueW, wholeW, fitsRight: wholeW <= plotRight - (x + 6) };
  }

  function markerLayout(at: number): Marker {
    const { fitsRight, ...label } = texts(at);
    const { x, valueW, wholeW } = label;
    const beside = fitsRight ? x + 6 : x - 6 - valueW;
    const valX = fitsRight
      ? clamp(beside, padLeft, plotRight - wholeW) + wholeW - valueW
      : clamp(beside, padLeft + wholeW, plotRight - valueW);
    return { ...label, valX, timeX: valX + valueW - wholeW, valXOnly: clamp(beside, padLeft, plotRight - valueW) };
  }

  const markers = { max: markerLayout(extremes.mostAt), min: markerLayout(extremes.leastAt) };
  if (extremes.mostAt < extremes.leastAt) partChips(markers.max, markers.min, plotRight);
  if (extremes.leastAt < extremes.mostAt) partChips(markers.min, markers.max, plotRight);
  const xLabel = (at: number, anchor: 'start' | 'middle' | 'end') => ({ x: xOf(at), text: labels[at]!, anchor });

  const points = visiblePoints(count, xOf, at => yOf(values[at] ?? NaN));
  const averageY = clamp(yOf(extremes.mean), plotTop, baseline);
  const averageText = `avg ${fullText(extremes.mean)}`;

  return {
    ...plot,
    markerFontSize,
    valueFont,
    averageFontSize,
    markers,
    ...smoothCurve(points, baseline),
    ticks: [0, 1, 2, 3, 4]
      .map(k => lower + ((upper - lower) * k) / 4)
      .map(tick => ({ y: yOf(tick), text: fullText(tick) })),
    xLabels: [
      xLabel(0, 'start'),
      ...(count > 2 ? [xLabel(Math.floor(count / 2), 'middle')] : []),
      ...(count > 1 ? [xLabel(count - 1, 'end')] : []),
    ],
    average: {
      y: averageY,
      text: averageText,
      ...besideLine(averageY, [(averageText.length * averageFontSize) / 2, averageFontSize + 2], plot, points),
    },

    /** The sample nearest to a finger; −1 where there are too few to choose from. */
    indexAt: (x: number) => (count < 2 ? -1 : Math.round(clamp((x - padLeft) / plotW, 0, 1) * (count - 1))),

    probe(at: number): Label {
      const { fitsRight, ...label } = texts(Math.min(at, count - 1));
      // On a narrow phone the label fits on neither side of the middle.
      const timeX = fitsRight ? label.x + 6 : Math.max(chipPad, label.x - 6 - label.wholeW);
      return { ...label, timeX, valX: timeX + label.wholeW - label.valueW };
    },

    /** Both places of a value count, whichever is shown. */
    isOnMarker: (x: number, y: number) =>
      y >= 0 &&
      y <= 2 * valueFont + 8 &&
      Object.values(markers).some(({ valX, valXOnly, valueW }) =>
        [valX, valXOnly].some(start => x >= start && x <= start + valueW),
      ),
  };
}
