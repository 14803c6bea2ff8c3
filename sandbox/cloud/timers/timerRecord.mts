/**
 * A timer, delay or loop as the back end stores it, and a function that finds out which command is due. A delay sends a
 * single command after a certain time. A loop sends two commands to the device again and again.
 */

/** The values of `type`: a timer that runs once, a weekly timer, a delay and a loop. */
export const [ONCE, WEEKLY, DELAY, LOOP] = ['0', '1', '2', '3'];
/** The `state` of an enabled record. */
export const ENABLED = '0';

export interface TimerRecord {
  businessId: string;
  /** The id that the device has in the user's account. */
  userDeviceBusinessId: string;
  /** `ONCE`, `WEEKLY`, `DELAY` or `LOOP`. */
  type: string;
  /** `ENABLED`, or "1" for a disabled record. */
  state: string;
  /** The number of the output to switch. Empty if the device has only one output. */
  fenLu: string;
  /** "1" if the record has run, "0" if not. */
  zhiXingWanCheng: string;
  /**
   * The start of a delay or loop, or the time of a weekly timer, in epoch milliseconds. For a weekly timer, the date is
   * ignored.
   */
  kaiShiTime?: number;
  /** When a delay ends, or when a timer that runs once is due, in epoch milliseconds. */
  zhiXingTime?: number;
  /**
   * The weekdays of a weekly timer: one digit for each day, starting with Sunday. "1" means that the timer runs on this
   * day. The eighth digit is ignored.
   */
  xingQi?: string;
  /** The id of the command that a timer or delay sends. */
  zhiXingCommandBusinessid?: string;
  /** The number of days in the duration of a delay. */
  yanShiTian?: string;
  /** The number of hours in the duration of a delay. */
  yanShiXiaoShi?: string;
  /** The number of minutes in the duration of a delay. */
  yanShiFenZhong?: string;
  /** The id of the command that a loop sends at the start of each period. */
  kaiShiZhiXingCommandid?: string;
  /** The id of the second command that a loop sends in each period. */
  suiHouZhiXingCommandid?: string;
  /** The period of a loop: hours, "|" and minutes. */
  zhouQiShiChang?: string;
  /** The time from the start of a loop's period to the second command: "0130" is 1 h 30 min. */
  suiHouShiJian?: string;
}

/** Converts a time in epoch milliseconds to minutes since 1970, rounded down. */
export const toWholeMinutes = (time: number) => Math.floor(time / 60_000);

/** Returns the period of a loop in minutes. */
export function parseLoopPeriod({ zhouQiShiChang = '0|0' }: TimerRecord) {
  const [hours, minutes] = zhouQiShiChang.split('|');
  return Number(hours) * 60 + Number(minutes);
}

const getMinuteOfDay = (date: Date) => date.getHours() * 60 + date.getMinutes();

/**
 * Returns the id of the command that is due in this minute, or `undefined` if the record isn't due. The id is empty if
 * the user hasn't chosen a command.
 */
export function findDueCommand(record: TimerRecord, now: number): string | undefined {
  if (record.state !== ENABLED) return undefined;
  if (record.type === LOOP) return findDueLoopCommand(record, now);
  const isDue = record.type === WEEKLY ? isWeeklyTimerDue(record, now) : isSingleRunDue(record, now);
  return isDue ? (record.zhiXingCommandBusinessid ?? '') : undefined;
}

function isWeeklyTimerDue({ kaiShiTime = NaN, xingQi }: TimerRecord, now: number) {
  const today = new Date(now);
  return xingQi?.[today.getDay()] === '1' && getMinuteOfDay(today) === getMinuteOfDay(new Date(kaiShiTime));
}

/** Returns whether a delay, or a timer that runs once, is due in this minute. */
function isSingleRunDue({ zhiXingTime = NaN, zhiXingWanCheng }: TimerRecord, now: number) {
  return zhiXingWanCheng === '0' && toWholeMinutes(zhiXingTime) === toWholeMinutes(now);
}

/** Returns the id of the command that the loop sends in this minute, or `undefined` if it sends none. */
function findDueLoopCommand(record: TimerRecord, now: number) {
  const { kaiShiTime = NaN, suiHouShiJian = '0000' } = record;
  const minutesSinceStart = toWholeMinutes(now) - toWholeMinutes(kaiShiTime);
  const hasStarted = minutesSinceStart >= 0;
  if (!hasStarted) return undefined;
  const minuteOfPeriod = minutesSinceStart % parseLoopPeriod(record);
  const secondCommandMinute = Number(suiHouShiJian.slice(0, 2)) * 60 + Number(suiHouShiJian.slice(2));
  if (minuteOfPeriod === 0) return record.kaiShiZhiXingCommandid ?? '';
  if (minuteOfPeriod === secondCommandMinute) return record.suiHouZhiXingCommandid ?? '';
  return undefined;
}
