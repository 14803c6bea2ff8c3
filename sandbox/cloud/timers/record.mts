/** A timer, delay or loop as the back end keeps it, and what it has to do in a given minute. */

export const [ONCE, WEEKLY, DELAY, LOOP] = ['0', '1', '2', '3'];
export const ENABLED = '0';

export interface TimerRecord {
  businessId: string;
  userDeviceBusinessId: string;
  type: string;
  state: string;
  /** Which output of the device is meant; empty where it has one. */
  fenLu: string;
  /** "1" once it has run. */
  zhiXingWanCheng: string;
  /** Epoch milliseconds: the start, or a weekly timer's time of day. */
  kaiShiTime?: number;
  /** Epoch milliseconds: when a once timer or delay runs. */
  zhiXingTime?: number;
  /** Character 0 is Sunday. */
  xingQi?: string;
  zhiXingCommandBusinessid?: string;
  yanShiTian?: string;
  yanShiXiaoShi?: string;
  yanShiFenZhong?: string;
  kaiShiZhiXingCommandid?: string;
  suiHouZhiXingCommandid?: string;
  /** A loop's whole round, as hours, "|" and minutes. */
  zhouQiShiChang?: string;
  /** From a round's start to its follow-up, as two digits of hours and two of minutes. */
  suiHouShiJian?: string;
}

export const minuteOf = (time: number) => Math.floor(time / 60_000);

export function loopMinutes({ zhouQiShiChang = '0|0' }: TimerRecord) {
  const [hours, minutes] = zhouQiShiChang.split('|');
  return Number(hours) * 60 + Number(minutes);
}

const timeOfDay = (date: Date) => date.getHours() * 60 + date.getMinutes();

/** The id of the command that is due, which may be empty; undefined when the record has nothing to do. */
export function dueCommand(record: TimerRecord, now: number): string | undefined {
  const { type, kaiShiTime = NaN, zhiXingTime = NaN, zhiXingCommandBusinessid: command = '' } = record;
  if (record.state !== ENABLED) return undefined;
  if (type === WEEKLY) {
    const today = new Date(now);
    const isDue = record.xingQi?.[today.getDay()] === '1' && timeOfDay(today) === timeOfDay(new Date(kaiShiTime));
    return isDue ? command : undefined;
  }
  if (type !== LOOP)
    return record.zhiXingWanCheng === '0' && minuteOf(zhiXingTime) === minuteOf(now) ? command : undefined;

  const minutesSinceStart = minuteOf(now) - minuteOf(kaiShiTime);
  if (!(minutesSinceStart >= 0)) return undefined;
  const { suiHouShiJian: followUp = '0000' } = record;
  const minute = minutesSinceStart % loopMinutes(record);
  if (minute === 0) return record.kaiShiZhiXingCommandid ?? '';
  if (minute !== Number(followUp.slice(0, 2)) * 60 + Number(followUp.slice(2))) return undefined;
  return record.suiHouZhiXingCommandid ?? '';
}
