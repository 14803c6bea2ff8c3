/** A heating pad's status array, `DianReTanStatus`, as a record with names, and how it reads. What it lacks is off. */
import { hexOf } from '../../shell/bytes';
import { clamp } from '../../shell/clamp';
import { twoDigits } from '../../shell/dates';
import { t, type TextKey } from '../../shell/i18n';
import { numberOf } from '../kit/readings/numberOf';
import { is, isSet, textOf } from '../kit/readings/readings';

export type PadStatus = ReturnType<typeof statusOf>;

export const statusOf = (param: readonly unknown[]) => ({
  reading: textOf(param[0]),
  isOn: isSet(param[1]),
  setPoint: numberOf(param[2]),
  sleeps: isSet(param[3]),
  isLocked: isSet(param[4]),
  timer: isSet(param[7])
    ? { starts: is(param[7], 1), stops: is(param[7], 2), hours: numberOf(param[8]), minutes: numberOf(param[9]) }
    : undefined,
  zones: Array.from({ length: 10 }, (_, zone) => textOf(param[10 + zone])),
  fault: numberOf(param[20]),
});

export const getTimeRemain = ({ hours, minutes }: { hours: number; minutes: number }): string =>
  [hours, minutes].map(part => (Number.isFinite(part) ? twoDigits(part) : '--')).join(':');

/** By the tens of the code; its ones name the sensor. */
const faults: TextKey[] = ['DIANRETAN路传感器未接', 'DIANRETAN路传感器短路', 'DIANRETAN路传感器高温报警'];

export function renderError(code = 0): string {
  const [kind, sensor] = [faults[Math.floor(code / 10)], code % 10];
  return kind && sensor ? `${sensor}${t(kind)}` : '';
}

const rgb2Hex = (...parts: number[]) => `#${hexOf(parts.map(Math.round))}`;

/** The blue falls as the pad warms. */
export function getColorByTemp(zaiXian: boolean, status: PadStatus | undefined): string {
  const reading = numberOf(status?.reading);
  return zaiXian && Number.isFinite(reading) ? rgb2Hex(0, 100, clamp(220 - reading, 0, 255)) : '#DC944C';
}
