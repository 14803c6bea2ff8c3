/** The limits that come in pairs, a card each: what its two boxes show, and what an entry makes of the limits. */
import { chinese, t } from '../../../shell/i18n';
import { rawOf, shifted } from '../../kit/readings/decimals';
import { type Entry, frequencyEntry, plainEntry, secondsEntry } from '../entries';
import { dangWeiYuanShiValueToHz, typedGearValue, unitOf, xianShiZhi, xianShiZhiWithoutDanWei } from '../gears';
import type { Kind } from '../kinds';
import type { Limits } from '../protocol';

export interface Bound {
  /** Also its test id. */
  slot: keyof Limits;
  /** Of the keypad. */
  title: string;
  text: string;
  entry: Entry;
  entered: (number: string, unit: string) => Partial<Limits>;
}

export interface Range {
  title: string;
  hint: string;
  bounds: [lower: Bound, upper: Bound];
  /** Only frequencies are checked; all else goes out as it is typed. */
  isCrossed?: (limits: Limits) => boolean;
}

function frequencyBound(limits: Limits, end: 'Lower' | 'Upper', title: string): Bound {
  const [gearSlot, slot] = [`freq${end}Gear`, `freq${end}Value`] as const;
  const pair = [limits[gearSlot], limits[slot]] as const;
  return {
    slot,
    title,
    text: xianShiZhi(...pair),
    entry: frequencyEntry(xianShiZhiWithoutDanWei(...pair), unitOf(pair[0])),
    entered(number, unit) {
      const [gear, value] = typedGearValue(number, unit);
      return { [gearSlot]: gear, [slot]: value };
    },
  };
}

/** Held with its point moved so many places. */
function plainBound(
  limits: Limits,
  slot: keyof Limits,
  title: string,
  places: number,
  entryOf: (text: string) => Entry,
): Bound {
  const text = shifted(limits[slot], places) ?? '--';
  return { slot, title, text, entry: entryOf(text), entered: number => ({ [slot]: rawOf(number, places) ?? 0 }) };
}

const frequency = (limits: Limits): Range => ({
  title: `${t('频率范围')} (KHz)`,
  hint: '1Hz ~ 150KHz',
  bounds: [frequencyBound(limits, 'Lower', t('最小频率')), frequencyBound(limits, 'Upper', t('最大频率'))],
  isCrossed: next =>
    dangWeiYuanShiValueToHz(next.freqLowerGear, next.freqLowerValue) >=
    dangWeiYuanShiValueToHz(next.freqUpperGear, next.freqUpperValue),
});

function duty(limits: Limits): Range {
  const bound = (slot: keyof Limits) => plainBound(limits, slot, t('占空比'), 1, text => plainEntry(text, '%', 6, 1));
  return { title: `${t('占空比范围')} (%)`, hint: '0.1% ~ 100.0%', bounds: [bound('dutyLower'), bound('dutyUpper')] };
}

const pulseTime =
  (sign: 'positive' | 'negative', name: string) =>
  (limits: Limits): Range => ({
    title: chinese(`${name}时间 (秒)`),
    hint: '00.000 ~ 65.535',
    bounds: [
      plainBound(limits, `${sign}PulseMin`, chinese(`${name}最小`), 3, secondsEntry),
      plainBound(limits, `${sign}PulseMax`, chinese(`${name}最大`), 3, secondsEntry),
    ],
  });

export const ranges: Record<Kind['name'], readonly ((limits: Limits) => Range)[]> = {
  dual: [frequency, duty],
  single: [frequency, duty, pulseTime('positive', chinese('正脉冲')), pulseTime('negative', chinese('负脉冲'))],
};
