/** Where the devices of a Bluetooth search stand on the radar: the stronger the signal, the nearer to the centre. */
import { clamp } from '../../shell/clamp';

import type { Point } from '../charts/smoothCurve';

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
export function nameMargins({ left, top }: { left: string; top: string }, labelWidth: number, radarSize: number) {
  const [x, y] = [left, top].map(at => (Number.parseFloat(at) / 100 - 0.5) * radarSize) as [number, number];
  const nameEdges = [-spotTop, -spotTop - nameHeight].map(offset => Math.abs(y + offset));
  const halfChord = Math.sqrt(Math.max(0, (radarSize / 2 - 3) ** 2 - Math.max(...nameEdges) ** 2));
  const inset = Math.max(0, Math.abs(x) + labelWidth / 2 - halfChord);
  return { maxWidth: labelWidth - inset, [x > 0 ? 'marginRight' : 'marginLeft']: inset };
}

/** The places around the centre, clockwise from the top. */
// prettier-ignore
const squareOffsets = [[0, -1], [1, -1], [1, 0], [1, 1], [0, 1], [-1, 1], [-1, 0], [-1, -1]] as const;

/** Places are percentages of the radar's side, in the order of the devices; the same devices always stand the same. */
export function radarLayout(devices: readonly ScanDevice[], radarSize: number) {
  const count = devices.length;
  const centre = radarSize / 2;
  const labelWidth = count <= 4 ? 104 : count <= 6 ? 92 : 84;
  const minRadius = 0.2 * centre;
  const maxRadius = Math.min(centre - labelWidth / 2 - 6, centre - 58);

  const signalStrength = ({ rssi }: ScanDevice) => (typeof rssi === 'number' && Number.isFinite(rssi) ? rssi : -70);
  const strongestFirst = [...devices].sort((a, b) => signalStrength(b) - signalStrength(a) || a.id.localeCompare(b.id));
  let baseAngle = 0;
  for (const character of (strongestFirst[0]?.id ?? '').split(''))
    baseAngle = (baseAngle * 31 + character.charCodeAt(0)) % 360;

  const points = devices.map(device => {
    const rank = strongestFirst.indexOf(device);
    const clampedRssi = clamp(signalStrength(device), -90, -40);
    const radius = minRadius + (Math.abs(clampedRssi + 40) / 50) * (maxRadius - minRadius);
    const angle = ((baseAngle + rank * (360 / count) + (rank % 2 ? 6 : -6)) * Math.PI) / 180;
    return { x: centre + radius * Math.cos(angle), y: centre + radius * Math.sin(angle) };
  });

  for (let round = 0, hasOverlaps = true; hasOverlaps && round < 40; round++) {
    hasOverlaps = false;
    for (const [i, a] of points.entries())
      for (const b of points.slice(i + 1)) {
        const dx = b.x - a.x;
        const dy = b.y - a.y;
        if (Math.abs(dx) >= labelWidth || Math.abs(dy) >= spotHeight) continue;
        hasOverlaps = true;
        const distance = Math.hypot(dx, dy) || 0.001;
        const directionX = dx / distance;
        const directionY = dy / distance;
        const push = Math.max(
          (labelWidth - Math.abs(dx)) / 2 / (Math.abs(directionX) || 0.001),
          (spotHeight - Math.abs(dy)) / 2 / (Math.abs(directionY) || 0.001),
        );
        a.x -= (directionX * push) / 2;
        a.y -= (directionY * push) / 2;
        b.x += (directionX * push) / 2;
        b.y += (directionY * push) / 2;
      }
    for (const point of points) {
      const dx = point.x - centre;
      const dy = point.y - centre;
      const distance = Math.hypot(dx, dy);
      if (distance === 0) continue;
      const scale = clamp(distance, minRadius, maxRadius) / distance;
      point.x = centre + dx * scale;
      point.y = centre + dy * scale;
    }
  }
  // Pushing gives up on a crowded radar. Then they stand evenly around the rim, or in a square where that is too short.
  const isOverlapping = (a: Point, b: Point) => {
    const [dx, dy] = [Math.abs(b.x - a.x), Math.abs(b.y - a.y)];
    return (
      (dx < (labelWidth + spotSize) / 2 && dy < spotSize + nameGap + nameHeight) || (dx < labelWidth && dy < nameHeight)
    );
  };
  const rearrangeIfOverlapping = (getOffset: (rank: number) => readonly [x: number, y: number]) => {
    if (!points.some((a, i) => points.slice(i + 1).some(b => isOverlapping(a, b)))) return;
    for (const [rank, device] of strongestFirst.entries()) {
      const [x, y] = getOffset(rank);
      points[devices.indexOf(device)] = { x: centre + x, y: centre + y };
    }
  };
  const angleStep = (2 * Math.PI) / count;
  rearrangeIfOverlapping(rank => [maxRadius * Math.sin(rank * angleStep), -maxRadius * Math.cos(rank * angleStep)]);
  if (count <= squareOffsets.length)
    rearrangeIfOverlapping(rank => [labelWidth * squareOffsets[rank]![0], spotHeight * squareOffsets[rank]![1]]);
  const toPercent = (length: number) => `${((length / radarSize) * 100).toFixed(2)}%` as const;
  return { labelWidth, spots: points.map(({ x, y }) => ({ left: toPercent(x), top: toPercent(y) })) };
}
