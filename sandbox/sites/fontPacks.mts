/** The font packs that weather clocks can download from the manufacturer's website. */

/** The code, English name and Chinese name of each font pack. */
export const fontPacks = [
  ['alihei', 'Bold', '黑体'],
  ['ding', 'Slanted', '进步体'],
  ['puhui', 'Regular', '普惠体'],
  ['yuanti', 'Rounded', '圆体'],
] as const;
/** The available font sizes, in pixels. */
const sizes = new Set([16, 20, 24, 32, 40, 45, 60, 72, 80]);

/**
 * Creates a simulated font file. Returns `undefined` if the font doesn't exist. The file contains all byte values, so
 * that tests notice if the app handles the file as text and thereby damages it.
 */
export function createFontFile(pack: string | undefined, size: number) {
  if (!fontPacks.some(([code]) => code === pack) || !sizes.has(size)) return undefined;
  const glyphs = Array.from({ length: 2048 + 32 * size }, (_, i) => (i * 7 + size) % 256);
  return Buffer.concat([Buffer.from(`${pack} ${size}\n`), Buffer.from(glyphs)]);
}
