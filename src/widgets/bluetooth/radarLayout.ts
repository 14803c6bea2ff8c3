/**
 * Calculates the positions of devices on the radar of a Bluetooth search: the stronger the signal, the closer to the
 * center.
 */
import { clamp } from '../../shell/clamp';

import type { Point } from '../charts/smoothCurve';

export interface ScanDevice {
  id: string;
  name?: string | null;
  /** The signal strength when the device was first found, in dBm. */
  rssi?: number | string | null;
}

// A spot is a device on the radar: a circle with the name of the device below.

/** The diameter of the circle of a spot, in points. */
export const spotSize = 46;
/** The smallest vertical distance between two spots that are above each other, in points. */
const spotHeight = 82;
/** The distance between the circle and the name of a spot, in points. */
export const nameGap = 5;
/** The height of the name of a spot, which can have two lines, in points. */
export const nameHeight = 28;

/** The top margin that centers a spot on its position, in points. */
export const spotTop = -(spotSize + nameGap + nameHeight) / 2;

/** Makes a name near the edge of the round radar narrower, so that the edge doesn't cut it off. */
export function getNameMargins({ left, top }: { left: string; top: string }, labelWidth: number, radarSize: number) {
  const distanceFromCenter = (position: string) => (Number.parseFloat(position) / 100 - 0.5) * radarSize;
  const x = distanceFromCenter(left);
  const y = distanceFromCenter(top);
  // The name is at the lower end of the spot's view, whose center is at the spot's position. `y` increases downwards.
  const nameBottom = -spotTop;
  const nameTop = nameBottom - nameHeight;
  const farthestY = Math.max(Math.abs(y + nameBottom), Math.abs(y + nameTop));
  /** Half the width of the radar at the height of the name. */
  const halfChord = Math.sqrt(Math.max(0, (radarSize / 2 - 3) ** 2 - farthestY ** 2));
  /** How far the name would reach beyond the edge. */
  const overhang = Math.max(0, Math.abs(x) + labelWidth / 2 - halfChord);
  const outerMargin = x > 0 ? 'marginRight' : 'marginLeft';
  return { maxWidth: labelWidth - overhang, [outerMargin]: overhang };
}

/** The eight cells around the center of a 3 × 3 grid, clockwise from the top, as steps to the right and down. */
// prettier-ignore
const squareOffsets = [[0, -1], [1, -1], [1, 0], [1, 1], [0, 1], [-1, 1], [-1, 0], [-1, -1]] as const;

/**
 * Returns the positions in the order of `devices`, in percent of the radar's width. The same devices always get the
 * same positions.
 */
export function radarLayout(devices: readonly ScanDevice[], radarSize: number) {
  const count = devices.length;
  const center = radarSize / 2;
  const labelWidth = getLabelWidth(count);
  const maxRadius = Math.min(center - labelWidth / 2 - 6, center - 58);
  const ring: Ring = { center, minRadius: 0.2 * center, maxRadius };

  const strongestFirst = [...devices].sort(
    (a, b) => getSignalStrength(b) - getSignalStrength(a) || a.id.localeCompare(b.id),
  );
  const points = placeBySignal(devices, strongestFirst, ring);
  pushApart(points, labelWidth, ring);

  // On a crowded radar, spots may still overlap now. Then they are spread evenly on a circle, and if they overlap there
  // too, in a square.
  const rearrange = (getOffset: (rank: number) => readonly [x: number, y: number]) => {
    for (const [rank, device] of strongestFirst.entries()) {
      const [x, y] = getOffset(rank);
      points[devices.indexOf(device)] = { x: center + x, y: center + y };
    }
  };
  const angleStep = (2 * Math.PI) / count;
  if (haveOverlap(points, labelWidth))
    rearrange(rank => [maxRadius * Math.sin(rank * angleStep), -maxRadius * Math.cos(rank * angleStep)]);
  if (haveOverlap(points, labelWidth) && count <= squareOffsets.length)
    rearrange(rank => {
      const [columns, rows] = squareOffsets[rank]!;
      return [labelWidth * columns, spotHeight * rows];
    });

  const toPercent = (length: number) => `${((length / radarSize) * 100).toFixed(2)}%` as const;
  return { labelWidth, spots: points.map(({ x, y }) => ({ left: toPercent(x), top: toPercent(y) })) };
}

/** The ring-shaped part of the radar in which the spots are placed. */
interface Ring {
  /** The horizontal and the vertical position of the center. */
  center: number;
  minRadius: number;
  maxRadius: number;
}

