/** The time zones that a device can use. Devices store a time zone as its index in this list, which has no UTC+12. */
import { t, type TextKey } from '../../../shell/i18n';
import { parseNumber } from '../readings/parseNumber';

const zoneList: [label: TextKey, hours: number][] = [
  ['UTC-12', -12],
  ['UTC-11', -11],
  ['UTC-10', -10],
  ['UTC-95', -9.5],
  ['UTC-9', -9],
  ['UTC-8', -8],
  ['UTC-7', -7],
  ['UTC-6', -6],
  ['UTC-5', -5],
  ['UTC-4', -4],
  ['UTC-35', -3.5],
  ['UTC-3', -3],
  ['UTC-2', -2],
  ['UTC-1', -1],
  ['UTC', 0],
  ['UTC+1', 1],
  ['UTC+2', 2],
  ['UTC+3', 3],
  ['UTC+35', 3.5],
  ['UTC+4', 4],
  ['UTC+45', 4.5],
  ['UTC+5', 5],
  ['UTC+55', 5.5],
  ['UTC+575', 5.75],
  ['UTC+6', 6],
  ['UTC+65', 6.5],
  ['UTC+7', 7],
  ['UTC+8', 8],
  ['UTC+875', 8.75],
  ['UTC+9', 9],
  ['UTC+95', 9.5],
  ['UTC+10', 10],
  ['UTC+105', 10.5],
  ['UTC+11', 11],
  ['UTC+1275', 12.75],
  ['UTC+13', 13],
  ['UTC+14', 14],
];

/** All time zones as choices for a picker, in the current language. */
export const timezones = (): { label: string; value: number }[] =>
  zoneList.map(([key], value) => ({ label: t(key), value }));

export const isTimezoneIndex = (index: unknown): boolean => zoneList[parseNumber(index)] !== undefined;

/** Returns the name of a time zone for the index that a device reported. */
export function formatTimezone(index: unknown): string {
  const zone = zoneList[parseNumber(index)];
  return zone ? t(zone[0]) : '--';
}

/**
 * Returns the index of the time zone that is nearest to an offset from UTC. If two are equally near, returns the
 * eastern one.
 */
export function findNearestTimezone(hours: number): number {
  const distances = zoneList.map(([, offset]) => Math.abs(offset - hours));
  return distances.lastIndexOf(Math.min(...distances));
}
