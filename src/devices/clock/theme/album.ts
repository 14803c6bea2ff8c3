/** What a clock reports of its photo album. */
import { numberAt } from '../lists';

export interface Album {
  /** For each slot, whether it holds a photo. */
  slots: boolean[];
  /** A clock that names its capacity has its photos selected before anything is done with them. */
  selectable: boolean;
  autoPlay: boolean;
  /** Seconds for each photo. */
  speed?: number;
  effect?: number;
  /** Of a photo, in pixels. */
  width?: number;
  height?: number;
}

const upTo = (most: number, number: number | undefined) =>
  number !== undefined && Number.isInteger(number) && number >= 0 && number <= most ? number : undefined;

/** As much as the header of a picture file can hold. */
const longestSide = 2047;
const mostSlots = 256;

export function albumOf(param: unknown): Album | undefined {
  const mask = upTo(Number.MAX_SAFE_INTEGER, numberAt(param, 0));
  if (mask === undefined) return undefined;
  const digits = mask.toString(2).padStart(12, '0');
  const capacity = upTo(mostSlots, numberAt(param, 5));
  return {
    slots: Array.from({ length: capacity ?? digits.length }, (_, slot) => digits.at(-1 - slot) === '1'),
    selectable: capacity !== undefined,
    autoPlay: numberAt(param, 1) === 1,
    speed: numberAt(param, 3),
    effect: numberAt(param, 4),
    width: upTo(longestSide, numberAt(param, 6)) || undefined,
    height: upTo(longestSide, numberAt(param, 7)) || undefined,
  };
}
