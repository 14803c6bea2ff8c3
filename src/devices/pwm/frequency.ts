/** Converts a generator's frequency between kHz, the pair that is sent, the position on the slider and text. */
import { clamp } from '../../shell/clamp';
import { toRawNumber, shiftDecimalPoint } from '../kit/readings/decimals';

/**
 * A frequency as it is sent. The unit of the value is 1 Hz in gear 0, 10 Hz in gear 1, 100 Hz in gear 2 and 1 kHz in
 * gear 3.
 */
export type PwmFreqGear = readonly [gear: number, value: number];

/**
 * The frequency band of each gear. `min`, `max` and `step` are in kHz. `decimals` is for texts in the unit of the gear.
 */
const bands = [
  { min: 0.001, max: 1, step: 0.001, decimals: 0, label: '001~999 Hz' },
  { min: 1, max: 10, step: 0.01, decimals: 2, label: '1.00~9.99 KHz' },
  { min: 10, max: 100, step: 0.1, decimals: 1, label: '10.0~99.9 KHz' },
  { min: 100, max: 150, step: 1, decimals: 0, label: '100~150 KHz' },
];
const lastBand = bands.length - 1;
const positionsPerBand = 1000;
export const lastPosition = positionsPerBand * bands.length;

const isKnownGear = (gear: number) => bands[gear] !== undefined;
/** How many decimals a value of this gear has in kHz. In gear 0, which counts Hz, there are three. */
const getDecimalsInKHz = (gear: number) => lastBand - gear;

/** Returns the index of a frequency's band, which is also its gear. `freq` is in kHz. */
export function bandIndexOf(freq: number): number {
  const band = bands.findIndex(({ max }) => freq < max);
  return band < 0 ? lastBand : band;
}

export const bandText = (band: number): string => bands[band]!.label;

/**
 * Converts a position of the slider to kHz. Don't reorder these operations or make them exact: for a position halfway
 * between two steps, the floating-point error decides which step is sent.
 */
export function posToFreq(position: number): number {
  const clampedPosition = clamp(position, 0, lastPosition);
  const band = Math.min(lastBand, Math.floor(clampedPosition / positionsPerBand));
  const { min, max, step } = bands[band]!;
  const positionInBand = clampedPosition - positionsPerBand * band;
  const freq = min + (positionInBand / positionsPerBand) * (max - min);
  return clamp(Math.round(freq / step) * step, min, max);
}

/** Converts kHz to a position of the slider. */
export function freqToPos(freq: number): number {
  const band = bandIndexOf(freq);
  const { min, max } = bands[band]!;
  const fractionOfBand = clamp((freq - min) / (max - min), 0, 1);
  return Math.round(positionsPerBand * band + positionsPerBand * fractionOfBand);
}

/** Returns the position of a limit on the slider, or `undefined` if the gear isn't a whole number. */
export const freqLimitToPos = (gear: number, value: number): number | undefined =>
  Number.isInteger(gear) ? freqToPos(value * bands[clamp(gear, 0, lastBand)]!.step) : undefined;

/** Converts a `PwmFreqGear` to kHz. Returns 0 for an unknown gear. */
export const gearValueToFreq = (gear: number, value: number): number =>
  isKnownGear(gear) ? value / 10 ** getDecimalsInKHz(gear) : 0;

/** Converts kHz to a `PwmFreqGear`. */
export function freqToGearValue(freq: number | string): PwmFreqGear {
  const gear = bandIndexOf(Number(freq));
  return [gear, toRawNumber(freq, getDecimalsInKHz(gear)) ?? 0];
}

/** Parses a number from the keypad. `unit` is the unit that was selected there. */
export const parseTypedFrequency = (numberText: string, unit: string): PwmFreqGear =>
  unit === 'Hz' ? [0, Number(numberText)] : freqToGearValue(numberText);

/** "Gear value to Hz". Returns NaN for an unknown gear, so that the result is neither above nor below any frequency. */
export const dangWeiYuanShiValueToHz = (gear: number, value: number): number =>
  isKnownGear(gear) ? value * 10 ** gear : NaN;

export const gearUnit = (gear: number): string => (gear === 0 ? 'Hz' : 'KHz');

/** "Display value without unit": a limit in the unit of its gear, without zeros at the end, for example "1.5". */
export const xianShiZhiWithoutDanWei = (gear: number, value: number): string =>
  shiftDecimalPoint(value, bands[gear]?.decimals ?? 0) ?? '--';
/** "Display value": a limit with its unit, for example "1.5KHz". */
export const xianShiZhi = (gear: number, value: number): string =>
  xianShiZhiWithoutDanWei(gear, value) + (isKnownGear(gear) ? gearUnit(gear) : '');

/**
 * Converts kHz to a text in the unit of the frequency's band, for example "1.50". The text doesn't contain the unit.
 */
export function formatFreqWithoutDanWei(freq: number): string {
  const band = bandIndexOf(freq);
  const { decimals } = bands[band]!;
  if (decimals > 0) return freq.toFixed(decimals);
  const isInHertz = band === 0;
  return String(Math.round(isInHertz ? freq * 1000 : freq));
}
/** Converts kHz to a text with the unit, for example "1.50KHz". */
export const formatFreq = (freq: number): string => formatFreqWithoutDanWei(freq) + gearUnit(bandIndexOf(freq));
