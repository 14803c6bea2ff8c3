/** Finds the date of a slot, timer or alarm that runs only once. */
import { moveToDay } from '../../../shell/dates';

/**
 * Returns the start of the present minute. A slot or timer that starts in this minute still runs, so only earlier times
 * count as passed.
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
 * `storedStart` is the date and time that the device has stored. If this is in the future, and the user hasn't changed
 * the time of day, returns `storedStart`. Otherwise, an entry that is set for next week would move when the user
 * changes its other values.
 */
export function findNextRun(time: Date, now: Date, storedStart?: Date): Date {
  if (storedStart && storedStart > now && hasSameTimeOfDay(time, storedStart)) return storedStart;
  const today = moveToDay(time, now);
  return today >= now ? today : moveToDay(time, getNextDay(now));
}

/** Returns the time itself, or if it has passed, the next moment with the same time of day. */
export const postponeIfPassed = (time: Date): Date => findNextRun(time, getStartOfMinute(), time);
