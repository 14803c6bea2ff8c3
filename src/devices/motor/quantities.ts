/**
 * Converts the motor's frequencies, times and duty cycles between the numbers in its messages and the values that the
 * user sees.
 */
import { parseNumber } from '../kit/readings/parseNumber';
import { formatRawNumber, truncateDecimal, shiftDecimalPoint } from '../kit/readings/decimals';

/**
 * The codes for the unit and the decimals of a frequency or time: whole Hz or seconds, hundredths or tenths of a kHz or
 * second, and whole kHz or minutes.
 */
export const quantityCodes = { whole: 0, hundredths: 1, tenths: 2, wholeInLargeUnit: 3 };

/**
 * A frequency or time in a message. For example, [250, 1] is 2.50 kHz or 2.50 s. The code is one of `quantityCodes`.
 */
export type ValueAndCode = readonly [value: number, code: number];

export const frequencyUnits = { hertz: 0, kilohertz: 1 };
export const timeUnits = { seconds: 0, minutes: 1 };

/** A frequency or a time as the user sees it. */
export interface Quantity {
  value: string | undefined;
  /** One of `frequencyUnits` or `timeUnits`. */
  unit: number;
}

/** The controller's modes. The fine mode has more exact duty cycles, but no frequencies above 15 kHz. */
export const workModes = { normal: 0, fine: 1 };

/** Multiplies by a power of ten and drops the remaining decimals. With two decimals, 1.137 becomes 113. */
const toScaledInteger = (entry: unknown, decimals: number): number =>
  Number(truncateDecimal(shiftDecimalPoint(entry, -decimals), 0));

/** Limits a number to a range. A limit that is NaN, because it isn't known yet, has no effect. */
export function getSliderVal(value: number, max: number, min: number): number {
  if (value > max) return max;
  if (value < min) return min;
  return value;
}

/** The number of decimals for each of the `quantityCodes`. */
const decimalsByCode = [0, 2, 1, 0];

/** Formats a frequency or a time. Returns `undefined` for unknown codes. */
export function parseFreq(value: number, code: number): string | undefined {
  const decimals = decimalsByCode[code];
  if (decimals === undefined) return undefined;
  if (decimals === 0) return truncateDecimal(value, 0);
  return formatRawNumber(value, decimals);
}

/** Whether the motor has this frequency: whole Hz up to 999, or from 1 kHz to 150 kHz (15 kHz in the fine mode). */
export function isFrequencyInRange({ value, unit }: Quantity, workMode: number): boolean {
  const frequency = Number(value);
  if (unit === frequencyUnits.hertz) return Number.isInteger(frequency) && frequency >= 0 && frequency <= 999;
  const maxKHz = workMode === workModes.normal ? 150 : 15;
  return frequency >= 1 && frequency <= maxKHz;
}

/** Converts a frequency for a command. Frequencies outside the motor's range become its limit. */
export function calFreqMQVal(entry: unknown, unit: number, workMode: number): ValueAndCode {
  if (unit === frequencyUnits.hertz) {
    const hertz = getSliderVal(toScaledInteger(entry, 0) || 0, 999, 0);
    return [hertz, quantityCodes.whole];
  }
  const kHz = parseNumber(entry);
  // The lowest frequency in this unit is 1.00 kHz.
  if (Number.isNaN(kHz) || kHz < 1) return [100, quantityCodes.hundredths];
  if (kHz < 10) return [toScaledInteger(entry, 2), quantityCodes.hundredths];
  // The highest frequency of the fine mode is 15.0 kHz.
  if (workMode !== workModes.normal) return [Math.min(toScaledInteger(entry, 1), 150), quantityCodes.tenths];
  if (kHz < 100) return [toScaledInteger(entry, 1), quantityCodes.tenths];
  return [Math.min(toScaledInteger(entry, 0), 150), quantityCodes.wholeInLargeUnit];
}

/** The highest number in a command for a time, whatever its unit. */
const maxTimeValue = 9999;

/**
 * Converts an entered time for a command. Needs the typed text, because "5.0" is sent with one decimal. Returns
 * `undefined` for times that the controller can't store: negative or too long ones, and seconds with more than two
 * decimals. Also for times that are so short that they would be sent as 0, which means no limit.
 */
export function calTimeMQVal(entry: string, unit: number): ValueAndCode | undefined {
  const [value, code] = unit === timeUnits.minutes ? convertMinutes(Number(entry)) : convertSeconds(entry);
  const isTooShort = value === 0 && Number(entry) !== 0;
  const isValid = Number.isInteger(value) && value >= 0 && value <= maxTimeValue && !isTooShort;
  return isValid ? [value, code] : undefined;
}

/** The controller only accepts whole minutes, so other times are sent in seconds. */
const convertMinutes = (minutes: number): ValueAndCode =>
  Number.isInteger(minutes)
    ? [minutes, quantityCodes.wholeInLargeUnit]
    : [Math.round(minutes * 60), quantityCodes.whole];

function convertSeconds(entry: string): ValueAndCode {
  const [, fraction = ''] = entry.split('.');
  const decimals = Math.min(fraction.length, 2);
  return [Number(shiftDecimalPoint(entry, -decimals)), decimalsByCode.indexOf(decimals)];
}

/**
 * On the slider, the ranges of the four codes follow one another. The values of code 0 end at 999. Those of each later
 * code start again at 100, so their positions are higher by this number.
 */
const positionsPerCode = 900;

/** Returns the slider's position for a frequency. */
export const getFreqSliderValueByFreq = (value: number, code: number): number => value + positionsPerCode * code;

/** Returns the code of the frequency range at this position of the slider. */
function getCodeAtPosition(position: number, workMode: number): number {
  if (position < 1000) return quantityCodes.whole;
  if (position < 1900) return quantityCodes.hundredths;
  // In the fine mode, frequencies end at 15.0 kHz, so whole kHz are not used.
  const isFineMode = workMode !== workModes.normal;
  if (position < 2800 || isFineMode) return quantityCodes.tenths;
  return quantityCodes.wholeInLargeUnit;
}

/** Returns the frequency for a position of the slider. */
export function setFreqBySliderValue(position: number, workMode: number): Quantity {
  const code = getCodeAtPosition(position, workMode);
  const unit = code === quantityCodes.whole ? frequencyUnits.hertz : frequencyUnits.kilohertz;
  return { value: parseFreq(position - positionsPerCode * code, code), unit };
}

/** Whether the first frequency is higher than the second. `false` if one of them is unknown. */
export function isAbove(one: Quantity, other: Quantity): boolean {
  if (one.value === undefined || other.value === undefined) return false;
  if (one.unit !== other.unit) return one.unit > other.unit;
  return Number(one.value) > Number(other.value);
}

/** Formats a duty cycle in percent. The controller reports whole percents, or tenths of a percent in the fine mode. */
export function getdutyShow(raw: number, workMode: number): string | undefined {
  if (workMode === workModes.normal) return truncateDecimal(raw, 0);
  if (workMode === workModes.fine) return formatRawNumber(raw, 1);
  return undefined;
}

/** Converts an entered duty cycle for a command. */
export function getdutyValue(entry: unknown, workMode: number): number {
  const percent = getSliderVal(parseNumber(entry) || 0, 100, 0);
  const decimals = workMode === workModes.normal ? 0 : 1;
  return toScaledInteger(percent, decimals);
}
