/** The cards for pairs of limits, such as the lowest and the highest frequency. */
import { keepChinese, t } from '../../../shell/i18n';
import { toRawNumber, shiftDecimalPoint } from '../../kit/readings/decimals';
import {
  type KeypadOptions,
  frequencyKeypadOptions,
  numberKeypadOptions,
  secondsKeypadOptions,
} from '../keypadOptions';
import {
  dangWeiYuanShiValueToHz,
  parseTypedFrequency,
  gearUnit,
  xianShiZhi,
  xianShiZhiWithoutDanWei,
} from '../frequency';
import type { GeneratorKind } from '../generatorKinds';
import type { Limits } from '../protocol';

/** A limit, and the box that shows it. */
export interface Bound {
  /** The name of the limit, and the test id of the box. */
  field: keyof Limits;
  /** The title of the keypad. */
  title: string;
  text: string;
  keypad: KeypadOptions;
  /** Returns the changes that result from an entry on the keypad, or `undefined` if it is out of range. */
  parseInput: (numberText: string, unit: string) => Partial<Limits> | undefined;
}

export interface Range {
  title: string;
  hint: string;
  bounds: [lower: Bound, upper: Bound];
  /** Whether the lower limit is above the upper limit. For frequencies, also whether both are the same. */
  isOutOfOrder: (limits: Limits) => boolean;
}

function createFrequencyBound(limits: Limits, end: 'Lower' | 'Upper', title: string): Bound {
  const gearField = `freq${end}Gear` as const;
  const field = `freq${end}Value` as const;
  const pair = [limits[gearField], limits[field]] as const;
  return {
    field,
    title,
    text: xianShiZhi(...pair),
    keypad: frequencyKeypadOptions(xianShiZhiWithoutDanWei(...pair), gearUnit(pair[0])),
    parseInput(numberText, unit) {
      const [gear, value] = parseTypedFrequency(numberText, unit);
      return { [gearField]: gear, [field]: value };
    },
  };
}

/**
 * Creates the box for a limit that the generator reports without a decimal point. With one decimal, 505 stands for
 * 50.5, in `limits` and in `max`.
 */
function createDecimalBound(
  limits: Limits,
  field: keyof Limits,
  title: string,
  { decimals, max }: { decimals: number; max: number },
  createKeypad: (text: string) => KeypadOptions,
): Bound {
  const text = shiftDecimalPoint(limits[field], decimals) ?? '--';
  return {
    field,
    title,
    text,
    keypad: createKeypad(text),
    parseInput(numberText) {
      const value = toRawNumber(numberText, decimals) ?? 0;
      return value >= 0 && value <= max ? { [field]: value } : undefined;
    },
  };
}

const createFrequencyRange = (limits: Limits): Range => ({
  title: `${t('频率范围')} (KHz)`,
  hint: '1Hz ~ 150KHz',
  bounds: [createFrequencyBound(limits, 'Lower', t('最小频率')), createFrequencyBound(limits, 'Upper', t('最大频率'))],
  isOutOfOrder: newLimits =>
    dangWeiYuanShiValueToHz(newLimits.freqLowerGear, newLimits.freqLowerValue) >=
    dangWeiYuanShiValueToHz(newLimits.freqUpperGear, newLimits.freqUpperValue),
});

function createDutyRange(limits: Limits): Range {
  const createDutyBound = (field: keyof Limits) =>
    createDecimalBound(limits, field, t('占空比'), { decimals: 1, max: 1000 }, text =>
      numberKeypadOptions(text, '%', { maxIntegerDigits: 6, decimalPlaces: 1 }),
    );
  return {
    title: `${t('占空比范围')} (%)`,
    hint: '0.1% ~ 100.0%',
    bounds: [createDutyBound('dutyLower'), createDutyBound('dutyUpper')],
    isOutOfOrder: newLimits => newLimits.dutyLower > newLimits.dutyUpper,
  };
}

function createPulseTimeRange(limits: Limits, sign: 'positive' | 'negative', name: string): Range {
  const [minField, maxField] = [`${sign}PulseMin`, `${sign}PulseMax`] as const;
  const createPulseTimeBound = (field: keyof Limits, title: string) =>
    createDecimalBound(limits, field, title, { decimals: 3, max: 65_535 }, secondsKeypadOptions);
  return {
    title: keepChinese(`${name}时间 (秒)`),
    hint: '00.000 ~ 65.535',
    bounds: [
      createPulseTimeBound(minField, keepChinese(`${name}最小`)),
      createPulseTimeBound(maxField, keepChinese(`${name}最大`)),
    ],
    isOutOfOrder: newLimits => newLimits[minField] > newLimits[maxField],
  };
}

export const rangeFactories: Record<GeneratorKind['name'], readonly ((limits: Limits) => Range)[]> = {
  dual: [createFrequencyRange, createDutyRange],
  single: [
    createFrequencyRange,
    createDutyRange,
    limits => createPulseTimeRange(limits, 'positive', keepChinese('正脉冲')),
    limits => createPulseTimeRange(limits, 'negative', keepChinese('负脉冲')),
  ],
};
