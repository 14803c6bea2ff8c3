/** The schedule that a device keeps in itself: slots that give it new values at their time, once or on weekdays. */
import { deadline } from './deadline.mts';
import type { Device, Reaction } from '../device.mts';
import { between, onOff, taken, upTo } from './ranges.mts';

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
  { id: 3, inHours: 26, days: 0, enabled: 1, warmer: 3 },
  { id: 5, inHours: 13, days: 62, enabled: 1, warmer: 1 },
  { id: 8, inHours: 16, days: 255, enabled: 1, warmer: -2 },
  { id: 2, inHours: 19, days: 65, enabled: 0, warmer: -4 },
];

interface Kind {
  /** Mode and values of a seeded slot, which is so many degrees warmer than what the device is set to. */
  seed: (warmer: number) => [mode: number, first: number, second: number];
  /** Its slots last from a start to an end; the others take their minute. */
  lasting?: true;
  /** Another slot holds from now on, or none. */
  follow: (slot: Slot | undefined) => void;
}

const minuteOf = (seconds: number) => Math.floor(seconds / 60) * MINUTE;

/** When a slot holds, from yesterday to a week ahead. */
function spansOf(slot: Slot, now: number) {
  const [, time, , , , days, , end] = slot;
  const start = minuteOf(time);
  const length = end === undefined ? MINUTE : minuteOf(end) - start;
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

export function slots(device: Device, { seed, lasting, follow }: Kind) {
  const { world } = device;
  const list = seeds.map(({ id, inHours, days, enabled, warmer }): Slot => {
    const time = minuteOf(world.now() / 1000) / 1000 + inHours * 3600;
    return lasting
      ? [id, time, ...seed(warmer), days, enabled, time + 7200]
      : [id, time, ...seed(warmer), days, enabled];
  });
  let holding: Slot | undefined;
  const tell = () => device.say('ClientProducerToServer', { method: 'list', alarm: list });
  const next = deadline(device, () => look() && tell());

  /** Says whether a once slot is used up by now. One that was over when it was written stays as it is. */
  function look() {
    const now = world.now();
    const spans = list.filter(slot => slot[ENABLED]).flatMap(slot => spansOf(slot, now));
    const open = spans.filter(({ from, to }) => from <= now && now < to).toSorted((a, b) => a.from - b.from);
    const over = (lasting ? spans.filter(({ to }) => to === now) : open).filter(({ slot }) => !slot[5]);
    for (const { slot } of over) slot[ENABLED] = 0;
    const coming = spans.flatMap(({ from, to }) => [from, to]).filter(time => time > now);
    if (coming.length) next.at(Math.min(...coming));
    else next.clear();

    const slot = open.at(-1)?.slot;
    if (slot !== holding) follow((holding = slot));
    return over.length > 0;
  }

  const addtemp: Reaction = ({ alarm }) => {
    const [time, value] = [between(0, 2 ** 32), Number.isFinite];
    const sent = taken(alarm, upTo(255), time, onOff, value, value, upTo(255), onOff, ...(lasting ? [time] : []));
    const index = list.findIndex(([id]) => id === sent?.[0]);
    if (index >= 0 && (alarm as unknown[]).every(position => typeof position === 'number')) {
      list[index] = sent as Slot;
      look();
    }
    tell();
  };

  look();
  return { list, hears: { findtemp: tell, addtemp } };
}
