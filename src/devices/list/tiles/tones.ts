/** How the tones of a tile look. */
import { colors, tones as looks } from '../../../widgets/theme';
import type { Tone } from './tiles';

export const tones: Record<Tone, { color: string; backgroundColor: string }> = {
  good: looks.green,
  bad: looks.red,
  warm: looks.accent,
  cool: looks.blue,
  teal: looks.teal,
  violet: looks.violet,
  // On the page's own ground.
  quiet: { color: colors.quiet, backgroundColor: colors.line },
};
