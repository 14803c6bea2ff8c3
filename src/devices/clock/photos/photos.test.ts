import { inflateSync } from 'node:zlib';

import { encode } from 'jpeg-js';
import { expect, test } from 'vitest';

import { encodeBin, convertJpgToBin, toDataUri, getJpegInfo, resizeJpg, resizeNearest } from './formats';
import { Framing } from './Framing';
import { encodeRgb565ToPng } from './png';

const size = (width: number, height: number) => ({ width, height });
const toHex = (bytes: Uint8Array) => Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');
const createPixels = (width: number, height: number, ...color: number[]) => ({
  ...size(width, height),
  data: Uint8Array.from({ length: 4 * width * height }, (_, index) => color[index % 4] ?? 255),
});

test.each([
  [240, 240, [255, 0, 0], '04c0031ef800'],
  [320, 240, [0, 255, 0], '0400051e07e0'],
  [240, 320, [128, 128, 128], '04c003288410'],
  [1, 2047, [7, 3, 255], '0404e0ff001f'],
])('the raw format of %i × %i pixels in %j starts with %s', (width, height, color, start) => {
  const file = encodeBin(createPixels(width, height, ...color));
  expect([toHex(file.subarray(0, 6)), file.length]).toEqual([start, 4 + 2 * width * height]);
});

test.each([
  [2, [0, 1]],
  [6, [0, 0, 1, 1, 2, 2]],
])('resizing three columns to %i gives %j', (width, columns) => {
  const source = { ...size(3, 1), data: Uint8Array.from([0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0]) };
  expect([...resizeNearest(source, size(width, 1)).data]).toEqual(columns.flatMap(red => [red, 0, 0, 255]));
});

test('converts a JPEG file to the size of the slot in both formats, and rejects other files', () => {
  const jpeg = encode(createPixels(16, 8, 255, 255, 255), 90).data;
  expect(toHex(convertJpgToBin(jpeg, size(2, 1)))).toBe('04082000ffffffff');
  expect(getJpegInfo(resizeJpg(jpeg, size(32, 24)))).toEqual({ ...size(32, 24), bitDepth: 8 });
  expect(toDataUri(jpeg, size(1, 1))).toMatch(/^data:image\/jpeg;base64,\/9j\//);
  expect(() => convertJpgToBin(new Uint8Array(20), size(1, 1))).toThrow(/SOI/);
});

test('encodes a single pixel as a complete PNG file', () => {
  const header = '89504e470d0a1a0a0000000d4948445200000001000000010802000000907753de';
  const pixels = '0000000f494441547801010400fbff00ff0000030101008d1de582';
  expect(toHex(encodeRgb565ToPng(Uint8Array.of(0xf8, 0), size(1, 1)))).toBe(
    `${header}${pixels}0000000049454e44ae426082`,
  );
});

test('splits a large PNG file into blocks, and fills missing pixels with black', () => {
  const png = encodeRgb565ToPng(Uint8Array.of(0x84, 0x10, 0xff), size(240, 320));
  const lines = inflateSync(png.subarray(41, -16));
  expect([png.length, lines.length, ...lines.subarray(0, 7)]).toEqual([230_803, 230_720, 0, 132, 130, 132, 0, 0, 0]);
});

function createFraming(stage = size(390, 700), output = size(240, 240)) {
  const framing = new Framing(size(4000, 3000), output);
  framing.setStageSize(stage);
  return framing;
}

test('the crop frame keeps a margin to the edges of the stage', () => {
  expect(createFraming(size(360, 500), size(320, 480)).frameSize).toEqual(size(301, 452));
});

/** Each touch lists the x positions of the fingers. */
test.each<[string, number[][], number[]]>([
  ['unchanged', [], [500, 0, 3000, 3000]],
  ['moved far right', [[0], [300]], [0, 0, 3000, 3000]],
  ['moved far left', [[300], [0]], [1000, 0, 3000, 3000]],
  [
    'zoomed',
    [
      [0, 50],
      [0, 100],
    ],
    [1250, 750, 1500, 1500],
  ],
  [
    'zoomed too far',
    [
      [0, 50],
      [0, 900],
    ],
    [1500, 1000, 1000, 1000],
  ],
  ['zoomed, then moved by the finger that stays', [[0, 50], [0, 100], [100], [116]], [1150, 750, 1500, 1500]],
  ['zoomed out at an edge', [[0, 50], [0, 100], [0], [900], [0, 100], [0, 10]], [0, 0, 3000, 3000]],
])('calculates the cropped area of a photo that is %s', (_, touches, area) => {
  const framing = createFraming();
  for (const fingers of touches) framing.handleTouches(fingers.map(x => ({ x, y: 0 })));
  framing.endGesture();
  framing.setStageSize(size(390, 700));
  expect(Object.values(framing.framedArea)).toEqual(area);
  framing.setStageSize(size(390, 600));
  expect(Object.values(framing.framedArea)).toEqual([500, 0, 3000, 3000]);
});
