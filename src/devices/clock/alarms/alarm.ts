/** Parses and formats the clock's alarms. */
import { t } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { daysFromMask, maskFromDays, weekdayName, weekdays } from '../../../widgets/wheels/week';
import { asOptionalList, parseNumberFields } from '../listItems';

export interface Alarm {
  /** A single space means the default label. */
  label: string;
  hour: number;
  minute: number;
  /** The days on which the alarm repeats, with Sunday in bit 0. */
  weekMask: number;
  /** 1 if the alarm is on. All other values mean off. */
  enabled: number;
  /** Position in `bellNames`. */
  bell: number;
  /** 0: the alarm rings once. 1: it rings three times. */
  rings: number;
  /** Additional fields from newer clocks. They are sent back unchanged. */
  unknownFields: unknown[];
}
/** The fields of an alarm as a list, as the clock sends and receives them. */
export type AlarmRecord = readonly unknown[];

/** Parses an alarm. Returns `undefined` if any field is missing, because the app couldn't send the whole alarm back. */
export function parseAlarm(record: unknown): Alarm | undefined {
  const fields = asOptionalList(record) ?? [];
  const label = asOptionalText(fields[0]);
  const numbers = parseNumberFields(fields, { hour: 1, minute: 2, weekMask: 3, enabled: 4, bell: 5, rings: 6 });
  if (label === undefined || !numbers) return undefined;
  return { label, ...numbers, unknownFields: fields.slice(7) };
}

export const toAlarmRecord = ({
  label,
  hour,
  minute,
  weekMask,
  enabled,
  bell,
  rings,
  unknownFields,
}: Alarm): AlarmRecord => [label, hour, minute, weekMask, enabled, bell, rings, ...unknownFields];

/** Returns the label to show. A single space stands for the default label, "Alarm". */
export const alarmLabel = ({ label }: Alarm): string => (label === ' ' ? t('SHOUSHI闹钟') : label);

/** The names of the ringtones. The position of a ringtone is the code that the clock uses. */
export const bellNames = (): string[] => [
  t('WEATHER无声音'),
  t('WEATHER外婆桥'),
  t('WEATHER两只老虎'),
  t('WEATHER天空之城'),
  t('WEATHER小星星'),
  'My Soul',
];

const sunday = 0;
const workdays = [1, 2, 3, 4, 5];

/** Formats the days on which an alarm repeats ("chong fu"), from Monday to Sunday. */
export function getChongFuStr(weekMask: number): string {
  if (weekMask === maskFromDays(weekdays)) return t('WEATHER每天');
  if (weekMask === maskFromDays(workdays)) return t('WEATHER每个工作日');
  const days = daysFromMask(weekMask);
  const daysBeforeSunday = days.filter(day => day !== sunday).map(day => `${weekdayName(day)} `);
  return daysBeforeSunday.join('') + (days.includes(sunday) ? weekdayName(sunday) : '');
}
