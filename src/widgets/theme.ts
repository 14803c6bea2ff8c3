/** Colours and measures that everything is drawn with. */
export const colors = {
  /** Switches, sliders, rings and pictures. Too light for words, and for white on it. */
  accent: '#e98f36',
  /** Ground of white words. */
  accentGround: '#b85c0e',
  /** Ground of a white picture. */
  accentLit: '#dd7a1e',
  /** The accent as a ground under dark or accent-coloured text. */
  accentSoft: '#fdf1e4',
  /** Text in the accent's hue; readable on white and on `accentSoft`. */
  accentDeep: '#a0560f',
  page: '#f4f5f7',
  /** On both sides of the column. A tablet's status bar writes on it in black or white. */
  beside: '#868e9b',
  card: '#ffffff',
  text: '#1f2329',
  /** Labels and hints; readable on white and on the page. */
  quiet: '#656c79',
  /** For pictures that a word stands beside, never for words. */
  faint: '#868e9b',
  line: '#e9ebef',
  good: '#1f8047',
  goodSoft: '#e8f6ee',
  bad: '#c7362a',
  badSoft: '#fdeceb',
  cool: '#1d66c4',
  coolSoft: '#e8f1fd',
  teal: '#0b7f99',
  tealSoft: '#e3f6fa',
  violet: '#6a4fc0',
  violetSoft: '#efeafc',
  offline: '#868e9b',
  shade: 'rgba(0,0,0,0.5)',
} as const;

export const radius = { card: 14, button: 24, field: 12 } as const;
/** Inside a card, from its edge to its words. */
export const space = 16;
/** Between two cards, and between a card and the edge of the page. */
export const gutter = 12;

/** For texts inside vector drawings: a phone takes the first name, a browser the first that it knows. */
export const drawingFont = 'System, system-ui, sans-serif';

/** Dims the screens below and holds a card in their middle. */
export const shadeGround = {
  flex: 1,
  alignItems: 'center',
  justifyContent: 'center',
  padding: 24,
  backgroundColor: colors.shade,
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

const across = (gradient: string) => ({ experimental_backgroundImage: gradient, backgroundImage: gradient }) as object;

/** Ground of the coloured band at the top of every screen; a phone and a browser know its gradient by different names. */
export const bandGround = {
  backgroundColor: '#d06c14',
  ...across('linear-gradient(100deg, #dd7a1e 0%, #d06c14 55%, #c2620f 100%)'),
} as object;

/** From nothing to the band's colour three quarters across: what scrolls along the band disappears below it. */
export const bandFade = across('linear-gradient(90deg, rgba(200,102,17,0) 0%, rgb(200,102,17) 85%)');
/** The same at the band's left edge. */
export const bandFadeLeft = across('linear-gradient(90deg, rgb(220,121,29) 45%, rgba(220,121,29,0) 100%)');
