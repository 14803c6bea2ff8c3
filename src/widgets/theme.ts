/** The colors, font sizes and distances of the whole app. */

/** Colors that are dark enough for text on a card or on the page, and for the background of white text. */
export const textColors = {
  text: '#1f2329',
  /** For labels and hints. */
  quiet: '#656c79',
  /** The accent color for text. */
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
  /** Fills the window beside the page, if the window is wider than the page. */
  besidePage: '#e2e5ea',
  /** For lines between rows. */
  line: '#eceef1',
  /** For the borders of buttons and inputs, and the empty part of a slider's track. */
  border: '#c8cdd5',
  backdrop: 'rgba(0,0,0,0.5)',
  /** For labels and hints on a dark background. */
  onDark: '#a9b0bb',
  /** For switches, sliders, icons and the background of white icons. Too light for text and behind white text. */
  accent: '#d66f14',
  /** The background of white text. */
  accentBackground: '#b85c0e',
  /** For inactive icons and controls. Too light for text. */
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
 * Text and background colors for badges and status texts, by the name of the color in `colors`. For an icon without a
 * background, use the color in `colors`.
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
/** The distance from the edge of a card to its content, in points. */
export const cardPadding = 16;
/** The distance between two cards, and between a card and the edge of the page, in points. */
export const gutter = 12;

/** For text in SVG drawings. Phones use the first name, browsers the first one that they know. */
export const svgFontFamily = 'System, system-ui, sans-serif';

/** Darkens the screen behind a dialog and centers the dialog. */
export const backdropStyle = {
  flex: 1,
  alignItems: 'center',
  justifyContent: 'center',
  padding: 24,
  backgroundColor: colors.backdrop,
} as const;

/**
 * All font sizes of the app, in points. Only the text in gauges has other sizes, because it scales with the drawing.
 */
export const font = {
  /** For the labels of chart axes. */
  axis: 9,
  tiny: 11,
  small: 13,
  text: 16,
  title: 19,
  large: 24,
  huge: 34,
  giant: 48,
} as const;

/** The background of the header, from left to right. White text must be as large as a title to be readable on it. */
export const headerGradient = ['#dd7a1e', '#d06c14', '#c2620f'] as const;
/** A half-transparent color between the header's background and small white text, to make the text readable. */
export const headerShade = 'rgba(90,35,0,0.32)';

/** React Native and browsers have different names for this style. */
const gradientStyle = (gradient: string) =>
  ({ experimental_backgroundImage: gradient, backgroundImage: gradient }) as object;

export const headerBackground = {
  backgroundColor: headerGradient[1],
  ...gradientStyle(
    `linear-gradient(100deg, ${headerGradient[0]} 0%, ${headerGradient[1]} 55%, ${headerGradient[2]} 100%)`,
  ),
} as object;

/** For the right edge of a horizontal scroll view in the header: its content fades out into the header's background. */
export const headerFadeRight = gradientStyle('linear-gradient(90deg, rgba(166,82,12,0) 0%, rgb(166,82,12) 85%)');
/** Like `headerFadeRight`, but for the left edge. */
export const headerFadeLeft = gradientStyle('linear-gradient(90deg, rgb(178,93,20) 45%, rgba(178,93,20,0) 100%)');
