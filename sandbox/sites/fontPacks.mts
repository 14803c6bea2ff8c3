/** The font packs of the maker's site: code, name in English and in Chinese, and files of a few kB. */

export const packs = [
  ['alihei', 'Bold', '黑体'],
  ['ding', 'Slanted', '进步体'],
  ['puhui', 'Regular', '普惠体'],
  ['yuanti', 'Rounded', '圆体'],
] as const;
const sizes = new Set([16, 20, 24, 32, 40, 45, 60, 72, 80]);

/** It begins with its own name, and holds every value of a byte: a transfer that takes it for a text spoils it. */
export function fontFile(pack: string | undefined, size: number) {
  if (!packs.some(([code]) => code === pack) || !sizes.has(size)) return undefined;
  const glyphs = Array.from({ length: 2048 + 32 * size }, (_, i) => (i * 7 + size) % 256);
  return Buffer.concat([Buffer.from(`${pack} ${size}\n`), Buffer.from(glyphs)]);
}
