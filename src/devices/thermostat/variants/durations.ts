/** Formats durations. A duration that isn't a number becomes "--". */
import { keepChinese } from '../../../shell/i18n';

export function convertMinutesToHoursAndMinutes(totalMinutes: number): Record<'hours' | 'minutes', number | '--'> {
  return Number.isFinite(totalMinutes)
    ? { hours: Math.floor(totalMinutes / 60), minutes: Math.round((totalMinutes % 60) * 100) / 100 }
    : { hours: '--', minutes: '--' };
}

export function minutesToHoursMinutes(totalMinutes: number): string {
  const { hours, minutes } = convertMinutesToHoursAndMinutes(totalMinutes);
  return hours === '--' ? hours : keepChinese(`${hours}小时${minutes}分钟`);
}

export const formatRuntime = (seconds = NaN): string => minutesToHoursMinutes(Math.round(seconds / 60));
