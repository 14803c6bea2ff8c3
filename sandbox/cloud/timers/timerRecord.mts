/** A timer, delay or loop as the back end stores it, and the command that is due at a given time. */

/** The values of `type`: a timer that runs once, a weekly timer, a delay and a loop. */
export const [ONCE, WEEKLY, DELAY, LOOP] = ['0', '1', '2', '3'];
/** The `state` of an enabled record. */
export const ENABLED = '0';

export interface TimerRecord {
  businessId: string;
  userDeviceBusinessId: string;
  type: string;
  state: string;
  /** The output of the device that is switched. Empty if the device has only one. */
  fenLu: string;
  /** Whether it has run: "0" or "1". */
  zhiXingWanCheng: string;
  /** The start, in epoch milliseconds. Only the time of day counts for a weekly timer. */
  kaiShiTime?: number;
  /** When a delay or a timer that runs once is due, in epoch milliseconds. */
  zhiXingTime?: number;
  /** The weekdays of a weekly timer: "1" for each day on which it runs, from Sunday on. */
  xingQi?: string;
  /** The id of the command that a timer or delay sends. */
  zhiXingCommandBusinessid?: string;
  /** The days of a delay. */
  yanShiTian?: string;
  /** The hours of a delay. */
  yanShiXiaoShi?: string;
  /** The minutes of a delay. */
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

export const toWholeMinutes = (time: number) => Math.floor(time / 60_000);

export function parseLoopMinutes({ zhouQiShiChang = '0|0' }: TimerRecord) {
  const [hours, minutes] = zhouQiShiChang.split('|');
  return Number(hours) * 60 + Number(minutes);
}

const minuteOfDay = (date: Date) => date.getHours() * 60 + date.getMinutes();

/** Returns the id of the command that is due now. It may be empty. Returns `undefined` if nothing is due. */
export function findDueCommand(record: TimerRecord, now: number): string | undefined {
  if (record.state !== ENABLED) return undefined;
  if (record.type === LOOP) return findDueLoopCommand(record, now);
  const isDue = record.type === WEEKLY ? isWeeklyTimerDue(record, now) : isSingleRunDue(record, now);
  return isDue ? (record.zhiXingCommandBusinessid ?? '') : undefined;
}

function isWeeklyTimerDue({ kaiShiTime = NaN, xingQi }: TimerRecord, now: number) {
  const today = new Date(now);
  return xingQi?.[today.getDay()] === '1' && minuteOfDay(today) === minuteOfDay(new Date(kaiShiTime));
}

/** For a delay, or a timer that runs once. */
function isSingleRunDue({ zhiXingTime = NaN, zhiXingWanCheng }: TimerRecord, now: number) {
  return zhiXingWanCheng === '0' && toWholeMinutes(zhiXingTime) === toWholeMinutes(now);
}

function findDueLoopCommand(record: TimerRecord, now: number) {
  const { kaiShiTime = NaN, suiHouShiJian = '0000' } = record;
  const minutesSinceStart = toWholeMinutes(now) - toWholeMinutes(kaiShiTime);
  const hasStarted = minutesSinceStart >= 0;
  if (!hasStarted) return undefined;
  const minuteOfPeriod = minutesSinceStart % parseLoopMinutes(record);
  const secondCommandMinute = Number(suiHouShiJian.slice(0, 2)) * 60 + Number(suiHouShiJian.slice(2));
  if (minuteOfPeriod === 0) return record.kaiShiZhiXingCommandid ?? '';
  if (minuteOfPeriod === secondCommandMinute) return record.suiHouZhiXingCommandid ?? '';
  return undefined;
}
