/** The limits that come in pairs, a card each: what its two boxes show, and what an entry makes of the limits. */
import { keepChinese, t } from '../../../shell/i18n';
import { toRawNumber, shiftDecimalPoint } from '../../kit/readings/decimals';
import { type KeypadOptions, frequencyKeypad, numberKeypad, secondsKeypad } from '../entries';
import { dangWeiYuanShiValueToHz, parseTypedFrequency, gearUnit, xianShiZhi, xianShiZhiWithoutDanWei } from '../gears';
import type { GeneratorKind } from '../kinds';
import type { Limits } from '../protocol';

export interface Bound {
  /** Also its test id. */
  field: keyof Limits;
  /** Of the keypad. */
  title: string;
  text: string;
  keypad: KeypadOptions;
  parseInput: (number: string, unit: string) => Partial<Limits>;
}

export interface Range {
  title: string;
  hint: string;
  bounds: [lower: Bound, upper: Bound];
  /** Only frequencies are checked; all else goes out as it is typed. */
  isCrossed?: (limits: Limits) => boolean;
}

function frequencyBound(limits: Limits, end: 'Lower' | 'Upper', title: string): Bound {
  const [gearField, field] = [`freq${end}Gear`, `freq${end}Value`] as const;
  const pair = [limits[gearField], limits[field]] as const;
  return {
    field,
    title,
    text: xianShiZhi(...pair),
    keypad: frequencyKeypad(xianShiZhiWithoutDanWei(...pair), gearUnit(pair[0])),
    parseInput(number, unit) {
      const [gear, value] = parseTypedFrequency(number, unit);
      return { [gearField]: gear, [field]: value };
    },
  };
}

/** Held with its point moved so many places. */
function decimalBound(
  limits: Limits,
  field: keyof Limits,
  title: string,
  decimals: number,
  createKeypad: (text: string) => KeypadOptions,
): Bound {
  const text = shiftDecimalPoint(limits[field], decimals) ?? '--';
  return {
    field,
    title,
    text,
    keypad: createKeypad(text),
    parseInput: number => ({ [field]: toRawNumber(number, decimals) ?? 0 }),
  };
}

const frequencyRange = (limits: Limits): Range => ({
  title: `${t('频率范围')} (KHz)`,
  hint: '1Hz ~ 150KHz',
  bounds: [frequencyBound(limits, 'Lower', t('最小频率')), frequencyBound(limits, 'Upper', t('最大频率'))],
  isCrossed: newLimits =>
    dangWeiYuanShiValueToHz(newLimits.freqLowerGear, newLimits.freqLowerValue) >=
    dangWeiYuanShiValueToHz(newLimits.freqUpperGear, newLimits.freqUpperValue),
});

function dutyRange(limits: Limits): Range {
  const dutyBound = (field: keyof Limits) =>
    decimalBound(limits, field, t('占空比'), 1, text => numberKeypad(text, '%', 6, 1));
  return {
    title: `${t('占空比范围')} (%)`,
    hint: '0.1% ~ 100.0%',
    bounds: [dutyBound('dutyLower'), dutyBound('dutyUpper')],
  };
}

const pulseTimeRange =
  (sign: 'positive' | 'negative', name: string) =>
  (limits: Limits): Range => ({
    title: keepChinese(`${name}时间 (秒)`),
    hint: '00.000 ~ 65.535',
    bounds: [
      decimalBound(limits, `${sign}PulseMin`, keepChinese(`${name}最小`), 3, secondsKeypad),
      decimalBound(limits, `${sign}PulseMax`, keepChinese(`${name}最大`), 3, secondsKeypad),
    ],
  });

export const rangeFactories: Record<GeneratorKind['name'], readonly ((limits: Limits) => Range)[]> = {
  dual: [frequencyRange, dutyRange],
  single: [
    frequencyRange,
    dutyRange,
    pulseTimeRange('positive', keepChinese('正脉冲')),
    pulseTimeRange('negative', keepChinese('负脉冲')),
  ],
};
