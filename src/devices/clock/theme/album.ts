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

/** Returns the number if it is an integer from 0 to `max`, otherwise `undefined`. */
function parseIntegerUpTo(max: number, number: number | undefined): number | undefined {
  const isValid = number !== undefined && Number.isInteger(number) && number >= 0 && number <= max;
  return isValid ? number : undefined;
}

/**
 * The maximum width and height of a photo, in pixels. The header of the clock's photo format has 11 bits for each side.
 */
const maxSide = 2047;
const maxSlots = 256;
/** The positions of the values in the clock's report. */
const positions = { usedSlots: 0, autoPlay: 1, speed: 3, effect: 4, slotCount: 5, width: 6, height: 7 };

export function parseAlbum(param: unknown): Album | undefined {
  const usedSlots = parseIntegerUpTo(Number.MAX_SAFE_INTEGER, numberAt(param, positions.usedSlots));
  if (usedSlots === undefined) return undefined;
  // One digit for each slot, from the last to the first: "1" if it holds a photo. Clocks that don't report their number
  // of slots have at least twelve.
  const digits = usedSlots.toString(2).padStart(12, '0');
  const slotCount = parseIntegerUpTo(maxSlots, numberAt(param, positions.slotCount));
  return {
    slots: Array.from({ length: slotCount ?? digits.length }, (_, slot) => digits.at(-1 - slot) === '1'),
    mustSelectFirst: slotCount !== undefined,
    autoPlay: numberAt(param, positions.autoPlay) === 1,
    speed: numberAt(param, positions.speed),
    effect: numberAt(param, positions.effect),
    // A size of 0 counts as unknown.
    width: parseIntegerUpTo(maxSide, numberAt(param, positions.width)) || undefined,
    height: parseIntegerUpTo(maxSide, numberAt(param, positions.height)) || undefined,
  };
}
