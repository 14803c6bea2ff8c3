import { expect, test } from 'vitest';

import { palettes } from './palettes';
import { band, bandShade, colors, inks, tones } from './theme';

const parts = (color: string) => (color.match(/\w\w/g) ?? []).map(part => parseInt(part, 16));
const light = (color: string) => {
  const [r = 0, g = 0, b = 0] = parts(color)
    .map(part => part / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
};
const contrast = (one: string, other: string) => {
  const [darker = 0, lighter = 0] = [light(one), light(other)].toSorted((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
};

/** What is seen of a ground below the band's shade. */
const shaded = (ground: string) => {
  const [r = 0, g = 0, b = 0, share = 0] = (bandShade.match(/[\d.]+/g) ?? []).map(Number);
  const seen = parts(ground).map((part, n) => Math.round(part + ([r, g, b][n]! - part) * share));
  return `#${seen.map(part => part.toString(16).padStart(2, '0')).join('')}`;
};

const { card, page, line, text, quiet, accent, accentGround, accentSoft, faint } = colors;
const words = (inksOn: readonly string[], grounds: readonly string[]) =>
  grounds.flatMap(ground => inksOn.map(ink => [ink, ground, 4.5] as const));

test('words and marks can be read on every ground that the theme has for them, also in the sun', () => {
  expect(contrast('#ffffff', '#000000')).toBeCloseTo(21);
  const pairs = [
    ...words(Object.values(inks), [card, page]),
    ...words(
      [text, quiet],
      Object.values(tones).map(({ backgroundColor }) => backgroundColor),
    ),
    ...Object.values(tones).map(({ color, backgroundColor }) => [color, backgroundColor, 4.5] as const),
    ...words([quiet], [line]),
    ...words([palettes.dark.text, palettes.dark.quiet], [palettes.dark.page, palettes.dark.card]),
    ...words([card], [accentGround, ...band.map(shaded)]),
    // A title, which is large, and pictures.
    ...[...band, accent].map(ground => [card, ground, 3] as const),
    ...[card, page].flatMap(ground => [accent, faint].map(sign => [sign, ground, 3] as const)),
    [accent, accentSoft, 3] as const,
  ];
  expect(pairs.filter(([ink, ground, least]) => contrast(ink, ground) < least)).toEqual([]);
});
