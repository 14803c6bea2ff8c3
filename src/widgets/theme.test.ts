import { expect, test } from 'vitest';

import { palettes } from './palettes';
import { headerGradient, headerShade, colors, textColors, tones } from './theme';

const parseChannels = (color: string) => (color.match(/\w\w/g) ?? []).map(part => parseInt(part, 16));
const luminance = (color: string) => {
  const [r = 0, g = 0, b = 0] = parseChannels(color)
    .map(part => part / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
};
const contrast = (one: string, other: string) => {
  const [darker = 0, lighter = 0] = [luminance(one), luminance(other)].toSorted((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
};

/** Returns the color that is visible when `headerShade` covers a background. */
const addHeaderShade = (background: string) => {
  const [r = 0, g = 0, b = 0, opacity = 0] = (headerShade.match(/[\d.]+/g) ?? []).map(Number);
  const blended = parseChannels(background).map((part, n) => Math.round(part + ([r, g, b][n]! - part) * opacity));
  return `#${blended.map(part => part.toString(16).padStart(2, '0')).join('')}`;
};

const { card, page, line, text, quiet, accent, accentBackground, accentSoft, faint } = colors;
/** Combines each text color with each background. The last number is the contrast that text needs. */
const textPairs = (foregrounds: readonly string[], backgrounds: readonly string[]) =>
  backgrounds.flatMap(background => foregrounds.map(foreground => [foreground, background, 4.5] as const));

test('text and icons have enough contrast on all backgrounds that the theme has for them', () => {
  expect(contrast('#ffffff', '#000000')).toBeCloseTo(21);
  const pairs = [
    ...textPairs(Object.values(textColors), [card, page]),
    ...textPairs(
      [text, quiet],
      Object.values(tones).map(({ backgroundColor }) => backgroundColor),
    ),
    ...Object.values(tones).map(({ color, backgroundColor }) => [color, backgroundColor, 4.5] as const),
    ...textPairs([quiet], [line]),
    ...textPairs([palettes.dark.text, palettes.dark.quiet], [palettes.dark.page, palettes.dark.card]),
    ...textPairs([card], [accentBackground, ...headerGradient.map(addHeaderShade)]),
    // Titles, which are large, and icons need less contrast.
    ...[...headerGradient, accent].map(background => [card, background, 3] as const),
    ...[card, page].flatMap(background => [accent, faint].map(iconColor => [iconColor, background, 3] as const)),
    [accent, accentSoft, 3] as const,
  ];
  expect(
    pairs.filter(([foreground, background, minContrast]) => contrast(foreground, background) < minContrast),
  ).toEqual([]);
});
