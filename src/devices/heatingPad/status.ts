/** A heating pad's status array as a record with names, and how it reads. What it lacks is off. */
import { hexOf } from '../../shell/bytes';
import { clamp } from '../../shell/clamp';
import { twoDigits } from '../../shell/dates';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { numberOf } from '../kit/readings/numberOf';
import { statusPositions } from '../kit/readings/statusPositions';
import { isCode, isSet, textOf } from '../kit/readings/readings';

const positions = statusPositions.heatingPad;

const parseTimer = (code: unknown, hours: unknown, minutes: unknown) =>
  isSet(code)
    ? { starts: isCode(code, 1), stops: isCode(code, 2), hours: numberOf(hours), minutes: numberOf(minutes) }
    : undefined;

export type PadStatus = ReturnType<typeof parseStatus>;

export const parseStatus = (param: readonly unknown[]) => ({
  reading: textOf(param[positions.reading]),
  isOn: isSet(param[positions.on]),
  setPoint: numberOf(param[positions.setPoint]),
  sleeps: isSet(param[positions.sleep]),
  isLocked: isSet(param[positions.lock]),
  starts: isCode(param[positions.timer], 1),
  stops: isCode(param[positions.timer], 2),
  timer: parseTimer(param[positions.timer], param[positions.hours], param[positions.minutes]),
  zones: Array.from({ length: 10 }, (_, zone) => textOf(param[positions.zones + zone])),
  fault: numberOf(param[positions.fault]),
});

export const getTimeRemain = ({ hours, minutes }: { hours: number; minutes: number }): string =>
  [hours, minutes].map(part => (Number.isFinite(part) ? twoDigits(part) : '--')).join(':');

/** By the tens of the code; its ones name the sensor. */
const faultTexts: TextKey[] = ['DIANRETAN路传感器未接', 'DIANRETAN路传感器短路', 'DIANRETAN路传感器高温报警'];

export function renderError(code = 0): string {
  const [faultText, sensor] = [faultTexts[Math.floor(code / 10)], code % 10];
  return faultText && sensor ? joinTexts(sensor, t(faultText)) : '';
}

const rgb2Hex = (...components: number[]) => `#${hexOf(components.map(Math.round))}`;

/** The blue falls as the pad warms. */
export function getColorByTemp(zaiXian: boolean | undefined, status: PadStatus | undefined): string {
  const reading = numberOf(status?.reading);
  return zaiXian && Number.isFinite(reading) ? rgb2Hex(0, 100, clamp(220 - reading, 0, 255)) : '#DC944C';
}
