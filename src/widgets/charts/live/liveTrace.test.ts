/*
 * Checks how a trace grows sample by sample, and how its values and times become positions in a
 * chart. Samples are folded into `emptyTrace` with `pushData`, and the result goes to
 * `getScaleFunctions`, whose functions are then compared with numbers worked out for a plot 300
 * points wide. Subtracting the left padding makes the expected x positions count from the edge of
 * the plot.
 */
import { expect, test } from 'vitest';

import { emptyTrace, getScaleFunctions, pushData } from './liveTrace';

const createTrace = (...samples: [voltage: number, current: number, timestamp?: number][]) =>
  samples.reduce(
    (trace, [voltage, current, timestamp], n) =>
      pushData(trace, { voltage, current, timestamp: timestamp ?? n * 1000 }),
    emptyTrace,
  );
const padding = { left: 46, right: 44, top: 10, bottom: 24 };
/** Results in a plot that is 300 wide. */
const width = 300 + padding.left + padding.right;
/**
 * More than the default limit of 20 samples, so the earlier 5 V sample is dropped while its bounds
 * must remain.
 */
const steadySamples = Array.from({ length: 25 }, (): [number, number] => [12, 1]);

// prettier-ignore
test.each<[[number, number][], number[]]>([
  [[], [0, 1, 0, 1]],
  [[[12, 1]], [0, 1, 0, 1]],
  [[[0, 0], [0, 0]], [0, 1, 0, 1]],
  [[[12, 1], [12, 1]], [11.5, 14.4, 0.5, 1.2]],
  [[[12, 1], [12, 1], [5, 2]], [3.6, 14.4, 0.5, 2.4]],
  [[[12, 1], [5, 2], ...steadySamples], [3.6, 14.4, 0.5, 2.4]],
])('the value axes only widen, and stay wide when old samples are dropped: case %#', (samples, expectedBounds) => {
  const trace = createTrace(...samples);
  const { valueAt } = getScaleFunctions(trace, width, padding)!;
  // The fractions 0 and 1 give the ends of an axis. For 12, 12 and 5 V the margin is 7 * 0.2 =
  // 1.4, so the bottom is 3.6, while the top is 12 + 2.4 = 14.4.
  expect([valueAt('voltage', 0), valueAt('voltage', 1), valueAt('current', 0), valueAt('current', 1)]).toEqual(expectedBounds);
  expect(trace.dataList).toHaveLength(Math.min(samples.length, 20));
});

test('the number of samples and the space around their values can be set', () => {
  const trace = [12, 12, 5].reduce(
    (previousTrace, voltage, timestamp) =>
      pushData(previousTrace, { voltage, current: 1, timestamp }, { maxDataCount: 2, voltagePaddingRatio: 0.05 }),
    emptyTrace,
  );
  expect([trace.dataList.length, trace.bounds?.voltage]).toEqual([2, [4.5, 14.4]]);
});

test('places samples according to their time, and finds the one nearest to a touch', () => {
  const { buildLinePath, findNearestSample } = getScaleFunctions(
    createTrace([1, 1, 0], [2, 1, 1000], [3, 1, 3000]),
    width,
    padding,
  )!;
  // Coordinates alternate between x and y in the path, so the matches with an even index are the x
  // positions.
  const findXs = (path: string) =>
    path.match(/[\d.]+/g)!.flatMap((number, n) => (n % 2 ? [] : Number(number) - padding.left));
  expect(findXs(buildLinePath('voltage', true))).toEqual([0, 50, 50, 100, 200, 200, 300]);
  // A touch at 50 is equally far from the first two samples, and the earlier one wins. Touches
  // outside the plot are clamped to its edges; at 300 the tooltip no longer fits on the right, so
  // it starts at 300 - 120 = 180.
  const probedSamples = [-99, 50, 51, 999].map(x => findNearestSample(padding.left + x)!);
  expect(probedSamples.map(({ sample, tooltipLeft }) => `${sample.voltage} ${tooltipLeft - padding.left}`).join()).toBe(
    '1 12,1 62,2 63,3 180',
  );

  // With equal timestamps the duration counts as 1 instead of 0, which avoids a division by zero
  // and puts both samples at the left edge.
  expect(
    findXs(getScaleFunctions(createTrace([1, 1, 5], [2, 1, 5]), width, padding)!.buildLinePath('current', true)),
  ).toEqual([0, 0, 0, 0]);
  expect(getScaleFunctions(emptyTrace, 60, padding)).toBeUndefined();
});
