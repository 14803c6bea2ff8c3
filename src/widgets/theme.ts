/** Colours and measures that everything is drawn with. */

/** Words on a card, on the page, and white words on them. */
export const textColors = {
  text: '#1f2329',
  /** Labels and hints. */
  quiet: '#656c79',
  /** The accent as a word. */
  accentDeep: '#a0560f',
  good: '#1f8047',
  bad: '#c7362a',
  cool: '#1d66c4',
  teal: '#0a748d',
  violet: '#6a4fc0',
} as const;

export const colors = {
  ...textColors,
  card: '#ffffff',
  page: '#f4f5f7',
  /** On both sides of the column. */
  besidePage: '#e2e5ea',
  /** Between rows. */
  line: '#eceef1',
  /** Around what is tapped or typed in, and the empty part of a track. */
  border: '#c8cdd5',
  backdrop: 'rgba(0,0,0,0.5)',
  /** Quiet words on a dark ground. */
  onDark: '#a9b0bb',
  /** Switches, sliders, rings and pictures, and the ground of white pictures. Too light for words, and below white words. */
  accent: '#d66f14',
  /** Ground of white words. */
  accentBackground: '#b85c0e',
  /** Pictures and marks of what rests; too light for words. */
  faint: '#838b98',
  accentSoft: '#fdf1e4',
  goodSoft: '#edf8f2',
  badSoft: '#fdeceb',
  coolSoft: '#e8f1fd',
  tealSoft: '#e3f6fa',
  violetSoft: '#f1edfd',
} as const;

const neutralTone = { color: colors.quiet, backgroundColor: colors.page };
/**
 * What a colour can say, under the name that it has in `colors`: here as a word, with a soft ground for it. A picture that
 * stands alone has the colour itself.
 */
export const tones = {
  accent: { color: colors.accentDeep, backgroundColor: colors.accentSoft },
  good: { color: colors.good, backgroundColor: colors.goodSoft },
  bad: { color: colors.bad, backgroundColor: colors.badSoft },
  cool: { color: colors.cool, backgroundColor: colors.coolSoft },
  teal: { color: colors.teal, backgroundColor: colors.tealSoft },
  violet: { color: colors.violet, backgroundColor: colors.violetSoft },
  quiet: neutralTone,
  faint: neutralTone,
} as const satisfies Partial<Record<keyof typeof colors, object>>;
export type Tone = keyof typeof tones;

export const radius = { card: 14, button: 24, field: 12 } as const;
/** Inside a card, from its edge to its words. */
export const cardPadding = 16;
/** Between two cards, and between a card and the edge of the page. */
export const gutter = 12;

/** For texts inside vector drawings: a phone takes the first name, a browser the first that it knows. */
export const svgFontFamily = 'System, system-ui, sans-serif';

/** Dims the screens below and holds a card in their middle. */
export const backdropStyle = {
  flex: 1,
  alignItems: 'center',
  justifyContent: 'center',
  padding: 24,
  backgroundColor: colors.backdrop,
} as const;

/** The one scale of type: every size is one of these, but in gauges, whose words grow with the drawing. */
export const font = {
  /** What stands at the axes of charts. */
  axis: 9,
  tiny: 11,
  small: 13,
  text: 16,
  title: 19,
  large: 24,
  huge: 34,
  giant: 48,
} as const;

/** The coloured band at the top of every screen, from left to right. A title is large enough for white on it. */
export const headerGradient = ['#dd7a1e', '#d06c14', '#c2620f'] as const;
/** Lies on the band below small white words. */
export const headerShade = 'rgba(90,35,0,0.32)';

/** A phone and a browser know a gradient by different names. */
const gradientStyle = (gradient: string) =>
  ({ experimental_backgroundImage: gradient, backgroundImage: gradient }) as object;

export const headerBackground = {
  backgroundColor: headerGradient[1],
  ...gradientStyle(
    `linear-gradient(100deg, ${headerGradient[0]} 0%, ${headerGradient[1]} 55%, ${headerGradient[2]} 100%)`,
  ),
} as object;

/** From nothing to the shaded band three quarters across: what scrolls along it disappears below this. */
export const headerFadeRight = gradientStyle('linear-gradient(90deg, rgba(166,82,12,0) 0%, rgb(166,82,12) 85%)');
/** The same at the band's left edge. */
export const headerFadeLeft = gradientStyle('linear-gradient(90deg, rgb(178,93,20) 45%, rgba(178,93,20,0) 100%)');
