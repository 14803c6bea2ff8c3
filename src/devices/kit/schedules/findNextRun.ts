/** Finds the date of a slot, timer or alarm that runs only once. */
import { moveToDay } from '../../../shell/dates';

/**
 * Devices and the back end also run a slot or timer that starts in the present minute. So only times before this minute
 * have passed.
 */
export const getStartOfMinute = (): Date => new Date(Math.floor(Date.now() / 60_000) * 60_000);

/** Returns whether a day is before today. */
export const isDayOver = (day: Date): boolean => day < new Date(new Date().setHours(0, 0, 0, 0));

export const hasSameTimeOfDay = (a: Date, b: Date) =>
  a.getHours() === b.getHours() && a.getMinutes() === b.getMinutes();

/** Returns noon of the day after. */
export const getNextDay = (day: Date): Date => new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1, 12);

/**
 * Returns the next moment with the time of day of `time`: today, or tomorrow if this time has passed.
 *
 * `storedStart` is the date and time that the device has stored. If the user hasn't changed the time of day, the entry
 * keeps that date until it has passed. Otherwise, a change of its other values would move an entry that is set for next
 * week.
 */
export function findNextRun(time: Date, now: Date, storedStart?: Date): Date {
  if (storedStart && storedStart > now && hasSameTimeOfDay(time, storedStart)) return storedStart;
  const today = moveToDay(time, now);
  return today >= now ? today : moveToDay(time, getNextDay(now));
}

/** Returns the time itself, or if it has passed, the next moment with the same time of day. */
export const postponeIfPassed = (time: Date): Date => findNextRun(time, getStartOfMinute(), time);
