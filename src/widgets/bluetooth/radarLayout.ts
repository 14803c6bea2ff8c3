/** Calculates the positions of devices on the radar of a Bluetooth search: the stronger the signal, the closer to the center. */
import { clamp } from '../../shell/clamp';

import type { Point } from '../charts/smoothCurve';

export interface ScanDevice {
  id: string;
  name?: string | null;
  /** In dBm, measured when the device was first found. */
  rssi?: number | string | null;
}

/** A spot is a device on the radar: a circle with the name below. This is the diameter of the circle, in points. */
export const spotSize = 46;
/** The height of circle and name together, with some distance to the next spot. */
const spotHeight = 82;
/** Between the circle and the name. */
export const nameGap = 5;
/** Two lines of text. */
export const nameHeight = 28;

/** The top margin that centers the circle and its name on the spot's position. */
export const spotTop = -(spotSize + nameGap + nameHeight) / 2;

/** Makes a name near the edge of the round radar narrower, so that the edge doesn't cut it off. */
export function nameMargins({ left, top }: { left: string; top: string }, labelWidth: number, radarSize: number) {
  const [x, y] = [left, top].map(at => (Number.parseFloat(at) / 100 - 0.5) * radarSize) as [number, number];
  const nameEdges = [-spotTop, -spotTop - nameHeight].map(offset => Math.abs(y + offset));
  const halfChord = Math.sqrt(Math.max(0, (radarSize / 2 - 3) ** 2 - Math.max(...nameEdges) ** 2));
  const inset = Math.max(0, Math.abs(x) + labelWidth / 2 - halfChord);
  return { maxWidth: labelWidth - inset, [x > 0 ? 'marginRight' : 'marginLeft']: inset };
}

/** The eight cells around the center of a 3 × 3 grid, clockwise from the top, as steps to the right and down. */
// prettier-ignore
const squareOffsets = [[0, -1], [1, -1], [1, 0], [1, 1], [0, 1], [-1, 1], [-1, 0], [-1, -1]] as const;

/**
 * Returns the positions in the order of `devices`, in percent of the radar's width. The same devices always get the same
 * positions.
 */
export function radarLayout(devices: readonly ScanDevice[], radarSize: number) {
  const count = devices.length;
  const center = radarSize / 2;
  const labelWidth = count <= 4 ? 104 : count <= 6 ? 92 : 84;
  const minRadius = 0.2 * center;
  const maxRadius = Math.min(center - labelWidth / 2 - 6, center - 58);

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
    return { x: center + radius * Math.cos(angle), y: center + radius * Math.sin(angle) };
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
      const dx = point.x - center;
      const dy = point.y - center;
      const distance = Math.hypot(dx, dy);
      if (distance === 0) continue;
      const scale = clamp(distance, minRadius, maxRadius) / distance;
      point.x = center + dx * scale;
      point.y = center + dy * scale;
    }
  }
  // On a crowded radar, spots may still overlap after the loop above. Then they are spread evenly on a circle, and if they
  // overlap there too, in a square.
  const areOverlapping = (a: Point, b: Point) => {
    const [dx, dy] = [Math.abs(b.x - a.x), Math.abs(b.y - a.y)];
    return (
      (dx < (labelWidth + spotSize) / 2 && dy < spotSize + nameGap + nameHeight) || (dx < labelWidth && dy < nameHeight)
    );
  };
  const rearrangeIfOverlapping = (getOffset: (rank: number) => readonly [x: number, y: number]) => {
    if (!points.some((a, i) => points.slice(i + 1).some(b => areOverlapping(a, b)))) return;
    for (const [rank, device] of strongestFirst.entries()) {
      const [x, y] = getOffset(rank);
      points[devices.indexOf(device)] = { x: center + x, y: center + y };
    }
  };
  const angleStep = (2 * Math.PI) / count;
  rearrangeIfOverlapping(rank => [maxRadius * Math.sin(rank * angleStep), -maxRadius * Math.cos(rank * angleStep)]);
  if (count <= squareOffsets.length)
    rearrangeIfOverlapping(rank => [labelWidth * squareOffsets[rank]![0], spotHeight * squareOffsets[rank]![1]]);
  const toPercent = (length: number) => `${((length / radarSize) * 100).toFixed(2)}%` as const;
  return { labelWidth, spots: points.map(({ x, y }) => ({ left: toPercent(x), top: toPercent(y) })) };
}
