/** The values of a generator that can be set, a row each: box, slider, keypad and command all follow from it. */
import { chinese, t, type TextKey } from '../../../shell/i18n';
import type { Scale } from '../../../widgets/slider/sliderScale';
import { cut, rawOf, rounded, scaled, shifted } from '../../kit/readings/decimals';
import { type Entry, frequencyEntry, plainEntry, secondsEntry } from '../entries';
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
  typedGearValue,
  unitOf,
  xianShiZhi,
} from '../gears';
import type { Channel, Limits, Param, Status } from '../protocol';
import { formatDividedBy1000 } from './times';

/** A row reads only the fields that it shows, so that other fields' reports don't redraw it. */
export interface Source {
  /** "CH1" or "CH2". */
  name: string;
  channel: Channel;
  limits: Limits;
  status: Status;
}

export interface Value {
  /** Of the keypad. */
  title: string;
  /** Before the box; a box below its switch has none. */
  caption?: string;
  text: string;
  unit?: string;
  method: string;
  slider?: Scale & {
    value: number;
    /** The text while it is dragged, where that is not the bare number. */
    textOf?: (value: number) => string;
    paramOf: (value: number) => Param;
    dropsAtOnce?: true;
  };
  entry: Entry;
  /** What an entry sends; nothing for one that lies outside. */
  entered: (number: string, unit: string) => Param | undefined;
  refusal: string;
}

type ParamOf = (value: number | string) => number;

const truncateToOneDecimal: ParamOf = value => Number(cut(value, 1) ?? 0);
const tenths: ParamOf = value => rawOf(cut(value, 1), 1) ?? 0;
const milliseconds: ParamOf = seconds => rawOf(seconds, 3) ?? 0;
const whole = (value: number) => rounded(value, 0) ?? '--';

const onlyBetween = (least: string | number, most: string | number) => chinese(`只能在${least}与${most}之间`);

/** Both ends belong to it. */
const accepted = (least: number, most: number, paramOf: ParamOf, refusal?: TextKey) => ({
  entered: (number: string) => (Number(number) < least || Number(number) > most ? undefined : paramOf(number)),
  refusal: refusal ? t(refusal) : onlyBetween(least, most),
});

/** A value whose slider and keypad stop at the same two limits, all three reported with the point moved so many places. */
function limited(raw: [value: number, least: number, most: number], places: number, paramOf: ParamOf) {
  const [value = 0, minimumValue = 0, maximumValue = 0] = raw.map(number => Number(shifted(number, places) ?? 0));
  return {
    slider: { value, minimumValue, maximumValue, step: 1 / 10 ** places, paramOf },
    ...accepted(minimumValue, maximumValue, paramOf),
  };
}

function frequency({ name, channel, limits }: Source): Value {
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
      textOf: at => formatFreq(at === position ? freq : posToFreq(at)),
      // The places on the slider are coarser than what was typed: a thumb that nobody moved changes nothing.
      paramOf: at =>
        at === position && freq ? [channel.freqRange, channel.freqValue] : freqToGearValue(posToFreq(at)),
    },
    // Number and unit both go by the size: a pair may lie outside its gear.
    entry: frequencyEntry(formatFreqWithoutDanWei(freq), unitOf(bandIndexOf(freq))),
    entered(number, unit) {
      const pair = typedGearValue(number, unit);
      const hertz = dangWeiYuanShiValueToHz(...pair);
      return hertz < dangWeiYuanShiValueToHz(...lower) || hertz > dangWeiYuanShiValueToHz(...upper) ? undefined : pair;
    },
    refusal: onlyBetween(xianShiZhi(...lower), xianShiZhi(...upper)),
  };
}

function duty({ name, channel: { dutyCycle }, limits }: Source): Value {
  const text = scaled(dutyCycle, 1, 1) ?? '--';
  return {
    title: t('占空比'),
    caption: t('占空比'),
    text,
    unit: '%',
    method: `${name}-DUTY`,
    entry: plainEntry(text, '%', 3, 1),
    ...limited([dutyCycle, limits.dutyLower, limits.dutyUpper], 1, tenths),
  };
}

const angle = (title: TextKey, method: string, value: number): Value => ({
  title: t(title),
  text: whole(value),
  unit: '°',
  method,
  slider: { value, minimumValue: 0, maximumValue: 360, step: 1, paramOf: truncateToOneDecimal },
  entry: plainEntry(whole(value), '°', 3),
  ...accepted(0, 360, truncateToOneDecimal, '只能在0与360之间'),
});

const deadTime = ({ status: { deadTime: value } }: Source): Value => ({
  title: t('死区时间'),
  caption: t('死区时间'),
  text: whole(value),
  unit: 'ns',
  method: 'DEADTIME',
  slider: { value, minimumValue: 0, maximumValue: 100, step: 1, paramOf: truncateToOneDecimal, dropsAtOnce: true },
  entry: plainEntry(whole(value), '', 5),
  ...accepted(1, 999, truncateToOneDecimal, '只能在1与999之间'),
});

const pulseCount = ({ name, channel: { fixedPulseCount } }: Source): Value => ({
  title: t('固定脉冲数'),
  text: String(fixedPulseCount),
  method: `${name}-FNUM`,
  entry: plainEntry(whole(fixedPulseCount), '', 5),
  ...accepted(0, 60_000, Number, '只能在0与60000之间'),
});

const pulseTime = (title: string, method: string, ms: number, least: number, most: number): Value => ({
  title,
  caption: title,
  text: formatDividedBy1000(ms),
  unit: chinese('秒'),
  method,
  entry: secondsEntry(formatDividedBy1000(ms)),
  ...limited([ms, least, most], 3, milliseconds),
});

/** A narrow line must not break inside the formula. */
export const sharedFrequencyText = () => `${t('共享频率')} (A\u00a0=\u00a0B)`;

export const values = {
  frequency,
  sharedFrequency: source => ({ ...frequency(source), caption: sharedFrequencyText() }),
  duty,
  phase: ({ name, channel }) => ({ ...angle('相位', `${name}-PHASE`, channel.phase), caption: t('相位') }),
  phaseShift: ({ status }) => angle('相位偏移', 'PHASEOFFSET', status.phaseShift),
  deadTime,
  pulseCount,
  positivePulse: ({ channel, limits }) =>
    pulseTime(
      chinese('正脉冲'),
      'P_PULSE',
      channel.zhengMaiChongShiJian,
      limits.positivePulseMin,
      limits.positivePulseMax,
    ),
  negativePulse: ({ channel, limits }) =>
    pulseTime(
      chinese('负脉冲'),
      'N_PULSE',
      channel.fuMaiChongShiJian,
      limits.negativePulseMin,
      limits.negativePulseMax,
    ),
} satisfies Record<string, (source: Source) => Value>;
export type ValueName = keyof typeof values;

export interface Toggle {
  label: string;
  shown: Record<string, number>;
  name: string;
  method: string;
}

/** The switches that stand above a value's box. */
export const switches: Partial<Record<ValueName, (source: Source) => Toggle>> = {
  phaseShift: ({ status }) => ({ label: t('相位偏移B相对A'), shown: status, name: 'phaseSwitch', method: 'SWOFFSET' }),
  pulseCount: ({ name, channel }) => ({
    label: t('脉冲数'),
    shown: channel,
    name: 'fixedPulseEnable',
    method: `${name}-FSW`,
  }),
};
