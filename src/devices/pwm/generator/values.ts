/** The values of a generator that can be set, a row each: box, slider, keypad and command all follow from it. */
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import type { SliderScale } from '../../../widgets/slider/sliderScale';
import {
  truncateDecimal,
  toRawNumber,
  roundDecimal,
  shiftAndRound,
  shiftDecimalPoint,
} from '../../kit/readings/decimals';
import { type KeypadOptions, frequencyKeypad, numberKeypad, secondsKeypad } from '../entries';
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
} from '../gears';
import type { Channel, Limits, Param, Status } from '../protocol';
import { formatDividedBy1000 } from './times';

/** A row reads only the fields that it shows, so that other fields' reports don't redraw it. */
export interface ValueSource {
  /** "CH1" or "CH2". */
  name: string;
  channel: Channel;
  limits: Limits;
  status: Status;
}

export interface ValueRow {
  /** Of the keypad. */
  title: string;
  /** Before the box; a box below its switch has none. */
  caption?: string;
  text: string;
  unit?: string;
  method: string;
  slider?: SliderScale & {
    value: number;
    /** The text while it is dragged, where that is not the bare number. */
    formatValue?: (value: number) => string;
    toParam: (value: number) => Param;
    hideOnRelease?: true;
  };
  keypad: KeypadOptions;
  /** What an entry sends; nothing for one that lies outside. */
  parseInput: (number: string, unit: string) => Param | undefined;
  errorText: string;
}

type ToParam = (value: number | string) => number;

const truncateToOneDecimal: ToParam = value => Number(truncateDecimal(value, 1) ?? 0);
const toTenths: ToParam = value => toRawNumber(truncateDecimal(value, 1), 1) ?? 0;
const toMilliseconds: ToParam = seconds => toRawNumber(seconds, 3) ?? 0;
const formatWhole = (value: number) => roundDecimal(value, 0) ?? '--';

const rangeErrorText = (min: string | number, max: string | number) => keepChinese(`只能在${min}与${max}之间`);

/** Both ends belong to it. */
const inputRange = (min: number, max: number, toParam: ToParam, errorKey?: TextKey) => ({
  parseInput: (number: string) => (Number(number) < min || Number(number) > max ? undefined : toParam(number)),
  errorText: errorKey ? t(errorKey) : rangeErrorText(min, max),
});

/** A value whose slider and keypad stop at the same two limits, all three reported with the point moved so many places. */
function sliderAndInputRange(raw: [value: number, min: number, max: number], decimals: number, toParam: ToParam) {
  const [value = 0, minimumValue = 0, maximumValue = 0] = raw.map(number =>
    Number(shiftDecimalPoint(number, decimals) ?? 0),
  );
  return {
    slider: { value, minimumValue, maximumValue, step: 1 / 10 ** decimals, toParam },
    ...inputRange(minimumValue, maximumValue, toParam),
  };
}

function frequency({ name, channel, limits }: ValueSource): ValueRow {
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
      // The places on the slider are coarser than what was typed: a thumb that nobody moved changes nothing.
      toParam: newPosition =>
        newPosition === position && freq
          ? [channel.freqRange, channel.freqValue]
          : freqToGearValue(posToFreq(newPosition)),
    },
    // Number and unit both go by the size: a pair may lie outside its gear.
    keypad: frequencyKeypad(formatFreqWithoutDanWei(freq), gearUnit(bandIndexOf(freq))),
    parseInput(number, unit) {
      const pair = parseTypedFrequency(number, unit);
      const hertz = dangWeiYuanShiValueToHz(...pair);
      return hertz < dangWeiYuanShiValueToHz(...lower) || hertz > dangWeiYuanShiValueToHz(...upper) ? undefined : pair;
    },
    errorText: rangeErrorText(xianShiZhi(...lower), xianShiZhi(...upper)),
  };
}

function duty({ name, channel: { dutyCycle }, limits }: ValueSource): ValueRow {
  const text = shiftAndRound(dutyCycle, 1, 1) ?? '--';
  return {
    title: t('占空比'),
    caption: t('占空比'),
    text,
    unit: '%',
    method: `${name}-DUTY`,
    keypad: numberKeypad(text, '%', 3, 1),
    ...sliderAndInputRange([dutyCycle, limits.dutyLower, limits.dutyUpper], 1, toTenths),
  };
}

const angleValue = (title: TextKey, method: string, value: number): ValueRow => ({
  title: t(title),
  text: formatWhole(value),
  unit: '°',
  method,
  slider: { value, minimumValue: 0, maximumValue: 360, step: 1, toParam: truncateToOneDecimal },
  keypad: numberKeypad(formatWhole(value), '°', 3),
  ...inputRange(0, 360, truncateToOneDecimal, '只能在0与360之间'),
});

const deadTime = ({ status: { deadTime: value } }: ValueSource): ValueRow => ({
  title: t('死区时间'),
  caption: t('死区时间'),
  text: formatWhole(value),
  unit: 'ns',
  method: 'DEADTIME',
  slider: { value, minimumValue: 0, maximumValue: 100, step: 1, toParam: truncateToOneDecimal, hideOnRelease: true },
  keypad: numberKeypad(formatWhole(value), '', 5),
  ...inputRange(1, 999, truncateToOneDecimal, '只能在1与999之间'),
});

const pulseCount = ({ name, channel: { fixedPulseCount } }: ValueSource): ValueRow => ({
  title: t('固定脉冲数'),
  text: String(fixedPulseCount),
  method: `${name}-FNUM`,
  keypad: numberKeypad(formatWhole(fixedPulseCount), '', 5),
  ...inputRange(0, 60_000, Number, '只能在0与60000之间'),
});

const pulseTimeValue = (title: string, method: string, ms: number, min: number, max: number): ValueRow => ({
  title,
  caption: title,
  text: formatDividedBy1000(ms),
  unit: keepChinese('秒'),
  method,
  keypad: secondsKeypad(formatDividedBy1000(ms)),
  ...sliderAndInputRange([ms, min, max], 3, toMilliseconds),
});

/** A narrow line must not break inside the formula. */
export const sharedFrequencyText = () => `${t('共享频率')} (A\u00a0=\u00a0B)`;

export const values = {
  frequency,
  sharedFrequency: source => ({ ...frequency(source), caption: sharedFrequencyText() }),
  duty,
  phase: ({ name, channel }) => ({ ...angleValue('相位', `${name}-PHASE`, channel.phase), caption: t('相位') }),
  phaseShift: ({ status }) => angleValue('相位偏移', 'PHASEOFFSET', status.phaseShift),
  deadTime,
  pulseCount,
  positivePulse: ({ channel, limits }) =>
    pulseTimeValue(
      keepChinese('正脉冲'),
      'P_PULSE',
      channel.zhengMaiChongShiJian,
      limits.positivePulseMin,
      limits.positivePulseMax,
    ),
  negativePulse: ({ channel, limits }) =>
    pulseTimeValue(
      keepChinese('负脉冲'),
      'N_PULSE',
      channel.fuMaiChongShiJian,
      limits.negativePulseMin,
      limits.negativePulseMax,
    ),
} satisfies Record<string, (source: ValueSource) => ValueRow>;
export type ValueName = keyof typeof values;

export interface ValueSwitch {
  label: string;
  fields: Record<string, number>;
  field: string;
  method: string;
}

/** The switches that stand above a value's box. */
export const valueSwitches: Partial<Record<ValueName, (source: ValueSource) => ValueSwitch>> = {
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
