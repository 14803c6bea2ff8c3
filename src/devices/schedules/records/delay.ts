/** Calculates the times of a delay, and formats them for the back end. */
import { clamp } from '../../../shell/clamp';
import { DateUtils } from '../../../shell/dates';
import type { DingShiRecord } from './record';

export interface Duration {
  day: number;
  hour: number;
  minute: number;
}

/** The highest number on each of the three wheels. */
export const maxDuration: Duration = { day: 365, hour: 23, minute: 59 };

const parseDurationPart = (text: string | undefined, max: number) =>
  clamp(Number.parseInt(text ?? '', 10) || 0, 0, max);

export const parseDuration = (record: Partial<DingShiRecord>): Duration => ({
  day: parseDurationPart(record.yanShiTian, maxDuration.day),
  hour: parseDurationPart(record.yanShiXiaoShi, maxDuration.hour),
  minute: parseDurationPart(record.yanShiFenZhong, maxDuration.minute),
});

export interface DelayTimes {
  kaiShiTime: Date;
  zhiXingTime: Date;
}

/**
 * "Calculate the start time": returns the present time, and the time when the command runs. Adding days keeps the time
 * of day, even if summer time begins or ends meanwhile. Hours and minutes are always exact.
 */
export function jiSuanKaiShiShiJian({ day, hour, minute }: Duration): DelayTimes {
  const kaiShiTime = new Date();
  const sameTimeOfDay = new Date(kaiShiTime);
  // When summer time ends, an hour occurs twice, and `setDate` moves a time in the second of these hours to the first.
  if (day) sameTimeOfDay.setDate(sameTimeOfDay.getDate() + day);
  // A delay of 0 minutes lasts one minute. Otherwise it would be over before the back end receives it.
  const isZero = !day && !hour && !minute;
  const minutes = isZero ? 1 : hour * 60 + minute;
  return { kaiShiTime, zhiXingTime: new Date(sameTimeOfDay.getTime() + minutes * 60_000) };
}

/** Returns the fields of a delay for a request. They must match each other, so always send all of them. */
export const formatDelay = ({ day, hour, minute }: Duration, { kaiShiTime, zhiXingTime }: DelayTimes) => ({
  yanShiTian: String(day),
  yanShiXiaoShi: String(hour),
  yanShiFenZhong: String(minute),
  kaiShiTime: DateUtils.formatBjTime(kaiShiTime),
  zhiXingTime: DateUtils.formatBjTime(zhiXingTime),
});
