/** Formats the run time and the pulse durations of a generator. */
import { formatBase60 } from '../../../shell/dates';
import { shiftAndRound } from '../../kit/readings/decimals';

/** There can be more than 24 hours. */
export const formatSecondsToHoursMinutes = (seconds: number): string =>
  formatBase60(Math.floor(Math.max(0, seconds) / 60));

/** Converts milliseconds to seconds, with at least two digits before the decimal point: "01.500". */
export const formatDividedBy1000 = (ms: number): string =>
  shiftAndRound(ms, 3, 3)?.replace(/^(-?)(\d\.)/, '$10$2') ?? '--';
