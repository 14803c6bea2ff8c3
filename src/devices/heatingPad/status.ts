/** A heating pad's status array as a record with names, and how it reads. What it lacks is off. */
import { hexOf } from '../../shell/bytes';
import { clamp } from '../../shell/clamp';
import { twoDigits } from '../../shell/dates';
import { joined, t, type TextKey } from '../../shell/i18n';
import { numberOf } from '../kit/readings/numberOf';
import { places } from '../kit/readings/places';
import { is, isSet, textOf } from '../kit/readings/readings';

const place = places.heatingPad;

const timerOf = (code: unknown, hours: unknown, minutes: unknown) =>
  isSet(code)
    ? { starts: is(code, 1), stops: is(code, 2), hours: numberOf(hours), minutes: numberOf(minutes) }
    : undefined;

export type PadStatus = ReturnType<typeof statusOf>;

export const statusOf = (param: readonly unknown[]) => ({
  reading: textOf(param[place.reading]),
  isOn: isSet(param[place.on]),
  setPoint: numberOf(param[place.setPoint]),
  sleeps: isSet(param[place.sleep]),
  isLocked: isSet(param[place.lock]),
  starts: is(param[place.timer], 1),
  stops: is(param[place.timer], 2),
  timer: timerOf(param[place.timer], param[place.hours], param[place.minutes]),
  zones: Array.from({ length: 10 }, (_, zone) => textOf(param[place.zones + zone])),
  fault: numberOf(param[place.fault]),
});

export const getTimeRemain = ({ hours, minutes }: { hours: number; minutes: number }): string =>
  [hours, minutes].map(part => (Number.isFinite(part) ? twoDigits(part) : '--')).join(':');

/** By the tens of the code; its ones name the sensor. */
const faults: TextKey[] = ['DIANRETAN路传感器未接', 'DIANRETAN路传感器短路', 'DIANRETAN路传感器高温报警'];

export function renderError(code = 0): string {
  const [kind, sensor] = [faults[Math.floor(code / 10)], code % 10];
  return kind && sensor ? joined(sensor, t(kind)) : '';
}

const rgb2Hex = (...parts: number[]) => `#${hexOf(parts.map(Math.round))}`;

/** The blue falls as the pad warms. */
export function getColorByTemp(zaiXian: boolean | undefined, status: PadStatus | undefined): string {
  const reading = numberOf(status?.reading);
  return zaiXian && Number.isFinite(reading) ? rgb2Hex(0, 100, clamp(220 - reading, 0, 255)) : '#DC944C';
}
