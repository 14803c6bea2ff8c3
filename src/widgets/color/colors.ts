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
  const hue = ((h % 360) + 360) % 360;
  const saturation = percentToFraction(s);
  const brightest = percentToFraction(v);
  // The color circle has six sectors. In each, one channel is the brightest, one is the darkest, and one rises or
  // falls.
  const sectorPosition = (hue / 360) * 6;
  const sector = Math.floor(sectorPosition);
  const fraction = sectorPosition - sector;
  const darkest = brightest * (1 - saturation);
  const falling = brightest * (1 - fraction * saturation);
  const rising = brightest * (1 - (1 - fraction) * saturation);
  const redBySector = [brightest, falling, darkest, darkest, rising, brightest];
  const greenBySector = [rising, brightest, brightest, falling, darkest, darkest];
  const blueBySector = [darkest, darkest, rising, brightest, brightest, falling];
  const channels = [redBySector, greenBySector, blueBySector].map(bySector => Math.floor(bySector[sector % 6]! * 255));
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
  /** Returns the hue in sixths of the color circle. */
  const hueInSixths = () => {
    if (max === red) return (green - blue) / chroma + (green < blue ? 6 : 0);
    if (max === green) return (blue - red) / chroma + 2;
    return (red - green) / chroma + 4;
  };
  return {
    h: chroma ? Math.round((hueInSixths() / 6) * 360) : 0,
    s: max ? Math.round((chroma / max) * 100) : 0,
    v: Math.round(max * 100),
  };
}

/**
 * Returns the hue and saturation at a point of the color wheel, or `undefined` outside the wheel. Red is at 3 o'clock.
 * The hue increases counterclockwise, and is between -180 and 180.
 */
export function colorAtWheelPoint({ x, y }: { x: number; y: number }, size: number): Omit<Hsv, 'v'> | undefined {
  const wheelRadius = size / 2;
  const distance = Math.hypot(x - wheelRadius, y - wheelRadius) / wheelRadius;
  const isOnWheel = distance <= 1;
  if (!isOnWheel) return undefined;
  const clockwiseAngle = Math.atan2(y - wheelRadius, x - wheelRadius);
  // Adding 0 turns −0 into 0.
  return { h: (-clockwiseAngle * 180) / Math.PI + 0, s: 100 * distance };
}

/**
 * Removes the saturation of a color near the center of the wheel, and sets full saturation near the rim, because a
 * finger rarely hits the center or the rim exactly.
 */
export function snapToCenterOrRim(color: Hsv): Hsv {
  if (color.s <= 10) return { ...color, h: 0, s: 0 };
  if (color.s >= 95) return { ...color, s: 100 };
  return color;
}

/** "hs" stands for hue and saturation, and "v" for the value. */
export type ColorPart = 'hs' | 'v';

/**
 * Replaces a whole color, or only one part of it. `full` changes the new part to an extreme: with `true`, its
 * saturation (for "hs") or its value (for "v") becomes 100, and with `false` 0.
 */
export function replaceColorPart(color: Hsv, newColor: Hsv, part?: ColorPart, full?: boolean): Hsv {
  const replaceByExtreme = (value: number) => {
    if (full === undefined) return value;
    return full ? 100 : 0;
  };
  if (part === 'hs') return { h: newColor.h, s: replaceByExtreme(newColor.s), v: color.v };
  if (part === 'v') return { ...color, v: replaceByExtreme(newColor.v) };
  return newColor;
}

/**
 * Returns the brightness of the disc with this index, in percent. Disc 0 is the darkest, and discs from 9 on are equal.
 */
export const discBrightness = (disc: number): number => (disc < 9 ? 11 * disc : 100);
