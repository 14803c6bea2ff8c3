/**
 * Parses the status array of a heating pad, and formats its values. Everything that a short array doesn't contain
 * counts as off.
 */
import { formatHex } from '../../shell/bytes';
import { clamp } from '../../shell/clamp';
import { twoDigits } from '../../shell/dates';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { parseNumber } from '../kit/readings/parseNumber';
import { statusPositions } from '../kit/readings/statusPositions';
import { equalsCode, isNonZero, parseShortText } from '../kit/readings/readings';

const positions = statusPositions.heatingPad;

/** The codes for a timer that starts or stops the pad. 0 means that no timer is set. */
const timerCodes = { start: 1, stop: 2 };

function parseTimer(code: unknown, hours: unknown, minutes: unknown) {
  if (!isNonZero(code)) return undefined;
  return {
    isStartTimer: equalsCode(code, timerCodes.start),
    isStopTimer: equalsCode(code, timerCodes.stop),
    hours: parseNumber(hours),
    minutes: parseNumber(minutes),
  };
}

export type PadStatus = ReturnType<typeof parseStatus>;

export const parseStatus = (param: readonly unknown[]) => ({
  temperature: parseShortText(param[positions.reading]),
  isOn: isNonZero(param[positions.on]),
  setPoint: parseNumber(param[positions.setPoint]),
  isSleepModeOn: isNonZero(param[positions.sleep]),
  isLocked: isNonZero(param[positions.lock]),
  hasStartTimer: equalsCode(param[positions.timer], timerCodes.start),
  hasStopTimer: equalsCode(param[positions.timer], timerCodes.stop),
  timer: parseTimer(param[positions.timer], param[positions.hours], param[positions.minutes]),
  zones: Array.from({ length: 10 }, (_, zone) => parseShortText(param[positions.zones + zone])),
  fault: parseNumber(param[positions.fault]),
});

/** The time until a timed start or stop, as "hh:mm". */
export const getTimeRemain = ({ hours, minutes }: { hours: number; minutes: number }): string =>
  [hours, minutes].map(part => (Number.isFinite(part) ? twoDigits(part) : '--')).join(':');

/** The tens digit of a fault code selects the text. The ones digit is the number of the sensor. */
const faultTexts: TextKey[] = ['DIANRETAN路传感器未接', 'DIANRETAN路传感器短路', 'DIANRETAN路传感器高温报警'];

/** Returns an empty text if there is no fault. */
export function renderError(code = 0): string {
  const faultText = faultTexts[Math.floor(code / 10)];
  const sensor = code % 10;
  return faultText && sensor ? joinTexts(sensor, t(faultText)) : '';
}

const rgb2Hex = (...components: number[]) => `#${formatHex(components.map(Math.round))}`;

/**
 * The color behind the temperature: the warmer the pad, the less blue. Orange while the pad is offline or its
 * temperature is unknown.
 */
export function getColorByTemp(zaiXian: boolean | undefined, status: PadStatus | undefined): string {
  const reading = parseNumber(status?.temperature);
  if (!zaiXian || !Number.isFinite(reading)) return '#DC944C';
  const blue = clamp(220 - reading, 0, 255);
  return rgb2Hex(0, 100, blue);
}
