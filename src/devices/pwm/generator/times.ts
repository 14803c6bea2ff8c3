/** Formats the run time and the pulse durations of a generator. */
import { formatBase60 } from '../../../shell/dates';
import { formatRawNumber } from '../../kit/readings/decimals';

/** Formats a run time as hh:mm. There can be more than 24 hours. */
export const formatSecondsToHoursMinutes = (seconds: number): string =>
  formatBase60(Math.floor(Math.max(0, seconds) / 60));

/** Converts milliseconds to seconds, with at least two digits before the decimal point: "01.500". */
export function formatDividedBy1000(ms: number): string {
  const seconds = formatRawNumber(ms, 3);
  if (seconds === undefined) return '--';
  const sign = seconds.startsWith('-') ? '-' : '';
  const digits = seconds.slice(sign.length);
  return sign + digits.padStart('00.000'.length, '0');
}
