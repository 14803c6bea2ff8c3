/** Converts raw pixels from a clock to a PNG file without compression. */
import type { Size } from '../../../platform/camera/photos';
import { joinBytes } from '../../../shell/bytes';

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1;
  return crc;
});

function crc32(bytes: Uint8Array): number {
  let crc = -1;
  for (const byte of bytes) crc = crcTable[(crc ^ byte) & 255]! ^ (crc >>> 8);
  return ~crc;
}

function adler32(bytes: Uint8Array): number {
  let [low, high] = [1, 0];
  for (const byte of bytes) {
    low = (low + byte) % 65_521;
    high = (high + low) % 65_521;
  }
  return high * 65_536 + low;
}

const toBigEndian = (word: number) => [24, 16, 8, 0].map(shift => (word >>> shift) & 255);

/** The limit for an uncompressed block in the zlib format, in bytes. */
const maxBlockLength = 65_535;

/** Wraps data in the zlib format without compressing it. */
function wrapInZlib(data: Uint8Array): Uint8Array {
  const blocks: ArrayLike<number>[] = [];
  for (let offset = 0; offset < data.length; offset += maxBlockLength) {
    const block = data.subarray(offset, offset + maxBlockLength);
    const isLast = offset + maxBlockLength >= data.length;
    const length = [block.length & 255, block.length >> 8];
    const invertedLength = length.map(byte => 255 - byte);
    blocks.push([Number(isLast), ...length, ...invertedLength], block);
  }
  return joinBytes([[0x78, 0x01], ...blocks, toBigEndian(adler32(data))]);
}

function pngChunk(type: string, data: ArrayLike<number>): Uint8Array {
  const typeAndData = joinBytes([Array.from(type, letter => letter.charCodeAt(0)), data]);
  return joinBytes([toBigEndian(data.length), typeAndData, toBigEndian(crc32(typeAndData))]);
}

/** Converts pixels of two bytes to a PNG file. If there are too few bytes, the remaining pixels are black. */
export function encodeRgb565ToPng(bytes: Uint8Array, { width, height }: Size): Uint8Array {
  const scanlines = new Uint8Array(height * (3 * width + 1));
  for (let pixel = 0; pixel < width * height && 2 * pixel + 1 < bytes.length; pixel++) {
    const value = bytes[2 * pixel]! * 256 + bytes[2 * pixel + 1]!;
    const red = value >> 11;
    const green = (value >> 5) & 63;
    const blue = value & 31;
    // In a PNG file, each line of pixels starts with one byte for its filter.
    const offset = 3 * pixel + Math.floor(pixel / width) + 1;
    // Scale the 5 or 6 bits of each color to 8.
    scanlines[offset] = red * 8 + (red >> 2);
    scanlines[offset + 1] = green * 4 + (green >> 4);
    scanlines[offset + 2] = blue * 8 + (blue >> 2);
  }
  const signature = [137, 80, 78, 71, 13, 10, 26, 10];
  const [bitsPerColor, rgbWithoutAlpha] = [8, 2];
  return joinBytes([
    signature,
    pngChunk('IHDR', [...toBigEndian(width), ...toBigEndian(height), bitsPerColor, rgbWithoutAlpha, 0, 0, 0]),
    pngChunk('IDAT', wrapInZlib(scanlines)),
    pngChunk('IEND', []),
  ]);
}
