/** The font packs that weather clocks can download from the manufacturer's website. */

export const fontPacks = [
  { code: 'alihei', names: { en: 'Bold', zh: '黑体' } },
  { code: 'ding', names: { en: 'Slanted', zh: '进步体' } },
  { code: 'puhui', names: { en: 'Regular', zh: '普惠体' } },
  { code: 'yuanti', names: { en: 'Rounded', zh: '圆体' } },
];
/** The available font sizes, in pixels. */
const sizes = new Set([16, 20, 24, 32, 40, 45, 60, 72, 80]);

/**
 * Creates a simulated font file. Returns `undefined` if the font doesn't exist. The file contains all byte values, so
 * that tests notice if the app handles the file as text and thereby damages it.
 */
export function createFontFile(pack: string | undefined, size: number) {
  const hasPack = fontPacks.some(({ code }) => code === pack);
  if (!hasPack || !sizes.has(size)) return undefined;
  const glyphs = Array.from({ length: 2048 + 32 * size }, (_, i) => (i * 7 + size) % 256);
  return Buffer.concat([Buffer.from(`${pack} ${size}\n`), Buffer.from(glyphs)]);
}
