/**
 * A schedule that is stored on the device. Each slot changes the device's settings at a certain time, either once or on
 * certain days of the week.
 */
import { createCountdown } from './countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { areNumbersIn, numberBetween, onOff, integerUpTo } from './ranges.mts';

/**
 * A slot of the schedule: a time at which the device changes the two thresholds that control its output. `first` and
 * `second` are the new thresholds. For thermostats, `mode` is 0 for heating and 1 for cooling. Cold stores ignore
 * `mode`.
 *
 * `time` and `end` are in Unix seconds. Only the slots of a cold store have an `end`. In `days`, each bit stands for a
 * day of the week, and bit 0 is Sunday. If `days` is 0, the slot runs once.
 */
export type Slot = [
  id: number,
  time: number,
  mode: number,
  first: number,
  second: number,
  days: number,
  enabled: number,
  end?: number,
];
/** The positions of some values in `Slot`. */
export const slotPositions = { time: 1, first: 3, second: 4, days: 5, enabled: 6, end: 7 } as const;

interface TimeSpan {
  slot: Slot;
  /** When the slot becomes active, in epoch milliseconds. It is active until `to`. */
  from: number;
  to: number;
}

const MINUTE = 60_000;

/**
 * The slots that a device has at the beginning: one that runs once, one for workdays, one for every day, and a disabled
 * one for weekends. No slot starts within the first 12 hours.
 */
const initialSlots = [
  { id: 3, startsInHours: 26, days: 0, enabled: 1, degreesWarmer: 3 },
  { id: 5, startsInHours: 13, days: 62, enabled: 1, degreesWarmer: 1 },
  { id: 8, startsInHours: 16, days: 255, enabled: 1, degreesWarmer: -2 },
  { id: 2, startsInHours: 19, days: 65, enabled: 0, degreesWarmer: -4 },
];

interface ScheduleOptions {
  /**
   * Returns `mode`, `first` and `second` for one of the slots that the device has at the beginning. The thresholds in
   * this slot are `degreesWarmer` warmer than the present thresholds of the device.
   */
  createInitialValues: (degreesWarmer: number) => [mode: number, first: number, second: number];
  /**
   * Slots have an end time, and their thresholds apply until then. Without `slotsHaveEnd`, a slot only changes the
   * thresholds at its start, and is over after a minute.
   */
  slotsHaveEnd?: true;
  /** Runs when a slot becomes active. Gets `undefined` when no slot is active any more. */
  onActiveSlot: (slot: Slot | undefined) => void;
}

/** Rounds a time in Unix seconds down to the full minute, and returns it in epoch milliseconds. */
const toStartOfMinute = (seconds: number) => Math.floor(seconds / 60) * MINUTE;

/**
 * Returns the times when the slot is active. For a repeating slot, these are the times from yesterday until a week from
 * now.
 */
function findTimeSpans(slot: Slot, now: number): TimeSpan[] {
  const days = slot[slotPositions.days];
  const end = slot[slotPositions.end];
  const start = toStartOfMinute(slot[slotPositions.time]);
  const duration = end === undefined ? MINUTE : toStartOfMinute(end) - start;
  if (!days) return [{ slot, from: start, to: start + duration }];

  // Only the time of day of the slot's first start counts.
  const timeOfDay = new Date(start);
  const today = new Date(now);
  const spans: TimeSpan[] = [];
  // Begin with yesterday, because a slot can last past midnight.
  for (let daysAhead = -1; daysAhead <= 7; daysAhead++) {
    const day = today.getDate() + daysAhead;
    const date = new Date(today.getFullYear(), today.getMonth(), day, timeOfDay.getHours(), timeOfDay.getMinutes());
    const runsOnThisDay = days & (1 << date.getDay());
    if (runsOnThisDay) spans.push({ slot, from: date.getTime(), to: date.getTime() + duration });
  }
  return spans;
}

/** Creates the schedule of a device, and the handlers of the commands that read and change it. */
export function createSlotSchedule(
  device: Device,
  { createInitialValues, slotsHaveEnd, onActiveSlot }: ScheduleOptions,
) {
  const { environment } = device;
  const slots = initialSlots.map(({ id, startsInHours, days, enabled, degreesWarmer }): Slot => {
    const startOfMinute = toStartOfMinute(environment.now() / 1000) / 1000;
    const time = startOfMinute + startsInHours * 3600;
    const slot: Slot = [id, time, ...createInitialValues(degreesWarmer), days, enabled];
    const twoHoursLater = time + 2 * 3600;
    if (slotsHaveEnd) slot.push(twoHoursLater);
    return slot;
  });
  let activeSlot: Slot | undefined;
  const reportSlots = () => device.sendReport('ClientProducerToServer', { method: 'list', alarm: slots });
  const nextChangeTimer = createCountdown(device, () => {
    const hasDisabledSlots = updateActiveSlot();
    if (hasDisabledSlots) reportSlots();
  });

  /**
   * Finds the slot that is active now, and schedules the next update. Disables one-time slots that have run, and
   * returns whether there were any. If a one-time slot was already over when the app sent it, it stays enabled.
   */
  function updateActiveSlot() {
    const now = environment.now();
    const spans = slots.filter(slot => slot[slotPositions.enabled]).flatMap(slot => findTimeSpans(slot, now));
    const activeSpans = spans.filter(({ from, to }) => from <= now && now < to);

    // A slot without an end only changes the settings at its start. So it is finished as soon as it is active.
    const finishedSpans = slotsHaveEnd ? spans.filter(({ to }) => to === now) : activeSpans;
    const finishedOneTimeSlots = finishedSpans.map(({ slot }) => slot).filter(slot => !slot[slotPositions.days]);
    for (const slot of finishedOneTimeSlots) slot[slotPositions.enabled] = 0;

    const upcomingTimes = spans.flatMap(({ from, to }) => [from, to]).filter(time => time > now);
    if (upcomingTimes.length) nextChangeTimer.startUntil(Math.min(...upcomingTimes));
    else nextChangeTimer.stop();

    // If several slots overlap, the one that has started last is active.
    const latestSpan = activeSpans.toSorted((a, b) => a.from - b.from).at(-1);
    if (latestSpan?.slot !== activeSlot) {
      activeSlot = latestSpan?.slot;
      onActiveSlot(activeSlot);
    }
    return finishedOneTimeSlots.length > 0;
  }

  const timeRange = numberBetween(0, 2 ** 32);
  const valueRange = Number.isFinite;
  /** The accepted numbers, in the order of the values in `Slot`. */
  const slotRanges = [integerUpTo(255), timeRange, onOff, valueRange, valueRange, integerUpTo(255), onOff];
  if (slotsHaveEnd) slotRanges.push(timeRange);

  /** Replaces the slot that has the same id as the sent slot. */
  const replaceSlotAndReport: CommandHandler = ({ alarm: newSlot }) => {
    if (areNumbersIn(newSlot, slotRanges)) {
      const index = slots.findIndex(([id]) => id === newSlot[0]);
      if (index >= 0) {
        slots[index] = newSlot as unknown[] as Slot;
        updateActiveSlot();
      }
    }
    reportSlots();
  };

  updateActiveSlot();
  return { slots, handlers: { findtemp: reportSlots, addtemp: replaceSlotAndReport } };
}
