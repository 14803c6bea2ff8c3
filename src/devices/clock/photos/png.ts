/** Writes a clock's raw pixels as a PNG file without compression. */
import type { Size } from '../../../platform/camera/photos';
import { joinedBytes } from '../../../shell/bytes';

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1;
  return crc;
});
const crc32 = (bytes: Uint8Array) => ~bytes.reduce((crc, byte) => crcTable[(crc ^ byte) & 255]! ^ (crc >>> 8), -1);

function adler32(bytes: Uint8Array): number {
  let [low, high] = [1, 0];
  for (const byte of bytes) {
    low = (low + byte) % 65_521;
    high = (high + low) % 65_521;
  }
  return high * 65_536 + low;
}

const bigEndian = (word: number) => [24, 16, 8, 0].map(shift => (word >>> shift) & 255);

const longestBlock = 65_535;

function zlibStored(data: Uint8Array): Uint8Array {
  const blocks: ArrayLike<number>[] = [];
  for (let at = 0; at < data.length; at += longestBlock) {
    const piece = data.subarray(at, at + longestBlock);
    const length = [piece.length & 255, piece.length >> 8];
    blocks.push([Number(at + longestBlock >= data.length), ...length, ...length.map(byte => 255 - byte)], piece);
  }
  return joinedBytes([[0x78, 0x01], ...blocks, bigEndian(adler32(data))]);
}

function pngChunk(type: string, data: ArrayLike<number>): Uint8Array {
  const checked = joinedBytes([Array.from(type, letter => letter.charCodeAt(0)), data]);
  return joinedBytes([bigEndian(data.length), checked, bigEndian(crc32(checked))]);
}

/** Pixels for which there are no bytes stay black. */
export function encodeRgb565ToPng(bytes: Uint8Array, { width, height }: Size): Uint8Array {
  const scanlines = new Uint8Array(height * (3 * width + 1));
  for (let pixel = 0; pixel < width * height && 2 * pixel + 1 < bytes.length; pixel++) {
    const value = bytes[2 * pixel]! * 256 + bytes[2 * pixel + 1]!;
    const [red, green, blue] = [value >> 11, (value >> 5) & 63, value & 31];
    // Each line begins with the byte that names its filter.
    const at = 3 * pixel + Math.floor(pixel / width) + 1;
    scanlines[at] = red * 8 + (red >> 2);
    scanlines[at + 1] = green * 4 + (green >> 4);
    scanlines[at + 2] = blue * 8 + (blue >> 2);
  }
  return joinedBytes([
    [137, 80, 78, 71, 13, 10, 26, 10],
    pngChunk('IHDR', [...bigEndian(width), ...bigEndian(height), 8, 2, 0, 0, 0]),
    pngChunk('IDAT', zlibStored(scanlines)),
    pngChunk('IEND', []),
  ]);
}
