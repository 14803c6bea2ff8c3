/** Finds the date of a slot or an alarm that runs only once, if the user chooses a time but no date. */
import { withDateOf } from '../../../shell/dates';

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
