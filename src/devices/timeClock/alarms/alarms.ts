/** The alarms that a time clock keeps. Their times are the phone's own: the clock's time zone plays no part. */
import { DateUtils, withDay } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';
import { daysFromMask, getChongFuStr, weekdays } from '../../../widgets/wheels/week';
import type { BusyOverlay } from '../../kit/link/BusyOverlay';
import type { DeviceLink } from '../../kit/link/DeviceLink';
import { numberOf } from '../../kit/readings/numberOf';

/** The time is in Unix seconds. A `weekMask` of 0 rings once. */
export type ClockAlarmRecord = readonly [id: number, time: number, weekMask: number, enabled: number];

/** What is not four numbers is left out: it could only be written back broken. */
export const parseAlarms = (list: unknown[]): ClockAlarmRecord[] =>
  list.flatMap(entry => {
    const numbers = Array.isArray(entry) ? entry.map(numberOf) : [];
    const [id = NaN, time = NaN, weekMask = NaN, enabled = NaN] = numbers;
    const isValidTime = !Number.isNaN(DateUtils.formatTimeZoneZero(time).getTime());
    return numbers.length === 4 && numbers.every(Number.isFinite) && isValidTime
      ? [[id, time, weekMask & 127, enabled] as const]
      : [];
  });

export const timeText = (time: number): string => DateUtils.formatDate(DateUtils.formatTimeZoneZero(time), 'hh:mm');

/** What tells whether a clock holds an alarm as it was sent: it may keep another day or second. */
export const toComparableText = ([id, time, ...rest]: ClockAlarmRecord): string => [id, timeText(time), ...rest].join();

export const repeatText = (weekMask: number): string =>
  weekMask ? joinTexts(t('SC100025'), getChongFuStr(daysFromMask(weekMask))) : t('NAOZHONG单次');

/** "1" or "0" for each day from Sunday on; empty for an alarm that rings once. */
export const formatDayFlags = (weekMask: number): string =>
  weekMask ? weekdays.map(day => (weekMask >> day) & 1).join('') : '';

/** When an alarm that rings once is written for: at its time of day, tomorrow if its moment has passed, else today. */
export function nextRingTime(time: number, now = new Date()): number {
  const instant = DateUtils.formatTimeZoneZero(time);
  const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + (instant < now ? 1 : 0), 12);
  return Math.floor(withDay(instant, day).getTime() / 1000);
}

export function createToggledAlarm(
  [id, time, weekMask, enabled]: ClockAlarmRecord,
  now = new Date(),
): ClockAlarmRecord {
  return [id, weekMask ? time : nextRingTime(time, now), weekMask, enabled === 1 ? 0 : 1];
}

/** Writes one slot. */
export function sendAlarm(
  { mac, busy, link }: { mac: string | undefined; busy: BusyOverlay; link: DeviceLink },
  record: ClockAlarmRecord,
  onSent?: () => void,
): void {
  const text = `{"method":"add","alarm":[${record.join(',')}]}`;
  busy.command(link, () => link.publish(`Alarm${mac}`, text) && onSent?.());
}
