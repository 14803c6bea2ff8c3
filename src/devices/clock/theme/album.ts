/** Parses a clock's report about its photo album. */
import { numberAt } from '../listItems';

export interface Album {
  /** For each slot, whether it holds a photo. */
  slots: boolean[];
  /** Whether the user must tap a photo to see its buttons. This applies to clocks that report their number of slots. */
  mustSelectFirst: boolean;
  autoPlay: boolean;
  /** How long each photo is shown, in seconds. */
  speed?: number;
  effect?: number;
  /** Size of a photo in pixels. */
  width?: number;
  height?: number;
}

const parseIntegerUpTo = (max: number, number: number | undefined) =>
  number !== undefined && Number.isInteger(number) && number >= 0 && number <= max ? number : undefined;

/**
 * The maximum width and height of a photo, in pixels. The header of the clock's photo format has 11 bits for each side.
 */
const maxSide = 2047;
const maxSlots = 256;

export function parseAlbum(param: unknown): Album | undefined {
  const mask = parseIntegerUpTo(Number.MAX_SAFE_INTEGER, numberAt(param, 0));
  if (mask === undefined) return undefined;
  // The last digit belongs to the first slot.
  const slotBits = mask.toString(2).padStart(12, '0');
  const capacity = parseIntegerUpTo(maxSlots, numberAt(param, 5));
  return {
    slots: Array.from({ length: capacity ?? slotBits.length }, (_, slot) => slotBits.at(-1 - slot) === '1'),
    mustSelectFirst: capacity !== undefined,
    autoPlay: numberAt(param, 1) === 1,
    speed: numberAt(param, 3),
    effect: numberAt(param, 4),
    width: parseIntegerUpTo(maxSide, numberAt(param, 6)) || undefined,
    height: parseIntegerUpTo(maxSide, numberAt(param, 7)) || undefined,
  };
}
