/*
 * Checks the arithmetic behind the charts with plain function calls, without rendering: the layout
 * of the line chart, the handles of the range slider, downsampling, gaps and positions on an arc.
 * The series are small and made by hand, so that expected coordinates can be recalculated. Unless
 * a test sets other sizes, the top of the plot is at y = 32 and its baseline at y = 158. The tests
 * share only constant helpers, so they can run in any order.
 */
import { describe, expect, test } from 'vitest';

import { arcFraction } from './gauges/arcFraction';
import { selectVisiblePoints } from './smoothCurve';
import { layoutLineChart, type LineSizes } from './lineLayout';
import { findNearestHandle, moveHandle, type RangeScale } from './rangeHandles';
import { type IndexRange, downsample, findConnectedRanges, sliceSeries } from './series';

/**
 * `index` is the first sample after the gap: `createGaps(3)` breaks the line between the samples 2
 * and 3.
 */
const createGaps = (...indexes: number[]) => indexes.map(index => ({ index, missingCount: 10 }));

/** The plot reaches from x = 32 to x = 332. */
const createLayout = (values: number[], sizes: Partial<LineSizes> = {}) =>
  layoutLineChart({ labels: values.map((_, at) => `t${at}`), values }, 344, {
    height: 150,
    markerFontSize: 12,
    averageFontSize: 13,
    ...sizes,
  })!;

