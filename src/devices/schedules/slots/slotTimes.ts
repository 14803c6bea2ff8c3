/** Calculates the times of a slot that are sent to the device. */
import { moveToDay } from '../../../shell/dates';
import { findNextRun, getNextDay, getStartOfMinute, hasSameTimeOfDay } from '../../kit/schedules/findNextRun';
import type { SlotChanges, TempReserveSlot } from './slot';

const toUnixSeconds = (date: Date) => Math.floor(date.getTime() / 1000);
const getSecondOfDay = (date: Date) => (date.getHours() * 60 + date.getMinutes()) * 60 + date.getSeconds();

/** Moves the end to the day of the start if its time of day is later, otherwise to the next day. */
const moveEndAfterStart = (end: Date, start: Date): Date =>
  moveToDay(end, getSecondOfDay(end) > getSecondOfDay(start) ? start : getNextDay(start));

/** Only the time of day of `end` matters. Slots without an end leave it out. */
export const createTimeChanges = (start: Date, end?: Date): SlotChanges => ({
  start: toUnixSeconds(start),
  ...(end && { end: toUnixSeconds(moveEndAfterStart(end, start)) }),
});

/**
 * Returns when a slot that runs only once starts next. `start` and `end` are the times of day that the user has chosen,
 * `storedSlot` is the slot before the change, and `openedAt` is the minute in which the user has opened the editor.
 *
 * A slot with an end has only passed when its end has. So it starts in the past if the user submits it some minutes
 * after its start, even if this is after midnight, or while it is running.
 */
export function findNextStart(
  start: Date,
  end: Date | undefined,
  storedSlot: TempReserveSlot,
  openedAt = getStartOfMinute(),
): Date {
  const now = getStartOfMinute();
  // The date of a repeated slot has no meaning.
  const storedStart = storedSlot.weekMask ? undefined : new Date(storedSlot.start);
  if (!end) return findNextRun(start, now, storedStart);
  const isRunning = storedSlot.start <= +now && (storedSlot.end ?? 0) > +now;
  const keepsDate = storedStart && (isRunning || hasSameTimeOfDay(start, storedStart));
  const isForLater = storedStart && storedStart > now;
  const possibleStarts = [
    ...(keepsDate ? [storedStart] : []),
    // A slot that is set for later must not start at once, even if its new start has passed today.
    isForLater ? findNextRun(start, openedAt) : openedAt,
    now,
  ].map(day => moveToDay(start, day));
  return (
    possibleStarts.find(possibleStart => moveEndAfterStart(end, possibleStart) > now) ??
    moveToDay(start, getNextDay(now))
  );
}
