/*
 * Runs the color functions on tables of inputs and compares the results exactly, without a
 * tolerance. The functions keep no state, so the order of the tables doesn't matter.
 */
import { expect, test } from 'vitest';

import { hex2Hsv, hsv2Hex, colorAtWheelPoint, snapToCenterOrRim, replaceColorPart } from './colors';

// Channels are cut off, not rounded: half of 255 is 127.5 and gives 7f. A hue of -60 wraps to 300,
// and a value of 200 wraps to 0, hence black.
test.each([
  [0, 0, 0, '#000000'],
  [120, 100, 100, '#00ff00'],
  [240, 100, 100, '#0000ff'],
  [-60, 100, 100, '#ff00ff'],
  [720, 100, 100, '#ff0000'],
  [359, 100, 100, '#ff0004'],
  [30, 50, 50, '#7f5f3f'],
  [90, 100, 100, '#7fff00'],
  [200, 100, 100, '#00a9ff'],
  [0, 150, 100, '#ff7f7f'],
  [0, 100, 200, '#000000'],
])('HSV %i, %i, %i is the color %s', (h, s, v, text) => expect(hsv2Hex({ h, s, v })).toBe(text));

// The hue of #ff0001 is 359.76, which rounds to 360 and isn't wrapped to 0. Grays have no chroma
// to divide by, so their hue is 0.
test.each([
  ['ff00ff', { h: 300, s: 100, v: 100 }],
  ['#FF8000', { h: 30, s: 100, v: 100 }],
  ['#00ff00', { h: 120, s: 100, v: 100 }],
  ['#7f7f7f', { h: 0, s: 0, v: 50 }],
  ['#123456', { h: 210, s: 79, v: 34 }],
  ['#000000', { h: 0, s: 0, v: 0 }],
  ['#ff0001', { h: 360, s: 100, v: 100 }],
  ['#F80', { h: 32, s: 100, v: 100 }],
  ['#12345', undefined],
])('the text %s is converted to the color %j', (text, color) => expect(hex2Hsv(text)).toEqual(color));

// The center is at 100, 100 and the radius is 100. Since y grows downward, the top has hue 90. The
// point 10, 10 is about 127 from the center, so it is outside.
test.each([
  [150, 100, { h: 0, s: 50 }],
  [100, 0, { h: 90, s: 100 }],
  [100, 200, { h: -90, s: 100 }],
  [0, 100, { h: -180, s: 100 }],
  [10, 10, undefined],
])('at %i, %i the color wheel has the color %j', (x, y, color) =>
  expect(colorAtWheelPoint({ x, y }, 200)).toEqual(color),
);

test.each([
  [10, { h: 0, s: 0, v: 60 }],
  [11, { h: 80, s: 11, v: 60 }],
  [95, { h: 80, s: 100, v: 60 }],
])('a finger that is lifted at %i percent of the way from the center to the rim selects %j', (s, color) =>
  expect(snapToCenterOrRim({ h: 80, s, v: 60 })).toEqual(color),
);

/**
 * No number occurs twice, so a result shows which color each part came from.
 */
const [oldColor, newColor] = [
  { h: 10, s: 20, v: 30 },
  { h: 40, s: 50, v: 60 },
];
test.each([
  [undefined, undefined, newColor],
  ['hs', undefined, { h: 40, s: 50, v: 30 }],
  ['hs', true, { h: 40, s: 100, v: 30 }],
  ['v', undefined, { h: 10, s: 20, v: 60 }],
  ['v', false, { h: 10, s: 20, v: 0 }],
] as const)('with part %s and full %s, a color is replaced by %j', (part, full, color) =>
  expect(replaceColorPart(oldColor, newColor, part, full)).toEqual(color),
);
