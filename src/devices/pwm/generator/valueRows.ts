/** The values of a generator that the user can change. Each has a row with a box, often a slider, and a keypad. */
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import type { SliderScale } from '../../../widgets/slider/sliderScale';
import {
  formatRawNumber,
  roundDecimal,
  truncateDecimal,
  toRawNumber,
  shiftDecimalPoint,
} from '../../kit/readings/decimals';
import {
  type KeypadOptions,
  frequencyKeypadOptions,
  numberKeypadOptions,
  secondsKeypadOptions,
} from '../keypadOptions';
import {
  bandIndexOf,
  dangWeiYuanShiValueToHz,
  formatFreq,
  formatFreqWithoutDanWei,
  freqLimitToPos,
  freqToGearValue,
  freqToPos,
  gearValueToFreq,
  lastPosition,
  posToFreq,
  parseTypedFrequency,
  gearUnit,
  xianShiZhi,
} from '../frequency';
import type { Channel, Limits, Param, Status } from '../protocol';
import { formatDividedBy1000 } from './times';

/**
 * The data for the rows. A row renders again whenever a field changes that it has read, so read only the fields that it
 * shows.
 */
export interface ValueSource {
  /** "CH1" or "CH2". */
  name: string;
  channel: Channel;
  limits: Limits;
  status: Status;
}

export interface ValueRow {
  /** The title of the keypad. */
  title: string;
  /** The text before the box. Missing if there is a switch above the box, which has a label of its own. */
  caption?: string;
  text: string;
  unit?: string;
  /** The method of the command. */
  method: string;
  slider?: SliderScale & {
    value: number;
    /** Formats the value while the user moves the slider. By default, it is shown as a plain number. */
    formatValue?: (value: number) => string;
    /** Converts the slider's value to the parameter of the command. */
    toParam: (value: number) => Param;
    /** See `SliderLabelOptions`. */
    hideOnRelease?: true;
  };
  keypad: KeypadOptions;
  /** Converts an entry on the keypad to the parameter of the command. Returns `undefined` if it is out of range. */
  parseInput: (numberText: string, unit: string) => Param | undefined;
  /** Shown if an entry is out of range. */
  errorText: string;
}

type ToParam = (value: number | string) => number;

const truncateToOneDecimal: ToParam = value => Number(truncateDecimal(value, 1) ?? 0);
const toTenths: ToParam = value => toRawNumber(truncateDecimal(value, 1), 1) ?? 0;
const toMilliseconds: ToParam = seconds => toRawNumber(seconds, 3) ?? 0;
const formatRounded = (value: number) => roundDecimal(value, 0) ?? '--';

const rangeErrorText = (min: string | number, max: string | number) => keepChinese(`只能在${min}与${max}之间`);

/** Accepts numbers from `min` to `max`, including both. */
const createInputParser = (min: number, max: number, toParam: ToParam, errorKey?: TextKey) => ({
  parseInput: (numberText: string) => {
    const isOutOfRange = Number(numberText) < min || Number(numberText) > max;
    return isOutOfRange ? undefined : toParam(numberText);
  },
  errorText: errorKey ? t(errorKey) : rangeErrorText(min, max),
});

/** A value with its limits as reported, without a decimal point. With one decimal, 505 stands for 50.5. */
interface RawValue {
  value: number;
  min: number;
  max: number;
}

/** For a value whose slider and keypad have the same limits. */
function createSliderAndInputParser(raw: RawValue, decimals: number, toParam: ToParam) {
  const addDecimalPoint = (number: number) => Number(shiftDecimalPoint(number, decimals) ?? 0);
  const min = addDecimalPoint(raw.min);
  const max = addDecimalPoint(raw.max);
  return {
    slider: {
      value: addDecimalPoint(raw.value),
      minimumValue: min,
      maximumValue: max,
      step: 1 / 10 ** decimals,
      toParam,
    },
    ...createInputParser(min, max, toParam),
  };
}

function createFrequencyRow({ name, channel, limits }: ValueSource): ValueRow {
  const freq = gearValueToFreq(channel.freqRange, channel.freqValue);
  const position = freqToPos(freq);
  const lower = [limits.freqLowerGear, limits.freqLowerValue] as const;
  const upper = [limits.freqUpperGear, limits.freqUpperValue] as const;
  return {
    title: t('频率'),
    caption: t('频率'),
    text: formatFreq(freq),
    method: `${name}-FREQ`,
    slider: {
      value: position,
      minimumValue: freqLimitToPos(...lower) ?? 0,
      maximumValue: freqLimitToPos(...upper) ?? lastPosition,
      step: 1,
      formatValue: newPosition => formatFreq(newPosition === position ? freq : posToFreq(newPosition)),
      // The slider has fewer positions than there are frequencies. If its position is the same as before, keep the
      // exact value.
      toParam: newPosition => {
        const isUnchanged = newPosition === position && freq !== 0;
        return isUnchanged ? [channel.freqRange, channel.freqValue] : freqToGearValue(posToFreq(newPosition));
      },
    },
    // Choose the unit by frequency, not by gear, because a reported value may be outside the range of its gear.
    keypad: frequencyKeypadOptions(formatFreqWithoutDanWei(freq), gearUnit(bandIndexOf(freq))),
    parseInput(numberText, unit) {
      const pair = parseTypedFrequency(numberText, unit);
      const hertz = dangWeiYuanShiValueToHz(...pair);
      const isOutOfRange = hertz < dangWeiYuanShiValueToHz(...lower) || hertz > dangWeiYuanShiValueToHz(...upper);
      return isOutOfRange ? undefined : pair;
    },
    errorText: rangeErrorText(xianShiZhi(...lower), xianShiZhi(...upper)),
  };
}