/** Returns the width of the names, in points. With many devices, there is less space for each. */
function getLabelWidth(deviceCount: number): number {
  if (deviceCount <= 4) return 104;
  return deviceCount <= 6 ? 92 : 84;
}

/** Returns the strength of a device's signal, in dBm. A text or a missing value counts as -70. */
const getSignalStrength = ({ rssi }: ScanDevice): number =>
  typeof rssi === 'number' && Number.isFinite(rssi) ? rssi : -70;

/** Places the devices around the center, beginning with the strongest: the weaker the signal, the farther out. */
function placeBySignal(
  devices: readonly ScanDevice[],
  strongestFirst: readonly ScanDevice[],
  { center, minRadius, maxRadius }: Ring,
): Point[] {
  const firstAngle = angleFromId(strongestFirst[0]?.id ?? '');
  return devices.map(device => {
    const rank = strongestFirst.indexOf(device);
    // 0 for -40 dBm or a stronger signal, 1 for -90 dBm or a weaker one.
    const weakness = (-40 - clamp(getSignalStrength(device), -90, -40)) / 50;
    const radius = minRadius + weakness * (maxRadius - minRadius);
    const alternatingShift = rank % 2 ? 6 : -6;
    const degrees = firstAngle + rank * (360 / devices.length) + alternatingShift;
    const radians = (degrees * Math.PI) / 180;
    return { x: center + radius * Math.cos(radians), y: center + radius * Math.sin(radians) };
  });
}

/** Returns an angle in degrees that looks random, but is always the same for the same id. */
function angleFromId(id: string): number {
  let angle = 0;
  for (const character of id.split('')) angle = (angle * 31 + character.charCodeAt(0)) % 360;
  return angle;
}

/** Moves the points until no two spots overlap, or until it has tried 40 times. */
function pushApart(points: Point[], labelWidth: number, ring: Ring): void {
  for (let round = 0; round < 40; round++) {
    let hadOverlaps = false;
    for (const [i, a] of points.entries()) {
      for (const b of points.slice(i + 1)) {
        const wasOverlapping = pushPairApart(a, b, labelWidth);
        if (wasOverlapping) hadOverlaps = true;
      }
    }
    for (const point of points) moveIntoRing(point, ring);
    if (!hadOverlaps) return;
  }
}

/** Moves two points away from each other if their spots overlap. Returns whether they overlapped. */
function pushPairApart(a: Point, b: Point, labelWidth: number): boolean {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  if (Math.abs(dx) >= labelWidth || Math.abs(dy) >= spotHeight) return false;
  // Not 0, because the steps below divide by these numbers.
  const distance = Math.hypot(dx, dy) || 0.001;
  const directionX = dx / distance;
  const directionY = dy / distance;
  // Removes at least half of the overlap. The next calls remove the rest.
  const push = Math.max(
    (labelWidth - Math.abs(dx)) / 2 / (Math.abs(directionX) || 0.001),
    (spotHeight - Math.abs(dy)) / 2 / (Math.abs(directionY) || 0.001),
  );
  a.x -= (directionX * push) / 2;
  a.y -= (directionY * push) / 2;
  b.x += (directionX * push) / 2;
  b.y += (directionY * push) / 2;
  return true;
}

/** Moves a point that is too near to the center, or too far from it, to the edge of the ring. */
function moveIntoRing(point: Point, { center, minRadius, maxRadius }: Ring): void {
  const dx = point.x - center;
  const dy = point.y - center;
  const distance = Math.hypot(dx, dy);
  if (distance === 0) return;
  const scale = clamp(distance, minRadius, maxRadius) / distance;
  point.x = center + dx * scale;
  point.y = center + dy * scale;
}

const haveOverlap = (points: readonly Point[], labelWidth: number): boolean =>
  points.some((a, i) => points.slice(i + 1).some(b => areOverlapping(a, b, labelWidth)));

/** Whether the name of one device covers the circle or the name of the other, or their circles overlap. */
function areOverlapping(a: Point, b: Point, labelWidth: number): boolean {
  const dx = Math.abs(b.x - a.x);
  const dy = Math.abs(b.y - a.y);
  const coversCircle = dx < (labelWidth + spotSize) / 2 && dy < spotSize + nameGap + nameHeight;
  const coversName = dx < labelWidth && dy < nameHeight;
  return coversCircle || coversName;
}
