/** Where the devices of a Bluetooth search stand on the radar: the stronger the signal, the nearer to the centre. */
import { clamp } from '../../shell/clamp';

import type { Point } from '../charts/curve';

export interface ScanDevice {
  id: string;
  name?: string | null;
  /** dBm, as of the first sighting. */
  rssi?: number | string | null;
}

/** Diameter of a spot's circle, and the height of circle and name together. */
export const spotSize = 46;
const spotHeight = 82;
export const nameGap = 5;
/** Two lines. */
export const nameHeight = 28;

/** Circle and name together are centred on a spot's place. */
export const spotTop = -(spotSize + nameGap + nameHeight) / 2;

/** The room of a name: at its outer end it is narrower where the disc would not hold all of it. */
export function nameRoom({ left, top }: { left: string; top: string }, labelWidth: number, side: number) {
  const [x, y] = [left, top].map(at => (Number.parseFloat(at) / 100 - 0.5) * side) as [number, number];
  const edges = [-spotTop, -spotTop - nameHeight].map(edge => Math.abs(y + edge));
  const chord = Math.sqrt(Math.max(0, (side / 2 - 3) ** 2 - Math.max(...edges) ** 2));
  const inset = Math.max(0, Math.abs(x) + labelWidth / 2 - chord);
  return { maxWidth: labelWidth - inset, [x > 0 ? 'marginRight' : 'marginLeft']: inset };
}

/** The places around the centre, clockwise from the top. */
// prettier-ignore
const square = [[0, -1], [1, -1], [1, 0], [1, 1], [0, 1], [-1, 1], [-1, 0], [-1, -1]] as const;

/** Places are percentages of the radar's side, in the order of the devices; the same devices always stand the same. */
export function radarLayout(devices: readonly ScanDevice[], side: number) {
  const count = devices.length;
  const centre = side / 2;
  const labelWidth = count <= 4 ? 104 : count <= 6 ? 92 : 84;
  const inner = 0.2 * centre;
  const outer = Math.min(centre - labelWidth / 2 - 6, centre - 58);

  const strength = ({ rssi }: ScanDevice) => (typeof rssi === 'number' && Number.isFinite(rssi) ? rssi : -70);
  const strongestFirst = [...devices].sort((a, b) => strength(b) - strength(a) || a.id.localeCompare(b.id));
  let base = 0;
  for (const unit of (strongestFirst[0]?.id ?? '').split('')) base = (base * 31 + unit.charCodeAt(0)) % 360;

  const points = devices.map(device => {
    const place = strongestFirst.indexOf(device);
    const clamped = clamp(strength(device), -90, -40);
    const radius = inner + (Math.abs(clamped + 40) / 50) * (outer - inner);
    const angle = ((base + place * (360 / count) + (place % 2 ? 6 : -6)) * Math.PI) / 180;
    return { x: centre + radius * Math.cos(angle), y: centre + radius * Math.sin(angle) };
  });

  for (let pass = 0, overlapped = true; overlapped && pass < 40; pass++) {
    overlapped = false;
    for (const [i, a] of points.entries())
      for (const b of points.slice(i + 1)) {
        const dx = b.x - a.x;
        const dy = b.y - a.y;
        if (Math.abs(dx) >= labelWidth || Math.abs(dy) >= spotHeight) continue;
        overlapped = true;
        const distance = Math.hypot(dx, dy) || 0.001;
        const ux = dx / distance;
        const uy = dy / distance;
        const push = Math.max(
          (labelWidth - Math.abs(dx)) / 2 / (Math.abs(ux) || 0.001),
          (spotHeight - Math.abs(dy)) / 2 / (Math.abs(uy) || 0.001),
        );
        a.x -= (ux * push) / 2;
        a.y -= (uy * push) / 2;
        b.x += (ux * push) / 2;
        b.y += (uy * push) / 2;
      }
    for (const point of points) {
      const dx = point.x - centre;
      const dy = point.y - centre;
      const distance = Math.hypot(dx, dy);
      if (distance === 0) continue;
      const scale = clamp(distance, inner, outer) / distance;
      point.x = centre + dx * scale;
      point.y = centre + dy * scale;
    }
  }
  // Pushing gives up on a crowded radar. Then they stand evenly around the rim, or in a square where that is too short.
  const covers = (a: Point, b: Point) => {
    const [dx, dy] = [Math.abs(b.x - a.x), Math.abs(b.y - a.y)];
    return (
      (dx < (labelWidth + spotSize) / 2 && dy < spotSize + nameGap + nameHeight) || (dx < labelWidth && dy < nameHeight)
    );
  };
  const whenCrowded = (offsetOf: (place: number) => readonly [x: number, y: number]) => {
    if (!points.some((a, i) => points.slice(i + 1).some(b => covers(a, b)))) return;
    for (const [place, device] of strongestFirst.entries()) {
      const [x, y] = offsetOf(place);
      points[devices.indexOf(device)] = { x: centre + x, y: centre + y };
    }
  };
  const step = (2 * Math.PI) / count;
  whenCrowded(place => [outer * Math.sin(place * step), -outer * Math.cos(place * step)]);
  if (count <= square.length) whenCrowded(place => [labelWidth * square[place]![0], spotHeight * square[place]![1]]);
  const percent = (length: number) => `${((length / side) * 100).toFixed(2)}%` as const;
  return { labelWidth, spots: points.map(({ x, y }) => ({ left: percent(x), top: percent(y) })) };
}
