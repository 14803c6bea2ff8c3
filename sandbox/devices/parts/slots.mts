/** The schedule that a device keeps in itself: slots that give it new values at their time, once or on weekdays. */
import { deadline } from './deadline.mts';
import type { Device, CommandHandler } from '../device.mts';
import { between, onOff, parseNumbers, upTo } from './ranges.mts';

/** Times are Unix seconds. Bit 0 of `days` is Sunday; without any the slot runs once. Only a cold store's has an end. */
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

/** Once, weekdays, every day, and a disabled weekend. None is due in the first half of a day. */
const seeds = [
  { id: 3, startsInHours: 26, days: 0, enabled: 1, degreesWarmer: 3 },
  { id: 5, startsInHours: 13, days: 62, enabled: 1, degreesWarmer: 1 },
  { id: 8, startsInHours: 16, days: 255, enabled: 1, degreesWarmer: -2 },
  { id: 2, startsInHours: 19, days: 65, enabled: 0, degreesWarmer: -4 },
];

interface SlotOptions {
  /** Mode and values of a seeded slot, which is so many degrees warmer than what the device is set to. */
  createSeedValues: (degreesWarmer: number) => [mode: number, first: number, second: number];
  /** Its slots last from a start to an end; the others take their minute. */
  haveEnd?: true;
  /** Another slot holds from now on, or none. */
  onActiveSlot: (slot: Slot | undefined) => void;
}

const startOfMinute = (seconds: number) => Math.floor(seconds / 60) * MINUTE;

/** When a slot holds, from yesterday to a week ahead. */
function findTimeSpans(slot: Slot, now: number) {
  const [, time, , , , days, , end] = slot;
  const start = startOfMinute(time);
  const length = end === undefined ? MINUTE : startOfMinute(end) - start;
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

export function createSlotSchedule(device: Device, { createSeedValues, haveEnd, onActiveSlot }: SlotOptions) {
  const { environment } = device;
  const list = seeds.map(({ id, startsInHours, days, enabled, degreesWarmer }): Slot => {
    const time = startOfMinute(environment.now() / 1000) / 1000 + startsInHours * 3600;
    return haveEnd
      ? [id, time, ...createSeedValues(degreesWarmer), days, enabled, time + 7200]
      : [id, time, ...createSeedValues(degreesWarmer), days, enabled];
  });
  let activeSlot: Slot | undefined;
  const reportSlots = () => device.sendReport('ClientProducerToServer', { method: 'list', alarm: list });
  const nextChange = deadline(device, () => updateActiveSlot() && reportSlots());

  /** Says whether a once slot is used up by now. One that was over when it was written stays as it is. */
  function updateActiveSlot() {
    const now = environment.now();
    const spans = list.filter(slot => slot[ENABLED]).flatMap(slot => findTimeSpans(slot, now));
    const activeSpans = spans.filter(({ from, to }) => from <= now && now < to).toSorted((a, b) => a.from - b.from);
    const usedUpSpans = (haveEnd ? spans.filter(({ to }) => to === now) : activeSpans).filter(({ slot }) => !slot[5]);
    for (const { slot } of usedUpSpans) slot[ENABLED] = 0;
    const upcomingTimes = spans.flatMap(({ from, to }) => [from, to]).filter(time => time > now);
    if (upcomingTimes.length) nextChange.setTime(Math.min(...upcomingTimes));
    else nextChange.clear();

    const slot = activeSpans.at(-1)?.slot;
    if (slot !== activeSlot) onActiveSlot((activeSlot = slot));
    return usedUpSpans.length > 0;
  }

  const addtemp: CommandHandler = ({ alarm }) => {
    const [timeRange, valueRange] = [between(0, 2 ** 32), Number.isFinite];
    const newSlot = parseNumbers(
      alarm,
      upTo(255),
      timeRange,
      onOff,
      valueRange,
      valueRange,
      upTo(255),
      onOff,
      ...(haveEnd ? [timeRange] : []),
    );
    const index = list.findIndex(([id]) => id === newSlot?.[0]);
    if (index >= 0 && (alarm as unknown[]).every(item => typeof item === 'number')) {
      list[index] = newSlot as Slot;
      updateActiveSlot();
    }
    reportSlots();
  };

  updateActiveSlot();
  return { list, handlers: { findtemp: reportSlots, addtemp } };
}
