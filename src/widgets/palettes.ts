/** The colours of a whole page. The app has one look, the theme's; an owner can have a page on dark ground. */
import { colors } from './theme';

export type Palette = Record<'page' | 'card' | 'line' | 'border' | 'text' | 'quiet', string>;

export const palettes = {
  light: colors,
  dark: { page: '#14171b', card: '#22272e', line: '#39414b', border: '#5a6472', text: '#f4f5f7', quiet: colors.onDark },
} satisfies Record<string, Palette>;

/** A name that no palette has means the light one. */
export const paletteOf = (name: string | undefined): Palette => (name === 'dark' ? palettes.dark : palettes.light);
