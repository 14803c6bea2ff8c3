/** A generator's run time and pulse times as texts. */
import { formatBase60 } from '../../../shell/dates';
import { shiftAndRound } from '../../kit/readings/decimals';

/** The hours don't wrap. */
export const formatSecondsToHoursMinutes = (seconds: number): string =>
  formatBase60(Math.floor(Math.max(0, seconds) / 60));

/** In seconds, with two digits before the point at least: 01.500. */
export const formatDividedBy1000 = (ms: number): string =>
  shiftAndRound(ms, 3, 3)?.replace(/^(-?)(\d\.)/, '$10$2') ?? '--';