describe('the line chart', () => {
  // The `!` in `createLayout` changes only the type, so `undefined` still arrives here.
  // `LineChart` then shows `--`.
  test('has no layout for a series without numbers', () => {
    expect([createLayout([]), createLayout([NaN, Infinity])]).toEqual([undefined, undefined]);
  });

  test('fits its axis, curve and labels to the samples', () => {
    const { ticks, curve, area, xLabels, average } = createLayout([10, 20, 10]);
    // The axis leaves room around the samples: 9 to 22 for values from 10 to 20, in four steps of
    // 3.25.
    expect(ticks.map(({ text }) => text)).toEqual(['9.0', '12.3', '15.5', '18.8', '22.0']);
    // The value 10 is 1/13 of the way up the axis: 158 - 126 / 13 = 148.31. The value 20 is 11/13
    // up, at 51.38.
    expect(curve).toMatch(
      /^M 32 148\.307\d+ C 57.00 132.15 132.00 51.38 182.00 51.38 C 232.00 51.38 307.00 132.15 332.00 148.31$/,
    );
    expect(area).toBe(`${curve} L 332.00 158.00 L 32.00 158.00 Z`);
    expect(xLabels.map(({ text, x, anchor }) => `${text} ${x} ${anchor}`)).toEqual([
      't0 32 start',
      't1 182 middle',
      't2 332 end',
    ]);
    expect(average.text).toBe('avg 13.3');
  });

  test.each([
    ['at the right above its line', [1, 9, 9, 1, 1], 'right', 'above'],
    ['below its line, if the last samples are just above it', [0, 0, 10, 10, 5.5, 5.5], 'right', 'below'],
    ['at the left, if the last samples cross the line', [9, 9, 9, 9, 9, 9, 0, 9, 0, 9, 0, 9, 0, 9], 'left', 'above'],
  ])('writes the average %s', (_, values, side, place) => {
    // 182 is the middle of the plot, (32 + 332) / 2. A smaller y is higher on the screen.
    const { x, y, top } = createLayout(values).average;
    expect([x > 182 ? 'right' : 'left', top < y ? 'above' : 'below']).toEqual([side, place]);
  });

  test('adapts the plot to the height, and the chips to the font size', () => {
    const { plotTop, baseline, markers, isOnMarker } = createLayout([1, 2], { height: 100, markerFontSize: 8 });
    expect([plotTop, baseline, markers.min.valueWidth]).toEqual([28, 104, expect.closeTo(7.44)]);
    // The area for taps on a marker shrinks with the font: it ends at y = 32 here, but at y = 40
    // with the default size.
    expect([isOnMarker(40, 32), isOnMarker(40, 33)]).toEqual([true, false]);
  });

  test('draws a single sample in the middle, and finds no sample for a touch', () => {
    const { curve, xLabels, findSampleIndex } = createLayout([5]);
    expect(curve).toBe(`M 182 ${158 - (1.5 / 3.5) * 126}`);
    // -1 means no sample, and `LineChart` draws its probe only from index 0 on.
    expect([xLabels.length, findSampleIndex(182)]).toEqual([1, -1]);
  });

  test('marks the first of several equal extremes, and draws a sample without a number on the baseline', () => {
    const { markers, average, curve, layoutProbeLabel } = createLayout([NaN, 9, 3, 9, 3]);
    // The sample without a number must not count in the average: 24 / 4 = 6.0, not 24 / 5 = 4.8.
    expect([markers.max.time, markers.min.time, average.text]).toEqual(['t1', 't2', 'avg 6.0']);
    expect([curve.slice(0, 9), layoutProbeLabel(0).value]).toEqual(['M 32 158 ', '--']);
  });

  // Halves are rounded up, also below zero, and zero never gets a minus sign. `toFixed` alone
  // would write -2.3 and -0.0. Only the average keeps a final `.0`.
  test.each([
    [21.04, '21', 'avg 21.0'],
    [2.25, '2.3', 'avg 2.3'],
    [-2.25, '-2.2', 'avg -2.2'],
    [-0.04, '0', 'avg 0.0'],
  ])('writes %d as %s', (value, chip, mean) => {
    const { markers, average } = createLayout([value]);
    expect([markers.max.value, average.text]).toEqual([chip, mean]);
  });

  test('writes labels near the right edge at the left of their line, and finds the sample or marker at a touch', () => {
    const { markers, layoutProbeLabel, findSampleIndex, isOnMarker } = createLayout([1, 2, 3]);
    expect(markers.min).toMatchObject({ timeX: expect.closeTo(38), valX: expect.closeTo(53.2), valXOnly: 38 });
    expect(markers.max).toMatchObject({ timeX: expect.closeTo(300.88), valXOnly: expect.closeTo(316.08) });
    // An index after the end gives the last sample. `LineChart` keeps its probe index when a
    // shorter series arrives during a touch.
    expect(layoutProbeLabel(7)).toMatchObject({ time: 't2', timeX: expect.closeTo(300.88) });
    // The samples are at 32, 182 and 332, so the nearest one changes at x = 107, halfway between
    // the first two.
    expect([0, 106, 107, 999].map(findSampleIndex)).toEqual([0, 0, 1, 2]);
    // A value can be tapped at both of its places: from x = 38 without its time, and from 53.2
    // with it. 50 lies between them.
    expect([isOnMarker(40, 40), isOnMarker(55, 5), isOnMarker(50, 5), isOnMarker(40, 41)]).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });

  test('places the chips of neighboring extremes side by side within the plot', () => {
    // The extremes are the last two of 101 samples, only 3 points apart, so their chips would
    // overlap if each were placed alone.
    const { max, min } = createLayout([...Array.from({ length: 99 }, () => 20), 30.5, 10.5]).markers;
    expect(min.valXOnly - max.valXOnly).toBeGreaterThan(max.valueWidth);
    expect(min.timeX - max.valX).toBeGreaterThan(max.valueWidth);
    expect(Math.max(min.valXOnly, min.valX) + min.valueWidth).toBeLessThanOrEqual(332.001);
  });

  test('interrupts the line at a gap, and draws a single sample between two gaps as a dot', () => {
    const values = [1, 2, 3, 4, 5, 6];
    const { curve } = layoutLineChart({ labels: values.map(String), values, gaps: createGaps(3, 4) }, 344, {
      height: 150,
      markerFontSize: 12,
      averageFontSize: 13,
    })!;
    const startsAndEnds = curve.split(' M ').map(part => [parseFloat(part.replace('M ', '')), part.split(' ').at(-2)]);
    expect(startsAndEnds).toEqual([
      [32, '152.00'],
      [211.25, '212.75'],
      [272, '332.00'],
    ]);
  });

  test('draws only the first, lowest, highest and last sample of each pixel column', () => {
    const values = [5, 6, 9, 1, 4, 5, 7];
    const points = selectVisiblePoints(
      7,
      at => at / 6,
      at => values[at]!,
    );
    // The first six samples share column 0, which drops 6 and 4. The last sample, at x = 1, starts
    // the next column.
    expect(points.map(({ y }) => y)).toEqual([5, 9, 1, 5, 7]);
  });
});

