/** The two spans of a loop, as the editor holds them and as the back end keeps them. */
import { twoDigits } from '../../../shell/dates';

export interface Span {
  hours: number;
  minutes: number;
}

export interface LoopSpans {
  /** The period, without the follow-up time. */
  zhouQi: Span;
  /** From the start command to the follow-up command. */
  suiHou: Span;
}

export const emptySpan: Span = { hours: 0, minutes: 0 };
export const totalMinutes = ({ hours, minutes }: Span): number => hours * 60 + minutes;

/** The back end wants the whole round, its hours and its minutes summed apart: "1|75". */
export const encodeLoop = ({ zhouQi, suiHou }: LoopSpans) => ({
  zhouQiShiChang: `${zhouQi.hours + suiHou.hours}|${zhouQi.minutes + suiHou.minutes}`,
  suiHouShiJian: twoDigits(suiHou.hours) + twoDigits(suiHou.minutes),
});

function parseSpan(pattern: RegExp, text: string): Span {
  const [, hours = 0, minutes = 0] = pattern.exec(text) ?? [];
  return { hours: Number(hours), minutes: Number(minutes) };
}

/** In the two digits that its field has. */
const subtract = (sum: number, part: number) => Math.max(0, sum - part) % 100;

export function decodeLoop(zhouQiShiChang = '', suiHouShiJian = ''): LoopSpans {
  const round = parseSpan(/^(\d{1,9})\|(\d{1,9})$/, zhouQiShiChang);
  const suiHou = parseSpan(/^(\d\d)(\d\d)$/, suiHouShiJian);
  if (totalMinutes(round) < totalMinutes(suiHou)) return { zhouQi: emptySpan, suiHou };
  return {
    zhouQi: { hours: subtract(round.hours, suiHou.hours), minutes: subtract(round.minutes, suiHou.minutes) },
    suiHou,
  };
}