function createDutyRow({ name, channel: { dutyCycle }, limits }: ValueSource): ValueRow {
  const text = formatRawNumber(dutyCycle, 1) ?? '--';
  return {
    title: t('占空比'),
    caption: t('占空比'),
    text,
    unit: '%',
    method: `${name}-DUTY`,
    keypad: numberKeypadOptions(text, '%', { maxIntegerDigits: 3, decimalPlaces: 1 }),
    ...createSliderAndInputParser({ value: dutyCycle, min: limits.dutyLower, max: limits.dutyUpper }, 1, toTenths),
  };
}

const createAngleRow = (title: TextKey, method: string, value: number): ValueRow => ({
  title: t(title),
  text: formatRounded(value),
  unit: '°',
  method,
  slider: { value, minimumValue: 0, maximumValue: 360, step: 1, toParam: truncateToOneDecimal },
  keypad: numberKeypadOptions(formatRounded(value), '°', { maxIntegerDigits: 3 }),
  ...createInputParser(0, 360, truncateToOneDecimal, '只能在0与360之间'),
});

const createDeadTimeRow = ({ status: { deadTime: value } }: ValueSource): ValueRow => ({
  title: t('死区时间'),
  caption: t('死区时间'),
  text: formatRounded(value),
  unit: 'ns',
  method: 'DEADTIME',
  slider: { value, minimumValue: 0, maximumValue: 100, step: 1, toParam: truncateToOneDecimal, hideOnRelease: true },
  keypad: numberKeypadOptions(formatRounded(value), '', { maxIntegerDigits: 5 }),
  // The keypad accepts longer times than the slider.
  ...createInputParser(1, 999, truncateToOneDecimal, '只能在1与999之间'),
});

const createPulseCountRow = ({ name, channel: { fixedPulseCount } }: ValueSource): ValueRow => ({
  title: t('固定脉冲数'),
  text: String(fixedPulseCount),
  method: `${name}-FNUM`,
  keypad: numberKeypadOptions(formatRounded(fixedPulseCount), '', { maxIntegerDigits: 5 }),
  ...createInputParser(0, 60_000, Number, '只能在0与60000之间'),
});

const createPulseTimeRow = (title: string, method: string, milliseconds: RawValue): ValueRow => ({
  title,
  caption: title,
  text: formatDividedBy1000(milliseconds.value),
  unit: keepChinese('秒'),
  method,
  keypad: secondsKeypadOptions(formatDividedBy1000(milliseconds.value)),
  ...createSliderAndInputParser(milliseconds, 3, toMilliseconds),
});

/** Contains non-breaking spaces, so that the formula stays on one line. */
export const sharedFrequencyLabel = () => `${t('共享频率')} (A\u00a0=\u00a0B)`;

export const valueRowFactories = {
  frequency: createFrequencyRow,
  sharedFrequency: source => ({ ...createFrequencyRow(source), caption: sharedFrequencyLabel() }),
  duty: createDutyRow,
  phase: ({ name, channel }) => ({ ...createAngleRow('相位', `${name}-PHASE`, channel.phase), caption: t('相位') }),
  phaseShift: ({ status }) => createAngleRow('相位偏移', 'PHASEOFFSET', status.phaseShift),
  deadTime: createDeadTimeRow,
  pulseCount: createPulseCountRow,
  positivePulse: ({ channel, limits }) =>
    createPulseTimeRow(keepChinese('正脉冲'), 'P_PULSE', {
      value: channel.zhengMaiChongShiJian,
      min: limits.positivePulseMin,
      max: limits.positivePulseMax,
    }),
  negativePulse: ({ channel, limits }) =>
    createPulseTimeRow(keepChinese('负脉冲'), 'N_PULSE', {
      value: channel.fuMaiChongShiJian,
      min: limits.negativePulseMin,
      max: limits.negativePulseMax,
    }),
} satisfies Record<string, (source: ValueSource) => ValueRow>;
export type ValueName = keyof typeof valueRowFactories;

export interface ValueSwitch {
  label: string;
  /** The record with the value that the switch toggles: the status or the channel. */
  fields: Record<string, number>;
  /** The name of the value in `fields`. */
  field: string;
  method: string;
}

/** Some values have a switch above their box. */
export const valueSwitchFactories: Partial<Record<ValueName, (source: ValueSource) => ValueSwitch>> = {
  phaseShift: ({ status }) => ({
    label: t('相位偏移B相对A'),
    fields: status,
    field: 'phaseSwitch',
    method: 'SWOFFSET',
  }),
  pulseCount: ({ name, channel }) => ({
    label: t('脉冲数'),
    fields: channel,
    field: 'fixedPulseEnable',
    method: `${name}-FSW`,
  }),
};
