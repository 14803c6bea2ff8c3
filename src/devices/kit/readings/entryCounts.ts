/** How many entries the program lists of a device have, and how many fit into them. */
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

export function parseEntryCount(pairs: unknown, position: number): EntryCount | undefined {
  const pair = itemAt(pairs, position);
  const count = { current: parseNumber(itemAt(pair, 0)), total: parseNumber(itemAt(pair, 1)) };
  return count.current >= 0 && count.total >= 0 ? count : undefined;
}

export const formatEntryCount = (count: EntryCount | undefined): string =>
  count ? `${count.current}/${count.total}` : '--/--';
