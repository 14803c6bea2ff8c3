/** Colours by hue, saturation and value, as texts, and as places on the colour wheel. */

/** Hue in degrees, saturation and value from 0 to 100. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

const share = (percent: number) => (percent === 100 ? 1 : (percent % 100) / 100);

export function hsv2Hex({ h, s, v }: Hsv): string {
  const place = ((((h % 360) + 360) % 360) / 360) * 6;
  const sector = Math.floor(place);
  const [f, S, V] = [place - sector, share(s), share(v)];
  const [P, Q, T] = [V * (1 - S), V * (1 - f * S), V * (1 - (1 - f) * S)];
  const channels = [
    [V, Q, P, P, T, V],
    [T, V, V, Q, P, P],
    [P, P, T, V, V, Q],
  ].map(bySector => Math.floor(bySector[sector % 6]! * 255));
  return `#${channels.map(channel => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** The three digits of #abc are short for #aabbcc. */
const long = (text: string) => (/^#[\da-f]{3}$/i.test(text) ? text.replace(/[^#]/g, '$&$&') : text);

export function hex2Hsv(text: string): Hsv | undefined {
  const bytes = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(long(text));
  if (!bytes) return undefined;
  const [red = 0, green = 0, blue = 0] = bytes.slice(1).map(byte => parseInt(byte, 16) / 255);
  const most = Math.max(red, green, blue);
  const spread = most - Math.min(red, green, blue);
  const sixths =
    most === red
      ? (green - blue) / spread + (green < blue ? 6 : 0)
      : most === green
        ? (blue - red) / spread + 2
        : (red - green) / spread + 4;
  return {
    h: spread ? Math.round((sixths / 6) * 360) : 0,
    s: most ? Math.round((spread / most) * 100) : 0,
    v: Math.round(most * 100),
  };
}

/** Red lies at 3 o'clock, and the hue grows against the clock, from -180 up to 180. Outside the rim there is nothing. */
export function onWheel({ x, y }: { x: number; y: number }, size: number): Omit<Hsv, 'v'> | undefined {
  const rim = size / 2;
  const radius = Math.hypot(x - rim, y - rim) / rim;
  return radius <= 1 ? { h: (-Math.atan2(y - rim, x - rim) * 180) / Math.PI + 0, s: 100 * radius } : undefined;
}

/** A finger that meant the middle of the wheel or its rim hits neither. */
export const snapped = (color: Hsv): Hsv =>
  color.s <= 10 ? { ...color, h: 0, s: 0 } : color.s >= 95 ? { ...color, s: 100 } : color;

/** "hs" leaves the value as it is, and "v" the rest. */
export type ColorPart = 'hs' | 'v';

/** One colour turned into another, or a part of it. A part that is `full` or not goes to that end of its scale. */
export function turned(color: Hsv, to: Hsv, part?: ColorPart, full?: boolean): Hsv {
  const end = full === undefined ? undefined : full ? 100 : 0;
  if (part === 'hs') return { h: to.h, s: end ?? to.s, v: color.v };
  if (part === 'v') return { ...color, v: end ?? to.v };
  return to;
}

/** Of the discs from dark to bright. */
export const valueOfDisc = (disc: number): number => (disc < 9 ? 11 * disc : 100);
