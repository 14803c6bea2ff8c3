/** One alarm slot of the clock: its form on the wire, and its words. */
import { t } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { daysFromMask, weekdayName } from '../../../widgets/wheels/week';
import { asOptionalList, numbersAt } from '../listItems';

export interface Alarm {
  /** One blank is the clock's own default. */
  label: string;
  hour: number;
  minute: number;
  weekMask: number;
  /** Only 1 is on. */
  enabled: number;
  bell: number;
  /** 0 rings once, 1 three times. */
  rings: number;
  /** What a newer clock adds goes back to it as it came. */
  unknownFields: unknown[];
}
export type AlarmRecord = readonly unknown[];

/** Nothing for a slot that can't be read whole: writing it back would be guessing. */
export function parseAlarm(record: unknown): Alarm | undefined {
  const fields = asOptionalList(record) ?? [];
  const label = asOptionalText(fields[0]);
  const numbers = numbersAt(fields, { hour: 1, minute: 2, weekMask: 3, enabled: 4, bell: 5, rings: 6 });
  return label === undefined ? undefined : numbers && { label, ...numbers, unknownFields: fields.slice(7) };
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

export const alarmLabel = ({ label }: Alarm): string => (label === ' ' ? t('SHOUSHI闹钟') : label);

/** The clock knows each by its place. */
export const bells = (): string[] => [
  t('WEATHER无声音'),
  t('WEATHER外婆桥'),
  t('WEATHER两只老虎'),
  t('WEATHER天空之城'),
  t('WEATHER小星星'),
  'My Soul',
];

/** Monday first, Sunday last. */
export function getChongFuStr(weekMask: number): string {
  if (weekMask === 127) return t('WEATHER每天');
  if (weekMask === 62) return t('WEATHER每个工作日');
  const days = daysFromMask(weekMask & ~1).map(day => `${weekdayName(day)} `);
  return days.join('') + (weekMask & 1 ? weekdayName(0) : '');
}
