/** Converts colors between HSV, hex codes and positions on the color wheel. */

/** Hue in degrees, saturation and value (brightness) from 0 to 100. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

/** Values above 100 wrap around: 150 counts as 50. */
const percentToFraction = (percent: number) => (percent === 100 ? 1 : (percent % 100) / 100);

export function hsv2Hex({ h, s, v }: Hsv): string {
  const sectorPosition = ((((h % 360) + 360) % 360) / 360) * 6;
  const sector = Math.floor(sectorPosition);
  const [f, S, V] = [sectorPosition - sector, percentToFraction(s), percentToFraction(v)];
  const [P, Q, T] = [V * (1 - S), V * (1 - f * S), V * (1 - (1 - f) * S)];
  const channels = [
    [V, Q, P, P, T, V],
    [T, V, V, Q, P, P],
    [P, P, T, V, V, Q],
  ].map(bySector => Math.floor(bySector[sector % 6]! * 255));
  return `#${channels.map(channel => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** Turns #abc into #aabbcc. */
const expandShortHex = (text: string) => (/^#[\da-f]{3}$/i.test(text) ? text.replace(/[^#]/g, '$&$&') : text);

/** Returns `undefined` if the text is not a hex color. */
export function hex2Hsv(text: string): Hsv | undefined {
  const bytes = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(expandShortHex(text));
  if (!bytes) return undefined;
  const [red = 0, green = 0, blue = 0] = bytes.slice(1).map(byte => parseInt(byte, 16) / 255);
  const max = Math.max(red, green, blue);
  const chroma = max - Math.min(red, green, blue);
  const sixths =
    max === red
      ? (green - blue) / chroma + (green < blue ? 6 : 0)
      : max === green
        ? (blue - red) / chroma + 2
        : (red - green) / chroma + 4;
  return {
    h: chroma ? Math.round((sixths / 6) * 360) : 0,
    s: max ? Math.round((chroma / max) * 100) : 0,
    v: Math.round(max * 100),
  };
}

/**
 * Returns the hue and saturation at a point of the color wheel, or `undefined` outside the wheel. Red is at 3 o'clock. The hue
 * increases counterclockwise, and is between -180 and 180.
 */
export function colorAtWheelPoint({ x, y }: { x: number; y: number }, size: number): Omit<Hsv, 'v'> | undefined {
  const wheelRadius = size / 2;
  const distance = Math.hypot(x - wheelRadius, y - wheelRadius) / wheelRadius;
  return distance <= 1
    ? { h: (-Math.atan2(y - wheelRadius, x - wheelRadius) * 180) / Math.PI + 0, s: 100 * distance }
    : undefined;
}

/**
 * Removes the saturation of a color near the center of the wheel, and sets full saturation near the rim, because a finger rarely
 * hits the center or the rim exactly.
 */
export const snapToCenterOrRim = (color: Hsv): Hsv =>
  color.s <= 10 ? { ...color, h: 0, s: 0 } : color.s >= 95 ? { ...color, s: 100 } : color;

/** "hs" stands for hue and saturation, and "v" for the value. */
export type ColorPart = 'hs' | 'v';

/**
 * Returns `newColor`, or, if `part` is given, `color` with only that part taken from `newColor`. `full` replaces the saturation
 * (for "hs") or the value (for "v") by 100 if it is true, and by 0 if it is false.
 */
export function replaceColorPart(color: Hsv, newColor: Hsv, part?: ColorPart, full?: boolean): Hsv {
  const extreme = full === undefined ? undefined : full ? 100 : 0;
  if (part === 'hs') return { h: newColor.h, s: extreme ?? newColor.s, v: color.v };
  if (part === 'v') return { ...color, v: extreme ?? newColor.v };
  return newColor;
}

/** Returns the brightness of a disc in percent. Disc 0 is the darkest. */
export const discBrightness = (disc: number): number => (disc < 9 ? 11 * disc : 100);
