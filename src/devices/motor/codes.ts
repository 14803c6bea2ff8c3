/** How the motor controller writes frequencies, times and duties. */
import { numberOf } from '../kit/readings/numberOf';
import { truncateDecimal, shiftAndRound, shiftDecimalPoint } from '../kit/readings/decimals';

/** The code says the unit and the resolution. */
export type ValueAndCode = readonly [value: number, code: number];

/** As people read it. The unit of a frequency is 0 for Hz and 1 for kHz; of a time 0 for seconds and 1 for minutes. */
export interface Quantity {
  value: string | undefined;
  unit: number;
}

/** The whole steps of so many decimals that an entry holds: 1.13 has 113 of two. */
const countSteps = (entry: unknown, decimals: number): number =>
  Number(truncateDecimal(shiftDecimalPoint(entry, -decimals), 0));

/** Brings a number between two bounds. A bound that nobody knows is none. */
export const getSliderVal = (value: number, max: number, min: number): number =>
  value > max ? max : value < min ? min : value;

const decimalsByCode = [0, 2, 1, 0];

/** Frequencies and times alike. */
export function parseFreq(value: number, code: number): string | undefined {
  const decimals = decimalsByCode[code];
  if (decimals === undefined) return undefined;
  return decimals ? shiftAndRound(value, decimals, decimals) : truncateDecimal(value, 0);
}

export function calFreqMQVal(entry: unknown, unit: number, workMode: number): ValueAndCode {
  if (unit === 0) return [getSliderVal(countSteps(entry, 0) || 0, 999, 0), 0];
  const kHz = numberOf(entry);
  if (!(kHz >= 1)) return [100, 1];
  if (kHz < 10) return [countSteps(entry, 2), 1];
  if (workMode !== 0) return [Math.min(countSteps(entry, 1), 150), 2];
  return kHz < 100 ? [countSteps(entry, 1), 2] : [Math.min(countSteps(entry, 0), 150), 3];
}

const checkTimeVal = (value: number): number => getSliderVal(value || 0, 9999, 0);

/** The decimals that were typed choose the resolution, so the entry must still be its text. */
export function calTimeMQVal(entry: string, unit: number): ValueAndCode {
  if (unit === 1) return [checkTimeVal(countSteps(entry, 0)), 3];
  const decimals = Math.min(entry.split('.')[1]?.length ?? 0, 2);
  return [checkTimeVal(countSteps(entry, decimals)), decimalsByCode.indexOf(decimals)];
}

/** The frequency slider joins the four codes end to end. */
export const getFreqSliderValueByFreq = (value: number, code: number): number => value + 900 * code;

export function setFreqBySliderValue(position: number, workMode: number): Quantity {
  const code = position < 1000 ? 0 : position < 1900 ? 1 : position < 2800 || workMode !== 0 ? 2 : 3;
  return { value: parseFreq(position - 900 * code, code), unit: Math.min(code, 1) };
}

/** By the unit first: any number of kHz lies above any number of Hz. Nothing lies above what is unknown. */
export const isAbove = (one: Quantity, other: Quantity): boolean =>
  one.value !== undefined &&
  other.value !== undefined &&
  (one.unit === other.unit ? Number(one.value) > Number(other.value) : one.unit > other.unit);

/** In percent. The controller counts in percent, in fine mode in tenths of it. */
export const getdutyShow = (raw: number, workMode: number): string | undefined =>
  workMode === 0 ? truncateDecimal(raw, 0) : workMode === 1 ? shiftAndRound(raw, 1, 1) : undefined;

export const getdutyValue = (percent: unknown, workMode: number): number =>
  countSteps(getSliderVal(numberOf(percent) || 0, 100, 0), workMode === 0 ? 0 : 1);
