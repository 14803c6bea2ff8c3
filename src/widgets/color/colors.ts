/** Colours by hue, saturation and value, as texts, and as places on the colour wheel. */

/** Hue in degrees, saturation and value from 0 to 100. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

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

/** The three digits of #abc are short for #aabbcc. */
const expandShortHex = (text: string) => (/^#[\da-f]{3}$/i.test(text) ? text.replace(/[^#]/g, '$&$&') : text);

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

/** Red lies at 3 o'clock, and the hue grows against the clock, from -180 up to 180. Outside the rim there is nothing. */
export function colorAtWheelPoint({ x, y }: { x: number; y: number }, size: number): Omit<Hsv, 'v'> | undefined {
  const wheelRadius = size / 2;
  const distance = Math.hypot(x - wheelRadius, y - wheelRadius) / wheelRadius;
  return distance <= 1
    ? { h: (-Math.atan2(y - wheelRadius, x - wheelRadius) * 180) / Math.PI + 0, s: 100 * distance }
    : undefined;
}

/** A finger that meant the middle of the wheel or its rim hits neither. */
export const snapToCenterOrRim = (color: Hsv): Hsv =>
  color.s <= 10 ? { ...color, h: 0, s: 0 } : color.s >= 95 ? { ...color, s: 100 } : color;

/** "hs" leaves the value as it is, and "v" the rest. */
export type ColorPart = 'hs' | 'v';

/** One colour turned into another, or a part of it. A part that is `full` or not goes to that end of its scale. */
export function replaceColorPart(color: Hsv, newColor: Hsv, part?: ColorPart, full?: boolean): Hsv {
  const extreme = full === undefined ? undefined : full ? 100 : 0;
  if (part === 'hs') return { h: newColor.h, s: extreme ?? newColor.s, v: color.v };
  if (part === 'v') return { ...color, v: extreme ?? newColor.v };
  return newColor;
}

/** Of the discs from dark to bright. */
export const discBrightness = (disc: number): number => (disc < 9 ? 11 * disc : 100);
