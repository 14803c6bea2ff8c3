/** How many entries are in each program list of a device, and how many fit into the list. */
import { parseNumber } from './parseNumber';
import { itemAt } from './readings';

/** The codes of the program lists. The reply to "rAiTotal" has a [current, total] pair for each list, in this order. */
export const AiListType = { sequences: 0, scans: 1, intervals: 2, actions: 3, timers: 4, loopTimers: 5 } as const;
export type AiListType = (typeof AiListType)[keyof typeof AiListType];

export interface EntryCount {
  current: number;
  /** The number of entries that fit into the list. */
  total: number;
}

/** Parses one of the [current, total] pairs that a device reports. */
export function parseEntryCount(pairs: unknown, position: number): EntryCount | undefined {
  const pair = itemAt(pairs, position);
  const count = { current: parseNumber(itemAt(pair, 0)), total: parseNumber(itemAt(pair, 1)) };
  return count.current >= 0 && count.total >= 0 ? count : undefined;
}

export const formatEntryCount = (count: EntryCount | undefined): string =>
  count ? `${count.current}/${count.total}` : '--/--';
