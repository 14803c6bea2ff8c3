/** The alarms that a time clock keeps. Their times are the phone's own: the clock's time zone plays no part. */
import { DateUtils, withDay } from '../../../shell/dates';
import { joined, t } from '../../../shell/i18n';
import { daysOfMask, getChongFuStr, weekdays } from '../../../widgets/wheels/week';
import type { Busy } from '../../kit/line/Busy';
import type { DeviceLink } from '../../kit/line/DeviceLink';
import { numberOf } from '../../kit/readings/numberOf';

/** The time is in Unix seconds. A `weekMask` of 0 rings once. */
export type ClockAlarmRecord = readonly [id: number, time: number, weekMask: number, enabled: number];

/** What is not four numbers is left out: it could only be written back broken. */
export const readAlarms = (list: unknown[]): ClockAlarmRecord[] =>
  list.flatMap(said => {
    const numbers = Array.isArray(said) ? said.map(numberOf) : [];
    const [id = NaN, time = NaN, weekMask = NaN, enabled = NaN] = numbers;
    const isInstant = !Number.isNaN(DateUtils.formatTimeZoneZero(time).getTime());
    return numbers.length === 4 && numbers.every(Number.isFinite) && isInstant
      ? [[id, time, weekMask & 127, enabled] as const]
      : [];
  });

export const timeText = (time: number): string => DateUtils.formatDate(DateUtils.formatTimeZoneZero(time), 'hh:mm');

/** What tells whether a clock holds an alarm as it was sent: it may keep another day or second. */
export const slotText = ([id, time, ...rest]: ClockAlarmRecord): string => [id, timeText(time), ...rest].join();

export const repeatText = (weekMask: number): string =>
  weekMask ? joined(t('SC100025'), getChongFuStr(daysOfMask(weekMask))) : t('NAOZHONG单次');

/** "1" or "0" for each day from Sunday on; empty for an alarm that rings once. */
export const dayText = (weekMask: number): string =>
  weekMask ? weekdays.map(day => (weekMask >> day) & 1).join('') : '';

/** When an alarm that rings once is written for: at its time of day, tomorrow if its moment has passed, else today. */
export function onceAt(time: number, now = new Date()): number {
  const instant = DateUtils.formatTimeZoneZero(time);
  const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + (instant < now ? 1 : 0), 12);
  return Math.floor(withDay(instant, day).getTime() / 1000);
}

export function toggled([id, time, weekMask, enabled]: ClockAlarmRecord, now = new Date()): ClockAlarmRecord {
  return [id, weekMask ? time : onceAt(time, now), weekMask, enabled === 1 ? 0 : 1];
}

/** Writes one slot. */
export function writeAlarm(
  { mac, busy, link }: { mac: string | undefined; busy: Busy; link: DeviceLink },
  record: ClockAlarmRecord,
  sent?: () => void,
): void {
  const text = `{"method":"add","alarm":[${record.join(',')}]}`;
  busy.command(link, () => link.publish(`Alarm${mac}`, text) && sent?.());
}
