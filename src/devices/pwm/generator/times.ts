/** A generator's run time and pulse times as texts. */
import { scaled } from '../../kit/readings/decimals';

/** The hours don't wrap. */
export function formatSecondsToHoursMinutes(seconds: number): string {
  const minutes = Math.floor(Math.max(0, seconds) / 60);
  return [Math.floor(minutes / 60), minutes % 60].map(part => String(part).padStart(2, '0')).join(':');
}

/** In seconds, with two digits before the point at least: 01.500. */
export const formatDividedBy1000 = (ms: number): string => scaled(ms, 3, 3)?.replace(/^(-?)(\d\.)/, '$10$2') ?? '--';
