/** A generator's frequency: the pair that travels, the kHz that it means, its place on the slider, and its texts. */
import { clamp } from '../../shell/clamp';
import { toRawNumber, shiftDecimalPoint } from '../kit/readings/decimals';

/** Gear 0 counts its value in Hz, and each further one in ten times as much. */
export type PwmFreqGear = readonly [gear: number, value: number];

/** In kHz, by gear. */
const bands = [
  { min: 0.001, max: 1, step: 0.001, label: '001~999 Hz' },
  { min: 1, max: 10, step: 0.01, label: '1.00~9.99 KHz' },
  { min: 10, max: 100, step: 0.1, label: '10.0~99.9 KHz' },
  { min: 100, max: 150, step: 1, label: '100~150 KHz' },
];
const lastBand = bands.length - 1;
const positionsPerBand = 1000;
export const lastPosition = positionsPerBand * bands.length;

const isKnownGear = (gear: number) => bands[gear] !== undefined;

export function bandIndexOf(freq: number): number {
  const band = bands.findIndex(({ max }) => freq < max);
  return band < 0 ? lastBand : band;
}

export const bandText = (band: number): string => bands[band]!.label;

/** Binary on purpose, and in this order: where a position lies between two steps, that decides. */
export function posToFreq(position: number): number {
  const clampedPosition = clamp(position, 0, lastPosition);
  const band = Math.min(lastBand, Math.floor(clampedPosition / positionsPerBand));
  const { min, max, step } = bands[band]!;
  const freq = min + ((clampedPosition - positionsPerBand * band) / positionsPerBand) * (max - min);
  return clamp(Math.round(freq / step) * step, min, max);
}

export function freqToPos(freq: number): number {
  const band = bandIndexOf(freq);
  const { min, max } = bands[band]!;
  return Math.round(positionsPerBand * band + positionsPerBand * clamp((freq - min) / (max - min), 0, 1));
}

/** A gear that is no whole number has no place. */
export const freqLimitToPos = (gear: number, value: number): number | undefined =>
  Number.isInteger(gear) ? freqToPos(value * bands[clamp(gear, 0, lastBand)]!.step) : undefined;

export const gearValueToFreq = (gear: number, value: number): number =>
  isKnownGear(gear) ? value / 10 ** (lastBand - gear) : 0;

export function freqToGearValue(freq: number | string): PwmFreqGear {
  const gear = bandIndexOf(Number(freq));
  return [gear, toRawNumber(freq, lastBand - gear) ?? 0];
}

/** What was typed on the keypad, in the unit that was chosen there. */
export const parseTypedFrequency = (number: string, unit: string): PwmFreqGear =>
  unit === 'Hz' ? [0, Number(number)] : freqToGearValue(number);

/** Of an unknown gear comes what is neither above nor below any frequency. */
export const dangWeiYuanShiValueToHz = (gear: number, value: number): number =>
  isKnownGear(gear) ? value * 10 ** gear : NaN;

export const gearUnit = (gear: number): string => (gear === 0 ? 'Hz' : 'KHz');

/** A limit, by its gear and as short as it goes: 1.5KHz. */
export const xianShiZhiWithoutDanWei = (gear: number, value: number): string =>
  shiftDecimalPoint(value, gear === 1 || gear === 2 ? lastBand - gear : 0) ?? '--';
export const xianShiZhi = (gear: number, value: number): string =>
  xianShiZhiWithoutDanWei(gear, value) + (isKnownGear(gear) ? gearUnit(gear) : '');

/** A frequency, by its size and with its band's decimals: 1.50KHz. */
export function formatFreqWithoutDanWei(freq: number): string {
  const band = bandIndexOf(freq);
  if (band === 1 || band === 2) return freq.toFixed(lastBand - band);
  return String(Math.round(band === 0 ? freq * 1000 : freq));
}
export const formatFreq = (freq: number): string => formatFreqWithoutDanWei(freq) + gearUnit(bandIndexOf(freq));
