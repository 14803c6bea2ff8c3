/** Colours and measures that everything is drawn with. */
export const colors = {
  accent: '#e98f36',
  /** The accent as a ground under dark or accent-coloured text. */
  accentSoft: '#fdf1e4',
  /** Text in the accent's hue; readable on white and on `accentSoft`. */
  accentDeep: '#a85c12',
  page: '#f4f5f7',
  /** On both sides of the column. A tablet's status bar writes on it in black or white. */
  beside: '#868e9b',
  card: '#ffffff',
  text: '#1f2329',
  /** Labels and hints; readable on white and on the page. */
  quiet: '#6b7280',
  faint: '#9aa1ac',
  line: '#e9ebef',
  good: '#2e9e5b',
  goodSoft: '#e8f6ee',
  bad: '#d9483b',
  badSoft: '#fdeceb',
  cool: '#2f7de1',
  coolSoft: '#e8f1fd',
  teal: '#0b7f99',
  tealSoft: '#e3f6fa',
  violet: '#6a4fc0',
  violetSoft: '#efeafc',
  offline: '#a4abb6',
  shade: 'rgba(0,0,0,0.5)',
} as const;

export const radius = { card: 14, button: 24, field: 12 } as const;
export const space = 16;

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

/** Ground of the coloured band at the top of every screen; a phone and a browser know it by different names. */
export const bandGround = {
  backgroundColor: colors.accent,
  experimental_backgroundImage: 'linear-gradient(100deg, #f0a552 0%, #e98f36 55%, #e07f22 100%)',
  backgroundImage: 'linear-gradient(100deg, #f0a552 0%, #e98f36 55%, #e07f22 100%)',
} as object;

/** From nothing to the band's colour three quarters across: what scrolls along the band disappears below it. */
const toBand = 'linear-gradient(90deg, rgba(229,135,44,0) 0%, rgb(229,135,44) 85%)';
export const bandFade = { experimental_backgroundImage: toBand, backgroundImage: toBand } as object;
/** The same at the band's left edge. */
const fromBand = 'linear-gradient(90deg, rgb(239,163,79) 45%, rgba(239,163,79,0) 100%)';
export const bandFadeLeft = { experimental_backgroundImage: fromBand, backgroundImage: fromBand } as object;