test.each<[string, before: IndexRange, scale: Partial<RangeScale>, touch: number, dragTo: number, after: IndexRange]>([
  ['moves the nearer handle', [0, 100], {}, 0.3, 0.345, [35, 100]],
  ['stops the left handle at the right one', [20, 60], {}, 0.2, 0.9, [60, 60]],
  ['stops the right handle at the left one', [20, 60], {}, 0.7, 0, [20, 20]],
  ['moves the right handle if both are under the finger', [50, 50], {}, 0.5, 0.8, [50, 80]],
  ['moves the left handle if both are to the right of the finger', [50, 50], {}, 0.49, 0.1, [10, 50]],
  ['keeps the range of a single sample', [0, 0], { max: 0 }, 0.9, 1, [0, 0]],
  ['starts at its minimum', [10, 20], { min: 10, max: 20 }, 0.1, 0.42, [14, 20]],
  ['counts steps from its minimum, and ends at its maximum', [10, 13], { min: 10, max: 20, step: 4 }, 0.9, 1, [10, 20]],
  ['selects whole numbers if there is no step', [0, 10], { max: 10, step: 0 }, 0, 0.26, [3, 10]],
])('the range slider %s', (_, before, scaleOptions, touch, dragTo, after) => {
  const scale = { min: 0, max: 100, step: 1, ...scaleOptions };
  // Same order as in a real touch: the start selects the handle, and later moves keep it.
  expect(moveHandle(findNearestHandle(touch, before, scale), dragTo, before, scale)).toEqual(after);
});

test('a downsampled series keeps its first and last sample, the extremes of each column, and their colors', () => {
  const values = [5, 9, 1, 5, 2, 3, 3, 8, 7, 6, 0, 6];
  const pieces = [
    { lte: 1, color: 'green' },
    { gt: 1, lte: 4, color: 'red' },
    { gt: 4, lte: 6, color: 'green' },
    { gt: 6, lte: 8, color: 'red' },
  ];
  // Each column has four samples. The second green piece loses all its samples (5 and 6), so the
  // red pieces around it become one. The new bounds count the kept samples.
  expect(downsample({ labels: values.map((_, at) => String(at)), values, pieces }, 3)).toEqual({
    labels: ['0', '1', '2', '4', '7', '8', '10', '11'],
    values: [5, 9, 1, 2, 8, 7, 0, 6],
    pieces: [
      { gt: -1, lte: 1, color: 'green' },
      { gt: 1, lte: 5, color: 'red' },
    ],
  });
});

test.each([
  ['has a break between samples that are wide apart', 20, [0, 9, 10, 99]],
  ['has a wider break if the samples are close together', 0.5, [0, 5, 14, 99]],
  ['has no break if the gap would be too narrow to see', 0.1, [0, 99]],
])('at a gap of ten samples, the line %s', (_, spacing, expectedEdges) => {
  // The edges are pairs of first and last sample, both included. At a spacing of 0.5, four samples
  // on each side give way, for a break of 9 * 0.5 = 4.5 points.
  expect(findConnectedRanges(100, createGaps(10), spacing).flat()).toEqual(expectedEdges);
});

test('gaps stay between the same samples in a selection and in a downsampled series', () => {
  const values = Array.from({ length: 100 }, (_, index) => index);
  const series = { labels: values.map(String), values, gaps: createGaps(10, 50) };
  const selection = sliceSeries(series, [10, 60]);
  // The gap at 10 is dropped, because the selection has no sample before it.
  expect(selection.gaps!.map(({ index }) => selection.labels[index])).toEqual(['50']);
  const downsampled = downsample(series, 10);
  expect(downsampled.gaps!.map(({ index }) => downsampled.labels[index])).toEqual(['10', '50']);
});

test.each([
  [9.5, 9, 10, 0.5],
  [15, 20, 30, 0],
  [35, 20, 30, 1],
  [25, 30, 20, 0],
  [25, 0, 0, 0],
  [25, NaN, 30, 0],
  [NaN, 20, 30, 0],
])('on an arc, the value %d between %d and %d has the position %d', (value, low, high, share) => {
  // `toBe` also tells 0 from NaN, so equal or unknown bounds must give a real 0.
  expect(arcFraction(value, low, high)).toBe(share);
});
