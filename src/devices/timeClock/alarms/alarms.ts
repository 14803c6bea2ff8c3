/** Parses, formats and sends the alarms of a time clock. Their times are in the phone's time zone, not the clock's. */
import { DateUtils } from '../../../shell/dates';
import { joinTexts, t } from '../../../shell/i18n';
import { daysFromMask, getChongFuStr, weekdays } from '../../../widgets/wheels/week';
import type { BusyOverlay } from '../../kit/link/BusyOverlay';
import type { BrokerLink } from '../../kit/link/BrokerLink';
import { parseNumber } from '../../kit/readings/parseNumber';
import { findNextRun } from '../../kit/schedules/findNextRun';

/** `time` is in Unix seconds. If `weekMask` is 0, the alarm rings only once. */
export type ClockAlarmRecord = readonly [id: number, time: number, weekMask: number, enabled: number];

/** Leaves out invalid alarms. The app could not send them back correctly when the user changes them. */
export const parseAlarms = (list: unknown[]): ClockAlarmRecord[] =>
  list.map(parseAlarm).filter(alarm => alarm !== undefined);

function parseAlarm(entry: unknown): ClockAlarmRecord | undefined {
  if (!Array.isArray(entry) || entry.length !== 4) return undefined;
  const [id, time, weekMask, enabled] = entry.map(parseNumber) as [number, number, number, number];
  const isValidTime = !Number.isNaN(DateUtils.formatTimeZoneZero(time).getTime());
  const isValid = isValidTime && [id, time, weekMask, enabled].every(Number.isFinite);
  if (!isValid) return undefined;
  // Only the lowest seven bits stand for weekdays.
  return [id, time, weekMask & 127, enabled];
}

export const formatAlarmTime = (time: number): string =>
  DateUtils.formatDate(DateUtils.formatTimeZoneZero(time), 'hh:mm');

/**
 * Converts an alarm to a text. If an alarm that was sent and one that the clock lists have the same text, the clock has
 * stored the change. The text doesn't contain the date and the seconds, because the clock may change them.
 */
export const toComparableText = ([id, time, weekMask, enabled]: ClockAlarmRecord): string =>
  [id, formatAlarmTime(time), weekMask, enabled].join();

/** On which weekdays the alarm rings, as text for the user. */
export const formatRepeat = (weekMask: number): string =>
  weekMask ? joinTexts(t('SC100025'), getChongFuStr(daysFromMask(weekMask))) : t('NAOZHONG单次');

/** Returns "1" or "0" for each weekday, from Sunday. Empty for an alarm that rings only once. */
export const formatDayFlags = (weekMask: number): string =>
  weekMask ? weekdays.map(day => (weekMask >> day) & 1).join('') : '';

/**
 * Returns when an alarm that rings only once rings next, in Unix seconds. `time` is the time that the user has chosen,
 * and `storedAlarm` is the alarm before the change.
 */
export function getNextRingTime(time: number, storedAlarm: ClockAlarmRecord): number {
  const [, storedTime, storedWeekMask] = storedAlarm;
  const wasRepeating = storedWeekMask !== 0;
  // The date of a repeating alarm has no meaning.
  const storedDate = wasRepeating ? undefined : DateUtils.formatTimeZoneZero(storedTime);
  const nextRun = findNextRun(DateUtils.formatTimeZoneZero(time), new Date(), storedDate);
  return Math.floor(nextRun.getTime() / 1000);
}

/** Returns the alarm to send when the user taps its switch. */
export function createToggledAlarm(alarm: ClockAlarmRecord): ClockAlarmRecord {
  const [id, time, weekMask, enabled] = alarm;
  const isRepeating = weekMask !== 0;
  const nextTime = isRepeating ? time : getNextRingTime(time, alarm);
  const newState = enabled === 1 ? 0 : 1;
  return [id, nextTime, weekMask, newState];
}

/** Sends a changed alarm to the clock. `onSent` runs when the message was sent. */
export function sendAlarm(
  { mac, busy, link }: { mac: string | undefined; busy: BusyOverlay; link: BrokerLink },
  record: ClockAlarmRecord,
  onSent?: () => void,
): void {
  const text = `{"method":"add","alarm":[${record.join(',')}]}`;
  busy.showThenSend(link, () => {
    const isSent = link.publish(`Alarm${mac}`, text);
    if (isSent) onSent?.();
  });
}
