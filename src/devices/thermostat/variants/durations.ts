/** Formats durations. A duration that isn't a number becomes "--". */
import { keepChinese } from '../../../shell/i18n';

export function convertMinutesToHoursAndMinutes(totalMinutes: number): Record<'hours' | 'minutes', number | '--'> {
  if (!Number.isFinite(totalMinutes)) return { hours: '--', minutes: '--' };
  const hours = Math.floor(totalMinutes / 60);
  const minutes = totalMinutes % 60;
  const minutesWithTwoDecimals = Math.round(minutes * 100) / 100;
  return { hours, minutes: minutesWithTwoDecimals };
}

export function minutesToHoursMinutes(totalMinutes: number): string {
  const { hours, minutes } = convertMinutesToHoursAndMinutes(totalMinutes);
  return hours === '--' ? hours : keepChinese(`${hours}小时${minutes}分钟`);
}

export const formatRuntime = (seconds = NaN): string => minutesToHoursMinutes(Math.round(seconds / 60));
