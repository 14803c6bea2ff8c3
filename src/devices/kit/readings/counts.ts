/** How full the lists of a program store are. */
import { numberOf } from './numberOf';
import { itemAt } from './readings';

/** The lists by their codes, which are also the order of the pairs in the reply to "rAiTotal". */
export const AiListType = { sequences: 0, scans: 1, intervals: 2, actions: 3, timers: 4, loopTimers: 5 } as const;
export type AiListType = (typeof AiListType)[keyof typeof AiListType];

export interface Count {
  current: number;
  total: number;
}

export function parseCount(pairs: unknown, type: AiListType): Count | undefined {
  const pair = itemAt(pairs, type);
  const count = { current: numberOf(itemAt(pair, 0)), total: numberOf(itemAt(pair, 1)) };
  return count.current >= 0 && count.total >= 0 ? count : undefined;
}

export const formatCount = (count: Count | undefined): string => (count ? `${count.current}/${count.total}` : '--/--');
