/** Converts the two times of a loop between the format of the editor and that of the back end. */
import { twoDigits } from '../../../shell/dates';

export interface TimeSpan {
  hours: number;
  minutes: number;
}

export interface LoopTimes {
  /** The time from the follow-up command to the next start command. Without a follow-up command, the whole period. */
  zhouQi: TimeSpan;
  /** The time from the start command to the follow-up command. Zero if there is no follow-up command. */
  suiHou: TimeSpan;
}

export const zeroTimeSpan: TimeSpan = { hours: 0, minutes: 0 };
export const totalMinutes = ({ hours, minutes }: TimeSpan): number => hours * 60 + minutes;

/**
 * The back end stores the whole period as `zhouQiShiChang`. The hours and the minutes are added separately, so 45 plus
 * 30 minutes are "0|75". `suiHouShiJian` has two digits for the hours and two for the minutes.
 */
export const formatLoopTimes = ({ zhouQi, suiHou }: LoopTimes) => ({
  zhouQiShiChang: `${zhouQi.hours + suiHou.hours}|${zhouQi.minutes + suiHou.minutes}`,
  suiHouShiJian: twoDigits(suiHou.hours) + twoDigits(suiHou.minutes),
});

function parseTimeSpan(pattern: RegExp, text: string): TimeSpan {
  const [, hours = 0, minutes = 0] = pattern.exec(text) ?? [];
  return { hours: Number(hours), minutes: Number(minutes) };
}

/** Keeps only two digits, because the inputs for hours and minutes show no more. */
const subtractAndKeepTwoDigits = (sum: number, part: number) => Math.max(0, sum - part) % 100;

export function parseLoopTimes(zhouQiShiChang = '', suiHouShiJian = ''): LoopTimes {
  const wholePeriod = parseTimeSpan(/^(\d{1,9})\|(\d{1,9})$/, zhouQiShiChang);
  const suiHou = parseTimeSpan(/^(\d\d)(\d\d)$/, suiHouShiJian);
  const isPeriodTooShort = totalMinutes(wholePeriod) < totalMinutes(suiHou);
  if (isPeriodTooShort) return { zhouQi: zeroTimeSpan, suiHou };
  return {
    zhouQi: {
      hours: subtractAndKeepTwoDigits(wholePeriod.hours, suiHou.hours),
      minutes: subtractAndKeepTwoDigits(wholePeriod.minutes, suiHou.minutes),
    },
    suiHou,
  };
}
