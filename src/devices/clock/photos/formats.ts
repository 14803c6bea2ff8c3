/** Converts photos to the formats that clocks accept, and photos from a clock to formats that the phone can show. */
import { decode, encode } from 'jpeg-js';

import { toBase64 } from '../../../platform/base64';
import type { Size } from '../../../platform/camera/photos';
import { encodeRgb565ToPng } from './png';

/** Red, green, blue and alpha of each pixel, row by row. */
export interface Pixels extends Size {
  data: Uint8Array;
}

/** Resizes an image with nearest-neighbor sampling. Doesn't keep its aspect ratio. */
export function resizeNearest(source: Pixels, { width, height }: Size): Pixels {
  const isEmpty = !width || !height;
  const isSameSize = width === source.width && height === source.height;
  if (isEmpty || isSameSize) return source;
  const data = new Uint8Array(4 * width * height).fill(255);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const sourceX = Math.floor((x * source.width) / width);
      const sourceY = Math.floor((y * source.height) / height);
      const sourceOffset = 4 * (sourceY * source.width + sourceX);
      const offset = 4 * (y * width + x);
      // Copy red, green and blue. The fourth byte, alpha, stays 255.
      for (let channel = 0; channel < 3; channel++) data[offset + channel] = source.data[sourceOffset + channel]!;
    }
  return { width, height, data };
}

/**
 * Encodes an image in the clock's raw format: a header of four bytes, then the pixels in RGB565. The header has the
 * height in bits 21 to 31, the width in bits 10 to 20, and always the value 4 below. It is little-endian, but the
 * pixels are big-endian.
 */
export function encodeBin({ width, height, data }: Pixels): Uint8Array {
  const headerLength = 4;
  const file = new DataView(new ArrayBuffer(headerLength + 2 * width * height));
  const header = (height % 2048) * 2 ** 21 + (width % 2048) * 2 ** 10 + 4;
  const isLittleEndian = true;
  file.setUint32(0, header, isLittleEndian);
  for (let pixel = 0; pixel < width * height; pixel++) {
    const offset = 4 * pixel;
    const red = data[offset]! >> 3;
    const green = data[offset + 1]! >> 2;
    const blue = data[offset + 2]! >> 3;
    file.setUint16(headerLength + 2 * pixel, (red << 11) | (green << 5) | blue);
  }
  return new Uint8Array(file.buffer);
}

const decodeAndResize = (jpeg: Uint8Array, size: Size) =>
  resizeNearest(decode(jpeg, { useTArray: true, maxResolutionInMP: 20 }), size);

/** Converts a JPEG file to the clock's raw format. */
export const convertJpgToBin = (jpeg: Uint8Array, size: Size): Uint8Array => encodeBin(decodeAndResize(jpeg, size));

export function resizeJpg(jpeg: Uint8Array, size: Size, quality = 0.9): Uint8Array {
  const pixels = decodeAndResize(jpeg, size);
  // The encoder returns its result with Node's `Buffer.from`, which doesn't exist on phones. Define a replacement, but
  // only while encoding, because other libraries check whether `Buffer` exists.
  const needsBuffer = !('Buffer' in globalThis);
  if (needsBuffer) Reflect.set(globalThis, 'Buffer', { from: Uint8Array.from.bind(Uint8Array) });
  try {
    return encode(pixels, Math.round(quality * 100)).data;
  } finally {
    if (needsBuffer) Reflect.deleteProperty(globalThis, 'Buffer');
  }
}

const isJpeg = (bytes: Uint8Array) => bytes[0] === 0xff && bytes[1] === 0xd8;

/**
 * Returns a data URI for a photo from the clock. The clock's own URL for a slot always stays the same, so an image
 * cache could show an older photo.
 */
export function toDataUri(photo: Uint8Array, size: Size): string {
  if (isJpeg(photo)) return `data:image/jpeg;base64,${toBase64(photo)}`;
  return `data:image/png;base64,${toBase64(encodeRgb565ToPng(photo, size))}`;
}

/** Reads the size and the bits per color from a JPEG file. Returns zeros if the file has no frame header. */
export function getJpegInfo(bytes: Uint8Array): Size & { bitDepth: number } {
  const readWord = (offset: number) => bytes[offset]! * 256 + bytes[offset + 1]!;
  const unknownInfo = { width: 0, height: 0, bitDepth: 0 };
  if (!isJpeg(bytes)) return unknownInfo;
  let offset = 2;
  while (offset < bytes.length - 10 && bytes[offset] === 0xff) {
    const marker = bytes[offset + 1]!;
    const isFrameHeader = marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrameHeader)
      return { width: readWord(offset + 7), height: readWord(offset + 5), bitDepth: bytes[offset + 4]! };
    const isStartOfPixels = marker === 0xda;
    if (isStartOfPixels) break;
    // These markers stand alone. After all others, there is a segment that starts with its length.
    const isStandalone = marker === 1 || (marker >= 0xd0 && marker <= 0xd9);
    const segmentLength = isStandalone ? 0 : readWord(offset + 2);
    // The length includes its own two bytes, so a lower one is an error.
    if (!isStandalone && segmentLength < 2) break;
    offset += 2 + segmentLength;
  }
  return unknownInfo;
}
