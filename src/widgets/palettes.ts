/** Color palettes for pages. Nearly all screens use the light one, which has the colors of the theme. */
import { colors } from './theme';

export type Palette = Record<'page' | 'card' | 'line' | 'border' | 'text' | 'quiet', string>;

export const palettes = {
  light: colors,
  dark: { page: '#14171b', card: '#22272e', line: '#39414b', border: '#5a6472', text: '#f4f5f7', quiet: colors.onDark },
} satisfies Record<string, Palette>;

/** Returns the palette "light" or "dark". Any other name counts as "light". */
export const getPalette = (name: string | undefined): Palette => (name === 'dark' ? palettes.dark : palettes.light);
