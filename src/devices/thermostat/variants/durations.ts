/** Lengths of time as the program and the record of runs tell them. What is no number reads "--". */
import { chinese } from '../../../shell/i18n';

export function convertMinutesToHoursAndMinutes(total: number): Record<'hours' | 'minutes', number | '--'> {
  return Number.isFinite(total)
    ? { hours: Math.floor(total / 60), minutes: Math.round((total % 60) * 100) / 100 }
    : { hours: '--', minutes: '--' };
}

export function minutesToHoursMinutes(total: number): string {
  const { hours, minutes } = convertMinutesToHoursAndMinutes(total);
  return hours === '--' ? hours : chinese(`${hours}小时${minutes}分钟`);
}

export const runtimeOf = (seconds = NaN): string => minutesToHoursMinutes(Math.round(seconds / 60));
