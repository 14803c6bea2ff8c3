/** Calculates the times of a slot that are sent to the device. */
import { moveToDay } from '../../../shell/dates';
import { findNextRun, getNextDay, getStartOfMinute, hasSameTimeOfDay } from '../../kit/schedules/findNextRun';
import type { SlotChanges, TempReserveSlot } from './slot';

const toUnixSeconds = (date: Date) => Math.floor(date.getTime() / 1000);
const getSecondOfDay = (date: Date) => (date.getHours() * 60 + date.getMinutes()) * 60 + date.getSeconds();

/** Moves the end to the day of the start if its time of day is later, otherwise to the next day. */
function moveEndAfterStart(end: Date, start: Date): Date {
  const isOnSameDay = getSecondOfDay(end) > getSecondOfDay(start);
  return moveToDay(end, isOnSameDay ? start : getNextDay(start));
}

/**
 * Returns the times of a slot as the device expects them, in Unix seconds. Only the time of day of `end` matters. Leave
 * it out for slots without an end.
 */
export function createTimeChanges(start: Date, end?: Date): SlotChanges {
  const startSeconds = toUnixSeconds(start);
  if (!end) return { start: startSeconds };
  return { start: startSeconds, end: toUnixSeconds(moveEndAfterStart(end, start)) };
}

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
  const wasRepeated = storedSlot.weekMask !== 0;
  // The date of a repeated slot has no meaning.
  const storedStart = wasRepeated ? undefined : new Date(storedSlot.start);
  if (!end) return findNextRun(start, now, storedStart);

  const possibleDays: Date[] = [];
  const isRunning = storedSlot.start <= +now && (storedSlot.end ?? 0) > +now;
  const keepsDate = storedStart && (isRunning || hasSameTimeOfDay(start, storedStart));
  if (keepsDate) possibleDays.push(storedStart);
  const isForLater = storedStart && storedStart > now;
  // A slot that is set for later must not start at once, even if its new start has passed today.
  possibleDays.push(isForLater ? findNextRun(start, openedAt) : openedAt);
  possibleDays.push(now);

  const possibleStarts = possibleDays.map(day => moveToDay(start, day));
  const firstStartBeforeEnd = possibleStarts.find(possibleStart => moveEndAfterStart(end, possibleStart) > now);
  return firstStartBeforeEnd ?? moveToDay(start, getNextDay(now));
}
