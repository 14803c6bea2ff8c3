/** Finds the date of a slot, timer or alarm that runs only once. */
import { withDateOf } from '../../../shell/dates';

/**
 * Devices and the back end also run a slot or timer that starts in the present minute. So only times before this minute
 * have passed.
 */
export const getStartOfMinute = (): Date => new Date(Math.floor(Date.now() / 60_000) * 60_000);

const hasSameTimeOfDay = (a: Date, b: Date) => a.getHours() === b.getHours() && a.getMinutes() === b.getMinutes();

/**
 * Returns the next moment with the time of day of `time`: today, or tomorrow if this time has passed.
 *
 * `storedStart` is the date and time that the device has stored. If the user hasn't changed the time of day, the entry
 * keeps that date until `storedEnd`. Otherwise, a change of its other values would move an entry that is set for next
 * week, or stop one that is running.
 */
export function findNextRun(time: Date, now: Date, storedStart?: Date, storedEnd = storedStart): Date {
  if (storedStart && storedEnd && storedEnd > now && hasSameTimeOfDay(time, storedStart)) return storedStart;
  const today = withDateOf(time, now);
  if (today >= now) return today;
  return withDateOf(time, new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 12));
}

/** Returns the time itself, or if it has passed, the next moment with the same time of day. */
export const postponeIfPassed = (time: Date): Date => findNextRun(time, getStartOfMinute(), time);
