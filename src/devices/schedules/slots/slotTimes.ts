/** Calculates the times of a slot that are sent to the device. */
import { withDateOf } from '../../../shell/dates';
import { findNextRun } from '../../kit/schedules/findNextRun';
import type { SlotChanges } from './slot';

const toUnixSeconds = (date: Date) => Math.floor(date.getTime() / 1000);
const getSecondOfDay = (date: Date) => (date.getHours() * 60 + date.getMinutes()) * 60 + date.getSeconds();

/** Moves the end to the day of the start if its time of day is later, otherwise to the next day. */
function moveEndAfterStart(end: Date, start: Date): Date {
  const nextDay = new Date(start.getFullYear(), start.getMonth(), start.getDate() + 1, 12);
  return withDateOf(end, getSecondOfDay(end) > getSecondOfDay(start) ? start : nextDay);
}

/** Only the time of day of `end` matters. Slots without an end leave it out. */
export const createTimeChanges = (start: Date, end?: Date): SlotChanges => ({
  start: toUnixSeconds(start),
  ...(end && { end: toUnixSeconds(moveEndAfterStart(end, start)) }),
});

/** Like `findNextRun`, for the start of a slot. A slot with an end keeps its date until then. */
export const findNextStart = (start: Date, end: Date | undefined, now: Date, storedStart?: Date): Date =>
  findNextRun(start, now, storedStart, storedStart && end && moveEndAfterStart(end, storedStart));
