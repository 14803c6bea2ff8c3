/**
 * A schedule that is stored on the device. Each slot changes the device's values at a certain time, once or on
 * weekdays.
 */
import { createCountdown } from './countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { numberBetween, onOff, parseNumbers, integerUpTo } from './ranges.mts';

/**
 * Times are in Unix seconds. Bit 0 of `days` is Sunday, and a slot without days runs once. Only the slots of a cold
 * store have an end.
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
const ENABLED = 6;
const MINUTE = 60_000;

/**
 * The initial slots: once, on workdays, every day, and a disabled one on weekends. None starts in the first 12 hours.
 */
const initialSlots = [
  { id: 3, startsInHours: 26, days: 0, enabled: 1, degreesWarmer: 3 },
  { id: 5, startsInHours: 13, days: 62, enabled: 1, degreesWarmer: 1 },
  { id: 8, startsInHours: 16, days: 255, enabled: 1, degreesWarmer: -2 },
  { id: 2, startsInHours: 19, days: 65, enabled: 0, degreesWarmer: -4 },
];

interface ScheduleOptions {
  /** Returns the mode and the values of an initial slot, which is this much warmer than the present setting. */
  createInitialValues: (degreesWarmer: number) => [mode: number, first: number, second: number];
  /** Slots have an end time, and their values apply until then. Without this, a slot is over after a minute. */
  slotsHaveEnd?: true;
  /** Runs when a different slot becomes active. Without a slot, none is active any more. */
  onActiveSlot: (slot: Slot | undefined) => void;
}

/** Converts Unix seconds to the start of that minute, in epoch milliseconds. */
const toStartOfMinute = (seconds: number) => Math.floor(seconds / 60) * MINUTE;

/** Returns when the slot is active, from yesterday until a week from now. */
function findTimeSpans(slot: Slot, now: number) {
  const [, time, , , , days, , end] = slot;
  const start = toStartOfMinute(time);
  const length = end === undefined ? MINUTE : toStartOfMinute(end) - start;
  if (!days) return [{ slot, from: start, to: start + length }];
  const [today, clock] = [new Date(now), new Date(start)];
  return [-1, 0, 1, 2, 3, 4, 5, 6, 7]
    .map(
      day =>
        new Date(today.getFullYear(), today.getMonth(), today.getDate() + day, clock.getHours(), clock.getMinutes()),
    )
    .filter(date => days & (1 << date.getDay()))
    .map(date => ({ slot, from: date.getTime(), to: date.getTime() + length }));
}

export function createSlotSchedule(
  device: Device,
  { createInitialValues, slotsHaveEnd, onActiveSlot }: ScheduleOptions,
) {
  const { environment } = device;
  const slots = initialSlots.map(({ id, startsInHours, days, enabled, degreesWarmer }): Slot => {
    const time = toStartOfMinute(environment.now() / 1000) / 1000 + startsInHours * 3600;
    return slotsHaveEnd
      ? [id, time, ...createInitialValues(degreesWarmer), days, enabled, time + 7200]
      : [id, time, ...createInitialValues(degreesWarmer), days, enabled];
  });
  let activeSlot: Slot | undefined;
  const reportSlots = () => device.sendReport('ClientProducerToServer', { method: 'list', alarm: slots });
  const nextChange = createCountdown(device, () => updateActiveSlot() && reportSlots());

  /**
   * Disables one-time slots that have run, and returns whether there were any. A one-time slot that was already over
   * when the app wrote it stays enabled.
   */
  function updateActiveSlot() {
    const now = environment.now();
    const spans = slots.filter(slot => slot[ENABLED]).flatMap(slot => findTimeSpans(slot, now));
    const activeSpans = spans.filter(({ from, to }) => from <= now && now < to).toSorted((a, b) => a.from - b.from);
    const finishedSpans = (slotsHaveEnd ? spans.filter(({ to }) => to === now) : activeSpans).filter(
      ({ slot }) => !slot[5],
    );
    for (const { slot } of finishedSpans) slot[ENABLED] = 0;
    const upcomingTimes = spans.flatMap(({ from, to }) => [from, to]).filter(time => time > now);
    if (upcomingTimes.length) nextChange.startUntil(Math.min(...upcomingTimes));
    else nextChange.stop();

    const slot = activeSpans.at(-1)?.slot;
    if (slot !== activeSlot) onActiveSlot((activeSlot = slot));
    return finishedSpans.length > 0;
  }

  const addtemp: CommandHandler = ({ alarm }) => {
    const [timeRange, valueRange] = [numberBetween(0, 2 ** 32), Number.isFinite];
    const newSlot = parseNumbers(
      alarm,
      integerUpTo(255),
      timeRange,
      onOff,
      valueRange,
      valueRange,
      integerUpTo(255),
      onOff,
      ...(slotsHaveEnd ? [timeRange] : []),
    );
    const index = slots.findIndex(([id]) => id === newSlot?.[0]);
    if (index >= 0 && (alarm as unknown[]).every(item => typeof item === 'number')) {
      slots[index] = newSlot as Slot;
      updateActiveSlot();
    }
    reportSlots();
  };

  updateActiveSlot();
  return { slots, handlers: { findtemp: reportSlots, addtemp } };
}
